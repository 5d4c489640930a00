#pragma once

#include "game/data/store/database.h"
#include "tests/engine_test.h"

// A game with a save store of its own, open and new.
class DatabaseTest : public engine::EngineTest {
protected:
    DatabaseTest() : EngineTest({.pictures = false, .firstScene = false}) { OpenAgain(); }

    static void OpenAgain() {
        const engine::Task<> opening = game::Database::OpenAsync();
        for (int frame = 0; frame < 600 && !opening.Done(); frame++) Frame();
        ASSERT_TRUE(opening.Done() && game::Database::Opened());
    }

    template <class T> static T Await(engine::Task<T> task) {
        T result{};
        const engine::Task<> keeping = Keep(std::move(task), &result);
        while (!keeping.Done()) Frame();
        return result;
    }

private:
    template <class T> static engine::Task<> Keep(engine::Task<T> task, T* result) { *result = co_await std::move(task); }
};
