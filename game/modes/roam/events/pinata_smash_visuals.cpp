#include "engine/scene/layers.h"
#include "game/modes/roam/events/pinata_smash.h"

#include <algorithm>
#include <cmath>

#include "engine/core/random.h"
#include "engine/core/time.h"
#include "engine/physics/body.h"
#include "engine/render/renderer.h"
#include "game/modes/roam/event_models.h"
#include "game/modes/roam/event_visuals.h"

using namespace engine;

namespace game::pinata_smash {

using Mode = PinataSmashMode;

namespace {

constexpr Colour kYellow = EventPalette::kHazardYellow, kOrange = EventPalette::kBurntOrange, kRed = EventPalette::kKrbRed,
                 kGrey = EventPalette::kSteelGrey, kBlack{0.03f, 0.03f, 0.03f};
constexpr Colour Shade(Colour c) { return {c.r * 0.7f, c.g * 0.7f, c.b * 0.7f}; }

// A value that swings like a spring around its place of rest.
struct Spring {
    float stiffness, damping, rest = 0, value = rest, speed = 0;
    void Step(float seconds) {
        speed += ((value - rest) * -stiffness - speed * damping) * seconds;
        value += speed * seconds;
    }
};

// Shows a paper donkey on a rope below balloons.
class PinataVisuals final : public EventModeVisuals {
public:
    void OnInit() override {
        ring_ = &Kit().Ring({}, kRing, EventRole::Objective);
        beam_ = &Kit().Beam({}, EventRole::Objective, 45);
        health_ = &Kit().Label({}, "", EventRole::Objective, 8);
        nextRing_ = &Kit().Ring({}, kRing, EventRole::Objective);
        nextRing_->SetAlpha(0.45f);
        nextRing_->SetPulsing(true);
        nextBeam_ = &Kit().Beam({}, EventRole::Objective, 45);
        nextLabel_ = &Kit().Label({}, "", EventRole::Objective, 8);
        target_ = &Kit().Label({}, Text("bounty_tag", "BOUNTY"), EventRole::Danger, 5);
        rope_ = &Kit().Line(EventRole::Neutral, 0.2f);
        rope_->SetColour(Shade(kGrey));
        BuildPinata();
        for (Candy& candy : candies_) {
            candy.object = &SceneObject::Create("Candy", &Kit().Root());
            const Colour colour = kOrange;
            candy.plain = &BuildCandy(candy.object->GetTransform(), colour, Colour{1, 1, 1});
            candy.gold = &BuildCandy(candy.object->GetTransform(), kYellow, kYellow);
            candy.gold->GetTransform().SetLocalScale(Vec3::One() * 1.5f);
        }
    }

    void Tick(float seconds) override {
        const bool live = Ctx().Phase() == Phase::Countdown || Ctx().IsActive();
        const bool shown = live && Mode::HasPinata(Ctx());
        const auto next = live ? Mode::SecondsToNext(Ctx()) : std::nullopt;
        for (EventVisual* const one : std::initializer_list<EventVisual*>{ring_, beam_, health_, rope_})
            one->SetVisible(shown);
        for (EventVisual* const one : std::initializer_list<EventVisual*>{nextRing_, nextBeam_, nextLabel_})
            one->SetVisible(next.has_value());
        pinata_->SetActive(shown);
        balloons_->SetActive(shown);
        if (!live) number_ = 0;
        if (shown) Animate(seconds);
        if (shown && Ctx().IsActive()) Bounce();
        if (next) {
            const Vec3 spot = Ctx().GetModePoint(kNext);
            nextRing_->Set(spot, kRing);
            nextBeam_->SetPosition(spot);
            nextLabel_->SetPosition(spot + Vec3::Up() * 6);
            nextLabel_->SetText(std::to_string(int(std::ceil(*next))));
        }
        ShowCandy(live);
        const auto target = Ctx().IsActive() ? Mode::TryGetTarget(Ctx()) : std::nullopt;
        const Transform* const truck = target && !Ctx().IsLocal(*target) ? Kit().TruckOf(*target) : nullptr;
        target_->Follow(truck, Vec3::Up() * 7);
        target_->SetVisible(truck);
    }

    void OnModeFx(uint8_t code, Vec3 at, int a, int b) override {
        const EventRole who = a == Ctx().LocalSlot() ? EventRole::You : EventRole::Objective;
        const auto pop = [&](Vec3 where, const std::string& text, EventRole role) {
            Kit().Pop(where, text, role, {.size = 9, .seconds = 0.9f, .rise = 3});
        };
        switch (Fx(code)) {
            case Fx::Hit:
                if (!Ctx().TryGetParticipant(a)) break;  // the number comes from the host, which may be a changed game
                if (Time::Now() - bounced_[std::size_t(a)] > kForeseen) Smack(Way(anchor_ - at), float(b));
                Kit().Pulse(anchor_, (1 + 0.3f * float(b)) * kRing, who, 0.5f);
                pop(anchor_ + Vec3::Up() * 9.5f, "-" + std::to_string(b), who);
                break;
            case Fx::Burst:
                if (Time::Now() - burst_ < kPiecesLast) break;  // a changed game could send it in each frame
                burst_ = Time::Now();
                BreakApart();
                Kit().Pulse(at, 2.5f * kRing, EventRole::Objective, 0.9f);
                Kit().Pulse(at, 1.5f * kRing, EventRole::You, 0.6f);
                Kit().Fireworks(at + Vec3::Up() * 8);
                pop(at + Vec3::Up() * 9, "+" + std::to_string(kForFinalBlow), who);
                break;
            case Fx::Spilled:
                for (int i = 0; i < kCandies; i++)
                    if (a & 1 << i)
                        candies_[std::size_t(i)].from = at + Vec3::Up() * (b ? 2.f : 4.f),
                        candies_[std::size_t(i)].flight = 0;
                break;
            case Fx::Taken: {
                const bool own = a == Ctx().LocalSlot(), gold = b >= kGoldWorth;
                Kit().Pulse(at, gold ? 5 : 2.5f, own ? EventRole::You : EventRole::Neutral, 0.4f);
                if (own || gold)
                    pop(at + Vec3::Up() * 2, "+" + std::to_string(b), own ? EventRole::You : EventRole::Neutral);
                break;
            }
            case Fx::Rammed:
                Kit().Pulse(at, 8.8f, EventRole::Danger, 0.6f);
                pop(at + Vec3::Up() * 5, "-" + std::to_string(kLost), EventRole::Danger);
                break;
            case Fx::Dropped: Kit().Pulse(at, 2 * kRing, EventRole::Objective, 0.8f); break;
        }
    }

private:
    static constexpr float kRing = 6.5f, kForeseen = 0.5f;
    static constexpr double kPiecesLast = 4;  // seconds
    // Metres: the piñata's middle above the ground; from there to the rope; the rope's length
    static constexpr float kHangs = 4, kTop = 5.5f, kRope = 10;
    struct Candy {
        SceneObject *object = nullptr, *plain = nullptr, *gold = nullptr;
        Vec3 from = {};
        float flight = kInfinity;
    };

    void BuildPinata() {
        const char* const block = EventModels::kBlock;
        pinata_ = &SceneObject::Create("Pinata", &Kit().Root());
        body_ = &models_.Build("PinataBody", pinata_->GetTransform(),
                               {{block, {-2.25f, 0, 0}, {1.5f, 3.2f, 3}, kYellow},
                                {block, {-0.75f, 0, 0}, {1.5f, 3.2f, 3}, kOrange},
                                {block, {0.75f, 0, 0}, {1.5f, 3.2f, 3}, kRed},
                                {block, {2.25f, 0, 0}, {1.5f, 3.2f, 3}, kOrange},
                                {block, {2.5f, 2.3f, 0}, {1.4f, 2, 1.6f}, Shade(kYellow)},
                                {block, {3.4f, 3.6f, 0}, {2.6f, 1.6f, 1.8f}, kOrange},
                                {block, {4.6f, 3.3f, 0}, {0.9f, 1, 1.4f}, Shade(kOrange)},
                                {block, {2.9f, 4.8f, 0.55f}, {0.5f, 1.4f, 0.45f}, kRed},
                                {block, {2.9f, 4.8f, -0.55f}, {0.5f, 1.4f, 0.45f}, kRed},
                                {block, {2.1f, -2.65f, 0.9f}, {1, 2.1f, 1}, kGrey},
                                {block, {2.1f, -2.65f, -0.9f}, {1, 2.1f, 1}, kGrey},
                                {block, {-2.1f, -2.65f, 0.9f}, {1, 2.1f, 1}, kGrey},
                                {block, {-2.1f, -2.65f, -0.9f}, {1, 2.1f, 1}, kGrey},
                                {block, {-3.4f, 0.8f, 0}, {0.9f, 0.7f, 0.7f}, Shade(kRed)},
                                {EventModels::kBall, {3.9f, 3.9f, 0.9f}, {0.5f, 0.5f, 0.2f}, kBlack},
                                {EventModels::kBall, {3.9f, 3.9f, -0.9f}, {0.5f, 0.5f, 0.2f}, kBlack}});
        balloons_ = &models_.Build("Balloons", Kit().Root(),
                                   {{EventModels::kBall, {0, 2, 0}, {3, 3.6f, 3}, kRed},
                                    {EventModels::kBall, {2.2f, 1.2f, 0.8f}, {2.6f, 3.2f, 2.6f}, kYellow},
                                    {EventModels::kBall, {-2, 1.3f, -0.9f}, {2.6f, 3.2f, 2.6f}, kOrange}});
    }

    SceneObject& BuildCandy(Transform& parent, Colour sweet, Colour paper) {
        return models_.Build("Sweet", parent,
                             {{EventModels::kBall, {}, {0.9f, 0.9f, 0.9f}, sweet, {}, 0.5f},
                              {EventModels::kBlock, {0.62f, 0, 0}, {0.4f, 0.55f, 0.12f}, paper, {45, 0, 0}, 0.5f},
                              {EventModels::kBlock, {-0.62f, 0, 0}, {0.4f, 0.55f, 0.12f}, paper, {45, 0, 0}, 0.5f}});
    }

    void Smack(Vec3 way, float damage) {
        constexpr float kSwings = 45, kSquashes = 3;
        swingX_.speed += way.x * damage * kSwings;
        swingZ_.speed += way.z * damage * kSwings;
        squash_.speed -= damage * kSquashes;
    }

    // Moves the donkey: the upper end of its rope is fixed, a hit swings it, and the more damage it has, the more it
    // trembles.
    void Animate(float seconds) {
        constexpr float kDropsFrom = 30, kMostSwing = 40, kSpin = 14, kFollows = 8;
        const Vec3 spot = Ctx().GetModePoint(kPinata);
        if (const int number = Ctx().GetModeData(kNumber); number != number_) {
            anchor_ = spot;
            swingX_.value = swingX_.speed = swingZ_.value = swingZ_.speed = drop_.speed = 0;
            drop_.value = number_ > 0 ? kDropsFrom : 0;  // the first piñata doesn't drop in, it hangs there from the start
            number_ = number;
        }
        const float step = std::min(seconds, 0.03f), health = Mode::HealthShare(Ctx());
        anchor_ = Lerp(anchor_, spot, 1 - std::exp(-kFollows * seconds));
        for (Spring* const spring : {&swingX_, &swingZ_, &squash_, &drop_}) spring->Step(step);
        squash_.value = std::clamp(squash_.value, 0.6f, 1.4f);
        Vec3 swing{swingX_.value, 0, swingZ_.value};
        if (Length(swing) > kMostSwing) swing = Normalise(swing) * kMostSwing;
        swingX_.value = swing.x, swingZ_.value = swing.z;
        yaw_ += kSpin * seconds;

        const Quat tilt =
            Length(swing) > 0.01f ? Quat::AngleAxis(Length(swing), Cross(-Vec3::Up(), Normalise(swing))) : Quat();
        const Vec3 pivot = anchor_ + Vec3::Up() * (kHangs + kTop + kRope + drop_.value);
        Transform& pinata = pinata_->GetTransform();
        pinata.SetPose(pivot + tilt * Vec3{0, -kTop - kRope, 0}, tilt * Quat::AngleAxis(yaw_, Vec3::Up()));
        const float wide = 1 + (1 - squash_.value) * 0.5f;
        body_->GetTransform().SetLocalScale({wide, squash_.value, wide});
        body_->GetTransform().SetLocalPosition(Random::Shared().InSphere() * (1 - health) * 0.18f);
        rope_->SetPoints(pivot, pinata.Position() + pinata.Up() * 1.6f);
        balloons_->GetTransform().SetPosition(pivot);
        ring_->Set(spot, kRing);
        ring_->SetPulsing(health <= 0.3f);
        beam_->SetPosition(spot);
        health_->SetPosition(pinata.Position() + Vec3::Up() * 8);
        health_->SetText(std::to_string(Ctx().GetModeData(kHealth)));
    }

    // Lets trucks of this peer bounce off at once, without waiting for the host.
    void Bounce() {
        constexpr float kBack = 1.35f, kLift = 2, kPerDamage = 6;
        for (const int slot : Ctx().JoinedSlots()) {
            const Participant p = *Ctx().TryGetParticipant(slot);
            const NetworkTruck* const own = Ctx().TryGetParticipantTruck(p);
            const auto truck = own && own->IsMine() ? Ctx().TruckOf(p) : std::nullopt;
            if (!truck) continue;
            const Vec3 to = Flat(Ctx().GetModePoint(kPinata) - truck->position);
            bool& away = away_[std::size_t(slot)];
            if (Length(to) > kRearm) away = true;
            const float into = Length(to) > 0.01f ? Dot(truck->velocity, Normalise(to)) : 0;
            if (!away || Length(to) > kRing || truck->Speed() < kSlowest || into <= 0) continue;
            away = false;
            bounced_[std::size_t(slot)] = Time::Now();
            Kit().Push(own, Vec3::Up() * (0.1f * into + kLift) - Normalise(to) * into * kBack,
                       Vec3::Up() * Random::Shared().Range(-0.8f, 0.8f));
            Smack(Normalise(to), std::clamp(std::floor(into / kPerDamage), 1.f, 3.f));
        }
    }

    void ShowCandy(bool live) {
        constexpr float kFlight = 0.6f, kArc = 20;
        const float time = float(std::fmod(Time::Now(), 3600.0));
        for (int i = 0; i < kCandies; i++) {
            Candy& candy = candies_[std::size_t(i)];
            const int worth = live ? Mode::Worth(Ctx(), i) : 0;
            candy.object->SetActive(worth);
            candy.flight += Time::Delta();
            if (!worth) continue;
            candy.plain->SetActive(worth < kGoldWorth);
            candy.gold->SetActive(worth >= kGoldWorth);
            const Vec3 rest = Ctx().GetModePoint(kCandyAt + i) + Vec3::Up() * (0.9f + 0.2f * std::sin(3 * time + float(i)));
            const float share = candy.flight / kFlight;
            candy.object->GetTransform().SetPose(
                share < 1 ? Lerp(candy.from, rest, share) + Vec3::Up() * kArc * share * (1 - share) : rest,
                Quat::Euler({25, std::fmod(120 * time + 40 * float(i), 360.f), 25}));
        }
    }

    void BreakApart() {
        constexpr int kMore = 10;
        constexpr Colour kTones[] = {kYellow, kOrange, kRed, kGrey};
        Random& random = Random::Shared();
        const Vec3 middle = pinata_->GetTransform().Position();
        for (const Transform* const part : body_->GetTransform().Children())
            Fling(part->Position(), part->Rotation(), part->WorldScale() * 0.9f, *part->Get<Renderer>()->SharedMaterial());
        for (int i = 0; i < kMore; i++)
            Fling(middle + random.InSphere() * 2.5f, {}, Vec3::One() * random.Range(0.6f, 1.2f),
                  models_.Paint(kTones[i % 4]));
    }

    void Fling(Vec3 at, Quat rotation, Vec3 size, Material& paint) {
        Random& random = Random::Shared();
        SceneObject& piece = models_.Add(Kit().Root(), {EventModels::kBlock, {}, size, kRed}, true);
        piece.Get<Renderer>()->SetSharedMaterial(&paint);
        piece.GetTransform().SetPose(at, rotation);
        piece.SetLayer(engine::Layers::Index("Ignore Raycast"));  // rays that look for the ground pass through it
        Body& body = piece.Add<Body>();
        body.SetMass(0.3f);
        const Vec3 away = Flat(at - pinata_->GetTransform().Position());
        body.SetVelocity((Length(away) > 0.1f ? Normalise(away) : random.OnSphere()) * random.Range(7, 14) +
                         Vec3::Up() * random.Range(6, 11));
        body.SetSpin(random.InSphere() * 12);
        Destroy(&piece, kPiecesLast);
    }

    EventModels models_{true};
    EventRing *ring_ = nullptr, *nextRing_ = nullptr;
    EventBeam *beam_ = nullptr, *nextBeam_ = nullptr;
    EventLabel *health_ = nullptr, *nextLabel_ = nullptr, *target_ = nullptr;
    EventLine* rope_ = nullptr;
    SceneObject *pinata_ = nullptr, *body_ = nullptr, *balloons_ = nullptr;
    std::array<Candy, kCandies> candies_;
    Vec3 anchor_;
    Spring swingX_{30, 3}, swingZ_{30, 3}, squash_{180, 12, 1}, drop_{60, 8};
    float yaw_ = 0;
    int number_ = 0;  // number of the last piñata that was shown
    std::array<bool, Context::kParticipants> away_ = {};
    std::array<double, Context::kParticipants> bounced_ = {};
    double burst_ = -kPiecesLast;
};

}  // namespace

std::unique_ptr<EventModeVisuals> Mode::MakeVisuals() const { return std::make_unique<PinataVisuals>(); }

}  // namespace game::pinata_smash
