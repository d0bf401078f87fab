// texts SOURCES STARTUP OTHERS: compiles every language in the folder SOURCES, and completes it with English. The
// bundle "Startup" is built into the program, since it is needed before anything is delivered: it goes to
// STARTUP/CODE.bytes, all others go to OTHERS/CODE/game.bytes. Files of languages that no longer have a source are
// deleted.
#include <cstdio>

#include "base/error/error.h"
#include "base/io/files.h"
#include "content/texts_tool/text_compiler.h"
#include "sdk/localization/locale.h"
#include "sdk/localization/package_file.h"

static bool isLanguage(const std::string& code) {
  try {
    return !sdk::localization::Locale(code).Code.empty();
  } catch (const base::Error&) {
    return false;
  }
}

int main(int count, char** arguments) {
  if (count != 4) {
    std::fprintf(stderr, "usage: texts SOURCES STARTUP OTHERS\n");
    return 2;
  }
  try {
    const std::string sources = arguments[1], startup = arguments[2], others = arguments[3];
    const std::string english = "en_US";
    const auto read = [&](const std::string& code) { return base::readText(base::joinPath(sources, code + ".json")); };
    std::vector<std::pair<std::string, std::string>> files;
    for (const bool isStartup : {true, false}) {
      const auto wanted = [&](std::string_view bundle) { return (bundle == "Startup") == isStartup; };
      const auto englishTexts = content::compileTexts(read(english), english + ".json", wanted);
      for (const std::string& file : base::listFiles(sources)) {
        if (base::extension(file) != ".json") continue;
        const std::string code = file.substr(0, file.size() - 5);
        if (!isLanguage(code))
          throw base::BadFormat(file + ": name it after a language and its country, like fr_FR.json");
        files.emplace_back(
            isStartup ? base::joinPath(startup, code + ".bytes") : base::joinPath(others, code + "/game.bytes"),
            sdk::localization::WritePackage(
                code == english ? englishTexts : content::compileTranslation(read(code), file, wanted, englishTexts)));
      }
    }
    base::removeFolder(startup);
    base::removeFolder(others);
    for (const auto& [path, bytes] : files) {
      base::makeFolder(std::string(base::folderOf(path)));
      base::writeFile(path, bytes);
    }
  } catch (const std::exception& error) {
    std::fprintf(stderr, "%s\n", error.what());
    return 1;
  }
}
