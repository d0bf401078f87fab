/*
 * Encodes five types that have no field table, each as a small message with hand-written fields.
 * SurrogateOf picks a pair of functions by type; the pair gets an untyped pointer, so it must
 * match the object's real type. The readers take fields until a header of 0 ends the message, and
 * skip numbers they don't know. Zeros are mostly left out when writing, so the readers must start
 * from zero for the values to come back unchanged.
 */
#include "game/data/wire/surrogate.h"

#include <algorithm>

#include "base/data/guid.h"
#include "base/error/error.h"
#include "base/text/date.h"
#include "game/data/expressions/expression.h"

namespace game::wire {

namespace {

// Their encodings differ, so the name tells the type.
void writeInt32UnlessZero(ProtoWriter& out, int32_t field, int32_t value) {
  if (value == 0) return;
  out.WriteFieldHeader(field, WireType::Variant);
  out.WriteInt32(value);
}
void writeInt64UnlessZero(ProtoWriter& out, int32_t field, int64_t value) {
  if (value == 0) return;
  out.WriteFieldHeader(field, WireType::Variant);
  out.WriteInt64(value);
}

// Fields may come in any order or be missing, so both are gathered first and the date is built
// once at the end.
void readDate(void* value, ProtoReader& in) {
  int64_t ticks = 0;
  int16_t offset = 0;
  while (const int32_t number = in.ReadFieldHeader()) {
    if (number == 1)
      ticks = in.ReadInt64();
    else if (number == 2)
      offset = static_cast<int16_t>(in.ReadInt32());
    else
      in.SkipField();
  }
  *static_cast<base::OffsetDate*>(value) = base::OffsetDate::of(ticks, offset);
}
void writeDate(const void* value, ProtoWriter& out) {
  const auto& date = *static_cast<const base::OffsetDate*>(value);
  writeInt64UnlessZero(out, 1, date.ticks);
  writeInt32UnlessZero(out, 2, date.offset);
}

void readSpan(void* value, ProtoReader& in) {
  int64_t ticks = 0;
  while (const int32_t number = in.ReadFieldHeader()) {
    if (number == 1)
      ticks = in.ReadInt64();
    else
      in.SkipField();
  }
  static_cast<base::TimeSpan*>(value)->ticks = ticks;
}
void writeSpan(const void* value, ProtoWriter& out) {
  writeInt64UnlessZero(out, 1, static_cast<const base::TimeSpan*>(value)->ticks);
}

void readGuid(void* value, ProtoReader& in) {
  std::vector<uint8_t> bytes;
  while (const int32_t number = in.ReadFieldHeader()) {
    if (number == 1)
      bytes = in.ReadBytes();
    else
      in.SkipField();
  }
  std::array<uint8_t, 16> mixed;
  // A message without field 1 leaves the bytes empty and is refused here too. That is why
  // writeGuid writes its field even for an identifier of zeros.
  if (bytes.size() != mixed.size()) throw base::BadFormat("An identifier must have 16 bytes.");
  std::copy(bytes.begin(), bytes.end(), mixed.begin());
  *static_cast<base::Guid*>(value) = base::Guid::fromStoredBytes(mixed);
}
void writeGuid(const void* value, ProtoWriter& out) {
  out.WriteFieldHeader(1, WireType::String);
  out.WriteBytes(static_cast<const base::Guid*>(value)->storedBytes());
}

// A token has fields for all its values, whatever its type.
void readToken(void* value, ProtoReader& in) {
  Variant& token = *static_cast<Variant*>(value);
  while (const int32_t number = in.ReadFieldHeader()) {
    if (number == 1)
      token.Type = static_cast<VariantType>(in.ReadInt32());
    else if (number == 2)
      token.StringValue = in.ReadString();
    else if (number == 3)
      token.LongValue = in.ReadInt64();
    else if (number == 4)
      token.DoubleValue = in.ReadDouble();
    else
      in.SkipField();
  }
}
void writeToken(const void* value, ProtoWriter& out) {
  const Variant& token = *static_cast<const Variant*>(value);
  writeInt32UnlessZero(out, 1, static_cast<int32_t>(token.Type));
  // Tests for presence, not for length.
  if (token.StringValue) {
    out.WriteFieldHeader(2, WireType::String);
    out.WriteString(token.StringValue->view());
  }
  writeInt64UnlessZero(out, 3, token.LongValue);
  // NaN differs from 0 and is written; negative zero equals 0 and is left out.
  if (token.DoubleValue != 0) {
    out.WriteFieldHeader(4, WireType::Fixed64);
    out.WriteDouble(token.DoubleValue);
  }
}

void readExpression(void* value, ProtoReader& in) {
  std::vector<Variant>& tokens = static_cast<ProtoExpression*>(value)->RPNStream;
  while (const int32_t number = in.ReadFieldHeader()) {
    if (number != 1) {
      in.SkipField();
      continue;
    }
    // The tokens of the message replace those already in the stream. A message without tokens
    // leaves the stream as it was.
    tokens.clear();
    // The outer loop has already read the first token's header, so the body runs before the next
    // header is tried.
    do {
      const auto item = in.StartSubItem();
      readToken(&tokens.emplace_back(), in);
      in.EndSubItem(item);
    } while (in.TryReadFieldHeader(1));
  }
}
void writeExpression(const void* value, ProtoWriter& out) {
  for (const Variant& token : static_cast<const ProtoExpression*>(value)->RPNStream) {
    out.WriteFieldHeader(1, WireType::String);
    const auto item = out.StartSubItem();
    writeToken(&token, out);
    out.EndSubItem(item);
  }
}

}  // namespace

// Compares addresses, which works because a type has one descriptor. The pairs are static, so the
// result stays valid after the return.
const Surrogate* SurrogateOf(const base::Type& type) {
  static constexpr Surrogate date{readDate, writeDate}, span{readSpan, writeSpan}, guid{readGuid, writeGuid},
      expression{readExpression, writeExpression}, token{readToken, writeToken};
  if (&type == &base::typeOf<base::OffsetDate>()) return &date;
  if (&type == &base::typeOf<base::TimeSpan>()) return &span;
  if (&type == &base::typeOf<base::Guid>()) return &guid;
  if (&type == &base::typeOf<ProtoExpression>()) return &expression;
  if (&type == &base::typeOf<Variant>()) return &token;
  return nullptr;
}

}  // namespace game::wire
