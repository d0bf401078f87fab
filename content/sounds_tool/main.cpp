// sounds FOLDER OUT LIST: makes the sounds that the files in FOLDER describe, and removes all others from OUT. LIST
// keeps what each of them was made from, so that only new and changed ones are made again.
#include <atomic>
#include <cstdio>
#include <map>
#include <mutex>
#include <set>
#include <thread>

#include "base/data/hash.h"
#include "base/data/json.h"
#include "base/io/files.h"
#include "content/sounds_tool/sound_maker.h"

namespace {

// `file`, the name with its ending, is the key in LIST. `source` and `name` are used later only to
// report faults.
struct Job {
  std::string source, name, file, hash;
  base::Value description;
};

std::vector<Job> jobsOf(const std::string& folder, const std::string& program) {
  // The program's own bytes go into each hash, so a rebuilt tool makes all sounds again. The path
  // is arguments[0], which has to be readable as it stands.
  const std::string instruments = base::sha256(base::readFile(program));
  std::vector<Job> jobs;
  for (const std::string& source : base::listFiles(folder)) {
    if (base::extension(source) != ".json") continue;
    const base::Value sounds = base::parseAuthoredJson(base::readText(base::joinPath(folder, source)), source);
    const auto add = [&](const std::string& name, const base::Value& description) {
      const char* ending = content::isSong(description) ? ".song" : ".ogg";
      jobs.push_back({source, name, name + ending, base::hex(base::sha256(instruments + base::writeJson(description))),
                      description});
    };
    for (const auto& [name, description] : sounds.asMap()) {
      add(name.str(), description);
      // An entry "Win" with "inF" gives two jobs, Win and WinInF. The second has a changed
      // description and so its own hash.
      if (content::hasVersionInF(description)) add(name.str() + "InF", content::inFMajor(description));
    }
  }
  return jobs;
}

// Lines of a hash and a file name.
std::map<std::string, std::string> readList(const std::string& path) {
  std::map<std::string, std::string> hashes;
  if (!base::fileExists(path)) return hashes;
  for (const std::string& line : base::split(base::readText(path), "\n", base::EmptyParts::Drop)) {
    // Cuts at the first blank: a hash in hex has none, while a file name may. A line without a
    // blank is skipped.
    if (const size_t blank = line.find(' '); blank != line.npos) hashes[line.substr(blank + 1)] = line.substr(0, blank);
  }
  return hashes;
}

// Makes the files on all processors. Returns the hashes of those that could be made, and prints the faults of the
// others.
std::map<std::string, std::string> makeFiles(const std::vector<const Job*>& jobs, const std::string& out) {
  std::map<std::string, std::string> hashes;
  std::mutex mutex;
  std::atomic<size_t> next{0};
  const auto work = [&] {
    // next++ hands each index to one worker only, so the mutex is needed just for the map.
    for (size_t index = next++; index < jobs.size(); index = next++) {
      const Job& job = *jobs[index];
      // Caught for each job, since an exception that leaves a thread's function ends the whole
      // program. A failed job gets no hash, so the next run tries it again.
      try {
        const std::string bytes = content::isSong(job.description)
                                      ? content::makeSong(job.description)
                                      : content::asVorbis(content::makeSound(job.description));
        base::replaceFile(base::joinPath(out, job.file), bytes, base::Flush::Never);
        const std::lock_guard lock(mutex);
        hashes[job.file] = job.hash;
      } catch (const std::exception& error) {
        std::fprintf(stderr, "%s: %s: %s\n", job.source.c_str(), job.name.c_str(), error.what());
      }
    }
  };
  std::vector<std::jthread> workers;
  for (unsigned i = 0; i < std::thread::hardware_concurrency(); ++i) workers.emplace_back(work);
  // The workers use the local variables by reference, so they must have ended before this function
  // returns.
  workers.clear();  // waits for them
  return hashes;
}

}  // namespace

int main(int count, char** arguments) {
  if (count != 4) {
    std::fprintf(stderr, "usage: sounds FOLDER OUT LIST\n");
    return 2;
  }
  try {
    const std::string out = arguments[2], list = arguments[3];
    base::makeFolder(out);
    const std::vector<Job> jobs = jobsOf(arguments[1], arguments[0]);
    const std::vector<std::string> existing = base::listFiles(out);
    // Starts with all files in OUT. Each job strikes out its own, and what is left belongs to no
    // description.
    std::set<std::string> old(existing.begin(), existing.end());
    const std::map<std::string, std::string> before = readList(list);
    std::map<std::string, std::string> hashes;
    std::vector<const Job*> outdated;
    for (const Job& job : jobs) {
      const auto found = before.find(job.file);
      // A matching hash is not enough: a file that was deleted from OUT has to be made again too.
      const bool isThere = old.erase(job.file) > 0;
      if (isThere && found != before.end() && found->second == job.hash)
        hashes.insert(*found);
      else
        outdated.push_back(&job);
    }
    for (const std::string& file : old) base::removeFile(base::joinPath(out, file));
    hashes.merge(makeFiles(outdated, out));
    std::string text;
    for (const auto& [file, hash] : hashes) text += hash + " " + file + "\n";
    // Written last, so a run that breaks off earlier leaves the old list in place.
    base::replaceFile(list, text, base::Flush::Never);
    // Gives exit code 1 if a job failed. The map has one entry per file, so a name described twice
    // counts as a failure too.
    return hashes.size() != jobs.size();
  } catch (const std::exception& error) {
    std::fprintf(stderr, "%s\n", error.what());
    return 1;
  }
}
