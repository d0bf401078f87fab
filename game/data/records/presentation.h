// Small records of the interface.
#pragma once

#include <string>

#include "game/data/records/proto_data.h"

namespace game {

// Each value is a single bit, so that several fit in one number: HOME and FACTORY make 1 + 8 = 9.
// A further value must be a new power of two.
enum class ColorTarget : int32_t { HOME = 1, SHOP = 2, OFFICE = 4, FACTORY = 8 };
// Values count up from 0, so one inserted in the middle would renumber those after it. A new one
// also needs a line in the Names list below.
enum class PlayerStatType : int32_t { Undefined, Progression, Quest, Game, Event };
enum class PlayerStatFormat : int32_t { Integer, Percentage };

struct ProtoPrefab : ProtoData {
  // Path of the asset. Records such as ProtoChestType name this record by id instead of repeating
  // the path.
  std::string prefabPath;
};

struct ProtoColorPalette : ProtoData {
  std::string PaletteAssetPath;
  int32_t ValidTargets = 0;  // ColorTarget bits: the building kinds the palette may colour
  int32_t SubType = 0;       // matched against ProtoBuildingZone.SubType

  std::string Name() const { return GetName(id); }
  // Static, so the name can be made from an id without the record: "red" gives "red_name".
  static std::string GetName(std::string_view id) { return std::string(id) + "_name"; }
};

struct ProtoMinigame : ProtoData {
  // An asset path held directly, not the id of a ProtoPrefab.
  std::string PrefabPath;
  float CooldownSeconds = 0;
  std::string Icon;
};

struct ProtoParticles : ProtoData {
  std::string PrefabName;
  int32_t PoolSize = 0;
  bool RequireIOS = false;
  std::string RackFeature;
};

// The values have no names.
enum class PushNotificationType : int32_t {};

struct ProtoPushNotification : ProtoData {
  // The braces start it at 0, as the enum has no named value to use.
  PushNotificationType pushNotificationType{};
  int32_t developmentTemplateID = 0;
  int32_t productionTemplateID = 0;
  std::string settingId;
  std::string trackingData;
  std::string ClickTrackLaunchReason;
  std::string ClickTrackChannel;
  std::string ClickTrackCategory;
  std::string ClickTrackSubCategory;
};

struct ProtoPlayerStat : ProtoData {
  int32_t Order = 0;
  PlayerStatType Type = PlayerStatType::Undefined;
  PlayerStatFormat Format = PlayerStatFormat::Integer;
};

struct ProtoImpactText : ProtoData {
  int32_t count = 0;
  std::string audio;
  std::string locKey;  // suffix of the text key
  int32_t minLevel = 0;
  int32_t maxLevel = 0;

  // A string_view, which operator+ does not join to a string here, so TextKey() first makes a
  // string of it. The locKey "great" gives "Impact_EOT_great".
  static constexpr std::string_view LOC_PREFIX = "Impact_EOT_";
  std::string TextKey() const { return std::string(LOC_PREFIX) + locKey; }
};

struct ProtoLoadingScreenTip : ProtoData {
  std::string PrefabName;
};

struct ProtoCyclicFixupExample : ProtoData {
  std::string StrRef;  // id of another record of the same type
  std::string Data;

  // Does not own its target. Null before the fix-up, after a reset, and when StrRef is empty or
  // matches no record of this type.
  const ProtoCyclicFixupExample* ResolvedRef = nullptr;
  void PostLoadFixup(IProtoDatabaseFixupMapper& db) override;
  // StrRef stays, so the fix-up can run again and find the current record.
  void ResetFixup() override { ResolvedRef = nullptr; }
};

}  // namespace game

// Each line here has a CITY_TABLE for the same struct in presentation.cpp, and names ProtoData as
// the base.
CITY_FIELDS_DERIVED(ProtoPrefab, ProtoData, 310);
CITY_FIELDS_DERIVED(ProtoColorPalette, ProtoData, 460);
CITY_FIELDS_DERIVED(ProtoMinigame, ProtoData, 427);
CITY_FIELDS_DERIVED(ProtoParticles, ProtoData, 425);
CITY_FIELDS_DERIVED(ProtoPushNotification, ProtoData, 480);
CITY_FIELDS_DERIVED(ProtoPlayerStat, ProtoData, 535);
CITY_FIELDS_DERIVED(ProtoImpactText, ProtoData, 350);
CITY_FIELDS_DERIVED(ProtoLoadingScreenTip, ProtoData, 481);
CITY_FIELDS_DERIVED(ProtoCyclicFixupExample, ProtoData, 541);

// kFlagsOf<ColorTarget> takes this list to name the bits of ValidTargets. The specialization
// stands outside namespace game because the template belongs to base.
template <>
struct base::Names<game::ColorTarget> {
  using enum game::ColorTarget;
  static constexpr EnumName list[] = {{"HOME", HOME}, {"SHOP", SHOP}, {"OFFICE", OFFICE}, {"FACTORY", FACTORY}};
};
template <>
struct base::Names<game::PlayerStatType> {
  using enum game::PlayerStatType;
  // The names are written out by hand, so renaming a value means changing both the text and the
  // enum.
  static constexpr EnumName list[] = {
      {"Undefined", Undefined}, {"Progression", Progression}, {"Quest", Quest}, {"Game", Game}, {"Event", Event}};
};
template <>
struct base::Names<game::PlayerStatFormat> {
  using enum game::PlayerStatFormat;
  static constexpr EnumName list[] = {{"Integer", Integer}, {"Percentage", Percentage}};
};
