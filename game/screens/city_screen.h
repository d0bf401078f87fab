// Lies over the player's city: what went wrong.
#pragma once

#include "engine/scene/component.h"
#include "game/shell/texts.h"

namespace game {

struct ModelRoot;

class CityScreen final : public engine::Component {
 public:
  // Both outlive this.
  void Show(ModelRoot& root, const GameTexts& texts);
  void onUpdate() override;
  void onDestroyed() override { following_.end(); }

 private:
  void say(const std::string& text);
  void write(const char* label, const std::string& text);

  ModelRoot* root_ = nullptr;
  const GameTexts* texts_ = nullptr;
  // The handler in it holds a bare pointer to this screen, so onDestroyed has to end it before the
  // screen is gone.
  base::Subscriptions following_;
  // On the clock of `realNow`, in seconds; 0 while no toast waits to be hidden.
  double toastEnds_ = 0;
};

void registerScreens();

}  // namespace game

template <>
struct base::Fields<game::CityScreen> {
  static constexpr std::span<const Entry> list{};
};
