#include "game/framework/ui/input/navigation.h"

#include "engine/types/type.h"
#include "engine/ui/canvas/selectable.h"
#include "game/framework/ui/input/raycasters.h"

using namespace engine;

namespace game {
namespace {

// The extent of a rectangle along a line.
struct Lane {
    float min = kInfinity, max = -kInfinity;

    Lane(const canvas::RectTransform& area, Vec3 along) {
        for (const Vec3 corner : area.Corners()) {
            min = std::min(min, Dot(along, corner));
            max = std::max(max, Dot(along, corner));
        }
    }
    bool HoldsAnEdgeOf(const Lane& other) const {
        return (min < other.min && other.min < max) || (min < other.max && other.max < max);
    }
};

// The point on the rectangle's edge in this direction, in the world; its centre if the direction is zero.
Vec3 GetPointOnRectEdge(const canvas::RectTransform& area, Vec2 dir) {
    if (!Near(dir, Vec2())) dir = dir / std::max(std::abs(dir.x), std::abs(dir.y));
    const Rect local = area.Local();
    const Vec2 point = local.Centre() + Vec2{local.width, local.height} * dir * 0.5f;
    return area.GetTransform().PointToWorld({point.x, point.y, 0});
}

}  // namespace

void MoveNavigable(INavigable& target, canvas::Direction direction) {
    switch (direction) {
        case canvas::Direction::Left: return target.MoveLeft();
        case canvas::Direction::Up: return target.MoveUp();
        case canvas::Direction::Right: return target.MoveRight();
        case canvas::Direction::Down: return target.MoveDown();
        case canvas::Direction::None: return;
    }
}

Vec2 VectorOf(canvas::Direction direction) {
    constexpr Vec2 kWays[] = {{-1, 0}, {0, 1}, {1, 0}, {0, -1}, {}};  // in the order of canvas::Direction
    return kWays[int(direction)];
}

canvas::Selectable* BlockableExtensions::FindSelectableUnblocked(const canvas::Selectable& source, Vec2 dir) {
    // kAsGood: scores that differ by no more count as equal. kFarthest: what is so many times as far away as the best so far
    // doesn't win, even with a better score.
    constexpr float kAsGood = 0.02f, kFarthest = 3;
    dir = Normalise(dir);
    const Vec3 ahead{dir.x, dir.y, 0}, across{dir.y, -dir.x, 0}, local = source.GetTransform().DirectionToLocal(ahead);
    const auto& own = *source.Get<canvas::RectTransform>();
    const Lane lane(own, across);
    const Vec3 start = GetPointOnRectEdge(own, {local.x, local.y});

    canvas::Selectable* best = nullptr;
    float bestScore = 0, bestDistance = 0;
    for (canvas::Selectable* other : canvas::Selectable::All()) {
        if (other == &source || !other->IsReachable()) continue;
        const auto& area = *other->Get<canvas::RectTransform>();
        const Vec3 delta = GetPointOnRectEdge(area, {}) - start;
        const float dot = Dot(ahead, Normalise(delta)), distance = Length(delta);
        if (dot <= 0) continue;
        const float score = lane.HoldsAnEdgeOf(Lane(area, across)) ? 1 : dot;
        const bool wins = std::abs(score - bestScore) <= kAsGood ? distance < bestDistance
                                                                 : score > bestScore && distance < kFarthest * bestDistance;
        if (!best || wins) best = other, bestScore = score, bestDistance = distance;
    }
    return best;
}

void SelectionHighlightUtility::PlaceOn(canvas::PointerEvent& event, const Component& target) {
    event.position = ScreenPointOf(target.GetTransform().Position(), EventCameraOf(target));
}
void SelectionHighlightUtility::Highlight(SceneObject* object, bool highlighted) {
    if (!object) return;
    canvas::PointerEvent event;
    PlaceOn(event, object->GetTransform());
    if (highlighted) canvas::Send(*object, &canvas::PointerEnterHandler::OnPointerEnter, event);
    else if (!object->Get<IToggleable>()) canvas::Send(*object, &canvas::PointerExitHandler::OnPointerExit, event);
}

void Describe(Type<ActionableType>& t) {
    using enum ActionableType;
    t.Name("VYRFramework.ActionableType").Value("None", None);
    t.Value("Left", Left).Value("Right", Right).Value("Up", Up).Value("Down", Down);
    t.Value("Action1", Action1).Value("Action2", Action2).Value("Action3", Action3).Value("Action4", Action4);
    t.Value("Options", Options).Value("LeftBumper", LeftBumper).Value("RightBumper", RightBumper);
    t.Value("LeftTrigger", LeftTrigger).Value("RightTrigger", RightTrigger);
    t.Value("DPadLeft", DPadLeft).Value("DPadRight", DPadRight).Value("DPadUp", DPadUp).Value("DPadDown", DPadDown);
    t.Value("LeftStickButton", LeftStickButton).Value("RightStickButton", RightStickButton);
    t.Value("Confirm", Confirm).Value("Cancel", ActionableType::Cancel);
}

}  // namespace game
