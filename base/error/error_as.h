// The exception inside an exception_ptr, if it is of a certain type:
//
//   if (const auto* failure = base::errorAs<base::IoError>(error)) use(failure->kind());
#pragma once

#include <exception>

namespace base {

// The pointer is valid while an exception_ptr holds the exception.
template <class E>
const E* errorAs(const std::exception_ptr& error) {
  if (!error) return nullptr;
  try {
    std::rethrow_exception(error);
  } catch (const E& match) {
    return &match;
  } catch (...) {
    return nullptr;
  }
}

}  // namespace base
