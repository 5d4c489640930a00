#pragma once

#include <map>

#include "engine/net/session/ids.h"
#include "game/modes/roam/event_world_kit.h"

namespace game {

class FreeroamEvents;

// Markers that all events have in common: an arrow over each truck that matters now, and a light over the place where
// players can join.
class EventOverheadIndicators {
public:
    explicit EventOverheadIndicators(FreeroamEvents&);
    ~EventOverheadIndicators();

    void Frame(float seconds);

private:
    void ShowMarkers();
    void ShowBeacon();

    FreeroamEvents& events_;
    EventWorldKit kit_;
    struct Marked {
        EventMarker* marker = nullptr;
        EventLabel* badge = nullptr;
        bool isWanted = false;  // whether it is needed in this frame
    };
    std::map<std::pair<engine::PlayerRef, engine::NetworkId>, Marked> markers_;
    float untilTexts_ = 0;
    EventBeam* beam_ = nullptr;
    EventRing* ring_ = nullptr;
    engine::Ref<engine::SceneObject> icon_;
    engine::Ref<engine::Material> iconPaint_;
    int iconType_ = -1;
};

}  // namespace game
