#pragma once

#include "engine/core/colour.h"
#include "engine/core/event.h"
#include "engine/scene/behaviour.h"
#include "game/framework/core/validation.h"

namespace engine {
class Renderer;
}

namespace game {

// Finds what is drawn at a pixel, whatever the colliders look like. Each selectable renderer carries its id as a colour; a
// pick draws the view once more in these colours.
namespace PixelPerfectSelection {

// A handler invalidates what shall not be picked.
inline constinit engine::Event<engine::Renderer&, ValidationArgs&> ValidateSelectableRenderer;

// Stamps all renderers of the object and below it. A pick does that by itself for the selectable entities, so that
// also those renderers count which a prop has made or repainted since it was placed.
void InitializeObjectForSelection(engine::SceneObject&);

engine::Renderer* GetRendererAtScreenPoint(int x, int y);  // nullptr: nothing that can be selected is drawn there

constexpr engine::Colour32 IdToColor(int32_t id) {
    return {uint8_t(id), uint8_t(id >> 8), uint8_t(id >> 16), uint8_t(id >> 24)};
}
constexpr int32_t ColorToId(engine::Colour32 c) { return int32_t(c.r | c.g << 8 | c.b << 16 | uint32_t(c.a) << 24); }

}  // namespace PixelPerfectSelection

// Makes an object pickable that is no entity.
class SetupSelectableObject final : public engine::Behaviour {
public:
    static void Describe(engine::Type<SetupSelectableObject>&);
};

}  // namespace game
