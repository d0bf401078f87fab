/*
 * Finds a video's file, prepares a player for it and shows the picture on one material slot of a
 * model. onEnabled leads to show(), either directly or through the prepared event. FinishedPlaying
 * tells listeners how it went: true for an end or a missing clip, false for Stop().
 */
#include "game/view/animation/billboard_video.h"

#include "engine/scene/object.h"
#include "engine/scene/safely.h"

namespace game {

using engine::VideoPlayer;

std::function<base::OptText(const std::string& path)> BillboardVideo::FindVideo;

void BillboardVideo::onEnabled() {
  VideoPlayer* player = object().get<VideoPlayer>();
  if (!player) {
    player = &object().add<VideoPlayer>();
    // Only a player created here is set to loop; one from the template keeps its own setting.
    player->loop = true;
  }
  player_ = player;
  const base::OptText path = _videoPath.empty() || !FindVideo ? std::nullopt : FindVideo(_videoPath);
  if (!path) return FinishedPlaying.raise(true);
  if (player->isPrepared()) return show();
  player->path = *path;
  // Subscribed before prepare(), so that the event cannot be missed.
  preparedSubscription_ = player->prepared().on(engine::safely([this] { show(); }));
  player->prepare();
}

void BillboardVideo::show() {
  preparedSubscription_ = {};
  if (!player_ || !_targetRenderer || !_videoMaterial) return;
  auto materials = _targetRenderer->materials();
  // With two materials, only the indices 0 and 1 pass.
  if (_rendererMaterialIndex < 0 || static_cast<size_t>(_rendererMaterialIndex) >= materials.size()) return;
  endSubscription_ = player_->ended().on(engine::safely([this] {
    endSubscription_ = {};  // the clip loops, but its end is reported once
    FinishedPlaying.raise(true);
  }));
  player_->play();
  // Each board needs its own material, as two of them may show different frames.
  const auto material = std::make_shared<engine::Material>(*_videoMaterial->material());
  material->setMainTexture(player_->texture());
  materials[_rendererMaterialIndex] = material;
  _targetRenderer->setMaterials(std::move(materials));
}

void BillboardVideo::Stop() {
  if (player_) player_->stop();
  FinishedPlaying.raise(false);
}

}  // namespace game
