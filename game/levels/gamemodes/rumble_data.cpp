#include "game/levels/gamemodes/rumble_data.h"

#include "engine/scene/transform.h"
#include "engine/types/type.h"
#include "game/driving/vehicle/car_controller.h"
#include "game/editor/cameras/scene_editor_cameras.h"
#include "game/editor/inspector/control_factory.h"
#include "game/framework/rendering/property_blocks.h"

using namespace engine;

namespace KRB::RuntimeEditor {
namespace {

using namespace InspectorControlFactory;

constexpr int kShortestMatch = 60, kLongestMatch = 600;
constexpr float kLeastRadius = 5, kMostRadius = 100, kLeastSide = 10, kMostSide = 150, kBoxHeight = 10;

class RumbleZoneTrigger final : public Behaviour {
public:
    Ref<RumbleZoneData> zone;

    void OnTriggerEnter(Collider& other) override {
        if (CarController* truck = TruckOf(other)) zone->m_trucksInZone.Enter(*truck, other);
    }
    void OnTriggerExit(Collider& other) override { zone->m_trucksInZone.Leave(other); }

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
    return PlotBounds::Contains(GetTransform(), m_zoneShape == ZoneShape::Circle, m_zoneRadius, m_zoneWidth, m_zoneHeight,
                                position);
}

void RumbleZoneData::ApplyPropertyChanges() {
    m_zoneRadius = std::clamp(m_zoneRadius, kLeastRadius, kMostRadius);
    m_zoneWidth = std::clamp(m_zoneWidth, kLeastSide, kMostSide);
    m_zoneHeight = std::clamp(m_zoneHeight, kLeastSide, kMostSide);
    BuildTrigger();
    ShowBorder();
}

void RumbleZoneData::BuildTrigger() {
    DestroyNow(m_zoneVisualizer.Get());
    m_trucksInZone.Clear();
    m_zoneVisualizer = &SceneObject::Create("RumbleZoneVisualizer", &GetTransform());
    m_zoneVisualizer->Add<RumbleZoneTrigger>().zone = this;
    if (m_zoneShape == ZoneShape::Circle) m_zoneVisualizer->Add<SphereCollider>().SetRadius(m_zoneRadius);
    else m_zoneVisualizer->Add<BoxCollider>().SetSize({m_zoneWidth, kBoxHeight, m_zoneHeight});
    m_zoneVisualizer->Get<Collider>()->SetTrigger(true);
}

void RumbleZoneData::ShowBorder() const {
    if (!circleBorder || !rectangleBorder) return;
    circleBorder->SetActive(m_zoneShape == ZoneShape::Circle);
    circleBorder->GetTransform().SetLocalScale({m_zoneRadius, 1, m_zoneRadius});
    rectangleBorder->SetActive(m_zoneShape == ZoneShape::Rectangle);
    rectangleBorder->GetTransform().SetLocalScale({m_zoneWidth, 1, m_zoneHeight});
    for (Renderer* border : GetAll<Renderer>(Where::Below))
        MaterialPropertyBlockPool::Get(border)->Set(Property("_Color"),
                                                    Colour{m_zoneColor.r, m_zoneColor.g, m_zoneColor.b, 1});
}

void RumbleZoneData::OnDisable() {
    BaseInspectableData::OnDisable();
    m_trucksInZone.Clear();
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
    t.Field("m_zoneShape", &T::m_zoneShape).With(Saveable{"zoneShape"});
    t.Field("m_zoneRadius", &T::m_zoneRadius).With(Saveable{"zoneRadius"});
    t.Field("m_zoneWidth", &T::m_zoneWidth).With(Saveable{"zoneWidth"});
    t.Field("m_zoneHeight", &T::m_zoneHeight).With(Saveable{"zoneHeight"});
    t.Field("m_zoneColor", &T::m_zoneColor).With(Saveable{"zoneColor"});
    t.Field("m_pointsPerSecond", &T::m_pointsPerSecond).With(Saveable{"pointsPerSecond"});
    t.Field("m_trickMultiplier", &T::m_trickMultiplier).With(Saveable{"trickMultiplier"});
    t.Field("circleBorder", &T::circleBorder);
    t.Field("rectangleBorder", &T::rectangleBorder);
}

int RumbleData::MatchDuration() const { return std::clamp(m_matchDuration, kShortestMatch, kLongestMatch); }

void RumbleData::ShowExclusiveProps(bool isSelectedGamemode) {
    if (m_rumbleZone) m_rumbleZone->GetObject().SetActive(isSelectedGamemode && GameModeEnabled());
}

void RumbleData::ApplyPropertyChanges() {
    SpawnsModeData::ApplyPropertyChanges();
    ShowExclusiveProps(true);
}

void RumbleData::CreateGameModeControlsUI(SceneObject& parent) {
    RangeProperty(*this, "Match Duration (seconds)", "m_matchDuration", kShortestMatch, kLongestMatch, parent);
    RangeProperty(*this, "AI Target Switch Interval", "m_aiTargetSwitchInterval", 5, 60, parent);
    CreateSpawnButtons(parent);
    if (m_rumbleZone) Button(*this, "SelectZone", {"Zone Settings", "Zone Settings"}, parent);
}

void RumbleData::Describe(Type<RumbleData>& t) {
    t.Name("KRB.RuntimeEditor.RumbleData").Base<SpawnsModeData>();
    t.Field("m_matchDuration", &RumbleData::m_matchDuration).With(Saveable{"matchDuration"});
    t.Field("m_aiTargetSwitchInterval", &RumbleData::m_aiTargetSwitchInterval).With(Saveable{"aiTargetSwitchInterval"});
    t.Field("m_rumbleZone", &RumbleData::m_rumbleZone);
    t.Method("SelectZone", [](RumbleData& mode) { SelectAndFocus(&mode.m_rumbleZone->GetObject()); });
}

}  // namespace KRB::RuntimeEditor
