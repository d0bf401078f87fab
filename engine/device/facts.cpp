/*
 * Collects device properties from Linux's /proc and /sys, the environment and system calls into
 * one record shared by the whole program. `gatherDeviceFacts` stores the folders first, because
 * the path of the installation id is built from `dataFolder`. The reading helpers turn file errors
 * into empty text, and `setIfKnown` then keeps the default, so a missing source does not stop the
 * start. The two memory functions leave the record alone and read /proc anew on each call.
 */
#include "engine/device/facts.h"

#include <sys/sysinfo.h>
#include <sys/utsname.h>
#include <unistd.h>

#include <cstdio>
#include <cstdlib>
#include <filesystem>
#include <thread>

#include "base/data/guid.h"
#include "base/io/files.h"

namespace engine {

DeviceFacts& deviceFacts() {
  static DeviceFacts facts;
  return facts;
}

static std::string firstLine(const std::string& file) {
  try {
    const std::string text = base::readFile(file);
    return text.substr(0, text.find('\n'));
  } catch (const base::Error&) {
    return {};
  }
}

// The value of `key` in lines such as "PRETTY_NAME="Debian"" or "model name : AMD".
static std::string valueIn(const std::string& file, std::string_view key, char separator) {
  std::string text;
  try {
    text = base::readFile(file);
  } catch (const base::Error&) {
    return {};
  }
  for (size_t lineStart = 0; lineStart < text.size();) {
    // The last line may lack a line break: `find` then returns npos, and the minimum makes the
    // line end with the text.
    const size_t end = std::min(text.find('\n', lineStart), text.size());
    const std::string_view line(text.data() + lineStart, end - lineStart);
    lineStart = end + 1;
    const size_t cut = line.find(separator);
    // The key is compared as a prefix, and the first matching line wins: "cpu MHz" gives the speed
    // of the first processor listed. Blanks between key and separator don't matter, since the
    // value begins behind the separator.
    if (cut == std::string_view::npos || !line.starts_with(key)) continue;
    std::string_view value = line.substr(cut + 1);
    while (!value.empty() && (value.front() == ' ' || value.front() == '"')) value.remove_prefix(1);
    while (!value.empty() && (value.back() == ' ' || value.back() == '"')) value.remove_suffix(1);
    return std::string(value);
  }
  return {};
}

static void setIfKnown(std::string& to, std::string found) {
  if (!found.empty()) to = std::move(found);
}

// The first variable that isn't empty decides, even if it names no language: LC_ALL=C with
// LANG=de_DE gives an empty text. "en_US.UTF-8" becomes "en_US".
static std::string localeOfSystem() {
  for (const char* name : {"LC_ALL", "LC_MESSAGES", "LANG"}) {
    const char* value = std::getenv(name);
    if (!value || !*value) continue;
    const std::string text(value);
    const std::string code = text.substr(0, text.find_first_of(".@"));
    return code == "C" || code == "POSIX" ? std::string() : code;
  }
  return {};
}

std::string installationFile() {
  return std::filesystem::absolute(base::joinPath(deviceFacts().dataFolder, "installation")).string();
}

// Only the length of the stored line is checked; a missing file gives length 0 and so leads to a
// new id. `folder` must be the `dataFolder` already in the record, or the folder made here isn't
// the one written to.
static std::string installationId(const std::string& folder) {
  const std::string file = installationFile();
  std::string id = firstLine(file);
  if (id.size() == 36) return id;
  id = base::Guid::random().text();
  try {
    base::makeFolder(folder);
    base::replaceFile(file, id + "\n", base::Flush::Later, base::ReadableBy::Owner);
  } catch (const base::Error&) {  // then it lasts for this run only
  }
  return id;
}

void gatherDeviceFacts(const std::string& dataFolder, const std::string& contentFolder) {
  DeviceFacts& facts = deviceFacts();
  facts.dataFolder = dataFolder;
  facts.contentFolder = contentFolder;
  facts.uniqueId = installationId(dataFolder);
  setIfKnown(facts.model, firstLine("/sys/devices/virtual/dmi/id/product_name"));
  setIfKnown(facts.manufacturer, firstLine("/sys/devices/virtual/dmi/id/sys_vendor"));
  setIfKnown(facts.processor, valueIn("/proc/cpuinfo", "model name", ':'));
  // `atoi` stops at the decimal point, so "2400.125" gives 2400, and an empty text gives 0.
  facts.processorMhz = std::atoi(valueIn("/proc/cpuinfo", "cpu MHz", ':').c_str());
  facts.processors = static_cast<int>(std::thread::hardware_concurrency());
  struct sysinfo memory {};
  // `totalram` counts blocks of `mem_unit` bytes. It is widened to 64 bits before the product,
  // then divided by 2^20: 16 GiB gives 16384.
  if (::sysinfo(&memory) == 0) facts.memoryMb = static_cast<int>(uint64_t{memory.totalram} * memory.mem_unit >> 20);
  struct utsname system {};
  if (::uname(&system) == 0) {
    setIfKnown(facts.name, system.nodename);
    const std::string distribution = valueIn("/etc/os-release", "PRETTY_NAME", '=');
    facts.system = (distribution.empty() ? "" : distribution + ", ") + system.sysname + " " + system.release;
  }
  facts.locale = localeOfSystem();
}

double usedMemoryMb() {
  long pages = 0, resident = 0;
  if (std::FILE* file = std::fopen("/proc/self/statm", "re")) {
    if (std::fscanf(file, "%ld %ld", &pages, &resident) != 2) resident = 0;
    std::fclose(file);
  }
  // The second number in statm counts pages: 25600 pages of 4096 bytes are 100 MB.
  return static_cast<double>(resident) * static_cast<double>(::sysconf(_SC_PAGESIZE)) / (1 << 20);
}

double freeMemoryMb() {
  const std::string available = valueIn("/proc/meminfo", "MemAvailable", ':');
  // The value is in kB, and `atof` ignores the unit behind it: "2048000 kB" gives 2000.
  return available.empty() ? -1 : std::atof(available.c_str()) / 1024;
}

}  // namespace engine
