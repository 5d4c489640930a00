#include <fmt/format.h>
#include <gtest/gtest.h>

#include "engine/assets/preferences.h"
#include "engine/ui/doc/text_field.h"
#include "game/data/store/careers.h"
#include "game/data/store/database.h"
#include "game/online/levels/revision.h"
#include "game/replay/library/replay_library.h"
#include "game/run/unsent_scores.h"
#include "game/screens/leagues/league_facts.h"
#include "game/screens/leagues/level_end_league_ui.h"
#include "game/screens/leagues/unsent_runs.h"
#include "game/screens/levels/leaderboards/season_labels.h"
#include "game/screens/levels/level_review_dialog.h"
#include "game/screens/levels/results/level_run.h"
#include "game/screens/popups/prize_claims.h"
#include "tests/game/online/online_test.h"
#include "tests/game/replay/sample_recording.h"

using namespace engine;

namespace game {
namespace {

constexpr std::nullopt_t kNone = std::nullopt;

TEST(LevelResults, ARunIsJudgedAgainstTheRecord) {
    const struct {
        const char* what;
        std::optional<int> score, record;
        bool timed;
        int best;
        bool isRecord, isPosted;
    } cases[] = {
        {"first points", 500, 0, false, 500, true, true},
        {"no points", 0, 0, false, 0, false, false},
        {"as many points", 500, 500, false, 500, false, false},
        {"first time", 9000, 0, true, 9000, true, true},
        {"faster", 8000, 9000, true, 8000, true, true},
        {"slower", 9500, 9000, true, 9000, false, false},
        {"forfeited race", kNone, 9000, true, 9000, false, false},
        {"forfeited first race", kNone, 0, true, 0, false, false},
        {"record not known", 500, kNone, false, 0, false, true},
    };
    for (const auto& each : cases) {
        const RunVerdict verdict = JudgeRun(each.score, each.record, each.timed);
        EXPECT_EQ(std::tuple(verdict.bestScore, verdict.isNewRecord, verdict.mayBeRecord),
                  std::tuple(each.best, each.isRecord, each.isPosted))
            << each.what;
    }
}

TEST(LevelResults, ThePlayersRowTakesItsPlaceAmongTheNeighbours) {
    const BoardRows points{{20, 900, "Anna"}, {21, 700, "Ben"}, {22, 600, "me", true}, {23, 100, "Cy"}};
    const BoardRows times{{1, 8000, "Anna"}, {2, 9000, "Ben"}};
    const struct {
        BoardRows rows;
        int score;
        bool timed;
        const char* shown;
    } cases[] = {
        {points, 800, false, "20Anna 21me 22Ben 23Cy "},
        {points, 700, false, "20Anna 21Ben 22me 23Cy "},
        {times, 7000, true, "1me 2Anna 3Ben "},
        {times, 9900, true, "1Anna 2Ben 3me "},
        {{}, 5, false, "1me "},
    };
    for (const auto& each : cases) {
        std::string shown;
        for (const BoardRow& row : WithOwnRow(each.rows, {0, each.score, "me", true}, each.timed))
            shown += fmt::format("{}{} ", row.rank, row.name);
        EXPECT_EQ(shown, each.shown);
    }
}

using LevelSeasonLabels = OnlineTest;

TEST_F(LevelSeasonLabels, NameAStretchOfTheCalendarOrItsDays) {
    const auto day = [](const char* text) { return DateTime::Parse(std::string(text) + "T00:00:00Z").value(); };
    const DateTime now = day("2026-08-01"), july = day("2026-07-01");
    EXPECT_EQ(SeasonLabel(july, day("2026-10-01"), RolloverCadence::Quarterly, now), "Q3 2026");
    EXPECT_EQ(SeasonLabel(july, day("2026-08-01"), RolloverCadence::Monthly, now), "Jul 2026");
    EXPECT_EQ(SeasonLabel(day("2025-12-15"), day("2026-02-01"), kNone, now), "15 Dec 2025 – 31 Jan");
    EXPECT_EQ(SeasonLabel(july, kNone, RolloverCadence::Unlimited, now), "Since 1 Jul");
}

class ReviewTest : public OnlineTest {
protected:
    ReviewTest() {
        CloudStandIn::Install([](std::string, Parse::Map) static -> Task<Response<Parse::Map>> {
            co_return Parse::Map{{"__type", "Object"}, {"className", "Rating"}, {"objectId", "r"}, {"Rating", 3}};
        });
    }
    // What the player finds there when they open the review, and leave it with these words.
    std::string Write(const char* player, const char* words) {
        CloudStandIn::SignIn(player);
        RunUntil([&] { return ParseAccountAPI::MatchUserID(player); });
        const auto level = std::make_shared<PublishedLevel>();
        level->SetId("canyon");
        const Task<bool> writing = LevelReviewDialog::OpenReviewSubmission(level);
        RunUntil([] { return Find::First<LevelReviewDialog>() && Find::First<LevelReviewDialog>()->IsWired(); });
        auto& field = *Find::First<LevelReviewDialog>()->Root()->Find<doc::TextField>("review");
        const std::string found = field.Value();
        field.Set(words);
        Find::First<LevelReviewDialog>()->Close();
        RunUntil([&] { return writing.Done(); });
        return found;
    }
};

TEST_F(ReviewTest, WhatWasNotSentWaitsForWhoeverWroteIt) {
    EXPECT_EQ(Write("ann", "Steep"), "");
    EXPECT_EQ(Write("ben", ""), "");
    EXPECT_EQ(Write("ann", ""), "Steep");
    EXPECT_EQ(Write("ann", ""), "");
}

// The server takes a while to answer for each run.
class SentRuns : public OnlineTest {
protected:
    using Map = Parse::Map;

    SentRuns() {
        Await(Opened());
        CloudStandIn::Install([this](std::string function, Map sent) { return Answer(function, sent); });
        run_.level->SetId("canyon");
        run_.recording->meta.publishedLevelId = "canyon";
        league_->league = std::make_shared<LevelGroup>();
        league_->league->SetId("dusty");
        league_->events.emplace_back().mode = "FREESTYLE";
    }
    static Task<bool> Opened() {
        co_await Database::OpenAsync();
        co_return true;
    }
    Task<Response<Map>> Answer(const std::string& function, const Map& sent) {
        called_.insert(function);
        if (function.starts_with("PostCommunityLevelScore")) posted_ = sent["levelScore"].Int();
        if (function == "ClaimLevelGroupReward") {
            claims_.push_back(sent["claimId"].Text());
            return claims_.size() == 1 ? Refuse() : Grant();
        }
        if (sent["levelGroupId"].Text() == "closed") return Fail({Parse::Code::ValidationFailed, "The season is over."});
        if (sent["levelGroupId"].Text() == "quick") return Judge(quick_, false);
        if (function == "AttachLeaderboardReplay_v1") return Grant();
        const bool isRun = function.starts_with("SubmitLevelGroupRun") || function.starts_with("PostCommunityLevelScore");
        return isRun ? Judge(judged_, refusals_-- > 0) : Refuse();
    }
    static Task<Response<Map>> Judge(Promise<> judged, bool refuses) {
        co_await judged;
        if (refuses) co_return Response<Map>::Failure();
        co_return Map{{"firstRun", true}, {"replayBoards", std::vector<Parse::Data>{"board"}}};
    }
    static Task<Response<Map>> Refuse() { co_return Response<Map>::Failure(); }
    static Task<Response<Map>> Fail(BackendFault fault) { co_return fault; }
    static Task<Response<Map>> Grant() { co_return Map{{"granted", true}, {"rank", 1}}; }
    void SignIn() {
        CloudStandIn::SignIn("ann");
        RunUntil([] { return bool(ParseAccountAPI::User()); });
        Careers::Claim();
    }

    LevelRun run_{.level = std::make_shared<PublishedLevel>(),
                  .gamemodeTag = "FREESTYLE",
                  .newScore = 500,
                  .truckoid = 7,
                  .recording = SampleRecording(20)};
    std::shared_ptr<LeagueRun> league_ = std::make_shared<LeagueRun>();
    std::set<std::string> called_;
    std::vector<std::string> claims_;  // the ids of the claimed prizes
    const Promise<> judged_, quick_;
    int refusals_ = 0, posted_ = 0;
};

TEST_F(SentRuns, ALeaguePaysAndGetsTheReplayWhenThePlayerHasLeft) {
    SignIn();
    // The player leaves while the run is being sent, leaves after reading that it has failed, or sends it again.
    for (const auto& [seesItFail, button] : {std::pair{false, "back-btn"}, {true, "back-btn"}, {true, "submit-retry-btn"}}) {
        refusals_ = 3;  // as often as one call tries
        called_.clear();
        const int cash = Database::profile->cash_;
        const Ref screen = &LevelEndLeagueUI::Show(run_, league_, [] {}, [] {});
        RunUntil([&] { return called_.contains("SubmitLevelGroupRun_v3"); });
        if (seesItFail) RunUntil([&] { return !screen->Root()->Find("submit-retry-btn")->Has("hidden"); });
        screen->Root()->Find<doc::Button>(button)->clicked.Raise();
        judged_.TrySet();
        RunUntil([&] { return called_.contains("AttachLevelGroupReplay_v1"); });
        EXPECT_EQ(Database::profile->cash_, cash + 1000);
        if (screen) screen->Close();
    }
}

TEST_F(SentRuns, WhatALeagueDidNotGetIsSentAtTheNextStart) {
    SignIn();
    const int cash = Database::profile->cash_;
    const LevelGroupLeaderboards::Run run{
        .levelGroupId = "dusty", .level = run_.level, .score = 500, .gamemode = "FREESTYLE", .runId = "first"};
    const auto sendAll = [&] {
        called_.clear();
        const Task<> sending = SendUnsentRuns();
        RunUntil([&] { return sending.Done(); });
        return called_.contains("SubmitLevelGroupRun_v3");
    };
    judged_.TrySet();
    {
        const UnsentRun unsent(run, *league_->league);
        EXPECT_FALSE(sendAll()) << "the end of the run does that";
    }
    refusals_ = 3;  // as often as one call tries
    EXPECT_TRUE(sendAll());
    EXPECT_EQ(Database::profile->cash_, cash + 1000) << "it tries again by itself";
    EXPECT_FALSE(sendAll()) << "it is there";
    {
        LevelGroupLeaderboards::Run refused = run, good = run;
        refused.levelGroupId = "closed", refused.runId = "second", good.runId = "third";
        const UnsentRun first(refused, *league_->league), last(good, *league_->league);
    }
    EXPECT_TRUE(sendAll());
    EXPECT_EQ(Database::profile->cash_, cash + 2000) << "one that is refused for good holds up no other";
    EXPECT_FALSE(sendAll());
}

// The player has changed the password on another machine, which ends this session.
TEST_F(SentRuns, ARunDuringWhichTheSessionEndedIsSentAfterTheNextLogin) {
    SignIn();
    Preferences::Set("PLAYER_SERVER ann", std::string_view("backend.test:443"));
    const int cash = Database::profile->cash_;
    ParseAccountAPI::ForceInvalidateCurrentUser();
    UnsentRun({.levelGroupId = "dusty", .level = run_.level, .score = 500, .gamemode = "FREESTYLE", .runId = "one"},
              *league_->league);
    SignIn();
    judged_.TrySet();
    const Task<> sending = SendUnsentRuns();
    RunUntil([&] { return sending.Done(); });
    EXPECT_EQ(Database::profile->cash_, cash + 1000);
}

// The main menu sends all waiting runs each time it opens.
TEST_F(SentRuns, ARunThatIsSentTwiceIsPaidOnce) {
    SignIn();
    const int cash = Database::profile->cash_;
    for (const char* league : {"dusty", "quick"})
        UnsentRun({.levelGroupId = league, .level = run_.level, .score = 500, .gamemode = "FREESTYLE", .runId = league},
                  *league_->league);
    quick_.TrySet();
    const Task<> first = SendUnsentRuns(), second = SendUnsentRuns();
    RunUntil([&] { return second.Done(); });
    EXPECT_EQ(Database::profile->cash_, cash + 1000);
    judged_.TrySet();
    RunUntil([&] { return first.Done(); });
    EXPECT_EQ(Database::profile->cash_, cash + 2000);
}

TEST_F(SentRuns, APrizeWhoseAnswerWasLostIsPaidOnceAtTheNextStart) {
    SignIn();
    const int cash = Database::profile->cash_;
    league_->league->completedRotationDays = 7;
    const auto finish = [this] {
        const Task<> finishing = PrizeClaim::FinishOpen();
        RunUntil([&] { return finishing.Done(); });
    };
    const Task<PrizeClaim> lost = PrizeClaim::Make(*league_->league, 5);
    RunUntil([&] { return lost.Done(); });
    EXPECT_TRUE(PrizeClaim::AnyOpen());
    EXPECT_EQ(Database::profile->cash_, cash);
    finish(), finish();
    EXPECT_EQ(Database::profile->cash_, cash + 1'000'000);
    EXPECT_EQ(claims_, std::vector(2, claims_.at(0))) << "the server knows it by its id";
}

TEST_F(SentRuns, WhatAPlayerHasWonIsNotPaidIntoTheCareerOfAnother) {
    SignIn();
    const int cash = Database::profile->cash_;
    const Task<PrizeClaim> lost = PrizeClaim::Make(*league_->league, 5);
    RunUntil([&] { return lost.Done(); });
    UnsentRun({.levelGroupId = "dusty", .level = run_.level, .score = 500, .gamemode = "FREESTYLE", .runId = "one"},
              *league_->league);
    judged_.TrySet();

    CloudStandIn::SignIn("ben");  // then Ann signs in again, while the career still belongs to Ben
    RunUntil([] { return ParseAccountAPI::MatchUserID("ben"); });
    Careers::Claim();
    CloudStandIn::SignIn("ann");
    RunUntil([] { return ParseAccountAPI::MatchUserID("ann"); });
    const Task<> sending = SendUnsentRuns(), finishing = PrizeClaim::FinishOpen();
    RunUntil([&] { return finishing.Done(); });
    Run(0.2);
    EXPECT_EQ(Database::profile->cash_, cash);

    Careers::Claim();
    const Task<> again = PrizeClaim::FinishOpen();
    RunUntil([&] { return sending.Done() && again.Done(); });
    EXPECT_EQ(Database::profile->cash_, cash + 1000 + LeaguePrizes::ForPlace(1, 0));
}

TEST_F(SentRuns, ARunThatIsJudgedWhileAnotherPlaysIsPaidOnceItsDriverIsBack) {
    SignIn();
    const int cash = Database::profile->cash_;
    UnsentRun({.levelGroupId = "dusty", .level = run_.level, .score = 500, .gamemode = "FREESTYLE", .runId = "one"},
              *league_->league);
    const auto sendAll = [&](auto meanwhile) {
        called_.clear();
        const Task<> sending = SendUnsentRuns();
        RunUntil([&] { return called_.contains("SubmitLevelGroupRun_v3"); });
        meanwhile();
        RunUntil([&] { return sending.Done(); });
    };
    sendAll([&] {
        CloudStandIn::SignIn("ben");
        RunUntil([] { return ParseAccountAPI::MatchUserID("ben"); });
        Careers::Claim();
        judged_.TrySet();
    });
    EXPECT_EQ(Database::profile->cash_, cash) << "this is Ben's";
    SignIn();
    sendAll([] {});
    EXPECT_EQ(Database::profile->cash_, cash + 1000);
}

TEST_F(SentRuns, AGuestsBestRunIsRememberedButCountsForNoAccount) {
    const auto judge = [this](int score) {
        run_.newScore = score;
        return Await(RankAndPost(run_)).verdict;
    };
    EXPECT_TRUE(judge(27'394).isNewRecord);
    const RunVerdict second = judge(5000);
    EXPECT_FALSE(second.isNewRecord);
    EXPECT_EQ(second.bestScore, 27'394);
    EXPECT_EQ(posted_, 0);
    SignIn();
    judged_.TrySet();
    RankAndPost(run_).Forget();
    RunUntil([this] { return posted_ == 5000; });
}

TEST_F(SentRuns, ARecordGetsItsOwnReplayWhenThePlayerDrivesAgain) {
    SignIn();
    RankAndPost(run_).Forget();
    RunUntil([&] { return called_.contains("PostCommunityLevelScore_v8"); });
    judged_.TrySet();  // the recording is gone with the session
    RunUntil([&] { return called_.contains("AttachLeaderboardReplay_v1"); });
}

TEST_F(SentRuns, ARecordThatTheServerCouldNotTakeIsSentLaterForWhoeverDroveIt) {
    SignIn();
    judged_.TrySet();
    ASSERT_TRUE(ReplayLibrary::Store(run_.recording, AsBytes("picture")).Success());
    const auto sendAll = [this] {
        called_.clear();
        EXPECT_TRUE(Await(UnsentScores::SendAll("ann")));
        return called_.contains("PostCommunityLevelScore_v8");
    };
    refusals_ = 1;
    RankAndPost(run_).Forget();
    RunUntil([&] { return refusals_ == 0; });
    run_.newScore = 400;  // not worth sending: a better one waits
    RankAndPost(run_).Forget();
    Run(0.5);

    CloudStandIn::SignIn("ben");
    RunUntil([] { return ParseAccountAPI::MatchUserID("ben"); });
    EXPECT_FALSE(sendAll()) << "this is Ann's";
    SignIn();
    EXPECT_TRUE(sendAll());
    EXPECT_EQ(posted_, 500);
    EXPECT_TRUE(called_.contains("AttachLeaderboardReplay_v1"));
    EXPECT_FALSE(sendAll()) << "it is there";
}

// Without a session, as long as no server has answered since the start.
TEST_F(SentRuns, WhoeverPlaysWithoutAServerDrivesForTheirAccount) {
    SignIn();
    Preferences::Set("PLAYER_SERVER ann", std::string_view("backend.test:443"));
    Parse::Client::Forget();
    for (const auto& [server, driver] :
         {std::pair{"", "ann"}, {"https://backend.test", "ann"}, {"https://friend.test", ""}}) {
        ParseCfg::SetRuntimeOverrideUrl(server);
        EXPECT_EQ(UnsentScores::Driver(), driver) << server;
    }
    ParseCfg::SetRuntimeOverrideUrl("");
    Ownership::SetPlayer(Ownership::kMachine);
    EXPECT_EQ(UnsentScores::Driver(), "");
}

TEST_F(SentRuns, WhoeverCannotFinishAnEventMayDriveTheNextOneExceptOnCourses) {
    SignIn();
    LeagueRun::Event& next = league_->events.emplace_back(LeagueRun::Event{std::make_shared<Revision>(), "FREESTYLE", 1});
    next.revision->SetAsServer("level", Parse::Data(std::static_pointer_cast<Parse::Record>(run_.level)));
    league_->unlocksNextLevel = true;
    run_.newScore.reset();
    judged_.TrySet();
    const int cash = Database::profile->cash_;
    for (const bool isCourse : {false, true}) {
        league_->courses = isCourse ? LanguageKey("Floor Is Lava") : LanguageKey();
        LevelEndLeagueUI& screen = LevelEndLeagueUI::Show(run_, league_, [] {}, [] {});
        Run(0.5);
        for (const char* part : {"next-event-card", "action-btn"})
            EXPECT_EQ(screen.Root()->Find(part)->Has("hidden"), isCourse) << part;
        screen.Close();
    }
    EXPECT_EQ(Database::profile->cash_, cash) << "nor is he paid for his first run";
}

TEST_F(SentRuns, AnEventWhoseLevelIsGoneIsPassedOver) {
    league_->isTest = true;  // a league's owner can test changes that aren't saved yet
    league_->events.push_back({std::make_shared<Revision>(), "FREESTYLE", 1});
    bool left = false;
    LevelEndLeagueUI& end = LevelEndLeagueUI::Show(run_, league_, [&] { left = true; }, [] {});
    Run(0.5);
    EXPECT_TRUE(end.Root()->Find("next-event-card")->Has("hidden"));
    end.Root()->Find<doc::Button>("action-btn")->clicked.Raise();
    EXPECT_TRUE(left);

    LeagueRun::Event& last = league_->events.emplace_back(LeagueRun::Event{std::make_shared<Revision>(), "FREESTYLE", 2});
    last.revision->SetAsServer("level", Parse::Data(std::static_pointer_cast<Parse::Record>(run_.level)));
    EXPECT_EQ(league_->AtNext()->index, 2);
}

TEST_F(SentRuns, WhoeverIsSignedOutMayGiveUpWhileHeTriesOutALeague) {
    league_->isTest = true;
    run_.newScore.reset();
    const Ref screen = &LevelEndLeagueUI::Show(run_, league_, [] {}, [] {});
    Run(0.5);
    EXPECT_TRUE(screen && screen->IsWired());
    EXPECT_TRUE(called_.empty());
}

}  // namespace
}  // namespace game
