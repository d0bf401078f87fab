// Writes one message in the protocol-buffers wire format. A field is a header and a value. Close nested messages with
// the token returned when they were opened, innermost first; this also fills in their length.
#pragma once

#include <cstdint>
#include <memory>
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
  void WriteFieldHeader(uint32_t tag) { writeVarint(tag); }
  void WriteInt32(int32_t value) { writeVarint(static_cast<uint64_t>(static_cast<int64_t>(value))); }
  void WriteInt64(int64_t value) {  // ZigZag
    writeVarint(static_cast<uint64_t>(value) << 1 ^ static_cast<uint64_t>(value >> 63));
  }
  void WriteBoolean(bool value) { writeVarint(value); }
  void WriteSingle(float value);
  void WriteDouble(double value);
  void WriteString(std::string_view text);  // unpaired surrogates become U+FFFD
  void WriteBytes(std::span<const uint8_t> bytes);

  class SubItemToken {
    friend class ProtoWriter;
    size_t start = 0;
  };
  // Reserves one byte for the length, as most nested messages are shorter than 128 bytes; longer ones are moved at the
  // end.
  SubItemToken StartSubItem() {
    *reserveBytes(1) = 0;
    ++position_;
    SubItemToken token;
    token.start = size();
    return token;
  }
  void EndSubItem(SubItemToken token) {
    const size_t length = size() - token.start;
    if (length < 0x80)
      bytes_[token.start - 1] = static_cast<char>(length);
    else
      moveUp(token.start, length);
  }

  // Returns the message; the writer is empty afterwards.
  std::string Take();

 private:
  void writeVarint(uint64_t value) {
    char* at = reserveBytes(10);
    for (; value >= 0x80; value >>= 7) *at++ = static_cast<char>(value | 0x80);
    *at++ = static_cast<char>(value);
    position_ = at;
  }
  // Returns a place with at least `size` free bytes.
  char* reserveBytes(size_t size) {
    if (static_cast<size_t>(end_ - position_) < size) grow(size);
    return position_;
  }
  void grow(size_t size);
  void moveUp(size_t start, size_t length);
  void write(const void* bytes, size_t size);
  size_t size() const { return static_cast<size_t>(position_ - bytes_.get()); }

  std::unique_ptr<char[]> bytes_;
  char* position_ = nullptr;
  char* end_ = nullptr;
};

}  // namespace game
