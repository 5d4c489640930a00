#pragma once

#include "game/shell/game_mode_machine.h"
#include "tests/engine_test.h"
#include "tests/game/tour_step.h"

namespace game {

// Starts the whole game without pictures, in the main menu as a new player sees it.
class FrontEndTest : public engine::EngineTest {
protected:
    FrontEndTest() : EngineTest({.content = {"content"}, .pictures = false}) { Do("expect mode", {"GameModeMainMenu"}); }

    static void Click(std::string name) {
        Run(0.4);  // dialogs ignore clicks while they open or close
        Do("click", {std::move(name)});
    }
    static void Pad(std::string button) {
        Run(0.4);
        Do("pad", {std::move(button)});
    }
    static void Sees(std::string text) { Do("expect text", {std::move(text)}); }

    static void ComeBackWith(int truck, int cash) {
        Do("own", {"truck", std::to_string(truck)});
        Do("own", {"cash", std::to_string(cash)});
        Do("enter mode", {"GameModeMainMenu"});
    }
};

}  // namespace game
