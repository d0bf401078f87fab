#include "game/data/wire/proto_writer.h"

#include <google/protobuf/io/coded_stream.h>

#include <algorithm>
#include <cstring>
#include <utility>

#include "base/text/text.h"

namespace game {

using google::protobuf::io::CodedOutputStream;

void ProtoWriter::grow(size_t size) { bytes_.resize(std::max<size_t>(bytes_.size() * 2, size_ + size + 256)); }

void ProtoWriter::write(const void* bytes, size_t size) {
  char* to = room(size);
  if (size) std::memcpy(to, bytes, size);
  size_ += size;
}

void ProtoWriter::WriteSingle(float value) {
  uint32_t bits;
  std::memcpy(&bits, &value, sizeof bits);
  CodedOutputStream::WriteLittleEndian32ToArray(bits, reinterpret_cast<uint8_t*>(room(sizeof bits)));
  size_ += sizeof bits;
}

void ProtoWriter::WriteDouble(double value) {
  uint64_t bits;
  std::memcpy(&bits, &value, sizeof bits);
  CodedOutputStream::WriteLittleEndian64ToArray(bits, reinterpret_cast<uint8_t*>(room(sizeof bits)));
  size_ += sizeof bits;
}

void ProtoWriter::WriteString(std::string_view text) {
  if (!base::isWellFormed(text)) return WriteString(base::outward(text));
  writeVarint(text.size());
  write(text.data(), text.size());
}

void ProtoWriter::WriteBytes(std::span<const uint8_t> bytes) {
  writeVarint(bytes.size());
  write(bytes.data(), bytes.size());
}

// Most nested messages are shorter than 128 bytes: one byte is kept for their length, longer ones move up at the end.
ProtoWriter::SubItemToken ProtoWriter::StartSubItem() {
  SubItemToken token;
  *room(1) = 0;
  token.start = ++size_;
  return token;
}

void ProtoWriter::EndSubItem(SubItemToken token) {
  const size_t length = size_ - token.start;
  if (length < 0x80) {
    bytes_[token.start - 1] = static_cast<char>(length);
    return;
  }
  const size_t more = CodedOutputStream::VarintSize32(static_cast<uint32_t>(length)) - 1;
  room(more);
  char* start = bytes_.data() + token.start;
  std::memmove(start + more, start, length);
  CodedOutputStream::WriteVarint32ToArray(static_cast<uint32_t>(length), reinterpret_cast<uint8_t*>(start - 1));
  size_ += more;
}

std::string ProtoWriter::take() {
  bytes_.resize(std::exchange(size_, 0));
  return std::exchange(bytes_, {});
}

}  // namespace game
