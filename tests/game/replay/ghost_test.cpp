#include "engine/net/web.h"
#include "engine/physics/collider.h"
#include "engine/scene/transform.h"
#include "game/driving/tricks/trick_machine.h"
#include "game/modes/career/game_mode_freestyle.h"
#include "game/online/levels/published_level.h"
#include "game/replay/ghost/replay_ghost.h"
#include "game/replay/session/replay_session.h"
#include "tests/game/levels/career_fixture.h"
#include "tests/game/online/cloud_stand_in.h"

using namespace engine;
using namespace game;

namespace game {
namespace {

// The first three seconds of the player's own run are stored on a server, under the name Rita.
class ReplayGhostTest : public CareerModeTest {
protected:
    ReplayGhostTest() {
        Enter<GameModeFreestyle>(1, true, false);
        for (int frame = 0; frame < 1200 && !ReplaySession::IsRecording(); frame++) Frame();
        Truck().AddController(std::make_shared<InputNone>());
        Truck().inputController->throttle = 0.4f;
        Run(2);
        afterTwoSeconds_ = Truck().GetTransform().Position();
        Truck().inputController->throttle = 0;
        Run(1);
        ReplaySession::FinishRun();
        ReplaySession::LastRecording()->meta.revisionId = "r1";
        file_ = ReplaySession::LastRecording()->ToBytes();
        ConnectTo("https://backend.test/parse");
        ReplayGhost::SetWanted(true);
    }

    // Starts a run in a level. Answers are cached for a while, so each case uses another level.
    void Begin(const std::string& id, const std::string& revision = "r1") {
        const auto level = std::make_shared<PublishedLevel>();
        level->SetId(id);
        (level->activeRevision = std::make_shared<Revision>())->SetId(revision);
        ReplayGhost::BeginRun("Freestyle", level.get(), &Truck());
    }
    static std::string Text(const char* label) {
        const auto shown = Find::First<ReplayGhost>()->Root()->Find<doc::Label>(label);
        return shown->Has("hidden") ? "" : shown->Get();
    }
    WebReply Serve(const WebRequest& request) {
        const auto says = [](const std::string& result) {
            const std::string json = R"({"result":)" + result + "}";
            const Span bytes = AsBytes(json);
            return WebReply{.body = {bytes.begin(), bytes.end()}};
        };
        if (request.url == address_) {
            EXPECT_TRUE(request.foreign) << "or a leaderboard could name a file of this machine";
            return downloads_++, WebReply{.body = file_};
        }
        if (request.url.contains("Distribution"))
            return says(R"({"points":[{"rank":1,"score":9000000,"name":"Rita"},{"rank":2,"score":10,"name":"Sam"}]})");
        const std::string row = R"({"__type":"Object","className":"Leaderboards","objectId":)";
        return says("[" + row + R"("a"},)" + row + R"("b","replayUrl":")" + address_ + "\"}]");
    }

    Vec3 afterTwoSeconds_;
    Bytes file_;
    std::string address_ = "https://backend.test/rita.krbr";
    int downloads_ = 0;
    Subscription server_ = Web::Answer([this](const WebRequest& request) { return Serve(request); });
};

TEST_F(ReplayGhostTest, DrivesAsRecordedTouchesNothingAndServesForTheNextRun) {
    Begin("first");
    Run(2);
    const Ref ghost = ReplayGhost::Truck();
    ASSERT_TRUE(ghost);
    EXPECT_LT(Distance(ghost->GetTransform().Position(), afterTwoSeconds_), 0.5f);
    EXPECT_TRUE(std::ranges::none_of(ghost->GetAll<Collider>(Where::Below), &Collider::Enabled));

    Truck().trickController->total = 0;
    Run(5);
    EXPECT_EQ(Text("player-rank"), "3");
    EXPECT_TRUE(Text("ghost-name").starts_with("Sam"));
    Truck().trickController->total = 500;
    Frame();
    EXPECT_EQ(Text("status"), "Passed Sam!");
    EXPECT_EQ(Text("ghost-rank"), "3");
    Run(2.1);
    EXPECT_TRUE(Text("ghost-name").starts_with("Rita"));

    ReplayGhost::Hold();
    Run(0.2);
    const auto board = Find::First<ReplayGhost>()->Root()->Find("scoreboard");
    EXPECT_TRUE(board->Has("hidden")) << "until the next run starts, its lights stand there";

    Begin("first");
    Run(2);
    EXPECT_FALSE(board->Has("hidden"));
    EXPECT_EQ(ReplayGhost::Truck(), ghost.Get());
    EXPECT_LT(Distance(ghost->GetTransform().Position(), afterTwoSeconds_), 0.5f);
    EXPECT_EQ(downloads_, 1);
}

TEST_F(ReplayGhostTest, SaysWhyItIsNotThere) {
    const auto expect = [&](const char* level, const char* revision, const char* words) {
        Begin(level, revision);
        Run(0.5);
        EXPECT_TRUE(Text("status").contains(words)) << level << ": " << Text("status");
        EXPECT_FALSE(ReplayGhost::Truck());
    };
    expect("republished", "r2", "older version");
    file_.resize(file_.size() / 2);
    expect("damaged", "r1", "Ghost unavailable");
    address_ = "";
    expect("unfilmed", "r1", "no top replay");
}

}  // namespace
}  // namespace game
