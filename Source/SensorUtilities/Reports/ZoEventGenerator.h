#pragma once

#include <cstddef>
#include <vector>

// How algorithm objects report to the nodes that own them: a node listens, an algorithm notifies, and both know the
// kind of the record that passes between them.
template <class Event>
class ZoEventListener {
public:
  virtual void OnEvent(const Event& event) = 0;

protected:
  ~ZoEventListener() = default;
};

// The side that notifies.
template <class Event>
class ZoEventGenerator {
public:
  using Listener = ZoEventListener<Event>;

  // A listener that is added twice is called twice. It must be removed before it goes.
  void AddListener(Listener* listener) { m_listeners.push_back(listener); }

  // Removes every entry of the listener; false when there is none.
  bool RemoveListener(Listener* listener);

  // Calls all listeners in order. Listeners may be added and removed meanwhile: a new one is called in the same pass,
  // a removed one no more, and no other is left out.
  void Notify(const Event& event);

private:
  std::vector<Listener*> m_listeners;
  std::vector<std::size_t*> m_positions;  // the next entry of each Notify that is under way
};

template <class Event>
bool ZoEventGenerator<Event>::RemoveListener(Listener* listener) {
  bool removed = false;
  for (std::size_t i = m_listeners.size(); i-- > 0;) {
    if (m_listeners[i] != listener) continue;
    m_listeners.erase(m_listeners.begin() + static_cast<std::ptrdiff_t>(i));
    for (std::size_t* next : m_positions)
      if (i < *next) --*next;
    removed = true;
  }
  return removed;
}

template <class Event>
void ZoEventGenerator<Event>::Notify(const Event& event) {
  struct Pass {
    std::vector<std::size_t*>& positions;
    std::size_t next = 0;
    explicit Pass(std::vector<std::size_t*>& p) : positions(p) { positions.push_back(&next); }
    ~Pass() { std::erase(positions, &next); }
  } pass(m_positions);
  while (pass.next < m_listeners.size())
    m_listeners[pass.next++]->OnEvent(event);
}
