#include "game/framework/ui/panel_order.h"

#include <algorithm>
#include <cmath>

#include "engine/scene/find.h"
#include "engine/ui/canvas/canvas.h"
#include "engine/ui/doc/document.h"

using namespace engine;

namespace game {

int PanelOrder::AboveDialogs(int least) {
    int highest = least - 1;
    for (const ui::doc::Document* document : ui::doc::Document::All()) {
        const int order = document->settings ? TruncateToInt(double(std::ceil(document->settings->order))) : 0;
        if (order <= kHighestDialog) highest = std::max(highest, order);
    }
    for (const ui::canvas::Canvas* other : Find::All<ui::canvas::Canvas>()) highest = std::max(highest, other->order);
    return std::min(highest, kHighestDialog - 1) + 1;
}

}  // namespace game
