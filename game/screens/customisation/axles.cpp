#include "game/screens/customisation/axles.h"

#include <algorithm>

#include "engine/scene/transform.h"
#include "engine/types/type.h"
#include "game/driving/parts/axle_steering_rig.h"
#include "game/driving/vehicle/truck_root.h"
#include "game/screens/customisation/styling.h"
#include "game/screens/customisation/suspension.h"

using namespace engine;

namespace game {

using namespace InspectorControlFactory;

void Reward_Axle::OnDataLoaded() {
    if (!std::exchange(zonedColorsInitialized, true)) color1 = color2 = color3 = color4 = DefaultAxleColor;
    CollectionTruckReward::OnDataLoaded();
}

void Reward_Axle::ApplyPropertyChanges() {
    for (Colour* colour : {&color1, &color2, &color3, &color4}) {
        const auto limit = [](float channel) { return std::clamp(channel, 10 / 255.f, 250 / 255.f); };
        *colour = {limit(colour->r), limit(colour->g), limit(colour->b), 1};
    }
    if (auto* suspension = Get<Reward_CustomSuspension>(Where::Below, Inactive::Include))
        suspension->SetAxleGeometry({frontAxleWidth, frontAxlePosition}, {backAxleWidth, backAxlePosition});

    for (const AxleSteeringRig* rig : GetAll<AxleSteeringRig>(Where::Below, Inactive::Include))
        for (const auto& pieces : {rig->housingParts, rig->widthParts})
            for (const Ref<Transform>& piece : pieces)
                StyleAllBelow(
                    piece.Get(),
                    {{"_AxleColor1", color1}, {"_AxleColor2", color2}, {"_AxleColor3", color3}, {"_AxleColor4", color4}});
}

void Reward_Axle::ResetGeometry() {
    frontAxleWidth = backAxleWidth = frontAxlePosition = backAxlePosition = 0;
    DirtyInspector();
    ApplyPropertyChanges();
}

void Reward_Axle::FocusCamera() {
    if (Transform* rear = AxleSteeringRig::RearAxle(GetTransform()))
        ChangeCameraMode(*rear, {GetTransform().EulerAngles().y, 0, 2.8f, 0.1f});
}

void Reward_Axle::CreateRows(RowParent rows) {
    ColorProperty(*this, "Axle Color 1", "m_color1", rows);
    ColorProperty(*this, "Axle Color 2", "m_color2", rows);
    ColorProperty(*this, "Axle Color 3", "m_color3", rows);
    ColorProperty(*this, "Axle Color 4", "m_color4", rows);
    MarkedRow("Front Axle Width", "m_frontAxleWidth", rows);
    MarkedRow("Rear Axle Width", "m_backAxleWidth", rows);
    MarkedRow("Front Axle Position", "m_frontAxlePosition", rows);
    MarkedRow("Rear Axle Position", "m_backAxlePosition", rows);
}

void Reward_Axle::Describe(Type<Reward_Axle>& t) {
    using T = Reward_Axle;
    t.Name("Reward_Axle").Base<CollectionTruckReward>();
    constexpr SliderRange kSteps{-5, 5};
    constexpr FormerlySaveableAs kOnce{"reward_customSuspension"};
    t.Field("m_color1", &T::color1).With(Saveable{"axleColor1"});
    t.Field("m_color2", &T::color2).With(Saveable{"axleColor2"});
    t.Field("m_color3", &T::color3).With(Saveable{"axleColor3"});
    t.Field("m_color4", &T::color4).With(Saveable{"axleColor4"});
    t.Field("m_zonedColorsInitialized", &T::zonedColorsInitialized).With(Saveable{"axleColorsZoned"});
    t.Field("m_frontAxleWidth", &T::frontAxleWidth).With(Saveable{"frontAxleWidth"}, kSteps, kOnce);
    t.Field("m_backAxleWidth", &T::backAxleWidth).With(Saveable{"backAxleWidth"}, kSteps, kOnce);
    t.Field("m_frontAxlePosition", &T::frontAxlePosition).With(Saveable{"frontAxlePosition"}, kSteps, kOnce);
    t.Field("m_backAxlePosition", &T::backAxlePosition).With(Saveable{"backAxlePosition"}, kSteps, kOnce);
}

}  // namespace game
