/*
 * Stores no questions: ask counts up and signs the number with key_, and find derives the text,
 * answer and token again from the signed id. Both web calls go through asked, which turns a failed
 * find into a 404, and isSolved uses find as well, so a question that is too old or used up fails
 * in all three. The key is made anew with each object, so ids from before a restart stop working.
 */
#include "backend/services/captcha.h"

#include "backend/players/accounts.h"
#include "backend/players/records.h"
#include "base/data/hash.h"
#include "base/text/number.h"

namespace backend {

using base::Value;

static constexpr int64_t kMostQuestions = 1'000'000;  // open at once
static constexpr int kMostTries = 3;

Captchas::Captchas(Backend& backend) : Service("captcha"), backend_(backend), key_(newSecret()) {
  on("GET", "captcha/{id}", [this](const Call& call) { return page(call); });
  on("POST", "captcha/{id}", [this](const Call& call) { return answer(call); });
}

Value Captchas::ask() {
  const std::string id = idOf(++last_);
  // Drops the counts of questions that find refuses by their age: with last_ at 1,000,005, those
  // numbered up to 5.
  tries_.erase(tries_.begin(), tries_.upper_bound(last_ - kMostQuestions));
  return Value::map({{"id", id}, {"label", backend_.url() + "captcha/" + id}});
}

std::string Captchas::idOf(int64_t number) const {
  // The word before each signed text keeps the uses of the key apart, so that the public id
  // reveals neither the answer nor the token.
  return base::toText(number) + "-" + base::hex(base::hmacSha256(key_, "id " + base::toText(number)));
}

std::optional<Captchas::Question> Captchas::find(const std::string& id) const {
  static constexpr const char* kWords[] = {"one", "two", "three", "four", "five", "six", "seven", "eight", "nine"};
  const int64_t number = numberIn(id.substr(0, id.find('-'))).value_or(0);
  // The number is just a claim until idOf gives the same id for it.
  if (number <= last_ - kMostQuestions || id != idOf(number)) return std::nullopt;
  const auto tried = tries_.find(number);
  if (tried != tries_.end() && tried->second >= kMostTries) return std::nullopt;
  const std::string dice = base::hmacSha256(key_, "question " + id);
  // Bytes 12 and 250 give a = 3 and b = 7, so "four plus eight", and the answer is 3 + 7 + 2 = 12.
  const int a = static_cast<uint8_t>(dice[0]) % 9, b = static_cast<uint8_t>(dice[1]) % 9;
  return Question{number, std::string("What is ") + kWords[a] + " plus " + kWords[b] + "?", std::to_string(a + b + 2),
                  base::hex(base::hmacSha256(key_, "token " + id))};
}

bool Captchas::isSolved(const std::string& id, const std::string& token) {
  const auto question = find(id);
  const bool solved = question && question->token == token;
  // Counts as if all tries were spent, so find refuses the question from now on.
  if (solved) tries_[question->number] = kMostTries;
  return solved;
}

Captchas::Question Captchas::asked(const Call& call) const {
  auto question = find(std::string(call["id"]));
  if (!question) throw Refusal({404, "", "text/plain"});
  return std::move(*question);
}

// A page for the question, so that it also works in a browser.
Reply Captchas::page(const Call& call) {
  return {200,
          "<!doctype html><title>A question</title><form method=\"post\"><label>" + asked(call).text +
              " <input name=\"answer\" autofocus></label> <button>OK</button></form>",
          "text/html; charset=utf-8"};
}

Reply Captchas::answer(const Call& call) {
  const Question question = asked(call);
  if (call.request.body != "answer=" + question.answer) {
    // After the third wrong answer, even the right one gets a 404.
    ++tries_[question.number];
    return plainError(403, "captcha.wrong", "That is not the answer.");
  }
  return plain(Value::map({{"token", question.token}}));
}

std::unique_ptr<Service> makeCaptchas(Backend& backend) { return std::make_unique<Captchas>(backend); }

}  // namespace backend
