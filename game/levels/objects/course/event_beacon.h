#pragma once

#include <string>
#include <vector>

#include "engine/render/renderer.h"
#include "game/editor/inspector/base_inspectable_data.h"
#include "game/levels/gamemodes/freeroam_event_type.h"

namespace game {

// A place where an event of free roam begins when a truck comes near.
class EventBeaconData final : public BaseInspectableData {
public:
    // Beacons that are on, in the order in which they were switched on
    static inline std::vector<engine::Ref<EventBeaconData>> active;

    std::string eventType = "Judge's Call", label;  // the first: an event's name in levels
    int bots = 2;
    bool showBeacon = true;
    engine::Ref<engine::SceneObject> beam;
    engine::Ref<engine::Renderer> iconRenderer;

    FreeroamEventType ModeType() const;  // the first type, if no event has this name
    std::string ModeKey() const;         // the event's name as it is written in paths
    static std::vector<std::string> ModeNames();

    std::string DataGuid() const override { return "freeroam_event_beacon"; }
    void ApplyPropertyChanges() override;
    void CreateControlsUI(engine::SceneObject& parent) override;
    void OnEnable() override;
    void OnDisable() override;
    static void Describe(engine::Type<EventBeaconData>&);
};

}  // namespace game
