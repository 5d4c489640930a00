#include "game/levels/gamemodes/point_to_point_data.h"

#include <algorithm>
#include <cmath>
#include <functional>

#include "engine/assets/assets.h"
#include "engine/physics/collider.h"
#include "engine/render/texture.h"
#include "engine/scene/find.h"
#include "engine/scene/transform.h"
#include "engine/types/type.h"
#include "engine/ui/canvas/canvas.h"
#include "game/editor/cameras/scene_editor_cameras.h"
#include "game/editor/entities/scene_object_utils.h"
#include "game/editor/inspector/control_factory.h"
#include "game/editor/inspector/controls/buttons.h"
#include "game/editor/undo/entity_commands.h"
#include "game/levels/objects/course/lava.h"

using namespace engine;

namespace game {
namespace {

using namespace InspectorControlFactory;

constexpr int kShortestTime = 5, kLongestTime = 600;
constexpr float kFastestLava = 2;

constexpr struct {
    std::string_view text, picture;
} kCourseButtons[] = {
    {"Start Position", "RuntimeEditor/Modes/spawn_button"},
    {"Finish Trigger", "RuntimeEditor/Modes/finish"},
    {"Checkpoint", "RuntimeEditor/Modes/checkpoint"},
    {"+ Restart Trigger", "RuntimeEditor/Modes/restart"},
};

}  // namespace

std::array<SaveBlocker*, 4> PointToPointData::Checks() const {
    return {&*startRestartOverlapChecker, &*startFinishOverlapChecker, &*startAboveLavaChecker,
            &*finishTriggerOverlapChecker};
}

void PointToPointData::OnAwake() {
    GameModeData::OnAwake();
    for (SaveBlocker* check : Checks()) check->onValidate.Add(this, &PointToPointData::ShowWarnings);
}

int PointToPointData::TimeLimit() const { return std::clamp(timeLimit, kShortestTime, kLongestTime); }
bool PointToPointData::AllowPointToPoint() const { return std::ranges::all_of(Checks(), &SaveBlocker::IsValid); }

void PointToPointData::ClampTimeLimits() {
    twoStarsTimeLimit =
        twoStarsTimeLimit < kShortestTime ? kShortestTime : std::min(twoStarsTimeLimit, timeLimit - kShortestTime);
    DirtyInspectorForMember("m_twoStarsTimeLimit");
}

void PointToPointData::ApplyPropertyChanges() {
    GameModeData::ApplyPropertyChanges();
    validating_ = ValidateSaveBlockers();
}

Task<> PointToPointData::ValidateSaveBlockers() {
    co_await NextFrame();  // until everything is in its place
    if (!GameModeEnabled()) co_return;
    for (SaveBlocker* check : Checks()) check->Validate();
}

void PointToPointData::ShowWarnings(bool) {
    const auto show = [this](const Ref<SceneObject>& row, bool fault) {
        if (row) row->SetActive(fault && GameModeEnabled());
    };
    show(startRestartOverlapWarning_, !startRestartOverlapChecker->IsValid() && startAboveLavaChecker->IsValid());
    show(startOutOfBoundsWarning_, !startAboveLavaChecker->IsValid());
    show(startFinishOverlapWarning_, !startFinishOverlapChecker->IsValid());
    show(finishRestartOverlapWarning_, !finishTriggerOverlapChecker->IsValid());
}

void PointToPointData::CreateControlsUI_PointToPoint(SceneObject& parent) {
    const auto warning = [&](std::string_view text, std::string_view member) {
        return StringLabelProperty(*this, LanguageKey(text, text), member, parent, {1, 0, 0, 1});
    };
    startRestartOverlapWarning_ =
        warning("Spawn is overlapping or directly above a restart point", "startRestartOverlapChecker");
    startOutOfBoundsWarning_ = warning("Spawn is outside the play area", "startAboveLavaChecker");
    startFinishOverlapWarning_ = warning("Finish line is overlapping with spawn", "startFinishOverlapChecker");
    finishRestartOverlapWarning_ = warning("Finish line is overlapping with a restart point", "finishTriggerOverlapChecker");
    ShowWarnings();

    const auto dress = [](InspectorImageButton& button, int index) {
        button.LocalizeButtonText({kCourseButtons[index].text, kCourseButtons[index].text});
        button.SetImageSprite(Assets::Load<Sprite>(kCourseButtons[index].picture));
    };
    ButtonGrid(*this, "Edit Positions", "buttonGridCount", parent, "EditPositions", {.onCreateButton = dress});
    const auto clamp = [this] { ClampTimeLimits(); };
    TimeProperty(*this, "Time Limit", "m_timeLimit", kShortestTime, kLongestTime, parent,
                 {.defaultValue = 120, .onValueChange = clamp});
    TimeProperty(*this, "2 Stars Time Limit", "m_twoStarsTimeLimit", kShortestTime, kLongestTime, parent,
                 {.defaultValue = 105, .onValueChange = clamp});
}

void PointToPointData::EditPositions(int index) {
    if (index == 0) SelectAndFocus(startPosition.Get());
    if (index == 1) SelectAndFocus(finishTriggerData.Get());
    if (index == 2) AddTrigger("Props/Course/checkpoint", "Checkpoint");
    if (index == 3) AddTrigger("Props/Course/restart_area", "Restart Trigger");
}

void PointToPointData::AddTrigger(const char* path, const char* name) {
    SceneObject& trigger =
        SceneObjectUtils::InstantiateProp(AssetProxy::FromResourcePath(path), positionsParent.Get(), name);
    trigger.SetName(name);
    if (const auto* entity = trigger.Get<RuntimeEditableEntity>())
        UndoManager::PushAction(EntityLifetimeCommand::ForActivationEvent(*entity));
    SelectAndFocus(&trigger);
}

void PointToPointData::Describe(Type<PointToPointData>& t) {
    using T = PointToPointData;
    t.Name("KRB.RuntimeEditor.PointToPointData").Base<GameModeData>();
    t.Field("m_timeLimit", &T::timeLimit).With(Saveable{"timeLimit"});
    t.Field("m_twoStarsTimeLimit", &T::twoStarsTimeLimit).With(Saveable{"twoStarsTimeLimit"});
    t.Field("buttonGridCount", &T::buttonGridCount_).Passing();
    t.Field("startPosition", &T::startPosition);
    t.Field("finishTriggerData", &T::finishTriggerData);
    t.Field("positionsParent", &T::positionsParent);
    t.Field("startRestartOverlapChecker", &T::startRestartOverlapChecker);
    t.Field("startFinishOverlapChecker", &T::startFinishOverlapChecker);
    t.Field("startAboveLavaChecker", &T::startAboveLavaChecker);
    t.Field("finishTriggerOverlapChecker", &T::finishTriggerOverlapChecker);
    t.Method("EditPositions", &T::EditPositions);
}

// ---- Courses over lava

// The distance between two boxes, seen from above.
static float Gap(const Bounds& a, const Bounds& b) {
    const Vec3 way = a.centre - b.centre, touching = a.half + b.half;
    return std::hypot(std::max(std::abs(way.x) - touching.x, 0.f), std::max(std::abs(way.z) - touching.z, 0.f));
}

// Whether trucks can get from the start to the finish over things that stand in the lava. It assumes jumps that hardly any
// truck can make, so it may accept courses that are too hard, but never refuses one that can be driven.
static bool HasWay(const FloorIsLavaData& course) {
    constexpr float kFarthest = 60;  // metres
    const auto at = [](const SceneObject& marker) { return Bounds{marker.GetTransform().Position(), {}}; };
    const Bounds finish = at(*course.finishTriggerData);
    const float surface = course.lava->lava->Position().y;
    std::vector<Bounds> ahead, reached{at(*course.startPosition)};
    for (const Collider* part : Find::All<Collider>()) {
        const auto* const thing = part->Get<RuntimeEditableEntity>(Where::Above);
        if (thing && !thing->IsPredefinedObject() && !part->Trigger() && part->WorldBounds().Max().y > surface &&
            course.Has(part->GetObject()))
            ahead.push_back(part->WorldBounds());
    }
    for (std::size_t i = 0; i < reached.size(); i++) {
        const auto isNear = [from = reached[i]](const Bounds& next) { return Gap(from, next) < kFarthest; };
        if (isNear(finish)) return true;
        const auto far = std::partition(ahead.begin(), ahead.end(), std::not_fn(isNear));
        reached.insert(reached.end(), far, ahead.end());
        ahead.erase(far, ahead.end());
    }
    return false;
}

LanguageKey FloorIsLavaData::Lacks() const {
    if (!AllowPointToPoint()) return {};  // these checks show messages of their own
    if (HasWay(*this)) return PointToPointData::Lacks();
    return {"lava_lacks_way",
            "Nothing leads over the lava from its start to its finish. Build a way, or move them closer together."};
}

void FloorIsLavaData::ShowExclusiveProps(bool isSelectedGamemode) {
    lava->GetObject().SetActive(isSelectedGamemode && GameModeEnabled());
}

void FloorIsLavaData::ApplyPropertyChanges() {
    PointToPointData::ApplyPropertyChanges();
    ShowExclusiveProps(MayStand());
    lava->SetRisingSpeed(enableRisingLava ? std::clamp(risingLavaSpeed, 0.f, kFastestLava) * LAVA_RISING_SPEED_MULTIPLIER
                                          : 0);
    if (risingLavaSubContent_) ToggleSubContent(*risingLavaSubContent_, enableRisingLava);
}

void FloorIsLavaData::CreateGameModeControlsUI(SceneObject& parent) {
    CreateControlsUI_PointToPoint(parent);
    ToggleProperty(*this, "Enable Rising Lava", "m_enableRisingLava", parent);
    risingLavaSubContent_ = &SubContent(&parent);
    RangeProperty(*this, "Rising Lava Speed", "m_risingLavaSpeed", 0, kFastestLava, risingLavaSubContent_->GetObject());
    ToggleSubContent(*risingLavaSubContent_, enableRisingLava);
}

void FloorIsLavaData::Describe(Type<FloorIsLavaData>& t) {
    t.Name("KRB.RuntimeEditor.FloorIsLavaData").Base<PointToPointData>();
    t.Field("m_enableRisingLava", &FloorIsLavaData::enableRisingLava).With(Saveable{"enableRisingLava"});
    t.Field("m_risingLavaSpeed", &FloorIsLavaData::risingLavaSpeed).With(Saveable{"risingLavaSpeed"});
    t.Field("lava", &FloorIsLavaData::lava);
}

}  // namespace game
