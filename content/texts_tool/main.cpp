// texts SOURCE.json STARTUP.bytes GAME.bytes: compiles one language. The bundle "Startup" is built into the program,
// since it is needed before anything is delivered.
#include <cstdio>

#include "base/data/json.h"
#include "base/io/files.h"
#include "content/texts_tool/text_compiler.h"
#include "sdk/localization/package_file.h"

enum class Bundles : uint8_t { Startup, Others };

int main(int count, char** arguments) {
  if (count != 4) {
    std::fprintf(stderr, "usage: texts SOURCE.json STARTUP.bytes GAME.bytes\n");
    return 2;
  }
  try {
    const base::Value source = base::parseJson(base::readText(arguments[1]), {.comments = true});
    const auto write = [&](const char* path, Bundles bundles) {
      const auto package = content::compileTexts(
          source, [&](std::string_view bundle) { return (bundle == "Startup") == (bundles == Bundles::Startup); });
      base::makeFolder(std::string(base::folderOf(path)));
      base::replaceFile(path, sdk::localization::WritePackage(package), base::Flush::Never);
    };
    write(arguments[2], Bundles::Startup);
    write(arguments[3], Bundles::Others);
  } catch (const std::exception& error) {
    std::fprintf(stderr, "%s: %s\n", arguments[1], error.what());
    return 1;
  }
}
