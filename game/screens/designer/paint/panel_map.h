#pragma once

#include <cstdint>
#include <utility>
#include <vector>

#include "engine/core/colour.h"
#include "engine/core/maths.h"
#include "engine/core/shapes.h"

namespace engine {
class Texture;
}

namespace game {

class MaskCanvas;
struct PanelKey;

// Which panel of a body each point of its texture belongs to: a number of 8 or more, within 8 of the panel's id. Others are
// gaps between panels.
class PanelMap {
public:
    static constexpr int kGap = 8, kTolerance = 8;
    using Vec2 = engine::Vec2;

    PanelMap() = default;  // a map that knows no panels
    // The panels' numbers are stored in the texture's alpha. If it can't be read, the map is empty
    explicit PanelMap(const engine::Texture*);
    PanelMap(int width, int height, std::vector<uint8_t> labels)
        : width_(width), height_(height), labels_(std::move(labels)) {}

    bool Known() const { return width_ > 0; }
    int Width() const { return width_; }
    int Height() const { return height_; }
    int At(int x, int y) const { return labels_[std::size_t(y) * std::size_t(width_) + std::size_t(x)]; }
    int At(Vec2 uv) const;  // 0: a gap, or nothing is known

    static bool IsOn(int label, int panel) { return label >= kGap && std::abs(label - panel) <= kTolerance; }

    // For each id, the box around its largest piece, in texels; empty if no texel has the id.
    std::vector<engine::RectInt> LargestPieces(std::span<const int> panels) const;

    // Where a picture of this shape (width by height) lies whole on a panel, clear of windows and arches, with air around it.
    // On the texture, 0 to 1; empty: nowhere.
    engine::Rect RoomFor(float aspect, int panel) const;

private:
    int width_ = 0, height_ = 0;
    std::vector<uint8_t> labels_;
};

// A small picture of a panel's outline, for lists.
struct PanelPicture {
    std::string name;
    engine::Texture* texture;  // belongs to the caller
};
std::vector<PanelPicture> PicturesOfMarked(const PanelMap&, const MaskCanvas&, std::span<const PanelKey>);
engine::Colour PanelColour(int index);  // colours of neighbouring panels differ strongly

}  // namespace game
