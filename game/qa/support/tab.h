#pragma once

#include <memory>

#include "engine/ui/doc/element.h"

namespace game {

namespace doc = engine::ui::doc;

// A tab of the inbox. It exists as long as the inbox.
class SupportTab : public std::enable_shared_from_this<SupportTab> {
public:
    virtual ~SupportTab() = default;

    virtual void Refresh() = 0;                // asks the service for everything that the tab shows
    virtual void Enter() { Refresh(); }        // called when the player opens the tab
    virtual void LookForNews() { Refresh(); }  // called while another tab is open
    virtual bool HasNews() const = 0;          // whether there is something new since the player last looked
    virtual void Update() = 0;                 // called each frame while the tab is visible
    virtual bool Back() { return false; }      // true: it went from a page of its own to the one before
};

}  // namespace game
