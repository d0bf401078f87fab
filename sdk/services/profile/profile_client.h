// A player's public profile: name, picture and a short text.
#pragma once

#include "base/data/field_table.h"
#include "sdk/services/envelope.h"
#include "sdk/services/package.h"
#include "sdk/tasks/async_cache.h"

namespace sdk {

enum class Gender : int32_t { Male, Female };

struct ProfileAttributes {
  base::OptText FirstName, LastName;
  std::optional<sdk::Gender> Gender;
  std::optional<int32_t> Age;
  base::OptText Picture;  // its URL
  std::optional<bool> AdsOptOut;
  friend bool operator==(const ProfileAttributes&, const ProfileAttributes&) = default;
};
struct Profile {
  Pid PlayerId;
  base::OptText Name, Suffix;
  ProfileAttributes Attributes;
  base::Value Metadata = base::Value::map();
  base::Date CreatedAt, UpdatedAt;
};
// The values that a player can change.
struct ProfileParameters {
  base::OptText Name;
  std::optional<ProfileAttributes> Attributes = ProfileAttributes();
  base::Value Metadata = base::Value::map();
};

enum class ProfileServiceErrorCategory : int32_t {
  Unknown,
  NotFound,
  UsernameViolation,
  BatchSizeExceeded,
  AttributesViolation,
  SearchError,
  ComplianceError,
  PreconditionFailure
};
struct ProfileErrorData {
  int32_t Code = 0;
  ProfileServiceErrorCategory Category = ProfileServiceErrorCategory::Unknown;
  base::OptText Message, Details;
  std::string ToString() const;
};
using ProfileResult = Result<Profile, ProfileErrorData>;

class ProfileServiceBase {
 public:
  virtual ~ProfileServiceBase() = default;
  using Profiles = base::OrderedMap<Pid, Profile>;
  virtual Task<ProfileResult> Get(Pid playerId) = 0;
  virtual Task<Result<Profiles, ProfileErrorData>> Get(std::vector<Pid> playerIds) = 0;
  virtual Task<ProfileResult> Set(Pid playerId, ProfileParameters parameters) = 0;
  virtual Task<ProfileResult> Update(Pid playerId, ProfileParameters parameters) = 0;  // keeps values that are not set
  virtual Task<Result<bool, ProfileErrorData>> Delete(Pid playerId) = 0;
  virtual Task<Result<std::vector<Profile>, ProfileErrorData>> Search(std::string name, int32_t offset,
                                                                      int32_t limit) = 0;
};

class ProfileService final : public ProfileServiceBase {
 public:
  static constexpr std::string_view FullName = "Qorvane.Qdk.Services.Profile.ProfileService";
  explicit ProfileService(ServiceClientPtr client) : client_(std::move(client)) {}
  Task<ProfileResult> Get(Pid playerId) override;
  Task<Result<Profiles, ProfileErrorData>> Get(std::vector<Pid> playerIds) override;
  Task<ProfileResult> Set(Pid playerId, ProfileParameters parameters) override;
  Task<ProfileResult> Update(Pid playerId, ProfileParameters parameters) override;
  Task<Result<bool, ProfileErrorData>> Delete(Pid playerId) override;
  Task<Result<std::vector<Profile>, ProfileErrorData>> Search(std::string name, int32_t offset, int32_t limit) override;

 private:
  const ServiceClientPtr client_;
};

class ProfileCache final : public AsyncCacheBase<Pid, Profile> {
 public:
  explicit ProfileCache(std::shared_ptr<ProfileServiceBase> service) : service_(std::move(service)) {}

 private:
  Task<std::optional<Profile>> Fetch(const Pid& player) override;
  Task<Values> Fetch(const Keys& players) override;
  bool IsNewer(const Profile& original, const Profile& other) const override {
    return other.UpdatedAt > original.UpdatedAt;
  }
  const std::shared_ptr<ProfileServiceBase> service_;
};

class ProfilePackage final : public ServicePackage<ProfileServiceBase, ProfileService> {
 public:
  explicit ProfilePackage(const ServicesCommonPackageBase& common) : ServicePackage(common), Cache(Service()) {}
  ProfileCache Cache;
};

}  // namespace sdk

CITY_FIELDS_OF(sdk, ProfileAttributes);
CITY_FIELDS_OF(sdk, Profile);
CITY_FIELDS_OF(sdk, ProfileParameters);
CITY_FIELDS_OF(sdk, ProfileErrorData);
