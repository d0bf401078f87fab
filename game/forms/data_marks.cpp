/*
 * Answers which marks a member or class has, given its name as text. AttributeHelper::all() joins
 * three sources in a fixed order: the table in ownMarks(), the facts of a record's field, and the
 * wire form found by walking the message descriptions. The order matters, because
 * GetCustomAttribute() returns the first mark of the wanted kind. The tables are static, built on
 * first use and then only read, while the list for a name is put together anew on each call.
 */
#include "game/forms/data_marks.h"

#include <algorithm>
#include <unordered_map>

#include "base/data/guid.h"
#include "game/data/definitions/proto_database_file.h"
#include "game/data/expressions/expression.h"
#include "game/data/records/agents.h"
#include "game/data/records/building.h"
#include "game/data/records/city.h"
#include "game/data/records/enhancement.h"
#include "game/data/records/experiment.h"
#include "game/data/records/field_facts.h"
#include "game/data/records/loot.h"
#include "game/data/records/presentation.h"
#include "game/data/records/project.h"
#include "game/data/records/quest.h"
#include "game/data/records/register_records.h"
#include "game/data/records/setting.h"
#include "game/data/records/sound.h"
#include "game/data/records/tutorial.h"
#include "game/transactions/actions/registry.h"
#include "game/transactions/processor/endpoints.h"
#include "sdk/tasks/logging/log.h"

namespace game {

namespace {

// The sheet that lists the records of a class. Its column "id" holds the ids that other sheets refer to.
std::string_view sheetOf(const base::Type& kind) {
  // A class without an entry gives an empty view, which addFacts() takes to mean that no
  // SpreadsheetReference is added.
  static const std::unordered_map<std::string_view, std::string_view> sheets{
      {"ProtoBuilding", "BuildingListSheet"},
      {"ProtoSound", "SoundListSheet"},
      {"ProtoCar", "CarListSheet"},
      {"ProtoFTUE", "FTUEListSheet"},
      {"ProtoPrefab", "ProtoPrefabListSheet"},
      {"ProtoCitizenRarity", "CitizenRarityListSheet"},
      {"ProtoCitizen", "CitizenListSheet"},
      {"ProtoCityItem", "CityItemListSheet"},
      {"ProtoBuff", "BuffListSheet"},
      {"ProtoCityLootTable", "CityLootTableListSheet"},
      {"ProtoCritter", "CritterListSheet"},
      {"ProtoAdvisor", "AdvisorListSheet"},
      {"ProtoEnhancementTrack", "EnhancementTrackListSheet"},
      {"ProtoChestLootTable", "ChestLootTableListSheet"},
      {"ProtoProject", "ProjectListSheet"},
      {"ProtoQuest", "QuestListSheet"}};
  const auto found = sheets.find(kind.shortName());
  return found == sheets.end() ? std::string_view() : found->second;
}

// The mark is const, so the lists that all() hands out can share one object with the static table.
template <class T, class... A>
std::shared_ptr<const Attribute> mark(A&&... arguments) {
  return std::make_shared<const T>(std::forward<A>(arguments)...);
}

const std::unordered_map<std::string, Attributes>& ownMarks() {
  static const auto marks = [] {
    std::unordered_map<std::string, Attributes> all{
        {"ProtoAction", {mark<ProtoActionValidator>()}},
        {"ProtoChestLootTable", {mark<ChestLootTableValidator>()}},
        {"ProtoDataOverride", {mark<ProtoDataOverrideValidator>(), mark<ProtoSkipOverrideCodeGenAttribute>()}},
        {"ProtoData.id", {mark<SpreadsheetColumnIndex>()}},
        {"ProtoBuilding.MyTags", {mark<SpreadsheetIgnore>()}},
        {"ProtoCityItem.NameLocKey", {mark<SpreadsheetIgnore>()}},
        {"ProtoCityItem.DescriptionLocKey", {mark<SpreadsheetIgnore>()}},
        {"ProtoInventoryItem.NameLocKey", {mark<SpreadsheetIgnore>()}},
        {"ProtoInventoryItem.DescriptionLocKey", {mark<SpreadsheetIgnore>()}},
        {"ProtoSetting.comment", {mark<SpreadsheetStrip>()}},
        {"ProtoSound.comment",
         {mark<SpreadsheetStrip>(),
          mark<SpreadsheetColumnNames>(std::vector<std::string>{"comment (triggered at/by)"})}},
        {"ProtoSound.soundFiles", {mark<SpreadsheetColumnNames>("soundFile", 1)}},
        {"ProtoCitizen.Family", {mark<EnumFlagsAttribute>(base::Names<RoutingTag>::list)}}};
    // Lists and parts with a sheet of their own.
    static constexpr std::pair<std::string_view, std::string_view> kSubtables[] = {
        {"ProtoActionSequenceMacro.actions", "Actions"},
        {"ProtoBuff.GeneralData", "General Effects"},
        {"ProtoBuff.TileData", "Tile Effects"},
        {"ProtoBuilding.ConstructionData", "Construction"},
        {"ProtoBuilding.ZoneData", "Cake"},
        {"ProtoBuilding.OutingData", "Outing"},
        {"ProtoBuilding.RoutingData", "Routing"},
        {"ProtoChestLootTable.FixedDrops", "Fixed Drops"},
        {"ProtoChestLootTable.RandomDrops", "Random Drops"},
        {"ProtoCity.StartingBuildings", "StartingBuildings"},
        {"ProtoCity.Subdivisions", "Subdivisions"},
        {"ProtoSubdivision.Tiles", "Tiles"},
        {"ProtoCityLootTable.FixedDrops", "Fixed"},
        {"ProtoCityLootTable.WeightedDrops", "Weighted"},
        {"ProtoEnhancementTrack.Enhancements", "Enhancements"},
        {"ProtoFTUE.actions", "Actions"},
        {"ProtoPopulationMilestones.Milestones", "Milestones"},
        {"ProtoProject.DescriptionIcons", "DescriptionIcons"},
        {"ProtoProjectSchedule.ProjectChoices", "ProjectChoices"},
        {"ProtoQuestSequence.stats", "Stats Tracking"},
        {"ProtoQuest.Hints", "HintsByName"},
        {"ProtoQuest.MakeZoneHints", "MakeZoneHints"},
        {"ProtoQuest.CityHints", "CityHints"},
        {"ProtoQuest.Rewards", "Rewards"},
        {"ProtoQuest.Gestures", "Gestures"},
        {"ProtoQuest.Intro", "Intro"},
        {"ProtoQuest.Outro", "Outro"},
        {"ProtoRandomLootInfoList.protoRandomLootInfos", "Random Drop Entries"}};
    // operator[] creates the list if the member has none yet and otherwise keeps its marks, so a
    // member may stand in both tables. "ProtoBuff.TileData" has no entry above and ends with one
    // mark, the subtable "Tile Effects".
    for (const auto& [member, sheet] : kSubtables)
      all[std::string(member)].push_back(mark<SpreadsheetSubtable>(std::string(sheet)));
    return all;
  }();
  return marks;
}

// The serialised classes, with their members.
struct Known {
  // Keyed by the short name of the class. The descriptions are not owned and must outlive the
  // table.
  std::unordered_map<std::string, const wire::Message*> classes;
  // Keyed "Class.member". A null entry is a name without a stored field: IsMember() finds it, but
  // all() and addWireForm() read no facts or number from it.
  std::unordered_map<std::string, const base::Entry*> members;
  // Keyed by the part's short name; the value holds the field number in the enclosing class and
  // the type of that class.
  std::unordered_map<std::string, ProtoDerivedFromData> derived;  // parts derived from a small class

  void add(const wire::Message& message) {
    const std::string name(message.type->shortName());
    // The name is entered before the descent, so a class that contains itself, directly or through
    // others, ends the recursion here. A class reached in two ways is walked once.
    if (!classes.emplace(name, &message).second) return;
    for (const wire::Message::Subtype& subtype : message.subtypes) add(*subtype.message);
    for (const wire::Field& field : message.fields) {
      members.emplace(name + "." + std::string(field.entry->name), field.entry);
      // Unwraps containers down to the innermost element: a list of lists of a message leads to
      // that message.
      const wire::Codec* codec = field.codec;
      while (codec->element) codec = codec->element;
      // Plain values have no members to walk. If several fields hold the same part as a subtype,
      // emplace below keeps the first one met.
      if (!codec->message) continue;
      if (field.marks & wire::kSubtype)
        derived.emplace(codec->message->type->shortName(), ProtoDerivedFromData(field.number, *message.type));
      add(*codec->message);
    }
  }
};

// The records and the classes inside them.
const Known& records() {
  static const Known all = [] {
    // Registration comes first, because the walk happens once and copies what it finds into the
    // maps; a subclass registered later would have no entry.
    RegisterRecords();
    Known found;
    found.add(wire::MessageOf<ProtoData>());
    const wire::Message& file = wire::MessageOf<ProtoDatabaseFile>();  // the serialised form of the database
    // Entered by hand under a name of its own, without add(), so just the one field below becomes
    // a member. Field 1 must exist, as the result of find() is used directly.
    found.classes.emplace("ProtoDatabase", &file);
    found.members.emplace("ProtoDatabase.Data", file.find(1)->entry);
    // Not stored with a record, but present in the sheets.
    for (const char* name : {"ProtoData.id", "ProtoCityItem.NameLocKey", "ProtoCityItem.DescriptionLocKey",
                             "ProtoInventoryItem.NameLocKey", "ProtoInventoryItem.DescriptionLocKey"})
      found.members.emplace(name, nullptr);
    return found;
  }();
  return all;
}

// Messages between device and server.
const Known& messages() {
  static const Known all = [] {
    RegisterActions();
    Known found;
    found.add(wire::MessageOf<TransactionBatchList>());
    found.add(wire::MessageOf<BatchEndpointArgs>());
    found.add(wire::MessageOf<BatchResult>());
    found.add(wire::MessageOf<InitResult>());
    return found;
  }();
  return all;
}

// Classes that replace a small value in messages, with their members in the order of their field numbers.
struct StandIn {
  const base::Type* type;
  std::vector<std::string_view> members;
};
const std::unordered_map<std::string_view, StandIn>& surrogates() {
  static const std::unordered_map<std::string_view, StandIn> all{
      {"DateTimeOffsetSurrogate", {&base::typeOf<base::OffsetDate>(), {"DateTimeTicks", "OffsetMinutes"}}},
      {"TimeSpanSurrogate", {&base::typeOf<base::TimeSpan>(), {"Ticks"}}},
      {"GuidSurrogate", {&base::typeOf<base::Guid>(), {"Bytes"}}},
      {"CasSurrogate", {&base::typeOf<sdk::Cas>(), {"Long"}}},
      {"VariantSurrogate", {&base::typeOf<Variant>(), {"Type", "StringValue", "LongValue", "DoubleValue"}}},
      {"ProtoExpressionSurrogate", {&base::typeOf<ProtoExpression>(), {"RPNStream"}}}};
  return all;
}

void addSurrogate(std::string_view name, Attributes& marks) {
  // Without a dot, substr(0, npos) is the whole name, and the class itself is meant.
  const size_t dot = name.find('.');
  const auto found = surrogates().find(name.substr(0, dot));
  if (found == surrogates().end()) return;
  const auto& [type, members] = found->second;
  if (dot == std::string_view::npos) {
    marks.push_back(mark<ProtoSurrogateFor>(*type));
    marks.push_back(mark<ProtoSkipOverrideCodeGenAttribute>());
  } else if (const auto member = std::ranges::find(members, name.substr(dot + 1)); member != members.end()) {
    // Places count from 0 and field numbers from 1: "VariantSurrogate.LongValue" is at place 2 and
    // gets number 3. A member that is not listed gets no mark.
    marks.push_back(mark<ProtoMemberAttribute>(static_cast<int32_t>(member - members.begin()) + 1));
  }
}

// Looks in the records, then in the messages, then among the surrogates, and stops at the first
// match. A class found in both tables is therefore treated as part of a record.
void addWireForm(const std::string& name, Attributes& marks) {
  for (const Known* known : {&records(), &messages()}) {
    // A null entry is passed over, as it has no field number; the search then goes on as for an
    // unknown name.
    if (const auto member = known->members.find(name); member != known->members.end() && member->second) {
      marks.push_back(mark<ProtoMemberAttribute>(member->second->number));
      return;
    }
    const auto found = known->classes.find(name);
    if (found == known->classes.end()) continue;
    marks.push_back(mark<ProtoContractAttribute>());
    for (const wire::Message::Subtype& subtype : found->second->subtypes)
      marks.push_back(mark<ProtoIncludeAttribute>(subtype.tag, *subtype.message->type));
    if (const auto base = known->derived.find(name); base != known->derived.end())
      marks.push_back(mark<ProtoDerivedFromData>(base->second));
    // Experiments can also change the fields of these two, as they do those of records.
    const bool isReached = known == &records() || name == "TileData" || name == "CurrencyPair";
    if (!isReached) marks.push_back(mark<ProtoSkipOverrideCodeGenAttribute>());
    return;
  }
  addSurrogate(name, marks);
}

// References that the tools of the sheets do not check.
bool isUnchecked(std::string_view member) {
  // These names keep their sheet reference if they have one; addFacts() leaves out just the
  // validator.
  return member == "ProtoChestType.ChestFTUEId" || member == "ProtoCitizenAction.LootItem" ||
         member == "ProtoCityLootDrop.ItemId" || member == "ProtoFixedLootInfo.ItemName";
}

void addFacts(const std::string& member, const FieldFacts& facts, Attributes& marks) {
  if (facts.refersTo) {
    const base::Type& kind = facts.refersTo();
    // This sound reference names no sheet.
    const std::string_view sheet = member == "ProtoImpactText.audio" ? std::string_view() : sheetOf(kind);
    // An empty table name becomes "Sheet1" in the mark, so a reference to ProtoCar reads
    // "CarListSheet:Sheet1:id".
    if (!sheet.empty()) marks.push_back(mark<SpreadsheetReference>("id", "", std::string(sheet)));
    // Does not depend on the sheet: a reference to a class that sheetOf() does not know still gets
    // its validator.
    if (!isUnchecked(member)) marks.push_back(mark<ProtoIdReferenceValidator>(kind, false, nullptr));
  }
  // ProtoBuilding.MyTags gets no flags mark even if its facts list flags; ownMarks() has the
  // sheets ignore it.
  if (!facts.flags.empty() && member != "ProtoBuilding.MyTags") marks.push_back(mark<EnumFlagsAttribute>(facts.flags));
  if (facts.isResourcePath) marks.push_back(mark<ResourcePathValidator>());
  if (facts.isSoundList) marks.push_back(mark<SoundListValidator>());
}

}  // namespace

ProtoSettingIntegerListValidator::ProtoSettingIntegerListValidator(bool required, const base::Type* altDataType)
    : ProtoIdReferenceValidator(base::typeOf<ProtoSetting>(), required, altDataType) {}

// A value of another type throws instead of giving false, so false has one meaning: the integer is
// negative. Zero passes.
bool ProtoValidateNonNegativeInt32::Eval(const base::Any& value) const {
  const auto* number = value.as<int32_t>();
  if (!number) throw base::WrongType("The value is not a 32-bit integer.");
  return *number >= 0;
}

// The result is source text with {0} as the place of the value. It yields a std::string, the type
// that TypeForOverrideEditor() names, and the setter must accept the same form, so the three have
// to change together.
std::string OverrideViaUnixTimestampAttribute::GetterConversionFunctionText() const {
  return "std::to_string({0}.unixSeconds())";
}
// The inverse of the getter: the text "86400" becomes the date one day after the Unix epoch.
std::string OverrideViaUnixTimestampAttribute::SetterConversionFunctionText() const {
  return "base::OffsetDate::fromUnixSeconds(sdk::Convert<int64_t>({0}))";
}
const base::Type& OverrideViaUnixTimestampAttribute::TypeForOverrideEditor() const {
  return base::typeOf<std::string>();
}

// The own marks are copied, so the additions below do not reach the static table. An unknown name
// gives an empty list, not an error.
Attributes AttributeHelper::all(const std::string& member) {
  Attributes marks;
  if (const auto own = ownMarks().find(member); own != ownMarks().end()) marks = own->second;
  // Facts are looked up for records alone; a member known just from messages gets its field number
  // but no references or validators from here.
  if (const auto found = records().members.find(member); found != records().members.end() && found->second)
    addFacts(member, FactsOf(*found->second), marks);
  addWireForm(member, marks);
  return marks;
}

// Includes whole classes such as "ProtoAction". The order is that of a hash map, so callers must
// not rely on it.
std::vector<std::string> AttributeHelper::MarkedMembers() {
  std::vector<std::string> names;
  for (const auto& [member, marks] : ownMarks()) names.push_back(member);
  return names;
}

// Class names count too. Messages and surrogates are not asked, although all() can return marks
// for them.
bool AttributeHelper::IsMember(std::string_view mi) {
  return records().members.contains(std::string(mi)) || records().classes.contains(std::string(mi));
}

// Reached when the name itself is absent. An unknown name is not logged; it gives an empty list
// and so a null mark.
void AttributeHelper::logAbsent() { sdk::Log<AttributeHelper>::Error("WTF?  You're passing in a null MemberInfo?"); }

}  // namespace game
