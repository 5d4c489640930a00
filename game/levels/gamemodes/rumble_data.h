#pragma once

#include "game/levels/gamemodes/simple_modes.h"
#include "game/levels/objects/zones/occupants.h"

namespace game {

// Whether a point lies in an area that is given in the space of an object.
namespace PlotBounds {

bool Contains(const engine::Transform&, bool circle, float radius, float width, float depth,
              engine::Vec3 worldPoint);  // at any height
bool ContainsBox(const engine::Transform&, float width, float height, float depth, engine::Vec3 worldPoint);

}  // namespace PlotBounds

enum class ZoneShape { Circle, Rectangle };
void Describe(engine::Type<ZoneShape>&);

// The place in which trucks of a rumble earn points. It knows who is in it, and draws its border.
class RumbleZoneData final : public BaseInspectableData {
public:
    template <class T> using Ref = engine::Ref<T>;

    ZoneShape zoneShape = ZoneShape::Circle;
    float zoneRadius = 30, zoneWidth = 50, zoneHeight = 50;  // the last lies along z
    engine::Colour zoneColor{1, 0.5f, 0, 0.3f};
    float pointsPerSecond = 10, trickMultiplier = 1.5f;
    Ref<engine::SceneObject> circleBorder, rectangleBorder;  // of radius 1, and 1 by 1

    bool IsInZone(engine::Vec3 position) const;
    bool IsTruckInZone(const TruckRoot& truck) const { return trucksInZone.Contains(truck); }
    Occupants<TruckRoot> trucksInZone;

    std::string DataGuid() const override { return "scene_rumble_zone_data"; }
    std::string GlobalSettingsTag() const override { return "RUMBLE_ZONE"; }
    void ApplyPropertyChanges() override;
    void CreateControlsUI(engine::SceneObject& parent) override;
    void OnDisable() override;

    static void Describe(engine::Type<RumbleZoneData>&);

private:
    void BuildTrigger();
    void ShowBorder() const;

    Ref<engine::SceneObject> zoneVisualizer_;
};

// Several trucks push each other out of a zone.
class RumbleData final : public SpawnsModeData {
public:
    int matchDuration = 240;            // seconds
    float aiTargetSwitchInterval = 15;  // seconds
    Ref<RumbleZoneData> rumbleZone;

    int MatchDuration() const;

    std::string DataGuid() const override { return "scene_rumble_data"; }
    std::string GamemodeTag() const override { return "RUMBLE"; }
    void ShowExclusiveProps(bool isSelectedGamemode) override;
    void ApplyPropertyChanges() override;

    static void Describe(engine::Type<RumbleData>&);

private:
    void CreateGameModeControlsUI(engine::SceneObject& parent) override;
};

}  // namespace game
