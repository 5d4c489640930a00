#pragma once

#include "game/online/community/names.h"

// The level store and the rest of the game know each other by their short names.
namespace KRB::OnlineLevelStore {
using namespace game;
}
namespace game {
using namespace KRB::OnlineLevelStore;
}
