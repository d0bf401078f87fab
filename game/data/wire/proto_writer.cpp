/*
 * Appends encoded values to a single buffer that grows on demand. Nested messages are written
 * directly into it behind a one-byte gap, and their length is filled in when they are closed.
 */
#include "game/data/wire/proto_writer.h"

#include <google/protobuf/io/coded_stream.h>

#include <algorithm>
#include <cstring>
#include <utility>

#include "base/text/text.h"

namespace game {

using google::protobuf::io::CodedOutputStream;

void ProtoWriter::grow(size_t size) {
  const size_t used = this->size(), capacity = static_cast<size_t>(end_ - bytes_.get());
  // At least doubles, so that many small writes cause few copies. The first 10-byte request
  // allocates 266 bytes.
  const size_t newCapacity = std::max<size_t>(capacity * 2, used + size + 256);
  auto larger = std::make_unique_for_overwrite<char[]>(newCapacity);
  if (used) std::memcpy(larger.get(), bytes_.get(), used);
  bytes_ = std::move(larger);
  // Both pointers must follow the new buffer; places returned earlier by reserveBytes are invalid
  // from here on.
  position_ = bytes_.get() + used;
  end_ = bytes_.get() + newCapacity;
}

void ProtoWriter::write(const void* bytes, size_t size) {
  char* to = reserveBytes(size);
  if (size) std::memcpy(to, bytes, size);
  position_ = to + size;
}

void ProtoWriter::WriteSingle(float value) {
  uint32_t bits;
  std::memcpy(&bits, &value, sizeof bits);
  CodedOutputStream::WriteLittleEndian32ToArray(bits, reinterpret_cast<uint8_t*>(reserveBytes(sizeof bits)));
  position_ += sizeof bits;
}

void ProtoWriter::WriteDouble(double value) {
  uint64_t bits;
  std::memcpy(&bits, &value, sizeof bits);
  CodedOutputStream::WriteLittleEndian64ToArray(bits, reinterpret_cast<uint8_t*>(reserveBytes(sizeof bits)));
  position_ += sizeof bits;
}

void ProtoWriter::WriteString(std::string_view text) {
  if (!base::isWellFormed(text)) return WriteString(base::toValidUtf8(text));
  writeVarint(text.size());
  write(text.data(), text.size());
}

void ProtoWriter::WriteBytes(std::span<const uint8_t> bytes) {
  writeVarint(bytes.size());
  write(bytes.data(), bytes.size());
}

void ProtoWriter::moveUp(size_t start, size_t length) {
  // One byte is already reserved. A length of 300 takes two, so the content moves up by one.
  const size_t shift = CodedOutputStream::VarintSize32(static_cast<uint32_t>(length)) - 1;
  reserveBytes(shift);
  // Computed only now, because reserving may have replaced the buffer. Tokens of outer messages
  // are offsets and remain correct.
  char* from = bytes_.get() + start;
  std::memmove(from + shift, from, length);
  CodedOutputStream::WriteVarint32ToArray(static_cast<uint32_t>(length), reinterpret_cast<uint8_t*>(from - 1));
  position_ += shift;
}

std::string ProtoWriter::Take() {
  // Copies the message out and keeps the buffer for the next one.
  std::string message(bytes_.get(), size());
  position_ = bytes_.get();
  return message;
}

}  // namespace game
