#include "game/replay/edit/replay_meta.h"

#include <fmt/format.h>

#include <random>

#include "engine/types/codec.h"

namespace game {

ReplayMeta ReadMeta(std::string_view json) {
    if (json.empty() || json == "null") return {};
    ReplayMeta meta = engine::FromJson<ReplayMeta>(json);
    meta.edit.Sanitise();
    return meta;
}

std::string NewReplayId() {
    std::random_device chance;
    return fmt::format("{:08x}{:08x}{:08x}{:08x}", chance(), chance(), chance(), chance());
}

}  // namespace game
