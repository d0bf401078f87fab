// The error message of a call; empty if it succeeds.
#pragma once

#include <string>

#include "base/error/error.h"

namespace kit {

template <class Call>
std::string errorMessageOf(Call&& call) {
  try {
    call();
  } catch (const base::Error& error) {
    return error.message();
  }
  return "";
}

}  // namespace kit
