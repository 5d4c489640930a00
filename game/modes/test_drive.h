#pragma once

#include <optional>
#include <string>

#include "game/run/run.h"

namespace game {

// Opens an arena, puts the player's truck into it, and lets them drive at once.
class TestDrive final : public engine::Behaviour, public IRunMode {
public:
    std::string level = "level_01";
    int truckOID = 74;  // the truck's number in the catalogue

    void OnStart() override;
    void OnUpdate() override;
    void OnDestroy() override { run_.reset(); }

    void OnReady(Run&) override;
    void OnOver(Run&, End) override {}
    void OnMenu(Run&, PauseMenuAction) override;
    PauseLoss WouldLose(Run&, PauseMenuAction) override;

    static void Describe(engine::Type<TestDrive>&);

private:
    engine::Task<> Begin();

    std::optional<Run> run_;
};

}  // namespace game
