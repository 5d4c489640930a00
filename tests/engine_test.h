#pragma once

#include <gtest/gtest.h>
#include <unistd.h>

#include <filesystem>
#include <string>

#include "engine/app/application.h"
#include "engine/assets/files.h"
#include "engine/core/loop.h"

namespace engine {

// The base of all tests that need the engine. Each test gets a new engine, and runs its frames explicitly. The same steps
// always give the same results.
//     class TruckTest : public EngineTest {};
//     TEST_F(TruckTest, ComesToRest) { ...; Run(2); ... }
class EngineTest : public testing::Test {
protected:
    // By default, there is no content and no pictures are drawn. A test that needs the game's content uses
    // EngineTest({.content = {"content"}, .pictures = false}); without `pictures`, they are drawn.
    explicit EngineTest(AppInfo info = {.pictures = false}) {
        info.headless = true;
        info.persistent = info.cache = folder_;
        // Shared by all tests, since making these files takes long
        info.made = std::filesystem::current_path() / "build/made";
        Loop::SetDeterministic(true);
        Application::Start(std::move(info));
    }
    ~EngineTest() override {
        Application::Stop();
        Loop::SetDeterministic(false);
        std::filesystem::remove_all(folder_);
    }

    static void Frame() { Loop::Step(1 / 60.0); }
    static void Run(double seconds) {
        for (int frame = 0; frame < seconds * 60; frame++) Frame();
    }

    const Path folder_ =
        // Deleted together with this object.
        Files::In(std::filesystem::temp_directory_path(), "engine_test_" + std::to_string(getpid()));
};

}  // namespace engine
