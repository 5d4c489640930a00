#include "game/editor/viewport/pixel_perfect_selection.h"

#include <fmt/format.h>

#include "engine/assets/assets.h"
#include "engine/core/log.h"
#include "engine/input/screen.h"
#include "engine/render/graphics.h"
#include "engine/render/image.h"
#include "engine/render/material.h"
#include "engine/render/renderer.h"
#include "engine/render/shader.h"
#include "engine/scene/find.h"
#include "engine/scene/scene_object.h"
#include "engine/scene/transform.h"
#include "engine/types/type.h"
#include "game/editor/entities/runtime_entity.h"
#include "game/editor/viewport/view_camera.h"

using namespace engine;

namespace game {
namespace {

void Stamp(Renderer& renderer) {
    static const Property SHADER_PROP_SELECTION_UID{"_Selection_UID_As_Color"};
    const Colour id = PixelPerfectSelection::IdToColor(renderer.InstanceId());
    Values overrides = renderer.Overrides();
    overrides.Set(SHADER_PROP_SELECTION_UID, Vec4{id.r, id.g, id.b, id.a});
    renderer.SetOverrides(overrides);
}

void StampLoadedSelectableObjects() {
    for (const RuntimeEditableEntity* entity : Find::All<RuntimeEditableEntity>())
        if (entity->IsSelectable()) PixelPerfectSelection::InitializeObjectForSelection(entity->GetObject());
    for (const auto* marked : Find::All<SetupSelectableObject>())
        PixelPerfectSelection::InitializeObjectForSelection(marked->GetObject());
}

Camera& PickingCamera() {
    static Ref<Camera> _selectionCam;
    if (!_selectionCam) {
        SceneObject& object = SceneObject::Create("PixelPerfectSelection_Camera");
        object.KeepAcrossLoads();
        _selectionCam = &object.Add<Camera>();
        _selectionCam->SetEnabled(false);
    }
    return *_selectionCam;
}

// Draws only this one pixel; everything elsewhere is culled.
Colour32 CapturePixel(const Camera& view, Shader& shader, int x, int y) {
    const Temporary target({.width = 1, .height = 1, .format = Format::Data, .depthBits = 24});
    Camera& camera = PickingCamera();
    camera.TakeSettings(view);
    camera.GetTransform().SetPose(view.GetTransform().Position(), view.GetTransform().Rotation());
    camera.SetPart({0, 0, 1, 1});
    camera.SetProjection(ViewCamera::PickMatrix(view, {float(x), float(y), 1, 1}) * view.Projection());
    camera.SetClearing(ClearWith::Colour);
    camera.SetBackground({});
    camera.SetDepth(false);
    camera.SetReplacement(&shader, "Glow");  // glowing parts are left out: they can't be clicked at
    camera.SetTarget(&*target);
    camera.Draw();
    camera.SetTarget(nullptr);

    const DrawInto reading(&*target);
    const Image pixel = Graphics::Read({0, 0, 1, 1});
    if (pixel.bytes.size() < 4) return {};
    return {uint8_t(pixel.bytes[0]), uint8_t(pixel.bytes[1]), uint8_t(pixel.bytes[2]), uint8_t(pixel.bytes[3])};
}

Renderer* FindDrawnAt(const Camera& view, Shader& shader, int x, int y) {
    const Colour32 pixel = CapturePixel(view, shader, x, y);
    const int32_t id = PixelPerfectSelection::ColorToId(pixel);
    if (id == 0) return nullptr;
    auto* renderer = dynamic_cast<Renderer*>(Object::Find(id));
    if (!renderer)
        Log::Warning(
            fmt::format("[PixelPerfectSelection] Failed to find renderer at point ({}, {}). InstanceId={}, "
                        "Color=({}, {}, {}, {})",
                        x, y, id, pixel.r, pixel.g, pixel.b, pixel.a));
    return renderer;
}

bool IsTranslucent(const Renderer& renderer) {
    const Material* const material = renderer.SharedMaterial();
    return material && material->Queue() > 2500;
}

}  // namespace

void PixelPerfectSelection::InitializeObjectForSelection(SceneObject& object) {
    for (Renderer* renderer : object.GetAll<Renderer>(Where::Below, Inactive::Include)) {
        ValidationArgs validation;
        ValidateSelectableRenderer.Raise(*renderer, validation);
        if (!validation.isInvalid) Stamp(*renderer);
    }
}

Renderer* PixelPerfectSelection::GetRendererAtScreenPoint(int x, int y) {
    const Camera* view = ViewCamera::Active();
    if (!view || x < 0 || y < 0 || x >= Screen::Width() || y >= Screen::Height()) return nullptr;
    Shader* shader = Assets::Load<Shader>("Hidden/PixelPerfectSelectionShader");
    if (!shader) {
        Log::Error("[PixelPerfectSelection] Cannot render - selection shader is null!");
        return nullptr;
    }

    StampLoadedSelectableObjects();
    Renderer* const first = FindDrawnAt(*view, *shader, x, y);
    if (!first || !IsTranslucent(*first)) return first;
    // A click into a plot or a zone selects what stands in it. But a click at a pane of glass selects the pane, and not what
    // is behind it.
    first->SetEnabled(false);
    Renderer* const within = FindDrawnAt(*view, *shader, x, y);
    first->SetEnabled(true);
    return within && first->WorldBounds().Contains(within->WorldBounds().centre) ? within : first;
}

void SetupSelectableObject::Describe(Type<SetupSelectableObject>& t) {
    t.Name("VYRGames.RuntimeEditor.SetupSelectableObject").Base<Behaviour>();
}

}  // namespace game
