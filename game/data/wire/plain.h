// Calls a function with a simple value as its actual type:
//
//   const bool plain = VisitPlain(codec, value, [](const auto& typed) { show(typed); });
//
// Returns false for objects, references and lists, which the caller has to handle.
#pragma once

#include "base/text/text.h"
#include "game/data/wire/message.h"

namespace game::wire {

template <class V, class Use>
bool VisitPlain(const Codec& codec, V* value, Use&& use) {
  static_assert(std::is_void_v<V>);
  const auto as = [&]<class T>(std::type_identity<T>) {
    use(*static_cast<std::conditional_t<std::is_const_v<V>, const T, T>*>(value));
    return true;
  };
  using Encoding = Codec::Encoding;
  switch (codec.encoding) {
    case Encoding::Boolean:
      return as(std::type_identity<bool>());
    case Encoding::Int32:  // enumerations too
      return as(std::type_identity<int32_t>());
    case Encoding::Int64:
      return as(std::type_identity<int64_t>());
    case Encoding::Single:
      return as(std::type_identity<float>());
    case Encoding::Double:
      return as(std::type_identity<double>());
    case Encoding::Text:
      return as(std::type_identity<std::string>());
    case Encoding::OptionalText:
      return as(std::type_identity<base::OptText>());
    case Encoding::Bytes:
      return as(std::type_identity<std::vector<uint8_t>>());
    default:
      return false;
  }
}

}  // namespace game::wire
