#include "game/online/levels/kept_uploads.h"

#include "engine/assets/preferences.h"
#include "game/online/levels/community_game_mode.h"
#include "game/online/levels/community_level_prop.h"
#include "game/online/levels/leagues/kept_league.h"
#include "game/online/levels/leagues/level_group.h"
#include "game/online/levels/store_calls.h"
#include "tests/game/online/online_test.h"

using namespace engine;

namespace game {
namespace {

using Parse::Map;

// A server that has one script, or none.
class KeptUploadsTest : public OnlineTest {
protected:
    KeptUploadsTest() {
        CloudStandIn::Install(
            [this](const std::string& name, const Map& parameters) { return Ready(Answer(name, parameters)); });
        CloudStandIn::SignIn("anna");
        RunUntil([] { return Ownership::IsSignedIn(); });
    }

    static Task<Response<Map>> Ready(Map answer) { co_return answer; }
    Map Answer(const std::string& name, const Map& parameters) {
        if (name == "SaveCommunityGameMode") {
            saved_.push_back(parameters);
            has_ = Map{{"id", id_}, {"state", parameters["edition"]}, {"isPublished", parameters["isPublished"]}};
            return {{"objectId", id_}, {"version", ++version_}};
        }
        if (name == "SaveCommunityLevelProp") {
            saved_.push_back(parameters);
            return {{"__type", "Object"}, {"className", "CommunityLevelProp"}, {"objectId", id_}};
        }
        if (name == "SaveLevelGroup") return saved_.push_back(parameters), Map{{"levelGroupId", "league"}};
        if (name == "ListLevelCopies") return whileAsked_(), Map{{"levels", inAccount_}};
        if (name != "ListUploads") return {};
        const std::vector<Parse::Data> scripts = has_ ? std::vector<Parse::Data>{*has_} : std::vector<Parse::Data>();
        return {{"SaveCommunityGameMode", scripts}, {"deleted", deleted_}};
    }
    void Upload(const std::string& source, const std::string& id = "", const std::string& basedOn = "") {
        CommunityGameMode::Upload upload;
        upload.objectId = id, upload.ownId = "made here", upload.name = "Tag", upload.source = source;
        upload.basedOn = basedOn;
        upload.isPublished = true;
        ASSERT_TRUE(Await(CommunityGameMode::SaveAsync(upload)).Success());
        states_.push_back((*has_)["state"]);
        saved_.clear();
    }
    void MenuOpensLater() {
        Loop::Step(301);
        Finish(KeptUploads::SendLost());
    }
    void Finish(const Task<>& task) {
        RunUntil([&] { return task.Done(); });
    }

    std::vector<Map> saved_;
    std::optional<Map> has_;
    std::vector<Parse::Data> states_;
    std::string id_ = "tag";  // by which the server knows what it gets next
    std::vector<Parse::Data> deleted_, inAccount_;
    std::function<void()> whileAsked_ = [] {};
    int version_ = 0;
};

TEST_F(KeptUploadsTest, AServerThatWasPutBackGetsTheScriptAgainButNobodyElseSeesIt) {
    Upload("first");
    Upload("second", "tag");
    MenuOpensLater();
    EXPECT_TRUE(saved_.empty()) << "it has the latest";

    has_->Set("state", states_[0]);
    version_ = 1;
    MenuOpensLater();
    ASSERT_EQ(saved_.size(), 1u);
    EXPECT_EQ(saved_[0]["source"].Text(), "second");
    EXPECT_EQ(saved_[0]["objectId"].Text(), "tag");

    has_.reset(), saved_.clear();
    MenuOpensLater();
    ASSERT_EQ(saved_.size(), 1u);
    EXPECT_EQ(saved_[0]["source"].Text(), "second");
    EXPECT_EQ(saved_[0]["ownId"].Text(), "made here");
    EXPECT_FALSE(saved_[0]["objectId"] || saved_[0]["isPublished"].Bool());
}

TEST_F(KeptUploadsTest, AServerThatWasPutBackGetsWhatThisMachineHasChangedInAnothersScript) {
    Upload("changed here", "tag", "made elsewhere");
    has_->Set("state", "made elsewhere");
    MenuOpensLater();
    ASSERT_EQ(saved_.size(), 1u);
    EXPECT_EQ(saved_[0]["source"].Text(), "changed here");
}

TEST_F(KeptUploadsTest, AServerThatWasSetUpAnewGetsOneScriptFromTwoMachines) {
    Upload("changed here", "tag", "made elsewhere");
    has_->Set("ownId", "from there");
    MenuOpensLater();
    has_ = Map{{"id", "tag2"}, {"ownId", "from there"}, {"state", "made elsewhere"}};  // the other machine was first
    MenuOpensLater();
    ASSERT_EQ(saved_.size(), 1u);
    EXPECT_EQ(saved_[0]["objectId"].Text(), "tag2");
}

// It counts versions anew, and has given the script another id.
TEST_F(KeptUploadsTest, AServerThatWasSetUpAnewKeepsWhatItGotSince) {
    Upload("first");
    Upload("second", "tag");
    has_.reset(), id_ = "tag2", version_ = 0;
    MenuOpensLater();
    ASSERT_EQ(saved_.size(), 1u);
    Upload("third", "tag2");
    MenuOpensLater();
    EXPECT_TRUE(saved_.empty()) << saved_[0]["source"].Text() << " would take its place";

    has_->Set("state", states_[1]);
    MenuOpensLater();
    ASSERT_EQ(saved_.size(), 1u) << "it was put back to its first backup";
    EXPECT_EQ(saved_[0]["source"].Text(), "third");
}

// Its levels come back first, and have got other ids.
TEST_F(KeptUploadsTest, ALeagueFollowsItsLevelsToAServerThatWasSetUpAnew) {
    std::map<std::string, std::string> levels{{"park", "park's own"}};
    KeptLeague::levelsByAnyId = [&levels] { return levels; };
    const auto league = std::make_shared<LevelGroup>();
    league->Set("displayName", "Dust");
    ASSERT_TRUE(Await(league->SaveLevelGroup({"park", "somebody's"}, {"FREESTYLE", "FREESTYLE"})).Success());
    saved_.clear();
    levels = {{"park's own", "park's own"}};  // the machine has forgotten the old id
    MenuOpensLater();
    EXPECT_TRUE(saved_.empty()) << "the level isn't there yet";

    inAccount_ = {Map{{"level", "park there"}, {"ownId", "park's own"}}};
    whileAsked_ = [] { CloudStandIn::SignIn("ben"); };
    MenuOpensLater();
    EXPECT_TRUE(saved_.empty()) << "it would be Ben's";

    whileAsked_ = [] {};
    CloudStandIn::SignIn("anna");
    MenuOpensLater();
    ASSERT_EQ(saved_.size(), 1u);
    EXPECT_EQ(TextsOf(saved_[0]["levelIds"]), (std::vector<std::string>{"park there", "somebody's"}));
    EXPECT_TRUE(saved_[0]["isReturned"].Bool() && !saved_[0]["published"].Bool());
}

TEST_F(KeptUploadsTest, PacksComeBackUnderTheirLatestNameAndStayDeleted) {
    CommunityLevelProp pack;
    pack.Set("Name", "Ramps"), pack.dataBytes.resize(9), id_ = "pack";
    const auto saved = Await(pack.Save());
    ASSERT_TRUE(saved.Success());
    ASSERT_TRUE(Await(saved.Value()->Rename("Old ramps")).Success());
    saved_.clear(), id_ = "pack2";
    MenuOpensLater();
    ASSERT_EQ(saved_.size(), 1u);
    EXPECT_EQ(saved_[0]["name"].Text(), "Old ramps");

    saved_.clear(), deleted_ = {"pack2"};
    MenuOpensLater();
    EXPECT_TRUE(saved_.empty());
}

TEST_F(KeptUploadsTest, WhatWasChangedOrDeletedOnAnotherMachineStaysSo) {
    Upload("first");
    has_->Set("state", "7");
    MenuOpensLater();
    has_.reset(), deleted_ = {"tag"};
    MenuOpensLater();
    deleted_.clear();
    MenuOpensLater();
    EXPECT_TRUE(saved_.empty());
}

}  // namespace
}  // namespace game
