// For external callers that include MultiTapHelper from here.
#pragma once

#include "game/debug/multi_tap.h"
