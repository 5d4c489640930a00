#pragma once

#include "game/run/scripts/hud_view.h"
#include "game/run/scripts/trucks.h"
#include "game/scripting/scene/world_host.h"

namespace game {

// The base of hosts for a single player: trucks, world and HUD are all on this machine. As long as it exists, it is
// Match::host.
class LocalMatchHost : public IScriptedMatchHost {
public:
    LocalMatchHost();
    ~LocalMatchHost() override;

    TruckList All() const override;
    std::string Name(Truck) const override;
    bool IsLocal(Truck truck) const override { return Trucks::IsPlayer(truck); }

    float Health(Truck truck) const override { return Trucks::LocalHealth(truck); }
    bool IsWrecked(Truck truck) const override { return Trucks::LocalIsWrecked(truck); }
    void Repair(Truck truck) override { Trucks::LocalRepair(truck); }
    void Boost(Truck truck, float metresPerSecond) override { Trucks::LocalBoost(truck, metresPerSecond); }
    void Teleport(Truck truck, engine::Vec3 position) override { Trucks::LocalTeleport(truck, position); }
    void SetGravityScale(Truck truck, float scale) override { Trucks::LocalSetGravityScale(truck, scale); }
    void SetInput(Truck truck, DriveAxis axis, std::optional<float> value) override {
        TruckInput::LocalSet(truck, axis, value);
    }
    DriveControl Taps(Truck truck) const override { return IsLocal(truck) ? TruckInput::LocalTaps() : DriveControl(); }
    IScriptHudRenderer& Hud() override { return hud_; }
    UiToolkitScriptHud& HudHere() override { return hud_.hud; }
    void TickHud() { hud_.Tick(); }

    engine::SceneObject* Spawn(engine::SceneObject* original, engine::Vec3 position, engine::Quat rotation) override {
        return world_.Spawn(original, position, rotation);
    }
    void Despawn(engine::SceneObject* object) override { world_.Despawn(object); }
    void SetVisible(engine::SceneObject* object, bool visible) override { world_.SetVisible(object, visible); }
    void SetGravity(float metresPerSecond2) override { world_.SetGravity(metresPerSecond2); }

protected:
    void WatchForWrecks();  // tells scripts once when a truck is wrecked, and again if that happens after a repair

    std::vector<engine::Ref<engine::SceneObject>> trucks_;

private:
    std::set<engine::Ref<engine::SceneObject>> wrecked_;
    LocalScriptWorldHost world_;
    ScriptHudView hud_;
};

// For mods in a built-in game mode: they see its trucks, but can't change its rules.
class BuiltInModeHost final : public LocalMatchHost {
public:
    void Tick();
};

}  // namespace game
