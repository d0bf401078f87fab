// Figures for ./bench: our time compared with another library or method, measured in turns in the same run, so that
// only the ratio counts. Figures with the same text before the colon share a process.
//
//   static const Comparison readJson("read a 100 KB save", "RapidJSON", 1.0,
//       [] { keep(parseJson(save())); }, [] { ... });
//   static const Figure drawCalls("draw calls of a full city", [] { return 31.0; }, 40);
#pragma once

#include <functional>
#include <string>

namespace bench {

// `aim` is the highest ratio we want; 0: no aim, only watched.
struct Comparison {
  Comparison(std::string name, std::string peer, double aim, std::function<void()> ours, std::function<void()> theirs);
  // For work that can't be repeated at once: the function measures both itself, in turns.
  struct Seconds {
    double ours, theirs;
  };
  Comparison(std::string name, std::string peer, double aim, std::function<Seconds()> both);
};

// A number that is counted or computed instead of compared.
struct Figure {
  Figure(std::string name, std::function<double()> value, double aim = 0, std::string unit = "");
};

// Keeps the compiler from dropping an unused result.
template <class T>
inline void keep(const T& value) {
  asm volatile("" : : "g"(&value) : "memory");
}

// Memory allocations so far on this thread: for code that must not allocate.
long allocations();

}  // namespace bench
