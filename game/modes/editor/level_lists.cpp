#include "game/modes/editor/level_lists.h"

#include <algorithm>

#include "game/framework/localization/language.h"
#include "game/framework/ui/dialogs/dialog_util.h"
#include "game/framework/util/words.h"
#include "game/levels/files/level_copies.h"
#include "game/levels/gamemodes/game_mode_data.h"
#include "game/modes/editor/saving/scene_editor_save_data_helper.h"
#include "game/modes/levels/game_mode_community_play.h"
#include "game/online/backend/ownership.h"
#include "game/online/levels/file_images.h"
#include "game/screens/leagues/level_group_browser_menu.h"
#include "game/screens/levels/community_level_play_controller.h"
#include "game/screens/levels/level_browser_controller.h"
#include "game/screens/levels/level_views.h"
#include "game/shell/game_mode_machine.h"

using namespace engine;

namespace game::LevelLists {
namespace {

using Items = std::vector<ListSelectionItem>;

void Add(Items& items, const std::vector<LevelPtr>& levels, void (*chosen)(LevelPtr)) {
    for (const LevelPtr& level : levels)
        items.push_back({.displayName = level->Name(),
                         .onSelected = [level, chosen] { chosen(level); },
                         .description = LocalLevelText(*level)});
}

LanguageKey NameOf(const LevelAutosave::Unsaved& unsaved) {
    const std::string& from = unsaved.level->Name();
    return from.empty() ? LanguageKey("lvl_new_title", "New Level") : LanguageKey::FromData(from);
}

// New levels that were closed unsaved.
void AddUnsaved(Items& items, const std::function<void(const LevelAutosave::Unsaved&)>& chosen) {
    for (const LevelAutosave::Unsaved& unsaved : LevelAutosave::AllUnsaved())
        items.push_back(
            {.displayName = Language::GetTranslation(LanguageKey("lvl_not_saved", "Not saved: {0}").With(NameOf(unsaved))),
             .onSelected = [unsaved, chosen] { chosen(unsaved); },
             .description = DateText(unsaved.file.LastWriteTimeUtc())});
}
void GoOnWith(const LevelAutosave::Unsaved& unsaved) { SceneEditorSaveDataHelper::LoadLevel(unsaved.level); }

// The levels that the present player may delete.
std::vector<LevelPtr> Deletable() {
    std::vector<LevelPtr> levels = LocalLevels::All();
    std::erase_if(levels, [](const LevelPtr& level) { return !LocalLevels::IsTheirs(*level); });
    return levels;
}

// The path of the texture that shows a template.
std::string PictureOf(const PublishedLevel& level) {
    const auto file = level["Screenshot"].To<Parse::File>();
    if (!file || !file->url.starts_with(ParseFileImageSourceUtil::kShipped)) return "";
    return file->url.substr(ParseFileImageSourceUtil::kShipped.size(),
                            file->url.rfind('.') - ParseFileImageSourceUtil::kShipped.size());
}

Task<> BrowseOwnLevels() {
    if (const bool signedIn = co_await RequireUser(); signedIn)
        LevelBrowserController::CreateLevelEditorMenu(&SceneEditorSaveDataHelper::LoadLevel);
}

void AddOwnLevelsOnline(Items& items) {
    items.push_back(
        {Language::GetTranslation({"lvl_own_online", "My levels online..."}), [] { BrowseOwnLevels().Forget(); }});
}

void ChooseMode(LevelPtr level) {
    std::vector<std::string> tags = LocalLevels::ModesOf(*level);
    if (tags.empty()) tags = {"FREEROAM"};
    Items items;
    for (const std::string& tag : tags)
        items.push_back({Language::GetTranslation(GameModeData::NameIn(*level, tag)), [level, tag] {
                             GameModeMachine::Instance()->SetMode(std::make_shared<GameModeCommunityPlay>(level, tag));
                         }});
    if (items.size() == 1) return items.front().onSelected();
    DialogUtil::ShowListSelectionDialog(LanguageKey::Raw(EscapeRichText(level->Name())),
                                        {"lvl_choose_mode", "In which game mode?"}, std::move(items));
}

void BrowseLevelsToPlay() {
    LevelBrowserController::Create([](LevelPtr level) {
        if (LocalLevels::IsLocal(*level)) ChooseMode(std::move(level));
        else CommunityLevelPlayController::InitializeGamemodeMenu(std::move(level), &BrowseLevelsToPlay);
    });
}

const LanguageKey kDeleteQuestion("lvl_delete_question", "Delete \"{0}\" from this machine? This cannot be undone.");

void AskToDelete(LevelPtr level) {
    const LanguageKey everywhere(
        "lvl_delete_everywhere",
        "Delete \"{0}\" from this machine and your account? What was published or has a note stays online.");
    DialogUtil::ShowLossDialog((LocalLevels::IsForAccount(*level) ? everywhere : kDeleteQuestion).With(level->Name()),
                               [level] {
                                   LevelAutosave::Discard(*level);
                                   LocalLevels::Delete(*level);
                                   LevelCopies::Compare().Forget();
                               },
                               {"lvl_delete", "Delete"});
}

void AskToDeleteUnsaved(const LevelAutosave::Unsaved& unsaved) {
    DialogUtil::ShowLossDialog(LanguageKey(kDeleteQuestion).With(NameOf(unsaved)),
                               [unsaved] { LevelAutosave::Delete(unsaved); }, {"lvl_delete", "Delete"});
}

void ChooseLevelToDelete() {
    Items items;
    AddUnsaved(items, &AskToDeleteUnsaved);
    Add(items, Deletable(), &AskToDelete);
    DialogUtil::ShowListSelectionDialog({"lvl_delete_title", "Delete a Level"},
                                        {"lvl_choose_to_delete", "Which level do you want to delete?"}, std::move(items));
}

// Enter leaves the levels with their maker.
void AskWhoseLevels(const std::string& namesake) {
    const auto answered = [namesake](void (*note)(const std::string&)) {
        return [namesake, note] { note(namesake), ChooseLevelToEdit(); };
    };
    DialogUtil::ShowTwoChoiceAndCancelDialog(
        {"lvl_editor_title", "Level Editor"},
        LanguageKey("lvl_whose", "{0} has built levels on this machine. If that was you, you get copies of them.")
            .With(EscapeRichText(Ownership::NameOf(namesake))),
        {"lvl_somebody_else", "Somebody else"},
        answered([](const std::string& other) { Ownership::NoteStranger(Ownership::Player(), other); }),
        {"lvl_was_me", "That was me"}, answered(&LocalLevels::TakeOverLevelsOf));
}

}  // namespace

void ReopenPendingLevel() {
    using Panel = CommunityLevelPlayController;
    const LevelPtr level = std::exchange(Panel::pendingGamemodeSelect, nullptr);
    const std::string message = std::exchange(Panel::pendingGamemodeMessage, "");
    if (!level) return;
    if (LocalLevels::IsLocal(*level)) ChooseMode(level);
    else Panel::InitializeGamemodeMenu(level, &BrowseLevelsToPlay);
    if (!message.empty()) DialogUtil::ShowInfoDialog(LanguageKey::Raw(message));
}

void ChooseWhatToEdit() {
    if (!HasBackend()) return ChooseLevelToEdit();  // leagues need a server
    Items items{{Language::GetTranslation({"lvl_own_list", "My levels..."}), &ChooseLevelToEdit},
                {Language::GetTranslation({"league_own_list", "My leagues..."}),
                 [] { LevelGroupBrowserMenu::CreateLevelEditorMenu(); }}};
    DialogUtil::ShowListSelectionDialog({"lvl_editor_title", "Level Editor"},
                                        {"lvl_or_league", "Do you want to edit a level or a league?"}, std::move(items));
}

void ChooseLevelToEdit() {
    if (const std::string namesake = LocalLevels::Namesake(); !namesake.empty()) return AskWhoseLevels(namesake);
    const auto all = LocalLevels::Listed();
    Items unsaved;
    AddUnsaved(unsaved, &GoOnWith);
    if (all.empty() && unsaved.empty() && !HasBackend()) return ChooseTemplate();
    Items items{{Language::GetTranslation({"lvl_new_level", "New level..."}), &ChooseTemplate}};
    std::ranges::move(unsaved, std::back_inserter(items));
    Add(items, all, &SceneEditorSaveDataHelper::LoadLevel);
    if (items.size() > 1 + all.size() || !Deletable().empty())
        items.push_back({Language::GetTranslation({"lvl_delete_level", "Delete a level..."}), &ChooseLevelToDelete});
    AddOwnLevelsOnline(items);
    DialogUtil::ShowListSelectionDialog({"lvl_editor_title", "Level Editor"},
                                        {"lvl_choose_level", "Which level do you want to work on?"}, std::move(items));
}

void ChooseLevelToPlay() {
    if (HasBackend()) return BrowseLevelsToPlay();
    Items items;
    Add(items, LocalLevels::Listed(), &ChooseMode);
    const LanguageKey message =
        items.empty() ? LanguageKey("lvl_none_yet", "Levels that you build in the level editor will be listed here.")
                      : LanguageKey("lvl_choose_to_play", "Which level do you want to play?");
    items.push_back(
        {Language::GetTranslation({"lvl_community_levels", "Levels of the community..."}), [] { RequireBackend(); }});
    DialogUtil::ShowListSelectionDialog({"lvl_play_title", "Your Levels"}, message, std::move(items));
}

void ChooseTemplate() {
    Items items;
    for (const LevelPtr& level : LocalLevels::Templates())
        items.push_back({.displayName = Language::GetTranslation(LanguageKey::FromData(level->Name())),
                         .onSelected = [level] { SceneEditorSaveDataHelper::LoadLevel(level); },
                         .picture = PictureOf(*level)});
    if (HasBackend())
        items.push_back({Language::GetTranslation({"lvl_community_templates", "Templates of the community..."}),
                         [] { LevelBrowserController::CreateTemplatesMenu(&SceneEditorSaveDataHelper::LoadLevel); }});
    DialogUtil::ShowListSelectionDialog({"lvl_new_title", "New Level"},
                                        {"lvl_choose_template", "What do you want to begin with?"}, std::move(items));
}

}  // namespace game::LevelLists
