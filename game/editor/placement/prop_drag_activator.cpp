#include "game/editor/placement/prop_drag_activator.h"

#include "engine/core/time.h"
#include "engine/render/renderer.h"
#include "engine/scene/transform.h"
#include "engine/types/type.h"
#include "game/editor/entities/markers.h"
#include "game/editor/entities/runtime_editor_events.h"
#include "game/editor/entities/scene_object_utils.h"
#include "game/editor/runtime_scene_editor.h"
#include "game/editor/saving/level_cost.h"
#include "game/editor/undo/entity_commands.h"
#include "game/editor/viewport/selection.h"
#include "game/editor/viewport/view_camera.h"

using namespace engine;

namespace game {
namespace {

template <class... T> bool IsAnyOf(Behaviour* behaviour) { return (... || dynamic_cast<T*>(behaviour)); }

void RemoveComponentsFromRenderOnlyObject(SceneObject& object) {
    for (auto* entity : object.GetAll<RuntimeEditableEntity>(Where::Below, Inactive::Include))
        entity->notViewable = entity->notSelectable = entity->dontAllowSaving = true;
    for (Collider* collider : object.GetAll<Collider>(Where::Below, Inactive::Include)) collider->SetEnabled(false);
    for (Behaviour* behaviour : object.GetAll<Behaviour>(Where::Below, Inactive::Include))
        if (!IsAnyOf<IObjectPlacementResolver, IPostObjectPlacement, ICustomPivot, SnapPointProvider>(behaviour) &&
            !RuntimeEditorUtils::IsEssentialComponent(behaviour))
            behaviour->SetEnabled(false);
}

void NameAfter(SceneObject& object, const SpawnableAssetMetadata& data) {
    if (data.DisplayName().find_first_not_of(" \t") != std::string::npos)
        SceneObjectUtils::RenameObject(&object, data.DisplayName(), false);
}

}  // namespace

PropGhost::PropGhost(const SpawnableAssetMetadata& data, int seed) {
    // events wait until nobody can take the ghost for a part of the level
    const auto quiet = RuntimeEditorEvents::DeferCallbacks();
    object_ = &PropDragActivator::InstantiateProp(data.asset, nullptr);
    PropDragActivator::SetSeededParams(*object_, seed);
    RemoveComponentsFromRenderOnlyObject(*object_);
    NameAfter(*object_, data);
    for (Renderer* renderer : object_->GetAll<Renderer>(Where::Below, Inactive::Include))
        if (renderer->Enabled()) renderers_.push_back(renderer);
    Show(false);
}

void PropGhost::Show(bool shown) const {
    for (const Ref<Renderer>& renderer : renderers_)
        if (renderer) renderer->SetEnabled(shown);
}

void PropDragActivator::OnStartDrag(SpawnableAssetMetadata& data) {
    const auto* own = currentDragRenderObject_.emplace(data, DragSeed()).GetObject().Get<SnapPointProvider>();
    if (allowObjectSnapping && own)
        otherSnapPointsOnDragStart_ =
            HandleSnapHelper::CaptureProviders([&](const auto& provider) { return &provider != own; });
}

void PropDragActivator::OnLateUpdate() {
    AssetDragActivatorBase::OnLateUpdate();
    const Camera* camera = ViewCamera::Active();
    if (!camera || !currentDragRenderObject_) return;
    MoveGhost(*camera);
    currentDragRenderObject_->Show(landing_.has_value());
    dragged_ = landing_ ? &currentDragRenderObject_->GetObject() : nullptr;
}

// Where the pointer finds no surface, the ghost stays on the last one.
void PropDragActivator::MoveGhost(const Camera& camera) {
    const bool overUi = IsOverUi(RawInputScreenPos());
    const std::optional<Hit> hit = overUi || !raycaster ? std::nullopt : raycaster->TryRaycast(&camera, DragScreenPos());
    if (!hit && !overUi) return;

    SceneObject& ghost = currentDragRenderObject_->GetObject();
    if (landing_ && landing_->snap) landing_->snap->Remove(ghost.GetTransform());
    landing_.reset();
    if (snapGizmo) snapGizmo->Clear();
    if (!hit) return;

    PlacementUtility::PlaceObject(PlacementUtility::ResolverOf(ghost, *propPlacer), ghost, *hit);
    landing_ = Landing{*hit, hit->collider};
    const auto* points = ghost.Get<SnapPointProvider>();
    if (!allowObjectSnapping || Input::Held(Key::LeftCtrl) || !points || !snapGizmo) return;
    landing_->snap =
        HandleSnapHelper::Snap(camera, otherSnapPointsOnDragStart_, *points, *snapGizmo, std::array{Ref(&ghost)});
}

void PropDragActivator::OnEndDrag(bool cancelled) {
    const Camera* camera = ViewCamera::Active();
    if (!cancelled && camera && currentDragRenderObject_) MoveGhost(*camera);  // in a quick drag, the ghost hasn't moved yet
    if (!cancelled && landing_ && landing_->collider) OnDragComplete(*landing_, std::move(*currentDragRenderObject_));
}

void PropDragActivator::OnDragComplete(const Landing& landing, PropGhost) {
    ActivateProp(CurrentDragData(), DragSeed(), landing.hit, landing.snap);
}

void PropDragActivator::OnTapActivate(SpawnableAssetMetadata& data) {
    if (!raycaster) return;
    lastPickedAsset = &data;
    if (const auto hit = raycaster->TryRaycast(ViewCamera::Active(), ScreenSize() / 2))
        ActivateProp(data, int(Time::Frame()), *hit);
}

void PropDragActivator::ClearDragState() {
    AssetDragActivatorBase::ClearDragState();
    currentDragRenderObject_.reset();
    landing_.reset();
    otherSnapPointsOnDragStart_.clear();
    if (snapGizmo) snapGizmo->Clear();
}

SceneObject* PropDragActivator::ActivateProp(SpawnableAssetMetadata& data, int seed, const Hit& hit,
                                             const std::optional<SnappedData>& snap) {
    BeforeActivationEventsArgs before{hit};
    onBeforeActivateProp.Raise(before);
    if (before.cancelled) return nullptr;
    LevelCost cost;
    cost.Add(data.asset);
    if (!LevelCost::OfScene().TryAdd(cost)) return LevelCost::TellThatAllIsFull(), nullptr;

    SceneObject& prop = InstantiateProp(data.asset, before.parent);
    NameAfter(prop, data);
    PlacementUtility::PlaceObject(PlacementUtility::ResolverOf(prop, *propPlacer), prop, hit);
    SetSeededParams(prop, seed);
    if (snap) snap->Apply(prop.GetTransform());

    OnPropPlaced(prop);
    onPropActivated.Raise(*this, {prop, data});
    if (const auto* entity = prop.Get<RuntimeEditableEntity>())
        UndoManager::PushAction(EntityLifetimeCommand::ForActivationEvent(*entity));
    SceneObjectUtils::ResetObjectPosition(prop);
    return &prop;
}

void PropDragActivator::OnPropPlaced(SceneObject& prop) { Selection::SelectObject(&prop); }

SceneObject& PropDragActivator::InstantiateProp(const AssetProxy& asset, Transform* parent) {
    struct Activating {
        ~Activating() { isActivatingProp_ = false; }
    } activating;
    isActivatingProp_ = true;
    return SceneObjectUtils::InstantiateProp(asset, parent);
}

void PropDragActivator::SetSeededParams(SceneObject& object, int seed) {
    for (auto* data : object.GetAll<ISeedableEntityData>(Where::Below, Inactive::Include))
        data->RandomizeEntityParameters(seed);
}

void PropDragActivator::Describe(Type<PropDragActivator>& t) {
    t.Name("VYRGames.RuntimeEditor.Props.PropDragActivator").Base<AssetDragActivatorBase>();
    t.Field("m_raycaster", &PropDragActivator::raycaster);
    t.Field("m_propPlacer", &PropDragActivator::propPlacer);
    t.Field("m_snapGizmo", &PropDragActivator::snapGizmo);
    t.Field("m_allowObjectSnapping", &PropDragActivator::allowObjectSnapping);
    t.Method("SetAllowObjectSnapping",
             [](PropDragActivator& activator, bool allow) { activator.allowObjectSnapping = allow; });
}

void DeferredPropDragActivator::OnDragComplete(const Landing& landing, PropGhost ghost) {
    deferredActivations_.push_back({&CurrentDragData(), DragSeed(), landing, std::move(ghost)});
    ShowChoice(true);
}

void DeferredPropDragActivator::CommitDeferredActivations() {
    ShowChoice(false);
    for (const DeferredData& each : std::exchange(deferredActivations_, std::vector<DeferredData>()))
        if (each.landing.collider) ActivateProp(*each.data, each.seed, each.landing.hit, each.landing.snap);
}

void DeferredPropDragActivator::CancelDeferredActivations() {
    ShowChoice(false);
    deferredActivations_.clear();
}

void DeferredPropDragActivator::ShowChoice(bool shown) {
    if (panel) panel->SetActive(!shown);
    if (otherButtons) otherButtons->SetActive(shown);
}

void DeferredPropDragActivator::Describe(Type<DeferredPropDragActivator>& t) {
    t.Name("VYRGames.RuntimeEditor.Props.DeferredPropDragActivator").Base<PropDragActivator>();
    t.Field("panel", &DeferredPropDragActivator::panel);
    t.Field("otherButtons", &DeferredPropDragActivator::otherButtons);
    t.Method("CommitDeferredActivations", &DeferredPropDragActivator::CommitDeferredActivations);
    t.Method("CancelDeferredActivations", &DeferredPropDragActivator::CancelDeferredActivations);
}

}  // namespace game
