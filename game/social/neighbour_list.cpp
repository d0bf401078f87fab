// Creates the rows of the three pages. A binder would check all of them for each new chat message.
#include "base/tasks/clock.h"
#include "engine/scene/world.h"
#include "game/shell/model_root.h"
#include "game/social/chat_row.h"
#include "game/social/social_panel.h"

namespace game {

ChatMessageViewModel* NeighbourList::addRow(ChatMessagePtr message, const Contest* contest) {
  if (!Row || !ChatContent) return nullptr;
  engine::SceneObject& instance = engine::copy(*Row, ChatContent.get(), engine::Attach::Fresh);
  auto* row = instance.get<ChatMessageViewModel>();
  if (!row) return nullptr;
  rows_.emplace_back(row);
  row->Initialize(ModelRoot::Instance(), *this, std::move(message), contest);
  return row;
}

void NeighbourList::addRow(int64_t player, const Contest* contest) {
  ChatMessage about;
  about.Sender = player > 0 ? sdk::Pid(player) : sdk::Pid();  // 0: the player, before the first login
  about.CreationTime = base::utcNow();
  addRow(std::make_shared<const ChatMessage>(std::move(about)), contest);
}

void NeighbourList::removeRow(size_t index) {
  if (index >= rows_.size()) return;
  if (rows_[index]) engine::destroy(rows_[index]->object());
  rows_.erase(rows_.begin() + static_cast<ptrdiff_t>(index));
}

void NeighbourList::clearRows() {
  while (!rows_.empty()) removeRow(rows_.size() - 1);
}

void NeighbourList::HandleMinigameRollOver() {
  for (const auto& row : rows_) {
    if (row) row->MinigameDataChanged();
  }
}

}  // namespace game
