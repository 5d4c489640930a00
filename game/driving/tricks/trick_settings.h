#pragma once

#include "engine/scene/behaviour.h"

namespace game {

// All numbers by which tricks are recognised and scored. A scene may carry a copy of its own.
class TrickSettings final : public engine::Behaviour {
public:
    float consecutiveTrickTime = 3.6f;     // quiet time after the last score increment before a combo is banked, s
    float wheelStabilityTrickTime = 0.5f;  // time after level flight before a combo may be banked, s
    // Upper end of the wheelie pitch window (also used by the wheelie jump), ° pitch
    float slapWheelieActivateAngleStart = 355;
    float slapWheelieActivateAngleEnd = 120;  // lower end of that window, ° pitch
    float slapWheelieInitialScore = 500;      // score at activation, points
    // Least time since the last moment with no wheel down before a wheelie may start, s
    float slapWheelieTimeFromBounce = 0.1f;
    float slapWheelieOffGroundAllowance = 0.5f;  // longest time the rear pair may be off the ground (× 5 once tricking), s
    float slapWheelieAngleMulti = 0.2f;          // per-update score for the nose-up angle, points per °
    float slapWheelieDistanceMulti = 5;          // per-update score for the distance covered, points per m
    float slapWheelieActivateTime = 0.5f;        // hold time before activation, s
    float slapWheelieActivateDistance = 1;       // distance before activation, m
    float skyWheelieActivateAngleStart = 320;    // upper end of the sky-wheelie pitch window, ° pitch
    float skyWheelieActivateAngleEnd = 260;      // lower end of that window, ° pitch
    float skyWheelieInitialScore = 1500;         // score at activation, points
    float skyWheelieActivateTime = 0.5f;         // hold time before activation, s
    float skyWheelieAngleMulti = 3;              // per-update score for the pitch angle, points per °
    float skyWheelieHeightMulti = 3;             // per-update factor, points per m
    float skyWheelieDistanceMulti = 0;           // per-update factor, points per m
    float airActivateTime = 0.2f;                // airtime before the air trick activates, s
    float airActivateDistance = 1;               // the air trick also activates after this distance, m
    // Per-update air score (also per m/s and per m of height for the wheelie jump), points per m
    float airDistanceMulti = 35;
    float airInitialScore = 500;             // score at activation (air and wheelie jump), points
    float jumpWheelieFrontWheelsOff = 1.5f;  // least time the front pair has not been fully down before a wheelie jump, s
    float jumpWheelieAirActivate = 0.5f;     // airtime before the wheelie jump activates, s
    float backFlipAngleActivate = 220;       // rotation within the window that makes a back flip, °
    float backFlipScore = 50;                // back flip score (× 2, 3, 4 for the multiples), points
    // Length of the back-flip rotation window; a window shorter than one fast update switches the back flips off, s
    float backFlipTimeActivate = 4;
    float forwardFlipAngleActivate = 220;  // rotation within the window that makes a front flip, °
    float forwardFlipScore = 250;          // front flip score (× 2, 3, 4 for the multiples), points
    // Length of the front-flip window; a window shorter than one fast update switches the front flips off, s
    float forwardFlipTimeActivate = 4;
    float cycloneAngularVelocityActivate = 1.5f;  // yaw rate above which the car enters the cyclone spin, rad/s
    float cycloneInitialScore = 750;              // score at activation of the cyclone and of the last resort, points
    float cycloneIncrementScore = 100;            // cyclone score every 0.5 s, points
    float cycloneMaxScore = 2000;                 // cap of the cyclone's own tally, points
    float damageMultiplier = 10;              // applied to a hit's strength by the reporter and again to the damage score
    float damageConsecutiveTime = 3;          // gap after which a hit starts a new damage trick, s
    float damageColliderCooldownTime = 0.3f;  // the same reporter scores again only after this time, s
    float driftActivateTime = 0.25f;          // hold time before a drift activates, s
    float driftYAngle = 1;                    // least yaw rate of the rear body, rad/s
    float driftMultiplier = 5;                // per-update drift score, points per rad/s
    float driftVelocity = 10;                 // least speed of the rear body, m/s
    float driftWheelGroundCount = 3;          // least wheels on the ground, wheels
    // Yaw rate above which the car applies its last-resort spin on a side, rad/s
    float lastResultAngularVelocityActivate = 0.5f;
    float corkscrewTimeActivate = 1;       // length of the roll window, s
    float corkscrewAngleActivate = 80;     // roll needed in the window (never less than 270), °
    float corkscrewScore = 2000;           // corkscrew score, points
    float moonwalkAngleMin = 70;           // lower end of the moonwalk pitch window, ° pitch
    float moonwalkAngleMax = 100;          // upper end, ° pitch
    float moonwalkActivationDelay = 0.5f;  // hold time before activation, s
    float moonwalkSpeedScoreMulti = 5;     // per-update score for reverse speed, points per m/s
    float moonwalkTimeScoreMulti = 10;     // per-update score for the time held, points per s
    float moonwalkAngleScoreMulti = 2;     // per-update score for the angle, points per °
    float stoppieAngleMin = 50;            // lower end of the stoppie pitch window, ° pitch
    float stoppieAngleMax = 110;           // upper end, ° pitch
    float stoppieScorePerSecond = 25;      // per-update score for the time held, points per s
    float stoppieInitialScore = 500;       // score at activation, points
    float stoppieMinHoldTime = 0.5f;       // hold time before activation, s
    float stoppieMinSpeed = 1;             // least chassis speed, m/s
    float bicycleAngleMin = 50;            // lower end of the bicycle roll window, ° roll
    float bicycleAngleMax = 130;           // upper end, ° roll
    float bicycleSafeAngle = 25;           // below this roll the bicycle ends at once, ° roll
    float bicycleMinSpeed = 2;             // least chassis speed, m/s
    float bicycleActivateTime = 0.5f;      // hold time before activation, s
    float bicycleInitialScore = 1500;      // score at activation, points
    float bicycleAngleMulti = 10;          // per-update score for the roll, points per °
    float bicycleDistanceMulti = 5;        // per-update score for the distance, points per m
    float bicycleResetGrace = 0.15f;       // time the pattern may be broken at a steep roll before the bicycle ends, s
    float tripleBackFlipMulti = 4;         // triple back flip also needs backFlipAngleActivate × this
    float quadBackFlipMulti = 5.5f;        // quad back flip also needs backFlipAngleActivate × this
    float tripleFrontFlipMulti = 4;        // triple front flip also needs forwardFlipAngleActivate × this
    float quadFrontFlipMulti = 5.5f;       // quad front flip also needs forwardFlipAngleActivate × this
    float bigAirMinHeight = 9.14f;         // least height gained, m
    float bigAirMinDistance = 39.6f;       // least horizontal distance, m
    float bigAirInitialScore = 2000;       // base score, points
    float bigAirHeightMulti = 100;         // score per metre of height, points per m
    float bigAirDistanceMulti = 25;        // score per metre of distance, points per m
    float pogoActivateAngleMin = 35;       // least nose-up pitch, ° nose up
    float pogoMinSpeed = 0.5f;             // least chassis speed, m/s
    float pogoBounceMinTime = 0.15f;       // shortest interval between counted bounces, s
    float pogoBounceMaxTime = 0.7f;        // longest interval between counted bounces, s
    int pogoMinBounces = 2;                // bounces before the pogo scores, bounces
    float pogoInitialScore = 800;          // score at activation, points
    float pogoBounceScore = 400;           // score per further bounce, points
    float pogoMaxIdle = 1;                 // time without a bounce that ends the pogo, s
    float transferInclineAngleMin = 12;    // least incline, ° nose up
    float transferDeclineAngleMin = 12;    // least decline, ° nose down
    float transferFlatAngleMax = 8;        // pitch below which four-wheel ground counts as flat, °
    float transferMaxAirTime = 1.5f;       // longest airtime over the peak, s
    float transferMinSpeed = 3;            // least chassis speed, m/s
    float transferInitialScore = 1800;     // transfer score, points
    float walkItActivateAngleMin = 30;     // least nose-up pitch, ° nose up
    float walkItMinSpeed = 0.5f;           // least chassis speed, m/s
    float walkItRockMinTime = 0.1f;        // shortest interval between counted rocks, s
    float walkItRockMaxTime = 1;           // longest interval between counted rocks, s
    int walkItMinRocks = 2;                // rocks before the trick scores, rocks
    float walkItInitialScore = 1200;       // score at activation, points
    float walkItRockScore = 600;           // score per further rock, points
    float walkItMaxIdle = 1;               // time without a rock that ends the trick, s
    float popperBrakeMin = 0.6f;           // least brake input to arm a popper, brake input
    float popperAngularVelMin = 3;         // least pitch rate at the pop, rad/s
    float popperEntryAngleMax = 30;        // largest pitch when arming, °
    float popperRevExitAngleMin = 70;      // pitch the reverse popper must pass, ° nose up
    float popperFwdExitAngleMin = 60;      // pitch the forward popper must pass, ° nose down
    float popperWindow = 1.5f;             // time from arming within which the pop must come, s
    float popperInitialScore = 2500;       // popper score, points
    float saveOutOfControlAngVel = 4;      // least chassis rotation rate for danger, rad/s
    float saveDangerRoll = 60;             // roll that means danger, °
    float saveDangerPitch = 60;            // pitch that means danger, °
    float saveCommitRoll = 80;             // roll the danger must have reached, °
    float saveCommitPitch = 80;            // pitch the danger must have reached (either suffices), °
    float saveSafeRoll = 25;               // roll below which the truck is safe again, °
    float saveSafePitch = 30;              // pitch below which the truck is safe again, °
    float saveMinSpeed = 5;                // least speed for danger (30 % of it ends the attempt), m/s
    float saveMinExitSpeed = 3;            // least speed at the recovery, m/s
    float saveActiveSteer = 0.3f;          // steering that counts as active, steering input
    float saveActiveThrottle = 0.2f;       // throttle that counts as active, throttle input
    float saveMinDanger = 0.4f;            // shortest danger before a save counts, s
    float saveMaxDanger = 3;               // longest danger before the attempt ends, s
    float saveInitialScore = 1500;         // base save score, points
    float saveAngleMulti = 25;             // score per degree of the worst angle, points per °
    int savePerfectMulti = 3;              // factor of a save without body contact
    float upsideDownTimeoutTime = 5;       // upside-down time that loses the combo; 0 or less switches the check off, s
    // upside-down time doesn't count while the truck pitches or rolls faster than this, rad/s
    float upsideDownRecoveryAngularVelocity = 1.5f;
    float upsideDownResetGrace = 1;  // upside-down time is forgotten this long after the truck got off its roof, s

    static TrickSettings& Instance();  // made when the scene has none

    static void Describe(engine::Type<TrickSettings>&);
};

}  // namespace game
