#pragma once

#include <chrono>
#include <stdexcept>

#include "engine/scene/find.h"
#include "game/data/store/database.h"
#include "game/framework/ui/dialogs/popup_dialog.h"
#include "tests/engine_test.h"

// Each test gets a new and empty save store, which is open.
class DatabaseTest : public engine::EngineTest {
protected:
    DatabaseTest() : EngineTest({.content = {"content"}, .pictures = false, .firstScene = false}) { OpenAgain(); }

    static void OpenAgain() {
        const engine::Task<> opening = game::Database::OpenAsync();
        for (int frame = 0; frame < 600 && !opening.Done(); frame++) Frame();
        ASSERT_TRUE(opening.Done() && game::Database::Opened());
    }

    // Runs frames until the task is done. The player closes every message that appears meanwhile.
    template <class T> static T Await(engine::Task<T> task) {
        T result{};
        const engine::Task<> keeping = Keep(std::move(task), &result);
        // Limits the real time, since the task may wait for other threads.
        const auto giveUp = std::chrono::steady_clock::now() + std::chrono::seconds(30);
        while (!keeping.Done() && std::chrono::steady_clock::now() < giveUp) {
            Frame();
            if (auto* message = engine::Find::First<game::PopupDialog>()) message->Close();
        }
        if (!keeping.Done()) throw std::runtime_error("The task does not end");
        return result;
    }

private:
    template <class T> static engine::Task<> Keep(engine::Task<T> task, T* result) { *result = co_await std::move(task); }
};
