/*
 * Keeps batches of jobs as text in the preferences, one line for each job, with a count beside
 * each batch and the highest batch number used. Load empties all batches before it hands out their
 * lines.
 */
#include "sdk/net/preferences_job_storage.h"

#include "base/text/text.h"

namespace sdk::detail {

void JobPreferences::Load(int highest, const std::function<void(std::string_view)>& visit) {
  // The stored number wins over the argument, so batches are still found after the limit has been
  // lowered.
  highest = prefs->GetInt(highestKey(), highest);
  std::vector<std::string> lines;
  for (int id = 0; id <= highest; ++id) {
    for (std::string& line : base::split(prefs->GetString(jobsKey(id)), "\n", base::EmptyParts::Drop))
      lines.push_back(std::move(line));
    Clear(id);  // with its count, or the next batch of this number would start full
  }
  for (const std::string& line : lines) {  // only now, as listeners store the jobs again under the same keys
    try {
      visit(line);
    } catch (...) {
      Log<PreferencesJobStorageLog>::Error(std::current_exception(),
                                           "Error deserializing job from preferences.  String: {0}", line);
    }
  }
}

void JobPreferences::Store(int id, const std::string& line, int maxJobs) {
  if (line.find('\n') != std::string::npos) throw base::BadFormat("A stored job must be a single line.");
  const int count = prefs->GetInt(countKey(id));
  std::string jobs;
  // With a count of 0 the new line replaces any text left under this number.
  if (count > 0) {
    jobs = prefs->GetString(jobsKey(id));
    // With maxJobs 3 and "a", "b", "c" stored, adding "d" drops "a" and leaves "b", "c", "d".
    if (count >= maxJobs) jobs.erase(0, jobs.find('\n') == std::string::npos ? 0 : jobs.find('\n') + 1);
    jobs += '\n';
  }
  prefs->SetString(jobsKey(id), jobs + line);
  prefs->SetInt(countKey(id), count + 1);
  if (id > prefs->GetInt(highestKey())) prefs->SetInt(highestKey(), id);
}

void JobPreferences::Clear(int id) {
  prefs->DeleteKey(jobsKey(id));
  ResetCount(id);
}

}  // namespace sdk::detail
