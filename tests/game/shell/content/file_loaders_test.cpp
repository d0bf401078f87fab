#include "game/shell/content/file_loaders.h"

#include <gtest/gtest.h>

#include "base/io/files.h"
#include "game/data/definitions/proto_database_file.h"
#include "game/data/records/setting.h"
#include "game/data/wire/generated_serializer.h"
#include "game/shell/asset_manager.h"
#include "sdk/content/hash_util.h"
#include "tests/kit/content_maker.h"

namespace game {
namespace {

TEST(FileLoaders, NewDefinitionsReplaceAllOldOnesUnlessTheyAreDamaged) {
  const base::TempFolder folder;
  const auto files = std::make_shared<sdk::content::StandardFileSystem>(folder.path());
  ProtoDatabase db;
  ProtoDBLoader loader(db, {});
  const auto load = [&](const char* setting, bool isDamaged) {
    ProtoDatabaseFile definitions;
    ContentMaker(definitions.Data).add<ProtoSetting>(setting);
    const std::string bytes = GeneratedSerializer::Serialize(definitions);
    base::writeFile(folder.file("game.protodb"), bytes);
    sdk::content::ManifestFile entry;
    entry.Hash = sdk::content::HashUtil::ComputeSHA1HashString(isDamaged ? "" : bytes);
    const auto loading = loader.LoadFile({files, "game.protodb"}, entry);
    loading.value();
  };
  load("old", false);
  load("new", false);
  EXPECT_FALSE(db.GetSetting("old"));
  EXPECT_THROW(load("damaged", true), RestartRequiredException);
  EXPECT_TRUE(db.GetSetting("new"));
}

TEST(FileLoaders, NewTextsReplaceTheOldOnes) {
  const base::TempFolder folder;
  const auto files = std::make_shared<sdk::content::StandardFileSystem>(folder.path());
  JXAssetManager assets(folder.path());
  LocalizationLoader loader(assets, {});
  for (const std::string release : {"old", "new"}) {
    base::makeFolder(folder.file(release));
    base::writeFile(folder.file(release + "/game.bytes"), release);
    const auto loading = loader.LoadFile({files, release + "/game.bytes"}, {});
    loading.value();
  }
  loader.UnloadFile({files, "old/game.bytes"});
  EXPECT_EQ(assets.OpenDelivered("game.bytes"), "new");
}

}  // namespace
}  // namespace game
