// How a copy that runs on another thread is told to stop: it asks between its pieces.
#pragma once

#include <atomic>

#include "base/data/names.h"
#include "base/error/error.h"

namespace sdk::content {

enum class AsyncControlState { Run, Suspend, Cancel };

struct AsyncControlHandle {
  std::atomic<AsyncControlState> State{AsyncControlState::Run};
};

// Ends a copy whose handle left `Run`. What was written stays, so that a later copy goes on from there.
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
