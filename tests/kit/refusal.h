// What a call says when it fails; empty where it does not.
#pragma once

#include <string>

#include "base/error/error.h"

namespace kit {

template <class Call>
std::string refusal(Call&& call) {
  try {
    call();
  } catch (const base::Error& error) {
    return error.message();
  }
  return "";
}

}  // namespace kit
