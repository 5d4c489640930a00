#include "game/levels/racingline/line_markers.h"

#include "engine/render/renderer.h"
#include "engine/scene/instantiate.h"
#include "engine/scene/transform.h"
#include "game/editor/viewport/selection.h"

using namespace engine;

namespace game {

using RacingLineEditorHelper::GetOnGroundPos;

void RacingLineNodePrefabs::Place(Marker& marker, Preset preset, const GateFrame& frame, float aside) {
    const std::string wanted = preset ? preset->gameObjectReference : "";
    if (std::exchange(marker.madeOf, wanted) != wanted) {
        DestroyNow(marker.object.Get());
        marker.object = preset ? preset->InstantiatePrefab({.parent = &GetTransform()}) : nullptr;
    }
    const Quat upright = Quat::Euler({0, frame.rotation.Angles().y, 0});
    if (marker.object) marker.object->GetTransform().SetPose(GetOnGroundPos(frame.centre + frame.across * aside), upright);
}

void RacingLineNodePrefabs::SetSplitInstance(int index, Preset preset, const GateFrame& frame, float halfWidth) {
    Place(splitInstances_.at(index).leftSplit, preset, frame, -halfWidth);
    Place(splitInstances_.at(index).rightSplit, preset, frame, halfWidth);
}

void RacingLineNodePrefabs::Clear() {
    SetStartLine(nullptr, {});
    SetEndLine(nullptr, {});
    for (const int index : {0, 1}) SetSplitInstance(index, nullptr, {}, 0);
}

void DraggableNodes::SetLocalPoints(std::span<const Vec3> points) {
    used_ = int(points.size());
    while (std::ssize(handles_) < used_) {
        SceneObject& handle = Instantiate(*original, &GetTransform());
        handle.SetName("Node_" + std::to_string(handles_.size()));
        handles_.push_back(&handle.GetTransform());
    }
    for (int i = 0; i < std::ssize(handles_); i++) {
        if (i < used_) handles_[i]->SetLocalPosition(points[i]);
        handles_[i]->GetObject().SetActive(i > 1 && i < used_ - 2);
    }
}

std::vector<Vec3> DraggableNodes::WorldPoints() const {
    std::vector<Vec3> points;
    for (int i = 0; i < used_; i++) points.push_back(handles_[i]->Position());
    return points;
}

bool DraggableNodes::Match(std::span<const Vec3> points) const {
    constexpr float kRounding = 0.005f;  // metres that a point may differ through rounding
    for (int i = 0; i < std::min(used_, int(points.size())); i++)
        if (Distance(handles_[i]->Position(), points[i]) > kRounding) return false;
    return true;
}

bool DraggableNodes::AnySelected() const {
    return std::ranges::any_of(handles_,
                               [](const Ref<Transform>& handle) { return Selection::IsSelected(&handle->GetObject()); });
}

void DraggableNodes::Show(bool shown) {
    for (const Ref<Transform>& handle : handles_) handle->Get<Renderer>()->SetEnabled(shown);
}

void RacingLineNodePrefabs::Describe(Type<RacingLineNodePrefabs>& t) { t.Name("RacingLineNodePrefabs").Base<Behaviour>(); }

void DraggableNodes::Describe(Type<DraggableNodes>& t) {
    t.Name("DraggableNodes").Base<Behaviour>();
    t.Field("m_template", &DraggableNodes::original);
}

}  // namespace game
