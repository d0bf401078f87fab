// Cars, citizens and animals.
#pragma once

#include <string>
#include <vector>

#include "game/data/records/proto_data.h"
#include "game/data/records/zones.h"

namespace game {

enum class CarType : int32_t { HOME, SPECIAL };
enum class CitizenType : int32_t { BASIC, HERO };
enum class CitizenFamily : int32_t { MONEY, TRADE, RECREATION, SAFETY, CULTURE, INDUSTRY };
enum class CitizenActionRarity : int32_t { COMMON, RARE, SUPER_RARE };
enum class CitizenActionType : int32_t { SELF, RANDOM_BUILDING, SPECIFIC_BUILDING, WILDERNESS, CRITTER, CITIZEN };
enum class CritterType : int32_t { Animal, Balloon };
enum class CritterAbility : int32_t { CanFly = 1 };

class IProtoDatabase;

struct ProtoCar : ProtoData {
  CarType Type = CarType::HOME;
  std::string Prefab;
  std::string RouteCurvesPath;  // asset path of the curves the car drives along
  float Length = 0;
  float Acceleration = 0;
  float MaxSpeed = 0;
  std::string TapSound;
  std::string DepartIcon;
  std::string ArriveIcon;

  // One of the cars of a type, always the same for the same variation; null when there is none.
  static const ProtoCar* GetRandomCar(const IProtoDatabase& db, game::CarType type, int32_t variation);
};

struct ProtoCitizen : ProtoData {
  CitizenType Type = CitizenType::BASIC;
  std::string Prefab;
  std::string RouteCurvesPath;  // asset path of the curves the citizen walks along
  std::string MainBuilding;     // id of the ProtoBuilding the citizen comes from
  game::ZoneType ZoneType = game::ZoneType::EMPTY;
  std::string RarityId;  // id of the citizen's ProtoCitizenRarity
  float Acceleration = 0;
  float MaxSpeed = 0;
  std::string TapSound;
  int32_t TargetTag = 0;  // RoutingTag bits
  CitizenFamily Family = CitizenFamily::MONEY;

  static const ProtoCitizen* GetRandomCitizen(const IProtoDatabase& db, game::CitizenType type, int32_t variation);
};

struct ProtoCitizenRarity : ProtoData {
  int32_t Order = 0;
  std::vector<int32_t> CityScore = std::vector<int32_t>(7);  // by the citizen's level
};

// An errand on which the player can send a citizen.
struct ProtoCitizenAction : ProtoData {
  std::string CitizenId;  // id of the ProtoCitizen that offers it
  std::string Levels;     // integer list in the text form of settings: the levels at which the citizen offers it
  CitizenActionRarity Rarity = CitizenActionRarity::COMMON;
  int32_t Weight = 0;                                // how often it is offered, compared with the others
  CitizenActionType Type = CitizenActionType::SELF;  // where it leads
  std::string TargetBuilding;                        // id of the target building for SPECIFIC_BUILDING
  int32_t TargetTag = 0;                             // RoutingTag bits of the targets for RANDOM_BUILDING
  float Duration = 0;
  std::string LootItem;
  std::string LootAmounts;  // integer list in the same text form, one amount per entry of Levels
};

// What a critter brings: a random amount of an item, spread over its taps.
struct ProtoCritterReward {
  std::string RewardId;    // id of the ProtoCityItem
  float RewardParam1 = 0;  // the smallest amount
  float RewardParam2 = 0;  // the largest amount
};

struct ProtoCritter : ProtoData {
  std::string Prefab;
  float SpawnWeight = 0;  // weight when a critter is picked to spawn
  game::CritterType CritterType = game::CritterType::Animal;
  int32_t CritterAbilities = 0;  // CritterAbility bits
  int32_t NumTaps = 0;
  int32_t Xp = 0;  // experience granted
  std::string SpawnSfx;
  std::vector<std::string> TapSfx;
  std::vector<ProtoCritterReward> Rewards;

  bool HasAbility(CritterAbility ability) const { return (CritterAbilities & static_cast<int32_t>(ability)) > 0; }
};

}  // namespace game

CITY_FIELDS_DERIVED(ProtoCar, ProtoData, 426);
CITY_FIELDS_DERIVED(ProtoCitizen, ProtoData, 452);
CITY_FIELDS_DERIVED(ProtoCitizenRarity, ProtoData, 453);
CITY_FIELDS_DERIVED(ProtoCitizenAction, ProtoData, 454);
CITY_FIELDS(ProtoCritterReward);
CITY_FIELDS_DERIVED(ProtoCritter, ProtoData, 420);

template <>
struct base::Names<game::CarType> {
  using enum game::CarType;
  static constexpr EnumName list[] = {{"HOME", HOME}, {"SPECIAL", SPECIAL}};
};
template <>
struct base::Names<game::CitizenType> {
  using enum game::CitizenType;
  static constexpr EnumName list[] = {{"BASIC", BASIC}, {"HERO", HERO}};
};
template <>
struct base::Names<game::CitizenFamily> {
  using enum game::CitizenFamily;
  static constexpr EnumName list[] = {{"MONEY", MONEY},   {"TRADE", TRADE},     {"RECREATION", RECREATION},
                                      {"SAFETY", SAFETY}, {"CULTURE", CULTURE}, {"INDUSTRY", INDUSTRY}};
};
template <>
struct base::Names<game::CitizenActionRarity> {
  using enum game::CitizenActionRarity;
  static constexpr EnumName list[] = {{"COMMON", COMMON}, {"RARE", RARE}, {"SUPER_RARE", SUPER_RARE}};
};
template <>
struct base::Names<game::CitizenActionType> {
  using enum game::CitizenActionType;
  static constexpr EnumName list[] = {{"SELF", SELF},
                                      {"RANDOM_BUILDING", RANDOM_BUILDING},
                                      {"SPECIFIC_BUILDING", SPECIFIC_BUILDING},
                                      {"WILDERNESS", WILDERNESS},
                                      {"CRITTER", CRITTER},
                                      {"CITIZEN", CITIZEN}};
};
template <>
struct base::Names<game::CritterType> {
  using enum game::CritterType;
  static constexpr EnumName list[] = {{"Animal", Animal}, {"Balloon", Balloon}};
};
template <>
struct base::Names<game::CritterAbility> {
  using enum game::CritterAbility;
  static constexpr EnumName list[] = {{"CanFly", CanFly}};
};
