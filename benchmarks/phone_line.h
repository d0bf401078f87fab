// A phone's way to the services: a connection takes a while to open, and every answer to come.
#pragma once

#include <memory>
#include <utility>

namespace bench {

class PhoneLine {
 public:
  struct Habits {
    double connectSeconds = 0.2, answerSeconds = 0.1;
    bool silent = false;  // nothing is ever answered
    // As if the game asked for content only behind its login, over a new connection for each request.
    bool inTurn = false;
  };
  PhoneLine(int servicesPort, Habits habits);
  ~PhoneLine();
  int port() const;
  double contentWaited() const;  // how long the phone has waited for content that never came, in seconds

 private:
  struct State;
  std::unique_ptr<State> state_;
};

}  // namespace bench
