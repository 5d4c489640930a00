#pragma once

#include <map>
#include <optional>
#include <string>
#include <vector>

#include "engine/core/maths.h"
#include "engine/ui/doc/controls.h"
#include "game/framework/ui/uxml_controller.h"

namespace game {

// Everything that the compass shows, in world coordinates.
struct CompassView {
    using Vec3 = engine::Vec3;
    struct Driver {
        uint32_t id = 0;
        Vec3 position = {};
        std::string name = {};
    };

    Vec3 origin, heading;  // position of the player's truck; direction of the camera
    std::vector<Driver> drivers = {};
    std::optional<Vec3> event = {};  // an event that the player can join
    std::string eventKind = {};
    std::optional<Vec3> objective = {};  // stays in sight, also when it lies behind
    std::string caption = {};
    bool warns = false;
};

// A strip across the top: north, the other drivers, and where to go. What is nearer is larger.
class MultiplayerCompass {
public:
    explicit MultiplayerCompass(doc::Ptr<doc::Element> strip);

    void Show(const CompassView&);
    void Hide();

private:
    float Along(engine::Vec3 offset) const;                       // pixels from the strip's left end
    void Place(doc::Element&, engine::Vec3 offset, float scale);  // hidden while it lies behind
    void ShowEvent(const CompassView&);
    void ShowDrivers(const CompassView&);
    bool CoversSign(float x, float half) const;
    void HideCoveredNames();
    void HideCoveredLetters();
    void ShowObjective(const CompassView&);

    struct Mark {
        doc::Ptr<doc::Element> all;
        doc::Ptr<doc::Label> name;
    };
    struct Placed {
        doc::Label* name;
        float x, distance;
        float half = 0;  // half the width of the name
    };
    std::vector<Placed> placed_;  // drivers that the compass shows
    doc::Ptr<doc::Element> strip_, beacon_, chevron_, caption_;
    std::map<uint32_t, Mark> drivers_;
    engine::Vec3 heading_;
    std::optional<float> eventAt_, objectiveAt_;  // where these signs are, while they show
    std::string kind_;
};

}  // namespace game
