// Asks a question that a program could not answer, before an account is created. Each question is one page; the right
// answer gives a token, which works once. A question follows entirely from its id, so asking for many cannot push out
// others' questions.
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
    int64_t number;
    std::string text, answer, token;
  };
  std::string idOf(int64_t number) const;
  std::optional<Question> find(const std::string& id) const;
  Question asked(const Call& call) const;
  Reply page(const Call& call);
  Reply answer(const Call& call);
  Backend& backend_;
  const std::string key_;
  int64_t last_ = 0;
  std::map<int64_t, int> tries_;  // wrong answers, by the question's number; kMostTries once it is used up
};

}  // namespace backend
