// Every action and every result, filled by protobuf from its own schema, survives our reader and writer byte for byte.
#include <gtest/gtest.h>

#include <functional>
#include <set>

#include "base/data/hash.h"
#include "game/data/wire/generated_serializer.h"
#include "game/transactions/actions/registry.h"
#include "game/transactions/processor/endpoints.h"
#include "tests/kit/wire/filled.h"
#include "transactions.pb.h"

namespace {

using namespace game;
namespace pb = google::protobuf;

// Field numbers from 100 up mark subtypes, lower ones the plain fields of a message. The tests use
// this to choose what to fill, and pass it on when the peer's bytes are put in order.
bool isSubtype(const pb::FieldDescriptor& field) { return field.number() >= 100; }

// Takes the peer's bytes through our reader and back through our writer. The bytes are compared as
// hex, so a failure prints readable text. A null object ends the helper before it is dereferenced.
template <class T, class Peer>
void compare(const Peer& peer) {
  const std::string theirs = kit::inOrder(peer, isSubtype);
  const std::unique_ptr<T> ours = GeneratedSerializer::Deserialize<T>(theirs);
  ASSERT_TRUE(ours);
  EXPECT_EQ(base::hex(GeneratedSerializer::Serialize(*ours)), base::hex(theirs));
}

class ActionsOnTheWire : public testing::Test {
 protected:
  // Runs once, before the first test of this fixture, so each of them finds the actions
  // registered.
  static void SetUpTestSuite() { RegisterActions(); }
};

TEST_F(ActionsOnTheWire, EveryActionHasTheNumbersThatTheServerUses) {
  const pb::Descriptor* plain = peer::Transaction::descriptor();
  const pb::Descriptor* timed = peer::TimeBasedTransaction::descriptor();
  for (const pb::Descriptor* level : {plain, timed}) {
    for (int i = 0; i < level->field_count(); ++i) {
      const pb::FieldDescriptor* kind = level->field(i);
      // TimeBasedTransaction is a level of its own, and its subtypes get their turn in the second
      // pass.
      if (!isSubtype(*kind) || kind->name() == "TimeBasedTransaction") continue;
      SCOPED_TRACE(kind->name());
      peer::Transaction action;
      // A timed action sits two levels deep. Its holder is the nested message inside the action,
      // so the comparison below can start from Transaction in both cases.
      pb::Message* holder = level == plain ? static_cast<pb::Message*>(&action) : action.mutable_timebasedtransaction();
      kit::fill(*holder->GetReflection()->MutableMessage(holder, kind));
      // The chosen subtype is filled first. This call then adds the plain fields of the base and
      // leaves the other subtypes out, so that the action keeps exactly one kind.
      kit::fill(action, isSubtype);
      if (level == timed) kit::fill(*holder, isSubtype);
      compare<Transaction>(action);
    }
  }
}

// Actions wait on the phones, and an update must still read them by their numbers.
TEST_F(ActionsOnTheWire, TheSchemaHasEachActionWithAllItsFields) {
  // Gathers every gap before the test fails, so that one run names them all.
  std::set<std::string> missing;
  std::set<const wire::Message*> compared;
  // A std::function rather than auto, because the lambda calls itself for nested messages.
  const std::function<void(const wire::Message&, const pb::Descriptor&)> compare = [&](const wire::Message& ours,
                                                                                       const pb::Descriptor& peers) {
    // A message is marked before its fields are followed, so types that contain each other cannot
    // recurse forever.
    if (!compared.insert(&ours).second) return;
    // Matching goes by number alone; the name serves only the report. The walk goes deeper only
    // where both sides hold a message, so a scalar ends it.
    const auto find = [&](int number, std::string_view name, const wire::Message* content) {
      const pb::FieldDescriptor* peerField = peers.FindFieldByNumber(number);
      if (!peerField)
        missing.insert(peers.name() + "." + std::string(name) + " = " + std::to_string(number));
      else if (content && peerField->message_type())
        compare(*content, *peerField->message_type());
    };
    for (const wire::Message::Subtype& action : ours.subtypes)
      find(action.tag, action.message->type->shortName(), action.message);
    for (const wire::Field& field : ours.fields) {
      // A list's codec wraps the codec of its elements, possibly several times. The innermost one
      // tells whether there is a message to follow.
      const wire::Codec* codec = field.codec;
      while (codec->element) codec = codec->element;
      find(field.number, field.entry->name, codec->message);
    }
  };
  compare(wire::MessageOf<TransactionBatchList>(), *peer::TransactionBatchList::descriptor());
  // Comparing with an empty set, instead of asking whether it is empty, makes the failure print
  // the missing entries.
  EXPECT_EQ(missing, std::set<std::string>()) << "Add these to transactions.proto, with the same numbers.";
}

TEST_F(ActionsOnTheWire, EveryResultHasTheNumbersThatTheServerUses) {
  const pb::Descriptor* results = peer::TransactionResult::descriptor();
  for (int i = 0; i < results->field_count(); ++i) {
    const pb::FieldDescriptor* kind = results->field(i);
    if (!isSubtype(*kind)) continue;
    SCOPED_TRACE(kind->name());
    peer::TransactionResult result;
    // Here, a result within a result has no subtype.
    kit::fill(*result.GetReflection()->MutableMessage(&result, kind), isSubtype);
    // Adds the plain fields that the results share, without setting a second subtype beside the
    // one under test.
    kit::fill(result, isSubtype);
    compare<TransactionResult>(result);
  }
}

// The saved list of batches, and the contents of the two calls to the server.
TEST_F(ActionsOnTheWire, TheirEnvelopesHaveTheNumbersThatTheServerUses) {
  // The first argument only supplies the type to read, through decltype; its value is not used.
  const auto checkRoundTrip = [](auto ours, auto peer) {
    kit::fill(peer, isSubtype);
    const std::string theirs = kit::inOrder(peer, isSubtype);
    EXPECT_EQ(base::hex(GeneratedSerializer::Serialize(GeneratedSerializer::Deserialize<decltype(ours)>(theirs))),
              base::hex(theirs))
        << peer.GetTypeName();
  };
  checkRoundTrip(InitResult(), peer::InitResult());
  // Empty actions are read as null, so lists of them are filled by hand.
  peer::TransactionBatchList batches;
  auto* batch = batches.add_batches();
  batch->set_varianthash("hash");
  batch->mutable_guid()->set_bytes(std::string(16, '7'));
  batch->add_transactions()->mutable_upgradecaps()->set_cityid("c1");
  batch->add_transactions()->mutable_timebasedtransaction()->mutable_incrementsessioncount();
  // Index 1 is the timed action added just above. Its timestamp is present but empty, and must
  // come back that way for the bytes to match.
  batch->mutable_transactions(1)->mutable_timebasedtransaction()->mutable_timestamp();
  const std::string theirs = kit::inOrder(batches, isSubtype);
  const auto ours = GeneratedSerializer::Deserialize<TransactionBatchList>(theirs);
  // Checks that both actions survived the reading before the bytes are compared; at(0) throws if
  // the batch itself was lost.
  ASSERT_EQ(ours.Batches.at(0)->Transactions.size(), 2u);
  EXPECT_EQ(base::hex(GeneratedSerializer::Serialize(ours)), base::hex(theirs));
}

}  // namespace
