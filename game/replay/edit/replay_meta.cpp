#include "game/replay/edit/replay_meta.h"

#include "engine/types/codec.h"
#include "game/framework/util/random_id.h"
#include "game/replay/edit/texts.h"

namespace game {

static constexpr float kLongest = 3600;  // seconds. How long it truly is stands further on in the file

ReplayMeta ReadMeta(std::string_view json) {
    if (json.empty() || json == "null") return {};
    ReplayMeta meta = engine::FromJson<ReplayMeta>(json);
    CutTexts(meta);
    meta.edit.Sanitise(kLongest);
    return meta;
}

std::string NewReplayId() { return RandomId(); }

}  // namespace game
