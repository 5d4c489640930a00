#include "game/screens/levels/leaderboards/level_settings_tab.h"

#include <fmt/format.h>

#include "game/framework/localization/language.h"
#include "game/framework/ui/dialogs/dialog_util.h"
#include "game/framework/ui/menu_keys.h"
#include "game/framework/util/words.h"
#include "game/online/backend/account.h"
#include "game/online/levels/boards/leaderboards.h"
#include "game/screens/levels/leaderboards/season_labels.h"

using namespace engine;

namespace game {

using enum RolloverCadence;

static const LanguageKey kCancel{"menu_cancel", "Cancel"};

LevelSettingsTab::LevelSettingsTab(doc::Element& root, std::shared_ptr<PublishedLevel> level, Changed changed)
    : panel_(root.Find("season-settings")),
      cadences_(root.Find<doc::Dropdown>("cadence")),
      level_(std::move(level)),
      season_(RolloverSettings::FromLevel(*level_)),
      changed_(std::move(changed)) {
    panel_->Class("hidden", level_->Id().empty() || !level_->IsOwnedByUser());
    Render();
}

void LevelSettingsTab::Render() {
    const bool running = season_.periodStartUtc.has_value();
    ShowElement(*panel_, "cadence", running);
    ShowElement(*panel_, "make-seasonal", !running);
    std::vector<std::string> names;
    for (const RolloverCadence cadence : {Monthly, Quarterly, Yearly, Unlimited, Hourly})
        if (cadence != Hourly || season_.cadence == Hourly || ParseAccountAPI::UserHasAdminPrivileges())
            names.push_back(Language::GetTranslation(NameOf(cadence)));
    cadences_->SetChoices(names);
    cadences_->SetQuietly(names[std::size_t(season_.cadence)]);
}

std::function<void()> LevelSettingsTab::WhileAlive(std::function<void()> call) {
    return [self = weak_from_this(), call = std::move(call)] {
        if (!self.expired()) call();
    };
}

void LevelSettingsTab::MakeSeasonal() {
    const LanguageKey question(
        "lb_rollover_switch_confirm",
        "Switch {0} to a seasonal leaderboard? This can't be undone. Current scores stay viewable as the All-time board.");
    DialogUtil::ShowLossDialog(question.With(EscapeRichText(level_->Name())), WhileAlive([this] { Change(Quarterly); }),
                               {"lb_rollover_switch", "SWITCH TO SEASONAL"}, kCancel);
}

void LevelSettingsTab::RequestCadence() {
    const auto cadence = RolloverCadence(cadences_->Index());
    if (!season_.EndsSeasonNow(cadence)) return Change(cadence);
    DialogUtil::ShowLossDialog(
        {"lb_rollover_cadence_ends_season_confirm", "Changing this will end the current season now. Continue?"},
        WhileAlive([this, cadence] { Change(cadence); }), {}, kCancel, WhileAlive([this] { Render(); }));
}

Task<> LevelSettingsTab::ChangeSeasons(RolloverCadence cadence) {
    if (season_.seasonal && season_.cadence == cadence) co_return;
    panel_->Enable(false);
    const engine::List<std::string> ids{level_->Id()};
    const auto answer = co_await Leaderboards::SetLevelLeaderboardSeasons(ids, cadence);
    panel_->Enable(true);
    if (answer.Success() && !answer.Value().empty()) {
        season_ = answer.Value().front();
        level_->ApplySavedSeason(season_);
        changed_(season_);
    } else {
        DialogUtil::ShowReportableError(
            {"lb_rollover_save_failed", "Couldn't update the leaderboard settings. Please try again later."},
            answer.Typeless(), fmt::format("SetLevelLeaderboardSeasons {} -> {}", level_->Id(), WireTextOf(cadence)));
    }
    Render();
}

}  // namespace game
