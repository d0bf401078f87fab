// Writes one message in the protocol-buffers wire format. A field is a header and a value; a nested message is closed
// with the token it was opened with, innermost first, and gets its length then.
#pragma once

#include <cstdint>
#include <span>
#include <string>
#include <string_view>

namespace game {

enum class WireType : int32_t { Variant = 0, Fixed64 = 1, String = 2, Fixed32 = 5 };

class ProtoWriter {
 public:
  void WriteFieldHeader(int32_t number, WireType type) {
    writeVarint(static_cast<uint32_t>(number) << 3 | static_cast<uint32_t>(type));
  }
  void WriteInt32(int32_t value) { writeVarint(static_cast<uint64_t>(static_cast<int64_t>(value))); }
  void WriteInt64(int64_t value) {  // ZigZag
    writeVarint(static_cast<uint64_t>(value) << 1 ^ static_cast<uint64_t>(value >> 63));
  }
  void WriteBoolean(bool value) { writeVarint(value); }
  void WriteSingle(float value);
  void WriteDouble(double value);
  void WriteString(std::string_view text);  // lone halves of a character become U+FFFD
  void WriteBytes(std::span<const uint8_t> bytes);

  class SubItemToken {
    friend class ProtoWriter;
    size_t start = 0;
  };
  SubItemToken StartSubItem();
  void EndSubItem(SubItemToken token);

  // The message; the writer is empty again afterwards.
  std::string take();

 private:
  void writeVarint(uint64_t value) {
    char* at = room(10);
    while (value >= 0x80) *at++ = static_cast<char>(value | 0x80), value >>= 7;
    *at++ = static_cast<char>(value);
    size_ = static_cast<size_t>(at - bytes_.data());
  }
  char* room(size_t size) {
    if (bytes_.size() - size_ < size) grow(size);
    return bytes_.data() + size_;
  }
  void grow(size_t size);
  void write(const void* bytes, size_t size);

  std::string bytes_;  // longer than the message while it is written
  size_t size_ = 0;
};

}  // namespace game
