// The client of server storage against the real service, over real sockets; and against answers that it never gives.
#include "sdk/services/storage/storage_client.h"

#include <gtest/gtest.h>

#include "backend/services/table.h"
#include "tests/kit/connection/player.h"
#include "tests/kit/web_server.h"

namespace sdk {
namespace {

// Runs the storage client against a real backend, and against a web server whose answers each test
// case sets. connect opens the fixture's one connection, logs ownId in with the token "mine" and
// returns a client on it; wait then uses that same connection, so it may be called only after
// connect. A real backend must be told to accept the token first. The test with two players leaves
// the fixture's connection unused, because each kit::Player brings its own.
struct StorageClient : testing::Test {
  std::shared_ptr<StorageService> connect(const std::string& url) {
    playerConnection.emplace(url);
    playerConnection->login("mine", ownId);
    return std::make_shared<StorageService>(playerConnection->client);
  }
  template <class T>
  T wait(const Task<T>& task, kit::Place place = kit::Place::current()) {
    return playerConnection->wait(task, place);
  }

  const Pid ownId{20000000001}, other{20000000002};
  // Empty until connect is called, since the address is known only once a test has started its
  // server.
  std::optional<kit::Connection> playerConnection;
};

TEST_F(StorageClient, KeepsReadsAndGuardsTexts) {
  backend::Backend backend({}, backend::allServices());
  // The token is registered on the backend's own loop, and before the first request, since connect
  // logs in with "mine".
  backend.loop().call([&] { backend.tokens().allow("mine", ownId.ToString()); });
  const auto storage = connect(backend.url());
  // Slashes, dots, a space and a question mark all have a meaning in a URL. The client must escape
  // them, or the request would go to another address.
  const BlobId id(ownId, "notes/../of mine?");
  EXPECT_EQ(wait(storage->GetBlob(id, BlobType::Regular, {})).ErrorValue(), StorageError::DoesNotExist);
  // A first save needs no Cas and returns one. Each later save names the Cas it builds on and gets
  // a new one, so after the next line only second is current.
  const Cas first = wait(storage->SaveBlob(id, "one", {}, false, {}, true)).SuccessValue();
  const Cas second = wait(storage->SaveBlob(id, "two", first, false, {}, true)).SuccessValue();
  // The Cas is out of date by now, so "three" is refused. Creating a text that already exists
  // fails with the same error, and neither attempt may change the text or its Cas.
  EXPECT_EQ(wait(storage->SaveBlob(id, "three", first, false, {}, true)).ErrorValue(), StorageError::CasMismatch);
  EXPECT_EQ(wait(storage->CreateBlob(id, BlobType::Regular, "four", {})).ErrorValue(), StorageError::CasMismatch);
  EXPECT_EQ(wait(storage->GetBlobCas(id, BlobType::Regular)).SuccessValue(), second);
  // With the current Cas the answer only says that nothing has changed. With the older one, below,
  // the text itself comes back.
  const BlobData unchanged = wait(storage->GetBlob(id, BlobType::Regular, second)).SuccessValue();
  EXPECT_FALSE(unchanged.IsBlobChanged);
  EXPECT_EQ(wait(storage->GetBlob(id, BlobType::Regular, first)).SuccessValue().Blob, "two");

  // A missing text does not fail the whole read. The outer result succeeds, and each id has a
  // result of its own inside it.
  const MultiBlobDataResult read = wait(storage->GetBlobs({id, {other, "notes"}}, false, false));
  EXPECT_EQ(read.SuccessValue().at(id).SuccessValue().Blob, "two");
  EXPECT_EQ(read.SuccessValue().at(BlobId(other, "notes")).ErrorValue(), StorageError::DoesNotExist);

  const BlobId list(ownId, "list");
  // The entry has 28 characters: 7 before the player's id, 11 in the id and 10 after it. Appending
  // returns the length of the whole text, so the answers are 28, then 56, and 84 after the third
  // time.
  const std::string entry = "~1|7|1|" + ownId.ToString() + "|4,-2,like";
  const auto length = static_cast<int64_t>(entry.size());
  EXPECT_EQ(wait(storage->AppendToBlob(list, entry, 60)).SuccessValue(), length);
  EXPECT_EQ(wait(storage->AppendToBlob(list, entry, 60)).SuccessValue(), 2 * length);
  EXPECT_EQ(wait(storage->GetBlobs({ownId}, list.BlobName, true, false)).SuccessValue().at(list).SuccessValue().Blob,
            entry + entry);
  // One entry goes to two players, and each gets a separate verdict: the player's own list grows,
  // while the other player's is refused without failing the call.
  const auto lengths = wait(storage->AppendToBlobs(list.BlobName, {ownId, other}, {entry}, false)).SuccessValue();
  EXPECT_EQ(lengths.at(list).SuccessValue(), 3 * length);
  EXPECT_FALSE(lengths.at(BlobId(other, list.BlobName)).IsSuccessful()) << "visits can be left everywhere, texts not";

  const BlobId count(ownId, "count");
  // The counter does not exist yet and starts from nothing, so adding 5 gives 5. Adding 2 makes it
  // 7, which is read back as the text "7".
  EXPECT_EQ(wait(storage->IncrementBlob(count, 5, true, {}, true)).SuccessValue(), 5);
  EXPECT_EQ(wait(storage->IncrementBlobs({ownId}, count.BlobName, {2})).SuccessValue().at(count).SuccessValue(), 7);
  EXPECT_EQ(wait(storage->GetBlob(count, BlobType::Increment, {})).SuccessValue().Blob, "7");
  // Succeeds although a counter with this id exists, because the private kind is kept apart from
  // the ordinary one. Creating the same kind twice would be a mismatch, as with the text above.
  EXPECT_TRUE(wait(storage->CreateBlob(count, BlobType::PrivateIncrement, "1", {})).IsSuccessful());
  // Deleting follows the same rule as saving: only the current Cas will do. That second still
  // works shows that the refused attempts left the text alone.
  EXPECT_EQ(wait(storage->DeleteBlob(id, BlobType::Regular, first)).ErrorValue(), StorageError::CasMismatch);
  EXPECT_TRUE(wait(storage->DeleteBlob(id, BlobType::Regular, second)).IsSuccessful());
}

TEST_F(StorageClient, StrangersReadNothingPrivateAndDeleteNothing) {
  backend::Backend backend({}, backend::allServices());
  const kit::Player ada(backend, 20000000001), stranger(backend, 20000000002);
  StorageService ofAda(ada.connection.client), ofStranger(stranger.connection.client);
  const BlobId secret(ada.pid, "secret"), open(ada.pid, "open");
  ASSERT_TRUE(ada.wait(ofAda.CreateBlob(secret, BlobType::PrivateIncrement, "1", {})).IsSuccessful());
  EXPECT_FALSE(stranger.wait(ofStranger.GetBlob(secret, BlobType::PrivateIncrement, {})).IsSuccessful());
  // This private text has the same name as the private counter created above. Both are kept, so
  // reading the text later gives "one" and not the counter's "1".
  ASSERT_TRUE(ada.wait(ofAda.SaveBlob(secret, "one", {}, true, {}, true)).IsSuccessful());
  ASSERT_TRUE(ada.wait(ofAda.SaveBlob(open, "two", {}, false, {}, true)).IsSuccessful());
  EXPECT_FALSE(stranger.wait(ofStranger.GetBlob(secret, BlobType::Private, {})).IsSuccessful());
  // The last argument asks for the text to be deleted once it is read. A stranger may read an open
  // text, but the owner must still find it afterwards.
  EXPECT_TRUE(stranger.wait(ofStranger.GetBlobs(std::vector{open}, false, true)).IsSuccessful());
  EXPECT_EQ(ada.wait(ofAda.GetBlob(secret, BlobType::Private, {})).SuccessOrDefault().Blob, "one");
  EXPECT_EQ(ada.wait(ofAda.GetBlob(open, BlobType::Regular, {})).SuccessOrDefault().Blob, "two")
      << "only the owner can delete what is read";
  // The client passes on the server's own words, so a caller can see why the save was refused.
  EXPECT_EQ(stranger.wait(ofStranger.SaveBlob(open, "three", {}, false, {}, true)).ErrorInfo()->Message,
            "This belongs to another player.");
}

TEST_F(StorageClient, TellsWhatIsWrongWithAnAnswer) {
  kit::WebServer server;
  const auto storage = connect(server.url());
  const BlobId id(ownId, "a");
  // The address the client must ask for. If it built another one, it would not get the answers set
  // below.
  const std::string path = "storage/v1/app/7/blob/a/user/20000000001";
  // Wraps the answer for one text in the layers the client expects: first the name, then the
  // player. With "X" it gives {"data":{"a":{"20000000001":X}}}.
  const auto entry = [&](const std::string& text) { return R"({"data":{"a":{"20000000001":)" + text + "}}}"; };
  // One answer of the server and the error it must become. A body that can be read counts for more
  // than the HTTP status: the reason "No data." means DoesNotExist even with status 500, while an
  // unfamiliar reason becomes Unknown and keeps its text.
  const struct {
    int status;
    std::string answer;
    StorageError error;
    const char* message;
  } cases[] = {{200, "{}", StorageError::InternalError, "Could not deserialize standard storage response."},
               {200, entry(R"({"status_code":"1.1"})"), StorageError::InternalError,
                "Could not deserialize standard storage response."},
               {500, "broken", StorageError::InternalError, "Response data was not JSON."},
               {500, entry(R"({"status_code":"0.0","error_data":{"reason":"No data."}})"), StorageError::DoesNotExist,
                "No data."},
               {200, entry(R"({"status_code":"0.0","error_data":{"reason":"odd"}})"), StorageError::Unknown, "odd"}};
  for (const auto& test : cases) {
    SCOPED_TRACE(test.answer);
    // The path is the same in each round, so the new answer takes the place of the one before.
    server.on(path, {test.status, test.answer});
    const BlobDataResult read = wait(storage->GetBlob(id, BlobType::Regular, {}));
    EXPECT_EQ(read.ErrorValue(), test.error);
    EXPECT_EQ(read.ErrorInfo()->Message, test.message);
  }
  // The answer has a bare code for "a" and nothing for "b". Here the whole read fails, unlike a
  // text that is merely missing, which gets an error of its own.
  server.on("storage/v1/app/7/blobs/users/get", {200, entry(R"({"status_code":"0.0"})")});
  EXPECT_EQ(wait(storage->GetBlobs({id, {ownId, "b"}}, false, false)).ErrorInfo()->Message,
            "Could not read data from multi blob get operation.");
  // No answer is set for this call or the next, so both errors come from the client's own check of
  // the arguments. The next one has two increments for a single player.
  EXPECT_EQ(wait(storage->CreateIncrementBlob(id, -1, {})).ErrorValue(), StorageError::NegativeInitialValue);
  EXPECT_EQ(wait(storage->IncrementBlobs({ownId}, "a", {1, 2})).ErrorInfo()->Message,
            "increments parameter cannot be longer than pids parameter");
}

}  // namespace
}  // namespace sdk
