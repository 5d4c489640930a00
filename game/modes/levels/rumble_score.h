#pragma once

#include <map>
#include <span>
#include <vector>

#include "engine/core/colour.h"
#include "game/framework/ui/menu.h"

namespace game {
class RumbleZoneData;

class TruckRoot;
class UITimerCountDown;

// "ui_rumble": the scores of a rumble, in which trucks earn points while they hold a zone. Parts that the template doesn't
// have are left out.
class UIRumbleScore final : public Menu {
public:
    template <class T> using Ref = engine::Ref<T>;
    using Labels = std::vector<Ref<engine::ui::sprite::Label>>;

    Labels playerNames, playerScores, playerZoneStatus;  // by row
    Ref<engine::SceneObject> zoneIndicator, finalResultsPanel;
    Ref<engine::ui::sprite::Label> zoneStatusText, winnerText, finalScoreText;
    Ref<UITimerCountDown> timer;  // the runner starts it
    engine::Colour inZoneColor{0, 1, 0, 1}, outZoneColor{1, 0, 0, 1};

    static bool Visible() { return instance_ && instance_->Visibility(); }
    static void SetVisible(bool);

    void Initialise(std::span<TruckRoot* const> trucks, RumbleZoneData*);  // the player's gets the first row
    void UpdateScores(const std::map<const TruckRoot*, float>& scores);    // doesn't change the order of the rows
    void UpdateZoneIndicator();
    void ShowFinalResults();

    void OnAwake() override;
    static void Describe(engine::Type<UIRumbleScore>&);

private:
    void HideRows();
    void ShowZoneStatus(std::size_t row, bool inZone) const;

    static inline Ref<UIRumbleScore> instance_;

    std::vector<Ref<TruckRoot>> allTrucks_;  // by row
    Ref<TruckRoot> playerTruck_;
    Ref<RumbleZoneData> rumbleZone_;
};

}  // namespace game
