// Checks and cleans texts written by players, in the language of the text.
#pragma once

#include "sdk/services/call.h"
#include "sdk/services/package.h"

namespace sdk {

enum class ProfanityFilterError : int32_t { Unknown = -1, InternalError = -2, PreconditionFailure = -3 };
enum class ProfanityFeatureType : int32_t { LeetSpeak, TxtSpeak, Confusables };
enum class ProfanityOperationType : int32_t { WildCard, Tag };  // what replaces bad words

struct ProfanityData {
  base::OptText Text, LanguageCode;
};
struct FilterProfaneIdsResult {
  std::vector<std::string> ProfaneTokens;
  base::OptText Filtered;  // only of a profane text
  bool Profane = false;
};

class ProfanityFilterServiceBase {
 public:
  template <class T>
  using ResultTask = Task<Result<T, ProfanityFilterError>>;
  using Texts = std::vector<std::string>;
  using Data = std::vector<ProfanityData>;
  using Features = std::optional<std::vector<ProfanityFeatureType>>;
  static const std::vector<ProfanityFeatureType>& AllFeatures();

  virtual ~ProfanityFilterServiceBase() = default;
  virtual ResultTask<Texts> ListSupportedLanguages() = 0;
  virtual ResultTask<Texts> ListSubstringFilteringSupportedLanguages() = 0;
  virtual ResultTask<std::string> FilterOut(base::OptText text, base::OptText languageCode) = 0;
  virtual ResultTask<Texts> FilterOut(Data dataList, Features features) = 0;
  virtual ResultTask<std::string> TagOut(base::OptText text, base::OptText languageCode) = 0;
  virtual ResultTask<Texts> TagOut(Data dataList, Features features) = 0;
  virtual ResultTask<Texts> BreakToWords(base::OptText text, base::OptText languageCode) = 0;
  virtual ResultTask<std::vector<Texts>> BreakToWords(Data dataList, Features features) = 0;
  virtual ResultTask<bool> ContainsProfanity(base::OptText text, base::OptText languageCode) = 0;
  virtual ResultTask<std::vector<FilterProfaneIdsResult>> FilterProfaneIds(Data dataList, Features features) = 0;
};

class ProfanityFilterService final : public ProfanityFilterServiceBase {
 public:
  static constexpr std::string_view FullName = "Qorvane.Qdk.Services.ProfanityFilter.ProfanityFilterService";
  explicit ProfanityFilterService(ServiceClientPtr serviceClient);
  ResultTask<Texts> ListSupportedLanguages() override;
  ResultTask<Texts> ListSubstringFilteringSupportedLanguages() override;
  ResultTask<std::string> FilterOut(base::OptText text, base::OptText languageCode) override;
  ResultTask<Texts> FilterOut(Data dataList, Features features) override;
  ResultTask<std::string> TagOut(base::OptText text, base::OptText languageCode) override;
  ResultTask<Texts> TagOut(Data dataList, Features features) override;
  ResultTask<Texts> BreakToWords(base::OptText text, base::OptText languageCode) override;
  ResultTask<std::vector<Texts>> BreakToWords(Data dataList, Features features) override;
  ResultTask<bool> ContainsProfanity(base::OptText text, base::OptText languageCode) override;
  ResultTask<std::vector<FilterProfaneIdsResult>> FilterProfaneIds(Data dataList, Features features) override;

 private:
  ServiceOperation<ProfanityFilterError> ask(const char* path, const Data& data, const Features& features,
                                             std::optional<ProfanityOperationType> operation = {}) const;
  ResultTask<Texts> languages(const char* path) const;
  const ServiceClientPtr client_;
};

using ProfanityFilterPackage = ServicePackage<ProfanityFilterServiceBase, ProfanityFilterService>;

}  // namespace sdk

template <>
struct base::Names<sdk::ProfanityFeatureType> {
  using enum sdk::ProfanityFeatureType;
  static constexpr EnumName list[] = {{"leet_speak", LeetSpeak}, {"txt_speak", TxtSpeak}, {"confusables", Confusables}};
};
template <>
struct base::Names<sdk::ProfanityOperationType> {
  using enum sdk::ProfanityOperationType;
  static constexpr EnumName list[] = {{"wildcard", WildCard}, {"tag", Tag}};
};
template <>
struct base::Fields<sdk::ProfanityData> {
  using T = sdk::ProfanityData;
  static constexpr Entry list[] = {sdk::JsonField<&T::Text>("text"),
                                   sdk::JsonField<&T::LanguageCode>("lang").mark(sdk::kWriteNull)};
};
