#pragma once

#include <functional>
#include <map>
#include <optional>
#include <string>
#include <vector>

#include "engine/core/colour.h"
#include "engine/core/shapes.h"
#include "engine/render/camera.h"
#include "engine/render/render_texture.h"
#include "engine/scene/scene_object.h"
#include "game/framework/ui/back_key.h"
#include "game/framework/ui/input/stick_pointer.h"
#include "game/framework/ui/uxml_controller.h"
#include "game/screens/collection/truck_icons.h"

namespace game {

// Everything that the map shows now.
struct FreeroamMapView {
    using Vec3 = engine::Vec3;
    struct Truck {
        uint32_t id = 0;
        Vec3 position = {};
        std::string driver = {}, truck = {};
        bool isSelf = false;
    };
    struct Picture {
        int oid = 0;          // OID of the truck; for a painted truck, that of the one from which it was painted
        std::string paint{};  // id of the paint, if the truck is a painted one
    };
    struct Dot {
        Vec3 position;
        engine::Colour colour;
    };
    struct Event {
        std::string kind, title, objective, win;
        bool followsRoute = false;  // true: the host draws a line for the event; false: an area
        bool needsRival = false;
    };

    std::vector<Truck> trucks = {};
    std::vector<Dot> dots = {};      // places that belong to the present event
    std::optional<Vec3> event = {};  // where the event takes place
    std::vector<Vec3> route = {};    // the points of the event's course
    std::string kind = {}, joinCode = {};
    int ping = -1;  // milliseconds
    int players = 0;
    bool canJoin = false;  // whether the player can join an event that begins soon
    bool isHost = false, canStart = false, autoRotation = false,
         inEvent = false;  // inEvent: the player takes part, and goes nowhere else
    std::string formation = {}, duration = {};
    int bots = 0;
    int wait = 0;            // seconds until the next event may begin
    bool hasRivals = false;  // there are other players, whom some events need
    bool isWorld = false;    // a world is built where it is, so nobody can take everybody to another level from there
};

// The level from above, with everybody in it. A tap brings the player there, or next to another. The host begins events here.
class FreeroamMap final : public UXMLController {
public:
    using Vec3 = engine::Vec3;

    static inline bool opened = false;  // whether any map is open

    std::function<void(Vec3)> onPlace;            // called with a point over the ground where the player wants to be
    std::function<void(uint32_t truck)> onTruck;  // called when the player wants to be beside this truck
    std::function<void(int event, std::vector<Vec3>)> onStart;  // without points, the event starts where the host is
    // The host wants the next value of "formation", "duration", "bots" or "auto"
    std::function<void(std::string_view setting)> onSetting;
    std::function<void(bool open)> onToggle;
    std::function<void(int level)> onLevel;  // the host takes everybody to another level
    std::function<void()> onBrowse;          // the host looks for a level among those that players have published
    std::function<FreeroamMapView::Picture(uint32_t truck)> pictureOf;
    std::function<void()> onJoin, onLeave;  // called when the player joins or leaves the present event
    std::function<void()> onDrone;          // called when the player wants to look around without a truck
    std::function<void()> onTurnBack;       // called before the start, when the player doesn't want to be here after all

    engine::Bounds box;                          // the level's bounds; set before the map opens
    std::vector<FreeroamMapView::Event> events;  // events that the host may begin; set once
    std::vector<std::string> levels;             // where the host may take everybody; set once, too
    int level = -1;                              // index in `levels` of the present level; -1: it isn't one of them

    void Open(bool toSpawn);  // `toSpawn`: the player chooses where to start, and the map stays open until then
    void Close();
    bool IsOpen() const { return open_; }
    void Show(const FreeroamMapView&);

    void OnUpdate() override;
    void OnDestroy() override;
    static void Describe(engine::Type<FreeroamMap>&);

private:
    doc::PanelSettings* CreatePanelSettings() override { return &UIPanelSettingsFactory::CreateWorkbench(82); }
    bool WireUI(doc::Element& root) override;

    bool TakePicture();
    void GoBack();
    void DropPicture();
    void FitPicture();
    engine::Vec2 OnMap(Vec3) const;  // the place in units of the map's picture
    Vec3 InWorld(engine::Vec2 local) const;

    std::string Hint(bool inEvent) const;
    void ShowTrucks(const FreeroamMapView&);
    engine::Task<> ShowPicture(doc::Ptr<doc::Element> marker, FreeroamMapView::Picture);
    void ShowDots(const FreeroamMapView&);
    void ShowHost(const FreeroamMapView&);
    void PaintRoute(engine::ui::Painter&) const;

    void OpenSetup();
    bool CloseSetup();  // false: it wasn't open
    void ChooseEvent(int);
    void ShowLonely();
    void BeginPlacing();
    void PointerIsDown(doc::PointerDown&);
    void PointerMoves(doc::PointerMove&);
    void PointerIsUp(doc::PointerUp&);

    engine::Ref<engine::RenderTexture> picture_;
    engine::Ref<engine::Camera> camera_;
    engine::Subscription renewed_;         // raised when the graphics card has lost what was drawn
    std::optional<StickPointer> pointer_;  // only set while the map is open
    BackKey back_;
    bool open_ = false, wanted_ = false, toSpawn_ = false, choosing_ = false, placing_ = false, drawing_ = false,
         hasRivals_ = true;
    int event_ = 0;
    std::vector<Vec3> drawn_, route_;
    std::map<uint32_t, doc::Ptr<doc::Element>> markers_;
    std::string roster_;
};

}  // namespace game
