#include <dlfcn.h>
#include <gtest/gtest.h>

namespace {

template <class Result>
Result Call(void* library, const char* function) {
  return reinterpret_cast<Result (*)()>(dlsym(library, function))();
}

// Both modules live in the application's process, and each has a frame store and settings of its own.
TEST(SeparateStateTest, SharesNoStateBetweenLibraries) {
  void* first = dlopen(FIRST_LIBRARY, RTLD_NOW | RTLD_GLOBAL);
  void* second = dlopen(SECOND_LIBRARY, RTLD_NOW | RTLD_GLOBAL);
  ASSERT_TRUE(first && second) << dlerror();
  for (const char* state : {"FrameStore", "FileCache"}) {
    EXPECT_EQ(Call<const void*>(first, state), Call<const void*>(first, state)) << state;
    EXPECT_NE(Call<const void*>(first, state), Call<const void*>(second, state)) << state;
  }
  EXPECT_EQ(1, Call<int>(first, "CountInlineCalls"));
  EXPECT_EQ(2, Call<int>(first, "CountInlineCalls"));
  EXPECT_EQ(1, Call<int>(second, "CountInlineCalls"));
}

}  // namespace
