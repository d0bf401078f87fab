// Helpers for sequences and dictionaries under their promised API. For a sequence that may be missing, pass a pointer;
// null counts as missing.
#pragma once

#include <algorithm>
#include <functional>
#include <memory>
#include <unordered_set>
#include <vector>

#include "base/data/ordered.h"
#include "base/error/error.h"
#include "base/text/format.h"
#include "sdk/core/collections_util.h"
#include "sdk/core/record_json.h"
#include "sdk/forms/option.h"

namespace sdk::forms {

namespace detail {

// Lets the helpers take a container or a pointer to one. If `*given` compiles, it is treated as a
// pointer and null stays null; otherwise the address of the argument is returned. Nothing is
// copied, so the result is valid only as long as the argument lives.
template <class S>
const auto* sequence(const S& given) {
  if constexpr (requires { *given; })
    return given ? &*given : nullptr;
  else
    return &given;
}
// For arguments that must be there: a missing sequence throws and the message names the parameter.
template <class S>
const auto& needed(const S& given, const char* name) {
  const auto* there = sequence(given);
  if (!there) throw base::BadArgument(std::string("Value cannot be null. Parameter name: ") + name);
  return *there;
}
// From any kind of map; null if it is missing.
template <class M>
const typename M::mapped_type* valueIn(const M& map, const typename M::key_type& key) {
  // Some maps return an iterator from `find`, others a pointer to the value. The comparison with
  // `end()` compiles just for the first kind and so selects the branch.
  const auto found = map.find(key);
  if constexpr (requires { found == map.end(); })
    return found == map.end() ? nullptr : &found->second;
  else
    return found;
}
// The element type without reference and const, taken from what `begin()` yields, so the container
// needs no `value_type`.
template <class S>
using Item = std::decay_t<decltype(*sequence(std::declval<const S&>())->begin())>;

}  // namespace detail

// Adds typed overloads to the SDK's helper. A function declared here hides the inherited ones of
// the same name, hence the using-declarations; without them the original overloads could not be
// called through this struct.
struct CollectionsUtil : sdk::CollectionsUtil {
  using sdk::CollectionsUtil::GetDictionaryOrDefault;
  // Every entry as a T, null as its default; another type throws.
  template <class T>
  static base::OrderedMap<std::string, T> GetDictionaryOrDefault(Dict dict, Key key) {
    base::OrderedMap<std::string, T> values;
    const base::Value found = GetDictionary(dict, key);
    // A missing entry and one that is not a dictionary both give an empty map, not an error.
    if (!found.isMap()) return values;
    for (const auto& [name, value] : found.asMap()) {
      // Refuses any floating-point value for a whole-number type, even 3.0, instead of cutting it
      // off.
      if (std::is_integral_v<T> && value.kind() == base::Kind::Double) throw base::WrongType("Not a whole number.");
      // With `int`, the entries a: 1 and b: null give a = 1 and b = 0.
      values.set(name.str(), FromJson<T>(value).value_or(T()));
    }
    return values;
  }

  // The value if it has exactly this type; nothing is converted.
  template <class T>
  static T GetOrDefault(Dict dict, Key key, T defaultValue = {}) {
    const base::Value value = GetObject(dict, key);
    // `bool` is left out because `std::in_range` does not accept it.
    if constexpr (std::is_integral_v<T> && !std::is_same_v<T, bool>) {
      // A number too large or too small for `T` counts as unsuitable: 300 read as `uint8_t` gives
      // the default, not 44.
      if (value.kind() == base::Kind::Int && !std::in_range<T>(value.asInt())) return defaultValue;
    }
    // A default-made `T` shows which kind is expected, so a stored whole number is not accepted
    // for `double`.
    return value.kind() == base::Value(T()).kind() ? ConvertValue<T>(value).value_or(T()) : std::move(defaultValue);
  }
  // The same, but throws for another type and names it.
  using sdk::CollectionsUtil::GetObjectOrThrow;
  template <class T>
  static T GetObjectOrThrow(Dict dict, Key key) {
    // The kind is checked first. The conversion then runs with `throwOnError` set, so a failure
    // throws and does not leave an empty value to dereference.
    return *ConvertValue<T>(getOfKindOrThrow(dict, key, base::Value(T()).kind()), true);
  }
  // Converts with the caller's function, which also gets the culture. False if that fails; `result` is the default
  // then.
  using sdk::CollectionsUtil::ConvertValue;
  template <class T, class F>
  static bool ConvertValue(const base::Value& obj, bool throwOnError, F convertFunc, T& result) {
    try {
      // The invariant culture makes the outcome independent of the user's regional settings.
      result = convertFunc(obj, base::Culture::invariant());
      return true;
    } catch (...) {
      // Passes on the original exception; `result` is not reset in this case.
      if (throwOnError) throw;
      result = T();
      return false;
    }
  }
  // From a dictionary whose values all have one type.
  using sdk::CollectionsUtil::GetString;
  // The second template parameter limits this overload to maps; other arguments fall to the
  // inherited ones.
  template <class M, class = typename M::mapped_type>
  static std::string GetString(const M& dict, Key key, std::string defaultValue = {}) {
    const auto* value = detail::valueIn(dict, typename M::key_type(key));
    // Formatting turns values that are not strings into text, so 5 becomes "5".
    return value ? base::format("{0}", *value) : std::move(defaultValue);
  }

  using sdk::CollectionsUtil::GetContentsAsString;
  // Appends to `builder`; what it already holds stays.
  static void GetContentsAsString(const base::Value& items, std::string& builder) {
    builder += GetContentsAsString(items);
  }
  static std::string GetCollectionAsString(const base::Value& items) { return GetContentsAsString(items); }
  static void GetCollectionAsString(const base::Value& items, std::string& builder) {
    GetContentsAsString(items, builder);
  }

  template <class T>
  static std::vector<T> Yield(T value) {
    // The braces build an initializer list, whose elements are copied, so `T` must be copyable.
    return {std::move(value)};
  }
  template <class S>
  static bool IsEmpty(const S& enumerable) {
    const auto* items = detail::sequence(enumerable);
    // A missing sequence counts as empty. Comparing the iterators also works for containers
    // without `size()`.
    return !items || items->begin() == items->end();
  }
  // Walks the whole sequence, so the cost grows with its length; a missing one gives 0.
  template <class S>
  static int32_t CountElements(const S& enumerable) {
    int32_t count = 0;
    if (const auto* items = detail::sequence(enumerable))
      for (auto at = items->begin(); at != items->end(); ++at) ++count;
    return count;
  }
  template <class S>
  static auto ToArrayNoLinq(const S& source) {
    std::vector<detail::Item<S>> all;
    for (const auto& item : detail::needed(source, "source")) all.push_back(item);
    return all;
  }
  // `comparison` is negative if its first argument comes first. The earliest of equal ones.
  template <class S>
  static auto MinNoLinq(const S& source,
                        const std::function<int32_t(const detail::Item<S>&, const detail::Item<S>&)>& comparison) {
    const auto& items = detail::needed(source, "source");
    if (!comparison) throw base::BadArgument("Value cannot be null. Parameter name: comparison");
    // Points into the source, so only the final result is copied. It stays null for an empty
    // source, which gives an empty option.
    const detail::Item<S>* least = nullptr;
    for (const auto& item : items)
      if (!least || comparison(item, *least) < 0) least = &item;
    return least ? Option<detail::Item<S>>::Some(*least) : Option<detail::Item<S>>();
  }
  // In a list the range must be inside it; in other sequences it may reach past the end.
  template <class S>
  static auto GetRange(const S& enumerable, int32_t index, int32_t count) {
    std::vector<detail::Item<S>> range;
    // Whatever can be indexed by number counts as a list. With five items, index 3 and count 3, a
    // list throws because 6 > 5, while another sequence gives its last two items.
    if constexpr (requires { enumerable[size_t{0}]; }) {
      if (index < 0 || count < 0 || std::cmp_greater(int64_t{index} + count, enumerable.size()))
        throw base::OutOfRange("The range lies outside the list.");
    }
    int64_t at = 0;
    for (const auto& item : enumerable) {
      // The sum is formed in 64 bits, so a large `count` cannot overflow. In a sequence without
      // indexing, a negative index uses up part of the count: -1 and 3 give the first two items.
      if (at >= index && at < int64_t{index} + count) range.push_back(item);
      ++at;
    }
    return range;
  }
  template <class A, class B>
  static bool SequenceEqual(const A& seq1, const B& seq2) {
    auto one = seq1.begin();
    auto two = seq2.begin();
    for (; one != seq1.end() && two != seq2.end(); ++one, ++two)
      if (!(*one == *two)) return false;
    // The loop stops at the shorter end, so both must be finished: {1, 2} and {1, 2, 3} are not
    // equal.
    return one == seq1.end() && two == seq2.end();
  }
  // Two missing ones are equal, too.
  template <class M>
  static bool SameContents(const M& dict1, const M& dict2) {
    const auto *one = detail::sequence(dict1), *two = detail::sequence(dict2);
    // If at least one is missing, the pointers are equal only when both are null.
    if (!one || !two) return one == two;
    // With equal sizes and unique keys it is enough to look up the entries of one map in the
    // other. Their order does not matter.
    if (one->size() != two->size()) return false;
    for (const auto& [key, value] : *one) {
      const auto* other = detail::valueIn(*two, key);
      if (!other || !(value == *other)) return false;
    }
    return true;
  }
  // A view: later changes show.
  template <class M>
  static std::shared_ptr<const M> AsReadOnly(std::shared_ptr<M> dictionary) {
    // Shares ownership with the caller. Only access through the returned pointer is read-only.
    return dictionary;
  }
  template <class M, class F>
  static auto MapValues(const M& source, F lambda) {
    const auto& items = detail::needed(source, "source");
    using Map = std::decay_t<decltype(items)>;
    using Value = std::decay_t<std::invoke_result_t<F&, const typename Map::mapped_type&>>;
    // The result keeps the keys and takes its order from walking the source, whatever kind of map
    // that is.
    base::OrderedMap<typename Map::key_type, Value> mapped;
    for (const auto& [key, value] : items) mapped.set(key, lambda(value));
    return mapped;
  }
};

struct DictionaryExtensions {
  // The number of removed entries.
  template <class M, class P>
  static int32_t RemoveAll(M& dictionary, P predicate) {
    // Keys are collected first and removed afterwards, because removing an entry during the walk
    // could invalidate the iterator in use.
    std::vector<typename M::key_type> gone;
    for (const auto& entry : dictionary)
      if (predicate(entry)) gone.push_back(entry.first);
    for (const auto& key : gone) {
      // Standard maps have `erase`, others `remove`; the branch is chosen at compile time.
      if constexpr (requires { dictionary.erase(key); })
        dictionary.erase(key);
      else
        dictionary.remove(key);
    }
    return static_cast<int32_t>(gone.size());
  }
};

struct EnumerableExtensions {
  // Returns a copy in either case, so changes to the result do not reach the original.
  template <class S>
  static auto EmptyIfNull(const S& sequence) {
    const auto* items = detail::sequence(sequence);
    return items ? *items : std::decay_t<decltype(*items)>();
  }
  // Duplicates collapse and the order is lost. The element type needs a `std::hash`, and the
  // argument must be a container, not a pointer.
  template <class S>
  static auto ToHashSet(const S& collection) {
    return std::unordered_set<detail::Item<S>>(collection.begin(), collection.end());
  }
};

}  // namespace sdk::forms
