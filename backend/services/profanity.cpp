// Checks names and other texts for profanity.
#include "backend/front/backend.h"
#include "backend/services/profane_words.h"
#include "base/data/json.h"

namespace backend {
namespace {

using base::Value;

class Profanity : public Service {
 public:
  explicit Profanity(Backend&) : Service("profanity") {
    // One handler for both routes, so they cannot give different lists.
    const auto languages = [](const Call& call) {
      call.player();
      return plainResponse(Value::map({{"data", Value::list({"en", "de", "es", "fr", "it"})}}));
    };
    on("GET", path("languages"), languages);
    on("GET", path("languages/substr"), languages);
    on("POST", path("filterProfaneIDs"), [](const Call& call) { return each(call, verdict); });
    on("POST", path("filter"), [](const Call& call) {
      // Anything but "tag", a missing operation included, replaces the words with stars. Both
      // helpers have the same signature, so either can be passed to replaceProfane.
      const bool tags = call.json()["operation"].asText() == "tag";
      return each(call,
                  [tags](std::string_view text) { return Value(replaceProfane(text, tags ? tagged : starsFor)); });
    });
    // Each result is a plain list of all words, profane or not, unlike the object that verdict
    // builds.
    on("POST", path("breakToWords"),
       [](const Call& call) { return each(call, [](std::string_view text) { return listOf(wordsOf(text)); }); });
  }

 private:
  static std::string path(const std::string& operation) { return "profanityfilter/v2/app/{app}/" + operation; }
  // Keeps the word as spelled, so the original text can be restored by removing the marks.
  static std::string tagged(std::string_view word) { return "<profanity>" + std::string(word) + "</profanity>"; }
  static Value listOf(const std::vector<std::string>& words) {
    Value list = Value::list();
    for (const std::string& word : words) list.asList().push_back(word);
    return list;
  }
  // A text without findings gets only the flag. Otherwise the tokens and the filtered text come
  // from the same splitting, so each token is a word starred out, repeated ones included.
  static Value verdict(std::string_view text) {
    const std::vector<std::string> found = profaneIn(text);
    if (found.empty()) return Value::map({{"profane", false}});
    return Value::map(
        {{"profane", true}, {"filtered", replaceProfane(text, starsFor)}, {"profaneTokens", listOf(found)}});
  }

  // One result for each text, in order.
  template <class F>
  static Response each(const Call& call, F check) {
    call.player();
    Value results = Value::list();
    // Results carry no id and are matched to the texts by position, so an entry must not be
    // skipped here.
    for (const Value& entry : limitedList(call.json()["data"]))
      results.asList().push_back(check(entry["text"].asText()));
    return plainResponse(Value::map({{"data", results}}));
  }
};

}  // namespace

std::unique_ptr<Service> makeProfanity(Backend& backend) { return std::make_unique<Profanity>(backend); }

}  // namespace backend
