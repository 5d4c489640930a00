#include "engine/assets/files.h"
#include "engine/core/lifecycle.h"
#include "engine/scene/scene_object.h"
#include "game/framework/core/mode_machine.h"
#include "game/shell/helpers/debug_screens.h"
#include "game/shell/helpers/file_upload.h"
#include "game/shell/helpers/fixed_array_pool.h"
#include "tests/engine/core/logged.h"
#include "tests/engine_test.h"

using namespace engine;

namespace game {

class ShellHelpersTest : public EngineTest {};

TEST_F(ShellHelpersTest, ThePoolGivesArraysBackEmptyAndKeepsToItsLimits) {
    std::vector<float> array(100, 7);
    const float* const memory = array.data();
    FixedArrayPool::Release(std::move(array));
    array = FixedArrayPool::Get<float>(100);
    EXPECT_EQ(array.data(), memory);
    EXPECT_EQ(array, std::vector<float>(100));

    for (int i = 0; i < 5; i++) FixedArrayPool::Release(array);
    FixedArrayPool::Release(std::vector<std::byte>((32 << 20) - 100));
    EXPECT_EQ(FixedArrayPool::RetainedBytes(), 4 * 424u);
    Lifecycle::LowMemory.Raise();
    EXPECT_EQ(FixedArrayPool::RetainedBytes(), 0u);
}

TEST_F(ShellHelpersTest, AnUploadWaitsForItsFile) {
    std::string sent;
    const Subscription server = Web::Answer([&](const WebRequest& request) {
        sent = AsText(request.body);
        return WebReply();
    });
    const auto upload = FileUpload::Upload(folder_ / "times.txt", "https://example.org/up", 10);
    Run(1);
    Files::Replace(folder_ / "times.txt", AsBytes("14.377"));
    while (!upload.Done()) Frame();
    EXPECT_TRUE(sent.contains("theFile") && sent.contains("times.txt") && sent.contains("14.377")) << sent;
}

TEST_F(ShellHelpersTest, ADiagnosticIsListedOnlyOnce) {
    struct : IDiagnostic {
        void OnDebugGUI() override {}
    } wheels;
    Subscription listed = Diagnostics::Register(wheels, "Wheels");
    EXPECT_THROW((void)Diagnostics::Register(wheels, "Tyres"), Error);
    listed.End();
    EXPECT_NO_THROW((void)Diagnostics::Register(wheels, "Tyres"));
}

TEST_F(ShellHelpersTest, ThePlainMachineRefusesDuringASwitchButNotAfterOneThatFailed) {
    const Logged expected;
    struct Mode : Modes::IGameMode, std::enable_shared_from_this<Mode> {
        bool fails = false;
        int updates = 0;
        std::string Name() const override { return "Mode"; }
        void Update() override { updates++; }
        Task<> Load(ProgressEvent& progress) override {
            const auto arena = progress.RegisterEvent("Arena", 3), truck = progress.RegisterEvent("Truck", 1);
            arena->SetProgress(1);
            co_await Frames(2);
            if (fails) throw Error("It cannot load");
        }
    };
    auto& machine = SceneObject::Create("Machine").Add<Modes::GameModeMachine>();
    const auto broken = std::make_shared<Mode>(), sound = std::make_shared<Mode>();
    broken->fails = true;
    machine.Load(broken);
    EXPECT_THROW(machine.Load(sound), Error);
    Run(0.1);
    const auto progress = machine.Load(sound);
    EXPECT_FLOAT_EQ(progress->Progress(), 0.75f);
    Run(0.1);
    EXPECT_EQ(broken->updates, 0);
    EXPECT_GT(sound->updates, 0);
}

}  // namespace game
