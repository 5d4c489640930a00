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

// Common operations on canvas controls.
namespace game {

void AffixToAndFill(engine::ui::canvas::RectTransform&, engine::Transform& parent);

// Also fades the button's pictures to this alpha, and its texts to 1. For a disabled button, to 0.4 of that.
void FullyEnabled(engine::ui::canvas::Button&, bool enabled, float defaultAlpha = 1);
bool IsEnabledActiveAndInteractable(const engine::ui::canvas::Selectable&);

// Places of the content of a scroll view, for RectTransform::SetAnchored.
// Where the content will come to rest after a flick
engine::Vec2 PredictStoppingPosition(const engine::ui::canvas::Scrolling&);
engine::Vec2 GetSnapToPositionToBringChildIntoView(const engine::ui::canvas::Scrolling&,
                                                   const engine::ui::canvas::RectTransform& child);
void ResetContentHeight(engine::ui::canvas::Scrolling&, float height);

}  // namespace game
