#pragma once

namespace engine {
class Sprite;
}

// Forward declarations for the headers of screens and widgets.
namespace engine::ui::canvas {
class Button;
class Canvas;
class CanvasGroup;
class Graphic;
class Image;
class InputField;
class Label;
class LayoutElement;
class PointerEvent;
class RectTransform;
class Scrolling;
class ScrollView;
class Selectable;
class Slider;
class Toggle;
}  // namespace engine::ui::canvas

namespace game {
namespace canvas = engine::ui::canvas;
}
