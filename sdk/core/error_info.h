// What went wrong: a code, a message and, where there is one, the exception or the error behind it.
#pragma once

#include <array>
#include <exception>
#include <memory>
#include <string>
#include <utility>

#include "base/data/any.h"
#include "base/data/type_name.h"
#include "base/text/text.h"
#include "sdk/tasks/logging/print_util.h"

namespace sdk {

namespace detail {

template <class E>
constexpr bool IsSdkError() {
  constexpr std::string_view name = base::typeName<E>();
  return std::is_enum_v<E> && name.starts_with("sdk::") && name.ends_with("Error");
}

// "GuildIsFull"; empty if there is no such member.
template <class E, int64_t Value>
constexpr std::string_view MemberName() {
  // "…<sdk::GuildError, sdk::GuildError::GuildIsFull>"; without a member "…, (sdk::GuildError)99>" or "…, 99>"
  std::string_view name = base::typeName<std::integral_constant<E, static_cast<E>(Value)>>();
  name = name.substr(name.rfind(':') + 1);
  return name.find_first_of("),") == name.npos ? name.substr(0, name.size() - 1) : "";
}

template <class E, int64_t... Values>
constexpr auto NamedMembers(std::integer_sequence<int64_t, Values...>) {
  constexpr int64_t lowest = -static_cast<int64_t>(sizeof...(Values)) / 2;
  std::array members{base::EnumName(MemberName<E, lowest + Values>(), lowest + Values)...};
  size_t count = 0;
  for (base::EnumName& member : members)
    if (!member.name.empty()) std::swap(members[count++], member);
  return std::pair(members, count);
}

}  // namespace detail

template <class E>
concept SdkError = detail::IsSdkError<E>();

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

// The SDK's enumerations of errors need no list of names, unless a member is below -32 or above 31.
template <sdk::SdkError E>
struct base::Names<E> {
  static constexpr auto members = sdk::detail::NamedMembers<E>(std::make_integer_sequence<int64_t, 64>());
  static constexpr EnumTable list{members.first.data(), members.second};
};
