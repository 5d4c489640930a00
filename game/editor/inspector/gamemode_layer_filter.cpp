#include "game/editor/inspector/gamemode_layer_filter.h"

#include "engine/core/lifecycle.h"
#include "engine/scene/find.h"
#include "engine/scene/scene_object.h"
#include "game/editor/inspector/entity_sections.h"
#include "game/editor/play_mode.h"
#include "game/editor/runtime_scene_editor.h"
#include "game/framework/qa/debug_tool.h"

using namespace engine;

namespace game {
namespace {

GamemodeLayer visible = GamemodeLayer::All;

template <GamemodeLayer layer> bool IsShown() { return (visible & layer) != GamemodeLayer::None; }
template <GamemodeLayer layer> void Switch(bool on) {
    if (!RuntimeSceneEditor::IsRunning()) throw InvalidOperation("No level is being edited.");
    if (on != IsShown<layer>()) GamemodeLayerFilter::Show(GamemodeLayer(int(visible) ^ int(layer)));
}
template <GamemodeLayer layer> struct Tool {
    DebugTool tool;
    explicit Tool(const char* name) : tool(kForTeam, "Level editor", name, &IsShown<layer>, &Switch<layer>) {}
};

const Tool<GamemodeLayer::Freestyle> freestyle{"Show groups of freestyle"};
const Tool<GamemodeLayer::Freeroam> freeroam{"Show groups of free roam"};
const Tool<GamemodeLayer::Drag> drag{"Show groups of drag races"};
const Tool<GamemodeLayer::FloorIsLava> lava{"Show groups of Floor is Lava"};

const StartupHook hook{
    Startup::BeforeFirstScene,
    [] { RuntimeSceneEditor::onRuntimeEditorClosed.Add([] { GamemodeLayerFilter::Show(GamemodeLayer::All); }).Forget(); }};

}  // namespace

void GamemodeLayerFilter::Show(GamemodeLayer layers) {
    visible = layers;
    // the mode that is being driven decides; the filter counts again afterwards
    if (RuntimeEditorPlayMode::IsPlayModeActive()) return;
    for (GroupInspectorControl* group : Find::All<GroupInspectorControl>(Inactive::Include))
        group->GetObject().SetActive(IsVisible(*group));
}

bool GamemodeLayerFilter::IsVisible(const GroupInspectorControl& group) {
    return !RuntimeSceneEditor::IsRunning() || visible == GamemodeLayer::All ||
           (group.Layers() & visible) != GamemodeLayer::None;
}

}  // namespace game
