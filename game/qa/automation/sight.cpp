#include "game/qa/automation/sight.h"

#include <fmt/format.h>

#include <algorithm>
#include <cmath>

#include "engine/core/lifecycle.h"
#include "engine/input/screen.h"
#include "engine/physics/collider.h"
#include "engine/render/camera.h"
#include "engine/render/material.h"
#include "engine/render/renderer.h"
#include "engine/render/texture.h"
#include "engine/scene/find.h"
#include "engine/scene/scene_object.h"
#include "engine/scene/transform.h"
#include "engine/types/shared.h"
#include "engine/types/type.h"
#include "engine/ui/canvas/canvas.h"
#include "engine/ui/canvas/graphic.h"
#include "engine/ui/canvas/selectable.h"
#include "engine/ui/doc/basics.h"
#include "engine/ui/doc/document.h"
#include "engine/ui/doc/fields.h"
#include "engine/ui/doc/scroll_view.h"
#include "engine/ui/doc/text_field.h"
#include "engine/ui/gui.h"
#include "engine/ui/sprite/kit_pointers.h"
#include "engine/ui/sprite/label.h"
#include "engine/ui/surface.h"
#include "engine/ui/survey.h"

using namespace engine;

namespace game {

namespace doc = ui::doc;
namespace canvas = ui::canvas;

namespace {

// ---- Documents

void AddShown(const doc::Ptr<doc::Element>& element, float opacity, bool withDisabled, std::vector<Sight>& all) {
    const doc::ResolvedStyle& style = element->Resolved();
    opacity *= style.Opacity();
    if (style.Display() == doc::Display::None || opacity <= 0.01f || !(withDisabled || element->EnabledSelf())) return;
    if (style.Visibility() == doc::Visibility::Visible) all.emplace_back(element, int(all.size()));
    for (const auto& part : element->Parts()) AddShown(part, opacity, withDisabled, all);
}

// Calls with each part that lies on a button, but not with those of another button inside it.
template <class F> void EachOn(const doc::Element& button, const F& call) {
    for (const auto& part : button.Parts()) {
        if (dynamic_cast<const doc::Button*>(part.get())) continue;
        call(*part);
        EachOn(*part, call);
    }
}

bool HasNoText(const doc::Element& element) {
    const auto* const button = dynamic_cast<const doc::Button*>(&element);
    return button && button->Get().empty();
}

// A text or picture on such a button counts as a part of it.
bool BelongsToButton(const doc::Element& element) {
    if (dynamic_cast<const doc::Button*>(&element)) return false;
    const doc::Element* above = element.Parent();
    while (above && !dynamic_cast<const doc::Button*>(above)) above = above->Parent();
    return above && HasNoText(*above);
}

void AddText(const doc::Element& element, std::vector<std::string>& all) {
    if (const auto* const text = dynamic_cast<const doc::Text*>(&element); text && !text->Get().empty())
        all.push_back(text->Get());
}

void AddPicture(const doc::Picture& picture, std::vector<std::string>& all) {
    if (picture.texture) all.push_back(picture.texture->Name());
    if (picture.sprite) all.push_back(picture.sprite->Name());
}
void AddPictures(const doc::Element& element, std::vector<std::string>& all) {
    AddPicture(element.Resolved().BackgroundImage(), all);
    if (const auto* const image = dynamic_cast<const doc::Image*>(&element)) AddPicture(image->Get(), all);
}

Rect Cut(Rect a, Rect b) {
    const Vec2 low(std::max(a.x, b.x), std::max(a.y, b.y));
    const Vec2 high(std::min(a.x + a.width, b.x + b.width), std::min(a.y + a.height, b.y + b.height));
    return low.x < high.x && low.y < high.y ? Rect{low.x, low.y, high.x - low.x, high.y - low.y} : Rect();
}

Rect Between(Vec2 a, Vec2 b) { return {std::min(a.x, b.x), std::min(a.y, b.y), std::abs(a.x - b.x), std::abs(a.y - b.y)}; }

enum class Cuts { Yes, No };  // whether things that are scrolled out of view count

Rect PlaceOf(const doc::Element& element, Cuts cuts) {
    const doc::Panel* const panel = element.OnPanel();
    Rect box = element.World();
    if (!panel || panel->Settings().target || !std::isfinite(box.width + box.height + box.x + box.y)) return {};
    for (const doc::Element* inner = &element; const doc::Element* above = inner->Parent(); inner = above)
        if (auto* const view = dynamic_cast<const doc::ScrollView*>(above))
            if (auto& room = const_cast<doc::ScrollView*>(view)->Viewport(); &room == inner && cuts == Cuts::Yes)
                box = Cut(box, room.World());
    return box.width > 0 && box.height > 0 ? Between(panel->ToScreen(box.Min()), panel->ToScreen(box.Max())) : Rect();
}

// ---- Other interfaces

const std::string& NameOf(const SnagwireElement& element) { return element.name.empty() ? element.id : element.name; }

std::string PathAmong(const std::vector<SnagwireElement>& all, const SnagwireElement& one) {
    std::string path = "/" + NameOf(one);
    std::size_t steps = 0;  // limited, since two elements may each claim to lie in the other
    for (const SnagwireElement* at = &one; !at->parentId.empty() && steps < all.size(); steps++) {
        const auto above = std::ranges::find(all, at->parentId, &SnagwireElement::id);
        if (above == all.end()) break;
        at = &*above;
        path = "/" + NameOf(*at) + path;
    }
    return path;
}

}  // namespace

const char* RoleName(SnagwireElementRole role) {
    constexpr const char* kNames[] = {"Generic", "Button", "Toggle",    "Slider",   "TextField",
                                      "Label",   "Image",  "Container", "ListItem", "Tab"};
    return kNames[int(role)];
}

namespace {

// Sheets and forms of the immediate GUI, whose controls exist only while they are drawn.
class ImmediateControls final : public ISnagwireElementProvider {
    void CollectElements(std::vector<SnagwireElement>& into) const override {
        for (const ui::gui::Shown& one : ui::gui::ShownControls()) {
            const Rect& place = one.place;
            into.push_back(
                {.id = "gui " + one.text,
                 .name = one.text,
                 .text = one.text,
                 .role = SnagwireElementRole::Button,
                 .screenRect = {place.x, float(Screen::Height()) - place.y - place.height, place.width, place.height}});
        }
    }
};
const StartupHook immediate{Startup::Earliest, [] {
                                static const auto& all = *new ImmediateControls;
                                (void)all;
                            }};

// ---- Objects

Rect PlaceOf(std::span<const Vec3> points, const engine::Camera* camera) {
    std::vector<Vec3> seen;
    for (const Vec3 point : points) {
        seen.push_back(camera ? camera->ToScreen(point) : point);
        if (camera && seen.back().z <= 0) return {};  // behind the camera
    }
    const Bounds box = Bounds::Around(seen);
    return {box.Min().x, box.Min().y, 2 * box.half.x, 2 * box.half.y};
}

Rect PlaceOf(const SceneObject& object, Cuts cuts) {
    if (const auto* const rect = object.Get<canvas::RectTransform>()) {
        const canvas::Canvas* const on = object.Get<canvas::Canvas>(Where::Above);
        const engine::Camera* const camera = on ? on->EventCamera() : nullptr;
        Rect box = PlaceOf(rect->Corners(), camera);
        for (const canvas::Mask* const mask : object.GetAll<canvas::Mask>(Where::Above))
            if (cuts == Cuts::No) break;
            else if (const auto* const window = mask->Get<canvas::RectTransform>(); window && window != rect)
                box = Cut(box, PlaceOf(window->Corners(), camera));
        return box;
    }
    // Menus that stand in the scene have a camera of their own.
    const bool isFigure = object.Get<ui::sprite::Figure>() != nullptr;
    const engine::Camera* const camera = isFigure ? ui::sprite::KitPointers::CameraOf(object) : engine::Camera::Main();
    const auto* const renderer = camera ? object.Get<Renderer>() : nullptr;
    const auto* const collider = camera && !renderer ? object.Get<Collider>() : nullptr;
    if (!renderer && !collider) return {};
    const Bounds box = renderer ? renderer->WorldBounds() : collider->WorldBounds();
    const Vec3 corners[] = {box.Min(), box.Max()};
    return PlaceOf(corners, camera);
}

void AddTextures(const Renderer* renderer, std::vector<std::string>& all) {
    if (!renderer) return;
    for (const Material* const material : renderer->SharedMaterials()) {
        if (!material || !material->GetShader()) continue;
        for (const PropertyInfo& info : material->GetShader()->Properties())
            if (info.kind == ShaderKind::Texture)
                if (const Texture* const texture = material->Get<const Texture*>(info.property))
                    all.push_back(texture->Name());
    }
}

template <class T> void AddTypes(const T* record, std::vector<std::string>& all) {
    for (; record; record = record->Base()) all.emplace_back(record->ShortName());
}

}  // namespace

Sight::Sight(std::shared_ptr<doc::Element> element, int order) : element_(std::move(element)), order_(order) {}
Sight::Sight(SceneObject& object) : object_(&object) {}

Sight::Sight(SnagwireElement element, std::string path)
    : told_(std::make_shared<Told>(std::move(element), std::move(path))) {}

SceneObject* Sight::GetObject() const { return object_.Get(); }

bool Sight::operator==(const Sight& other) const {
    if (told_ && other.told_) return told_->element.id == other.told_->element.id;  // they are told anew each time
    return element_ == other.element_ && object_ == other.object_ && !told_ == !other.told_;
}

SnagwireElementOverrides Sight::Overrides() const {
    SnagwireElementOverrides all;
    if (ISnagwireElementInfo::count == 0 || !object_) return all;
    for (const Component* const part : object_->GetAll<Component>())
        if (const auto* const info = dynamic_cast<const ISnagwireElementInfo*>(part)) info->DescribeElement(all);
    return all;
}

std::vector<Sight> Sight::All(bool withInactive) {
    std::vector<Sight> all;
    std::vector<doc::Panel*> panels;
    for (const doc::Document* const document : doc::Document::All()) {
        const auto root = document->Root();
        doc::Panel* const panel = root ? root->OnPanel() : nullptr;
        if (!panel || std::ranges::find(panels, panel) != panels.end()) continue;
        panels.push_back(panel);
        AddShown(panel->Top().shared_from_this(), 1, withInactive, all);
    }
    for (Transform* const place : Find::All<Transform>(withInactive ? Inactive::Include : Inactive::Skip))
        if (const Sight one(place->GetObject()); withInactive || one.Overrides().visible.value_or(true)) all.push_back(one);
    const std::vector<SnagwireElement> told = ISnagwireElementProvider::CollectAll();
    for (const SnagwireElement& one : told)
        if (one.visible || withInactive) all.emplace_back(one, PathAmong(told, one));
    return all;
}

const std::string& Sight::Name() const {
    static const std::string none;
    if (told_) return NameOf(told_->element);
    if (element_) return element_->Name();
    return object_ ? object_->Name() : none;
}

std::string Sight::OtherName() const { return Overrides().name.value_or(""); }

std::string Sight::Path() const {
    if (told_) return told_->path;
    std::string path;
    const auto add = [&](const std::string& name) {
        if (!name.empty()) path = "/" + name + path;
    };
    // the path of a part without a name differs from that of the part around it
    if (element_ && element_->Name().empty()) path = "/";
    for (const doc::Element* at = element_.get(); at; at = at->Parent()) add(at->Name());
    for (const Transform* at = object_ ? &object_->GetTransform() : nullptr; at; at = at->Parent())
        add(at->GetObject().Name());
    return path;
}

std::vector<std::string> Sight::Texts() const {
    std::vector<std::string> all;
    if (told_) {
        if (!told_->element.text.empty()) all.push_back(told_->element.text);
    } else if (const auto own = Overrides().text) {
        all.push_back(*own);
    } else if (!element_) {
        const auto* const label = object_ ? object_->Get<canvas::Label>() : nullptr;
        if (label && !label->text.empty()) all.push_back(label->text);
        const auto* const sign = object_ ? object_->Get<ui::sprite::Label>() : nullptr;
        if (sign && !sign->Text().empty()) all.push_back(sign->Text());
    } else if (HasNoText(*element_)) EachOn(*element_, [&](const doc::Element& part) { AddText(part, all); });
    else if (!BelongsToButton(*element_)) AddText(*element_, all);
    return all;
}

std::string Sight::Setting() const {
    if (const auto* const toggle = dynamic_cast<const doc::Toggle*>(element_.get())) return toggle->Value() ? "On" : "Off";
    if (const auto* const slider = dynamic_cast<const doc::Slider*>(element_.get()))
        return fmt::format("{:.2f}", slider->Value());
    const auto* const text = dynamic_cast<const doc::TextField*>(element_.get());
    return text && !text->edit.secret ? text->Value() : "";
}

std::vector<std::string> Sight::Pictures() const {
    std::vector<std::string> all;
    if (element_) {
        if (!BelongsToButton(*element_)) AddPictures(*element_, all);
        if (HasNoText(*element_)) EachOn(*element_, [&](const doc::Element& part) { AddPictures(part, all); });
    } else if (object_) {
        if (const auto* const image = object_->Get<canvas::Image>(Where::Below); image && image->sprite)
            all.push_back(image->sprite->Name());
        if (const auto* const image = object_->Get<canvas::RawImage>(Where::Below); image && image->texture)
            all.push_back(image->texture->Name());
        AddTextures(object_->Get<Renderer>(), all);
    }
    return all;
}

std::vector<std::string> Sight::Types() const {
    std::vector<std::string> all;
    if (told_) all.push_back(told_->element.type.empty() ? RoleName(told_->element.role) : told_->element.type);
    else if (element_) AddTypes(ValueOf(element_).Type(), all);
    else if (object_)
        for (const Component* part : object_->GetAll<Component>()) all.emplace_back(RecordOf(*part).ShortName());
    return all;
}

std::vector<std::string> Sight::Classes() const {
    std::vector<std::string> all;
    if (element_)
        for (const doc::Word one : element_->Classes()) all.push_back(one.Text());
    return all;
}

bool Sight::Has(std::string_view tag) const {
    if (element_) return element_->Has(tag);
    return object_ && object_->Tag() == tag;
}

Rect Sight::Place() const {
    if (told_) return told_->element.screenRect;
    if (const auto own = Overrides().screenRect) return *own;
    if (element_) return PlaceOf(*element_, Cuts::Yes);
    return object_ ? PlaceOf(*object_, Cuts::Yes) : Rect();
}

bool Sight::IsWhole() const {
    if (told_) return IsOnScreen();
    const Rect seen = Place(), all = element_  ? PlaceOf(*element_, Cuts::No)
                                     : object_ ? PlaceOf(*object_, Cuts::No)
                                               : Rect();
    return seen.width > 0 && seen.width > all.width - 1 && seen.height > all.height - 1;
}

bool Sight::IsOnScreen() const {
    const Rect place = Place();
    return place.width > 0 && place.height > 0 && place.Overlaps({0, 0, float(Screen::Width()), float(Screen::Height())});
}

bool Sight::IsControl() const {
    if (told_) return told_->element.IsInteractable();
    if (const auto own = Overrides().enabled) return *own;
    if (element_)
        return element_->Enabled() && element_->picks &&
               (ui::IsPressable(*element_) || dynamic_cast<const doc::AnyField*>(element_.get()));
    const auto* const control = object_ ? object_->Get<canvas::Selectable>() : nullptr;
    return control && control->IsInteractable();
}

bool Sight::IsCovered() const {
    const ui::Topmost top = ui::TopmostAt(Middle());
    if (told_) return top.element || top.object;
    if (top.element) return !element_ || !(top.element->IsUnder(*element_) || element_->IsUnder(*top.element));
    if (!top.object) return false;
    if (!object_) return true;
    const Transform &above = top.object->GetTransform(), &own = object_->GetTransform();
    return object_->Get<canvas::RectTransform>() && !above.IsUnder(own) && !own.IsUnder(above);
}

bool Sight::IsUnder(const Sight& other) const {
    if (told_ || other.told_) return *this == other;
    if (element_ && other.element_) return element_->IsUnder(*other.element_);
    return object_ && other.object_ && object_->GetTransform().IsUnder(other.object_->GetTransform());
}

bool Sight::Activate() const {
    if (!told_ || !told_->element.enabled || !told_->element.onActivate) return false;
    told_->element.onActivate();
    return true;
}

Sight::Depth Sight::GetDepth() const {
    const auto on = [this](const ui::Surface& surface, int order) {
        const ui::Place place = surface.Where();
        return Depth(false, -place.plane, -place.layer, -place.order, !IsControl(), -order);
    };
    // No surface is known to be above another interface.
    if (told_) return {false, -int(ui::Place::Immediate), 0, -told_->element.sortOrder, !IsControl(), 0};
    const auto far = [](float metres) { return Depth(true, 0, 0, 0, false, metres); };
    if (element_) return element_->OnPanel() ? on(*element_->OnPanel(), order_) : far(kInfinity);
    if (const auto own = Overrides().sortOrder) return {false, -int(ui::Place::Screen), 0, -*own, !IsControl(), 0};
    if (!object_) return far(kInfinity);
    const Transform& place = object_->GetTransform();
    if (canvas::Canvas* const its = object_->Get<canvas::Canvas>(Where::Above)) return on(its->Root(), place.SiblingIndex());
    const engine::Camera* const camera = engine::Camera::Main();
    return far(camera ? Distance(place.Position(), camera->GetTransform().Position()) : kInfinity);
}

}  // namespace game
