#include "game/editor/gizmos/snap_point_gizmos.h"

#include "engine/render/texture.h"
#include "engine/types/type.h"
#include "engine/ui/gui.h"
#include "game/editor/viewport/pointer.h"

using namespace engine;

namespace VYRGames::RuntimeEditor::RuntimeGizmos {

void SnapPointGizmos::Clear() {
    for (auto& dots : m_drawLists) dots.clear();
}

void SnapPointGizmos::AddPoint(Vec3 point, float sizeMultiplier, Style style) {
    auto& dots = m_drawLists[std::size_t(style)];
    const float size = GetScreenSize(point.z);
    dots.insert(std::ranges::upper_bound(dots, size, {}, &Dot::size), {Flat(point), size, sizeMultiplier});
}

float SnapPointGizmos::GetScreenSize(float distance) const {
    constexpr float kSmallestAt = 500;  // metres
    return Lerp(m_sizeLimits.x, m_sizeLimits.y, std::pow(1 - Clamp01(distance / kSmallestAt), m_sizePow)) *
           SmallerScreenSide();
}

void SnapPointGizmos::OnGui() {
    if (!m_texture) return;
    const Colour colours[] = {m_color, m_selectedColor, m_activeColor};
    for (std::size_t style = 0; style < m_drawLists.size(); style++) {
        ui::gui::tint = colours[style];
        for (const Dot& dot : m_drawLists[style]) {
            const float size = dot.size * dot.multiplier;
            ui::gui::Picture({dot.at.x - size / 2, ScreenSize().y - 1 - dot.at.y - size / 2, size, size}, *m_texture);
        }
    }
}

void SnapPointGizmos::Describe(Type<SnapPointGizmos>& t) {
    t.Name("VYRGames.RuntimeEditor.RuntimeGizmos.SnapPointGizmos").Base<Behaviour>();
    t.Field("m_texture", &SnapPointGizmos::m_texture);
    t.Field("m_color", &SnapPointGizmos::m_color);
    t.Field("m_selectedColor", &SnapPointGizmos::m_selectedColor);
    t.Field("m_activeColor", &SnapPointGizmos::m_activeColor);
    t.Field("m_sizeLimits", &SnapPointGizmos::m_sizeLimits);
    t.Field("m_sizePow", &SnapPointGizmos::m_sizePow);
}

}  // namespace VYRGames::RuntimeEditor::RuntimeGizmos
