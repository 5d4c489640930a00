#pragma once

#include <array>
#include <string_view>
#include <vector>

#include "engine/assets/node.h"
#include "engine/render/image.h"

namespace game::make {

// Parts of a body's recipe that a player can leave out of its paint, by the first words of their lines.
struct BodyFeature {
    const char *key, *label;
    std::array<std::string_view, 2> paints;

    bool Has(std::string_view word) const { return !word.empty() && (word == paints[0] || word == paints[1]); }
};
inline constexpr std::array<BodyFeature, 6> kBodyFeatures{{
    {"doors", "DOOR LINES", {"gap"}},
    {"lids", "BONNET LINES", {"lid"}},
    {"frames", "WINDOW SEALS", {"seals"}},
    {"bed", "BED LINER", {"liner"}},
    {"eyes", "EYES", {"eye"}},
    {"mouth", "MOUTH", {"teeth", "throat"}},
}};

// The paint of a body without its features, and the paint of each feature, to be laid over it. Colours are multiplied with
// opacity. Any thread.
struct FeaturePaints {
    struct Overlay {
        const BodyFeature* feature;
        engine::Image image;
    };
    engine::Image plain;
    std::vector<Overlay> overlays;
};
FeaturePaints PaintFeatures(const engine::Node& recipe, int size);  // of a `.truck`; `size`: the side in texels

}  // namespace game::make
