// Stops a copy that runs on another thread: it checks the state between pieces.
#pragma once

#include <atomic>

#include "base/data/names.h"
#include "base/error/error.h"

namespace sdk::content {

enum class AsyncControlState { Run, Suspend, Cancel };

struct AsyncControlHandle {
  std::atomic<AsyncControlState> State{AsyncControlState::Run};
};

// Thrown by a copy whose state is no longer `Run`. The written part stays, so that a later copy can continue.
class AsyncControlException : public base::Error {
 public:
  explicit AsyncControlException(AsyncControlState state) : Error("Operation cancelled."), State(state) {}
  std::string_view name() const noexcept override { return "AsyncControlException"; }
  const AsyncControlState State;
};

}  // namespace sdk::content

template <>
struct base::Names<sdk::content::AsyncControlState> {
  static constexpr EnumName list[] = {{"Run", sdk::content::AsyncControlState::Run},
                                      {"Suspend", sdk::content::AsyncControlState::Suspend},
                                      {"Cancel", sdk::content::AsyncControlState::Cancel}};
};
