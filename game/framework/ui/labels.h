#pragma once

#include <initializer_list>
#include <string>
#include <string_view>

#include "engine/core/colour.h"
#include "engine/core/object.h"
#include "engine/ui/sprite/label.h"

namespace engine {
class Component;
class Material;
}  // namespace engine
namespace engine::ui::canvas {
class Label;
}

// What displays of the sprite kit have in common, above all how they treat their texts.
namespace game {

inline constexpr engine::Colour kPlayerColour{1, 0.92156863f, 0.015686275f, 1};  // of the player's row in a table

std::string Grouped(int number);  // "12,450"; empty for 0

void SetMaterial(engine::ui::sprite::Figure&, engine::Material*);  // for all that it draws; nullptr changes nothing

// The scale at which a display of this width fits into a narrow window; 1 where it fits as it is. The screen is 2 high.
float ScaleToFit(float width);

void PopUp(engine::Component&, float seconds);        // its object springs from nothing to its full size
void ShakeAt(engine::Transform&, engine::Vec3 home);  // says no, and ends there

void Translate(engine::ui::sprite::Label&, std::string_view english);  // which is its own key

struct Caption {
    std::string_view path, english;  // of the label, below the display
};
void Translate(const engine::Component& display, std::initializer_list<Caption>);  // passes over labels that are missing

std::string_view TapToContinue();  // names the button to players who hold a controller

// For what may stand in a sprite menu as well as on a canvas.
struct EitherLabel {
    engine::Ref<engine::ui::sprite::Label> sprite;
    engine::Ref<engine::ui::canvas::Label> canvas;

    static EitherLabel Beside(const engine::Component&);
    void Set(std::string_view) const;  // on those that there are
};

}  // namespace game
