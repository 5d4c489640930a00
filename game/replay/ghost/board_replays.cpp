#include "game/replay/ghost/board_replays.h"

#include "engine/core/log.h"
#include "engine/net/parse/file.h"
#include "game/online/levels/store_calls.h"
#include "game/replay/library/replay_library.h"
#include "game/replay/session/replay_session.h"

using namespace engine;

namespace game::Rivals {

static constexpr int kAttempts = 3;
static constexpr double kPatience = 20;  // seconds for each

static Task<std::optional<Parse::File>> Upload(Bytes replay) {
    for (int attempt = 0; attempt < kAttempts; attempt++) {
        try {
            const CancelSource limit({}, kPatience);
            co_return co_await Parse::Upload("replay_" + ReplayLibrary::UserId() + ".krbr", replay,
                                             "application/octet-stream", limit.Token());
        } catch (const std::exception& failure) {
            Log::Warning(std::string("[Rivals] The replay could not be sent: ") + failure.what());
        }
    }
    co_return std::nullopt;
}

Task<> SendReplay(Course course, int score, std::vector<std::string> boards) {
    const ReplayRecording::Shared recording = ReplaySession::LastRecording();
    if (boards.empty() || !recording || recording->meta.publishedLevelId != course.level || !ReplaySession::Enabled())
        co_return;
    co_await Until([] { return !ReplaySession::IsWatching(); });
    const auto file = co_await Upload(recording->ToBytes());
    if (!file) co_return;

    Parse::Map parameters{{"level", course.level}, {"gamemode", course.mode}, {"levelScore", score}, {"replayFile", *file}};
    if (course.league) parameters.Set("levelGroupId", *course.league);
    else parameters.Set("boards", Parse::Data(std::vector<Parse::Data>(boards.begin(), boards.end())));
    const char* const function = course.league ? "AttachLevelGroupReplay_v1" : "AttachLeaderboardReplay_v1";
    const auto attached = co_await CallWithin(kSlowCallSeconds, function, std::move(parameters));
    if (!attached.Success()) Log::Warning(std::string(function) + " failed for level " + course.level);
    else ForgetRival(course);
}

}  // namespace game::Rivals
