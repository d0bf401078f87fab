// Accesses one field of a record by the numbers under which the content stores it. "400~2~3" is record kind 400 (a
// building), its field 2 (the construction) and in that field 3 (the cost); a list is followed by an index from 0.
//
// A number that names no field returns no value and changes nothing. Everything else that does not fit throws:
// BadFormat and Overflow for numbers, WrongType for a record of another kind or a value that cannot be converted,
// NoObject if the path leads through something absent, OutOfRange for an index.
#pragma once

#include <memory>
#include <string_view>
#include <type_traits>

#include "base/data/any.h"
#include "game/data/records/proto_data.h"
#include "game/data/wire/message.h"

namespace game {

class GeneratedSerializerOverrides {
 public:
  // A text, int32_t, int64_t, float, bool or member of an enumeration.
  static base::Any GetValue(const ProtoData& record, std::string_view path);
  // Texts are parsed, numbers converted; no value gives an empty text, 0 or false. An enumeration accepts only its
  // members and whole numbers. On failure the record is unchanged.
  static void OverrideValue(ProtoData& record, std::string_view path, const base::Any& value);
  // An independent copy of everything stored, with the id, but without what fix-ups fill in. Null for the records that
  // describe overrides.
  static std::unique_ptr<ProtoData> GeneratedClone(const ProtoData& record);

  // For objects of one known class: GetValue<TileData>(tile, "11"). The path begins with that class's own numbers.
  template <class T>
  static base::Any GetValue(const std::type_identity_t<T>& object, std::string_view path) {
    return valueIn(wire::MessageOf<T>(), const_cast<std::remove_const_t<T>*>(&object), path);
  }
  template <class T>
  static void OverrideValue(std::type_identity_t<T>& object, std::string_view path, const base::Any& value) {
    overrideIn(wire::MessageOf<T>(), &object, path, value);
  }
  template <class T>
  static std::unique_ptr<T> GeneratedClone(const std::type_identity_t<T>& object) {
    if constexpr (std::is_base_of_v<ProtoData, T>) {
      return std::unique_ptr<T>(static_cast<T*>(GeneratedClone(static_cast<const ProtoData&>(object)).release()));
    } else {
      auto copy = std::make_unique<T>();
      copyStored(wire::MessageOf<T>(), copy.get(), &object);
      return copy;
    }
  }

 private:
  static base::Any valueIn(const wire::Message& message, void* object, std::string_view path);
  static void overrideIn(const wire::Message& message, void* object, std::string_view path, const base::Any& value);
  static void copyStored(const wire::Message& message, void* to, const void* from);
};

}  // namespace game
