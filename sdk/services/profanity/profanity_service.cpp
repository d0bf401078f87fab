/*
 * Sends texts to the profanity filter service and reads back cleaned texts, word lists or
 * verdicts. The methods for several texts build their request in ask, which checks login and
 * input, and then attach a reader that fits the answer. The methods for a single text wrap it in a
 * list of one, call the matching list method and unpack the result with first. The two language
 * queries share a simpler path through languages.
 */
#include "sdk/services/profanity/profanity_service.h"

#include "sdk/core/collections_util.h"
#include "sdk/tasks/remote_log/package_info.h"

namespace sdk {

using base::Value;
using Util = CollectionsUtil;
template <class T>
using ResultTask = ProfanityFilterServiceBase::ResultTask<T>;
using Texts = ProfanityFilterServiceBase::Texts;

namespace {

// An undeclared feature is logged and sent as null instead of being dropped, so the list keeps its
// length and order: LeetSpeak followed by an unknown value gives its name and then null.
Value wordsFor(const std::vector<ProfanityFeatureType>& features) {
  Value words = Value::list();
  for (const ProfanityFeatureType feature : features) {
    const bool isKnown = base::isDeclared(feature);
    if (!isKnown)
      Log<ProfanityFilterService>::Error("Unexpected ProfanityFeatureType found with value {0}",
                                         static_cast<int32_t>(feature));
    words.asList().push_back(isKnown ? Value(base::nameOf(feature)) : Value());
  }
  return words;
}

Texts textsIn(const Value& response) { return Util::GetListOrDefault<std::string>(response, "data"); }

// The result for a single text.
template <class T, class F>
auto first(ResultTask<std::vector<T>> filtering, F value)
    -> ResultTask<std::decay_t<std::invoke_result_t<F, const T&>>> {
  using R = Result<std::decay_t<std::invoke_result_t<F, const T&>>, ProfanityFilterError>;
  // The task and the function are parameters held by value, so they live in the coroutine while it
  // waits here.
  const auto results = co_await filtering.inlined();
  if (!results.IsSuccessful()) co_return R::Error(results.ErrorValue(), results.ErrorInfo()->Message);
  // A successful answer may still hold no entries, and front() on an empty vector is undefined, so
  // this becomes an error.
  if (results.SuccessValue().empty()) co_return R::Error(ProfanityFilterError::Unknown, "The response says nothing.");
  co_return R::Success(value(results.SuccessValue().front()));
}
// Returns a copy, for callers of first that want the entry as it is.
constexpr auto kUnchanged = [](const auto& value) { return value; };

}  // namespace

const std::vector<ProfanityFeatureType>& ProfanityFilterServiceBase::AllFeatures() {
  using enum ProfanityFeatureType;
  // Built on the first call and kept until the program ends, so the returned reference stays
  // valid.
  static const std::vector<ProfanityFeatureType> features = {LeetSpeak, Confusables, TxtSpeak};
  return features;
}

ProfanityFilterService::ProfanityFilterService(ServiceClientPtr serviceClient) : client_(std::move(serviceClient)) {
  PackageInfo::Register("Qorvane.Qdk.Services.ProfanityFilter", "1.2.4");
}

ResultTask<Texts> ProfanityFilterService::languages(const char* path) const {
  // Either kind of login is enough. The client is tested first because it may be null.
  const bool hasLogin = client_ && (client_->HasUserAuth() || client_->HasInternalAuth());
  return ServiceOperation<ProfanityFilterError>(client_, WebMethod::Get, path)
      .RefuseUnless(hasLogin, "Authentication information is missing from the service client")
      .ReadWithoutErrorTable(textsIn);
}
ResultTask<Texts> ProfanityFilterService::ListSupportedLanguages() {
  return languages("profanityfilter/v2/app/{app}/languages");
}
ResultTask<Texts> ProfanityFilterService::ListSubstringFilteringSupportedLanguages() {
  return languages("profanityfilter/v2/app/{app}/languages/substr");
}

// Returns the unsent operation, so that each caller can choose how its answer is read. The path
// argument fills the {} at the end of the address.
ServiceOperation<ProfanityFilterError> ProfanityFilterService::ask(
    const char* path, const Data& data, const Features& features,
    std::optional<ProfanityOperationType> operation) const {
  ServiceOperation<ProfanityFilterError> call(client_, WebMethod::Post, "profanityfilter/v2/app/{app}/{}", path);
  call.NeedsPlayerOrApp();
  // Only an absent text is refused. An empty string counts as text, and an empty data list passes
  // as well.
  const bool allHaveText = std::ranges::all_of(data, [](const ProfanityData& entry) { return entry.Text.has_value(); });
  // Asked only while the call is still allowed, so an earlier refusal for a missing login keeps
  // its own reason.
  if (call.IsAllowed()) call.RefuseUnless(allHaveText, "text cannot be null");
  // Without features a null is sent, which differs from the empty list sent for an empty vector.
  call.With("features", features ? wordsFor(*features) : Value());
  // Only the filter path gets an operation; the other two paths leave the field out.
  if (operation) call.With("operation", base::nameOf(*operation));
  return call.With("data", data);
}

// Shares the filter path with TagOut; the operation alone decides how the service marks what it
// finds.
ResultTask<Texts> ProfanityFilterService::FilterOut(Data dataList, Features features) {
  return ask("filter", dataList, features, ProfanityOperationType::WildCard).ReadWithoutErrorTable(textsIn);
}
ResultTask<Texts> ProfanityFilterService::TagOut(Data dataList, Features features) {
  return ask("filter", dataList, features, ProfanityOperationType::Tag).ReadWithoutErrorTable(textsIn);
}
ResultTask<std::vector<Texts>> ProfanityFilterService::BreakToWords(Data dataList, Features features) {
  return ask("breakToWords", dataList, features).ReadWithoutErrorTable([](const Value& response) {
    std::vector<Texts> wordLists;
    for (const Value& words : response["data"].asList()) {
      // Each entry of data is itself a list with the words of one text. Other kinds of entry are
      // left out, so the result can be shorter than data.
      if (words.isList()) wordLists.push_back(Util::ListObjectToListT<std::string>(words));
    }
    return wordLists;
  });
}
ResultTask<std::vector<FilterProfaneIdsResult>> ProfanityFilterService::FilterProfaneIds(Data dataList,
                                                                                         Features features) {
  return ask("filterProfaneIDs", dataList, features).ReadWithoutErrorTable([](const Value& response) {
    std::vector<FilterProfaneIdsResult> verdicts;
    for (const Value& entry : response["data"].asList()) {
      if (!entry.isMap()) continue;
      FilterProfaneIdsResult verdict;
      verdict.Profane = Util::GetBoolOrThrow(entry, "profane");
      // The filtered text and the tokens are required only for a profane entry. Otherwise they are
      // not read and keep their defaults, so check Profane before using them.
      if (verdict.Profane) {
        verdict.Filtered = Util::GetStringOrThrow(entry, "filtered");
        verdict.ProfaneTokens = Util::GetListOrThrow<std::string>(entry, "profaneTokens");
      }
      verdicts.push_back(std::move(verdict));
    }
    return verdicts;
  });
}

// The braces make a list with one entry, and nullopt leaves the features unset. An absent text is
// refused in ask, and first passes that error on.
ResultTask<std::string> ProfanityFilterService::FilterOut(base::OptText text, base::OptText languageCode) {
  return first(FilterOut(Data{{text, languageCode}}, std::nullopt), kUnchanged);
}
ResultTask<std::string> ProfanityFilterService::TagOut(base::OptText text, base::OptText languageCode) {
  return first(TagOut(Data{{text, languageCode}}, std::nullopt), kUnchanged);
}
ResultTask<Texts> ProfanityFilterService::BreakToWords(base::OptText text, base::OptText languageCode) {
  return first(BreakToWords(Data{{text, languageCode}}, std::nullopt), kUnchanged);
}
// Reduces the verdict to its Profane flag. A failed request gives an error and not false, so
// callers must check for success before they read the answer as "no profanity".
ResultTask<bool> ProfanityFilterService::ContainsProfanity(base::OptText text, base::OptText languageCode) {
  return first(FilterProfaneIds(Data{{text, languageCode}}, std::nullopt),
               [](const FilterProfaneIdsResult& verdict) { return verdict.Profane; });
}

}  // namespace sdk
