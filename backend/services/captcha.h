// Asks something that a program would not know, before somebody gets an account. One question is one page; whoever
// answers it gets a token, which serves once.
#pragma once

#include <map>

#include "backend/front/backend.h"

namespace backend {

class Captchas : public Service {
 public:
  explicit Captchas(Backend& backend);

  // The option of a security challenge: {"id", "label"}, the latter being the page's address.
  base::Value ask();
  bool isSolved(const std::string& id, const std::string& token);

 private:
  struct Question {
    std::string text, answer, token;
    int tries = 0;
  };
  Question& held(const Call& call);
  Reply page(const Call& call);
  Reply answer(const Call& call);
  Backend& backend_;
  std::map<std::string, Question> questions_;
};

}  // namespace backend
