#pragma once

#include <string>

#include "content/picture/stage.h"

namespace content {

// Fills a stage from a file of content/stages: the camera, the light, the land, a city and single things.
void readStage(const std::string& path, const LookBook& book, Stage& stage);

}  // namespace content
