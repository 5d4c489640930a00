#include "game/replay/edit/replay_meta.h"

#include <algorithm>

#include "engine/types/codec.h"
#include "game/framework/util/random_id.h"
#include "game/replay/edit/texts.h"

namespace game {

static constexpr float kLongest = 3600;  // seconds; the true length comes later in the file
static constexpr std::size_t kMostHighlights = 1000, kMostStandings = 200;

ReplayMeta ReadMeta(std::string_view json) {
    if (json.empty() || json == "null") return {};
    ReplayMeta meta = engine::FromJson<ReplayMeta>(json);
    CutTexts(meta);
    meta.highlights.resize(std::min(meta.highlights.size(), kMostHighlights));
    meta.standings.resize(std::min(meta.standings.size(), kMostStandings));
    meta.edit.Sanitise(kLongest);
    return meta;
}

std::string NewReplayId() { return RandomId(); }

}  // namespace game
