#include "game/screens/customisation/styling.h"

#include <algorithm>

#include "engine/assets/assets.h"
#include "engine/render/commands.h"
#include "engine/render/graphics.h"
#include "engine/render/render_texture.h"
#include "engine/scene/transform.h"
#include "engine/ui/batch.h"
#include "engine/ui/font.h"
#include "engine/ui/text.h"
#include "game/framework/rendering/property_blocks.h"

using namespace engine;

namespace game {

void Style(Renderer* renderer, Styles styles, int slot) {
    if (!renderer) return;
    const auto block = MaterialPropertyBlockPool::Get(renderer, slot);
    for (const auto& [name, value] : styles) block->Set(Property(name), value);
}

void StyleAllBelow(const Transform* root, Styles styles) {
    if (!root) return;
    for (MeshRenderer* renderer : root->GetAll<MeshRenderer>(Where::Below, Inactive::Include)) Style(renderer, styles);
}

TextTexture::~TextTexture() { Destroy(tex_.Get()); }

const Texture* TextTexture::SetText(std::string_view text, float share) {
    constexpr int kMostLetters = 200;  // more could not be read, and a saved text may have any length
    text = ui::FirstUnits(text, kMostLetters);
    if (text.empty() || share <= 0) return nullptr;
    if (tex_ && text == drawnText_ && share == drawnTextScale_) return tex_.Get();
    if (!tex_) {
        tex_ = &RenderTexture::Create("TruckText", {size_.width, size_.height});
        renewed_ = Graphics::OnRenewed.Add([this] { Draw(); });
    }
    drawnText_ = text;
    drawnTextScale_ = share;
    Draw();
    return tex_.Get();
}

void TextTexture::Draw() const {
    constexpr float kCapitals = 0.72f;  // how much of a line's height capitals fill
    const ui::TextBlock letters(
        drawnText_, {.font = Assets::Load<ui::Font>("Fonts/Standard"), .size = 64, .markup = false, .wrap = false});
    const Vec2 room{float(size_.width), float(size_.height)}, taken = letters.Size();
    ui::Batch batch;
    if (taken.x > 0 && taken.y > 0) {
        const float scale = drawnTextScale_ * std::min(room.x / taken.x, room.y / (taken.y * kCapitals));
        batch.Push(Mat4::Pose({room.x / 2, room.y / 2, 0}, {}, {scale, -scale, 1}));
        letters.Draw(batch, taken * -0.5f);
        batch.Pop();
    }
    Commands commands;
    commands.Clear(Colour{1, 1, 1, 0});
    batch.Send(commands);
    const DrawInto into(tex_.Get());
    commands.Run();
}

}  // namespace game
