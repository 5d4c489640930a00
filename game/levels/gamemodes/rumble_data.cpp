#include "game/levels/gamemodes/rumble_data.h"

#include "engine/scene/transform.h"
#include "engine/types/type.h"
#include "game/driving/vehicle/truck_root.h"
#include "game/editor/cameras/scene_editor_cameras.h"
#include "game/editor/inspector/control_factory.h"
#include "game/framework/rendering/property_blocks.h"

using namespace engine;

namespace game {
namespace {

using namespace InspectorControlFactory;

constexpr int kShortestMatch = 60, kLongestMatch = 600;
constexpr float kLeastRadius = 5, kMostRadius = 100, kLeastSide = 10, kMostSide = 150, kBoxHeight = 10;

class RumbleZoneTrigger final : public Behaviour {
public:
    Ref<RumbleZoneData> zone;

    void OnTriggerEnter(Collider& other) override {
        if (TruckRoot* truck = TruckOf(other)) zone->trucksInZone.Enter(*truck, other);
    }
    void OnTriggerExit(Collider& other) override { zone->trucksInZone.Leave(other); }

    static void Describe(Type<RumbleZoneTrigger>& t) { t.Name("KRB.RuntimeEditor.RumbleZoneTrigger").Base<Behaviour>(); }
};

}  // namespace

bool PlotBounds::Contains(const Transform& place, bool circle, float radius, float width, float depth, Vec3 worldPoint) {
    const Vec3 local = place.PointToLocal(worldPoint);
    return circle ? std::hypot(local.x, local.z) <= radius : ContainsBox(place, width, kInfinity, depth, worldPoint);
}

bool PlotBounds::ContainsBox(const Transform& place, float width, float height, float depth, Vec3 worldPoint) {
    const Vec3 local = place.PointToLocal(worldPoint);
    return std::abs(local.x) <= width / 2 && std::abs(local.y) <= height / 2 && std::abs(local.z) <= depth / 2;
}

void Describe(Type<ZoneShape>& t) {
    t.Name("KRB.RuntimeEditor.RumbleZoneData+ZoneShape")
        .Storable()
        .Value("Circle", ZoneShape::Circle)
        .Value("Rectangle", ZoneShape::Rectangle);
}

bool RumbleZoneData::IsInZone(Vec3 position) const {
    return PlotBounds::Contains(GetTransform(), zoneShape == ZoneShape::Circle, zoneRadius, zoneWidth, zoneHeight, position);
}

void RumbleZoneData::ApplyPropertyChanges() {
    zoneRadius = std::clamp(zoneRadius, kLeastRadius, kMostRadius);
    zoneWidth = std::clamp(zoneWidth, kLeastSide, kMostSide);
    zoneHeight = std::clamp(zoneHeight, kLeastSide, kMostSide);
    BuildTrigger();
    ShowBorder();
}

void RumbleZoneData::BuildTrigger() {
    DestroyNow(zoneVisualizer_.Get());
    trucksInZone.Clear();
    zoneVisualizer_ = &SceneObject::Create("RumbleZoneVisualizer", &GetTransform());
    zoneVisualizer_->Add<RumbleZoneTrigger>().zone = this;
    if (zoneShape == ZoneShape::Circle) zoneVisualizer_->Add<SphereCollider>().SetRadius(zoneRadius);
    else zoneVisualizer_->Add<BoxCollider>().SetSize({zoneWidth, kBoxHeight, zoneHeight});
    zoneVisualizer_->Get<Collider>()->SetTrigger(true);
}

void RumbleZoneData::ShowBorder() const {
    if (!circleBorder || !rectangleBorder) return;
    circleBorder->SetActive(zoneShape == ZoneShape::Circle);
    circleBorder->GetTransform().SetLocalScale({zoneRadius, 1, zoneRadius});
    rectangleBorder->SetActive(zoneShape == ZoneShape::Rectangle);
    rectangleBorder->GetTransform().SetLocalScale({zoneWidth, 1, zoneHeight});
    for (Renderer* border : GetAll<Renderer>(Where::Below))
        MaterialPropertyBlockPool::Get(border)->Set(Property("_Color"), Colour{zoneColor.r, zoneColor.g, zoneColor.b, 1});
}

void RumbleZoneData::OnDisable() {
    BaseInspectableData::OnDisable();
    trucksInZone.Clear();
}

void RumbleZoneData::CreateControlsUI(SceneObject& parent) {
    EnumProperty(*this, "Zone Shape", "m_zoneShape", parent);
    RangeProperty(*this, "Zone Radius", "m_zoneRadius", kLeastRadius, kMostRadius, parent);
    RangeProperty(*this, "Zone Width", "m_zoneWidth", kLeastSide, kMostSide, parent);
    RangeProperty(*this, "Zone Height", "m_zoneHeight", kLeastSide, kMostSide, parent);
    ColorProperty(*this, "Zone Color", "m_zoneColor", parent);
    RangeProperty(*this, "Points Per Second", "m_pointsPerSecond", 1, 50, parent);
    RangeProperty(*this, "Trick Multiplier", "m_trickMultiplier", 1, 3, parent);
}

void RumbleZoneData::Describe(Type<RumbleZoneData>& t) {
    using T = RumbleZoneData;
    t.Name("KRB.RuntimeEditor.RumbleZoneData").Base<BaseInspectableData>();
    t.Field("m_zoneShape", &T::zoneShape).With(Saveable{"zoneShape"});
    t.Field("m_zoneRadius", &T::zoneRadius).With(Saveable{"zoneRadius"});
    t.Field("m_zoneWidth", &T::zoneWidth).With(Saveable{"zoneWidth"});
    t.Field("m_zoneHeight", &T::zoneHeight).With(Saveable{"zoneHeight"});
    t.Field("m_zoneColor", &T::zoneColor).With(Saveable{"zoneColor"});
    t.Field("m_pointsPerSecond", &T::pointsPerSecond).With(Saveable{"pointsPerSecond"});
    t.Field("m_trickMultiplier", &T::trickMultiplier).With(Saveable{"trickMultiplier"});
    t.Field("circleBorder", &T::circleBorder);
    t.Field("rectangleBorder", &T::rectangleBorder);
}

int RumbleData::MatchDuration() const { return std::clamp(matchDuration, kShortestMatch, kLongestMatch); }

void RumbleData::ShowExclusiveProps(bool isSelectedGamemode) {
    if (rumbleZone) rumbleZone->GetObject().SetActive(isSelectedGamemode && GameModeEnabled());
}

void RumbleData::ApplyPropertyChanges() {
    SpawnsModeData::ApplyPropertyChanges();
    ShowExclusiveProps(MayStand());
}

void RumbleData::CreateGameModeControlsUI(SceneObject& parent) {
    RangeProperty(*this, "Match Duration (seconds)", "m_matchDuration", kShortestMatch, kLongestMatch, parent);
    RangeProperty(*this, "AI Target Switch Interval", "m_aiTargetSwitchInterval", 5, 60, parent);
    CreateSpawnButtons(parent);
    if (rumbleZone) Button(*this, "SelectZone", {"Zone Settings", "Zone Settings"}, parent);
}

void RumbleData::Describe(Type<RumbleData>& t) {
    t.Name("KRB.RuntimeEditor.RumbleData").Base<SpawnsModeData>();
    t.Field("m_matchDuration", &RumbleData::matchDuration).With(Saveable{"matchDuration"});
    t.Field("m_aiTargetSwitchInterval", &RumbleData::aiTargetSwitchInterval).With(Saveable{"aiTargetSwitchInterval"});
    t.Field("m_rumbleZone", &RumbleData::rumbleZone);
    t.Method("SelectZone", [](RumbleData& mode) { SelectAndFocus(&mode.rumbleZone->GetObject()); });
}

}  // namespace game
