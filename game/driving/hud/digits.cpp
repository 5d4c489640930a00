#include "game/driving/hud/digits.h"

#include "engine/render/renderer.h"
#include "engine/types/type.h"

using namespace engine;

namespace game {
namespace {

// Where a character lies in the picture. Narrow ones take less room.
struct Glyph {
    char character;
    float u0, u1, v0, v1;
    bool narrow = false;
};
constexpr Glyph kGap{' ', 0, 0, 0, 0},
    kGlyphs[] = {
        {'0', 0.00f, 0.25f, 0.75f, 1.00f},       {'1', 0.25f, 0.50f, 0.75f, 1.00f}, {'2', 0.50f, 0.75f, 0.75f, 1.00f},
        {'3', 0.75f, 1.00f, 0.75f, 1.00f},       {'4', 0.00f, 0.25f, 0.50f, 0.75f}, {'5', 0.25f, 0.50f, 0.50f, 0.75f},
        {'6', 0.50f, 0.75f, 0.50f, 0.75f},       {'7', 0.75f, 1.00f, 0.50f, 0.75f}, {'8', 0.00f, 0.25f, 0.25f, 0.50f},
        {'9', 0.25f, 0.50f, 0.25f, 0.50f},       {'-', 0.50f, 0.75f, 0.25f, 0.50f}, {':', 0.83f, 0.91f, 0.25f, 0.50f, true},
        {'.', 0.10f, 0.17f, 0.00f, 0.25f, true},
};

const Glyph& GlyphOf(char character) {
    for (const Glyph& glyph : kGlyphs)
        if (glyph.character == character) return glyph;
    return kGap;
}

struct Cell {  // the edges of a character, at a size of 100
    float left, right, bottom, top;
};
constexpr Cell kWide{-1.125f, 1.125f, -1.135f, 1.115f}, kNarrow{-0.28915f, 0.36335f, -1.195f, 1.055f};

}  // namespace

void UVTimerText::OnAwake() {
    mesh_ = &Mesh::Create(Name());
    Get<MeshFilter>()->SetSharedMesh(mesh_.Get());
    LayOut();
}
void UVTimerText::OnDestroy() { Destroy(mesh_.Get()); }

void UVTimerText::SetText(std::string_view now) {
    if (text_ == now) return;
    text_ = now;
    LayOut();
}
void UVTimerText::SetSize(float now) {
    size_ = now;
    LayOut();
}
void UVTimerText::SetAlignment(UVTimerTextAlignment now) {
    alignment_ = now;
    LayOut();
}
void UVTimerText::Hide(bool hidden) { Get<MeshRenderer>()->SetEnabled(!hidden); }

void UVTimerText::LayOut() {
    if (!mesh_) return;
    const float wide = size_ * spacing_ / 60, narrow = wide * 0.75f;
    float pen = 0;
    if (alignment_ != UVTimerTextAlignment::Left) {
        for (const char character : text_) pen -= GlyphOf(character).narrow ? narrow : wide;
        if (alignment_ == UVTimerTextAlignment::Center) pen /= 2;
    }
    MeshData now;
    for (std::size_t i = 0; i < text_.size(); i++) {
        const Glyph &glyph = GlyphOf(text_[i]), &next = GlyphOf(text_[std::min(i + 1, text_.size() - 1)]);
        const Cell& cell = glyph.narrow ? kNarrow : kWide;
        const float scale = size_ / 100, left = pen + cell.left * scale, right = pen + cell.right * scale;
        const uint32_t first = uint32_t(now.points.size());
        for (const Vec2 corner : {Vec2{left, cell.bottom}, {right, cell.bottom}, {right, cell.top}, {left, cell.top}})
            now.points.push_back({corner.x, corner.y * scale, 0});
        for (const Vec2 corner :
             {Vec2{glyph.u0, glyph.v0}, {glyph.u1, glyph.v0}, {glyph.u1, glyph.v1}, {glyph.u0, glyph.v1}})
            now.uv.push_back(corner);
        for (const uint32_t corner : {2, 1, 3, 3, 1, 0}) now.indices.push_back(first + corner);
        pen += glyph.narrow || next.narrow ? narrow : wide;
    }
    const MeshData& old = mesh_->Data();
    const bool longer = now.indices.size() != old.indices.size();
    if (longer) mesh_->Edit(Channels::Indices).indices = std::move(now.indices);
    if (longer || now.uv != old.uv) mesh_->Edit(Channels::Uv).uv = std::move(now.uv);
    if (longer || now.points != old.points) {
        mesh_->Edit(Channels::Points).points = std::move(now.points);
        mesh_->RecalculateBox();
    }
}

void Describe(Type<UVTimerText::UVTimerTextAlignment>& t) {
    using enum UVTimerText::UVTimerTextAlignment;
    t.Name("UVTimerText+UVTimerTextAlignment").Value("Left", Left).Value("Center", Center).Value("Right", Right);
}
void UVTimerText::Describe(Type<UVTimerText>& t) {
    t.Name("UVTimerText").Base<Behaviour>();
    t.Property("text", &UVTimerText::Text, &UVTimerText::SetText).Stored();
    t.Property("size", &UVTimerText::Size, &UVTimerText::SetSize).Stored();
    t.Property("alignment", &UVTimerText::Alignment, &UVTimerText::SetAlignment).Stored();
    t.Field("spacing", &UVTimerText::spacing_);
}

}  // namespace game
