#pragma once

#include "engine/assets/assets.h"
#include "engine/input/device.h"
#include "engine/input/screen.h"
#include "engine/scene/transform.h"
#include "engine/ui/canvas/canvas.h"
#include "engine/ui/canvas/graphic.h"
#include "game/framework/ui/input/navigation_input_module.h"
#include "game/framework/ui/input/raycasters.h"
#include "tests/engine_test.h"

namespace game {

// A canvas with the game's input module, a mouse and a keyboard. Positions are pixels from its middle.
class WidgetStage : public engine::EngineTest {
protected:
    using Vec2 = engine::Vec2;

    WidgetStage() : EngineTest({.content = {"content"}, .pictures = false, .firstScene = false}) {
        screen_.GetObject().Add<ButtonCollider2DRaycaster>();
        Frame();
    }

    canvas::RectTransform& Area(Vec2 at, Vec2 size, const engine::Component* parent = nullptr) const {
        auto& area = engine::SceneObject::Create("Widget", &(parent ? parent : &screen_)->GetTransform())
                         .Add<canvas::RectTransform>();
        area.SetSizeDelta(size);
        area.SetAnchored(at);
        return area;
    }
    template <class T> T& Make(Vec2 at = {}, Vec2 size = {100, 40}, const engine::Component* parent = nullptr) const {
        engine::SceneObject& object = Area(at, size, parent).GetObject();
        object.Add<canvas::Image>();
        return object.Add<T>();
    }
    template <class T> T& Part(const std::string& name) const {
        return engine::Assets::Instantiate<T>("UI/parts/canvas/" + name, &screen_.GetTransform());
    }

    static Vec2 Pixels(Vec2 at) { return Vec2{float(engine::Screen::Width()), float(engine::Screen::Height())} / 2 + at; }
    void Point(Vec2 at, bool isDown = false) const {
        mouse_->Queue({.position = Pixels(at),
                       .buttons = isDown ? engine::List<engine::Key>{engine::Key::MouseLeft} : engine::List<engine::Key>()});
        Frame();
    }
    void Click(Vec2 at) const {
        for (const bool isDown : {false, true, false}) Point(at, isDown);
    }
    void Hold(Vec2 from, Vec2 to, int frames = 10) const {  // drags, and keeps the button pressed
        Point(from);
        for (int i = 0; i <= frames; i++) Point(engine::Lerp(from, to, float(i) / float(frames)), true);
    }
    void Press(engine::Key key) const {
        keyboard_->Queue({key});
        Frame();
        keyboard_->Queue({});
        Frame();
    }

    canvas::Canvas& screen_ = engine::SceneObject::Create("Canvas").Add<canvas::Canvas>();
    engine::ui::EventSystem& system_ = engine::Assets::Instantiate<engine::ui::EventSystem>("UI/parts/canvas/EventSystem");
    const std::shared_ptr<engine::Mouse> mouse_ = engine::Mouse::Add("TestMouse");
    const std::shared_ptr<engine::Keyboard> keyboard_ = engine::Keyboard::Add("TestKeyboard");
};

// Records the values of an event.
template <class T> struct Heard : std::vector<T> {
    template <class E> explicit Heard(E& event)
        : listening(event.Add([this](const T& value, auto&&...) { this->push_back(value); })) {}
    engine::Subscription listening;
};
struct Counted {
    template <class E> explicit Counted(E& event) : listening(event.Add([this](auto&&...) { count++; })) {}
    int count = 0;
    engine::Subscription listening;
};

}  // namespace game
