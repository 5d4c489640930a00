#pragma once

#include <span>

#include "game/driving/hud/drive_control.h"
#include "game/scripting/host/hud_model.h"
#include "game/scripting/scene/options.h"

namespace game {
class UiToolkitScriptHud;

// Scripts know a truck by its root object. Wherever one is asked for, it may be null, or no truck at all.
using Truck = engine::SceneObject*;
using TruckList = engine::List<Truck>;

enum class DriveAxis { Throttle, Brake, Steer, RearSteer };
void Describe(engine::Type<DriveAxis>&);

// What scripts show over the game: to all players, or to the one of a truck.
class IScriptHudRenderer : public IScriptMatchHud {
public:
    using IScriptMatchHud::Text;
    virtual void Text(String id, String text, String anchor, String style, Truck target) = 0;
    virtual void Bar(String id, float value01, String label, String anchor, Truck target) = 0;
    virtual void Tint(String id, engine::Colour, Truck target) = 0;
    virtual void Banner(String text, float seconds, Truck target) = 0;
    virtual void Clear() = 0;
};

class IScriptParticipants {
public:
    virtual ~IScriptParticipants() = default;

    virtual TruckList All() const = 0;
    virtual std::string Name(Truck) const = 0;
    virtual bool IsLocal(Truck) const = 0;
    virtual TruckList Players() const;                        // trucks with a human at the wheel
    virtual Truck LastHitBy(Truck) const { return nullptr; }  // nullptr if the last hit was more than 4 seconds ago
    virtual int Points(Truck) const { return 0; }
    virtual bool IsEliminated(Truck) const { return false; }
};

// Rounds, points and the timer. This base class has none of them, which is what mods see of a built-in mode.
class IScriptMatchHost {
public:
    virtual ~IScriptMatchHost() = default;

    virtual int RoundCount() const { return 0; }
    virtual void SetRoundCount(int) {}
    virtual float RoundTime() const { return 0; }  // 0: there is no round loop
    virtual void SetRoundTime(float seconds) {}
    virtual int Round() const { return 0; }
    virtual bool Running() const { return false; }  // true from the end of a countdown to the end of the round
    virtual float TimeLeft() const { return 0; }

    virtual void AdvanceLoopAfter(float seconds) {}
    virtual void NextRound() {}
    virtual void ResetParticipants() {}
    virtual void Countdown(int seconds) {}
    virtual void EndRound() {}
    virtual void StartTimer(float seconds) {}
    virtual void StopTimer() {}
    virtual void AddPoints(Truck, int points) {}
    virtual void Eliminate(Truck) {}
    virtual void End(Truck winner) {}
};

// Holds the whole state of a match. Changes to trucks also go through it, since another machine may simulate them.
class IScriptedMatchHost : public IScriptMatchHost, public IScriptParticipants, public IScriptWorldHost {
public:
    virtual float Health(Truck) const = 0;
    virtual bool IsWrecked(Truck) const = 0;
    virtual void Repair(Truck) = 0;
    virtual void Boost(Truck, float metresPerSecond) = 0;
    virtual void Teleport(Truck, engine::Vec3) = 0;
    virtual void SetGravityScale(Truck, float) = 0;
    virtual void SetInput(Truck, DriveAxis, std::optional<float>) = 0;  // none: gives the control back to the driver
    virtual DriveControl Taps(Truck) const = 0;  // the buttons that the driver pressed in the last frame
    virtual IScriptHudRenderer& Hud() = 0;
    virtual UiToolkitScriptHud& HudHere() = 0;  // the HUD on this screen
};

}  // namespace game
