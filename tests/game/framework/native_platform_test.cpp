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
    Logged logged;
    std::shared_ptr<TestService> service = std::make_shared<TestService>();
    NativePlatform platform{service};

    std::string Calls() { return std::exchange(service->calls, ""); }
};

TEST_F(NativePlatformTest, SendsOnlyAchievementsThatGrew) {
    service->signedIn = true;
    for (const double progress : {0.5, 0.5, 0.7, 0.6, 1.5, 1.0}) platform.ReportAchievementProgress("jump", progress);
    for (const double progress : {0.0, 0.0004}) platform.ReportAchievementProgress("spin", progress);
    platform.ReportAchievementProgress(" ", 1);
    EXPECT_EQ(Calls(), "jump=50 jump=70 jump=100 ");
}

TEST_F(NativePlatformTest, SubmitsScoresOfPlayersWhoAreSignedIn) {
    platform.ReportScore("freestyle", 0);
    EXPECT_EQ(logged.messages, "");
    platform.ReportScore("freestyle", 100);
    EXPECT_TRUE(logged.messages.contains("the score was not submitted"));
    service->signedIn = true;
    platform.ReportScore("freestyle", 100);
    EXPECT_EQ(Calls(), "freestyle=100 ");
}

TEST_F(NativePlatformTest, OpensScreensAfterSigningIn) {
    platform.ShowLeaderboards();
    EXPECT_EQ(Calls(), "login ");
    Frame();
    EXPECT_EQ(Calls(), "leaderboards ");
    platform.ShowAchievements();
    EXPECT_EQ(Calls(), "achievements ");
    service->signedIn = service->signsIn = false;
    platform.ShowAchievements();
    Frame();
    EXPECT_EQ(Calls(), "login ");
}

TEST_F(NativePlatformTest, AsksForSavesEvenWhenSignedOut) {
    service->signsIn = false;
    static bool saved;
    static std::size_t found;
    const auto run = [&] {
        saved = false, found = 0;
        const Task<> all = [](NativePlatform* platform) static -> Task<> {
            saved = co_await platform->SaveToCloud(Bytes(7), {}, "SAVEGAME");
            found = (co_await platform->GetCloudSaves()).size();
        }(&platform);
        Run(0.2);
        EXPECT_TRUE(all.Done());
    };
    run();
    EXPECT_TRUE(saved);
    EXPECT_EQ(found, 3u);
    EXPECT_EQ(Calls(), "login SAVEGAME:7login ");
    EXPECT_TRUE(logged.messages.contains("Login attempt failed."));
    service->available.IsCloudSavingAvailable = false;
    run();
    EXPECT_FALSE(saved);
    EXPECT_EQ(found, 0u);
}

}  // namespace game
