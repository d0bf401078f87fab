// How requests encode masks and ranges.
#pragma once

#include "sdk/services/conversation/conversation_service.h"

namespace sdk::conversation {

// The names of the members in a mask, in the order of their values: "blockedUsers".
template <class E>
base::Value NamesOf(E mask) {
  base::Value list = base::Value::list();
  for (const base::EnumName& member : base::Names<E>::list) {
    if (!(member.value & static_cast<int64_t>(mask))) continue;
    std::string name(member.name);
    name[0] |= 0x20;
    list.asList().push_back(name);
  }
  return list;
}

// The set bits, counted from 0.
inline base::ValueList BitPositionsOf(ReportCategoryCode mask) {
  base::ValueList list;
  for (int32_t bit = 0; bit < 32; ++bit) {
    if (static_cast<uint32_t>(mask) >> bit & 1) list.push_back(bit);
  }
  return list;
}

inline base::Value JsonOf(const Range& range) {
  base::Value object = base::Value::map();
  using Limits = std::numeric_limits<int64_t>;
  if (range.Begin.value_or(Limits::min()) != Limits::min()) object.asMap().set("begin", *range.Begin);
  if (range.End.value_or(Limits::max()) != Limits::max()) object.asMap().set("end", *range.End);
  if (range.Limit > 0) object.asMap().set("limit", range.Limit);
  return object;
}

}  // namespace sdk::conversation
