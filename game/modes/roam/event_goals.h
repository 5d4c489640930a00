#pragma once

#include <string_view>

#include "engine/core/colour.h"
#include "engine/net/session/network_object.h"
#include "engine/net/session/state.h"
#include "engine/scene/scene_object.h"

namespace engine {
class LineRenderer;
}  // namespace engine

// Places to reach and things to pick up, for events that bring templates of their own. As with zones and props, all see them
// alike, and only the host changes them. The built-in events draw their gates and letters themselves.
//     ctx.SpawnObjective(Assets::Load<SceneObject>("Events/NetworkEventWaypoint"), at)->Get<NetworkEventWaypoint>()
namespace game {

inline constexpr engine::Colour kEventGoalColour{1, 0.85f, 0.2f};  // in the world and on the map

// A ring on the ground with a beam of light, and perhaps a flag on both sides.
class NetworkEventWaypoint final : public engine::NetworkBehaviour {
    template <class T> using Net = engine::Net<T>;

public:
    engine::Ref<engine::SceneObject> gateFlag;  // the template for both flags; null: none
    float gateFlagScale = 1;

    Net<float> radius{this};          // metres
    Net<int> index{this};             // an event's own number
    Net<engine::Vec3> gateDir{this};  // the way through the gate; zero: it has no flags

    void Configure(float radius, int index, engine::Vec3 gateDir = {});
    bool Reached(engine::Vec3) const;  // ignores the height

    void OnUpdate() override;
    static void Describe(engine::Type<NetworkEventWaypoint>&);

private:
    engine::LineRenderer& AddLine(const char* name);
    void BuildGate();

    engine::Ref<engine::LineRenderer> ring_;
    float drawnRadius_ = -1;
    bool hasGate_ = false;
};

enum class CollectibleKind : uint8_t { BeachBall, LetterK, LetterR, LetterB };

// Shown until somebody takes it. A letter writes itself on the first label of its template.
class NetworkEventCollectible final : public engine::NetworkBehaviour {
    template <class T> using Net = engine::Net<T>;

public:
    Net<CollectibleKind> kind{this};
    Net<float> radius{this};  // metres
    Net<bool> collected{this};

    std::string_view Letter() const;  // empty: it is none
    int LetterBit() const;            // in a participant's letterMask; 0: it is no letter

    void Configure(CollectibleKind, float radius);
    bool TryCollect();  // false: another peer decides
    void Respawn();
    bool Touched(engine::Vec3) const;  // the height counts, too

    void OnUpdate() override;
    static void Describe(engine::Type<NetworkEventCollectible>&);

private:
    bool shown_ = true, written_ = false;
};

}  // namespace game
