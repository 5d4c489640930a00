#pragma once

#include <string>

#include "game/framework/names.h"

namespace VYRGames::SnagwireSdk {

struct SnagwirePanelInfo {
    std::string Name;
    bool Modal = false;
    std::string Back;
};

// What open panels tell the tools of testers about themselves.
class ISnagwirePanel {
public:
    virtual ~ISnagwirePanel() = default;
    virtual void DescribePanel(SnagwirePanelInfo&) const = 0;
};

}  // namespace VYRGames::SnagwireSdk

namespace game {
using namespace VYRGames::SnagwireSdk;
}
