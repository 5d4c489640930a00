#pragma once

#include <memory>

#include "engine/ui/doc/element.h"

namespace game {

namespace doc = engine::ui::doc;

// One of the tabs of the inbox. It lives as long as the inbox does.
class SupportTab : public std::enable_shared_from_this<SupportTab> {
public:
    virtual ~SupportTab() = default;

    virtual void Refresh() = 0;                // asks the service for all that it shows
    virtual void Enter() { Refresh(); }        // when the player comes to it
    virtual void LookForNews() { Refresh(); }  // while another tab is shown
    virtual bool HasNews() const = 0;          // since the player last looked
    virtual void Update() = 0;                 // each frame while the player sees it
    virtual bool Back() { return false; }      // true: it went from a page of its own to the one before
};

}  // namespace game
