#pragma once

#include <array>
#include <optional>

#include "engine/core/colour.h"
#include "engine/core/maths.h"
#include "engine/core/object.h"
#include "game/driving/damage/scrapes/scrape_paint_mask.h"

namespace engine {
class Body;
}

namespace game {

class DentedMesh;

// Removes paint where a mesh scrapes along something, and adds the paint that others leave on it.
class ScrapedPaint {
public:
    using Vec3 = engine::Vec3;

    explicit ScrapedPaint(DentedMesh& mesh) : mesh_(mesh) {}

    void Setup();                                          // does nothing if the material has no paint that can come off
    ScrapePaintMask* Mask() const { return mask_.Get(); }  // nullptr: its paint stays, or is untouched

    void Chip(Vec3 point, Vec3 normal);  // leaves a chip, for a hit without any sliding
    // Something slides along it, in this direction and at this speed, in the world. `tint`: the paint that it leaves.
    void Scrape(Vec3 point, Vec3 direction, Vec3 normal, float speed, engine::Colour tint);

    const ScrapePaintMask* OtherTruckPaint(const engine::Body*) const;  // nullptr: the body isn't part of a truck
    engine::Colour TransferTintFrom(const engine::Body*) const;         // transparent: it leaves none

private:
    struct Snapped {
        Vec3 point;  // on the body shell with its present dents
        std::size_t corner;
    };
    struct Contact {
        Vec3 point, normal, way;  // `way` is in the world
        double time = -1;
    };
    std::optional<Snapped> SnapToShell(Vec3 point, Vec3 normal, float maxSquared) const;
    void PaintScrape(Vec3 point, Vec3 direction, Vec3 normal, engine::Colour tint);
    void PaintStreaks(const Contact&, float band);

    DentedMesh& mesh_;
    engine::Ref<ScrapePaintMask> mask_;
    engine::Colour lastScrapeTint_;
    Vec3 lastScrapePos_{0, -99999, 0};      // in the world
    Vec3 lastStrokeLocal_, lastStrokeDir_;  // the end of the last stroke, and its way; none after a stamp
    double lastScrapeTime_ = -1, lastStrokeTime_ = -1;
    std::array<Contact, 4> scrapeHistory_;
    std::size_t scrapeHistoryHead_ = 0;
    mutable engine::Ref<engine::Body> otherRbCache_;  // the body whose paint was looked up last
    mutable engine::Ref<ScrapePaintMask> otherPaintCache_;
};

}  // namespace game
