#pragma once

#include <optional>
#include <vector>

#include "engine/core/event.h"
#include "game/data/records/championship.h"
#include "game/shell/game_mode_base.h"

namespace engine {
class RenderTexture;
}

namespace game {

class UIChampionshipProgress;

// Between the events of a championship: the standings and what comes next, or in the end the trophies and the prize. The
// events write into the stored run, and the garage leads back here.
class GameModeChampionship final : public GameModeBase {
public:
    // If there is no run to resume, it stores a new one, against eleven random trucks.
    GameModeChampionship(const GameEntities::ChampionshipInfo&, std::optional<GameEntities::ChampionshipResults> saved);

    bool IsGameplayMode() const override { return true; }
    bool ShowsArena() const override { return false; }
    void Session() override { sessionVisit++; }
    engine::Task<> Open(GameModeMachine&) override;
    void Loaded(GameModeMachine&) override;
    void ManualUpdate(GameModeMachine&) override;
    engine::Task<> Close(GameModeMachine&, std::shared_ptr<GameModeBase> next) override;

private:
    engine::Task<> ShowProgress();
    void SelectWayOn();  // selects the button that Enter presses
    void ShowSummary();
    void CloseLast();
    void ShowTrophies();
    void RaceDelegate();
    void BackDelegate();

    const GameEntities::ChampionshipInfo& championship_;
    const std::vector<GameEntities::EventInfo> events_;
    GameEntities::ChampionshipResults results_;
    const std::vector<GameEntities::ChampionshipEntrant> entrants_;  // sorted by points, the highest first

    engine::Ref<UIChampionshipProgress> progress_;
    engine::Ref<engine::RenderTexture> picture_;
    std::vector<engine::Subscription> buttons_;
};

}  // namespace game
