#pragma once

#include <string>

namespace game {

struct SnagwirePanelInfo {
    std::string name;
    bool modal = false;
    std::string back;
};

// What open panels tell the tools of testers about themselves.
class ISnagwirePanel {
public:
    virtual ~ISnagwirePanel() = default;
    virtual void DescribePanel(SnagwirePanelInfo&) const = 0;
};

}  // namespace game
