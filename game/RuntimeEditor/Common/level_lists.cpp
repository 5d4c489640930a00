#include "game/RuntimeEditor/Common/level_lists.h"

#include "game/RuntimeEditor/Common/saving/scene_editor_save_data_helper.h"
#include "game/framework/localization/language.h"
#include "game/framework/ui/dialogs/dialog_util.h"
#include "game/ui/menus/menu_keys.h"

using namespace engine;

namespace KRB::RuntimeEditor::LevelLists {
namespace {

using Items = std::vector<UserInterface::Dialogs::ListSelectionItem>;

void Add(Items& items, const std::vector<LevelPtr>& levels, void (*chosen)(LevelPtr)) {
    for (const LevelPtr& level : levels) items.push_back({level->Name(), [level, chosen] { chosen(level); }});
}

void AddBrowser(Items& items) {
    items.push_back({Language::GetTranslation({"lvl_community_levels", "Levels of the community..."}),
                     [] { SayNotAvailable("COMMUNITY LEVELS"); }});
}

}  // namespace

void ChooseLevelToEdit() {
    const auto own = LocalLevels::All();
    if (own.empty()) return ChooseTemplate();
    Items items{{Language::GetTranslation({"lvl_new_level", "New level..."}), &ChooseTemplate}};
    Add(items, own, &SceneEditorSaveDataHelper::LoadLevel);
    AddBrowser(items);
    DialogUtil::ShowListSelectionDialog({"lvl_editor_title", "Level Editor"},
                                        {"lvl_choose_level", "Which level do you want to work on?"}, std::move(items));
}

void ChooseTemplate() {
    Items items;
    Add(items, LocalLevels::Templates(), &SceneEditorSaveDataHelper::LoadLevel);
    DialogUtil::ShowListSelectionDialog({"lvl_new_title", "New Level"},
                                        {"lvl_choose_template", "What do you want to begin with?"}, std::move(items));
}

}  // namespace KRB::RuntimeEditor::LevelLists
