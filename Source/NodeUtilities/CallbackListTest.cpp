/*
 * Checks the order of calls in a callback list, changes to it during a call and removal from
 * another thread. The callbacks are only names; Called notes them, and "whileA" runs once inside
 * the callback "a".
 */
#include "NodeUtilities/CallbackList.h"

#include <gmock/gmock.h>

#include <atomic>
#include <chrono>
#include <functional>
#include <future>
#include <string>
#include <thread>
#include <utility>
#include <vector>

namespace {

using testing::ElementsAre;

struct Named {
  std::string name;
};

class CallbackListTest : public testing::Test {
protected:
  // Calls everybody and notes who was called.
  std::vector<std::string> Called() {
    std::vector<std::string> names;
    list.Call([&](const Named& callback) {
      names.push_back(callback.name);
      // Emptied before it runs, so that a nested Called does not start it again.
      if (callback.name == "a" && whileA) std::exchange(whileA, nullptr)();
    });
    return names;
  }

  CallbackList<Named> list;
  std::function<void()> whileA;
};

TEST_F(CallbackListTest, CallsInOrderOfRegistration) {
  const XnCallbackHandle a = list.Add({"a"});
  list.Add({"b"});
  EXPECT_THAT(Called(), ElementsAre("a", "b"));
  list.Remove(a);
  // Removing a handle twice does no harm: the second call finds no entry to wait for.
  list.Remove(a);
  EXPECT_THAT(Called(), ElementsAre("b"));
}

TEST_F(CallbackListTest, ChangesDuringACall) {
  const XnCallbackHandle a = list.Add({"a"});
  const XnCallbackHandle b = list.Add({"b"});
  list.Add({"c"});
  whileA = [&] {
    // Removes the callback that is running in this very thread; waiting for its end would never
    // finish.
    list.Remove(a);
    list.Remove(b);
    list.Add({"d"});
    EXPECT_THAT(Called(), ElementsAre("c", "d"));
  };
  // The outer call began with three registrations, so "d", the fourth, is left out, while the
  // nested call already includes it.
  EXPECT_THAT(Called(), ElementsAre("a", "c"));
  EXPECT_THAT(Called(), ElementsAre("c", "d"));
}

// Whoever removes a callback then frees what its cookie points to.
TEST_F(CallbackListTest, RemovalWaitsForACallInAnotherThread) {
  const XnCallbackHandle a = list.Add({"a"});
  std::promise<void> running;
  std::atomic<bool> hasEnded = false;
  whileA = [&] {
    running.set_value();
    // Gives Remove time to return too early, which would leave "hasEnded" false.
    std::this_thread::sleep_for(std::chrono::milliseconds(50));
    hasEnded = true;
  };
  const auto call = std::async(std::launch::async, [&] { Called(); });
  // Removal must not begin before the callback runs, or there would be nothing to wait for.
  running.get_future().wait();
  list.Remove(a);
  EXPECT_TRUE(hasEnded);
}

}  // namespace
