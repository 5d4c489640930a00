#pragma once

#include "engine/core/colour.h"
#include "engine/net/session/network_object.h"
#include "engine/net/session/state.h"
#include "engine/render/material.h"
#include "engine/scene/scene_object.h"
#include "game/screens/roam/event_role.h"

// Things that events put into the world, seen alike by all. They always belong to the host, and only the host changes them.
namespace game {

class NetworkTruck;

// A circular area, perhaps with a platform. Rings and beams around it are up to an event's visuals.
class NetworkEventZone final : public engine::NetworkBehaviour {
    template <class T> using Net = engine::Net<T>;

public:
    Net<engine::Vec3> center{this};  // the middle of the platform's upper side
    Net<float> radius{this};
    Net<float> platformHeight{this};  // 0.01 or less: there is no platform
    Net<bool> discPlatform{this};     // true: a round platform; false: a square one
    Net<uint32_t> colorPacked{this};
    Net<int> segment{this};  // an event's own number, told with each move

    void Configure(engine::Vec3 centre, float radius, float platformHeight, engine::Colour, bool disc);
    void Relocate(engine::Vec3 centre, int segment);
    void SetRadius(float);
    bool Contains(engine::Vec3) const;  // ignores the height. The edge counts as inside
    static uint32_t PackColor(engine::Colour);
    engine::Colour ZoneColour() const;

    void OnSpawned() override;
    void OnUpdate() override;
    void OnDestroy() override;
    static void Describe(engine::Type<NetworkEventZone>&);

private:
    void ApplyPlatform();

    engine::Ref<engine::SceneObject> platform_;
    engine::Ref<engine::Material> paint_;
    float appliedHeight_ = -1, appliedRadius_ = 0;
    bool appliedDisc_ = false;
};

enum class EventPropKind : uint8_t { Orb, Flag, Bomb, Crate, Hazard, Pillar };

// An object of an event that lies on the ground, moves, or is carried by a truck.
class NetworkEventProp final : public engine::NetworkBehaviour {
    template <class T> using Net = engine::Net<T>;

public:
    Net<engine::Vec3> position{this};  // only valid while nobody carries it
    Net<float> yaw{this};
    Net<EventPropKind> kind{this};
    Net<EventRole> role{this};  // decides its colour
    Net<float> radius{this};    // metres. Decides its size, and how close a truck must come to touch it
    Net<engine::NetworkId> carrier{this};
    Net<bool> solid{this};   // whether trucks collide with it
    Net<bool> hidden{this};  // whether it can neither be seen nor touched
    Net<int> state{this};    // has a different meaning in each event

    void Configure(EventPropKind, EventRole, float radius, bool solid);
    void MoveTo(engine::Vec3, float yaw = 0);
    void AttachTo(const NetworkTruck*);  // nullptr changes nothing
    void Drop();                         // drops it where it is shown now
    void Drop(engine::Vec3);
    void SetHidden(bool);
    bool Touches(engine::Vec3, float extra = 0) const;  // ignores the height

    // An event with a look of its own hangs it here, and switches the plain shape off.
    bool plainShape = true;

    void OnSpawned() override;
    void OnUpdate() override;
    void OnDestroy() override;
    static void Describe(engine::Type<NetworkEventProp>&);

private:
    void BuildShape();

    engine::Ref<engine::SceneObject> shape_;
    engine::Ref<engine::Material> paint_;
    int builtKind_ = -1;
    float builtRadius_ = -1;
    bool builtSolid_ = false;
    int paintedRole_ = -1;
};

// The templates of both. nullptr, and a line in the log: it is missing.
namespace FreeroamEventPrefabs {
const engine::SceneObject* Zone();
const engine::SceneObject* Prop();
}  // namespace FreeroamEventPrefabs

}  // namespace game
