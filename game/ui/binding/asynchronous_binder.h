#pragma once

namespace game {

// A binder whose widget needs a while to show the value: a queue of binders waits for it.
class IAsynchronousBinder {
 public:
  virtual ~IAsynchronousBinder() = default;
  virtual bool IsBindComplete() const = 0;
};

}  // namespace game
