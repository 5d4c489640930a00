#pragma once

#include <string>

#include "game/replay/edit/replay_meta.h"

// Texts in replays are shown on titles and boards, and may be a stranger's. Nobody writes longer ones than these.
namespace game {

void CutText(std::string&);
void CutTexts(ReplayMeta&);  // also shortens the texts of its edit

}  // namespace game
