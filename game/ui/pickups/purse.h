// The player's coins have a limit. Ask the purse before giving any, so that nothing is promised that doesn't fit.
//
//   if (root.Purse->Fits(gift)) …
#pragma once

#include <cstdint>
#include <string>

namespace engine {
class SceneObject;
}

namespace game {

class BoardWallet;
class PlayerBlob;

// Rises where something was earned.
struct EarningsText {
  std::string textKey;
  int32_t amount = 0;
  bool isRefusal = false;  // says why no coin arrives
};

class Purse {
 public:
  Purse(const PlayerBlob& blob, BoardWallet& board) : blob_(blob), board_(board) {}  // both must outlive this

  int32_t Limit() const;        // in coins
  int32_t Room() const;         // until the limit
  int32_t RoomForGift() const;  // also counts coins still flying to the counter
  bool Fits(int32_t gift) const;

  EarningsText TextForEarnings(const std::string& item, int32_t amount) const;
  EarningsText TextForGift(int32_t coins) const;  // a refusal even if only some don't fit

 private:
  const PlayerBlob& blob_;
  BoardWallet& board_;
};

// A refusal that is still visible is not repeated.
void ShowEarnings(engine::SceneObject& target, const EarningsText& text);

}  // namespace game
