#pragma once

#include <array>
#include <functional>
#include <initializer_list>
#include <map>

#include "engine/core/colour.h"
#include "engine/render/material.h"
#include "engine/scene/scene_object.h"
#include "engine/scene/transform.h"
#include "game/modes/roam/event_context.h"

namespace game {

class NetworkEventProp;

// Models for events, from plain shapes in bright colours: a bomb, a ghost, a piñata. Each event's visuals keep one of these,
// which makes their materials. A model is destroyed together with its parent.
//     SceneObject& bomb = models_.Build("Bomb", Kit().Root(), {{kBall, {}, Vec3::One(), kBlack}, ...});
class EventModels {
public:
    using Vec3 = engine::Vec3;

    // Names of primitives. Balls and blocks measure 1 m, rods and pills are 1 m across and 2 m high.
    static constexpr const char *kBall = "Primitives/Sphere", *kBlock = "Primitives/Cube", *kRod = "Primitives/Cylinder",
                                *kPill = "Primitives/Capsule";
    struct Piece {
        const char* shape;
        Vec3 at, size;
        engine::Colour colour;
        Vec3 turn = {};     // degrees
        float glow = 0.3f;  // share of its colour that is seen without light
    };

    // `opens`: large models that trucks drive through become transparent where they would hide a truck from its camera.
    explicit EventModels(bool opens = false) : opens_(opens) {}
    ~EventModels();
    EventModels(const EventModels&) = delete;

    engine::SceneObject& Build(const char* name, engine::Transform& parent, std::initializer_list<Piece>);
    engine::SceneObject& Add(engine::Transform& parent, const Piece&, bool solid = false);
    // Returns the same material for the same colour, so don't change it
    engine::Material& Paint(engine::Colour, float glow = 0.3f);

private:
    const bool opens_;
    std::map<std::pair<uint32_t, int>, engine::Ref<engine::Material>> paints_;
};

// Models that an event shows in place of its props' plain shapes. Each is built once, hangs on its prop, and is destroyed
// with it.
class EventPropLooks {
public:
    struct Look {
        engine::Ref<NetworkEventProp> prop;
        engine::Ref<engine::SceneObject> object;  // none: the event has no model for this prop
        float shownFor = 0;                       // seconds since it was hidden last
    };
    using Build = std::function<engine::SceneObject*(NetworkEventProp&)>;

    void Tick(const IFreeroamEventContext&, float seconds, const Build&);  // each frame
    std::array<Look, IFreeroamEventContext::kObjectives> all;              // by objective
};

}  // namespace game
