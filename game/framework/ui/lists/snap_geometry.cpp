#include "game/framework/ui/lists/snap_geometry.h"

#include <algorithm>
#include <cmath>

#include "engine/core/maths.h"
#include "engine/types/type.h"

namespace game {

// How many whole things fit. Sizes come from a layout, so 2.9999 is 3.
static float SizeCapacity(float container, float item) {
    const float fitting = container / item, whole = std::nearbyint(fitting);
    return std::abs(fitting - whole) <= 0.01f ? whole : std::floor(fitting);
}

float SnapGeometry::Interval() const { return slots < 1 || Hidden() <= 0 ? 1 : content / float(slots) / Hidden(); }

float SnapGeometry::AddedInterval() const {
    const float rest = std::max(1 - Interval() * SizeCapacity(1, Interval()), 0.f);
    return anchor == SnapAnchor::Right || anchor == SnapAnchor::Top ? rest : anchor == SnapAnchor::Center ? rest / 2 : 0;
}

int SnapGeometry::ViewportCapacity() const {
    if (slots < 1 || content <= 0) return 0;
    return int(std::max(SizeCapacity(view, content / float(slots)) - 1, 0.f));
}

float SnapGeometry::PositionOf(int slot) const {
    const int others = std::min(ViewportCapacity(), slots);
    int first = std::max(std::min(slot, highest), lowest);  // becomes the first item in the view
    if (keepsToMiddle) first = std::max(first - others / 2, 0);
    if (anchor == SnapAnchor::Right || anchor == SnapAnchor::Bottom) first -= others;
    if (anchor == SnapAnchor::Center) first -= others / 2;

    const float step = Interval(), offset = AddedInterval();
    const float wanted = isAcross ? step * float(first) : 1 - step * float(first);
    const float onGrid = std::nearbyint((wanted - offset) / step) * step + offset;
    return std::max(std::min({onGrid, step * float(slots - 1) + offset, 1.f}), offset);
}

int SnapGeometry::NearestSlot(float position, int preferred, std::optional<float> from) const {
    const float same = Interval() / 100;
    int nearest = -1;
    float least = engine::kInfinity;
    for (int slot = std::max(lowest, 0); slot <= std::min(highest, slots - 1); slot++) {
        const float at = PositionOf(slot), away = std::abs(at - position);
        if (from && (at < std::min(*from, position) || at > std::max(*from, position))) continue;
        const bool isPreferred = away <= least + same && std::abs(slot - preferred) < std::abs(nearest - preferred);
        if (away < least - same || isPreferred) nearest = slot, least = away;
    }
    return nearest >= 0 ? nearest : from ? NearestSlot(position, preferred) : 0;
}

void Describe(engine::Type<SnapAnchor>& t) {
    using enum SnapAnchor;
    t.Name("VYRFramework.ScrollRectSnap+Anchor").Value("Left", Left).Value("Right", Right).Value("Top", Top);
    t.Value("Bottom", Bottom).Value("Center", Center);
}

}  // namespace game
