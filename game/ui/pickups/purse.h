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

class Purse {
 public:
  Purse(const PlayerBlob& blob, BoardWallet& board) : blob_(blob), board_(board) {}  // both must outlive this

  int32_t Limit() const;        // in coins
  int32_t Room() const;         // until the limit
  int32_t RoomForGift() const;  // also counts coins still flying to the counter
  bool Fits(int32_t gift) const;

  // The key of the words that rise where something was earned: the amount, or why no coin arrives.
  std::string EarnedTextKey(const std::string& item) const;
  // The same for coins whose surplus waits on a roof; says so even if only some don't fit.
  std::string GiftTextKey(int32_t coins) const;

 private:
  const PlayerBlob& blob_;
  BoardWallet& board_;
};

// Shows the words. A refusal that is still visible is not repeated.
void ShowEarned(engine::SceneObject& target, const std::string& words, int32_t amount);

}  // namespace game
