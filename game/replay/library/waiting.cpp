#include "game/replay/library/waiting.h"

#include <functional>
#include <map>

#include "engine/core/lifecycle.h"
#include "game/data/store/unsaved_work.h"
#include "game/online/backend/ownership.h"
#include "game/replay/library/replay_library.h"
#include "game/replay/library/sync.h"

using namespace engine;

namespace game::ReplayLibrary {

static std::map<std::string, WaitingRun, std::less<>> waiting;  // by the recording's id
static const StartupHook begin{Startup::Earliest, [] { waiting.clear(); }};

static void StoreWaiting(const std::string& id) {
    const WaitingRun& run = waiting.at(id);
    Store(run.recording, run.thumbnail, run.saved, run.level).Throw();
    waiting.erase(id);
    Changed.Raise();
}

void Keep(const ReplayRecording::Shared& recording, Span thumbnail, std::optional<bool> saved) {
    const std::string id = recording->meta.id;
    WaitingRun run{recording, Bytes(thumbnail.begin(), thumbnail.end()), saved, {}, Ownership::Player()};
    if (const WaitingRun* const before = FindWaiting(id)) {  // it was cut meanwhile, perhaps on another level's ground
        run.level = before->level;
        if (thumbnail.empty()) run.thumbnail = before->thumbnail;
        if (!saved) run.saved = before->saved;
    } else if (recording->liveLevel) run.level = ReplaySurroundings::Loaded();
    waiting.insert_or_assign(id, std::move(run));
    UnsavedWork::Write("run " + id, UnsavedWork::Named(DisplayName(*recording)), [id] { StoreWaiting(id); });
}

const WaitingRun* FindWaiting(std::string_view recordingId) {
    const auto found = waiting.find(recordingId);
    return found == waiting.end() ? nullptr : &found->second;
}

std::vector<StoredReplay> ListWaiting() {
    std::vector<StoredReplay> rows;
    for (const auto& [id, run] : waiting)
        if (run.player == Ownership::Player() && !Contains(id))
            rows.emplace_back(RowOf(*run.recording)).saved = run.saved.value_or(false);
    return rows;
}

}  // namespace game::ReplayLibrary
