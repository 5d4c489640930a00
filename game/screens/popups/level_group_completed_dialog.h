#pragma once

#include <cstdint>
#include <memory>
#include <optional>

#include "engine/core/task.h"
#include "game/online/levels/leagues/level_group.h"

// Pays the prize of a league's podium. There is no such dialog yet.
namespace game::LevelGroupCompletedDialog {

// None: it did not open. Else whether the prize was claimed.
inline std::optional<engine::Promise<bool>> Open(std::shared_ptr<LevelGroup>, int rank, int64_t rotationStartMs) {
    return std::nullopt;
}

}  // namespace game::LevelGroupCompletedDialog
