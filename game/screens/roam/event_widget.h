#pragma once

#include <functional>
#include <map>
#include <string>
#include <string_view>
#include <vector>

#include "engine/core/event.h"
#include "engine/ui/doc/basics.h"
#include "game/screens/roam/event_role.h"

namespace game {

namespace doc = engine::ui::doc;

// The small document in which an event shows its own numbers. What is missing in it is skipped. Setting what is there
// already costs next to nothing, so an event may say everything each time.
class EventWidget {
public:
    // With `owns`, the document is removed from the screen when this object is destroyed. `curtain`: a part of it that is
    // elsewhere in the tree.
    explicit EventWidget(doc::Ptr<doc::Element> root, bool owns = true, doc::Ptr<doc::Element> curtain = {})
        : root_(std::move(root)), curtain_(std::move(curtain)), owns_(owns) {}
    ~EventWidget() { Unbind(); }
    EventWidget(const EventWidget&) = delete;

    doc::Element& Root() const { return *root_; }
    doc::Element* Q(std::string_view name);  // nullptr: there is none

    void SetText(std::string_view label, std::string_view text);
    void SetClass(std::string_view element, std::string_view cls, bool on);
    void SetHidden(std::string_view element, bool hidden) { SetClass(element, "hidden", hidden); }
    void SetRole(std::string_view element, EventRole);
    void SetFill(std::string_view element, float share);  // sets the element's width to this share of its parent's
    void Click(std::string_view button, std::function<void()>);
    void Unbind();

    static void ApplyRole(doc::Element&, EventRole);

private:
    doc::Ptr<doc::Element> root_, curtain_;
    const bool owns_;
    std::map<std::string, doc::Ptr<doc::Element>, std::less<>> found_;  // null: the document has no such element
    std::map<doc::Element*, int> fills_;                                // the widths that were set, in thousandths
    std::vector<engine::Subscription> hooks_;
};

}  // namespace game
