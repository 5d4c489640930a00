#include "game/screens/rooms/match_choices.h"

#include <algorithm>
#include <any>

#include "engine/ui/doc/fields.h"
#include "game/data/records/level_asset.h"
#include "game/data/store/levels.h"
#include "game/framework/core/online_chat.h"
#include "game/framework/localization/language.h"
#include "game/framework/ui/dialogs/dialog_util.h"
#include "game/framework/ui/menu_keys.h"
#include "game/framework/util/profanity_filter.h"
#include "game/levels/files/local_levels.h"
#include "game/multiplayer/rooms/gamemodes.h"
#include "game/online/levels/published_level.h"
#include "game/screens/levels/level_browser_controller.h"
#include "game/screens/rooms/level_picture.h"

using namespace engine;

namespace game {
namespace {

constexpr const char* kVisibility[] = {"PUBLIC", "PRIVATE"};
constexpr const char *kArena = "LEGACY", *kBrowse = "BROWSE";  // entries that stand in the place of a level's id

std::string Translated(std::string_view text) { return Language::GetTranslation({text, text}); }

std::vector<std::string> RunModes() {
    std::vector<std::string> labels;
    for (const RunModeChoice& mode : kRunModes) labels.push_back(Translated(mode.label));
    return labels;
}

struct Place {
    std::string id, name, label;
    int maxPlayers = 0;
};
struct Found : Place {  // a level that was found in the level store
    std::string_view mode;
};

int MostOn(const PublishedLevel& level, const MultiplayerGamemodeData& mode) {
    return mode.MaxPlayersFor(level.GameModeData()[mode.onLevels].Int());
}

// The name in the list. If the level has modes of its own, the first one is played, so it is named.
std::string LabelFor(const PublishedLevel& level, const MultiplayerGamemodeData& mode) {
    const auto own = mode.onLevels == "SCRIPTED" ? level.ScriptedModeNames() : std::vector<std::string>();
    return own.empty() || own.front().empty() ? level.Name() : level.Name() + ": " + own.front();
}

// A published level is named by its number in the store, so that it can be found even when the founder has left the room.
std::string IdForAll(const PublishedLevel& level) {
    const std::string published = LocalLevels::StoreIdOf(level);
    return published.empty() ? LocalLevels::IdOf(level) : published;
}

bool IsOwn(const std::string& id) {
    return std::ranges::any_of(LocalLevels::All(), [&](const LevelPtr& level) { return IdForAll(*level) == id; });
}

// The places that can be chosen: the way to the level store, the level that was found there, and the player's own levels
// that have this mode. Modes of the career can also be played in arenas.
std::vector<Place> PlacesFor(const MultiplayerGamemodeData& mode, const doc::Element& field) {
    std::vector<Place> places;
    places.push_back({kBrowse, "", Translated("PLAYERS' LEVELS..."), mode.maxPlayers});
    const auto* found = std::any_cast<Found>(&field.data);
    if (found && found->mode != mode.key) found = nullptr;
    if (found) places.push_back(*found);
    for (const LevelPtr& level : LocalLevels::Listed())
        if (const std::string id = IdForAll(*level);
            std::ranges::count(LocalLevels::ModesOf(*level), mode.onLevels) && !(found && found->id == id))
            places.push_back({id, level->Name(), LabelFor(*level, mode), MostOn(*level, mode)});
    if (mode.inArenas)
        for (const LevelAsset& asset : Database::Levels())
            places.push_back({kArena, std::to_string(asset.oid), asset.levelName, mode.maxPlayers});
    return places;
}

std::size_t Chosen(doc::Element& root, const char* name) {
    return std::size_t(std::max(root.Find<doc::Dropdown>(name)->Index(), 0));
}

using Modes = std::vector<const MultiplayerGamemodeData*>;  // the field "gamemode" holds them, in its order

const MultiplayerGamemodeData& ChosenMode(doc::Element& root) {
    const auto& offered = std::any_cast<const Modes&>(root.Find("gamemode")->data);
    return *offered[std::min(Chosen(root, "gamemode"), offered.size() - 1)];
}

// Shows the chosen level.
void ShowPicture(doc::Element& root) {
    const auto box = root.Find("chosen-picture");
    if (!box->data.has_value()) box->data = std::make_shared<LevelPicture>();
    const auto settings = MatchChoices::Read(root);
    std::any_cast<std::shared_ptr<LevelPicture>&>(box->data)->Show(*box, settings.levelId, settings.levelName);
}

void OfferPlaces(doc::Element& root, const std::string& id, const std::string& name) {
    const auto level = root.Find<doc::Dropdown>("level");
    const std::vector<Place> places = PlacesFor(ChosenMode(root), *level);
    std::vector<std::string> labels;
    for (const Place& place : places) labels.push_back(place.label);
    level->SetChoices(std::move(labels));
    auto chosen = std::ranges::find_if(places, [&](const Place& one) { return one.id == id && one.name == name; });
    if (chosen == places.end()) chosen = std::ranges::find(places, kArena, &Place::id);
    if (chosen == places.end()) chosen = std::ranges::find_if(places, [](const Place& one) { return one.id != kBrowse; });
    if (chosen == places.end()) level->SetQuietly("");
    else level->Choose(int(chosen - places.begin()));
    ShowElement(root, "runMode", ChosenMode(root).key == "freestyle");
    ShowPicture(root);
}

void BrowseLevels(doc::Element& root, const std::string& before) {
    root.Find<doc::Dropdown>("level")->SetQuietly(before);
    const std::string_view chosen = ChosenMode(root).key;
    LevelBrowserController::CreateForMode(
        chosen == "dragrace"    ? LevelQuery::DRAGRACE
        : chosen == "freestyle" ? LevelQuery::FREESTYLE
                                : LevelQuery::SCRIPTED,
        [held = std::weak_ptr(root.shared_from_this())](const HeldLevel& level) {
            const auto root = held.lock();
            if (!root || !level) return;
            const MultiplayerGamemodeData& mode = ChosenMode(*root);
            if (!level->GameModeData().Has(mode.onLevels))
                return DialogUtil::ShowInfoDialog(
                    mode.key == "dragrace"
                        ? LanguageKey("mp_level_no_drag", "This level has no drag race, so a match cannot be driven on it.")
                    : mode.key == "freestyle"
                        ? LanguageKey("mp_level_no_freestyle",
                                      "This level has no freestyle mode, so a match cannot be driven on it.")
                        : LanguageKey("mp_level_no_custom", "This level has no game mode of its own."));
            const std::string id = IdForAll(*level);
            root->Find("level")->data = Found{{id, level->Name(), LabelFor(*level, mode), MostOn(*level, mode)}, mode.key};
            OfferPlaces(*root, id, level->Name());
        },
        {"lvl_use_template", "USE"});
}

}  // namespace

std::string MatchChoices::LevelTitle(const std::string& levelId, const std::string& levelName,
                                     const std::string& published) {
    const LevelAsset* const asset = levelId == kArena ? Database::Level(std::atoi(levelName.c_str())) : nullptr;
    return asset ? asset->levelName : LocalProfanityFilter::CleanName(OnlineChat::IsAllowed() ? levelName : published);
}

std::string MatchChoices::GamemodeTitle(std::string_view key) { return Translated(FusionGamemodes::Get(key).name); }

std::string MatchChoices::RulesTitle(std::string_view mode, std::string_view runMode, const std::string& ownMode) {
    if (mode == "freestyle") return RunModeTitle(runMode);
    return mode == "scripted" && !ownMode.empty() ? ownMode : GamemodeTitle(mode);
}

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

    Modes modes;
    std::vector<std::string> gamemodes;
    const MultiplayerGamemodeData* const played = &FusionGamemodes::Get(now.gamemode);
    for (const MultiplayerGamemodeData& each : FusionGamemodes::All())
        if (each.IsUnlocked() || &each == played) modes.push_back(&each), gamemodes.push_back(Translated(each.name));
    const int chosen = int(std::ranges::find(modes, played) - modes.begin());
    gamemode->data = std::move(modes);
    const bool isNew = gamemode->Choices().empty();
    gamemode->SetChoices(std::move(gamemodes));
    gamemode->Choose(chosen);
    const auto level = root.Find<doc::Dropdown>("level");
    if (isNew) {
        gamemode->On<doc::Changed<std::string>>([&root](doc::Changed<std::string>&) { OfferPlaces(root, "", ""); });
        level->On<doc::Changed<std::string>>([&root, field = level.get()](doc::Changed<std::string>& change) {
            const auto places = PlacesFor(ChosenMode(root), *field);
            if (const int chosen = field->Index(); chosen >= 0 && places.at(std::size_t(chosen)).id == kBrowse)
                BrowseLevels(root, change.before);
            else ShowPicture(root);
        });
    }
    // The room may have a level that belongs to somebody who has left.
    if (!now.levelId.empty() && now.levelId != kArena && (played->inArenas || !IsOwn(now.levelId)))
        level->data = Found{{now.levelId, now.levelName, now.levelName, now.maxPlayers}, played->key};
    OfferPlaces(root, now.levelId, now.levelName);
}

bool MatchChoices::HasLevel(doc::Element& root) {
    if (root.Find<doc::Dropdown>("level")->Index() >= 0) return true;
    DialogUtil::ShowInfoDialog({"mp_choose_custom_level",
                                "Choose a level that has a game mode of its own. PLAYERS' LEVELS... leads to those of "
                                "others; you give one to yours in the level editor, under MODES."});
    return false;
}

MultiplayerLobbyManager::Settings MatchChoices::Read(doc::Element& root) {
    const MultiplayerGamemodeData& mode = ChosenMode(root);
    const std::vector<Place> places = PlacesFor(mode, *root.Find("level"));
    MultiplayerLobbyManager::Settings settings{kVisibility[Chosen(root, "visibility")], std::string(mode.key),
                                               kRunModes[Chosen(root, "runMode")].key};
    if (const std::size_t level = Chosen(root, "level"); level < places.size())
        settings.levelId = places[level].id, settings.levelName = places[level].name,
        settings.maxPlayers = places[level].maxPlayers;
    return settings;
}

}  // namespace game
