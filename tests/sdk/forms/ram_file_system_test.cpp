#include "sdk/forms/ram_file_system.h"

#include "tests/kit/error_message.h"

namespace sdk::content {
namespace {

TEST(RamFiles, RespectTheirSharingModes) {
  const auto files = std::make_shared<RamFileSystem>("n");
  files->ReplaceFile("A.txt", "0123456789");
  EXPECT_TRUE(files->FileExists("a.txt"));
  const auto open = [&](FileAccess access, FileShare share) {
    return files->Open("a.txt", FileMode::Open, access, share);
  };
  {
    const StreamPtr one = open(FileAccess::Read, FileShare::Read), two = open(FileAccess::Read, FileShare::Read);
    char a = 0, b = 0;
    one->seek(5);
    one->read(&a, 1), two->read(&b, 1);
    EXPECT_EQ(a, '5');
    EXPECT_EQ(b, '0');
    EXPECT_EQ(kit::errorMessageOf([&] { open(FileAccess::Write, FileShare::ReadWrite); }),
              "Cannot open the file 'ramfs://n/A.txt' with FileAccess.Write because is it currently open with "
              "FileShare.Read");
    EXPECT_EQ(kit::errorMessageOf([&] { open(FileAccess::Read, FileShare::None); }),
              "Cannot open the file 'ramfs://n/A.txt' with Fileshare.None because is it currently open with "
              "FileAccess.Read");
    EXPECT_EQ(kit::errorMessageOf([&] { files->DeleteFile("A.txt"); }),
              "Cannot delete file 'ramfs://n/A.txt'; it is currently open.");
  }
  files->DeleteFile("A.txt");
  EXPECT_THROW(files->GetFileLength("A.txt"), base::IoError);
}

TEST(RamFiles, CloseWithTheirFileSystem) {
  auto files = std::make_shared<RamFileSystem>("n");
  files->ReplaceFile("A.txt", "0123456789");
  const StreamPtr open = files->Open("A.txt", FileMode::Open, FileAccess::Read, FileShare::Read);
  files = nullptr;
  char a = 0;
  EXPECT_THROW(open->read(&a, 1), base::IoError);
  EXPECT_THROW(open->length(), base::IoError);
}

}  // namespace
}  // namespace sdk::content
