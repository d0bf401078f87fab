/*
 * Calls functions of components by name, at once or when a given game time has come. `callByName`
 * goes through `callByNameWith`, which looks the name up in the record of each component and asks
 * for an argument of the type the function takes; `convertedTo` makes it from the given one.
 * Delayed calls wait in a list until `runDue` passes them to `callByName` or destroys their
 * object.
 */
#include "engine/scene/messages.h"

#include <cstring>

#include "engine/scene/app.h"
#include "engine/scene/faults.h"
#include "engine/scene/object.h"

namespace engine {

using base::Any;
using base::Shape;
using base::Type;

// Integers are copied to the start of `bits`, then shifted up and back down to clear the unused
// bits or fill them with the sign. For a single byte 0xFF `unused` is 56, and the result is -1 if
// signed, 255 if not.
static double numberOf(const Any& value) {
  const Type& type = value.type();
  if (type.shape == Shape::Real) return type.size == sizeof(float) ? *value.as<float>() : *value.as<double>();
  int64_t bits = 0;
  std::memcpy(&bits, value.data(), type.size);
  const int unused = 64 - 8 * static_cast<int>(type.size);
  bits = static_cast<int64_t>(static_cast<uint64_t>(bits) << unused);
  return static_cast<double>(type.isSigned ? bits >> unused
                                           : static_cast<int64_t>(static_cast<uint64_t>(bits) >> unused));
}

Any convertedTo(const Any& from, const Type& type) {
  // Equal types pass first, so values that are not numbers, or an int64_t beyond the limit below,
  // go through unchanged.
  if (&from.type() == &type) return from;
  const auto isNumber = [](const Type& t) { return t.shape == Shape::Int || t.shape == Shape::Real; };
  if (!from || !isNumber(from.type()) || !isNumber(type)) return {};
  const double number = numberOf(from);
  if (&type == &base::typeOf<float>()) return static_cast<float>(number);
  if (&type == &base::typeOf<double>()) return number;
  // For integer targets 3.0 becomes 3, while 2.5 and 3000000000.0 give an empty value, even for
  // int64_t.
  if (number != std::trunc(number) || std::abs(number) > 2147483647.0) return {};
  if (&type == &base::typeOf<int32_t>()) return static_cast<int32_t>(number);
  if (&type == &base::typeOf<int64_t>()) return static_cast<int64_t>(number);
  return {};
}

int callByName(const Ref<SceneObject>& ref, std::string_view function, const Any& argument) {
  return callByNameWith(ref, function, [&](const Type& type) { return convertedTo(argument, type); });
}

int callByNameWith(const Ref<SceneObject>& ref, std::string_view function,
                   const std::function<Any(const Type&)>& argument) {
  SceneObject* object = ref.get();
  if (!object || object->isTemplate()) return 0;
  int calls = 0;
  // Goes by index, since a called function may add components to the list.
  for (size_t i = 0; i < object->components().size(); ++i) {
    Component& component = *object->components()[i];
    const base::Record* record = component.type().record;
    const base::Record::Member* member = record && !component.gone() ? record->find(function) : nullptr;
    if (!member || !member->entry->call) continue;
    Any fit;
    // If the function has no parameter, the argument is ignored and `fit` stays empty.
    if (member->entry->type && !(fit = argument(member->entry->type()))) {
      reportWarning(std::string(component.type().name) + "." + std::string(function) + " does not take this argument.");
      continue;
    }
    // Counted before it runs, so a function that throws counts too.
    ++calls;
    guarded(std::string(component.type().name) + "." + std::string(function),
            [&] { member->entry->call(member->part(component.type().recordAddress(component)), fit.data()); });
  }
  return calls;
}

void callByNameLater(const Ref<SceneObject>& object, std::string_view function, double seconds, Any argument) {
  App::current().delayedCalls().add(object, function, frameTime().now + seconds, std::move(argument));
}

void DelayedCalls::add(const Ref<SceneObject>& object, std::string_view function, double due, Any argument) {
  calls_.push_back({object, std::string(function), due, std::move(argument)});
}

void DelayedCalls::runDue() {
  // Due calls leave the list before they run, as they may add new ones. One added with no delay
  // waits for the next `runDue`.
  std::vector<Call> dueCalls;
  std::erase_if(calls_, [&](Call& call) {
    if (!call.object) return true;
    if (call.due > frameTime().now) return false;
    dueCalls.push_back(std::move(call));
    return true;
  });
  for (const Call& call : dueCalls) {
    if (call.function.empty()) {
      destroy(call.object);
    } else {
      callByName(call.object, call.function, call.argument);
    }
  }
}

}  // namespace engine
