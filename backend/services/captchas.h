// Asks a question that a program could not answer, before an account is created. Each question is one page; the right
// answer gives a token, which works once.
#pragma once

#include <map>

#include "backend/front/backend.h"

namespace backend {

class Captchas : public Service {
 public:
  explicit Captchas(Backend& backend);

  // The option of a security challenge: {"id", "label"}, the latter being the page's address.
  base::Value ask();
  bool redeem(const std::string& id, const std::string& token);  // uses up the token; false if it is wrong

 private:
  struct Question {
    std::string text, answer, token;
    int triesLeft = 3;
  };
  using Questions = std::map<std::string, Question>;  // by id
  Questions::iterator questionOf(const Call& call);
  Response page(const Call& call);
  Response checkAnswer(const Call& call);
  Backend& backend_;
  Questions questions_;
};

}  // namespace backend
