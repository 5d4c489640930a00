#pragma once

#include "game/editor/runtime_scene_editor.h"
#include "game/modes/editor/game_mode_level_editor.h"
#include "game/modes/editor/saving/scene_editor_save_data_helper.h"
#include "game/modes/menus/game_mode_main_menu.h"
#include "tests/game/level_editor/level_fixture.h"

namespace game {

// Opens the editor as a player would.
class EditorTest : public LevelTest {
protected:
    EditorTest() {
        while (auto* entity = Find::First<RuntimeEntityBase>(Inactive::Include)) DestroyNow(&entity->GetObject());
    }

    static LevelPtr Template(std::string_view title) {
        const auto all = LocalLevels::Templates();
        return *std::ranges::find(all, title, &PublishedLevel::Name);
    }
    static SceneEditorSaveDataHelper& Editor() { return *SceneEditorSaveDataHelper::Instance(); }
    static std::string ModeName() { return GameModeMachine::Instance()->mode->typeName; }

    // `answer`: the button to press if a question comes up.
    static void Open(LevelPtr level, std::string_view answer = {}) {
        SceneEditorSaveDataHelper::LoadLevel(std::move(level));
        if (!answer.empty()) Answer(answer);
        Settle();
        Run(0.3);
    }
    static bool Shows(std::string_view text) {
        for (const UXMLDialog* dialog : Find::All<UXMLDialog>())
            if (dialog->IsWired() && !dialog->IsClosing())
                for (const auto& label : dialog->Root()->FindAll<doc::Text>())
                    if (label->Get().contains(text)) return true;
        return false;
    }
    static void Answer(std::string_view button) {
        for (int frame = 0; frame < 300 && !Shows(button); frame++) Frame();
        if (!Shows(button)) throw Error("Nobody offers " + std::string(button));
        Press(button);
        Run(0.3);
    }
};

}  // namespace game
