#include "game/shell/playtime_tracker.h"

#include <fmt/format.h>

#include "engine/core/log.h"
#include "engine/core/time.h"
#include "game/data/store/database.h"
#include "game/data/store/settings.h"

using namespace engine;

namespace game::PlaytimeTracker {
namespace {

constexpr float kSaveInterval = 5;  // seconds
constexpr auto kSetting = Database::SystemPropertyEnum::TotalPlaytime;

double _totalPlaytime = 0;  // a float would stop growing by frames after some days
float _timeSinceLastSave = 0;

void SaveToDatabase() {
    if (!Database::Opened() || Database::RevalidatePending()) return;
    try {
        Database::SetSystemProperty(kSetting, GetTotalPlaytime());
    } catch (const std::exception& e) {
        Log::Warning(std::string("[PlaytimeTracker] Playtime save skipped: ") + e.what());
    }
}

}  // namespace

void Initialize() {
    const auto stored = Database::GetSystemProperty(kSetting);
    _totalPlaytime = stored ? stored->valFloat : 0;
    _timeSinceLastSave = 0;
    Log::Info(stored ? fmt::format("[PlaytimeTracker] Loaded existing playtime: {:.1f}s ({:.1f} minutes)", _totalPlaytime,
                                   _totalPlaytime / 60)
                     : "[PlaytimeTracker] No existing playtime found. Starting fresh.");
}

void UpdatePlaytime() {
    _totalPlaytime += Time::Delta();
    _timeSinceLastSave += Time::Delta();
    if (_timeSinceLastSave < kSaveInterval) return;
    _timeSinceLastSave = 0;
    SaveToDatabase();
}

void ForceSave() {
    if (!Database::Opened()) return Log::Warning("[PlaytimeTracker] Database is closed. Cannot save playtime.");
    SaveToDatabase();
    Log::Info(fmt::format("[PlaytimeTracker] Force save completed. Total playtime: {:.1f}s", _totalPlaytime));
}

float GetTotalPlaytime() { return float(_totalPlaytime); }

}  // namespace game::PlaytimeTracker
