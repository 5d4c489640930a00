#pragma once

#include "game/framework/names.h"

// Community content and the rest of the game know each other by their short names.
namespace VYRGames::CommunityContent {
using namespace game;
}
namespace game {
using namespace VYRGames::CommunityContent;
}
