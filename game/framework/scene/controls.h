#pragma once

#include "engine/core/maths.h"

namespace engine {
class Transform;
}
namespace engine::ui::canvas {
class Button;
class RectTransform;
class Scrolling;
class Selectable;
}  // namespace engine::ui::canvas

// What screens do again and again with controls on a canvas.
namespace game {

void AffixToAndFill(engine::ui::canvas::RectTransform&, engine::Transform& parent);

// Also fades its pictures to this alpha and its texts to 1; when disabled, to 0.4 of that.
void FullyEnabled(engine::ui::canvas::Button&, bool enabled, float defaultAlpha = 1);
bool IsEnabledActiveAndInteractable(const engine::ui::canvas::Selectable&);

// Places of the content of a scroll view, for RectTransform::SetAnchored.
engine::Vec2 PredictStoppingPosition(const engine::ui::canvas::Scrolling&);  // where it comes to rest by itself
engine::Vec2 GetSnapToPositionToBringChildIntoView(const engine::ui::canvas::Scrolling&,
                                                   const engine::ui::canvas::RectTransform& child);
void ResetContentHeight(engine::ui::canvas::Scrolling&, float height);

}  // namespace game
