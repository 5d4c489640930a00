#pragma once

#include <memory>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "engine/render/material.h"
#include "engine/scene/scene_object.h"
#include "engine/scene/transform.h"
#include "game/screens/roam/event_role.h"

namespace engine {
class LineRenderer;
}  // namespace engine
namespace engine::ui::sprite {
class Label;
}

// Things that events draw into the world. They exist on one peer only, and belong to the kit that made them.
namespace game {

class IFreeroamEventContext;
class NetworkTruck;
struct EventParticipant;

class EventVisual {
public:
    using Vec3 = engine::Vec3;

    explicit EventVisual(engine::SceneObject& object) : object_(&object) {}
    virtual ~EventVisual();
    EventVisual(const EventVisual&) = delete;

    virtual void SetRole(EventRole) = 0;
    Vec3 Position() const;
    void SetPosition(Vec3);                                   // also ends Follow
    void Follow(const engine::Transform*, Vec3 offset = {});  // hidden while that is gone; nullptr: it stays where it is
    void SetVisible(bool);
    void Destroy() { over_ = true; }  // with the next frame. Don't touch it from then on

protected:
    friend class EventWorldKit;
    virtual bool Tick(float seconds);  // false: it has ended, and can be removed
    float AboveTrucks();  // metres between it and the roof of the truck that it follows, or that could stand there

    engine::Ref<engine::SceneObject> object_;

private:
    engine::Ref<engine::Transform> target_;
    Vec3 offset_;
    std::optional<Vec3> ground_;  // below it
    bool follows_ = false, visible_ = true, over_ = false;
};

// A circle that lies on the ground.
class EventRing final : public EventVisual {
public:
    EventRing(engine::SceneObject&, engine::Material&);

    void Set(Vec3 centre, float radius);  // cheap as long as nothing changes
    void SetRole(EventRole) override;
    void SetAlpha(float);  // 0 to 1; at first 0.85
    void SetPulsing(bool on) { pulsing_ = on; }
    void Fill();  // makes the ground inside glow, too. Only for small rings: the glow doesn't follow hills

private:
    bool Tick(float seconds) override;
    void Paint(float alpha);
    void LayFloor();

    engine::LineRenderer &line_, *floor_ = nullptr;
    std::vector<Vec3> points_;
    Vec3 centre_;
    float radius_ = 0, alpha_ = 0.85f, painted_ = -1, time_ = 0;
    EventRole role_ = EventRole::Neutral, paintedRole_ = EventRole::Neutral;
    bool pulsing_ = false;
};

// Light that stands up from a place, to be seen from afar.
class EventBeam final : public EventVisual {
public:
    EventBeam(engine::SceneObject&, engine::Material&, float height);
    void SetRole(EventRole) override;

private:
    bool Tick(float seconds) override;
    void Paint(float alpha);

    engine::LineRenderer& line_;
    EventRole role_ = EventRole::Neutral;
    float painted_ = -1;
};

// A bobbing arrow that points down.
class EventMarker final : public EventVisual {
public:
    EventMarker(engine::SceneObject&, engine::Material&, float size);
    void SetRole(EventRole) override;
    bool IsCovered() const { return covered_; }  // hidden, since a display stands in its place

private:
    bool Tick(float seconds) override;

    engine::LineRenderer& line_;
    const float size_;
    float time_ = 0;
    bool covered_ = false;
};

class EventLine final : public EventVisual {
public:
    EventLine(engine::SceneObject&, engine::Material&, float width);
    void SetPoints(std::span<const Vec3>);  // positions in the world
    void SetPoints(Vec3 from, Vec3 to);
    void SetLoop(bool);
    void SetRole(EventRole) override;
    void SetColour(engine::Colour);

private:
    engine::LineRenderer& line_;
};

// A text that turns to the camera.
class EventLabel final : public EventVisual {
public:
    EventLabel(engine::SceneObject&, float size);
    void SetText(std::string_view);
    // Keeps the label at its place, even where displays cover it, and at this scale.
    void StayPut(float scale) { staysPut_ = scale; }
    void FitInto(float metres) { widest_ = metres; }  // a longer text is smaller, from the next one on
    void StaySteady() { steady_ = true; }             // keeps about the same size on the screen at any distance
    void SetRole(EventRole) override;

private:
    bool Tick(float seconds) override;

    engine::ui::sprite::Label& text_;
    EventRole role_ = EventRole(-1);  // none yet
    bool steady_ = false;
    float staysPut_ = 0;  // if above 0, the text keeps this scale whatever its distance
    float widest_ = engine::kInfinity;
};

// Makes and owns all these things. They stay until Destroy is called, or until the kit is destroyed.
class EventWorldKit {
public:
    using Vec3 = engine::Vec3;

    EventWorldKit(IFreeroamEventContext&, std::string_view name);
    ~EventWorldKit();

    EventRing& Ring(Vec3 centre, float radius, EventRole);
    EventBeam& Beam(Vec3, EventRole, float height = 26);
    EventMarker& Marker(Vec3, EventRole, float size = 2.4f);
    EventLine& Line(EventRole, float width);
    EventLabel& Label(Vec3, std::string_view text, EventRole, float size);

    // These disappear by themselves.
    void Pulse(Vec3, float radius, EventRole, float seconds);  // a circle that grows and fades
    struct PopLook {
        float size = 7, seconds = 1.3f, rise = 4;
        std::size_t most = 100;  // limit at a time. The oldest disappears
    };
    void Pop(Vec3, std::string_view text, EventRole, PopLook = {7, 1.3f, 4, 100});  // rises and is gone: "+5"
    void Fireworks(Vec3) const;

    // Knocks a truck about: m/s and rad/s on top of what it has. Each peer may call it; it counts where the truck is simulated
    // for all, and not while the truck is held.
    static void Push(const NetworkTruck*, Vec3 velocity, Vec3 spin = {});

    const engine::Transform* TruckOf(const EventParticipant&) const;   // nullptr: it has none
    engine::Transform& Root() const { return root_->GetTransform(); }  // objects below this one are destroyed with the kit
    engine::Material& LineMaterial() const { return *lineMaterial_; }

    void Update(float seconds);

private:
    struct Rising;
    template <class V, class... A> V& Make(const char* name, Vec3, EventRole, A&&...);

    IFreeroamEventContext& context_;
    engine::Ref<engine::SceneObject> root_;
    engine::Ref<engine::Material> lineMaterial_, beamMaterial_;
    std::vector<std::unique_ptr<EventVisual>> live_;
    std::vector<Rising> pops_;
};

}  // namespace game
