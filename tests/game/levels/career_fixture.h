#pragma once

#include <chrono>
#include <functional>

#include "engine/ui/doc/document.h"
#include "game/data/store/database.h"
#include "game/data/store/trucks.h"
#include "game/driving/vehicle/truck_root.h"
#include "game/framework/ui/uxml_dialog.h"
#include "game/shell/game_mode_machine.h"
#include "game/shell/generator.h"
#include "tests/engine_test.h"

namespace game {

// Starts the whole game without pictures, for a player who owns a truck.
class CareerModeTest : public engine::EngineTest {
protected:
    static constexpr int kTruck = 7;

    CareerModeTest() : EngineTest({.content = {"content"}, .pictures = false}) {
        Settle();
        Database::SetUnlockedTruck(Database::profile->truck = kTruck);
    }

    static void Settle() {
        using Clock = std::chrono::steady_clock;
        const auto latest = Clock::now() + std::chrono::minutes(1);  // it may wait for an answer that nobody gives
        Frame();
        while (!GameModeMachine::Instance() || GameModeMachine::loading || GameModeMachine::Instance()->ChangingMode()) {
            if (Clock::now() > latest) throw engine::Error("The game doesn't get into its next mode");
            Frame();
        }
    }
    // Whether it becomes so. Files and pictures take as long as the machine needs, and not so many frames.
    static bool Soon(const std::function<bool()>& isSo) {
        const auto latest = std::chrono::steady_clock::now() + std::chrono::minutes(1);
        while (!isSo() && std::chrono::steady_clock::now() < latest) Frame();
        return isSo();
    }
    template <class Mode, class... A> static Mode& Enter(A... arguments) {
        const auto mode = std::make_shared<Mode>(arguments...);
        GameModeMachine::Instance()->SetMode(mode);
        Settle();
        return *mode;
    }
    static TruckRoot& Truck() { return *Generator::Trucks::playerTruck; }

    // Presses a button of the topmost dialog. `button` is its name, or the text on it.
    static void Press(std::string_view button) {
        const auto root = UXMLDialog::TopModal()->Root();
        doc::Element* found = root->Find(button).get();
        for (const auto& text : root->FindAll<doc::Text>())
            if (!found && text->Get() == button) found = text.get();
        while (!dynamic_cast<doc::Button*>(found)) found = found->Parent();
        dynamic_cast<doc::Button&>(*found).clicked.Raise();
        Frame(), Frame();
    }
};

}  // namespace game
