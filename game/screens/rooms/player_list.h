#pragma once

#include <list>
#include <string>

#include "engine/net/session/ids.h"
#include "game/framework/ui/uxml_controller.h"

namespace game {

// Lists the players in a room: who hosts, who has voted, and who isn't responding. A click on another player shows their
// truck from all sides.
class PlayerList {
public:
    void Show(doc::Element& list);  // call it each frame; it fills the element

private:
    struct Row {
        engine::PlayerRef player;
        std::string name, tag;
        doc::Ptr<doc::Button> button;
    };
    std::list<Row> rows_;
};

}  // namespace game
