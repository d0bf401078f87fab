// Promised API names for the save.
#include <gtest/gtest.h>

#include <sstream>

#include "game/forms/compared_dictionary.h"
#include "game/forms/data_verification_helper.h"
#include "game/forms/player_summaries.h"
#include "game/forms/processing.h"
#include "game/forms/rules_log.h"
#include "game/forms/save_forms.h"
#include "tests/kit/device/device.h"
#include "tests/sdk/tasks/logging/log_recorder.h"

namespace {

using namespace game;

// Equality and hash both work on the lowered key. They must change together, since keys that are
// equal but hash differently would be missed in a lookup.
struct IgnoreCase {
  static bool Equals(const std::string& a, const std::string& b) {
    return base::lowerInvariant(a) == base::lowerInvariant(b);
  }
  static size_t GetHashCode(const std::string& key) { return std::hash<std::string>()(base::lowerInvariant(key)); }
};

TEST(OldSave, LogsChangesOnlyWhileItIsHooked) {
  OperationLog log;
  PlayerBlob blob;
  forms::BlobModificationLogger logger(blob, log);
  TimeBasedInt64 energy(10, base::TimeSpan::minutes(5), 1);
  logger.Setup(energy, "Energy");
  energy.SetValueAt(4, base::OffsetDate());
  // From here until Hook is called, changes to the energy and to the blob's own members must leave
  // no line.
  logger.Unhook();
  energy.SetValueAt(9, base::OffsetDate());
  blob.GDPRFlag.SetValue(1);
  // Energy goes back to 4 while nothing is logged. The expected text below calls ToString at the
  // end, and it has to match the line written when the value first became 4.
  energy.SetValueAt(4, base::OffsetDate());
  logger.Hook();
  blob.GDPRFlag.SetValue(2);
  logger.Dispose();
  // The last two arguments are the old and the new value. Equal ones write nothing, and otherwise
  // the new one is put into the format.
  forms::BlobModificationLogger::LogIfDifferent(log, "{0} = {1}", "Same", 1, 1);
  forms::BlobModificationLogger::LogIfDifferent(log, "{0} = {1}", "Other", 1, 2);
  EXPECT_EQ(log.TextSince(0), "I Energy = " + energy.ToString() + "\nI GDPRFlag = 2\nI Other = 2\n");

  // A guild id takes part in the checksum as its decimal text, so the number 12 and the string
  // "12" must agree.
  EXPECT_EQ(forms::ChecksumHelper::GetChecksum(sdk::GuildId(int64_t{12}), "Team", nullptr),
            ChecksumHelper::GetChecksum(std::string("12"), "Team", nullptr));

  using Values = forms::SaveValues;
  base::ValueMap dict;
  Values::AddToDictionary(dict, "name", Observable<base::OptText>("Ann"));
  // An optional without a value still gets its key, stored as null, so "never" is not missing from
  // the dictionary.
  Values::AddToDictionary(dict, "never", std::optional<base::OffsetDate>());
  EXPECT_EQ(base::Value(dict), base::Value::map({{"name", "Ann"}, {"never", nullptr}}));
  EXPECT_THROW(Values::ExtractFloat(base::Value(dict), "name"), base::BadOperation);
}

TEST(OldSave, CopiesCollectionsInOneClearAndManyAdds) {
  using Values = forms::SaveValues;
  ObservableDictionary<std::string, int32_t> counts{{"old", 1}};
  std::vector<DictionaryModification> events;
  const auto heard = counts.CollectionModified.on([&](const auto& change) { events.push_back(change.Modification); });
  // The old entry goes in one Clear and not by a removal of its own, then every new entry is
  // announced with an Add. Listeners can count on that order.
  Values::CopyDictionary(counts, {{"a", 1}, {"b", 2}});
  using enum DictionaryModification;
  EXPECT_EQ(events, (std::vector{Clear, Add, Add}));
  EXPECT_EQ(counts.Count(), 2);

  ObservableList<int32_t> list{7};
  Values::CopyList(list, {1, 2});
  EXPECT_EQ(list.Items(), (std::vector{1, 2}));
  // Loose values are converted to the type of the list: the text "3" becomes 3 and 4.5 loses its
  // fraction. The earlier 1 and 2 are replaced, not extended.
  Values::PopulateList(base::Value::map({{"list", base::Value::list({"3", 4.5})}}), list, "list");
  EXPECT_EQ(list.Items(), (std::vector{3, 4}));

  ObservableHashSet<std::string> names{"old"};
  // The number 5 turns into the text "5" and the second "a" is dropped, which leaves two names.
  // "old" is gone as well.
  Values::PopulateHashSet(base::Value::map({{"names", base::Value::list({"a", 5, "a"})}}), names, "names");
  EXPECT_TRUE(names.Count() == 2 && names.Contains("a") && names.Contains("5"));
  Values::CopyHashSet(names, {"b"});
  EXPECT_TRUE(names.Count() == 1 && names.Contains("b"));
  // The key exists but holds a number instead of a list, and that throws rather than being read as
  // a list of one.
  EXPECT_THROW(Values::PopulateHashSet(base::Value::map({{"names", 5}}), names, "names"), base::WrongType);
}

TEST(OldSave, VerifiesWhatWasWritten) {
  // The column exactly is the answer when the stream must end with the text, and withMore the one
  // when further content may follow. They differ for "abcd" against "abc". A stream that is too
  // short fails in both, and a byte order mark at the start of the stream is not compared.
  const struct {
    const char *stream, *text;
    bool exactly, withMore;
  } cases[] = {{"abc", "abc", true, true},        {"abcd", "abc", false, true}, {"ab", "abc", false, false},
               {"abx", "abc", false, false},      {"", "", true, true},         {"a", "", false, true},
               {"\xEF\xBB\xBFü", "ü", true, true}};
  for (const auto& [content, text, exactly, withMore] : cases) {
    SCOPED_TRACE(content);
    for (const bool allowed : {false, true}) {
      // Reading uses a stream up, so every run needs a new one.
      std::istringstream stream(content);
      EXPECT_EQ(DataVerificationHelper::StreamContainsString(&stream, text, allowed), allowed ? withMore : exactly);
    }
  }
  const std::string long1(3000, 'a'), long2 = long1 + "b";
  const auto same = [&](const std::string& a, const std::string& b, int64_t length, bool allowed) {
    std::istringstream one(a), other(b);
    return DataVerificationHelper::StreamContainsStream(&one, &other, length, allowed);
  };
  EXPECT_TRUE(same(long1, long1, 3000, false));
  // The first 3000 characters are equal, but the "b" left over in the first stream counts as a
  // difference unless more is allowed.
  EXPECT_FALSE(same(long2, long1, 3000, false));
  EXPECT_TRUE(same(long2, long1, 3000, true));
  // Asking for 3001 characters fails although more is allowed, because the second stream ends
  // after 3000. The permission covers surplus content, not a shortage.
  EXPECT_FALSE(same(long2, long1, 3001, true)) << "one of the two times is over";
  std::istringstream stream("a");
  // The empty braces stand for a missing text, which is refused, whereas the empty text in the
  // table above is a valid one.
  EXPECT_THROW(DataVerificationHelper::StreamContainsString(&stream, {}, true), base::BadArgument);
  EXPECT_THROW(DataVerificationHelper::StreamContainsString(nullptr, "a", true), base::BadArgument);
  // One stream can't be compared with itself, since both sides would read from the same position.
  EXPECT_THROW(DataVerificationHelper::StreamContainsStream(&stream, &stream, 1, true), base::BadArgument);
}

TEST(OldSave, ComparesKeysWithACallersFunction) {
  ComparedDictionary<std::string, int32_t, IgnoreCase> inventory;
  int changes = 0;
  const auto counted = inventory.CollectionModified.on([&](const auto&) { ++changes; });
  inventory.Set("coin", 5);
  inventory.Set("COIN", 6);
  // The key is known in another spelling and the value is the same, so this call raises no event.
  // The two changes are the new entry and the step from 5 to 6.
  inventory.Set("Coin", 6);
  EXPECT_EQ(inventory["cOin"], 6);
  EXPECT_EQ(inventory.Count(), 1);
  EXPECT_EQ(changes, 2);

  std::vector<std::pair<std::string, int32_t>> letters;  // more than a dictionary searches one by one
  for (const char* all : {"abcdefghijklmnop", "ABCDEFGHIJKLMNOP"}) {
    for (; *all; ++all) letters.emplace_back(std::string(1, *all), 1);
  }
  inventory.AddRange(letters);
  // The 32 letters fold into 16 keys, and "coin" makes 17. Duplicates within the added range are
  // accepted.
  EXPECT_EQ(inventory.Count(), 17);
}

TEST(OldSave, ReadsOtherBlobsInOneRequest) {
  // Answers every id with the same small save, in a task that is already finished, so the test can
  // take the value without waiting.
  struct Storage final : kit::NoServices {
    base::Task<sdk::MultiBlobDataResult> GetBlobs(std::vector<sdk::BlobId> ids, bool, bool) override {
      sdk::BlobDataResults found;
      for (const sdk::BlobId& id : ids) {
        sdk::BlobData data;
        data.Blob = R"({"PlayerName": "Ann"})";
        found.set(id, sdk::BlobDataResult::Success(data));
      }
      return base::finished(sdk::MultiBlobDataResult::Success(found));
    }
  } services;
  const Observable<sdk::Pid> player{sdk::Pid(int64_t{42})};
  const Observable<int64_t> device;
  const ProtoDatabase definitions;
  ProtoExpressionBaseEvalContext expressions;
  const TransactionContext context({.PrimaryPid = &player,
                                    .DeviceId = &device,
                                    .ProtoDB = &definitions,
                                    .ExpressionContext = &expressions,
                                    .ServiceLocator = &services});
  PlayerBlob blob;
  OperationLog log;
  OperationContext operation(log, context, blob);
  // This blob belongs to player 7, not to the player 42 of the context. It is filled in place, so
  // the pointer kept here shows the result.
  const auto friends = std::make_shared<PlayerBlob>(sdk::Pid(int64_t{7}), &definitions, nullptr);
  const FetchUtil::Blobs wanted{{sdk::BlobId(sdk::Pid(int64_t{7}), PlayerBlob::kBlobName), friends}};
  EXPECT_TRUE(FetchUtil::ReadMulti(services, operation, wanted).value().has_value());
  EXPECT_EQ(friends->LoadState.Value(), BlobLoadState::LoadedExisting);
  // With nothing wanted the call succeeds with an empty optional, which callers must tell apart
  // from a real answer.
  EXPECT_FALSE(FetchUtil::ReadMulti(services, operation, {}).value().has_value());

  // The expression context was built without a blob or database. This call points it at those of
  // the operation, without copying them, so both must outlive its use.
  RequestProtoExpressions(operation);
  EXPECT_EQ(expressions.PlayerBlob, &blob);
  EXPECT_EQ(expressions.ProtoDB, &definitions);
  EXPECT_EQ(ResultCodeException(404, "gone").StatusCode, 404);

  sdk::LogRecorder lines;
  forms::RulesConfig::LogRulesError("no rules");
  EXPECT_EQ(lines.take(), std::vector<std::string>{"ERROR no rules"});
  rules::Values outputs{{"Level", base::Any(std::string("Low"))}};
  const rules::RulesConfig rules{{{"all", {}, {{"Level", "High"}}}}};
  // The last argument asks for validation alone. The rule has no condition and would set "High",
  // so the unchanged "Low" proves that nothing was applied. The same call with false then writes
  // the output.
  EXPECT_TRUE(forms::RulesProcessor::ProcessOrValidateRules(rules, {}, outputs, true));
  EXPECT_EQ(*outputs.find("Level")->as<std::string>(), "Low");
  EXPECT_TRUE(forms::RulesProcessor::ProcessOrValidateRules(rules, {}, outputs, false));
  EXPECT_EQ(*outputs.find("Level")->as<std::string>(), "High");
}

}  // namespace
