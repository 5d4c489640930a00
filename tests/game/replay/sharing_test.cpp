#include "game/replay/library/sharing.h"
#include "game/data/store/database.h"
#include "game/replay/library/sync.h"
#include "tests/game/online/online_test.h"
#include "tests/game/replay/sample_recording.h"

using namespace engine;

namespace game {
namespace {

using ReplayLibrary::ShareResult;
using ReplayLibrary::StoredReplay;

// With a server that keeps what it gets, as far as replays are concerned.
class ReplaySharingTest : public ScriptedBackendTest {
protected:
    ReplaySharingTest() {
        Await(Opened());
        LogIn("ann");
    }
    static Task<bool> Opened() {
        co_await Database::OpenAsync();
        co_return true;
    }

    StoredReplay Keep(const std::string& id, bool saved) {
        EXPECT_TRUE(ReplayLibrary::Store(SampleRecording(20, id), AsBytes("picture"), saved).Success());
        Settle();
        return *ReplayLibrary::Find(id);
    }
    void Settle() {
        Run(0.5);
        EXPECT_TRUE(Await(ReplayLibrary::SyncAsync()).Success());
    }
    int Calls(std::string_view function) const { return int(std::ranges::count(calls_, function)); }

    std::optional<WebReply> Serve(const WebRequest& request) {
        if (request.url.contains("/files/")) return Says(R"({"name":"stored","url":"https://files.test/stored"})", 200);
        const std::string function = request.url.substr(request.url.rfind('/') + 1);
        if (!function.contains("Replay") && !function.starts_with("RecordTos")) return {};
        calls_.push_back(function);
        if (isOff_) return Says("", 0);
        if (function == "RecordTosAcceptance_v1") return accepted_ = true, Says(R"({"result":null})");
        if (function == "GetMyReplays_v1") return Says(R"({"result":{"replays":[]}})");
        if (function == "SaveReplay_v1") {
            const bool isPublic = AsText(request.body).contains(R"("public":true)");
            if (isPublic && !accepted_) return Says(R"({"result":{"tosRequired":true}})");
            copies_++;
            return Says(R"({"result":{"objectId":"copy)" + std::to_string(copies_) +
                        (isPublic ? R"(","code":"ABCD2345","shareUrl":"https://backend.test/replay"}})" : R"("}})"));
        }
        if (forgotten_) return Refuses(101);
        return Says(R"({"result":{"deleted":false,"code":"WXYZ6789","shareUrl":"https://backend.test/replay"}})");
    }

    std::vector<std::string> calls_;
    int copies_ = 0;
    bool accepted_ = false, forgotten_ = false, isOff_ = false;
    Subscription server_ = Web::Answer([this](const WebRequest& request) { return Serve(request); });
};

TEST_F(ReplaySharingTest, SavedReplaysHaveACopyThatFollowsThem) {
    EXPECT_EQ(Keep("recent", false).cloudId, "");
    EXPECT_EQ(Keep("saved", true).cloudId, "copy1");
    EXPECT_EQ(Calls("SaveReplay_v1"), 1);
    Settle();
    EXPECT_EQ(Calls("UpdateReplay_v1"), 0) << "nothing has changed";

    const auto edited = SampleRecording(20, "saved");
    edited->meta.edit.trimEnd = 0.5f;
    ASSERT_TRUE(ReplayLibrary::SaveEdits(*edited).Success());
    Settle();
    EXPECT_EQ(Calls("UpdateReplay_v1"), 1);
    EXPECT_FALSE(ReplayLibrary::IsUnsynced(*ReplayLibrary::Find("saved")));

    forgotten_ = true;  // the server has lost it: it is sent anew
    edited->meta.edit.trimEnd = 0.6f;
    ASSERT_TRUE(ReplayLibrary::SaveEdits(*edited).Success());
    Settle();
    EXPECT_EQ(ReplayLibrary::Find("saved")->cloudId, "copy2");

    isOff_ = true;  // what the server does not delete stays here
    EXPECT_FALSE(Await(ReplayLibrary::DeleteAsync(*ReplayLibrary::Find("saved"))).Success());
    EXPECT_TRUE(ReplayLibrary::Contains("saved"));
    isOff_ = false;
    EXPECT_TRUE(Await(ReplayLibrary::DeleteAsync(*ReplayLibrary::Find("saved"))).Success());
    EXPECT_FALSE(ReplayLibrary::Contains("saved"));
}

TEST_F(ReplaySharingTest, ACodeComesAfterConsentAndIsMadeAnewWhenItIsLost) {
    const StoredReplay replay = Keep("run", false);
    EXPECT_EQ(Await(ReplayLibrary::ShareAsync(replay)).Value(), ShareResult::TermsRequired);
    EXPECT_EQ(ReplayLibrary::Find("run")->code, "");
    ASSERT_TRUE(Await(ReplayLibrary::AcceptTermsAsync()).Success());
    ASSERT_TRUE(Await(ReplayLibrary::ShareAsync(replay)).Success());
    EXPECT_EQ(ReplayLibrary::Find("run")->code, "ABCD2345");

    ASSERT_TRUE(Await(ReplayLibrary::ShareAsync(*ReplayLibrary::Find("run"))).Success());
    EXPECT_EQ(copies_, 1) << "the code still works";
    forgotten_ = true;
    ASSERT_TRUE(Await(ReplayLibrary::ShareAsync(*ReplayLibrary::Find("run"))).Success());
    EXPECT_EQ(copies_, 2);

    ReplayLibrary::SetSaved(*ReplayLibrary::Find("run"), true);
    ASSERT_TRUE(ReplayLibrary::IsUnsynced(*ReplayLibrary::Find("run")));
    isOff_ = true;
    EXPECT_FALSE(Await(ReplayLibrary::ShareAsync(*ReplayLibrary::Find("run"))).Success());
}

}  // namespace
}  // namespace game
