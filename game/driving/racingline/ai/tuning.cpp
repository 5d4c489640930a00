#include "game/driving/racingline/ai/tuning.h"

#include "engine/assets/assets.h"
#include "engine/core/error.h"
#include "engine/types/type.h"

using namespace engine;

namespace game {

const AIDriverTuning& AIDriverTuning::Shipped() {
    if (const auto* shipped = Assets::Load<AIDriverTuning>("AIDriverTuning")) return *shipped;
    throw Error("There is no AIDriverTuning");
}

void AIDriverTuning::Describe(Type<AIDriverTuning>& t) {
    t.Name("KRBRacingLine.AIDriverTuning").Base<DataAsset>();
    t.Field("targetSpeedScale", &AIDriverTuning::targetSpeedScale);
    t.Field("cornerGrip", &AIDriverTuning::cornerGrip);
    t.Field("planAccel", &AIDriverTuning::planAccel);
    t.Field("brakeDecel", &AIDriverTuning::brakeDecel);
    t.Field("minTurnRadius", &AIDriverTuning::minTurnRadius);
    t.Field("jumpLaunchScale", &AIDriverTuning::jumpLaunchScale);
    t.Field("landingBrake", &AIDriverTuning::landingBrake);
    t.Field("offGroundThrottle", &AIDriverTuning::offGroundThrottle);
    t.Field("airThrottle", &AIDriverTuning::airThrottle);
    t.Field("slipThrottle", &AIDriverTuning::slipThrottle);
    t.Field("brakeWeight", &AIDriverTuning::brakeWeight);
    t.Field("brakePredictTime", &AIDriverTuning::brakePredictTime);
    t.Field("overspeedBrakeGain", &AIDriverTuning::overspeedBrakeGain);
    t.Field("brakingLookAheadMargin", &AIDriverTuning::brakingLookAheadMargin);
    t.Field("steeringSmoothing", &AIDriverTuning::steeringSmoothing);
    t.Field("steerYawDamping", &AIDriverTuning::steerYawDamping);
    t.Field("slideSteerDamping", &AIDriverTuning::slideSteerDamping);
    t.Field("airSteerScale", &AIDriverTuning::airSteerScale);
    t.Field("lookAheadScale", &AIDriverTuning::lookAheadScale);
    t.Field("lookAheadPerSpeed", &AIDriverTuning::lookAheadPerSpeed);
    t.Field("aimMaxTurn", &AIDriverTuning::aimMaxTurn);
    t.Field("cornerScanTime", &AIDriverTuning::cornerScanTime);
    t.Field("highSpeedSteerScale", &AIDriverTuning::highSpeedSteerScale);
    t.Field("steerFadeSpeed", &AIDriverTuning::steerFadeSpeed);
    t.Field("cruiseCornerLimit", &AIDriverTuning::cruiseCornerLimit);
    t.Field("cruiseMaxAngle", &AIDriverTuning::cruiseMaxAngle);
    t.Field("approachLookAheadScale", &AIDriverTuning::approachLookAheadScale);
    t.Field("approachMinAngle", &AIDriverTuning::approachMinAngle);
    t.Field("approachScoreGain", &AIDriverTuning::approachScoreGain);
    t.Field("driftMaxCornerSpeed", &AIDriverTuning::driftMaxCornerSpeed);
    t.Field("driftRearSteer", &AIDriverTuning::driftRearSteer);
    t.Field("driftMaxSlip", &AIDriverTuning::driftMaxSlip);
    t.Field("slipLimit", &AIDriverTuning::slipLimit);
    t.Field("driftAlignment", &AIDriverTuning::driftAlignment);
    t.Field("wrongWayAngle", &AIDriverTuning::wrongWayAngle);
    t.Field("avoidTime", &AIDriverTuning::avoidTime);
    t.Field("avoidShiftRate", &AIDriverTuning::avoidShiftRate);
    t.Field("avoidRadius", &AIDriverTuning::avoidRadius);
    t.Field("insideBias", &AIDriverTuning::insideBias);
    t.Field("defendRange", &AIDriverTuning::defendRange);
    t.Field("followGap", &AIDriverTuning::followGap);
    t.Field("sideClearance", &AIDriverTuning::sideClearance);
    t.Field("flippedRespawnTime", &AIDriverTuning::flippedRespawnTime);
    t.Field("reverseStuckTime", &AIDriverTuning::reverseStuckTime);
    t.Field("respawnStuckTime", &AIDriverTuning::respawnStuckTime);
    t.Field("lostRespawnTime", &AIDriverTuning::lostRespawnTime);
    t.Field("offTrackRespawnTime", &AIDriverTuning::offTrackRespawnTime);
    t.Field("respawnRollSpeed", &AIDriverTuning::respawnRollSpeed);
}

}  // namespace game
