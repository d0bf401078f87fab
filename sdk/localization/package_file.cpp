/*
 * Turns a package into bytes and back. WritePackage puts the version first, then the text block,
 * then the bundles with their records; ReadPackage walks the same order, so `write` and
 * `readString` must change together. Reader keeps one shrinking view of the bytes, and each read
 * takes its part off the front. Failed checks are thrown as exceptions and become a Result in
 * ReadPackage.
 */
#include "sdk/localization/package_file.h"

#include "base/text/format.h"
#include "sdk/core/vlq.h"

namespace sdk::localization {
namespace {

// Compared before the rest is read, so a new layout needs a new number here; otherwise older files
// would be parsed by the wrong rules.
constexpr int32_t kVersion = 1;

class Writer {
 public:
  void number(int32_t value) { WriteVLQ(out, value); }
  void text(std::string_view value) {
    // The length is taken from the cleaned text, since cleaning can change the size and the reader
    // would then lose its place.
    const std::string clean = base::toValidUtf8(value);
    WriteVLQUnsigned(out, clean.size());
    out += clean;
  }
  void attributes(const std::vector<LocStringAttributes>& list) {
    number(static_cast<int32_t>(list.size()));
    for (const LocStringAttributes entry : list) number(entry.Value());
  }
  std::string out;
};

class Reader {
 public:
  explicit Reader(std::string_view bytes) : rest_(bytes) {}

  int32_t number() {
    const int64_t value = ReadVLQInt64(rest_);
    // The cast drops the upper bits, so a value that does not fit differs from its own cast:
    // 4294967297 would become 1 and is refused.
    if (value != static_cast<int32_t>(value)) throw base::Overflow("A number is too large.");
    return static_cast<int32_t>(value);
  }
  // The number of following entries. Each takes at least `least` bytes, so a damaged count cannot allocate more than
  // the file could hold.
  size_t count(size_t least) { return checked(number(), least); }
  // Unlike in `count`, where it means none, a negative number is an error here.
  size_t entries() {
    const int32_t value = number();
    if (value < 0) throw base::BadFormat("A count is negative.");
    return checked(value, 2);
  }
  // `rest_` already starts behind the count. With 9 bytes left and `least` 2, a count of 4 passes
  // and 5 throws; dividing avoids the overflow that a multiplication could bring. Zero or less
  // gives an empty list.
  size_t checked(int32_t value, size_t least) const {
    if (value > 0 && static_cast<size_t>(value) > rest_.size() / least)
      throw base::BadFormat("A list is longer than the file.");
    return value > 0 ? static_cast<size_t>(value) : 0;
  }
  std::string_view bytes(size_t size) {
    if (size > rest_.size()) throw base::BadFormat("The file is cut off.");
    const std::string_view data = rest_.substr(0, size);
    rest_.remove_prefix(size);
    return data;
  }
  std::string text() { return std::string(bytes(ReadVLQUInt64(rest_))); }
  std::vector<LocStringAttributes> attributes() {
    std::vector<LocStringAttributes> list(count(1));
    for (auto& entry : list) entry = LocStringAttributes(number());
    return list;
  }

 private:
  std::string_view rest_;
};

void write(Writer& to, const LocString& record) {
  to.number(record.Value);
  to.number(record.Attributes.Value());
  to.attributes(record.ReplacementAttributes);
  to.number(static_cast<int32_t>(record.Variations.size()));
  for (const LocVariationEntry& variation : record.Variations) {
    to.attributes(variation.Attributes);
    to.number(variation.StringValue);
  }
  to.number(static_cast<int32_t>(record.NamedParameters.size()));
  for (const auto& [name, index] : record.NamedParameters) {
    to.text(name);
    to.number(index);
  }
}

LocString readString(Reader& from, const LocPackage& package) {
  // Checks against the text block, which `read` fills before it reads the records; with an empty
  // block, no record is accepted.
  const auto readOffset = [&] {
    const int32_t offset = from.number();
    if (offset < 0 || static_cast<size_t>(offset) >= package.StringData.size()) {
      throw base::BadFormat("A text is outside the text block.");
    }
    return offset;
  };
  LocString record;
  record.Value = readOffset();
  record.Attributes = LocStringAttributes(from.number());
  record.ReplacementAttributes = from.attributes();
  // At least two bytes each: the number of attributes and the offset.
  record.Variations.resize(from.count(2));
  for (LocVariationEntry& variation : record.Variations) {
    variation.Attributes = from.attributes();
    variation.StringValue = readOffset();
  }
  for (size_t left = from.count(2); left > 0; --left) {
    // Read in a statement of its own, because the order in which arguments are evaluated is not
    // fixed and the name comes first in the file.
    std::string name = from.text();
    record.NamedParameters.set(std::move(name), from.number());
  }
  return record;
}

LocPackage read(Reader& from) {
  LocPackage package;
  const int32_t size = from.number();
  if (size < 0) throw base::BadFormat("The size of the text block is negative.");
  package.StringData = from.bytes(static_cast<size_t>(size));
  // With a zero byte at the end, a text that starts at an accepted offset also ends inside the
  // block.
  if (!package.StringData.empty() && package.StringData.back() != '\0')
    throw base::BadFormat("The last text has no end.");
  for (size_t bundles = from.entries(); bundles > 0; --bundles) {
    std::string name = from.text();
    LocBundle bundle;
    for (size_t strings = from.entries(); strings > 0; --strings) {
      std::string key = from.text();
      bundle.Strings.set(std::move(key), readString(from, package));
    }
    package.Bundles.set(std::move(name), std::move(bundle));
  }
  return package;
}

}  // namespace

std::string WritePackage(const LocPackage& package) {
  Writer to;
  to.number(kVersion);
  to.number(static_cast<int32_t>(package.StringData.size()));
  to.out += package.StringData;
  to.number(static_cast<int32_t>(package.Bundles.size()));
  for (const auto& [name, bundle] : package.Bundles) {
    to.text(name);
    to.number(static_cast<int32_t>(bundle.Strings.size()));
    for (const auto& [key, record] : bundle.Strings) {
      to.text(key);
      write(to, record);
    }
  }
  // `out` is a member, so without the move it would be copied.
  return std::move(to.out);
}

Result<LocPackage, DeserializationError> ReadPackage(std::string_view bytes) {
  using Read = Result<LocPackage, DeserializationError>;
  try {
    Reader from(bytes);
    const int32_t version = from.number();
    if (version != kVersion) {
      return Read::Error(DeserializationError::WrongVersion,
                         base::format("Expected locale version {0}, found {1}", kVersion, version));
    }
    return Read::Success(read(from));
  } catch (const base::Error& error) {
    return Read::Error(DeserializationError::InvalidFormat, "The string package is damaged: " + error.message(),
                       nullptr, std::current_exception());
  }
}

}  // namespace sdk::localization
