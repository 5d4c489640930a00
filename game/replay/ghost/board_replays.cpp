#include "game/replay/ghost/board_replays.h"

#include "engine/core/log.h"
#include "game/driving/factory/truck_spawn_payload.h"
#include "game/framework/core/online_chat.h"
#include "game/online/levels/store_calls.h"
#include "game/replay/director/commentary/commentary.h"
#include "game/replay/library/cloud.h"
#include "game/replay/session/replay_session.h"

using namespace engine;

namespace game::Rivals {

// Removes what the player has written, unless online chat is allowed: no parent was asked whether others may read it.
static Bytes WithoutWords(Bytes file) {
    if (OnlineChat::IsAllowed()) return file;
    const auto copy = ReplayRecording::FromBytes(file);
    if (!copy.Success()) return file;
    for (ReplayTruck& truck : copy.Value()->trucks) {
        if (!truck.payload) continue;
        TruckSpawnPayload payload = DeserializeSpawnPayload(*truck.payload);
        payload.ForgetWords();
        truck.payload = SerializeSpawnPayload(payload);
    }
    return copy.Value()->ToBytes();
}

Task<Response<>> SendReplay(ReplayRecording::Shared recording, Course course, int score, std::vector<std::string> boards) {
    if (boards.empty() || !recording || recording->meta.publishedLevelId != course.level || !ReplaySession::Enabled())
        co_return Response<>::Successful();
    // the director chooses the spoken lines from these recordings
    if (recording == ReplaySession::LastRecording()) co_await ReplayCommentary::LoadVoices();
    co_await Until([] { return !ReplaySession::IsWatching(); });
    const auto file = co_await ReplayLibrary::UploadFile(WithoutWords(ReplaySession::DirectedBytes(*recording)), ".krbr",
                                                         "application/octet-stream");
    if (!file.Success()) co_return file.Typeless();

    Parse::Map parameters{
        {"level", course.level}, {"gamemode", course.mode}, {"levelScore", score}, {"replayFile", file.Value()}};
    if (course.league) parameters.Set("levelGroupId", *course.league);
    else parameters.Set("boards", Parse::Data(std::vector<Parse::Data>(boards.begin(), boards.end())));
    const char* const function = course.league ? "AttachLevelGroupReplay_v1" : "AttachLeaderboardReplay_v1";
    const auto attached = co_await CallWithin(kSlowCallSeconds, function, std::move(parameters));
    if (!attached.Success()) Log::Warning(std::string(function) + " failed for level " + course.level);
    else ForgetRival(course);
    co_return attached.Typeless();
}

}  // namespace game::Rivals
