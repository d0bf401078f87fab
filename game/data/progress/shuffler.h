// Random draws from lists. The generator needs a function Range(min, max), with `max` excluded.
#pragma once

#include <algorithm>
#include <cstdint>
#include <utility>
#include <vector>

namespace game {

struct Shuffler {
  // Puts a random choice in random order into the first `limit` places; without a limit, shuffles the whole list.
  template <class Random, class T>
  static void InPlaceShuffle(Random& rand, std::vector<T>& list, int32_t limit = INT32_MAX) {
    const auto count = static_cast<int32_t>(list.size());
    for (int32_t i = 0, end = std::min(count, limit); i < end; ++i) {
      const int32_t j = rand.Range(i, count);
      if (i != j) std::swap(list[static_cast<size_t>(i)], list[static_cast<size_t>(j)]);
    }
  }
};

struct DeckOfCards {
  // A random index by weight; -1 if there is none.
  template <class Random>
  static int32_t PickIndex(Random& rand, const std::vector<int32_t>& cardsList) {
    int32_t sum = 0;
    for (const int32_t weight : cardsList) sum += weight;
    int32_t left = rand.Range(0, sum);
    for (size_t i = 0; i < cardsList.size(); ++i) {
      if (left < cardsList[i]) return static_cast<int32_t>(i);
      left -= cardsList[i];
    }
    return -1;
  }
};

}  // namespace game
