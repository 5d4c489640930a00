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

namespace KRB::OnlineLevelStore {

using enum RolloverCadence;

static const LanguageKey kCancel{"menu_cancel", "Cancel"};

LevelSettingsTab::LevelSettingsTab(doc::Element& root, std::shared_ptr<PublishedLevel> level, Changed changed)
    : panel_(root.Find("season-settings")),
      cadences_(root.Find<doc::Dropdown>("cadence")),
      m_level(std::move(level)),
      m_season(RolloverSettings::FromLevel(*m_level)),
      changed_(std::move(changed)) {
    panel_->Class("hidden", m_level->Id().empty() || !m_level->IsOwnedByUser());
    Render();
}

void LevelSettingsTab::Render() {
    const bool running = m_season.PeriodStartUtc.has_value();
    ShowElement(*panel_, "cadence", running);
    ShowElement(*panel_, "make-seasonal", !running);
    std::vector<std::string> names;
    for (const RolloverCadence cadence : {Monthly, Quarterly, Yearly, Unlimited, Hourly})
        if (cadence != Hourly || m_season.Cadence == Hourly || ParseAccountAPI::UserHasAdminPrivileges())
            names.push_back(Language::GetTranslation(NameOf(cadence)));
    cadences_->SetChoices(names);
    cadences_->SetQuietly(names[std::size_t(m_season.Cadence)]);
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
    DialogUtil::ShowConfirmationDialog(question.With(EscapeRichText(m_level->Name())),
                                       WhileAlive([this] { Change(Quarterly); }),
                                       {"lb_rollover_switch", "SWITCH TO SEASONAL"}, kCancel);
}

void LevelSettingsTab::RequestCadence() {
    const auto cadence = RolloverCadence(cadences_->Index());
    if (!m_season.EndsSeasonNow(cadence)) return Change(cadence);
    DialogUtil::ShowConfirmationDialog(
        {"lb_rollover_cadence_ends_season_confirm", "Changing this will end the current season now. Continue?"},
        WhileAlive([this, cadence] { Change(cadence); }), {}, kCancel, WhileAlive([this] { Render(); }));
}

Task<> LevelSettingsTab::ChangeSeasons(RolloverCadence cadence) {
    if (m_season.Seasonal && m_season.Cadence == cadence) co_return;
    panel_->Enable(false);
    const engine::List<std::string> ids{m_level->Id()};
    const auto answer = co_await Leaderboards::SetLevelLeaderboardSeasons(ids, cadence);
    panel_->Enable(true);
    if (answer.Success() && !answer.Value().empty()) {
        m_season = answer.Value().front();
        m_level->ApplySavedSeason(m_season);
        changed_(m_season);
    } else {
        DialogUtil::ShowReportableError(
            {"lb_rollover_save_failed", "Couldn't update the leaderboard settings. Please try again later."},
            answer.Typeless(), fmt::format("SetLevelLeaderboardSeasons {} -> {}", m_level->Id(), WireTextOf(cadence)));
    }
    Render();
}

}  // namespace KRB::OnlineLevelStore
