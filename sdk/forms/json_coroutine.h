#pragma once

#include <string>
#include <vector>

#include "base/data/value.h"
#include "base/text/date.h"

namespace sdk {

// Writes a large value over several frames: the text is that of Json::Serialize, a slice at a time.
//
//   JsonCoroutine writer(save);
//   while (writer.MoveNext()) co_yield NextFrame();
//   store(writer.Text());
//
// The value must not change meanwhile: a changed map makes the next step throw.
class JsonCoroutine {
 public:
  explicit JsonCoroutine(base::Value obj, base::TimeSpan slice = {5 * base::TimeSpan::kMillisecond});
  bool MoveNext();  // false when the text is complete
  const std::string& Text() const { return text_; }

 private:
  struct Level {
    base::Value container;  // shares what it walks over
    base::ValueMap::const_iterator member;
    size_t item = 0;
  };
  void write(const base::Value& value);
  void step();

  const base::TimeSpan slice_;
  std::string text_;
  std::vector<Level> open_;
};

}  // namespace sdk
