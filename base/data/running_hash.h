// SHA-256 over bytes that grow: what is known of the first ones is not worked out again.
#pragma once

#include <memory>
#include <string>
#include <string_view>

namespace base {

class RunningSha256 {
 public:
  RunningSha256();
  ~RunningSha256();
  RunningSha256(RunningSha256&&) noexcept;
  RunningSha256& operator=(RunningSha256&&) noexcept;
  void add(std::string_view bytes);
  std::string soFar() const;  // the same as `sha256` of all of them

 private:
  struct State;
  std::unique_ptr<State> state_;
};

}  // namespace base
