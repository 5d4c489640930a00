#include "game/framework/ui/input/raycasters.h"

#include <algorithm>

#include "engine/core/log.h"
#include "engine/input/screen.h"
#include "engine/physics/query.h"
#include "engine/render/camera.h"
#include "engine/scene/find.h"
#include "engine/scene/transform.h"
#include "engine/types/type.h"
#include "engine/ui/canvas/canvas.h"
#include "engine/ui/canvas/graphic.h"

using namespace engine;
using ui::PointerHit;

namespace game {
namespace {

std::vector<Ref<canvas::RectTransform>> m_Transforms;
std::vector<ButtonCollider2D*> enabledColliders;

}  // namespace

Vec2 ScreenPointOf(Vec3 world, const Camera* camera) {
    const Vec3 point = camera ? camera->ToScreen(world) : world;
    return {point.x, point.y};
}
Camera* EventCameraOf(const Component& part) {
    const auto* above = part.Get<canvas::Canvas>(Where::Above, Inactive::Include);
    return above ? above->EventCamera() : nullptr;
}

// ---- Plain rectangles

void RectAreaRegistry::Register(canvas::RectTransform& area) {
    Log::Info("Register : " + area.Name());
    if (!std::ranges::count(m_Transforms, Ref(&area))) m_Transforms.push_back(&area);
}
void RectAreaRegistry::Unregister(canvas::RectTransform& area) {
    Log::Info("Uregister : " + area.Name());
    std::erase(m_Transforms, Ref(&area));
}
std::span<const Ref<canvas::RectTransform>> RectAreaRegistry::GetTransforms() { return m_Transforms; }

void RectAreaRaycaster::Cast(const canvas::PointerEvent& event, std::vector<PointerHit>& out) {
    Camera* const camera = EventCamera();
    const Component* eye = camera ? static_cast<Component*>(camera) : ui::EventSystem::Current();
    const auto first = std::ptrdiff_t(out.size());
    for (const auto& area : m_Transforms) {
        if (!area || !area->Contains(event.position, camera)) continue;
        const Vec3 world = area->GetTransform().Position();
        const float distance = Distance(world, eye ? eye->GetTransform().Position() : Vec3());
        out.insert(std::ranges::lower_bound(out.begin() + first, out.end(), distance, {}, &PointerHit::distance),
                   {.object = &area->GetObject(),
                    .camera = camera,
                    .distance = distance,
                    .world = world,
                    .screen = event.position});
    }
}

// ---- Enlarged targets

void BoxCollider2D::OnAwake() {
    if (size != Vec2()) return;
    const Rect area = Get<canvas::RectTransform>()->Local();
    size = {area.width, area.height};
    offset = area.Centre();
}
Vec3 BoxCollider2D::Centre() const { return GetTransform().PointToWorld({offset.x, offset.y, 0}); }
bool BoxCollider2D::Contains(Vec2 screen, Camera* camera) const {
    const auto at = Get<canvas::RectTransform>()->ToLocal(screen, camera);
    return at && std::abs(at->x - offset.x) <= size.x / 2 && std::abs(at->y - offset.y) <= size.y / 2;
}

void ButtonCollider2D::OnEnable() { enabledColliders.push_back(this); }
void ButtonCollider2D::OnDisable() { std::erase(enabledColliders, this); }

uint32_t ButtonCollider2DRaycaster::finalEventMask() const {
    return EventCamera() ? EventCamera()->Mask() & eventMask : ~0u;
}

void ButtonCollider2DRaycaster::Cast(const canvas::PointerEvent& event, std::vector<PointerHit>& out) {
    const Vec2 at = event.position;
    if (at.x < 0 || at.y < 0 || at.x > float(Screen::Width()) || at.y > float(Screen::Height())) return;
    raycastResults_.clear();
    GraphicRaycaster::Cast(event, raycastResults_);
    PreferClosest(at);
    const Vec3 ahead = EventCamera() ? EventCamera()->GetTransform().Forward() : Vec3::Forward();
    const float blocked = BlockingDistance(at);
    for (const PointerHit& hit : raycastResults_) {
        const bool isReversed = Dot(hit.object->GetTransform().Forward(), ahead) <= 0;
        if (!(ignoreReversedGraphics && isReversed) && hit.distance < blocked) out.push_back(hit);
    }
}

// Of all hits whose boxes hold the pointer, keeps the closest, at the depth of its graphic.
void ButtonCollider2DRaycaster::PreferClosest(Vec2 screen) {
    Camera* const camera = EventCamera();
    std::optional<PointerHit> closest;
    float least = kInfinity;
    for (const ButtonCollider2D* button : enabledColliders) {
        const auto* graphic = button->Get<canvas::Graphic>();
        const BoxCollider2D& box = *button->Get<BoxCollider2D>();
        if (!button->findClosest || !graphic || !graphic->raycasts || graphic->OnCanvas() != OnCanvas()) continue;
        if (graphic->Depth() < 0 || !box.Contains(screen, camera)) continue;
        const Ref object(&button->GetObject());
        std::erase_if(raycastResults_, [&](const PointerHit& hit) { return hit.object == object; });
        const float away = Distance(screen, ScreenPointOf(box.Centre(), camera));
        if (away >= least) continue;
        least = away;
        const float distance = camera ? Distance(camera->RayAt(screen).origin, box.Centre()) : 0;
        closest = {.object = object,
                   .camera = camera,
                   .depth = graphic->Depth(),
                   .distance = distance,
                   .world = box.Centre(),
                   .screen = screen};
    }
    if (closest)
        raycastResults_.insert(std::ranges::lower_bound(raycastResults_, closest->depth, std::greater(), &PointerHit::depth),
                               *closest);
}

float ButtonCollider2DRaycaster::BlockingDistance(Vec2 screen) const {
    Camera* const camera = EventCamera();
    if (!camera || blockingObjects == BlockingObjects::None) return kInfinity;
    const Ray ray = camera->RayAt(screen);
    float nearest = kInfinity;
    if (blockingObjects != BlockingObjects::TwoD)
        if (const auto hit = Physics::Raycast(ray, camera->Far() - camera->Near(), {.layers = blockingMask}))
            nearest = hit->distance;
    if (blockingObjects != BlockingObjects::ThreeD)
        for (const BoxCollider2D* box : Find::All<BoxCollider2D>())
            if (blockingMask >> box->GetObject().Layer() & 1 && !box->Get<ButtonCollider2D>() &&
                box->Contains(screen, camera))
                nearest = std::min(nearest, Dot(box->Centre() - ray.origin, ray.direction));
    return nearest;
}

// ---- Names in scenes and templates

void RectAreaRaycaster::Describe(Type<RectAreaRaycaster>& t) { t.Name("VYRFramework.RectAreaRaycaster").Base<Raycaster>(); }
void RenderCamera::Describe(Type<RenderCamera>& t) { t.Name("VYRFramework.RenderCamera").Base<Behaviour>(); }
void BoxCollider2D::Describe(Type<BoxCollider2D>& t) {
    t.Name("VYRFramework.BoxCollider2D").Base<Behaviour>();
    t.Field("size", &BoxCollider2D::size);
    t.Field("offset", &BoxCollider2D::offset);
}
void ButtonCollider2D::Describe(Type<ButtonCollider2D>& t) {
    t.Name("VYRFramework.ButtonCollider2D").Base<Behaviour>();
    t.Field("findClosest", &ButtonCollider2D::findClosest);
}
void Describe(Type<ButtonCollider2DRaycaster::BlockingObjects>& t) {
    using enum ButtonCollider2DRaycaster::BlockingObjects;
    t.Name("VYRFramework.ButtonCollider2DRaycaster+BlockingObjects");
    t.Value("None", None).Value("TwoD", TwoD).Value("ThreeD", ThreeD).Value("All", All);
}
void ButtonCollider2DRaycaster::Describe(Type<ButtonCollider2DRaycaster>& t) {
    t.Name("VYRFramework.ButtonCollider2DRaycaster").Base<GraphicRaycaster>();
    t.Field("ignoreReversedGraphics", &ButtonCollider2DRaycaster::ignoreReversedGraphics);
    t.Field("blockingObjects", &ButtonCollider2DRaycaster::blockingObjects);
    t.Field("m_BlockingMask", &ButtonCollider2DRaycaster::blockingMask);
    t.Field("m_EventMask", &ButtonCollider2DRaycaster::eventMask);
}

}  // namespace game
