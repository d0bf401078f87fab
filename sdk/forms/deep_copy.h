// Deep copies of objects, and loops over arrays of any dimension.
#pragma once

#include <type_traits>
#include <vector>

#include "base/data/type.h"

namespace sdk {

// Compares objects by identity.
struct ReferenceEqualityComparer {
  static bool Equals(const void* x, const void* y) { return x == y; }
  template <class T>
  static size_t GetHashCode(const T* obj) {
    return obj ? std::hash<T>()(*obj) : 0;
  }
};

struct ObjectExtensions {
  // Follows the field tables. What was shared inside the object is shared in the copy; callbacks are left out. Throws
  // BadOperation rather than lose something: for types that cannot be copied, and where a pointer to a base class holds
  // a subclass.
  template <class T>
  static T CustomDeepCopy(const T& source) {
    T copy(source);
    separate(base::typeOf<T>(), &copy);
    return copy;
  }

 private:
  static void separate(const base::Type& type, void* copy);
};

// Steps through the positions of an array; the first dimension changes fastest.
class ArrayTraverse {
 public:
  explicit ArrayTraverse(std::vector<int32_t> lengths) : Position(lengths.size()), lengths_(std::move(lengths)) {}
  bool Step();
  std::vector<int32_t> Position;

 private:
  std::vector<int32_t> lengths_;
};

struct ArrayExtensions {
  // Calls `action(array, position)` once for each element.
  template <class A, class F>
  static void ForEach(A& array, F action) {
    std::vector<int32_t> lengths;
    measure(array, lengths);
    for (const int32_t length : lengths)
      if (length == 0) return;
    ArrayTraverse walk(lengths);
    do action(array, walk.Position);
    while (walk.Step());
  }

 private:
  template <class A>
  static void measure(const A& array, std::vector<int32_t>& lengths) {
    if constexpr (std::is_array_v<A>) {
      lengths.push_back(static_cast<int32_t>(std::extent_v<A>));
      measure(array[0], lengths);
    } else if constexpr (requires { array.data(); } && !std::is_convertible_v<const A&, std::string_view>) {
      lengths.push_back(static_cast<int32_t>(array.size()));
      if (!array.empty()) measure(array[0], lengths);
    }
  }
};

}  // namespace sdk
