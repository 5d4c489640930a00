#include "game/editor/handles/drag_detection.h"

#include "engine/types/type.h"
#include "engine/ui/canvas/controls.h"

namespace game {

void DragHandleDetector::Describe(engine::Type<DragHandleDetector>& t) {
    t.Name("VYRGames.RuntimeEditor.DragHandleDetector").Base<Behaviour>();
}

float SliderDrag::SliderValue() const {
    const auto* slider = Get<engine::ui::canvas::Slider>();
    return slider ? slider->Value() : 0;
}

void SliderDrag::Describe(engine::Type<SliderDrag>& t) {
    t.Name("VYRGames.RuntimeEditor.SliderDrag").Base<Behaviour>();
    t.Field("m_onDragStart", &SliderDrag::onDragStart);
    t.Field("m_onDragEnd", &SliderDrag::onDragEnd);
}

}  // namespace game
