#include "game/framework/platform/native_platform.h"

#include <cmath>

#include "tests/engine/core/logged.h"
#include "tests/engine_test.h"

using namespace engine;

namespace game {

struct TestService : INativePlatform {
    Availability available{true, true, true, true, true};
    bool signedIn = false, signsIn = true;
    std::string calls;

    Availability GetAvailability() const override { return available; }
    bool IsAuthenticated() const override { return signedIn; }
    Task<bool> Login() override {
        calls += "login ";
        co_await NextFrame();
        co_return signedIn = signsIn;
    }
    void Logout() override { calls += "logout "; }
    void SubmitScore(const std::string& id, int64_t score) override { calls += id + "=" + std::to_string(score) + " "; }
    void ShowLeaderboards() override { calls += "leaderboards "; }
    void ShowAchievements() override { calls += "achievements "; }
    void ReportAchievementProgress(const std::string& id, double percent) override {
        calls += id + "=" + std::to_string(std::lround(percent)) + " ";
    }
    Task<std::vector<CloudSaveMetadata>> GetCloudSaves() override { co_return std::vector<CloudSaveMetadata>(3); }
    Task<std::optional<DateTime>> GetMostRecentSaveTimestamp() override { co_return DateTime{5}; }
    Task<bool> SaveToCloud(Bytes data, Bytes, std::string name) override {
        calls += name + ":" + std::to_string(data.size());
        co_return true;
    }
    Task<std::optional<Bytes>> LoadFromCloud(std::string, std::string) override { co_return Bytes(2); }
    Task<bool> DeleteCloudSave(std::string) override { co_return true; }
};

class NativePlatformTest : public EngineTest {
protected:
    Logged logged_;
    std::shared_ptr<TestService> service_ = std::make_shared<TestService>();
    NativePlatform platform_{service_};

    std::string Calls() { return std::exchange(service_->calls, ""); }
};

TEST_F(NativePlatformTest, SendsOnlyAchievementsThatGrew) {
    service_->signedIn = true;
    for (const double progress : {0.5, 0.5, 0.7, 0.6, 1.5, 1.0}) platform_.ReportAchievementProgress("jump", progress);
    for (const double progress : {0.0, 0.0004}) platform_.ReportAchievementProgress("spin", progress);
    platform_.ReportAchievementProgress(" ", 1);
    EXPECT_EQ(Calls(), "jump=50 jump=70 jump=100 ");
}

TEST_F(NativePlatformTest, SubmitsScoresOfPlayersWhoAreSignedIn) {
    platform_.ReportScore("freestyle", 0);
    EXPECT_EQ(logged_.messages, "");
    platform_.ReportScore("freestyle", 100);
    EXPECT_EQ(Calls(), "") << "nobody is signed in";
    service_->signedIn = true;
    platform_.ReportScore("freestyle", 100);
    EXPECT_EQ(Calls(), "freestyle=100 ");
}

TEST_F(NativePlatformTest, OpensScreensAfterSigningIn) {
    platform_.ShowLeaderboards();
    EXPECT_EQ(Calls(), "login ");
    Frame();
    EXPECT_EQ(Calls(), "leaderboards ");
    platform_.ShowAchievements();
    EXPECT_EQ(Calls(), "achievements ");
    service_->signedIn = service_->signsIn = false;
    platform_.ShowAchievements();
    Frame();
    EXPECT_EQ(Calls(), "login ");
}

TEST_F(NativePlatformTest, AsksForSavesEvenWhenSignedOut) {
    service_->signsIn = false;
    static bool saved;
    static std::size_t found;
    const auto run = [&] {
        saved = false, found = 0;
        const Task<> all = [](NativePlatform* platform) static -> Task<> {
            saved = co_await platform->SaveToCloud(Bytes(7), {}, "SAVEGAME");
            found = (co_await platform->GetCloudSaves()).size();
        }(&platform_);
        Run(0.2);
        EXPECT_TRUE(all.Done());
    };
    run();
    EXPECT_TRUE(saved);
    EXPECT_EQ(found, 3u);
    EXPECT_EQ(Calls(), "login SAVEGAME:7login ");
    EXPECT_TRUE(logged_.messages.contains("Login attempt failed."));
    service_->available.isCloudSavingAvailable = false;
    run();
    EXPECT_FALSE(saved);
    EXPECT_EQ(found, 0u);
}

}  // namespace game
