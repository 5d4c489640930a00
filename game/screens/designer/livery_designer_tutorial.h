#pragma once

#include <functional>
#include <memory>
#include <string>
#include <utility>
#include <vector>

#include "engine/ui/doc/element.h"

namespace game {

// Shows a newcomer one control after the other: a ring around it, and a bubble that tells what it does. A tap goes on, but a
// tap on a text field ends it, and the field takes what is typed. What cannot be seen is left out.
class LiveryDesignerTutorial {
public:
    struct Step {
        std::string text, target;           // what the bubble says; the name of the element that it is about
        std::function<void()> reveal = {};  // makes the element visible
    };

    // The document has "tour" with "ring", "bubble", "bubble-text", "skip-btn" and "next-btn". The call comes once, after the last
    // step or a skip; this may be destroyed within it.
    LiveryDesignerTutorial(engine::ui::doc::Element& root, std::vector<Step>, std::function<void()> closed);
    LiveryDesignerTutorial(const LiveryDesignerTutorial&) = delete;
    ~LiveryDesignerTutorial();

    void Advance();
    void Finish();

private:
    using Element = engine::ui::doc::Element;

    void Listen(Element&, engine::ui::doc::Listener);  // removed when this object is destroyed
    void TapBeside(engine::ui::doc::Click&);
    void ShowStep();
    void Place(const engine::Rect& target);

    std::shared_ptr<Element> root_, tour_;
    std::vector<Step> steps_;
    std::function<void()> closed_;
    std::size_t step_ = 0;
    engine::ui::doc::Timer later_;
    std::vector<std::pair<std::shared_ptr<Element>, engine::ui::doc::Listener>> listeners_;
};

}  // namespace game
