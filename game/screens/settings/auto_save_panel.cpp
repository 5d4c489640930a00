#include "game/screens/settings/auto_save_panel.h"

#include "engine/core/log.h"
#include "engine/types/type.h"
#include "game/data/store/cloud_save_controller.h"
#include "game/framework/localization/composite_format.h"
#include "game/framework/localization/language.h"
#include "game/screens/social/load_saved_data_ui.h"
#include "game/shell/game_mode_machine.h"

using namespace engine;

namespace game {

void AutoSaveUI::OnStart() { toggled_ = toggleButton->changed.Add(&CloudSaveController::EnableAutoSave); }

void AutoSaveUI::OnEnable() {
    RefreshToggleState();
    refreshing_ = RefreshTimestampDisplayAsync();
}

void AutoSaveUI::RefreshToggleState() { toggleButton->Set(CloudSaveController::IsAutoSaveEnabled()); }

void AutoSaveUI::SaveData() {
    CloudSaveController::Save();
    refreshing_ = RefreshTimestampDisplayAsync(2);  // looks again by itself, since saving doesn't tell when it is done
}

void AutoSaveUI::LoadData() { LoadSavedDataUI::LoadData(); }

void AutoSaveUI::Show(std::string date, std::string time) {
    updateSaveDateStamp.Raise(date);
    updateSaveTimeStamp.Raise(time);
}

Task<> AutoSaveUI::RefreshTimestampDisplayAsync(double after) {
    if (after > 0) co_await GameSeconds(after, Life());
    Show("Loading...");
    try {
        std::optional<DateTime> saved;
        if (auto* machine = GameModeMachine::Instance())
            saved = co_await machine->nativePlatform.GetMostRecentSaveTimestamp();
        if (IsDestroyed()) co_return;
        if (!saved) co_return Show("NEVER");
        const auto text = [&](const char* format) {
            return FormatDate(saved->Local(), format, Language::FormattingCulture());
        };
        Show("LAST SAVE: " + text("d"), "TIME: " + text("t"));
    } catch (const std::exception& failure) {
        Log::Error(std::string("Failed to refresh timestamp: ") + failure.what());
        Show("ERROR");
    }
}

void AutoSaveUI::Describe(Type<AutoSaveUI>& t) {
    t.Name("AutoSaveUI").Base<Behaviour>();
    t.Field("m_updateSaveDateStamp", &AutoSaveUI::updateSaveDateStamp);
    t.Field("m_updateSaveTimeStamp", &AutoSaveUI::updateSaveTimeStamp);
    t.Field("m_toggleButton", &AutoSaveUI::toggleButton);
    t.Method("SaveData", &AutoSaveUI::SaveData);
    t.Method("LoadData", &AutoSaveUI::LoadData);
}

}  // namespace game
