#pragma once

#include <optional>

#include "engine/scene/scenes.h"
#include "game/levels/files/local_levels.h"
#include "game/shell/game_mode_base.h"

namespace game {

// The scene that all players' levels are built on, for the modes that edit and play them.
namespace LevelEditorScene {

engine::Task<engine::Scene> Open();  // loads it beside the open scenes, and makes it the active one
void Deactivate();                   // makes the menu's scene active again, so that new dialogs outlast this one
engine::Task<> Close();
void ShowSpriteMenus(bool);  // their camera is off while a level is edited

}  // namespace LevelEditorScene

// The player builds a level. The editor does all the work; this opens it, and leads home when it closes.
class GameModeLevelEditor final : public GameModeBase {
public:
    // A level of the player's, a template, or null for the bare scene. The promise is kept when the level stands.
    explicit GameModeLevelEditor(LevelPtr publishedLevel, std::optional<engine::Promise<bool>> loadedLevel = {});

    engine::Task<> Open(GameModeMachine&) override;
    void Loaded(GameModeMachine&) override;
    engine::Task<> Close(GameModeMachine&, std::shared_ptr<GameModeBase> next) override;

private:
    engine::Task<> OpenEditor();

    LevelPtr publishedLevel_;
    std::optional<engine::Promise<bool>> loadedLevel_;
    engine::Subscription editorClosed_;
};

}  // namespace game
