#include "game/online/levels/boards/leaderboards.h"
#include "game/online/levels/leagues/level_group_leaderboards.h"
#include "game/online/levels/leagues/level_group_query.h"
#include "game/screens/leagues/league_facts.h"
#include "game/screens/leagues/league_posts.h"
#include "game/screens/leagues/level_group_detail_menu.h"
#include "game/screens/levels/level_views.h"
#include "tests/game/online/online_test.h"

using namespace engine;

namespace game {
namespace {

DateTime On(int year, int month, int day, int hour = 0) { return DateTime::From({year, month, day, hour}); }

TEST(SeasonsTest, PeriodsFollowTheCalendar) {
    using enum RolloverCadence;
    const struct {
        RolloverCadence cadence;
        std::optional<DateTime> start, next;
    } cases[] = {{Monthly, On(2026, 12, 1), On(2027, 1, 1)},
                 {Quarterly, On(2026, 10, 1), On(2027, 1, 1)},
                 {Yearly, On(2026, 1, 1), On(2027, 1, 1)},
                 {Hourly, On(2026, 12, 31, 23), On(2027, 1, 1)},
                 {Unlimited, {}, {}}};
    const DateTime now = On(2026, 12, 31, 23).After(45 * 60);
    for (const auto& [cadence, start, next] : cases) {
        EXPECT_EQ(PeriodStartAtOrBefore(cadence, now), start) << WireTextOf(cadence);
        EXPECT_EQ(PeriodStartAfter(cadence, now), next) << WireTextOf(cadence);
    }
    const RolloverSettings season{"", true, Quarterly, On(2026, 10, 1)};
    EXPECT_TRUE(season.EndsSeasonNow(Monthly, now));
    EXPECT_FALSE(season.EndsSeasonNow(Yearly, now));
    EXPECT_FALSE(season.EndsSeasonNow(Unlimited, now));
}

TEST(SeasonsTest, LeaguesResetByTheirAnchorOrDaily) {
    const DateTime now = On(2026, 5, 11, 6);
    const struct {
        int days;
        LevelGroup::Moment anchor, next;
    } cases[] = {{7, now, On(2026, 5, 18, 6)},        {7, On(2026, 5, 1), On(2026, 5, 15)}, {0, On(2026, 5, 1), {}},
                 {0, On(2026, 6, 1), On(2026, 6, 1)}, {7, On(2026, 6, 1), On(2026, 5, 12)}, {7, {}, On(2026, 5, 12)}};
    for (const auto& [days, anchor, next] : cases) EXPECT_EQ(LevelGroup::NextResetAfter(false, days, anchor, now), next);
}

TEST(SeasonsTest, RanksAreGuessedBetweenSamples) {
    const ScoreDistribution board({{1, 100, ""}, {10, 50, ""}, {100, 10, ""}}, false);
    for (const auto [score, rank] : {std::pair{120.f, 1}, {100.f, 1}, {75.f, 6}, {50.f, 10}, {10.f, 100}, {5.f, 101}})
        EXPECT_EQ(board.RankOf(score, board.CountAbove(score)), rank) << score;
}

TEST(LeagueNewsTest, BrokenRowsAreLeftOut) {
    const auto number = [](int value) { return Parse::Data(value); };
    const Parse::Map good{{"id", "a"}, {"createdAt", number(5000)}, {"message", "Hello"}}, dateless{{"id", "b"}};
    const std::vector<Parse::Data> posts{dateless, good, "c"};
    const std::vector<Parse::Data> seasons{Parse::Map{{"number", number(3)}},
                                           Parse::Map{{"number", number(2)}, {"start", number(9000)}},
                                           Parse::Map{{"number", number(1)}, {"start", number(0)}, {"end", number(9000)}}};
    const auto read = LeagueSeason::ListFrom({{"seasons", seasons}, {"announcements", posts}});
    ASSERT_EQ(read.size(), 2u);
    ASSERT_EQ(read[0].posts.size(), 1u);
    EXPECT_EQ(read[0].posts[0].message, "Hello");
    EXPECT_TRUE(read[0].isLoaded && !read[0].end && !read[1].isLoaded && read[1].end);
    EXPECT_TRUE(LeagueSeason::ListFrom({{"seasons", "none"}}).empty());
}

TEST(LeagueNewsTest, TagsAreWordsAndEachStandsOnce) {
    using Tags = std::vector<std::string>;
    EXPECT_EQ(ReadTags(" Racing, mud  Night,MUD "), (Tags{"Racing", "mud", "Night"}));
    EXPECT_EQ(ReadTags("a b c d e f g h i j").size(), 8u);
    EXPECT_EQ(ReadTags(" , "), Tags());
}

using LeagueTest = ScriptedBackendTest;

TEST_F(LeagueTest, TimesAreToldFromToday) {
    const DateTime then = On(2026, 5, 11);
    const std::pair<int, const char*> cases[] = {{-90, "JUST NOW"},    {59, "JUST NOW"},         {61 * 60, "1H AGO"},
                                                 {59 * 60, "59M AGO"}, {25 * 3600, "YESTERDAY"}, {49 * 3600, "2D AGO"}};
    for (const auto& [seconds, text] : cases)
        EXPECT_EQ(LeagueCountdown::TimeAgo(then, then.After(seconds)), text) << seconds;
    for (const auto& [minutes, text] :
         {std::pair{0, "1M"}, {59, "59M"}, {5 * 60 + 12, "5H 12M"}, {(24 + 3) * 60 + 12, "1D 3H"}})
        EXPECT_EQ(LeagueCountdown::FormatRemaining(minutes * 60), text);
    LevelGroup completed;  // this player has finished it, while others may still race
    for (const auto& [seconds, text] : {std::pair{5400, "ENDS IN 1H "}, {-7200, "ENDED "}}) {
        completed.completedRotationEndUtc = DateTime::Now().After(seconds);
        EXPECT_TRUE(LeagueCountdown::StateOf(completed, false).starts_with(text)) << seconds;
    }
}

TEST_F(LeagueTest, DatesAreThoseOfThePlayersClock) {
    const std::string zone = getenv("TZ") ? getenv("TZ") : "";
    setenv("TZ", "CET-1", 1);
    tzset();
    EXPECT_EQ(DateText(*DateTime::Parse("2026-05-11T12:00:00Z")), "11 May 2026 1:00 PM");
    zone.empty() ? unsetenv("TZ") : setenv("TZ", zone.c_str(), 1);
    tzset();
}

TEST_F(LeagueTest, ListsKeepTheirColumnsInStepAndAreNeverOld) {
    const auto active = std::make_shared<ActiveLevelGroupsQuery>();
    EXPECT_TRUE(Await(active->Q({}, 5)).Value().next.IsEnd());
    EXPECT_TRUE(requests_.empty());

    LogIn("anna");
    otherwise_ = Says(R"({"result":{"ranks":[9,3],"cards":{"b":{"eventCount":4}},"levelGroups":
        [7,{"__type":"Object","className":"LevelGroup","objectId":"b"}]}})");
    const auto page = Await(active->Q({}, 5)).Value();
    ASSERT_EQ(page.data.size(), 1u);
    EXPECT_EQ(page.data[0]->completedRank, 3);
    EXPECT_EQ(page.data[0]->card->eventCount, 4);
    Await(active->Q({}, 5));
    EXPECT_EQ(requests_.size(), 2u) << "a friend may just have made one";
    EXPECT_TRUE(Await(LevelGroupLeaderboards::SubmitLevelGroupRun({})).Value().isPersonalBest);
}

TEST_F(LeagueTest, TheServiceOfStandingsFailsClearlyAndGetsNoTokenInTheOpen) {
    LogIn("anna");
    const std::pair<WebReply, int> cases[] = {{Says("<html>"), 100}, {Says("[]"), 100},    {Says("", 0), 100},
                                              {Says("", 401), 209},  {Says("", 404), 101}, {Says("", 503), 1}};
    for (const auto& [reply, code] : cases) {
        replies_ = {reply};
        EXPECT_EQ(CodeOf(Await(FetchStandingsFromContainer("https://standings.test//", "a b", {})).Typeless()), code);
    }
    EXPECT_EQ(requests_.back().url, "https://standings.test/standings/a%20b");
    for (const auto& [base, getsToken] :
         {std::pair{"https://a.test", true}, {"http://127.0.0.1:81", true}, {"http://a.test", false}}) {
        Await(FetchStandingsFromContainer(base, "x", {}));
        EXPECT_EQ(!HeaderOf(requests_.back().headers, "X-Parse-Session-Token").empty(), getsToken) << base;
    }
}

TEST_F(LeagueTest, AnOldLongDescriptionOutlivesOtherChanges) {
    LogIn("anna");
    const std::string story(300, 'x');
    otherwise_ = Says(R"({"result":{"displayName":"Dusty Days","ownerName":"anna","gameModes":["RACE"],"revisions":[
        {"__type":"Object","className":"Revision","objectId":"r","level":
        {"__type":"Object","className":"PublishedLevel","objectId":"p","name":"Canyon"}}],"description":")" +
                      story + "\"}}");
    auto& menu = LevelGroupDetailMenu::Open(LevelGroupDetailMenu::Known("l", "Dusty Days"), true);
    const auto save = [&](const char* field, const char* text) {
        Run(1);
        menu.Root()->Find<doc::TextField>(field)->Set(text);
        requests_.clear();
        menu.Root()->Find<doc::Button>("save-btn")->clicked.Raise();
        Run(1);
        Popups("confirm");
        Run(1);
        Popups();
        for (const WebRequest& request : requests_)
            if (request.url.ends_with("SaveLevelGroup")) return std::string(AsText(request.body));
        return std::string("nothing was saved");
    };
    EXPECT_TRUE(save("title-edit", "Dustier Days").contains(story));
    EXPECT_TRUE(save("desc-edit", "Short").contains(R"("description":"Short")"));
    menu.Close();
    Run(1);
}

TEST_F(LeagueTest, ALeagueThatWasBeingEditedWhenTheGameCrashedComesBackWithItsLogo) {
    LogIn("anna");
    const auto league = std::make_shared<LevelGroup>();
    auto& menu = LevelGroupDetailMenu::Open(league, true);
    Run(1);
    league->newLogo = WritePng({.width = 2, .height = 1, .bytes = Bytes(8, std::byte(200))});
    menu.Root()->Find<doc::TextField>("title-edit")->Set("Dusty Days");
    Run(3);
    DestroyNow(&menu.GetObject());

    LevelGroupDetailMenu::Open(nullptr, true);
    Run(1);
    EXPECT_EQ(Popups("confirm").size(), 1u);
    Run(1);
    const auto& again = *Find::First<LevelGroupDetailMenu>();
    EXPECT_EQ(again.Root()->Find<doc::TextField>("title-edit")->Value(), "Dusty Days");
    EXPECT_FALSE(again.Root()->Find("header-logo")->Has("blank"));
}

}  // namespace
}  // namespace game
