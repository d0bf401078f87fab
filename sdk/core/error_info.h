// What went wrong: a code, a message and, where there is one, the exception or the error behind it.
#pragma once

#include <exception>
#include <memory>
#include <string>

#include "base/data/any.h"
#include "base/text/text.h"
#include "sdk/tasks/logging/print_util.h"

namespace sdk {

template <class... TError>
struct ErrorInfo;

// The base that does not know the type of the error code.
template <>
struct ErrorInfo<> {
  using Inner = std::shared_ptr<const ErrorInfo<>>;

  // Without a message, the text comes from the code, the inner error or the exception.
  explicit ErrorInfo(base::Any error = {}, base::OptText message = {}, Inner innerError = nullptr,
                     std::exception_ptr exception = nullptr);

  base::Any Error;
  std::string Message;
  std::exception_ptr Exception;
  Inner InnerError;

  std::string ToString() const;
};

template <class TError>
struct ErrorInfo<TError> : ErrorInfo<> {
  explicit ErrorInfo(TError error, base::OptText message = {}, Inner innerError = nullptr,
                     std::exception_ptr exception = nullptr)
      : ErrorInfo<>(base::Any(error), std::move(message), std::move(innerError), std::move(exception)),
        Error(std::move(error)) {}

  TError Error;
};

}  // namespace sdk
