// Converts objects to bytes and back. It works from the field tables at run time; see message.h for how to declare a
// class.
//
//   const std::string bytes = GeneratedSerializer::Serialize(batch);
//   TransactionBatch same = GeneratedSerializer::Deserialize<TransactionBatch>(bytes);
//   std::unique_ptr<Transaction> action = GeneratedSerializer::Deserialize<Transaction>(other);
//
// Thread-safe.
#pragma once

#include <memory>
#include <string>
#include <string_view>

#include "base/error/error.h"
#include "game/data/wire/message.h"

namespace game {

class GeneratedSerializer {
  template <class T>
  struct Top {
    using Type = T;
  };
  template <class T>
  requires requires { base::Fields<T>::tag; }
  struct Top<T> : Top<typename base::Fields<T>::Base> {};
  template <class T>
  static constexpr bool isFamily = std::has_virtual_destructor_v<typename Top<T>::Type>;

 public:
  // A derived object is written as a message of its topmost base class, so that readers can tell its class.
  template <class T>
  static std::string Serialize(const T& value) {
    using Base = typename Top<T>::Type;
    const Base& object = value;
    if constexpr (isFamily<T>)
      return writeObject(wire::MessageOf<Base>(), &object);
    else if constexpr (base::HasFields<T>)
      return write(wire::MessageOf<T>(), &object);
    else
      return writeSurrogate(base::typeOf<T>(), &object);
  }

  // Returns plain classes by value, and classes with a base class by pointer. Throws BadFormat for damaged bytes and
  // WrongType if they hold another class; null if they hold no known class.
  template <class T>
  static auto Deserialize(std::string_view bytes) {
    if constexpr (isFamily<T>) {
      using Base = typename Top<T>::Type;
      std::unique_ptr<Base> object(static_cast<Base*>(readObject(wire::MessageOf<Base>(), bytes)));
      if constexpr (std::is_same_v<T, Base>) {
        return object;
      } else {
        T* exact = dynamic_cast<T*>(object.get());
        if (object && !exact) throwOtherClass(base::typeOf<T>());
        object.release();
        return std::unique_ptr<T>(exact);
      }
    } else if constexpr (base::detail::isOptional<T>) {
      return T(Deserialize<typename T::value_type>(bytes));
    } else {
      T value;
      if constexpr (base::HasFields<T>)
        read(wire::MessageOf<T>(), &value, bytes);
      else
        readSurrogate(base::typeOf<T>(), &value, bytes);
      return value;
    }
  }

 private:
  static std::string write(const wire::Message& message, const void* object);
  static std::string writeObject(const wire::Message& message, const void* object);
  static void read(const wire::Message& message, void* object, std::string_view bytes);
  static void* readObject(const wire::Message& message, std::string_view bytes);
  // Dates, spans, ids and expressions, which have no field table.
  static std::string writeSurrogate(const base::Type& type, const void* value);
  static void readSurrogate(const base::Type& type, void* value, std::string_view bytes);
  [[noreturn]] static void throwOtherClass(const base::Type& expectedType);
};

}  // namespace game
