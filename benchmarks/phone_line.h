// A phone's connection to the services: it takes a while to open, and so does every answer.
#pragma once

#include <memory>
#include <utility>

namespace bench {

class PhoneLine {
 public:
  struct Behaviour {
    double connectSeconds = 0.2, answerSeconds = 0.1;
    bool silent = false;  // nothing is ever answered
    // As if the game requested content only after its login, and each request over a new connection.
    bool inTurn = false;
  };
  PhoneLine(int servicesPort, Behaviour behaviour);
  ~PhoneLine();
  int port() const;
  double contentWaited() const;  // seconds that the phone has waited for content that never came

 private:
  struct State;
  std::unique_ptr<State> state_;
};

}  // namespace bench
