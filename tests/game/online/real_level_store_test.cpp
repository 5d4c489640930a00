#include "game/editor/saving/scene_edit_data.h"
#include "game/online/backend/registration.h"
#include "game/online/levels/boards/leaderboards.h"
#include "game/online/levels/community_game_mode.h"
#include "game/online/levels/community_level_prop.h"
#include "game/online/levels/level_lists.h"
#include "game/online/levels/user_level_rating.h"
#include "tests/engine/net/parse/backend_process.h"
#include "tests/game/online/online_test.h"

using namespace engine;

namespace game {
namespace {

using Level = std::shared_ptr<PublishedLevel>;
constexpr int kNotFound = 101, kForbidden = 119;

// Anna has saved a level, but not published it.
class RealBackendLevelStore : public OnlineTest {
protected:
    void SetUp() override {
        frameSleep_ = std::chrono::milliseconds(8);
        ConnectTo(backend_.server.url, backend_.server.id, backend_.server.key);
        Join("Anna");
        canyon_->SetName("Canyon");
        canyon_->Set("GameModeData", Parse::Map{{"FREESTYLE", 1}});
        canyon_->thumbnailLocal = Image{8, 8, Format::Colour, Bytes(8 * 8 * 4)};
        ASSERT_TRUE(Save(canyon_, false).Success());
    }
    void TearDown() override {
        if (HasFailure()) std::cerr << logged_.messages;
    }

    void Join(const std::string& name) {
        if (ParseAccountAPI::User()) Await(ParseAccountAPI::LogoutAsync());
        ASSERT_TRUE(Await(ParseAccountAPI::RegisterNewUserAsync(name + "@example.org", name, "hunter2", false)).Success());
    }
    Response<> Save(const Level& level, bool publish) {
        return Await(level->Save(Await(level->GenerateLevelSaveParameters({}, publish))));
    }
    template <class Query, class... A> Texts Titles(std::string search, A... arguments) {
        const auto query = std::make_shared<Query>(arguments...);
        query->searchFilter = std::move(search);
        const auto page = Await(query->Q({}, 10));
        EXPECT_TRUE(page.Success());
        Texts titles;
        for (const Content& content : page.Value().data)
            titles.push_back(content->Title() + " by " + content->OwnerUsername());
        return titles;
    }
    Texts Everybodys(std::string search = {}) {
        return Titles<AllLevelsQuery>(search, true, AllLevelsQuery::SortType::Default);
    }
    void Post(int score, const char* mode) {
        ASSERT_TRUE(Await(Leaderboards::PostCommunityLevelScore(canyon_, score, 800, 7, mode)).Success());
    }
    Texts Board(const char* mode) {
        Texts rows;
        const auto board = Await(Leaderboards::GetAllByLevel(canyon_->Id(), 0, 10, mode));
        for (const auto& row : board.Value())
            rows.push_back(fmt::format("{} {} {}", row->Rank(), row->DisplayName(), row->DisplayScore()));
        return rows;
    }
    static Task<int> Forge(std::shared_ptr<Parse::Record> record) {
        try {
            co_await record->Save();
            co_return 0;
        } catch (const BackendFault& fault) {
            co_return fault.Code();
        }
    }

    Parse::BackendProcess backend_;
    Level canyon_ = std::make_shared<PublishedLevel>();
};

TEST_F(RealBackendLevelStore, ADraftIsItsOwnersAlone) {
    EXPECT_EQ(Titles<PrivateOwnedLevelQuery>(""), Texts{"Canyon by Anna"});
    Join("Ben");
    EXPECT_EQ(Everybodys(), Texts{});
    EXPECT_EQ(CodeOf(Await(PublishedLevel::GetById(canyon_->Id()))), kNotFound);
    EXPECT_EQ(CodeOf(Save(canyon_->Clone(), true)), kForbidden);
    EXPECT_EQ(CodeOf(Await(canyon_->SetHidden(true, {}, {}))), kForbidden);
    const auto forged = std::make_shared<Leaderboards>();
    forged->Set("LevelScore", 1'000'000);
    EXPECT_EQ(Await(Forge(forged)), kForbidden);
}

TEST_F(RealBackendLevelStore, APublishedLevelIsFoundPlayedAndRated) {
    ASSERT_TRUE(Save(canyon_, true).Success());
    EXPECT_EQ(Await(canyon_->GetRevisions(10)).Value().size(), 2u);
    Post(9'000, "Freestyle");
    Post(12'500, "Drag");

    Join("Ben");
    EXPECT_EQ(Everybodys("CANY"), Texts{"Canyon by Anna"});
    EXPECT_EQ(Everybodys("beach"), Texts{});
    EXPECT_EQ(Titles<RisingLevelQuery>(""), Texts{"Canyon by Anna"});
    const Level found = Await(PublishedLevel::GetByName("Canyon"));
    ASSERT_TRUE(found);
    EXPECT_FALSE((*found->Owner())["email"]);
    EXPECT_TRUE(Await(found->GetImageSource(true, false)->GetImageAsync({})).Success());
    EXPECT_EQ(Await(found->GetRevisions(10)).Value().size(), 1u);
    LevelData data = Await(found->FetchLevelDataFromServerOrCache(true)).Value();
    FileEntry entry;
    ASSERT_TRUE(data.reader.Next(entry));
    EXPECT_EQ(entry.stream, SceneEditData().ToBytes());

    for (const int score : {11'000, 14'000}) Post(score, "Freestyle"), Post(score, "Drag");
    EXPECT_EQ(Board("Freestyle"), (Texts{"1 Ben 14,000", "2 Anna 9,000"}));
    EXPECT_EQ(Board("Drag"), (Texts{"1 Ben 11.000", "2 Anna 12.500"}));
    EXPECT_EQ(Await(Leaderboards::GetLevelUserLeaderboardData(found->Id(), "Drag"))->Rank(), 1);
    EXPECT_EQ(Await(Leaderboards::GetScoreDistribution({}, found->Id(), "Drag")).Value()->CountAbove(-12'000), 1);

    for (const int stars : {2, 4}) EXPECT_TRUE(Await(UserLevelRating::SaveReview(found->Id(), stars, "Steep")).Success());
    EXPECT_EQ(Await(found->GetCommentsWithCount(5, 0, {}, {})).Value().allCount, 1);
    EXPECT_EQ(Await(PublishedLevel::GetById(found->Id())).Value()->Rating(), 4);
}

TEST_F(RealBackendLevelStore, ASeasonBeginsWithAnEmptyBoardAndKeepsTheOldOne) {
    Post(9'000, "Freestyle");
    const auto seasons = Await(Leaderboards::SetLevelLeaderboardSeasons({canyon_->Id()}, RolloverCadence::Yearly));
    ASSERT_EQ(seasons.Value().size(), 1u);
    canyon_->ApplySavedSeason(seasons.Value()[0]);
    EXPECT_EQ(RolloverSettings::FromLevel(*canyon_).nextRolloverUtc, seasons.Value()[0].nextRolloverUtc);
    EXPECT_EQ(Board("Freestyle"), Texts{});
    const PeriodHistory history = Await(Leaderboards::GetLevelLeaderboardPeriods(canyon_->Id(), 0, 10)).Value();
    EXPECT_TRUE(history.periods.empty());  // the board of all time isn't a season
    const auto old = Await(Leaderboards::GetLevelPeriodLeaderboardData(canyon_->Id(), std::nullopt, "", 0, 10));
    ASSERT_TRUE(old.Value().user);
    EXPECT_EQ(old.Value().user->LevelScore(), 9'000);
}

TEST_F(RealBackendLevelStore, PacksAndScriptsComeBack) {
    const auto draft = std::make_shared<CommunityLevelProp>();
    draft->Set("Name", "Ramps");
    draft->dataBytes = Bytes(100);
    draft->SetCameraTransform({1, 2, 3}, Quat::Euler({0, -90, 0}), 50, {1, 0, 0});
    const auto pack = Await(draft->Save()).Value();
    ASSERT_TRUE(pack);
    EXPECT_NEAR(pack->CameraRotation()->y, 270, 0.01);
    EXPECT_TRUE(Await(pack->Rename("Jumps")).Success());
    EXPECT_EQ(Titles<PropQuery>("jump"), Texts{"Jumps by Anna"});

    CommunityGameMode::Upload upload;
    upload.name = "Tag", upload.source = "class Tag {}", upload.files = {{"hud.uxml", "<UXML/>"}}, upload.isPublished = true;
    const std::string id = Await(CommunityGameMode::SaveAsync(upload, {})).Value().objectId;

    Join("Ben");
    EXPECT_EQ(Titles<PropQuery>(""), Texts{});
    EXPECT_EQ(CodeOf(Await(pack->Delete({}))), kForbidden);
    const auto modes = Await(CommunityGameMode::SearchAsync("mode", "", {}, "", "", 10, {})).Value().modes;
    ASSERT_EQ(modes.size(), 1u);
    EXPECT_EQ(modes[0]->Files(), upload.files);
    upload.objectId = id;
    EXPECT_EQ(CodeOf(Await(CommunityGameMode::SaveAsync(upload, {})).Typeless()), kForbidden);
}

}  // namespace
}  // namespace game
