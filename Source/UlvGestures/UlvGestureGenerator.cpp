/*
 * Translates between OpenNI's gesture interface, which speaks of gestures by name, and a
 * recogniser manager that knows them by type. Adding or removing a gesture changes both the
 * manager and the list of active gestures. What the manager finds comes back through OnEvent,
 * which drops gestures that are not on that list and passes the others to the registered handlers.
 * One table of names and types serves the lookups in both directions and the enumeration.
 */
#include "UlvGestures/UlvGestureGenerator.h"

#include <XnOS.h>

#include <algorithm>
#include <array>
#include <cstring>
#include <optional>
#include <span>

#include "NodeUtilities/ExportedNode.h"

namespace {

struct NamedGesture {
  const char* name;
  GestureType type;
};
// In the order in which an application is told of them.
constexpr NamedGesture Gestures[] = {
    {"Wave", GestureType::Wave},
    {"Click", GestureType::Click},
    {"RaiseHand", GestureType::RaiseHand},
    {"MovingHand", GestureType::MovingHand},
};
// Room for the longest name above: "MovingHand" has 10 characters and needs 11 with its
// terminating zero.
constexpr XnUInt32 ShortNameLength = 15;  // for callers that do not say how long their buffers are

// Compares exactly, case included: "Wave" is found and "wave" is not. An unknown name gives an
// empty result, which the callers turn into an error or a false.
std::optional<GestureType> FindGesture(const XnChar* name) {
  for (const NamedGesture& gesture : Gestures)
    if (std::strcmp(gesture.name, name) == 0) return gesture.type;
  return {};
}

// Needs a row in Gestures for the type, because the result of the search is used without a test
// for the end. A new GestureType that reaches this node must therefore be added to the table as
// well.
const char* NameOf(GestureType type) {
  return std::ranges::find(Gestures, type, &NamedGesture::type)->name;
}

// Copies as many names as there are buffers.
XnStatus CopyNames(std::span<const GestureType> types, XnChar** names, XnUInt32 nameLength, XnUInt16& count) {
  // The count comes in as the number of buffers and goes out as the number of names copied. With 2
  // buffers and all 4 gestures, "Wave" and "Click" are copied, the count becomes 2 and the status
  // is still OK.
  const std::size_t capacity = count;
  count = 0;
  for (const GestureType type : types.first(std::min(types.size(), capacity))) {
    // A name that cannot be copied ends the loop; the count then covers just the names before it.
    const XnStatus status = xnOSStrCopy(names[count], NameOf(type), nameLength);
    if (status != XN_STATUS_OK) return status;
    ++count;
  }
  return XN_STATUS_OK;
}

}  // namespace

UlvGestureGenerator::UlvGestureGenerator(const xn::DepthGenerator& depth, const XnChar* configurationDir)
    : DepthDrivenNode(Name, depth), m_manager(depth, FindConfigFile(Name, configurationDir, "Velk.ini")) {
  // From here on the manager reports to OnEvent. The flag is set without raising the running
  // event, as no handler can be registered before the constructor has ended.
  m_manager.AddListener(this);
  m_bGenerating = true;
}

XnStatus UlvGestureGenerator::GetIntProperty(const XnChar* name, XnUInt64& value) const {
  if (name == nullptr) return XN_STATUS_NULL_INPUT_PTR;
  if (std::strcmp(name, "ZorGestureRecognizerManager") != 0) return XN_STATUS_ERROR;
  // Hands out the manager's own address as a number, so it is good only as long as this node
  // lives.
  value = reinterpret_cast<XnUInt64>(&m_manager);
  return XN_STATUS_OK;
}

XnStatus UlvGestureGenerator::StartGenerating() {
  const XnStatus status = m_depth.StartGenerating();
  // If the depth node does not start, the flag is left untouched. If this node was generating
  // already, the exchange returns true and the handlers are not told again.
  if (status != XN_STATUS_OK || m_bGenerating.exchange(true)) return status;
  m_generationRunningEvent.Raise();
  return XN_STATUS_OK;
}

void UlvGestureGenerator::StopGenerating() {
  const ModuleLock lock;
  if (!m_bGenerating) return;
  // Drops what the recognisers have under way, so that a later start does not go on from old
  // movements. The list of active gestures stays, and the depth node keeps running.
  m_manager.Reset();
  m_bGenerating = false;
  m_generationRunningEvent.Raise();
}

XnStatus UlvGestureGenerator::AddGesture(const XnChar* gesture, XnBoundingBox3D* area) {
  const std::optional<GestureType> type = FindGesture(gesture);
  if (!type) return XN_STATUS_ERROR;
  const ModuleLock lock;
  if (area != nullptr) {
    const XnPoint3D& min = area->LeftBottomNear;
    const XnPoint3D& max = area->RightTopFar;
    // The box takes the near, lower left corner as its minimum and the opposite corner as its
    // maximum; the corners are not sorted here.
    const Box3D<float> box = {min.X, min.Y, min.Z, max.X, max.Y, max.Z};
    m_manager.EnableGesture(*type, &box);
  } else {
    m_manager.EnableGesture(*type);
  }
  // Adding an active gesture again enables it anew, with the area given this time, but keeps its
  // single entry and its place in the list. The change event is raised in that case too.
  if (std::ranges::find(m_activeGestures, *type) == m_activeGestures.end()) m_activeGestures.push_back(*type);
  m_gestureChangeEvent.Raise();
  return XN_STATUS_OK;
}

XnStatus UlvGestureGenerator::RemoveGesture(const XnChar* gesture) {
  const std::optional<GestureType> type = FindGesture(gesture);
  if (!type) return XN_STATUS_ERROR;
  const ModuleLock lock;
  m_manager.DisableGesture(*type);
  // Erasing a gesture that is not active does nothing; the call still succeeds and raises the
  // change event.
  std::erase(m_activeGestures, *type);
  m_gestureChangeEvent.Raise();
  return XN_STATUS_OK;
}

XnStatus UlvGestureGenerator::GetActiveGestures(XnChar** names, XnUInt16& count) {
  return GetAllActiveGestures(names, ShortNameLength, count);
}

XnStatus UlvGestureGenerator::GetAllActiveGestures(XnChar** names, XnUInt32 nameLength, XnUInt16& count) {
  // Keeps the list from changing under the lock's other holders, AddGesture and RemoveGesture,
  // while the names are copied.
  const ModuleLock lock;
  return CopyNames(m_activeGestures, names, nameLength, count);
}

XnStatus UlvGestureGenerator::EnumerateGestures(XnChar** names, XnUInt16& count) {
  return EnumerateAllGestures(names, ShortNameLength, count);
}

XnStatus UlvGestureGenerator::EnumerateAllGestures(XnChar** names, XnUInt32 nameLength, XnUInt16& count) {
  // Sized by the table, so a new row is enumerated without a change here.
  std::array<GestureType, std::size(Gestures)> types;
  std::ranges::transform(Gestures, types.begin(), &NamedGesture::type);
  return CopyNames(types, names, nameLength, count);
}

XnBool UlvGestureGenerator::IsGestureAvailable(const XnChar* gesture) {
  return FindGesture(gesture).has_value();
}

XnStatus UlvGestureGenerator::RegisterGestureCallbacks(XnModuleGestureRecognized recognized,
                                                       XnModuleGestureProgress progress, void* cookie,
                                                       XnCallbackHandle& handle) {
  // Both functions are required because OnEvent calls them without a test. The cookie may be null,
  // as it is only handed back.
  if (recognized == nullptr || progress == nullptr) return XN_STATUS_NULL_INPUT_PTR;
  handle = m_gestureCallbacks.Add({recognized, progress, cookie});
  return XN_STATUS_OK;
}

void UlvGestureGenerator::UnregisterGestureCallbacks(XnCallbackHandle handle) {
  m_gestureCallbacks.Remove(handle);
}

XnStatus UlvGestureGenerator::RegisterToGestureChange(XnModuleStateChangedHandler handler, void* cookie,
                                                      XnCallbackHandle& handle) {
  return m_gestureChangeEvent.Register(handler, cookie, handle);
}

void UlvGestureGenerator::UnregisterFromGestureChange(XnCallbackHandle handle) {
  m_gestureChangeEvent.Remove(handle);
}

XnStatus UlvGestureGenerator::RegisterToGestureIntermediateStageCompleted(
    XnModuleGestureIntermediateStageCompleted handler, void* cookie, XnCallbackHandle& handle) {
  return m_intermediateStageCompletedEvent.Register(handler, cookie, handle);
}

void UlvGestureGenerator::UnregisterFromGestureIntermediateStageCompleted(XnCallbackHandle handle) {
  m_intermediateStageCompletedEvent.Remove(handle);
}

XnStatus UlvGestureGenerator::RegisterToGestureReadyForNextIntermediateStage(
    XnModuleGestureReadyForNextIntermediateStage handler, void* cookie, XnCallbackHandle& handle) {
  return m_readyForNextIntermediateStageEvent.Register(handler, cookie, handle);
}

void UlvGestureGenerator::UnregisterFromGestureReadyForNextIntermediateStage(XnCallbackHandle handle) {
  m_readyForNextIntermediateStageEvent.Remove(handle);
}

void UlvGestureGenerator::OnEvent(const ZorGestureEventData& event) {
  // The list decides what an application hears: an event for a gesture that is not on it ends
  // here.
  if (std::ranges::count(m_activeGestures, event.type) == 0) return;
  // The name points into the constant table, so it stays valid after the handlers return, unlike
  // the positions, which belong to the event.
  const char* name = NameOf(event.type);
  const XnPoint3D* position = &event.gesturePosition;
  switch (event.status) {
    case GestureEventStatus::Nothing:
      break;
    case GestureEventStatus::InProgress: {
      constexpr XnFloat Progress = 0.5f;  // nobody knows how much is still to come
      m_gestureCallbacks.Call([&](const GestureCallbacks& c) { c.progress(name, position, Progress, c.cookie); });
      break;
    }
    case GestureEventStatus::Recognized:
      // Only recognition reports two places, the gesture's own and the hand's; the other stages
      // pass the gesture's position alone.
      m_gestureCallbacks.Call(
          [&](const GestureCallbacks& c) { c.recognized(name, position, &event.handPosition, c.cookie); });
      break;
    case GestureEventStatus::IntermediateStageCompleted:
      m_intermediateStageCompletedEvent.Raise(name, position);
      break;
    case GestureEventStatus::ReadyForNextIntermediateStage:
      m_readyForNextIntermediateStageEvent.Raise(name, position);
      break;
  }
}
