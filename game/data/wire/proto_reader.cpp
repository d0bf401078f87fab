/*
 * Decodes wire-format values from a flat block of bytes through a CodedInputStream. Reading a
 * header leaves its tag in `tag_`, which then decides how SkipField passes over the value. Nested
 * messages narrow the stream's limit in StartSubItem and restore it in EndSubItem, so the two must
 * be paired, innermost first. Bad input ends in a BadFormat exception.
 */
#include "game/data/wire/proto_reader.h"

#include <bit>

#include "base/error/error.h"
#include "base/text/text.h"

namespace game {

using google::protobuf::io::CodedInputStream;

namespace {

constexpr const char* kTruncated =
    "While parsing a protocol message, the input ended unexpectedly in the middle of a field.  This could mean either "
    "than the input has been truncated or that an embedded message misreported its own length.";
constexpr const char* kTooDeep = "Protocol message had too many levels of nesting.";

int checkedSize(std::string_view bytes) {
  // Checked before the stream is constructed; within this limit the size also fits into the int
  // that the stream takes.
  if (bytes.size() > ProtoReader::kSizeLimit) throw base::BadFormat("Protocol message was too large.");
  return static_cast<int>(bytes.size());
}

}  // namespace

ProtoReader::ProtoReader(std::string_view bytes)
    : in_(reinterpret_cast<const uint8_t*>(bytes.data()), checkedSize(bytes)) {}

// Tags below 8 have no field number: either the end of the message, or invalid bytes.
void ProtoReader::checkEnd() {
  if (tag_ == 0 && in_.ConsumedEntireMessage()) return;
  if (tag_ == 0 && in_.BytesUntilLimit() == 0) fail();
  throw base::BadFormat("Protocol message contained an invalid tag (zero).");
}

void ProtoReader::fail() {
  // A varint has at most 10 bytes, so with 10 or more left a failed read cannot be due to missing
  // input. Fixed values need 8 bytes at most and thus end up below.
  if (in_.BytesUntilLimit() >= 10) throw base::BadFormat("CodedInputStream encountered a malformed varint.");
  throw base::BadFormat(kTruncated);
}

int ProtoReader::readLength() {
  int size;
  // Compares with the innermost open limit, not just the whole input. Callers depend on this: they
  // skip, copy or allocate `size` bytes without a further check.
  if (!in_.ReadVarintSizeAsInt(&size) || size > in_.BytesUntilLimit()) throw base::BadFormat(kTruncated);
  return size;
}

void ProtoReader::enterMessage() {
  // Nested messages and skipped groups share this count, which also bounds the recursion of
  // `skip`. The 100th level is accepted, the 101st throws.
  if (++depth_ > kDepthLimit) throw base::BadFormat(kTooDeep);
}

void ProtoReader::SkipField() {
  if (tag_ == 0) throw base::BadOperation("SkipField cannot be called at the end of a message");
  skip(tag_);
}

void ProtoReader::skip(uint32_t tag) {
  switch (tag & 7) {
    case 0: {
      uint64_t value;
      if (!in_.ReadVarint64(&value)) fail();
      break;
    }
    case 1:
    case 5:
      if (!in_.Skip((tag & 7) == 1 ? 8 : 4)) fail();
      break;
    case 2:
      in_.Skip(readLength());
      break;
    case 3:
      enterMessage();
      // A group has no length, so its fields are skipped one by one until the end tag. `tag_` is
      // overwritten on the way; the parameter keeps the opening tag for the comparison.
      while (true) {
        readTag();
        if (tag_ == 0) throw base::BadFormat(kTruncated);
        if ((tag_ & 7) == 4) break;
        skip(tag_);
      }
      if (tag_ >> 3 != tag >> 3) throw base::BadFormat("Protocol message end-group tag did not match expected tag.");
      --depth_;
      break;
  }
}

int64_t ProtoReader::ReadInt64() {
  uint64_t value;
  if (!in_.ReadVarint64(&value)) fail();
  // The lowest bit is the sign: 4 becomes 2, and 3 becomes 1 ^ -1 = -2.
  return static_cast<int64_t>((value >> 1) ^ -(value & 1));
}

bool ProtoReader::ReadBoolean() {
  uint64_t value;
  if (!in_.ReadVarint64(&value)) fail();
  return value != 0;
}

float ProtoReader::ReadSingle() {
  uint32_t bits;
  if (!in_.ReadLittleEndian32(&bits)) fail();
  return std::bit_cast<float>(bits);
}

double ProtoReader::ReadDouble() {
  uint64_t bits;
  if (!in_.ReadLittleEndian64(&bits)) fail();
  return std::bit_cast<double>(bits);
}

void ProtoReader::ReadString(std::string& text) {
  const int size = readLength();
  const void* data = nullptr;
  int available = 0;
  in_.GetDirectBufferPointerInline(&data, &available);
  // Copies straight from the input, which is one contiguous buffer. Getting the pointer does not
  // advance the stream, hence the Skip afterwards.
  text.assign(static_cast<const char*>(data), static_cast<size_t>(size));
  in_.Skip(size);
  if (!base::isWellFormed(text)) text = base::toValidUtf8(text);
}

std::vector<uint8_t> ProtoReader::ReadBytes() {
  std::vector<uint8_t> bytes(static_cast<size_t>(readLength()));
  in_.ReadRaw(bytes.data(), static_cast<int>(bytes.size()));
  return bytes;
}

ProtoReader::SubItemToken ProtoReader::StartSubItem() {
  enterMessage();
  SubItemToken token;
  token.lastEnd = in_.PushLimit(readLength());
  return token;
}

void ProtoReader::EndSubItem(SubItemToken token) {
  // The nested message must have been read to its end. A pending tag of 0 is fine:
  // TryReadFieldHeader leaves it when a list ends together with the message. It is cleared below
  // so that the outer message reads a new tag.
  if ((isTagPending_ && tag_ != 0) || in_.BytesUntilLimit() != 0) throw base::BadFormat(kTruncated);
  isTagPending_ = false;
  in_.PopLimit(token.lastEnd);
  --depth_;
}

}  // namespace game
