#pragma once

#include <string_view>

#include "engine/core/event.h"
#include "engine/render/renderer.h"
#include "engine/scene/behaviour.h"
#include "engine/scene/wired_event.h"

namespace game {

// A square of lines that lies under whichever camera draws. It moves ten cells at a time, so its lines seem to stand.
class GridMesh final : public engine::Behaviour {
public:
    using Requires = engine::TypeList<engine::MeshFilter, engine::MeshRenderer>;

    int lines = 10;   // cells along a side
    float scale = 1;  // metres a cell
    engine::Ref<engine::Material> sourceMaterial;
    float offsetY = 0;

    static engine::Mesh& CreateMesh(int lines, float scale);  // every tenth line has the texture coordinates 1,1
    void Reposition(float x, float z);

    void OnAwake() override;
    void OnDestroy() override;

    static void Describe(engine::Type<GridMesh>&);

private:
    void PreRender(engine::Camera&);

    engine::Ref<engine::Mesh> mesh_;
};

// Shows the grid while the level is being edited, unless the player has switched it off.
class SceneEditorGrid final : public engine::Behaviour {
public:
    static constexpr std::string_view kPrefKey = "VYRGames.RuntimeEditor.Grid.DisableGrid";

    engine::Ref<engine::Renderer> renderer;

    static bool PlayerWantsGridDisabled();
    static void SetPlayerWantsGridDisabled(bool);
    static inline constinit engine::Event<> onPlayerSettingChange;

    void UpdateActiveState();
    void OnStart() override;

    static void Describe(engine::Type<SceneEditorGrid>&);

private:
    void OnPlayModeStateChange(bool) { UpdateActiveState(); }
};

// Connects a button to the grid, and tells it whether the grid is on.
class GridHelper final : public engine::Behaviour {
public:
    engine::WiredEvent<bool> onGridWanted;

    void ToggleGrid() { SceneEditorGrid::SetPlayerWantsGridDisabled(!SceneEditorGrid::PlayerWantsGridDisabled()); }

    void OnStart() override;

    static void Describe(engine::Type<GridHelper>&);

private:
    void Tell() { onGridWanted.Raise(!SceneEditorGrid::PlayerWantsGridDisabled()); }
};

}  // namespace game
