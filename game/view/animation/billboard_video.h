// A video on one material of a model, such as the board over a stadium:
//   {"name": "Board", "MeshFilter": …, "MeshRenderer": …,
//    "BillboardVideo": {"_videoPath": "videos/signs.video", "_targetRenderer": {"node": "Board"}, "_videoMaterial": …}}
// The clip is a separate file in the group "video" of the installed content.
#pragma once

#include "base/text/text.h"
#include "engine/draw/mesh_renderer.h"
#include "engine/draw/video.h"
#include "game/shell/bindable.h"

namespace game {

class BillboardVideo final : public engine::Component {
 public:
  std::string _videoPath;
  engine::Ref<engine::MeshRenderer> _targetRenderer;
  engine::Ref<engine::MaterialAsset> _videoMaterial;
  int32_t _rendererMaterialIndex = 0;

  base::Event<bool> FinishedPlaying;  // true: the clip has ended, or there is nothing to play
  void Stop();

  // Returns the location of a video file on this device; set by the content system.
  static std::function<base::OptText(const std::string& path)> FindVideo;

  void onEnabled() override;

 private:
  void show();
  engine::Ref<engine::VideoPlayer> player_;
  base::Subscription preparedSubscription_, endSubscription_;
};

}  // namespace game

AUTHORED(BillboardVideo, _videoPath, _targetRenderer, _videoMaterial, _rendererMaterialIndex);
