#include "game/driving/tricks/trick_settings.h"

#include "engine/scene/find.h"
#include "engine/scene/scene_object.h"
#include "engine/types/type.h"

using namespace engine;

namespace game {

TrickSettings& TrickSettings::Instance() {
    static Ref<TrickSettings> known;
    if (!known) known = Find::First<TrickSettings>();
    if (!known) known = &SceneObject::Create("TrickSettings").Add<TrickSettings>();
    return *known;
}

void TrickSettings::Describe(Type<TrickSettings>& t) {
    t.Name("TrickSettings").Base<Behaviour>();
    t.Field("consecutiveTrickTime", &TrickSettings::consecutiveTrickTime);
    t.Field("wheelStabilityTrickTime", &TrickSettings::wheelStabilityTrickTime);
    t.Field("slapWheelieActivateAngleStart", &TrickSettings::slapWheelieActivateAngleStart);
    t.Field("slapWheelieActivateAngleEnd", &TrickSettings::slapWheelieActivateAngleEnd);
    t.Field("slapWheelieInitialScore", &TrickSettings::slapWheelieInitialScore);
    t.Field("slapWheelieTimeFromBounce", &TrickSettings::slapWheelieTimeFromBounce);
    t.Field("slapWheelieOffGroundAllowance", &TrickSettings::slapWheelieOffGroundAllowance);
    t.Field("slapWheelieAngleMulti", &TrickSettings::slapWheelieAngleMulti);
    t.Field("slapWheelieDistanceMulti", &TrickSettings::slapWheelieDistanceMulti);
    t.Field("slapWheelieActivateTime", &TrickSettings::slapWheelieActivateTime);
    t.Field("slapWheelieActivateDistance", &TrickSettings::slapWheelieActivateDistance);
    t.Field("skyWheelieActivateAngleStart", &TrickSettings::skyWheelieActivateAngleStart);
    t.Field("skyWheelieActivateAngleEnd", &TrickSettings::skyWheelieActivateAngleEnd);
    t.Field("skyWheelieInitialScore", &TrickSettings::skyWheelieInitialScore);
    t.Field("skyWheelieActivateTime", &TrickSettings::skyWheelieActivateTime);
    t.Field("skyWheelieAngleMulti", &TrickSettings::skyWheelieAngleMulti);
    t.Field("skyWheelieHeightMulti", &TrickSettings::skyWheelieHeightMulti);
    t.Field("skyWheelieDistanceMulti", &TrickSettings::skyWheelieDistanceMulti);
    t.Field("airActivateTime", &TrickSettings::airActivateTime);
    t.Field("airActivateDistance", &TrickSettings::airActivateDistance);
    t.Field("airDistanceMulti", &TrickSettings::airDistanceMulti);
    t.Field("airInitialScore", &TrickSettings::airInitialScore);
    t.Field("jumpWheelieFrontWheelsOff", &TrickSettings::jumpWheelieFrontWheelsOff);
    t.Field("jumpWheelieAirActivate", &TrickSettings::jumpWheelieAirActivate);
    t.Field("backFlipAngleActivate", &TrickSettings::backFlipAngleActivate);
    t.Field("backFlipScore", &TrickSettings::backFlipScore);
    t.Field("backFlipTimeActivate", &TrickSettings::backFlipTimeActivate);
    t.Field("forwardFlipAngleActivate", &TrickSettings::forwardFlipAngleActivate);
    t.Field("forwardFlipScore", &TrickSettings::forwardFlipScore);
    t.Field("forwardFlipTimeActivate", &TrickSettings::forwardFlipTimeActivate);
    t.Field("cycloneAngularVelocityActivate", &TrickSettings::cycloneAngularVelocityActivate);
    t.Field("cycloneInitialScore", &TrickSettings::cycloneInitialScore);
    t.Field("cycloneIncrementScore", &TrickSettings::cycloneIncrementScore);
    t.Field("cycloneMaxScore", &TrickSettings::cycloneMaxScore);
    t.Field("damageMultiplier", &TrickSettings::damageMultiplier);
    t.Field("damageConsecutiveTime", &TrickSettings::damageConsecutiveTime);
    t.Field("damageColliderCooldownTime", &TrickSettings::damageColliderCooldownTime);
    t.Field("driftActivateTime", &TrickSettings::driftActivateTime);
    t.Field("driftYAngle", &TrickSettings::driftYAngle);
    t.Field("driftMultiplier", &TrickSettings::driftMultiplier);
    t.Field("driftVelocity", &TrickSettings::driftVelocity);
    t.Field("driftWheelGroundCount", &TrickSettings::driftWheelGroundCount);
    t.Field("lastResultAngularVelocityActivate", &TrickSettings::lastResultAngularVelocityActivate);
    t.Field("corkscrewTimeActivate", &TrickSettings::corkscrewTimeActivate);
    t.Field("corkscrewAngleActivate", &TrickSettings::corkscrewAngleActivate);
    t.Field("corkscrewScore", &TrickSettings::corkscrewScore);
    t.Field("moonwalkAngleMin", &TrickSettings::moonwalkAngleMin);
    t.Field("moonwalkAngleMax", &TrickSettings::moonwalkAngleMax);
    t.Field("moonwalkActivationDelay", &TrickSettings::moonwalkActivationDelay);
    t.Field("moonwalkSpeedScoreMulti", &TrickSettings::moonwalkSpeedScoreMulti);
    t.Field("moonwalkTimeScoreMulti", &TrickSettings::moonwalkTimeScoreMulti);
    t.Field("moonwalkAngleScoreMulti", &TrickSettings::moonwalkAngleScoreMulti);
    t.Field("stoppieAngleMin", &TrickSettings::stoppieAngleMin);
    t.Field("stoppieAngleMax", &TrickSettings::stoppieAngleMax);
    t.Field("stoppieScorePerSecond", &TrickSettings::stoppieScorePerSecond);
    t.Field("stoppieInitialScore", &TrickSettings::stoppieInitialScore);
    t.Field("stoppieMinHoldTime", &TrickSettings::stoppieMinHoldTime);
    t.Field("stoppieMinSpeed", &TrickSettings::stoppieMinSpeed);
    t.Field("bicycleAngleMin", &TrickSettings::bicycleAngleMin);
    t.Field("bicycleAngleMax", &TrickSettings::bicycleAngleMax);
    t.Field("bicycleSafeAngle", &TrickSettings::bicycleSafeAngle);
    t.Field("bicycleMinSpeed", &TrickSettings::bicycleMinSpeed);
    t.Field("bicycleActivateTime", &TrickSettings::bicycleActivateTime);
    t.Field("bicycleInitialScore", &TrickSettings::bicycleInitialScore);
    t.Field("bicycleAngleMulti", &TrickSettings::bicycleAngleMulti);
    t.Field("bicycleDistanceMulti", &TrickSettings::bicycleDistanceMulti);
    t.Field("bicycleResetGrace", &TrickSettings::bicycleResetGrace);
    t.Field("tripleBackFlipMulti", &TrickSettings::tripleBackFlipMulti);
    t.Field("quadBackFlipMulti", &TrickSettings::quadBackFlipMulti);
    t.Field("tripleFrontFlipMulti", &TrickSettings::tripleFrontFlipMulti);
    t.Field("quadFrontFlipMulti", &TrickSettings::quadFrontFlipMulti);
    t.Field("bigAirMinHeight", &TrickSettings::bigAirMinHeight);
    t.Field("bigAirMinDistance", &TrickSettings::bigAirMinDistance);
    t.Field("bigAirInitialScore", &TrickSettings::bigAirInitialScore);
    t.Field("bigAirHeightMulti", &TrickSettings::bigAirHeightMulti);
    t.Field("bigAirDistanceMulti", &TrickSettings::bigAirDistanceMulti);
    t.Field("pogoActivateAngleMin", &TrickSettings::pogoActivateAngleMin);
    t.Field("pogoMinSpeed", &TrickSettings::pogoMinSpeed);
    t.Field("pogoBounceMinTime", &TrickSettings::pogoBounceMinTime);
    t.Field("pogoBounceMaxTime", &TrickSettings::pogoBounceMaxTime);
    t.Field("pogoMinBounces", &TrickSettings::pogoMinBounces);
    t.Field("pogoInitialScore", &TrickSettings::pogoInitialScore);
    t.Field("pogoBounceScore", &TrickSettings::pogoBounceScore);
    t.Field("pogoMaxIdle", &TrickSettings::pogoMaxIdle);
    t.Field("transferInclineAngleMin", &TrickSettings::transferInclineAngleMin);
    t.Field("transferDeclineAngleMin", &TrickSettings::transferDeclineAngleMin);
    t.Field("transferFlatAngleMax", &TrickSettings::transferFlatAngleMax);
    t.Field("transferMaxAirTime", &TrickSettings::transferMaxAirTime);
    t.Field("transferMinSpeed", &TrickSettings::transferMinSpeed);
    t.Field("transferInitialScore", &TrickSettings::transferInitialScore);
    t.Field("walkItActivateAngleMin", &TrickSettings::walkItActivateAngleMin);
    t.Field("walkItMinSpeed", &TrickSettings::walkItMinSpeed);
    t.Field("walkItRockMinTime", &TrickSettings::walkItRockMinTime);
    t.Field("walkItRockMaxTime", &TrickSettings::walkItRockMaxTime);
    t.Field("walkItMinRocks", &TrickSettings::walkItMinRocks);
    t.Field("walkItInitialScore", &TrickSettings::walkItInitialScore);
    t.Field("walkItRockScore", &TrickSettings::walkItRockScore);
    t.Field("walkItMaxIdle", &TrickSettings::walkItMaxIdle);
    t.Field("popperBrakeMin", &TrickSettings::popperBrakeMin);
    t.Field("popperAngularVelMin", &TrickSettings::popperAngularVelMin);
    t.Field("popperEntryAngleMax", &TrickSettings::popperEntryAngleMax);
    t.Field("popperRevExitAngleMin", &TrickSettings::popperRevExitAngleMin);
    t.Field("popperFwdExitAngleMin", &TrickSettings::popperFwdExitAngleMin);
    t.Field("popperWindow", &TrickSettings::popperWindow);
    t.Field("popperInitialScore", &TrickSettings::popperInitialScore);
    t.Field("saveOutOfControlAngVel", &TrickSettings::saveOutOfControlAngVel);
    t.Field("saveDangerRoll", &TrickSettings::saveDangerRoll);
    t.Field("saveDangerPitch", &TrickSettings::saveDangerPitch);
    t.Field("saveCommitRoll", &TrickSettings::saveCommitRoll);
    t.Field("saveCommitPitch", &TrickSettings::saveCommitPitch);
    t.Field("saveSafeRoll", &TrickSettings::saveSafeRoll);
    t.Field("saveSafePitch", &TrickSettings::saveSafePitch);
    t.Field("saveMinSpeed", &TrickSettings::saveMinSpeed);
    t.Field("saveMinExitSpeed", &TrickSettings::saveMinExitSpeed);
    t.Field("saveActiveSteer", &TrickSettings::saveActiveSteer);
    t.Field("saveActiveThrottle", &TrickSettings::saveActiveThrottle);
    t.Field("saveMinDanger", &TrickSettings::saveMinDanger);
    t.Field("saveMaxDanger", &TrickSettings::saveMaxDanger);
    t.Field("saveInitialScore", &TrickSettings::saveInitialScore);
    t.Field("saveAngleMulti", &TrickSettings::saveAngleMulti);
    t.Field("savePerfectMulti", &TrickSettings::savePerfectMulti);
    t.Field("upsideDownTimeoutTime", &TrickSettings::upsideDownTimeoutTime);
    t.Field("upsideDownRecoveryAngularVelocity", &TrickSettings::upsideDownRecoveryAngularVelocity);
    t.Field("upsideDownResetGrace", &TrickSettings::upsideDownResetGrace);
}

}  // namespace game
