#include "game/replay/ghost/rivals.h"

#include <map>

#include "engine/core/time.h"
#include "game/online/backend/account.h"
#include "game/online/levels/boards/leaderboards.h"
#include "game/online/levels/leagues/level_group_leaderboards.h"
#include "game/replay/library/replay_library.h"

using namespace engine;
using namespace game;

namespace game::Rivals {
namespace {

using Found = Response<std::shared_ptr<Rival>>;

template <class T> Task<> Keep(Task<Response<T>> work, Promise<Response<T>> promise, std::function<void()> failed = {}) {
    Response<T> answer = Response<T>::Failure();
    try {
        answer = co_await std::move(work);
    } catch (const std::exception&) {  // caught, or all who wait for the answer would wait for ever
        answer = std::current_exception();
    }
    if (failed && !answer.Success()) failed();
    promise.TrySet(std::move(answer));
}

template <class T> class Lookups {
public:
    Promise<Response<T>> Find(const Course& course, Task<Response<T>> (*fetch)(Course)) {
        const auto known = all_.find(course);
        if (known != all_.end() && Time::Real() - known->second.began < RivalLifetime) return known->second.answer;
        const auto answer = (all_[course] = {Time::Real(), {}}).answer;
        Keep<T>(fetch(course), answer, [this, course] { Forget(course); }).Forget();
        return answer;
    }
    void Forget(const Course& course) { all_.erase(course); }

private:
    struct Lookup {
        double began;
        Promise<Response<T>> answer;
    };
    std::map<Course, Lookup> all_;
};

Lookups<std::shared_ptr<Rival>> s_rivals;
Lookups<Ladder> s_ladders;

Task<Found> FetchLeaderAsync(Course course) {
    const CancelSource patience({}, BoardTimeout);
    const auto leader =
        co_await LevelGroupLeaderboards::GetLevelGroupLeader(*course.league, course.level, course.mode, patience.Token());
    co_return leader.Cast([](const auto& row) {
        return row ? std::make_shared<Rival>(row->displayName, row->DisplayScore(), row->replayUrl, row->levelScore)
                   : nullptr;
    });
}

Task<Found> FetchRivalAsync(Course course) {
    const CancelSource patience({}, BoardTimeout);
    const auto board = co_await Leaderboards::GetAllByLevel(course.level, 0, BoardRows, course.mode, {}, patience.Token());
    co_return board.Cast([player = ParseAccountAPI::User()](const Leaderboards::List& rows) -> std::shared_ptr<Rival> {
        for (const Leaderboards::Held& row : rows)
            if (row && !row->ReplayUrl().empty() && !(player && row->User() && row->User()->Id() == player->Id()))
                return std::make_shared<Rival>(row->DisplayName(), row->DisplayScore(), row->ReplayUrl(), row->LevelScore());
        return nullptr;
    });
}

Task<Response<Ladder>> FetchLadderAsync(Course course) {
    return Leaderboards::GetScoreDistribution(course.league, course.level, course.mode);
}

Task<> PrefetchReplay(Course course) {
    const Found found = co_await FindRivalAsync(course);
    if (found.Success() && found.Value() && !found.Value()->replayUrl.empty()) found.Value()->Download();
}

}  // namespace

Promise<Response<ReplayRecording::Shared>> Rival::Download() {
    // after a failure it is loaded again, since the connection may be back
    if (!download_ || std::exchange(*failed_, false))
        Keep<ReplayRecording::Shared>(ReplayLibrary::DownloadAsync(replayUrl, name), download_.emplace(),
                                      [failed = failed_] { *failed = true; })
            .Forget();
    return *download_;
}

Promise<Found> FindRivalAsync(const Course& course) {
    return s_rivals.Find(course, course.league ? &FetchLeaderAsync : &FetchRivalAsync);
}
Promise<Response<Ladder>> FindLadderAsync(const Course& course) { return s_ladders.Find(course, &FetchLadderAsync); }
void ForgetRival(const Course& course) { s_rivals.Forget(course), s_ladders.Forget(course); }

void Prefetch(const Course& course) {
    FindLadderAsync(course);
    PrefetchReplay(course).Forget();
}

}  // namespace game::Rivals
