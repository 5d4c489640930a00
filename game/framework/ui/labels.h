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

// How displays of the sprite kit handle their texts.
namespace game {

inline constexpr engine::Colour kPlayerColour{1, 0.92156863f, 0.015686275f, 1};  // of the player's row in a table

std::string Grouped(int number);  // "12,450"; empty for 0

// Used for everything that the figure draws; nullptr: no change
void SetMaterial(engine::ui::sprite::Figure&, engine::Material*);

// The scale at which a display of this width fits into a narrow window; 1 where it fits as it is. The screen is 2 high.
float ScaleToFit(float width);

void PopUp(engine::Component&, float seconds);  // makes its object grow from nothing to its full size
// Shakes the object as a sign that something isn't possible, and leaves it at `home`
void ShakeAt(engine::Transform&, engine::Vec3 home);

void Translate(engine::ui::sprite::Label&, std::string_view english);  // the English text serves as the key

struct Caption {
    std::string_view path, english;  // the path of the label below the display, and its English text
};
void Translate(const engine::Component& display, std::initializer_list<Caption>);  // passes over labels that are missing

std::string_view TapToContinue();  // names the button to players who hold a controller

// A label that may be part of a sprite menu or of a canvas.
struct EitherLabel {
    engine::Ref<engine::ui::sprite::Label> sprite;
    engine::Ref<engine::ui::canvas::Label> canvas;

    static EitherLabel Beside(const engine::Component&);
    void Set(std::string_view) const;  // sets the text on the labels that exist
};

}  // namespace game
