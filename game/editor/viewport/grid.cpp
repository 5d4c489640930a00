#include "game/editor/viewport/grid.h"

#include "engine/assets/preferences.h"
#include "engine/render/camera.h"
#include "engine/render/material.h"
#include "engine/scene/mesh.h"
#include "engine/scene/transform.h"
#include "engine/types/type.h"
#include "game/editor/play_mode.h"
#include "game/editor/runtime_scene_editor.h"

using namespace engine;

namespace game {
namespace {

constexpr int kMajorEvery = 10;

}  // namespace

Mesh& GridMesh::CreateMesh(int lines, float scale) {
    MeshData data;
    const float half = float(lines) * scale / 2;
    for (int i = 0; i <= lines; i++) {
        const float at = float(i) * scale - half;
        for (const Vec3 point : {Vec3{at, 0, -half}, Vec3{at, 0, half}, Vec3{-half, 0, at}, Vec3{half, 0, at}}) {
            data.indices.push_back(uint32_t(data.points.size()));
            data.points.push_back(point);
            data.normals.push_back(Vec3::Up());
            data.uv.push_back(i % kMajorEvery == 0 ? Vec2::One() : Vec2{});
        }
    }
    data.parts = {{0, int(data.indices.size()), MeshData::Shape::Lines}};
    return Mesh::Create("GridMesh", std::move(data));
}

void GridMesh::OnAwake() {
    mesh_ = &CreateMesh(lines, scale);
    Get<MeshFilter>()->SetSharedMesh(mesh_.Get());
    Get<MeshRenderer>()->SetSharedMaterial(sourceMaterial.Get());
    Camera::beforeCull.Add(this, &GridMesh::PreRender);
}

void GridMesh::OnDestroy() { Destroy(mesh_.Get()); }

void GridMesh::PreRender(Camera& camera) {
    const Vec3 at = camera.GetTransform().Position();
    Reposition(at.x, at.z);
}

void GridMesh::Reposition(float x, float z) {
    const float step = kMajorEvery * scale;
    GetTransform().SetPose({std::floor(x / step) * step, offsetY, std::floor(z / step) * step}, {});
}

void GridMesh::Describe(Type<GridMesh>& t) {
    t.Name("VYRGames.RuntimeEditor.GridMesh").Base<Behaviour>();
    t.Field("m_lines", &GridMesh::lines);
    t.Field("m_scale", &GridMesh::scale);
    t.Field("m_sourceMaterial", &GridMesh::sourceMaterial);
    t.Field("m_planeHeight", &GridMesh::offsetY);
}

bool SceneEditorGrid::PlayerWantsGridDisabled() { return Preferences::Int(kPrefKey) != 0; }

void SceneEditorGrid::SetPlayerWantsGridDisabled(bool disabled) {
    Preferences::Set(kPrefKey, int(disabled));
    onPlayerSettingChange.Raise();
}

void SceneEditorGrid::OnStart() {
    for (Event<>* event :
         {&onPlayerSettingChange, &RuntimeSceneEditor::onRuntimeEditorOpened, &RuntimeSceneEditor::onRuntimeEditorClosed})
        event->Add(this, &SceneEditorGrid::UpdateActiveState);
    RuntimeEditorPlayMode::OnStateChanged.Add(this, &SceneEditorGrid::OnPlayModeStateChange);
    UpdateActiveState();
}

void SceneEditorGrid::UpdateActiveState() {
    if (renderer)
        renderer->SetEnabled(RuntimeSceneEditor::IsRunning() && !RuntimeEditorPlayMode::IsPlayModeActive() &&
                             !PlayerWantsGridDisabled());
}

void SceneEditorGrid::Describe(Type<SceneEditorGrid>& t) {
    t.Name("VYRGames.RuntimeEditor.SceneEditorGrid").Base<Behaviour>();
    t.Field("m_renderer", &SceneEditorGrid::renderer);
}

void GridHelper::OnStart() {
    SceneEditorGrid::onPlayerSettingChange.Add(this, &GridHelper::Tell);
    Tell();
}

void GridHelper::Describe(Type<GridHelper>& t) {
    t.Name("VYRGames.RuntimeEditor.GridHelper").Base<Behaviour>();
    t.Field("onGridWanted", &GridHelper::onGridWanted);
    t.Method("ToggleGrid", &GridHelper::ToggleGrid);
}

}  // namespace game
