#pragma once

namespace game {

bool CollapseComplaints();  // shrinks open complaints back to a face; false if there is none

}  // namespace game
