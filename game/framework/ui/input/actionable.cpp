#include "game/framework/ui/input/actionable.h"

#include "engine/render/texture.h"
#include "engine/types/type.h"
#include "engine/ui/canvas/canvas.h"
#include "engine/ui/canvas/graphic.h"
#include "engine/ui/canvas/selectable.h"

using namespace engine;

namespace game {

using canvas::Canvas, canvas::EventData, canvas::Image, canvas::Label, canvas::RectTransform;

Vec2 GetEdge(RectTransformAnchor anchor) {
    constexpr Vec2 kEdges[] = {{0, 0.5f}, {1, 0.5f}, {0.5f, 1}, {0.5f, 0}, {0.5f, 0.5f}, {0, 1}, {1, 1}, {0, 0}, {1, 0}};
    return kEdges[int(anchor)];
}

// ---- Whether the icon is seen

bool Actionable::IsValidCurrentActionable() const { return !onlyShowOnObjectSelect || (image_ && image_->Enabled()); }

void Actionable::SetIconSprite(Sprite* sprite) {
    if (hasIcon && image_) image_->sprite = sprite;
}
void Actionable::ShowIcon(bool show) {
    if (!hasIcon) return;
    if (onlyShowOnObjectSelect) wantsToShowIcon_ = show;
    if (image_ && !(onlyShowOnObjectSelect && show)) image_->SetEnabled(show);
}
void Actionable::OnUpdate() {
    if (!onlyShowOnObjectSelect || !image_) return;
    if (!wantsToShowIcon_) return image_->SetEnabled(false);
    SceneObject* selected = EventData().Selected();
    if (!selected) return;
    if (auto* nested = selected->Get<INestedSelectable>()) selected = nested->GetInternalSelection();
    image_->SetEnabled(selection && selected == &selection->GetObject());
}

// ---- Where the icon lies

Label* Actionable::Text() const { return textOverride ? textOverride.Get() : selection->Get<Label>(Where::Below); }

void Actionable::CreateIcon(bool forceCanvasRefresh) {
    if (image_ && icon_) return;
    const Component* parent = anchorToText ? Text() : nullptr;
    if (!parent) parent = anchorOverride ? static_cast<Component*>(anchorOverride.Get()) : &*selection;
    SceneObject& object = SceneObject::Create("ControllerIcon", &parent->GetTransform());
    image_ = &object.Add<Image>();
    image_->raycasts = false;
    image_->keepsAspect = true;
    icon_ = &object.Add<ControllerIcon>();
    if (forceCanvasRefresh) Canvas::UpdateAll();
    ResetOffset();
}
void Actionable::DestroyIcon() {
    if (hasIcon && icon_) Destroy(&icon_->GetObject());
}

void Actionable::ResetOffset() {
    if (!image_) return;
    RectTransform& area = image_->Rectangle();
    area.SetAnchors(GetEdge(anchor), GetEdge(anchor));
    area.SetPivot(GetInverseAnchor(anchor));
    area.SetAnchored({});
    Transform& place = area.GetTransform();
    place.SetLocalScale(Vec3::One() * scale);

    const Canvas* measure = canvas ? canvas.Get() : image_->OnCanvas();
    const float height = measure ? measure->Get<RectTransform>()->Local().height : 0;
    Vec3 offsetRelativeToParent = place.LocalPosition() + Vec3{offsetX, -offsetY, offsetZ} * height;
    if (Label* text = anchorToText ? Text() : nullptr)
        offsetRelativeToParent.x +=
            (text->Rectangle().Local().width - text->Block().Size().x) * GetTextOffsetScale(text->style.align, anchor);
    place.SetLocalPosition(offsetRelativeToParent);
}

float Actionable::GetTextOffsetScale(ui::Align alignment, RectTransformAnchor anchor) {
    using enum ui::Align;
    const bool isLeft = GetEdge(anchor).x == 0, isRight = GetEdge(anchor).x == 1;
    if (Has(alignment, Left)) return isRight ? -1 : 0;
    if (Has(alignment, Right)) return isLeft ? 1 : 0;
    if (alignment == (Centre | Middle) || alignment == (Centre | Capitals)) return isLeft ? 0.5f : -0.5f;
    return 0;
}

// ---- Names in scenes and templates

void ControllerIcon::Describe(Type<ControllerIcon>& t) {
    t.Name("VYRFramework.ControllerIcon").Base<Behaviour>();
    t.Field("allowUpdating", &ControllerIcon::allowUpdating);
}
void Describe(Type<RectTransformAnchor>& t) {
    using enum RectTransformAnchor;
    t.Name("VYRFramework.RectTransformAnchor").Value("Left", Left).Value("Right", Right).Value("Top", Top);
    t.Value("Bottom", Bottom).Value("Center", Center).Value("TopLeft", TopLeft).Value("TopRight", TopRight);
    t.Value("BottomLeft", BottomLeft).Value("BottomRight", BottomRight);
}
void Actionable::Describe(Type<Actionable>& t) {
    t.Name("VYRFramework.Actionable").Base<Behaviour>();
    t.Field("action", &Actionable::action);
    t.Field("anchor", &Actionable::anchor);
    t.Field("scale", &Actionable::scale);
    t.Field("hasIcon", &Actionable::hasIcon);
    t.Field("offsetX", &Actionable::offsetX);
    t.Field("offsetY", &Actionable::offsetY);
    t.Field("offsetZ", &Actionable::offsetZ);
    t.Field("image", &Actionable::image_);
    t.Field("icon", &Actionable::icon_);
    t.Field("anchorToText", &Actionable::anchorToText);
    t.Field("textOverride", &Actionable::textOverride);
    t.Field("anchorOverride", &Actionable::anchorOverride);
    t.Field("onlyShowOnObjectSelect", &Actionable::onlyShowOnObjectSelect);
    t.Field("selection", &Actionable::selection);
    t.Field("canvas", &Actionable::canvas);
}

}  // namespace game
