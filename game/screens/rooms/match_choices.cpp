#include "game/screens/rooms/match_choices.h"

#include <algorithm>

#include "engine/ui/doc/fields.h"
#include "game/data/records/level_asset.h"
#include "game/data/store/levels.h"
#include "game/framework/localization/language.h"
#include "game/framework/ui/dialogs/dialog_util.h"
#include "game/framework/ui/menu_keys.h"
#include "game/levels/files/local_levels.h"
#include "game/multiplayer/rooms/gamemodes.h"

using namespace engine;

namespace game {
namespace {

constexpr const char* kVisibility[] = {"PUBLIC", "PRIVATE"};
constexpr const char* kCustomMode = "SCRIPTED";

std::string Translated(std::string_view text) { return Language::GetTranslation({text, text}); }

std::vector<std::string> RunModes() {
    std::vector<std::string> labels;
    for (const RunModeChoice& mode : kRunModes) labels.push_back(Translated(mode.label));
    return labels;
}

struct Place {
    std::string id, name, label;
};
std::vector<Place> PlacesFor(const MultiplayerGamemodeData& mode) {
    std::vector<Place> places;
    if (mode.onPlayersLevels) {
        for (const LevelPtr& level : LocalLevels::All())
            if (std::ranges::count(LocalLevels::ModesOf(*level), kCustomMode))
                places.push_back({LocalLevels::IdOf(*level), level->Name(), level->Name()});
    } else {
        for (const LevelAsset& asset : Database::Levels())
            places.push_back({"LEGACY", std::to_string(asset.oid), asset.levelName});
    }
    return places;
}

std::size_t Chosen(doc::Element& root, const char* name) {
    return std::size_t(std::max(root.Find<doc::Dropdown>(name)->Index(), 0));
}

const MultiplayerGamemodeData& ChosenMode(doc::Element& root) {
    return FusionGamemodes::All()[std::min(Chosen(root, "gamemode"), FusionGamemodes::All().size() - 1)];
}

void OfferPlaces(doc::Element& root, const std::string& id, const std::string& name) {
    const std::vector<Place> places = PlacesFor(ChosenMode(root));
    const auto level = root.Find<doc::Dropdown>("level");
    std::vector<std::string> labels;
    for (const Place& place : places) labels.push_back(place.label);
    level->SetChoices(std::move(labels));
    const auto chosen = std::ranges::find_if(places, [&](const Place& one) { return one.id == id && one.name == name; });
    level->Choose(chosen == places.end() ? 0 : int(chosen - places.begin()));
    ShowElement(root, "runMode", ChosenMode(root).key == "freestyle");
}

}  // namespace

std::string MatchChoices::LevelTitle(const std::string& levelId, const std::string& levelName) {
    const LevelAsset* const asset = levelId == "LEGACY" ? Database::Level(std::atoi(levelName.c_str())) : nullptr;
    return asset ? asset->levelName : levelName;
}

std::string MatchChoices::GamemodeTitle(std::string_view key) { return Translated(FusionGamemodes::Get(key).name); }

std::string MatchChoices::RunModeTitle(std::string_view key) {
    const auto found = std::ranges::find(kRunModes, key, &RunModeChoice::key);
    return RunModes()[found == std::end(kRunModes) ? 0 : std::size_t(found - std::begin(kRunModes))];
}

void MatchChoices::Fill(doc::Element& root, const MultiplayerLobbyManager::Settings& now) {
    const auto visibility = root.Find<doc::Dropdown>("visibility"), gamemode = root.Find<doc::Dropdown>("gamemode"),
               runMode = root.Find<doc::Dropdown>("runMode");
    visibility->SetChoices(
        {Language::GetTranslation({"public_label", "Public"}), Language::GetTranslation({"private_label", "Private"})});
    visibility->Choose(now.visibility == kVisibility[1]);
    runMode->SetChoices(RunModes());
    const auto mode = std::ranges::find(kRunModes, now.runMode, &RunModeChoice::key);
    runMode->Choose(mode == std::end(kRunModes) ? 0 : int(mode - std::begin(kRunModes)));

    std::vector<std::string> gamemodes;
    for (const MultiplayerGamemodeData& each : FusionGamemodes::All()) gamemodes.push_back(Translated(each.name));
    const bool isNew = gamemode->Choices().empty();
    gamemode->SetChoices(std::move(gamemodes));
    gamemode->Choose(int(&FusionGamemodes::Get(now.gamemode) - FusionGamemodes::All().data()));
    if (isNew) gamemode->On<doc::Changed<std::string>>([&root](doc::Changed<std::string>&) { OfferPlaces(root, "", ""); });
    OfferPlaces(root, now.levelId, now.levelName);
}

bool MatchChoices::HasLevel(doc::Element& root) {
    if (!PlacesFor(ChosenMode(root)).empty()) return true;
    DialogUtil::ShowInfoDialog(
        {"mp_no_custom_level", "Build a level with a custom mode first: LEVEL EDITOR, then Modes, then Custom."});
    return false;
}

MultiplayerLobbyManager::Settings MatchChoices::Read(doc::Element& root) {
    const MultiplayerGamemodeData& mode = ChosenMode(root);
    const std::vector<Place> places = PlacesFor(mode);
    MultiplayerLobbyManager::Settings settings{kVisibility[Chosen(root, "visibility")], std::string(mode.key),
                                               kRunModes[Chosen(root, "runMode")].key};
    if (const std::size_t level = Chosen(root, "level"); level < places.size())
        settings.levelId = places[level].id, settings.levelName = places[level].name;
    return settings;
}

}  // namespace game
