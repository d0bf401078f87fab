#include "backend/services/captcha.h"

#include "backend/players/accounts.h"
#include "backend/players/records.h"
#include "base/data/random.h"

namespace backend {

using base::Value;

static constexpr size_t kMostQuestions = 1000;
static constexpr int kMostTries = 3;

static Value newQuestion(std::string& text) {
  static constexpr const char* kWords[] = {"one", "two", "three", "four", "five", "six", "seven", "eight", "nine"};
  uint8_t dice[2];
  base::randomBytes(dice, sizeof dice);
  const int a = dice[0] % 9, b = dice[1] % 9;
  text = std::string("How much is ") + kWords[a] + " and " + kWords[b] + "?";
  return a + b + 2;
}

Captchas::Captchas(Backend& backend) : Service("captcha"), backend_(backend) {
  on("GET", "captcha/{id}", [this](const Call& call) { return page(call); });
  on("POST", "captcha/{id}", [this](const Call& call) { return answer(call); });
}

Value Captchas::ask() {
  if (questions_.size() >= kMostQuestions) questions_.clear();  // nobody waits for so many
  const std::string id = newSecret();
  Question& question = questions_[id];
  question.answer = std::to_string(newQuestion(question.text).asInt());
  return Value::map({{"id", id}, {"label", backend_.url() + "captcha/" + id}});
}

bool Captchas::isSolved(const std::string& id, const std::string& token) {
  const auto found = questions_.find(id);
  const bool solved = found != questions_.end() && !token.empty() && found->second.token == token;
  if (solved) questions_.erase(found);
  return solved;
}

Captchas::Question& Captchas::held(const Call& call) {
  const auto found = questions_.find(std::string(call["id"]));
  if (found == questions_.end()) throw Refusal({404, "", "text/plain"});
  return found->second;
}

// Also for people with a browser.
Reply Captchas::page(const Call& call) {
  return {200,
          "<!doctype html><title>A question</title><form method=\"post\"><label>" + held(call).text +
              " <input name=\"answer\" autofocus></label> <button>OK</button></form>",
          "text/html; charset=utf-8"};
}

Reply Captchas::answer(const Call& call) {
  Question& question = held(call);
  if (call.request.body != "answer=" + question.answer) {
    if (++question.tries >= kMostTries) questions_.erase(std::string(call["id"]));
    return plainError(403, "captcha.wrong", "That is not the answer.");
  }
  question.token = newSecret();
  return plain(Value::map({{"token", question.token}}));
}

std::unique_ptr<Service> makeCaptchas(Backend& backend) { return std::make_unique<Captchas>(backend); }

}  // namespace backend
