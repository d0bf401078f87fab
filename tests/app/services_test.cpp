/*
 * Starts the services on a data folder whose account list is unreadable and expects them to come
 * up anyway.
 */
#include "app/services.h"

#include <gtest/gtest.h>

#include "base/io/files.h"
#include "tests/kit/game_server/link.h"

namespace app {
namespace {

// Without them, the player could never go online again.
TEST(Services, StartAgainHoweverTheirFilesWereDamaged) {
  const base::TempFolder folder;
  Options options;
  options.dataFolder = folder.path();
  const std::string content(base::folderOf(base::folderOf(kit::shippedDefinitions())));
  base::makeFolder(folder.file("services"));
  // The list and its twin are both damaged, so neither can restore the other.
  for (const char* list : {"services/accounts.bin", "services/accounts.bin.twin"})
    base::writeFile(folder.file(list), "damaged");
  EXPECT_TRUE(startServices(options, content));
}

}  // namespace
}  // namespace app
