#pragma once

#include <array>
#include <memory>
#include <vector>

#include "game/driving/tricks/trick.h"

// All tricks. A new one goes to the end of AllTricks (trick_machine.cpp), since TrickIndex counts on the order. Recordings know
// tricks by name. game/driving/README.md says what else a new one needs.
namespace game {

class TrickMachine;

std::vector<std::unique_ptr<Trick>> AllTricks(const TrickMachine&);

enum TrickIndex {
    kDamageTrick = 0,
    kSlapWheelieTrick = 3,
    kWheelieJumpTrick = 4,
    kBackFlipTrick = 5,
    kCycloneTrick = 8,
    kBicycleTrick = 11,
    kMoonwalkTrick = 15,
    kStoppieTrick = 16
};

// Sums up what happened in the last seconds, with one value for each update.
class RecentTurns {
public:
    RecentTurns(float seconds, float interval) : turns_(std::size_t(seconds / interval + 0.001f)) {}
    void Put(float value) { turns_[at_] = value; }
    void Next() { at_ = (at_ + 1) % turns_.size(); }
    void Clear() { std::fill(turns_.begin(), turns_.end(), 0.f), at_ = 0; }
    float Total() const;
    bool Off() const { return turns_.empty(); }  // the window is shorter than an update, so there is nothing to sum up

private:
    std::vector<float> turns_;
    std::size_t at_ = 0;
};

// ---- flips.cpp

// Turns over nose or tail: one kind for each way and number of turns.
class TrickFlip final : public Trick {
public:
    struct Kind;
    TrickFlip(const Kind&, const TrickMachine&);
    void Update(TrickMachine&) override;

private:
    const Kind& kind_;
    RecentTurns turned_;
    float lastAngle_ = 0;
};
std::unique_ptr<Trick> NewFlip(std::string_view name, const TrickMachine&);

// ---- spins.cpp

class TrickCorkscrew final : public Trick {  // rolls over in the air
public:
    explicit TrickCorkscrew(const TrickMachine&);
    void Update(TrickMachine&) override;

private:
    void ResetRollTracking();
    float DirectionConsistency() const;

    RecentTurns rolled_, directions_, turning_;  // rolled_: degrees; directions_: -1, 0 or 1; turning_: 0 or 1
    float lastRoll_ = 0;
    bool hasScoredThisTrick_ = false;
    double trickStartTime_ = 0;
};

class TrickCyclone final : public Trick {  // spins on the spot
public:
    TrickCyclone() : Trick("CYCLONE", "ROT") {}
    void Update(TrickMachine&) override;

private:
    void Spin(TrickMachine&);

    double lastTricking_ = 0;
    float totalAngle_ = 0, lastAngle_ = 0;
    bool scoredThisCombo_ = false;
};

class TrickLastResort final : public Trick {  // spins on its side
public:
    TrickLastResort() : Trick("LAST RESORT", "ROT") {}
    void Update(TrickMachine&) override;

private:
    double lastTricking_ = 0;
};

// ---- wheelies.cpp

class TrickSlapWheelie final : public Trick {  // driving on the rear wheels
public:
    TrickSlapWheelie();
    void Update(TrickMachine&) override;

private:
    float trickingOffset_ = 1;  // grows when the trick scores, so that longer hops don't end it
};

class TrickWheelieJump final : public Trick {  // a wheelie that takes off
public:
    TrickWheelieJump();
    void Update(TrickMachine&) override;
};

class TrickSkyWheelie final : public Trick {  // nose up in the air
public:
    TrickSkyWheelie();
    void Update(TrickMachine&) override;
};

class TrickPogo final : public Trick {  // hops on the rear wheels
public:
    TrickPogo() : Trick("POGO", "X") {}
    void Update(TrickMachine&) override;

private:
    void Bounce(TrickMachine&);

    int bounceCount_ = 0;
    double lastBounceTime_ = 0;
    bool wasGrounded_ = false;
};

class TrickWalkIt final : public Trick {  // rocks from one rear wheel to the other
public:
    TrickWalkIt() : Trick("WALK IT", "X") {}
    void Update(TrickMachine&) override;

private:
    void Rock(TrickMachine&);

    int rockCount_ = 0, lastSide_ = 0;
    double lastRockTime_ = 0;
};

// ---- ground_tricks.cpp

class TrickBicycle final : public Trick {  // driving on the two wheels of one side
public:
    TrickBicycle();
    void Update(TrickMachine&) override;

private:
    double lastInPatternTime_ = 0;
};

class TrickStoppie final : public Trick {  // driving on the front wheels
public:
    TrickStoppie();
    void Update(TrickMachine&) override;

private:
    double heldSince_ = 0;
    bool isHolding_ = false;
};

class TrickMoonwalk final : public Trick {  // backwards on the front wheels
public:
    TrickMoonwalk();
    void Update(TrickMachine&) override;
};

class TrickPopper final : public Trick {  // the brakes throw it onto its nose, or in reverse onto its tail
public:
    enum Way { Forward, Reverse };
    explicit TrickPopper(Way);
    void Update(TrickMachine&) override;

private:
    bool Arms(const TrickMachine&) const;
    bool Pops(const TrickMachine&) const;

    Way way_;
    double entryTime_ = 0;
    bool armed_ = false;
};

class TrickDrift final : public Trick {
public:
    TrickDrift();
    void Update(TrickMachine&) override;
};

// ---- air_tricks.cpp

class TrickAir final : public Trick {
public:
    TrickAir();
    void Update(TrickMachine&) override;
};

class TrickBigAir final : public Trick {  // judged at the landing
public:
    TrickBigAir();
    void Update(TrickMachine&) override;

private:
    bool airborne_ = false;
};

class TrickSave final : public Trick {  // nearly rolled over, and did not
public:
    TrickSave() : Trick("SAVE", "ROT") {}
    void Update(TrickMachine&) override;
    void Shift(Vec3) override { inDanger_ = false, phase = TrickPhase::None; }  // who is put upright has saved nothing
    void Reset(TrickMachine&);

private:
    void Judge(TrickMachine&, float speed);

    bool inDanger_ = false;
    double dangerStart_ = 0;
    float maxRoll_ = 0, maxPitch_ = 0;
    bool bodyTouched_ = false, steerUsed_ = false, throttleUsed_ = false;
};

class TrickTransfer final : public Trick {  // up one side of a ramp and down the other
public:
    TrickTransfer() : Trick("TRANSFER", "ROT") {}
    void Update(TrickMachine&) override;

private:
    enum class Stage { Idle, OnIncline, OverPeak, OnDecline };
    void FireTransfer(TrickMachine&);

    Stage stage_ = Stage::Idle;
    double airStartTime_ = 0;
};

class TrickDamage final : public Trick {  // hits things. Called by collisions
public:
    TrickDamage() : Trick("DESTRUCTION", "PWR") {}
    void Set(TrickMachine&, float damage, int reporter);  // `reporter`: its instance id

private:
    static constexpr int RECENT_HIT_SLOTS = 8;
    struct Recent {
        int id = 0;
        double time = 0;
    };
    std::array<Recent, RECENT_HIT_SLOTS> recent_;  // who has been hit recently, and doesn't score again yet
    int recentIndex_ = 0;
    double lastCollision_ = 0;
};

}  // namespace game
