#pragma once

#include <exception>
#include <string>
#include <vector>

#include "base/data/value.h"
#include "base/text/date.h"

namespace sdk {

// Writes a large value over several frames. The text is the same as from Json::Serialize.
//
//   JsonCoroutine writer(save);
//   while (writer.MoveNext()) co_yield NextFrame();
//   store(writer.Text());
//
// The value should not change meanwhile. A map that does is left unfinished, without its closing bracket, and `Current`
// gives the reason until the next step.
class JsonCoroutine {
 public:
  explicit JsonCoroutine(base::Value obj, base::TimeSpan slice = {5 * base::TimeSpan::kMillisecond});
  bool makeHumanReadable = false;  // formats like Json::SerializeHumanReadable; set it before the first step
  bool MoveNext();                 // false when the text is complete
  const std::exception_ptr& Current() const { return error_; }
  const std::string& Text() const { return text_; }

  // Like Json::Deserialize, but stricter: a text that ends inside an object or list throws OutOfRange, and a number
  // with an exponent but no decimal point throws BadFormat.
  static base::Value Deserialize(std::string_view json);

  // Appends everything at once; nothing for null.
  static void Serialize(const base::Value& obj, std::string& sbuilder);
  using Serializer = JsonCoroutine;

 private:
  struct Level {
    base::Value container;  // keeps the data alive during the loop
    base::ValueMap::const_iterator member;
    size_t item = 0;
  };
  void write(const base::Value& value);
  void step();
  void newLine();

  const base::TimeSpan slice_;
  base::Value root_;
  bool begun_ = false;
  std::string text_;
  std::vector<Level> open_;
  int depth_ = 0;  // only counts objects
  std::exception_ptr error_;
};

}  // namespace sdk
