#include "sdk/services/profile/profile_client.h"

namespace sdk {

using base::Value;
using enum ProfileServiceErrorCategory;

namespace {

struct CategoryText {
  struct Row {
    const char* text;
    ProfileServiceErrorCategory category;
  };
  static constexpr Row rows[] = {{"profile.not_found", NotFound},
                                 {"profile.username.violation", UsernameViolation},
                                 {"profile.batch_size_exceeded", BatchSizeExceeded},
                                 {"profile.attributes.violation", AttributesViolation},
                                 {"profile.search.error", SearchError},
                                 {"profile.compliance.error", ComplianceError}};
  static Value Write(ProfileServiceErrorCategory category) {
    for (const Row& row : rows) {
      if (row.category == category) return row.text;
    }
    return {};
  }
  static void Read(const Value& json, ProfileServiceErrorCategory& category) {
    for (const Row& row : rows) {
      if (json.asText() == row.text) category = row.category;
    }
    if (category == Unknown) Log<ProfileService>::Warn("Unknown ProfileServiceErrorCategory type: {0}", json.asText());
  }
};
struct GenderText {
  static Value Write(const std::optional<Gender>& gender) {
    return gender ? Value(*gender == Gender::Male ? "male" : "female") : Value();
  }
  static void Read(const Value& json, std::optional<Gender>& gender) {
    if (json.asText() == "male") gender = Gender::Male;
    if (json.asText() == "female") gender = Gender::Female;
  }
};
struct IsoDate {
  static Value Write(const base::Date& date) { return base::toText(date, "o"); }
  static void Read(const Value& json, base::Date& date) {
    base::OffsetDate read;
    if (base::parse(json.asText(), read) == base::Parse::Ok) date = {read.utcTicks(), base::DateKind::Utc};
  }
};

using Operation = ServiceOperation<ProfileErrorData>;

ProfileErrorData ownError(CallFailure failure, std::string text) {
  if (failure == CallFailure::Refused) return {1, PreconditionFailure, std::move(text), {}};
  return {10000, Unknown, std::move(text), {}};
}
Profile profileIn(const Value& data) {
  auto profile = FromJson<Profile>(data);
  if (!profile) throw base::BadFormat("The response has no profile.");
  return std::move(*profile);
}
std::vector<Profile> profilesIn(const Value& data) {
  return FromJson<std::vector<Profile>>(data).value_or(std::vector<Profile>());
}

template <class T>
std::optional<T> firstGiven(const std::optional<T>& given, const std::optional<T>& otherwise) {
  return given ? given : otherwise;
}

}  // namespace

std::string ProfileErrorData::ToString() const { return LogText(*this); }

Task<ProfileResult> ProfileService::Get(Pid playerId) {
  return ReadEnvelope<ProfileErrorData>(
      Operation(client_, WebMethod::Get, "playerprofile/v1/app/{app}/player/{}", playerId), profileIn, ownError);
}

Task<Result<ProfileService::Profiles, ProfileErrorData>> ProfileService::Get(std::vector<Pid> playerIds) {
  return ReadEnvelope<ProfileErrorData>(
      Operation(client_, WebMethod::Post, "playerprofile/v1/app/{app}/players/batchget").With("ids", playerIds),
      [](const Value& data) {
        Profiles profiles;
        for (Profile& profile : profilesIn(data)) profiles.set(profile.PlayerId, std::move(profile));
        return profiles;
      },
      ownError);
}

Task<ProfileResult> ProfileService::Set(Pid playerId, ProfileParameters parameters) {
  return ReadEnvelope<ProfileErrorData>(
      Operation(client_, WebMethod::Put, "playerprofile/v1/app/{app}/player/{}", playerId).Body(ToJson(parameters)),
      profileIn, ownError);
}

Task<ProfileResult> ProfileService::Update(Pid playerId, ProfileParameters parameters) {
  ProfileService self(client_);  // a copy, as this object may be destroyed before the response comes
  const auto profileTask = Get(playerId);
  const ProfileResult current = co_await profileTask.inlined();
  if (!current.IsSuccessful() && (current.ErrorInfo()->Error.Category != NotFound || !parameters.Name))
    co_return current;
  const Profile stored = current.IsSuccessful() ? current.SuccessValue() : Profile();
  const ProfileAttributes requested = parameters.Attributes.value_or(ProfileAttributes());
  ProfileParameters merged;
  merged.Name = firstGiven(parameters.Name, stored.Name);
  merged.Attributes = ProfileAttributes{.FirstName = firstGiven(requested.FirstName, stored.Attributes.FirstName),
                                        .LastName = firstGiven(requested.LastName, stored.Attributes.LastName),
                                        .Gender = firstGiven(requested.Gender, stored.Attributes.Gender),
                                        .Age = firstGiven(requested.Age, stored.Attributes.Age),
                                        .Picture = firstGiven(requested.Picture, stored.Attributes.Picture)};
  merged.Metadata = parameters.Metadata.size() ? parameters.Metadata : stored.Metadata;
  const auto setting = self.Set(playerId, merged);
  co_return co_await setting.inlined();
}

Task<Result<bool, ProfileErrorData>> ProfileService::Delete(Pid playerId) {
  return ReadEnvelope<ProfileErrorData>(
      Operation(client_, WebMethod::Delete, "playerprofile/v1/app/{app}/player/{}", playerId),
      [](const Value&) { return true; }, ownError);
}

Task<Result<std::vector<Profile>, ProfileErrorData>> ProfileService::Search(std::string name, int32_t offset,
                                                                            int32_t limit) {
  const Value parameters = Value::map({{"profile_name", name}, {"offset", offset}, {"limit", limit}});
  return ReadEnvelope<ProfileErrorData>(
      Operation(client_, WebMethod::Post, "playerprofile/v1/app/{app}/players/search").With("params", parameters),
      profilesIn, ownError);
}

Task<std::optional<Profile>> ProfileCache::Fetch(const Pid& player) {
  const auto profileTask = service_->Get(player);
  const ProfileResult result = co_await profileTask.inlined();
  if (!result.IsSuccessful()) co_return std::nullopt;
  co_return result.SuccessValue();
}
Task<ProfileCache::Values> ProfileCache::Fetch(const Keys& players) {
  std::vector<Pid> playerIds;
  for (const Pid& player : players) playerIds.push_back(player);
  const auto profileTask = service_->Get(std::move(playerIds));
  const auto result = co_await profileTask.inlined();
  co_return result.IsSuccessful() ? result.SuccessValue() : Values();
}

}  // namespace sdk

CITY_TABLE_OF(sdk, ProfileAttributes, JsonField<&T::FirstName>("first_name"), JsonField<&T::LastName>("last_name"),
              JsonField<&T::Gender, GenderText>("gender"), JsonField<&T::Age, NumberText>("age"),
              JsonField<&T::Picture>("profile_picture_url"), JsonField<&T::AdsOptOut>("ads_opt_out"));
CITY_TABLE_OF(sdk, Profile, JsonField<&T::PlayerId>("id"), JsonField<&T::Name>("profile_name"),
              JsonField<&T::Suffix>("suffix"), JsonField<&T::Attributes>("attributes"),
              JsonField<&T::Metadata>("metadata"), JsonField<&T::CreatedAt, IsoDate>("created_at"),
              JsonField<&T::UpdatedAt, IsoDate>("updated_at"));
CITY_TABLE_OF(sdk, ProfileParameters, JsonField<&T::Name>("profile_name"), JsonField<&T::Attributes>("attributes"),
              JsonField<&T::Metadata>("metadata"));
CITY_TABLE_OF(sdk, ProfileErrorData, JsonField<&T::Code>("code"), JsonField<&T::Category, CategoryText>("category"),
              JsonField<&T::Message>("message"), JsonField<&T::Details>("details"));
