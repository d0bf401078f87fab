// All looks and stickers of a content folder as the files that the game loads: looks/house_1.mesh,
// models/house_1.json (a template that shows it), stickers/coin.png,
// textures/note.texture.
#pragma once

#include <string>
#include <utility>
#include <vector>

namespace content {

// `cacheFolder` is a folder with baked looks and drawn icons from earlier runs; empty: none.
std::vector<std::pair<std::string, std::string>> packLooks(const std::string& contentFolder,
                                                           const std::string& cacheFolder);

// Writes them: buildings and films into `delivered`, all others into `builtIn`. Files of earlier runs that nothing
// describes any more are deleted.
void writeLooks(const std::string& contentFolder, const std::string& builtIn, const std::string& delivered,
                const std::string& cacheFolder);

}  // namespace content
