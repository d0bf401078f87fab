// The definitions for judging actions: those the player had at the time. Every content that the backend has served is
// kept under its label for half a year after its last start, since a device may return with old work.
#pragma once

#include <map>
#include <memory>
#include <optional>
#include <string>

#include "base/io/sealed_file.h"
#include "game/data/definitions/proto_database.h"

namespace backend {

class DefinitionsArchive {
 public:
  // Stores the content of the file and makes it the newest. Throws when it cannot be read.
  DefinitionsArchive(const std::string& folder, const std::string& newestFile);

  // Applies the given experiments. An unknown or missing label gets the newest definitions. Hold old ones while you use
  // them: the archive itself keeps only those that were requested last in memory.
  std::shared_ptr<const game::ProtoDatabase> get(const base::OptText& label, const base::OptText& variants);

 private:
  struct Content {
    game::ProtoDatabase db;
    std::optional<base::OptText> variants = base::OptText();  // currently applied
  };
  std::shared_ptr<Content> open(const std::string& label);
  void storeNewest(const std::string& bytes);
  void removeOldest() const;
  std::string pathOf(const std::string& label) const;
  base::SealedFile fileOf(const std::string& label) const;
  static std::optional<std::string> readIfIntact(base::SealedFile& file);  // also empty if it is damaged

  const std::string folder_;
  std::string newestLabel_;
  std::shared_ptr<Content> newestContent_, lastOlderContent_;
  std::map<std::string, std::weak_ptr<Content>> olderContents_;
};

}  // namespace backend
