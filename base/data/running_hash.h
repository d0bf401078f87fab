// SHA-256 over bytes that are appended to: earlier bytes are not hashed again.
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
  std::string soFar() const;  // equals `sha256` of all bytes so far

 private:
  struct State;
  std::unique_ptr<State> state_;
};

}  // namespace base
