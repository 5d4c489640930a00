#include "game/levels/objects/drag_strip.h"

#include "engine/assets/assets.h"
#include "engine/render/material.h"
#include "engine/render/renderer.h"
#include "engine/render/shader.h"
#include "engine/scene/scene_object.h"
#include "engine/scene/transform.h"
#include "engine/types/type.h"
#include "game/driving/vehicle/truck_root.h"
#include "game/levels/objects/colliders.h"

using namespace engine;

namespace game {

float DragLine::TrackLength() const { return racingLine ? racingLine->Path().Length() : 0; }

// ---- Split times

void DragSplitsEntity::Light(Colour colour) {
    if (!material_) material_ = &Material::Create(*Assets::Load<Shader>("Unlit/CheckpointShader"));
    material_->Set(Property("_Color"), colour);
    for (const Ref<SceneObject>& light : lights)
        if (auto* renderer = light ? light->Get<MeshRenderer>() : nullptr) renderer->SetSharedMaterial(material_.Get());
}

void DragSplitsEntity::OnDestroy() { Destroy(material_.Get()); }

// ---- Staging

// ---- What templates set

void DragLine::Describe(Type<DragLine>& t) {
    t.Name("DragLine").Base<Behaviour>();
    t.Field("dragStart", &DragLine::dragStart);
    t.Field("racingLine", &DragLine::racingLine);
}

void DragSplitsEntity::Describe(Type<DragSplitsEntity>& t) {
    t.Name("DragSplitsEntity").Base<Behaviour>();
    t.Field("Lights", &DragSplitsEntity::lights);
}

}  // namespace game
