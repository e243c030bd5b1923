/*
 * Replaces files on the real file system and looks at what is left there. Each test works in a
 * temporary folder that is the current one, so relative paths and links stay inside it. The first
 * test takes the way by renaming, the second the targets that are written in place.
 */
#include "SensorUtilities/Files/ReplaceFile.h"

#include <XnOS.h>
#include <fcntl.h>
#include <sys/stat.h>

#include "SensorUtilities/Files/TestFolder.h"

namespace fs = std::filesystem;

namespace {

struct stat StatusOf(const char* path) {
  struct stat status {};
  EXPECT_EQ(stat(path, &status), 0);
  return status;
}

TEST(ReplaceFileTest, ALinkStaysAndItsFileKeepsItsOwnerAndPermissions) {
  const TestFolder folder;
  folder.Write("store/calibration", "old");
  // Only root may give a file away, so other users check just that their own ids stay.
  if (geteuid() == 0) {
    ASSERT_EQ(chown("store/calibration", 1234, 1235), 0);
  }
  chmod("store/calibration", 0640);
  const struct stat before = StatusOf("store/calibration");
  // A leftover under the temporary name. Were it not removed first, the bytes would go to its
  // target and the rename would put a link in the file's place.
  fs::create_symlink("elsewhere", "store/calibration.new");
  fs::create_symlink("calibration", "store/latest");
  fs::create_symlink("store/latest", "link");
  fs::create_symlink("store/none", "dangling");
  for (const auto& [link, file] : {std::pair{"link", "store/calibration"}, {"dangling", "store/none"}}) {
    EXPECT_EQ(ReplaceFile(link, "new"), XN_STATUS_OK);
    EXPECT_TRUE(fs::is_symlink(link));
    EXPECT_TRUE(fs::is_regular_file(fs::symlink_status(file)));
    EXPECT_EQ(folder.Read(file), "new");
  }
  EXPECT_TRUE(fs::is_symlink("store/latest"));
  const struct stat after = StatusOf("store/calibration");
  EXPECT_EQ(after.st_mode, before.st_mode);
  EXPECT_EQ(after.st_uid, before.st_uid);
  EXPECT_EQ(after.st_gid, before.st_gid);

  // The status of a circle is neither regular nor not found, so FollowLinks, which would never
  // come back, is not called.
  fs::create_symlink("circle", "circle");
  EXPECT_EQ(ReplaceFile("circle", "new"), XN_STATUS_OS_FILE_OPEN_FAILED);
}

TEST(ReplaceFileTest, WhereNothingFitsBesideTheFileItIsWrittenInPlace) {
  const TestFolder folder;
  // With ".new" added the name has 259 characters, above the usual limit of 255.
  const std::string longestName(255, 'x');  // stops root too, whom no folder refuses a file
  folder.Write(longestName, "old and longer");
  EXPECT_EQ(ReplaceFile(longestName, "new"), XN_STATUS_OK);
  EXPECT_EQ(folder.Read(longestName), "new");
  EXPECT_EQ(ReplaceFile("none/file", "new"), XN_STATUS_OS_FILE_OPEN_FAILED);

  mkfifo("pipe", 0600);
  // Without a reader, opening the pipe for writing would wait for ever.
  const int reader = open("pipe", O_RDONLY | O_NONBLOCK);
  EXPECT_EQ(ReplaceFile("pipe", "new"), XN_STATUS_OK);
  EXPECT_TRUE(fs::is_fifo("pipe"));
  close(reader);
}

}  // namespace
