#include <algorithm>
#include <cmath>
#include <numbers>

#include "engine/core/random.h"
#include "engine/render/camera.h"
#include "game/modes/roam/event_catalog.h"
#include "game/modes/roam/event_models.h"
#include "game/modes/roam/event_visuals.h"
#include "game/modes/roam/events/bot_tricks.h"

using namespace engine;

namespace game {
namespace {

// The tricks that the judge may call.
enum Trick { kAir, kWheelie, kCombo, kTricks, kTrickCount };
struct Called {
    std::string_view token, name, hint;
};
constexpr Called kCalls[kTrickCount] = {{"air", "AIR TIME", "Get airborne! Height scores"},
                                        {"wheelie", "WHEELIES", "Nose up! Ride on your back wheels"},
                                        {"combo", "COMBOS", "Keep a combo running at x2 or more"},
                                        {"tricks", "TRICKS", "Land tricks to bank points"}};

// What the event keeps in the context; tricks as their number + 1. For a participant, `markTick` is their points in this
// call and `role` is 1 while they earn some; `aux` is their truck's score before the current combo; `aux2` and `aux3` are
// what they have earned with each trick, 16 bits for each.
enum Data { kCall, kNext, kWindow, kSwitches, kTimesCalled, kLeader = kTimesCalled + kTrickCount };

constexpr float kCallFor = 20, kKnownAhead = 4;  // seconds
constexpr uint8_t kNewCallFx = 1;                // a: the trick that is called

std::string Text(std::string_view key, std::string_view english, const auto&... arguments) {
    return EventText("bestscore2min_" + std::string(key), english, arguments...);
}
std::string NameOf(int trick) {
    if (trick < 0) return "";
    const Called& called = kCalls[std::min(trick, int(kTricks))];
    return Text("cat_" + std::string(called.token), called.name);
}

// Every 20 seconds a judge calls a trick, and only that one scores; half as much again for whoever leads in this call. The
// judge tends to call what the overall leader is bad at.
class BestScore2MinMode final : public EventModeBase {
public:
    std::string ObjectiveText() const override {
        return Text("objective", "The judge calls a trick every 20s. Only that trick scores.");
    }
    std::string WinConditionText() const override { return Text("win", "Most total points after every call wins."); }
    bool CountsCombos() const override { return true; }
    bool HasNavObjective() const override { return false; }
    std::unique_ptr<EventModeVisuals> MakeVisuals() const override;

    void Setup(Context&) override;
    void OnActiveStart(Context&) override;
    void Tick(Context&) override;
    BotTarget GetBotTarget(Context&, const Participant& bot) override;

    std::string StatusText(const Context&, const Participant& self) const override;
    std::string FormatRowValue(const Participant& p) const override {
        return EventText("points", "{0} pts", Number(p.score));
    }
    EventRole RoleOf(const Context&, const Participant&) const override;
    void UpdateWidget(EventWidget&, const Context&, const Participant* self) override;

    static int CurrentCall(const Context& ctx) { return ctx.GetModeData(kCall) - 1; }  // used by the visuals as well

private:
    static float SecondsToSwitch(const Context& ctx) { return ctx.Until(ctx.GetModeData(kSwitches)); }
    static bool IsFinalCall(const Context& ctx) {
        return ctx.IsActive() && SecondsToSwitch(ctx) >= ctx.PhaseSecondsRemaining() - 0.05f;
    }
    static std::optional<Participant> TryGetCallLeader(const Context&);
    static void ChooseNext(Context&);
    static void SwitchCall(Context&, int window);
    static int HumanGain(const Context&, Participant&, int call);
    static int BotGain(const Context&, int slot, const Participant&, int call);
};

const FreeroamEventCatalog::Entry<BestScore2MinMode> entry(FreeroamEventType::BestScore2Min);

using Mode = BestScore2MinMode;

int Tally(const EventParticipant& p, int trick) {
    return int(uint32_t(trick < 2 ? p.aux2 : p.aux3) >> trick % 2 * 16 & 0xFFFF);
}
void AddToTally(EventParticipant& p, int trick, int gain) {
    int& both = trick < 2 ? p.aux2 : p.aux3;
    const int shift = trick % 2 * 16;
    const uint32_t sum = uint32_t(std::min(Tally(p, trick) + gain, 0xFFFF));
    both = int((uint32_t(both) & ~(0xFFFFu << shift)) | sum << shift);
}

// Rounds up or down by chance, so that on average nothing is lost.
int Rounded(float value) {
    const float whole = std::floor(value);
    return int(whole) + (Random::Shared().Share() < value - whole);
}

// ---- The calls

void Mode::Setup(Context& ctx) {
    const int first = Random::Shared().Range(0, kTrickCount);
    ctx.SetModeData(kCall, first + 1);
    ctx.SetModeData(kTimesCalled + first, 1);
}

void Mode::OnActiveStart(Context& ctx) {
    UpdateJoined(ctx, [&](Participant& p) {
        const auto truck = p.IsBot() ? std::nullopt : ctx.TruckOf(p);
        p.aux = truck ? truck->tricks.total : 0;
        p.score = p.standing = p.aux2 = p.aux3 = p.markTick = p.role = 0;
    });
    ctx.SetModeData(kWindow, 0);
    ctx.SetModeData(kSwitches, ctx.In(kCallFor));
}

void Mode::ChooseNext(Context& ctx) {
    constexpr float kEven = 50, kPerCall = 0.05f, kChance = 0.01f;
    const int top = LeaderSlot(ctx);
    const auto leader = ctx.TryGetParticipant(top);
    int best = 0;
    float lowest = std::numeric_limits<float>::max();
    for (int trick = 0; trick < kTrickCount; trick++) {
        if (trick == CurrentCall(ctx)) continue;
        float sum = 0, others = 0;
        for (const int slot : ctx.JoinedSlots(true))
            if (slot != top) others++, sum += float(Tally(*ctx.TryGetParticipant(slot), trick));
        const float own = kEven + float(leader ? Tally(*leader, trick) : 0);
        const float value = own / (sum / std::max(others, 1.f) + kEven) +
                            float(ctx.GetModeData(kTimesCalled + trick)) * kPerCall +
                            float(Random::Shared().Share()) * kChance;
        if (value < lowest) lowest = value, best = trick;
    }
    ctx.SetModeData(kNext, best + 1);
}

void Mode::SwitchCall(Context& ctx, int window) {
    if (!ctx.GetModeData(kNext)) ChooseNext(ctx);
    const int call = ctx.GetModeData(kNext) - 1;
    ctx.SetModeData(kCall, call + 1);
    ctx.SetModeData(kNext, 0);
    ctx.SetModeData(kWindow, window);
    ctx.SetModeData(kLeader, 0);
    ctx.SetModeData(kTimesCalled + call, ctx.GetModeData(kTimesCalled + call) + 1);
    ctx.SetModeData(kSwitches, ctx.In(float(window + 1) * kCallFor - ctx.PhaseElapsedSeconds()));
    for (int slot = 0; slot < Context::kParticipants; slot++)  // includes players who are away at the moment
        if (auto p = ctx.TryGetParticipant(slot)) p->markTick = 0, ctx.SetParticipant(slot, *p);
    ctx.BroadcastModeFx(kNewCallFx, ctx.EventCenter(), call);
}

// ---- Points

void Mode::Tick(Context& ctx) {
    const int window = int(ctx.PhaseElapsedSeconds() / kCallFor);
    if (window != ctx.GetModeData(kWindow) && ctx.PhaseSecondsRemaining() > 1) SwitchCall(ctx, window);
    else if (!ctx.GetModeData(kNext) && SecondsToSwitch(ctx) <= kKnownAhead && !IsFinalCall(ctx)) ChooseNext(ctx);

    const int call = CurrentCall(ctx), leader = ctx.GetModeData(kLeader) - 1;
    int best = -1, most = 0;
    for (const int slot : ctx.JoinedSlots()) {
        const Participant before = *ctx.TryGetParticipant(slot);
        Participant p = before;
        int gain = p.IsBot() ? BotGain(ctx, slot, p, call) : HumanGain(ctx, p, call);
        p.role = gain > 0;
        if (gain > 0) {
            AddToTally(p, call, gain);
            if (slot == leader) gain = gain * 3 / 2;
            p.markTick += gain;
            p.score += gain;
        }
        p.standing = p.score;
        if (p.markTick > most) most = p.markTick, best = slot;
        if (p != before) ctx.SetParticipant(slot, p);
    }
    const auto leads = TryGetCallLeader(ctx);
    if (best >= 0 && !(leads && leads->markTick >= most)) ctx.SetModeData(kLeader, best + 1);
}

std::optional<EventParticipant> Mode::TryGetCallLeader(const Context& ctx) {
    const auto leader = ctx.TryGetParticipant(ctx.GetModeData(kLeader) - 1);
    return leader && leader->markTick >= 1 ? leader : std::nullopt;
}

int Mode::HumanGain(const Context& ctx, Participant& p, int call) {
    constexpr float kFlies = 2.5f, kSomehowUpright = 0.3f, kNoseUp = 0.24f;
    const auto truck = ctx.TruckOf(p);
    if (!truck) return 0;
    const int multiplier = RunningCombo(ctx, *truck);
    int banked = 0;
    if (!multiplier) banked = std::max(truck->tricks.total - p.aux, 0) / 2, p.aux = truck->tricks.total;
    if (call == kTricks) return banked;
    const float seconds = float(ctx.TickSeconds());
    if (call == kCombo) return multiplier >= 2 ? Rounded(float(multiplier) * 40 * seconds) : 0;
    const auto ground = Ground::Under(truck->position, 1, 60);
    if (!ground) return 0;
    const float height = truck->position.y - ground->point.y;
    if (call == kAir) return height > kFlies ? Rounded((height - kFlies + 1) * 90 * seconds) : 0;
    const bool rides = height < kFlies && Dot(truck->Up(), ground->normal) > kSomehowUpright &&
                       Dot(truck->Forward(), ground->normal) > kNoseUp;
    return call == kWheelie && rides ? Rounded(150 * seconds) : 0;
}

// Points of a bot, each of which is better at some tricks than at others.
int Mode::BotGain(const Context& ctx, int slot, const Participant& bot, int call) {
    constexpr double kIdle = 0.45;
    if (call < 0 || Random::Shared().Share() < kIdle) return 0;
    const float talent = float(bot.entity.raw >> call * 3 & 7) / 7 * 0.9f + 0.5f;
    return Rounded(BotSkill(ctx, slot, 0.2f, 1.4f) * talent * 120 * float(ctx.TickSeconds()) / float(1 - kIdle));
}

BotTarget Mode::GetBotTarget(Context& ctx, const Participant& bot) {
    constexpr float kCircle = 35;
    const float degrees = std::fmod(float(bot.entity.raw % 360) * 73 + ctx.PhaseElapsedSeconds() * 14, 360.f);
    const float angle = degrees / 180 * std::numbers::pi_v<float>;
    return ctx.EventCenter() + Vec3{std::cos(angle), 0, std::sin(angle)} * kCircle;
}

// ---- What players read

std::string Mode::StatusText(const Context& ctx, const Participant& self) const {
    const int call = CurrentCall(ctx);
    if (call < 0) return ObjectiveText();
    if (!ctx.IsActive()) return Text("first_call", "First call: {0}", NameOf(call));
    if (const auto leader = TryGetCallLeader(ctx); leader && leader->SameAs(self))
        return Text("state_leading", "You lead this call! x1.5 points");
    return Text("hint_" + std::string(kCalls[call].token), kCalls[call].hint);
}

EventRole Mode::RoleOf(const Context& ctx, const Participant& p) const {
    const auto leader = TryGetCallLeader(ctx);
    return leader && leader->SameAs(p) ? EventRole::Leader : EventRole::Neutral;
}

void SetTrickClass(EventWidget& w, std::string_view element, int trick) {
    for (int i = 0; i < kTrickCount; i++) w.SetClass(element, "bsm__cat--" + std::string(kCalls[i].token), i == trick);
}

void Mode::UpdateWidget(EventWidget& w, const Context& ctx, const Participant* self) {
    const bool active = ctx.IsActive(), final = IsFinalCall(ctx);
    const float left = !active ? kCallFor : final ? ctx.PhaseSecondsRemaining() : SecondsToSwitch(ctx);
    const int call = CurrentCall(ctx), next = ctx.GetModeData(kNext) - 1;
    w.SetHidden("bsm-call", call < 0);
    SetTrickClass(w, "bsm-call", call);
    w.SetClass("bsm-call", "bsm__call--soon", active && left <= kKnownAhead);
    w.SetText("bsm-call-name", NameOf(call));
    w.SetHidden("bsm-clock", !active);
    w.SetText("bsm-clock-text", Clock(left));
    w.SetFill("bsm-clock-fill", left / kCallFor);
    w.SetHidden("bsm-final", !final);
    const bool knowsNext = active && !final && next >= 0;
    w.SetHidden("bsm-next", !knowsNext);
    if (knowsNext) SetTrickClass(w, "bsm-next", next), w.SetText("bsm-next-name", NameOf(next));

    const auto leader = TryGetCallLeader(ctx);
    const bool leads = leader && self && leader->SameAs(*self);
    w.SetHidden("bsm-you", !self);
    if (self) {
        w.SetClass("bsm-you", "bsm__line--scoring", self->role == 1);
        w.SetText("bsm-you-pts", Number(self->markTick));
        w.SetFill("bsm-you-fill", leader ? float(self->markTick) / float(std::max(leader->markTick, 1)) : 0);
    }
    w.SetHidden("bsm-bonus", !leads);
    w.SetHidden("bsm-rival", !leader || leads);
    if (leader) {
        w.SetText("bsm-rival-name", ctx.GetParticipantName(*leader));
        w.SetText("bsm-rival-pts", Number(leader->markTick));
    }
}

// ---- What players see

// In the middle the judge's board with the call; above the player's truck the new call, and what the player earns with it.
class BestScore2MinVisuals final : public EventModeVisuals {
public:
    void OnInit() override {
        call_ = &Kit().Label({}, "", EventRole::Objective, 9);
        points_ = &Kit().Label({}, "", EventRole::You, 5);
        constexpr Colour kDark{0.07f, 0.06f, 0.05f}, kFrame{1, 0.72f, 0.08f}, kSteel{0.5f, 0.52f, 0.55f};
        const char *const block = EventModels::kBlock, *const rod = EventModels::kRod;
        board_ = &models_.Build("Board", Kit().Root(),
                                {{rod, {-5, kBoard / 2, 0.3f}, {0.4f, kBoard / 2, 0.4f}, kSteel},
                                 {rod, {5, kBoard / 2, 0.3f}, {0.4f, kBoard / 2, 0.4f}, kSteel},
                                 {block, {0, kBoard, 0.15f}, {13, 4.4f, 0.2f}, kFrame, {}, 0.7f},
                                 {block, {0, kBoard, 0}, {12.4f, 3.8f, 0.2f}, kDark}});
        sign_ = &Kit().Label({}, "", EventRole::You, 16);
        sign_->FitInto(11.4f);
    }

    void Tick(float seconds) override {
        constexpr float kCallShown = 2.2f, kIdleShown = 1.5f;
        const auto self = Ctx().IsActive() ? Ctx().TryGetLocalParticipant() : std::nullopt;
        const Transform* const truck = self ? Kit().TruckOf(*self) : nullptr;
        const bool scores = self && self->role == 1;
        ShowBoard();
        called_ += seconds;
        idle_ = scores ? 0 : idle_ + seconds;
        const bool showsCall = truck && called_ < kCallShown;
        const bool showsPoints = truck && self->markTick >= 1 && idle_ < kIdleShown;
        call_->Follow(showsCall ? truck : nullptr, {0, 7.5f, 0});
        call_->SetVisible(showsCall);
        points_->Follow(showsPoints ? truck : nullptr, {0, 5.5f, 0});
        points_->SetVisible(showsPoints);
        if (!showsPoints) return;
        if (std::exchange(shown_, self->markTick) != self->markTick)
            points_->SetText("+" + EventModeBase::Number(self->markTick));
        points_->SetRole(scores ? EventRole::You : EventRole::Neutral);
    }

    void OnModeFx(uint8_t code, Vec3, int trick, int) override {
        const auto self = Ctx().TryGetLocalParticipant();
        const Transform* const truck = self ? Kit().TruckOf(*self) : nullptr;
        if (code != kNewCallFx || !truck) return;
        call_->SetText(NameOf(trick));
        called_ = 0;
        idle_ = kLong;
        Kit().Pulse(truck->Position(), 14, EventRole::Objective, 0.9f);
    }

private:
    static constexpr float kLong = 1000, kBoard = 7;  // kLong: practically without end; kBoard: metres above the ground

    // The judge's board turns to the player.
    void ShowBoard() {
        const int call = Ctx().IsActive() ? Mode::CurrentCall(Ctx()) : -1;  // before the start, "GET READY" is shown there
        const Camera* const camera = Camera::Main();
        board_->SetActive(call >= 0);
        sign_->SetVisible(call >= 0);
        if (call < 0 || !camera) return;
        const Vec3 centre = Ctx().EventCenter();
        const auto ground = Ground::Below(centre);
        const Vec3 foot = ground ? ground->point : centre, away = Flat(foot - camera->GetTransform().Position());
        if (Length(away) < 0.1f) return;
        constexpr float kFullFrom = 30, kMost = 1.8f;  // it grows with the distance, so that it can be read across the arena
        const float scale = std::clamp(Length(away) / kFullFrom, 1.f, kMost);
        board_->GetTransform().SetPose(foot, Quat::Look(away));
        board_->GetTransform().SetLocalScale(Vec3::One() * scale);
        sign_->StayPut(scale);
        sign_->SetPosition(foot + (Vec3::Up() * kBoard - Normalise(away) * 0.4f) * scale);
        sign_->SetText(NameOf(call));
    }

    EventModels models_;
    SceneObject* board_ = nullptr;
    EventLabel* sign_ = nullptr;
    EventLabel *call_ = nullptr, *points_ = nullptr;
    float called_ = kLong, idle_ = kLong;
    int shown_ = -1;
};

std::unique_ptr<EventModeVisuals> Mode::MakeVisuals() const { return std::make_unique<BestScore2MinVisuals>(); }

}  // namespace
}  // namespace game
