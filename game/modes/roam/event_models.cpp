#include "game/modes/roam/event_models.h"

#include "engine/assets/assets.h"
#include "engine/physics/collider.h"
#include "engine/render/renderer.h"
#include "game/modes/roam/event_mode.h"
#include "game/modes/roam/event_objects.h"

using namespace engine;

namespace game {

EventModels::~EventModels() {
    for (const auto& [colour, paint] : paints_) Destroy(paint.Get());
}

Material& EventModels::Paint(Colour colour, float glow) {
    static const Property _Color{"_Color"}, _EmissionColor{"_EmissionColor"};
    Ref<Material>& paint = paints_[{NetworkEventZone::PackColor(colour), RoundToInt(glow * 100)}];
    if (paint) return *paint;
    paint = &Assets::Load<Material>("Primitives/worn")->Copy();
    paint->SetKeyword("_EMISSION", glow > 0);
    paint->SetKeyword("_OPENS", opens_);
    paint->Set(_Color, colour.WithAlpha(1));
    paint->Set(_EmissionColor, (colour * glow).WithAlpha(1));
    return *paint;
}

SceneObject& EventModels::Add(Transform& parent, const Piece& piece, bool solid) {
    SceneObject& shape = Assets::Instantiate(piece.shape, &parent);
    shape.GetTransform().SetLocalPose(piece.at, Quat::Euler(piece.turn));
    shape.GetTransform().SetLocalScale(piece.size);
    shape.Get<Renderer>()->SetSharedMaterial(&Paint(piece.colour, piece.glow));
    if (Collider* const collider = shape.Get<Collider>(); collider && !solid) {
        collider->SetEnabled(false);  // disabled as well, since Destroy only acts at the end of the frame
        Destroy(collider);
    }
    return shape;
}

SceneObject& EventModels::Build(const char* name, Transform& parent, std::initializer_list<Piece> pieces) {
    SceneObject& model = SceneObject::Create(name, &parent);
    for (const Piece& piece : pieces) Add(model.GetTransform(), piece);
    return model;
}

void EventPropLooks::Tick(const IFreeroamEventContext& ctx, float seconds, const Build& build) {
    for (int i = 0; i < IFreeroamEventContext::kObjectives; i++) {
        NetworkEventProp* const prop = EventModeBase::Objective<NetworkEventProp>(ctx, i);
        Look& look = all[std::size_t(i)];
        if (look.prop != prop) {
            look = {.prop = prop, .object = prop ? build(*prop) : nullptr};
            if (look.object) prop->plainShape = false;
        }
        if (!prop || !look.object) continue;
        look.shownFor = prop->hidden ? 0 : look.shownFor + seconds;
        look.object->SetActive(!prop->hidden);
    }
}

}  // namespace game
