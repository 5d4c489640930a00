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
};
