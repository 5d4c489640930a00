#include "game/editor/gizmos/snap_point_gizmos.h"

#include "engine/render/texture.h"
#include "engine/types/type.h"
#include "engine/ui/gui.h"
#include "game/editor/viewport/pointer.h"

using namespace engine;

namespace game {

void SnapPointGizmos::Clear() {
    for (auto& dots : drawLists_) dots.clear();
}

void SnapPointGizmos::AddPoint(Vec3 point, float sizeMultiplier, Style style) {
    auto& dots = drawLists_[std::size_t(style)];
    const float size = GetScreenSize(point.z);
    dots.insert(std::ranges::upper_bound(dots, size, {}, &Dot::size), {Flat(point), size, sizeMultiplier});
}

float SnapPointGizmos::GetScreenSize(float distance) const {
    constexpr float kSmallestAt = 500;  // metres
    return Lerp(sizeLimits.x, sizeLimits.y, std::pow(1 - Clamp01(distance / kSmallestAt), sizePow)) * SmallerScreenSide();
}

void SnapPointGizmos::OnGui() {
    if (!texture) return;
    const Colour colours[] = {color, selectedColor, activeColor};
    for (std::size_t style = 0; style < drawLists_.size(); style++) {
        ui::gui::tint = colours[style];
        for (const Dot& dot : drawLists_[style]) {
            const float size = dot.size * dot.multiplier;
            ui::gui::Picture({dot.at.x - size / 2, ScreenSize().y - 1 - dot.at.y - size / 2, size, size}, *texture);
        }
    }
}

void SnapPointGizmos::Describe(Type<SnapPointGizmos>& t) {
    t.Name("VYRGames.RuntimeEditor.RuntimeGizmos.SnapPointGizmos").Base<Behaviour>();
    t.Field("m_texture", &SnapPointGizmos::texture);
    t.Field("m_color", &SnapPointGizmos::color);
    t.Field("m_selectedColor", &SnapPointGizmos::selectedColor);
    t.Field("m_activeColor", &SnapPointGizmos::activeColor);
    t.Field("m_sizeLimits", &SnapPointGizmos::sizeLimits);
    t.Field("m_sizePow", &SnapPointGizmos::sizePow);
}

}  // namespace game
