#pragma once

#include <array>
#include <cstdint>
#include <functional>
#include <string>
#include <string_view>

namespace base {

// 128 bits in the order of the written form.
struct Guid {
  std::array<uint8_t, 16> bytes{};

  static Guid random();
  static bool parse(std::string_view text, Guid& guid);  // with or without dashes and braces
  std::string text() const;                              // "00112233-4455-6677-8899-aabbccddeeff"
  bool isEmpty() const { return *this == Guid(); }

  // Stored form: the first three groups little-endian, the rest as written.
  std::array<uint8_t, 16> storedBytes() const;
  static Guid fromStoredBytes(const std::array<uint8_t, 16>& mixed);

  friend bool operator==(const Guid&, const Guid&) = default;
  friend auto operator<=>(const Guid&, const Guid&) = default;
};

inline std::string toText(const Guid& guid) { return guid.text(); }

}  // namespace base

template <>
struct std::hash<base::Guid> {
  size_t operator()(const base::Guid& guid) const {
    uint64_t half[2];
    __builtin_memcpy(half, guid.bytes.data(), 16);
    return half[0] ^ half[1] * 0x9E3779B97F4A7C15ull;
  }
};
