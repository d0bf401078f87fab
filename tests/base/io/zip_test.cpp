/*
 * Writes archives into memory with ZipWriter, reads them back with ZipReader, and then alters
 * their bytes. Legal variants must still be readable, while damage must end in BadFormat. An error
 * of the stream itself must come through unchanged.
 */
#include "base/io/zip.h"

#include <gtest/gtest.h>

namespace base {
namespace {

TEST(Zip, ReadsBackWhatItWrote) {
  std::string large;
  for (int i = 0; i < 100000; ++i) large += std::to_string(i);
  ZipWriter writer;
  writer.add("manifest.json", large);
  writer.add("Empty", "");
  auto archive = std::make_shared<MemoryStream>();
  writer.finish(*archive);
  EXPECT_LT(archive->length(), static_cast<int64_t>(large.size()));

  const ZipReader reader(archive);
  ASSERT_EQ(reader.entries().size(), 2u);
  EXPECT_EQ(reader.find("manifest.json")->size, static_cast<int64_t>(large.size()));
  EXPECT_EQ(reader.read("manifest.json"), large);
  EXPECT_EQ(reader.read("Empty"), "");
  EXPECT_THROW(reader.read("empty"), NotFound);
  const auto entry = reader.open("manifest.json");
  entry->seek(5000);
  // Going back is the hard case, because packed data can be unpacked only from its start.
  entry->seek(100);
  char piece[10];
  ASSERT_EQ(entry->read(piece, 10), 10u);
  EXPECT_EQ(std::string(piece, 10), large.substr(100, 10));

  // Tools that write to a pipe know neither checksum nor sizes when they write an entry's header.
  std::string piped = archive->bytes() + "\n";
  // Bit 3 of the flags at byte 6 says that these values follow the data. Bytes 14 to 25 hold the
  // checksum and two sizes, 4 bytes each, and are cleared here.
  piped[6] |= 8;
  piped.replace(14, 12, 12, '\0');
  EXPECT_EQ(ZipReader(std::make_shared<MemoryStream>(piped)).read("manifest.json"), large);
  auto nothing = std::make_shared<MemoryStream>();
  ZipWriter().finish(*nothing);
  EXPECT_TRUE(ZipReader(nothing).entries().empty());
}

TEST(Zip, RefusesDamagedArchives) {
  ZipWriter writer;
  writer.add("a", std::string(5000, 'x') + "end");
  MemoryStream archive;
  writer.finish(archive);
  EXPECT_THROW(ZipReader(std::make_shared<MemoryStream>("no archive")), BadFormat);
  // The record that ends a zip archive takes at least 22 bytes, so a cut of 30 removes its
  // beginning.
  EXPECT_THROW(ZipReader(std::make_shared<MemoryStream>(archive.bytes().substr(0, archive.bytes().size() - 30))),
               BadFormat);
  std::string damaged = archive.bytes();
  // The header takes 30 bytes and the name one more, so this byte lies behind both.
  damaged[40] ^= 0x55;
  EXPECT_THROW(ZipReader(std::make_shared<MemoryStream>(damaged)).read("a"), BadFormat);
  struct Unplugged : MemoryStream {
    using MemoryStream::MemoryStream;
    size_t read(char*, size_t) override { throw IoError(IoKind::Other, "the disk is gone"); }
  };
  EXPECT_THROW(ZipReader(std::make_shared<Unplugged>(archive.bytes())), IoError) << "the archive may be intact";
}

}  // namespace
}  // namespace base
