#pragma once

#include <string>

namespace game {

struct SnagwirePanelInfo {
    std::string name;
    bool modal = false;
    std::string back;
};

// Information that an open panel gives to the testers' tools.
class ISnagwirePanel {
public:
    virtual ~ISnagwirePanel() = default;
    virtual void DescribePanel(SnagwirePanelInfo&) const = 0;
};

}  // namespace game
