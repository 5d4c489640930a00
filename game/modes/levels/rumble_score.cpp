#include "game/modes/levels/rumble_score.h"

#include <algorithm>
#include <string>

#include "engine/scene/scene_object.h"
#include "engine/types/type.h"
#include "engine/ui/sprite/label.h"
#include "game/driving/vehicle/truck_root.h"
#include "game/framework/localization/language.h"
#include "game/framework/ui/labels.h"
#include "game/levels/gamemodes/rumble_data.h"
#include "game/shell/generator.h"
#include "game/shell/timers.h"

using namespace engine;

namespace game {

static std::string Translated(std::string_view text) { return Language::GetTranslation({text, text}); }

static void Write(const UIRumbleScore::Labels& column, std::size_t row, std::string_view text,
                  Colour colour = Colour::White()) {
    if (row >= column.size() || !column[row]) return;
    column[row]->GetObject().SetActive(true);
    column[row]->Set(text);
    column[row]->SetColour(colour);
}

void UIRumbleScore::SetVisible(bool visible) {
    if (instance_) instance_->SetVisibility(visible);
}

void UIRumbleScore::OnAwake() {
    Menu::OnAwake();
    instance_ = this;
    HideRows();
    if (finalResultsPanel) finalResultsPanel->SetActive(false);
}

void UIRumbleScore::HideRows() {
    for (const Labels* column : {&playerNames, &playerScores, &playerZoneStatus})
        for (const auto& label : *column)
            if (label) label->GetObject().SetActive(false);
}

void UIRumbleScore::Initialise(std::span<TruckRoot* const> trucks, RumbleZoneData* zone) {
    rumbleZone_ = zone;
    playerTruck_ = Generator::Trucks::playerTruck;
    allTrucks_.assign(trucks.begin(), trucks.end());
    if (const auto own = std::ranges::find(allTrucks_, playerTruck_); own != allTrucks_.end())
        std::rotate(allTrucks_.begin(), own, own + 1);
    allTrucks_.resize(std::min(allTrucks_.size(), playerNames.size()));
    for (std::size_t row = 0; row < allTrucks_.size(); row++) {
        if (allTrucks_[row] == playerTruck_) Write(playerNames, row, Translated("YOU"), kPlayerColour);
        else Write(playerNames, row, Language::GetTranslation(LanguageKey("rumble_ai", "AI {0}").With(int(row))));
        Write(playerScores, row, "0");
        ShowZoneStatus(row, false);
    }
    UpdateZoneIndicator();
}

void UIRumbleScore::ShowZoneStatus(std::size_t row, bool inZone) const {
    Write(playerZoneStatus, row,
          Language::GetTranslation(inZone ? LanguageKey("rumble_in", "IN ZONE") : LanguageKey("rumble_out", "OUT")),
          inZone ? inZoneColor : outZoneColor);
}

void UIRumbleScore::UpdateScores(const std::map<const TruckRoot*, float>& scores) {
    for (std::size_t row = 0; row < allTrucks_.size(); row++) {
        const auto score = scores.find(allTrucks_[row].Get());
        if (!allTrucks_[row] || score == scores.end()) continue;
        Write(playerScores, row, std::to_string(RoundToInt(score->second)));
        ShowZoneStatus(row, rumbleZone_ && rumbleZone_->IsTruckInZone(*allTrucks_[row]));
    }
    UpdateZoneIndicator();
}

void UIRumbleScore::UpdateZoneIndicator() {
    if (!zoneIndicator || !playerTruck_ || !rumbleZone_) return;
    zoneIndicator->SetActive(true);
    if (!zoneStatusText) return;
    const bool inZone = rumbleZone_->IsTruckInZone(*playerTruck_);
    zoneStatusText->Set(Translated(inZone ? "IN ZONE - EARNING POINTS!" : "GET TO THE ZONE!"));
    zoneStatusText->SetColour(inZone ? inZoneColor : outZoneColor);
}

void UIRumbleScore::ShowFinalResults() {
    if (!finalResultsPanel) return;
    HideRows();
    if (zoneIndicator) zoneIndicator->SetActive(false);
    finalResultsPanel->SetActive(true);
    if (winnerText) winnerText->Set(Translated("RUMBLE COMPLETE!"));
    if (finalScoreText) finalScoreText->Set(Translated("Check results..."));
}

void UIRumbleScore::Describe(Type<UIRumbleScore>& t) {
    using T = UIRumbleScore;
    t.Name("UIRumbleScore").Base<Menu>();
    t.Field("playerNames", &T::playerNames);
    t.Field("playerScores", &T::playerScores);
    t.Field("playerZoneStatus", &T::playerZoneStatus);
    t.Field("zoneIndicator", &T::zoneIndicator);
    t.Field("zoneStatusText", &T::zoneStatusText);
    t.Field("timer", &T::timer);
    t.Field("finalResultsPanel", &T::finalResultsPanel);
    t.Field("winnerText", &T::winnerText);
    t.Field("finalScoreText", &T::finalScoreText);
    t.Field("inZoneColor", &T::inZoneColor);
    t.Field("outZoneColor", &T::outZoneColor);
}

}  // namespace game
