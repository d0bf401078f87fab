// zlib streams. Unpacking always has a size limit, since packed bytes come from outside.
#pragma once

#include <functional>
#include <memory>
#include <string>
#include <string_view>

namespace base {

enum class Packing { Gzip, Zlib, Raw };

std::string pack(std::string_view bytes, Packing packing, int level = 6);
std::string unpack(std::string_view bytes, Packing packing, size_t limit);  // throws BadFormat

// Push form: each write passes its output on at once; the target stays open.
class Inflater {
 public:
  Inflater(Packing packing, std::function<void(std::string_view)> target, size_t limit);
  ~Inflater();
  void write(std::string_view bytes);  // throws BadFormat
  bool ended() const;                  // the stream's end mark was seen

 private:
  struct State;
  std::unique_ptr<State> state_;
};

}  // namespace base
