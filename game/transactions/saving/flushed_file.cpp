/*
 * Stores a set of files as a row of sealed records: one whole set, then the changes since. Reading
 * replays the records in order up to the first damaged one. Writing compares the new set with
 * sizes and checksums remembered from the last write, and appends only the difference while the
 * file is still the one this object wrote. Otherwise it replaces the whole file.
 */
#include "game/transactions/saving/flushed_file.h"

#include "base/data/hash.h"
#include "base/io/in_place.h"
#include "base/io/sealed_file.h"
#include "game/data/wire/generated_serializer.h"

CITY_FIELDS(FlushedSet);
CITY_TABLE(FlushedSet, field<&T::DeviceStart>("DeviceStart").wire(1), field<&T::Files>("Files").wire(2),
           field<&T::Grown>("Grown").wire(3), field<&T::Gone>("Gone").wire(4));

namespace game {

namespace {

// The disk writes whole pages, so a page that a power loss spoils must not hold older data.
constexpr size_t kPageBytes = 4096;

std::string sealed(const FlushedSet& set) {
  std::string bytes = base::sealed(GeneratedSerializer::Serialize(set), {1, "copy"});
  // Rounds up to full pages: 5000 bytes become 8192, while 4096 stay 4096. The next record then
  // starts on a page of its own.
  bytes.resize((bytes.size() + kPageBytes - 1) / kPageBytes * kPageBytes, '\n');
  return bytes;
}

std::string_view textOf(const std::vector<uint8_t>& bytes) {
  return {reinterpret_cast<const char*>(bytes.data()), bytes.size()};
}

}  // namespace

FlushedSet FlushedFile::Read() const {
  const std::string file = base::readFile(path_);
  std::string_view rest = file;
  FlushedSet merged;
  while (!rest.empty()) {
    std::string_view content;
    base::Seal seal;
    // an incomplete write: ignore it
    if (base::unseal(base::takeSealed(rest), content, seal) == base::SealState::Damaged) break;
    const FlushedSet next = GeneratedSerializer::Deserialize<FlushedSet>(content);
    merged.DeviceStart = next.DeviceStart;
    for (const auto& [name, bytes] : next.Files) merged.Files.set(name, bytes);
    for (const auto& [name, bytes] : next.Grown) {
      // Growth only makes sense for a file that an earlier record has brought, so the order of the
      // records matters.
      std::vector<uint8_t>& before = merged.Files.at(name);
      before.insert(before.end(), bytes.begin(), bytes.end());
    }
    for (const std::string& name : next.Gone) merged.Files.remove(name);
    // Skips the padding. After the last record nothing but line breaks is left, the search returns
    // `npos`, and the minimum turns that into the whole rest.
    rest.remove_prefix(std::min(rest.find_first_not_of('\n'), rest.size()));
  }
  if (merged.Files.empty()) throw base::BadFormat("The copy is damaged or empty.");
  return merged;
}

FlushedSet FlushedFile::changesTo(const FlushedSet& set) const {
  FlushedSet changes{set.DeviceStart, {}, {}, {}};
  for (const auto& [name, bytes] : set.Files) {
    // A file that had 100 bytes and now has 130 with the same first 100 is stored as 30 bytes of
    // growth. If it is shorter, or the old part differs, it is stored whole.
    const Written* before = written_.find(name);
    if (!before || before->size > bytes.size() || base::sha256(textOf(bytes).substr(0, before->size)) != before->sum)
      changes.Files.set(name, bytes);
    else if (before->size < bytes.size())
      changes.Grown.set(name, std::vector(bytes.begin() + static_cast<std::ptrdiff_t>(before->size), bytes.end()));
  }
  for (const std::string& name : written_.keys())
    if (!set.Files.contains(name)) changes.Gone.add(name);
  return changes;
}

void FlushedFile::Write(const FlushedSet& set) {
  const size_t before = std::exchange(currentSize_, 0);  // if this fails, the next call writes the whole file
  // The first write of each object is a whole one, because `currentSize_` starts at 0. So is the
  // next one if the file has a different size than this object left.
  const bool isUntouched = before && base::fileExists(path_) && base::fileSize(path_) == static_cast<int64_t>(before);
  std::string bytes;
  if (isUntouched) {
    const FlushedSet changes = changesTo(set);
    if (changes.Files.empty() && changes.Grown.empty() && changes.Gone.empty()) return void(currentSize_ = before);
    bytes = sealed(changes);
  }
  // Limits the file to twice its last whole size: one written with 40960 bytes may grow to 81920,
  // then it is written anew.
  if (isUntouched && before + bytes.size() <= 2 * wholeSize_) {
    base::InPlaceWrite(path_, bytes, before).flush();
    currentSize_ = before + bytes.size();
  } else {
    bytes = sealed(set);
    base::replaceFile(path_, bytes);
    currentSize_ = wholeSize_ = bytes.size();
  }
  // Reached only after a successful write. After a failure the old entries remain, but go unused,
  // as `currentSize_` is 0 then.
  written_.clear();
  for (const auto& [name, content] : set.Files)
    written_.set(name, Written{content.size(), base::sha256(textOf(content))});
}

}  // namespace game
