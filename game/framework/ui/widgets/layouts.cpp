#include "game/framework/ui/widgets/layouts.h"

#include "engine/render/renderer.h"
#include "engine/scene/scene_object.h"
#include "engine/scene/transform.h"
#include "engine/types/type.h"
#include "engine/ui/canvas/canvas.h"
#include "game/framework/scene/bounds.h"

using namespace engine;

namespace game {

void HorizontalDistributedLayoutGroup::OnAwake() {
    align = ui::Align::Centre | ui::Align::Middle;
    setsWidths = stretchesAcross = false;
}
// Runs this late because only now the group's own width is final.
void HorizontalDistributedLayoutGroup::SetX() {
    float free = Size().x;
    for (const canvas::RectTransform* child : children_) free -= child->Local().width;
    spacing = free / float(children_.size() + 1);
    Measure(0, true);
    HorizontalGroup::SetX();
}

void VerticalLayoutGroupResize::SetY() {
    Rectangle().SetSize(1, wanted_[1].preferred);
    VerticalGroup::SetY();
}

void RadialMenuLayout::SetX() {
    const auto all = GetTransform().Children();
    for (std::size_t i = 0; i < all.size(); i++) {
        auto* child = all[i]->Get<canvas::RectTransform>();
        if (!child) continue;
        const float angle = startOffset + angleRange / float(all.size()) * (float(i) + 0.5f);
        child->SetAnchors({0.5f, 0.5f}, {0.5f, 0.5f});
        child->SetPivot({0.5f, 0.5f});
        child->SetAnchored(Vec2{std::cos(angle * kRadians), std::sin(angle * kRadians)} * radius);
        if (rotate) all[i]->SetLocalRotation(Quat::AngleAxis(angle + rotationOffset, Vec3::Forward()));
    }
}

void RotationCounterAnchor::OnUpdate() { GetTransform().SetEulerAngles(rotation); }

// ---- Sizes of objects and cells

void ConstrainedContentSizeFitter::SetX() {
    ContentFitter::SetX();
    Rectangle().SetSize(0, std::min(std::max(Rectangle().Local().width, min.x), max.x));
}
void ConstrainedContentSizeFitter::SetY() {
    ContentFitter::SetY();
    Rectangle().SetSize(1, std::min(std::max(Rectangle().Local().height, min.y), max.y));
}

float DynamicGridLayoutSizer::CellEdge(float room, float target, float spacing) {
    if (room <= target || target + spacing <= 0) return room;
    const auto edgeFor = [&](float cells) { return (room - spacing * (cells - 1)) / cells; };
    const float most = std::floor((room - target) / (target + spacing)) + 1;  // cells of at least the target
    const float larger = edgeFor(most), smaller = edgeFor(most + 1);
    return larger - target <= target - smaller ? larger : smaller;
}
void DynamicGridLayoutSizer::OnAwake() {
    if (lockedConstraint) Get<canvas::GridGroup>()->fixed = canvas::GridGroup::Count::Flexible;
    Get<canvas::RectTransform>()->resized.Add(this, &DynamicGridLayoutSizer::OnResized);
}
// The grid notices its new cells, and the groups above follow it.
void DynamicGridLayoutSizer::OnLateUpdate() {
    if (!std::exchange(needsToRecalculateCellSize_, false)) return;
    auto& grid = *Get<canvas::GridGroup>();
    const Rect area = grid.Rectangle().Local();
    const float edge = grid.downFirst ? CellEdge(area.height, targetSize, grid.spacing.y)
                                      : CellEdge(area.width, targetSize, grid.spacing.x);
    grid.cell = {edge, edge};
}

void MinMaxPanel::Resize() {
    if (!min || !max) return;
    auto& area = *Get<canvas::RectTransform>();
    area.SetPivot({0.5f, 1});
    area.SetSizeDelta(
        {area.SizeDelta().x, std::abs(max->GetTransform().LocalPosition().y - min->GetTransform().LocalPosition().y)});
    GetTransform().SetPosition(max->GetTransform().Position());
}

// ---- An object in a rectangle

static Bounds BoundsOf(const SceneObject& item) {
    if (item.Get<Renderer>(Where::Below)) return GetRendererBounds(item);
    return {item.GetTransform().Position(), Vec3::One() / 2};
}

void ItemDisplayPanel::OnAwake() { Rectangle().resized.Add(this, &ItemDisplayPanel::RecalculateBounds); }
void ItemDisplayPanel::OnEnable() {
    LayoutGroup::OnEnable();
    RecalculateBounds();
}
void ItemDisplayPanel::OnDestroy() {
    if (positioner_) Destroy(&positioner_->GetObject());
}

Transform& ItemDisplayPanel::PlacePositioner() {
    if (!positioner_) positioner_ = &SceneObject::Create("Positioner", &GetTransform()).Add<canvas::RectTransform>();
    Transform& place = positioner_->GetTransform();
    if (place.Parent() != &GetTransform()) place.SetParent(&GetTransform(), Keep::Local);
    place.SetLocalScale(Vec3::One());
    place.SetLocalPose(itemOffset_, itemRotation_);
    positioner_->SetPivot({0.5f, 0.5f});
    positioner_->Fill();
    return place;
}

void ItemDisplayPanel::RecalculateBounds() {
    if (!displayItem_) return;
    Transform &holder = PlacePositioner(), &item = displayItem_->GetTransform();
    if (item.Parent() != &holder) item.SetParent(&holder, Keep::Local);
    item.SetLocalPose({}, {});
    item.SetLocalScale(Vec3::One());

    const auto corners = Rectangle().Corners();
    const Vec2 room{Distance(corners[0], corners[3]), Distance(corners[0], corners[1])};
    const Vec3 size = BoundsOf(*displayItem_).half * 2;
    if (room == Vec2() || (size.x == 0 && size.y == 0)) return;
    item.SetLocalScale(Vec3::One() * (std::min(room.x / size.x, room.y / size.y) * innerPadding_));
    item.SetPosition(holder.Position() * 2 - BoundsOf(*displayItem_).centre);
}

void CanvasUtility::ExecuteOnWillRenderCanvas(std::function<void()> action) {
    if (!action) return;
    const auto waiting = std::make_shared<Subscription>();  // the handler holds its own subscription, until it ends it
    *waiting = canvas::Canvas::beforeRender.Add([waiting, action = std::move(action)] {
        waiting->End();
        action();
    });
}

// ---- Names in scenes and templates

void HorizontalDistributedLayoutGroup::Describe(Type<HorizontalDistributedLayoutGroup>& t) {
    t.Name("VYRFramework.HorizontalDistributedLayoutGroup").Base<HorizontalGroup>();
}
void VerticalLayoutGroupResize::Describe(Type<VerticalLayoutGroupResize>& t) {
    t.Name("VYRFramework.VerticalLayoutGroupResize").Base<VerticalGroup>();
}
void RadialMenuLayout::Describe(Type<RadialMenuLayout>& t) {
    t.Name("VYRFramework.RadialMenuLayout").Base<LayoutGroup>();
    t.Field("rotate", &RadialMenuLayout::rotate);
    t.Field("radius", &RadialMenuLayout::radius);
    t.Field("startOffset", &RadialMenuLayout::startOffset);
    t.Field("angleRange", &RadialMenuLayout::angleRange);
    t.Field("rotationOffset", &RadialMenuLayout::rotationOffset);
}
void RotationCounterAnchor::Describe(Type<RotationCounterAnchor>& t) {
    t.Name("VYRFramework.RotationCounterAnchor").Base<Behaviour>();
    t.Field("rotation", &RotationCounterAnchor::rotation);
}
void ConstrainedContentSizeFitter::Describe(Type<ConstrainedContentSizeFitter>& t) {
    t.Name("VYRFramework.ConstrainedContentSizeFitter").Base<ContentFitter>();
    t.Field("min", &ConstrainedContentSizeFitter::min);
    t.Field("max", &ConstrainedContentSizeFitter::max);
}
void DynamicGridLayoutSizer::Describe(Type<DynamicGridLayoutSizer>& t) {
    t.Name("VYRFramework.DynamicGridLayoutSizer").Base<Behaviour>();
    t.Field("m_targetSize", &DynamicGridLayoutSizer::targetSize);
    t.Field("m_lockedConstraint", &DynamicGridLayoutSizer::lockedConstraint);
}
void MinMaxPanel::Describe(Type<MinMaxPanel>& t) {
    t.Name("VYRFramework.MinMaxPanel").Base<Behaviour>();
    t.Field("min", &MinMaxPanel::min);
    t.Field("max", &MinMaxPanel::max);
}
void ItemDisplayPanel::Describe(Type<ItemDisplayPanel>& t) {
    t.Name("VYRFramework.ItemDisplayPanel").Base<LayoutGroup>();
    t.Field("displayItem", &ItemDisplayPanel::displayItem_);
    t.Field("innerPadding", &ItemDisplayPanel::innerPadding_);
    t.Field("itemRotation", &ItemDisplayPanel::itemRotation_);
    t.Field("itemOffset", &ItemDisplayPanel::itemOffset_);
}

}  // namespace game
