// Promised API names for the definitions.
#include <gtest/gtest.h>

#include <sstream>
#include <unordered_set>

#include "game/data/definitions/field_access.h"
#include "game/data/progress/currency_pair.h"
#include "game/data/records/agents.h"
#include "game/data/save/player_blob.h"
#include "game/forms/buffs.h"
#include "game/forms/data_marks.h"
#include "game/forms/database_fields.h"
#include "game/forms/proto_serializer.h"
#include "game/forms/record_forms.h"
#include "game/forms/surrogates.h"
#include "game/forms/tuple.h"
#include "game/forms/vector_grid.h"
#include "tests/kit/content_maker.h"
#include "tests/sdk/tasks/logging/log_recorder.h"

namespace {

using namespace game;

TEST(OldRecords, TheSerializerReturnsDamageAsAnError) {
  const CurrencyPair pair{"gold", 4};
  ProtoSerializer serializer;
  std::stringstream stream;
  serializer.Serialize(pair, stream);
  const auto read = serializer.Deserialize<CurrencyPair>(stream);
  ASSERT_TRUE(read.IsSuccessful());
  EXPECT_EQ(read.SuccessValue().DeserializedObject->Amount, 4);
  EXPECT_EQ(serializer.Display(pair, true), "CurrencyPair { Id: gold Amount: 4 }");
  EXPECT_EQ(serializer.Display(pair, false), "CurrencyPair {\n  Id: gold\n  Amount: 4\n}");

  DisplayableTypeModel& model = serializer.GetTypeModel();
  // Comparing addresses shows that a second call returns the same model instead of building
  // another.
  EXPECT_EQ(&serializer.GetTypeModel(), &model);
  std::stringstream written;
  // The model can also be used without the serializer around it. It returns an untyped value,
  // which must still display exactly like the typed one.
  model.Serialize(written, pair);
  const base::Any same = model.Deserialize(written, {}, base::typeOf<CurrencyPair>());
  EXPECT_EQ(model.DisplayProtoBuf(same, true), serializer.Display(pair, true));
  // A serializer whose maker is null can be constructed. The exception comes when the model is
  // first asked for.
  struct Unmade final : ProtoSerializer {
    TypeModelMaker GetTypeModelType() const override { return nullptr; }
  } unmade;
  EXPECT_THROW(unmade.GetTypeModel(), base::BadOperation);

  // Damaged input must not throw. The caller gets an error value with a kind and a message to
  // read.
  const auto broken = serializer.Deserialize<CurrencyPair>("\x0a\x7f");
  EXPECT_EQ(broken.ErrorValue(), DeserializationError::InvalidFormat);
  EXPECT_EQ(broken.ErrorInfo()->Message, "Unable to deserialize protocol buffer.");
}

TEST(OldRecords, MembersNameTheSpreadsheetsThatTheyReferTo) {
  // A missing mark gives an empty text here, so the expectations below can compare plain strings
  // without testing for null first.
  const auto reference = [](const char* member) -> std::string {
    const auto mark = AttributeHelper::GetCustomAttribute<SpreadsheetReference>(member);
    return mark ? mark->GetFormattedReference() : "";
  };
  EXPECT_EQ(reference("ProtoBuilding.CarType"), "CarListSheet:Sheet1:id");
  EXPECT_EQ(reference("ProtoQuest.goalTileId"), "BuildingListSheet:Sheet1:id");
  EXPECT_EQ(reference("ProtoImpactText.audio"), "");
  // The member had no spreadsheet reference just above, yet it has this mark: a lookup depends on
  // the type of the mark as well as on the member.
  EXPECT_TRUE(AttributeHelper::GetCustomAttribute<ProtoIdReferenceValidator>("ProtoImpactText.audio"));
  for (const char* unchecked : {"ProtoCityLootDrop.ItemId", "ProtoFixedLootInfo.ItemName"})
    EXPECT_FALSE(AttributeHelper::GetCustomAttribute<ProtoIdReferenceValidator>(unchecked)) << unchecked;
  EXPECT_EQ(AttributeHelper::GetCustomAttribute<SpreadsheetSubtable>("ProtoBuilding.ZoneData")->SheetName, "Cake");
  EXPECT_EQ(AttributeHelper::GetCustomAttribute<SpreadsheetColumnNames>("ProtoSound.soundFiles")->Offset, 1);
  EXPECT_TRUE(AttributeHelper::GetCustomAttribute<SoundListValidator>("ProtoSound.soundFiles"));
  EXPECT_TRUE(AttributeHelper::GetCustomAttribute<ProtoActionValidator>("ProtoAction"));
  EXPECT_TRUE(ProtoSettingIntegerListValidator::IsCommaSeparatedIntegerList("1,2"));
  // A renamed member must not lose its mark.
  for (const std::string& member : AttributeHelper::MarkedMembers())
    EXPECT_TRUE(AttributeHelper::IsMember(member)) << member;

  // The recorder starts here so that it holds nothing but the lines of the next two lookups. Both
  // return null, but a member without the mark is an ordinary answer and stays silent, while a
  // missing member is a mistake of the caller and is logged.
  sdk::LogRecorder log;
  EXPECT_FALSE(AttributeHelper::GetCustomAttribute<SpreadsheetIgnore>("ProtoBuilding.CarType"));
  EXPECT_TRUE(log.take().empty());
  EXPECT_FALSE(AttributeHelper::GetCustomAttribute<SpreadsheetIgnore>(std::nullopt));
  EXPECT_EQ(log.take(), std::vector<std::string>{"ERROR WTF?  You're passing in a null MemberInfo?"});

  // Zero is the lowest value that passes. A text is refused with an exception even when it spells
  // a valid number, because the validator doesn't convert.
  EXPECT_FALSE(ProtoValidateNonNegativeInt32().Eval(int32_t{-1}));
  EXPECT_TRUE(ProtoValidateNonNegativeInt32().Eval(int32_t{0}));
  EXPECT_THROW(ProtoValidateNonNegativeInt32().Eval(std::string("1")), base::WrongType);
  MarkTestResult result({}, std::make_shared<const IntRangeValidator>(1, 5));
  EXPECT_EQ(result.ValidationAttributeName, "IntRangeValidator");
  // A failed assert is counted but not thrown, so one result can gather several. Failures are the
  // asserts without a success, here 1 - 0 = 1, and a single one makes the result unsuccessful.
  result.TrackAssert(false, "out of range");
  EXPECT_TRUE(result.NumAsserts == 1 && result.NumSuccess == 0 && result.NumFailures() == 1 && !result.IsSuccess());
}

TEST(OldRecords, ClassesAndMembersNameTheirPlaceInTheBinaryFormat) {
  const struct {
    const char* name;
    bool outOfReach;  // experiments can't change it
  } classes[] = {{"ProtoBuilding", false},    {"TileData", false},      {"CurrencyPair", false},
                 {"ProtoDataOverride", true}, {"Transaction", true},    {"MergeTiles", true},
                 {"MergeTilesAction", true},  {"CheatSetBlob", true},   {"NestedTransactionResult", true},
                 {"InitResult", true},        {"SharedBlobInfo", true}, {"ProtoDatabase", false}};
  for (const auto& [name, outOfReach] : classes) {
    EXPECT_TRUE(AttributeHelper::GetCustomAttribute<ProtoContractAttribute>(name)) << name;
    // The pointer is turned into a bool, so a row fails when the mark is missing and also when it
    // is present on a class that experiments may change.
    EXPECT_EQ(AttributeHelper::GetCustomAttribute<ProtoSkipOverrideCodeGenAttribute>(name) != nullptr, outOfReach)
        << name;
  }
  const std::pair<const char*, int32_t> members[] = {
      {"CurrencyPair.Amount", 2}, {"ProtoDatabase.Data", 1}, {"DateTimeOffsetSurrogate.OffsetMinutes", 2}};
  for (const auto& [name, number] : members) {
    const auto mark = AttributeHelper::GetCustomAttribute<ProtoMemberAttribute>(name);
    // Zero stands for a missing mark. No row expects zero, so a lost mark fails the comparison
    // instead of dereferencing null.
    EXPECT_EQ(mark ? mark->Tag : 0, number) << name;
  }
  EXPECT_EQ(AttributeHelper::GetCustomAttribute<ProtoDerivedFromData>("ProtoRandomLootInfo")->tag, 400);
  EXPECT_EQ(&AttributeHelper::GetCustomAttribute<ProtoSurrogateFor>("CasSurrogate")->baseType,
            &base::typeOf<sdk::Cas>());
  EXPECT_TRUE(AttributeHelper::GetCustomAttribute<ProtoIncludeAttribute>("TimeBasedTransaction"));
}

TEST(OldRecords, AnEmptyIdEqualsAMissingOneAndReferencesMayFormARing) {
  const struct {
    // A missing id and an empty one count as equal, but a missing id differs from a real one, and
    // upper and lower case are told apart.
    base::OptText a, b;
    bool same;
  } ids[] = {{{}, "", true}, {"", "", true}, {"x", "x", true}, {"x", "X", false}, {{}, "x", false}};
  for (const auto& [a, b, same] : ids) EXPECT_EQ(forms::DailyTaskHelper::CompareIds(a, b), same);

  ProtoDatabase db;
  loadMade(db, [](ContentMaker& content) {
    content.add<ProtoBuilding>("BuildingEmpty");
    // The two buildings refer to each other. Loading must finish anyway, and both ends of the ring
    // must still count as filled buildings afterwards.
    content.add<ProtoBuilding>("a").Reference = "b";
    content.add<ProtoBuilding>("b").Reference = "a";
  });
  forms::FilledBuildings buildings;
  // Find accepts an id that isn't in the database, and filled accepts whatever it returns, so the
  // caller needs no check between the two calls.
  EXPECT_FALSE(buildings.filled(buildings.Find(db, "unknown")));
  EXPECT_TRUE(buildings.filled(buildings.Find(db, "a")));
  EXPECT_TRUE(buildings.filled(*db.GetDataByTypeAndId<ProtoBuilding>("b")));

  EXPECT_EQ((forms::ProtoTrackStatTaxonomy{{"k", "p", "c", "f", "g"}}.ToTaxonomy()),
            (sdk::track::Taxonomy{"k", "p", "c", "f", "g"}));
}

TEST(OldRecords, FieldsAreReadAndReplacedByTheirNumber) {
  ProtoDatabase db;
  loadMade(db, [](ContentMaker& content) { content.add<ProtoCar>("sedan"); });
  // The key is the number of a field, a tilde and the id of a record. Field 1 holds the cars, so
  // "1~sedan" is the same object that the typed lookup finds.
  EXPECT_EQ(ProtoDatabaseFields::GetValue(db, "1~sedan"), db.GetDataByTypeAndId<ProtoCar>("sedan"));
  EXPECT_EQ(ProtoDatabaseFields::GetValue(db, "2~sedan"), nullptr);
  // Within the field of the cars an unknown id throws, unlike the null that field 2 gave for
  // "sedan".
  EXPECT_THROW(ProtoDatabaseFields::GetValue(db, "1~van"), base::NotFound);
  // Overriding also adds: "1~van" threw a moment ago, and now the record can be found by its type
  // and id.
  ProtoDatabaseFields::OverrideValue(db, "1~van", std::make_shared<ProtoCar>());
  EXPECT_TRUE(db.GetDataByTypeAndId<ProtoCar>("van"));

  using Fields = GeneratedSerializerOverrides;
  CurrencyPair pair{"gold", 4};
  EXPECT_EQ(*Fields::GetValue<CurrencyPair>(pair, "2").as<int32_t>(), 4);
  // The new value arrives as text and is converted to the type of the member, so "7" becomes the
  // number 7.
  Fields::OverrideValue<CurrencyPair>(pair, "2", std::string("7"));
  EXPECT_EQ(pair.Amount, 7);
}

TEST(OldRecords, BuffsAreAppliedByTheirNames) {
  ProtoDatabase db;
  loadMade(db, [](ContentMaker& content) {
    content.add<ProtoBuff>("twice").GeneralData = {{{}, BuffOperation::MUL, BuffType::GOLD_CAP, 2}};
    auto& more = content.add<ProtoBuff>("more");
    more.GeneralData = {{{}, BuffOperation::ADD, BuffType::GOLD_CAP, 500}};
    more.TileData = {{ProtoBuffEffectTile{ZoneType::HOME}, BuffOperation::ADD, BuffType::ZONE_COST, 5}};
  });
  using Buffs = forms::BuffHelper;
  // The id "unknown" has no buff and must be passed over without an error. "twice" stands before
  // "more" on purpose, because the order of the ids must not decide the order of the arithmetic.
  const std::vector<std::string> ids{"twice", "more", "unknown"};
  // Additions come before multiplications: (2500 + 500) * 2 = 6000. Following the order of the ids
  // would give 2500 * 2 + 500 = 5500.
  EXPECT_EQ(Buffs::ApplyBuffs(db, ids, BuffType::GOLD_CAP, 2500), 6000);
  // Naming an operation leaves the others out, so the doubling is skipped and 2500 + 500 = 3000
  // remains.
  EXPECT_EQ(Buffs::ApplyBuffs(db, ids, BuffType::GOLD_CAP, BuffOperation::ADD, {}, 2500), 3000);
  // An effect on tiles counts for its own zone type: a home costs 10 + 5 = 15, while the shop on
  // the next line keeps its 10.
  EXPECT_EQ(Buffs::ApplyBuffs(db, ids, BuffType::ZONE_COST, ZoneType::HOME, 10), 15);
  EXPECT_EQ(Buffs::ApplyBuffs(db, ids, BuffType::ZONE_COST, ZoneType::SHOP, 10), 10);
  EXPECT_EQ(Buffs::EvalEffect({{}, BuffOperation::MUL, BuffType::UNLOCK, 3}, 7), 21);
}

TEST(OldRecords, LandIsFilledWithTheBuildingsOfTheCaller) {
  // Fills a database with an empty building and one home. Both databases get a "BuildingEmpty", so
  // the test can tell by the address which of them an answer came from.
  const auto make = [](ProtoDatabase& db, const char* id, int32_t weight) {
    loadMade(db, [&](ContentMaker& content) {
      content.add<ProtoBuilding>("BuildingEmpty").ZoneData.emplace().Type = ZoneType::EMPTY;
      auto& zone = content.add<ProtoBuilding>(id).ZoneData.emplace();
      zone.Type = ZoneType::HOME, zone.Weight = weight;
    });
  };
  ProtoDatabase db, other;
  make(db, "house", 9);
  make(other, "hut", 1);
  const auto huts = other.GetDataByType<ProtoBuilding>();
  using Buildings = forms::ProtoBuilding;
  // The list holds a single home, so the draw has one possible result. If the database were
  // searched instead of the list, "house" would come back.
  EXPECT_EQ(Buildings::GetCakeRandom(db, ZoneType::HOME, 0, true, huts)->id, "hut");
  // Both databases know this id, so only comparing the objects themselves shows that the one from
  // the list was taken.
  EXPECT_EQ(Buildings::GetCakeEmpty(db, huts), other.GetDataByTypeAndId<ProtoBuilding>("BuildingEmpty"));
  // The list has no road, and that is answered with null rather than an exception.
  EXPECT_EQ(Buildings::GetCakeRoads(db, huts), nullptr);
}

TEST(OldRecords, DatesIdsAndExpressionsSurviveTheBinaryFormat) {
  // The offset is in minutes, so -300 is five hours behind UTC. It is negative to show that the
  // sign survives.
  const auto date = base::OffsetDate::of(637'134'336'000'000'000, -300);
  const base::Guid id = base::Guid::random();
  EXPECT_EQ(DateTimeOffsetSurrogate(date).OffsetMinutes, -300);
  EXPECT_EQ(base::OffsetDate(DateTimeOffsetSurrogate(date)), date);
  EXPECT_EQ(base::Guid(GuidSurrogate(id)), id);
  // A surrogate without an id can be built, but converting it to a Guid throws. The cast to void
  // discards a result that isn't wanted.
  EXPECT_THROW((void)base::Guid(GuidSurrogate()), base::BadFormat);
  EXPECT_EQ(ProtoExpression(ProtoExpressionSurrogate(ProtoExpression{{3, 1}, {}})).RPNStream.size(), 2u);
}

TEST(OldRecords, AGridRefusesPlacesOutsideOfIt) {
  VectorAddressableArray<const char*> grid(3, 2, true);
  // The grid is 3 wide and 2 high, so {2, 1} is the last place inside and {3, 0} the first one
  // past the right edge.
  grid.set({2, 1}, "house");
  std::unordered_set<Vector2Int32> taken;
  for (const Vector2Int32 at : grid.GetPositions())
    if (grid.get(at)) taken.insert(at);
  EXPECT_EQ(taken, (std::unordered_set<Vector2Int32>{{2, 1}}));
  // Reading outside the grid gives null, the same as an empty place, while writing there throws. A
  // caller who must tell the two apart can't rely on get.
  EXPECT_EQ(grid.get({3, 0}), nullptr);
  EXPECT_THROW(grid.set({3, 0}, "outside"), base::OutOfRange);
}

TEST(OldRecords, PairsAreComparedByTheirValues) {
  const util::Tuple<int, std::string> pair(3, "a");
  EXPECT_EQ(pair, (util::Tuple<int, std::string>::Create(3, "a")));
  // The hash is 303 + 995 = 1298. The different factors make the order count: the pair (5, 3)
  // would give 505 + 597 = 1102.
  EXPECT_EQ((util::Tuple<int, int>(3, 5).GetHashCode()), 3 * 101 + 5 * 199);
}

}  // namespace
