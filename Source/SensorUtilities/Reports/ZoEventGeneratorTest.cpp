#include "SensorUtilities/Reports/ZoEventGenerator.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <functional>
#include <string>

namespace {

using testing::ElementsAre;
using testing::IsEmpty;

// Writes down who hears what, and then does what the test wants.
struct Listener : ZoEventListener<int> {
  Listener(std::vector<std::string>& log, std::string name) : m_log(log), m_strName(std::move(name)) {}
  void OnEvent(const int& event) override {
    m_log.push_back(m_strName + std::to_string(event));
    if (onEvent) onEvent(event);
  }

  std::function<void(int)> onEvent;

private:
  std::vector<std::string>& m_log;
  std::string m_strName;
};

struct ZoEventGeneratorTest : testing::Test {
  ZoEventGeneratorTest() {
    for (Listener* listener : {&a, &b, &c})
      generator.AddListener(listener);
  }
  std::vector<std::string> Notify(int event) {
    log.clear();
    generator.Notify(event);
    return log;
  }

  std::vector<std::string> log;
  Listener a{log, "a"}, b{log, "b"}, c{log, "c"}, d{log, "d"};
  ZoEventGenerator<int> generator;
};

TEST_F(ZoEventGeneratorTest, CallsInOrderAndAsOftenAsAdded) {
  generator.AddListener(&a);
  EXPECT_THAT(Notify(1), ElementsAre("a1", "b1", "c1", "a1"));
  EXPECT_TRUE(generator.RemoveListener(&a));
  EXPECT_THAT(Notify(2), ElementsAre("b2", "c2"));
  EXPECT_FALSE(generator.RemoveListener(&a));
  generator.RemoveListener(&b);
  generator.RemoveListener(&c);
  EXPECT_THAT(Notify(3), IsEmpty());
}

TEST_F(ZoEventGeneratorTest, AListenerThatRemovesItselfTakesNoEventFromTheNext) {
  generator.AddListener(&b);
  b.onEvent = [&](int) { generator.RemoveListener(&b); };
  EXPECT_THAT(Notify(1), ElementsAre("a1", "b1", "c1"));
  EXPECT_THAT(Notify(2), ElementsAre("a2", "c2"));
}

TEST_F(ZoEventGeneratorTest, RemovingOthersOnlySilencesThem) {
  b.onEvent = [&](int) { generator.RemoveListener(&a); };
  EXPECT_THAT(Notify(1), ElementsAre("a1", "b1", "c1"));
  b.onEvent = [&](int) { generator.RemoveListener(&c); };
  EXPECT_THAT(Notify(2), ElementsAre("b2"));
}

TEST_F(ZoEventGeneratorTest, AddedMeanwhileHearsTheSameEvent) {
  c.onEvent = [&](int) { generator.AddListener(&d); };
  EXPECT_THAT(Notify(1), ElementsAre("a1", "b1", "c1", "d1"));
}

TEST_F(ZoEventGeneratorTest, RemovalWithinANestedNotification) {
  a.onEvent = [&](int event) {
    if (event == 1) generator.Notify(2);
  };
  b.onEvent = [&](int event) {
    if (event == 2) {
      generator.RemoveListener(&a);
      generator.RemoveListener(&b);
    }
  };
  EXPECT_THAT(Notify(1), ElementsAre("a1", "a2", "b2", "c2", "c1"));
}

}  // namespace
