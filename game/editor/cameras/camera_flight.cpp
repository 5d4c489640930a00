#include "game/editor/cameras/camera_flight.h"

#include <algorithm>

#include "engine/assets/assets.h"
#include "engine/input/input.h"
#include "engine/render/camera.h"
#include "engine/scene/scene_object.h"
#include "engine/scene/transform.h"
#include "engine/types/type.h"
#include "engine/ui/tween.h"
#include "game/editor/play_mode.h"
#include "game/editor/runtime_scene_editor.h"
#include "game/editor/viewport/camera_edit_mode.h"
#include "game/framework/core/player_actions.h"
#include "game/shell/game_mode_machine.h"

using namespace engine;

namespace game {

void CameraProperties::Describe(Type<CameraProperties>& t) {
    t.Name("KRB.RuntimeEditor.KRB.CameraProperties").Storable();
    t.Field("label", &CameraProperties::label);
    t.Field("position", &CameraProperties::position);
    t.Field("rotation", &CameraProperties::rotation);
    t.Field("fov", &CameraProperties::fov);
}

CameraFlight& CameraFlight::Start(std::span<const Path> paths, const Timing& timing, std::function<void()> onCompleted) {
    auto token = RuntimeEditorCameraEditMode::EnterCameraEditMode();
    auto& flight = Assets::Instantiate<CameraFlight>("RuntimeEditor/CameraPreview");
    flight.SetName("CameraPreview");
    flight.cameraEditMode_ = std::move(token);
    flight.timing_ = timing;
    flight.onCompleted_ = std::move(onCompleted);
    for (const Path& path : paths)
        for (std::size_t i = 1; i < path.size(); i++) flight.segments_.emplace_back(path[i - 1], path[i]);
    if (!paths.empty() && !paths[0].empty()) flight.Show(paths[0][0], paths[0][0], 0);
    return flight;
}

void CameraFlight::OnUpdate() {
    flown_ += timing_.realTime ? Time::UnscaledDelta() : Time::Delta();
    const float count = float(segments_.size());
    if (flown_ >= timing_.before + count * timing_.segment + timing_.after) return Complete();
    if (segments_.empty()) return;
    const float progress = std::clamp((flown_ - timing_.before) / timing_.segment, 0.f, count);
    const std::size_t index = std::min(std::size_t(progress), segments_.size() - 1);
    Show(segments_[index].first, segments_[index].second, ui::Eased(ui::Ease::OutQuad, progress - float(index)));
}

void CameraFlight::Show(const CameraProperties& from, const CameraProperties& to, float share) const {
    GetTransform().SetPose(Lerp(from.position, to.position, share),
                           Slerp(Normalise(from.rotation), Normalise(to.rotation), share));
    Get<Camera>()->SetFieldOfView(Lerp(from.fov, to.fov, share));
}

void CameraFlight::Complete() {
    if (!GetObject().ActiveSelf()) return;
    GetObject().SetActive(false);
    Destroy(&GetObject());
    cameraEditMode_.Dispose();
    if (onCompleted_) onCompleted_();
}

void CameraFlight::Describe(Type<CameraFlight>& t) { t.Name("KRB.RuntimeEditor.CameraFlight").Base<Behaviour>(); }

void SkipPreviewListener::OnUpdate() {
    const bool touched = std::ranges::count(Input::Touches(), TouchPhase::Began, &Touch::phase) > 0;
    const bool isEditing = RuntimeSceneEditor::IsRunning() && !RuntimeEditorPlayMode::IsPlayModeActive();
    const bool left = isEditing && Input::Pressed(Key::Escape);  // but not during a test drive, in which Escape pauses
    if ((!touched && !left && !PlayerActions::select.IsDown()) || GameModeMachine::IsPaused()) return;
    if (const auto action = tapped) action();  // a copy, since the action may clear the field
}

void SkipPreviewListener::Describe(Type<SkipPreviewListener>& t) {
    t.Name("KRB.RuntimeEditor.SkipPreviewListener").Base<Behaviour>();
}

}  // namespace game
