#include "sdk/tasks/logging/print_util.h"

#include "base/data/value.h"
#include "base/error/error.h"
#include "base/error/error_as.h"

namespace sdk {

std::string PrintUtil::ofValue(const base::Value& value) {
  switch (value.kind()) {
    case base::Kind::Null:
      return std::string(NullResult);
    case base::Kind::Bool:
      return base::toText(value.asBool());
    case base::Kind::Int:
      return base::toText(value.asInt());
    case base::Kind::Double:
      return base::toText(value.asDouble());
    case base::Kind::Text:
      return std::string(value.asText());
    case base::Kind::List:
      return CollectionToString(value.asList());
    case base::Kind::Map:
      return CollectionToString(value.asMap());
  }
  return {};
}

std::string PrintUtil::ofError(const std::exception_ptr& error) {
  return error ? DescribeError(error) : std::string(NullResult);
}
std::string PrintUtil::ofError(const std::exception& error) { return DescribeError(ErrorOf(error)); }

std::exception_ptr ErrorOf(const std::exception& error) {
  if (const std::exception_ptr current = std::current_exception()) {
    try {
      std::rethrow_exception(current);
    } catch (const std::exception& caught) {
      if (&caught == &error) return current;
    } catch (...) {
    }
  }
  // This is not the exception being handled, so its data is copied.
  if (const auto* baseError = dynamic_cast<const base::Error*>(&error)) {
    return std::make_exception_ptr(
        base::Error(std::string(baseError->name()) + ": " + baseError->message(), baseError->inner()));
  }
  return std::make_exception_ptr(base::Error(error.what()));
}

std::string StackOf(const std::exception_ptr& error) {
  const auto* baseError = base::errorAs<base::Error>(error);
  return baseError ? baseError->stack() : std::string();
}

std::string DescribeError(const std::exception_ptr& error) {
  const std::string stack = StackOf(error);
  return base::describe(error) + (stack.empty() ? "" : "\n") + stack;
}

}  // namespace sdk
