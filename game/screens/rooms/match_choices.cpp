#include "game/screens/rooms/match_choices.h"

#include <algorithm>

#include "engine/ui/doc/fields.h"
#include "game/data/records/level_asset.h"
#include "game/data/store/levels.h"
#include "game/framework/localization/language.h"
#include "game/multiplayer/rooms/gamemodes.h"

using namespace engine;

namespace game {
namespace {

constexpr const char* kVisibility[] = {"PUBLIC", "PRIVATE"};

std::vector<std::string> RunModes() {
    std::vector<std::string> labels;
    for (const RunModeChoice& mode : kRunModes) labels.push_back(Language::GetTranslation({mode.label, mode.label}));
    return labels;
}

}  // namespace

std::string MatchChoices::LevelTitle(int level) {
    const LevelAsset* const asset = Database::Level(level);
    return asset ? asset->levelName : std::to_string(level);
}

std::string MatchChoices::RunModeTitle(std::string_view key) {
    const auto found = std::ranges::find(kRunModes, key, &RunModeChoice::key);
    return RunModes()[found == std::end(kRunModes) ? 0 : std::size_t(found - std::begin(kRunModes))];
}

void MatchChoices::Fill(doc::Element& root, const MultiplayerLobbyManager::Settings& now) {
    const auto visibility = root.Find<doc::Dropdown>("visibility"), runMode = root.Find<doc::Dropdown>("runMode"),
               level = root.Find<doc::Dropdown>("level");
    visibility->SetChoices(
        {Language::GetTranslation({"public_label", "Public"}), Language::GetTranslation({"private_label", "Private"})});
    visibility->Choose(now.visibility == kVisibility[1]);
    runMode->SetChoices(RunModes());
    const auto mode = std::ranges::find(kRunModes, now.runMode, &RunModeChoice::key);
    runMode->Choose(mode == std::end(kRunModes) ? 0 : int(mode - std::begin(kRunModes)));
    std::vector<std::string> levels;
    for (const LevelAsset& asset : Database::Levels()) levels.push_back(asset.levelName);
    level->SetChoices(std::move(levels));
    const auto& all = Database::Levels();
    const auto chosen = std::ranges::find(all, now.level, &LevelAsset::oid);
    level->Choose(chosen == all.end() ? 0 : int(chosen - all.begin()));
}

MultiplayerLobbyManager::Settings MatchChoices::Read(doc::Element& root) {
    const auto index = [&](const char* name) { return std::size_t(std::max(root.Find<doc::Dropdown>(name)->Index(), 0)); };
    return {kVisibility[index("visibility")], kRunModes[index("runMode")].key, Database::Levels()[index("level")].oid};
}

}  // namespace game
