// The small messages that represent values without a field table, for callers that fill them in by hand. Each converts
// from its value and back; converting damaged data throws.
#pragma once

#include <algorithm>
#include <vector>

#include "base/data/guid.h"
#include "base/text/date.h"
#include "game/data/expressions/expression.h"
#include "game/data/wire/proto_reader.h"
#include "sdk/services/storage/storage_service.h"

namespace game {

struct DateTimeOffsetSurrogate {
  int64_t DateTimeTicks = 0;  // local time
  int16_t OffsetMinutes = 0;
  DateTimeOffsetSurrogate() = default;
  DateTimeOffsetSurrogate(const base::OffsetDate& date) : DateTimeTicks(date.ticks), OffsetMinutes(date.offset) {}
  operator base::OffsetDate() const { return base::OffsetDate::of(DateTimeTicks, OffsetMinutes); }
};

struct TimeSpanSurrogate {
  int64_t Ticks = 0;
  TimeSpanSurrogate() = default;
  TimeSpanSurrogate(base::TimeSpan span) : Ticks(span.ticks) {}
  operator base::TimeSpan() const { return {Ticks}; }
};

struct GuidSurrogate {
  std::vector<uint8_t> Bytes;
  GuidSurrogate() = default;
  GuidSurrogate(const base::Guid& id) {
    const auto mixed = id.storedBytes();
    Bytes.assign(mixed.begin(), mixed.end());
  }
  operator base::Guid() const {
    std::array<uint8_t, 16> mixed;
    if (Bytes.size() != mixed.size()) throw base::BadFormat("An identifier must have 16 bytes.");
    std::ranges::copy(Bytes, mixed.begin());
    return base::Guid::fromStoredBytes(mixed);
  }
};

struct CasSurrogate {
  int64_t Long = 0;
  CasSurrogate() = default;
  CasSurrogate(sdk::Cas cas) : Long(cas.Value) {}
  operator sdk::Cas() const { return {Long}; }
};

struct VariantSurrogate : Variant {  // serialised unchanged
  VariantSurrogate() = default;
  VariantSurrogate(const Variant& token) : Variant(token) {}
};

struct ProtoExpressionSurrogate {
  std::vector<Variant> RPNStream;
  ProtoExpressionSurrogate() = default;
  ProtoExpressionSurrogate(const ProtoExpression& expression) : RPNStream(expression.RPNStream) {}
  operator ProtoExpression() const { return {.RPNStream = RPNStream, .InfixExpr = {}}; }
};

namespace forms {
struct ProtoReader : game::ProtoReader {
  using game::ProtoReader::ProtoReader;
  // Appends nothing: the later bytes of a field replace the earlier ones.
  static std::vector<uint8_t> AppendBytes(const base::OptText&, game::ProtoReader& reader) {
    return reader.ReadBytes();
  }
};
}  // namespace forms

}  // namespace game
