#pragma once

#include <initializer_list>
#include <string_view>

#include "engine/core/event.h"
#include "engine/core/object.h"
#include "engine/render/renderer.h"

namespace engine {
class RenderTexture;
}

namespace game {

// Sets shader values for this renderer only. Values that other parts have set stay.
//     Style(rim, {{"_Bead", colour}, {"_Glossiness", gloss}}, kRimSlot);
using Styles = std::initializer_list<std::pair<std::string_view, engine::ShaderValue>>;
void Style(engine::Renderer*, Styles, int slot = engine::Renderer::kAll);  // nullptr: does nothing
void StyleAllBelow(const engine::Transform*, Styles);

// A line that the player has typed, white on a clear picture.
class TextTexture {
public:
    explicit TextTexture(engine::Size size) : size_(size) {}
    TextTexture(const TextTexture&) = delete;
    ~TextTexture();

    // Draws the text in the middle of the picture, so that it fills this share of the tighter side. nullptr: there is
    // nothing to see.
    const engine::Texture* SetText(std::string_view text, float share);

private:
    void Draw() const;

    engine::Size size_;
    engine::Ref<engine::RenderTexture> tex_;
    std::string drawnText_;
    float drawnTextScale_ = 0;
    engine::Subscription renewed_;  // raised when the graphics card has lost the drawn pictures
};

}  // namespace game
