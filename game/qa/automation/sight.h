#pragma once

#include <memory>
#include <string>
#include <string_view>
#include <tuple>
#include <vector>

#include "engine/core/object.h"
#include "engine/core/shapes.h"
#include "game/framework/qa/snagwire_element.h"

namespace engine {
class SceneObject;
}
namespace engine::ui::doc {
class Element;
}

namespace game {

const char* RoleName(SnagwireElementRole);

// What a tester can name: an element of a document or of another interface, or an object of the scenes, on a canvas or in the world.
class Sight {
public:
    explicit Sight(std::shared_ptr<engine::ui::doc::Element>, int order = 0);
    explicit Sight(engine::SceneObject&);
    Sight(SnagwireElement, std::string path);

    // All elements that are shown and enabled, all active objects, and what other interfaces tell of themselves.
    // `withInactive` adds the others.
    static std::vector<Sight> All(bool withInactive = false);

    engine::ui::doc::Element* Element() const { return element_.get(); }  // nullptr: it is an object
    engine::SceneObject* GetObject() const;                               // nullptr: it is an element, or gone
    const SnagwireElement* GetTold() const { return told_ ? &told_->element : nullptr; }  // of another interface

    const std::string& Name() const;
    std::string OtherName() const;              // one more, if the object gives itself one
    std::string Path() const;                   // "/menu/levels/PlayButton"
    std::vector<std::string> Texts() const;     // the element's own text; if a button has none, the texts that lie on it
    std::string Setting() const;                // of an element that can be set: "0.50", "On", or the text in it
    std::vector<std::string> Pictures() const;  // the names of what it shows
    std::vector<std::string> Types() const;  // for an element, its class and all base classes; for an object, its components
    std::vector<std::string> Classes() const;  // of an element
    bool Has(std::string_view tag) const;      // of an element: a class of exactly that name

    engine::Rect Place() const;  // pixels from the lower left, without what is scrolled away; without width it can't be seen
    engine::Vec2 Middle() const { return Place().Centre(); }
    bool IsOnScreen() const;
    bool IsWhole() const;              // whether no part of it is scrolled out of view
    bool IsControl() const;            // something to press, slide or write in, and free to be
    bool IsCovered() const;            // a press on its middle would come to something else
    bool IsUnder(const Sight&) const;  // also true for the same element
    bool Activate() const;             // true: it has done itself what a click does

    // The lowest is the nearest to who looks: what lies on the screen, and of that the highest surface. There a button comes
    // before a text that says the same, such as a key's hint.
    using Depth = std::tuple<bool, int, int, float, bool, float>;
    Depth GetDepth() const;

    bool operator==(const Sight&) const;

private:
    struct Told {
        SnagwireElement element;
        std::string path;
    };
    SnagwireElementOverrides Overrides() const;  // what an object says of itself

    std::shared_ptr<engine::ui::doc::Element> element_;
    int order_ = 0;  // place in the order in which elements are drawn
    engine::Ref<engine::SceneObject> object_;
    std::shared_ptr<const Told> told_;  // of another interface
};

}  // namespace game
