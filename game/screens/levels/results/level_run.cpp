#include "game/screens/levels/results/level_run.h"

#include <algorithm>

#include "engine/core/log.h"
#include "game/data/livery/livery_trucks.h"
#include "game/online/backend/account.h"
#include "game/online/backend/failures.h"
#include "game/replay/ghost/board_replays.h"

using namespace engine;

namespace game {
namespace {

constexpr int kNeighbours = 15;

// Null: the entry could not be fetched. An empty entry: the player has none.
Task<Leaderboards::Held> FetchOwnEntry(std::string levelId, std::string board) {
    try {
        const Leaderboards::Held entry = co_await Leaderboards::GetLevelUserLeaderboardData(levelId, board, false);
        co_return entry ? entry : std::make_shared<Leaderboards>();
    } catch (const std::exception&) {
        co_return nullptr;
    }
}

bool DrivesAnotherTruck(const LevelRun& run, const Leaderboards& entry) {
    return entry.LevelScore() >= 1 && (entry.TruckOID() != Database::LeaderboardTruckOID(run.truckoid) ||
                                       entry.LiveryId() != Database::GetLiveryEventObjectId(run.truckoid));
}

Task<> PostScoreAsync(LevelRun run) {
    const auto posted = co_await Leaderboards::PostCommunityLevelScore(
        run.level, *run.newScore, run.horsepower, Database::LeaderboardTruckOID(run.truckoid), run.Board(),
        Database::GetLiveryEventObjectId(run.truckoid), run.bestCombo);
    if (!posted.Success())
        co_return Log::Warning("[Leaderboard] PostCommunityLevelScore failed: " + ParseUtil::WhyFailed(posted.Typeless()));
    Rivals::SendReplay(run.recording, {{}, run.level->Id(), run.Board()}, *run.newScore, posted.Value()).Forget();
}

BoardRow OwnRow(const LevelRun& run) {
    return {.score = *run.newScore,
            .name = ParseAccountAPI::User() ? ParseAccountAPI::Username() : "",
            .isUser = true,
            .horsepower = run.horsepower,
            .truckOID = Database::LeaderboardTruckOID(run.truckoid),
            .liveryId = Database::GetLiveryEventObjectId(run.truckoid)};
}

}  // namespace

RunVerdict JudgeRun(std::optional<int> newScore, std::optional<int> record, bool lowerIsBetter) {
    const int old = record.value_or(0), score = newScore.value_or(0);
    const bool isBetter = score > 0 && (lowerIsBetter ? old == 0 || score < old : score > old);
    const bool isNewRecord = isBetter && record;
    return {isNewRecord ? score : old, isNewRecord, isBetter};
}

Task<RunStanding> RankAndPost(LevelRun run) {
    const std::string levelId = run.level->Id(), board = run.Board();
    const bool timed = Leaderboards::IsTimeBased(board);
    const Leaderboards::Held entry = co_await FetchOwnEntry(levelId, board);
    RunStanding standing;
    const RunVerdict& verdict = standing.verdict =
        JudgeRun(run.newScore, entry ? std::optional(entry->LevelScore()) : std::nullopt, timed);

    // Posted before anything that may take long: a player who drives again at once must not lose the score.
    const bool isWorthPosting = verdict.mayBeRecord || (run.newScore > 0 && entry && DrivesAnotherTruck(run, *entry));
    if (isWorthPosting && ParseAccountAPI::User()) PostScoreAsync(run).Forget();

    const auto around = co_await Leaderboards::GetNearestRangeFromScore(
        timed, levelId, board, verdict.mayBeRecord ? *run.newScore : verdict.bestScore, kNeighbours, run.horsepower,
        Database::LeaderboardTruckOID(run.truckoid));
    if (!around.Success()) co_return standing;
    BoardRows& rows = standing.neighbours.emplace(RowsOf(around.Value()));
    if (verdict.isNewRecord) rows = WithOwnRow(std::move(rows), OwnRow(run), timed);
    if (const auto own = std::ranges::find(rows, true, &BoardRow::isUser); own != rows.end()) standing.userRank = own->rank;
    co_return standing;
}

}  // namespace game
