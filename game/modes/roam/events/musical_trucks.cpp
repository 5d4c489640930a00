#include <algorithm>
#include <cmath>

#include "engine/core/random.h"
#include "engine/core/time.h"
#include "game/framework/util/vectors.h"
#include "game/modes/roam/event_catalog.h"
#include "game/modes/roam/event_visuals.h"

using namespace engine;

namespace game {
namespace {

constexpr int kMostPads = 7;

// What the event keeps in the context. Points 0 to 6 are the pads. For a participant, `aux` is their seats, `aux2` the last
// round in which they fouled, `aux3` what they last won, and `role` how this round went for them.
enum Data {
    kSub,
    kSubEnds,
    kRound,
    kPads,
    kFinal,
    kStopLeader,  // who led when the music stopped, slot + 1
    kHisPads,     // a bit for each pad that kStopLeader has claimed in this scramble
    kStolenPads,  // pads that were taken away from kStopLeader
    kComplete,
    kStopped,
    kClaimers,  // who has claimed each pad: slot + 1
    kFoulsFrom = kClaimers + kMostPads
};
enum Sub { kNone, kMusic, kScramble, kTally };
enum Result : uint8_t { kOpen, kSeated, kBusted, kFouled };

constexpr float kScrambleFor = 6, kTallyFor = 2.5f, kBeat = 0.43f;  // seconds
constexpr float kPadRadius = 6;

enum class Fx : uint8_t { Stop = 1, Claim, Foul, Steal, Seated, Busted };  // a: the player, or the number of pads; b: points

std::string Text(std::string_view key, std::string_view english, const auto&... arguments) {
    return EventText("musicaltrucks_" + std::string(key), english, arguments...);
}

// Trucks circle the pads while there is music, and must not touch them. When it stops, there is one pad too few.
class MusicalTrucksMode final : public EventModeBase {
public:
    std::string ObjectiveText() const override {
        return Text("objective", "Circle the pads while the music plays. When it stops, grab one!");
    }
    std::string WinConditionText() const override {
        return Text("win", "Most points wins. Seats on the final stop count double.");
    }
    float ActiveSeconds() const override { return 150; }
    bool ManagesOwnRounds() const override { return true; }
    bool NeedsRival() const override { return true; }
    std::unique_ptr<EventModeVisuals> MakeVisuals() const override;

    void Setup(Context& ctx) override { ctx.SetEventArea(ctx.StartAnchor(), ctx.EventRadius()); }
    void OnActiveStart(Context& ctx) override { StartRound(ctx); }
    void Tick(Context&) override;
    bool IsComplete(Context& ctx) const override { return ctx.GetModeData(kComplete); }
    BotTarget GetBotTarget(Context&, const Participant& bot) override;

    std::string StatusText(const Context&, const Participant& self) const override;
    std::string NavLabel(const Context& ctx, const Participant&) const override {
        return SubOf(ctx) == kScramble ? Text("nav_grab", "Grab a pad") : Text("nav_circle", "Circle the pads");
    }
    std::string FormatRowValue(const Participant& p) const override { return Text("points", "{0} pts", p.score); }
    std::string ResultText(const Participant& p) const override {
        return FormatRowValue(p) + "  ·  " + Text("seats", "{0} seats", p.aux);
    }
    EventRole RoleOf(const Context& ctx, const Participant& p) const override {
        return p.score >= 1 && IsLeader(ctx, p) ? EventRole::Leader : EventRole::Neutral;
    }
    void UpdateWidget(EventWidget&, const Context&, const Participant* self) override;

    // ---- Used by the visuals as well
    static int SubOf(const Context& ctx) { return ctx.IsActive() ? ctx.GetModeData(kSub) : kNone; }
    static int PadCount(const Context& ctx) { return std::clamp(ctx.GetModeData(kPads), 0, kMostPads); }
    // -1 if the pad is free
    static int Claimer(const Context& ctx, int pad) { return ctx.GetModeData(kClaimers + pad) - 1; }
    static int StopLeader(const Context& ctx) { return ctx.GetModeData(kStopLeader) - 1; }
    static bool OnBeat(const Context& ctx) { return int(ctx.TicksToSeconds(ctx.CurrentTick()) / kBeat) % 2 == 0; }

private:
    enum class Which { Free, Any, Claimed };
    static bool IsFouled(const Context& ctx, const Participant& p) { return p.aux2 && p.aux2 == ctx.GetModeData(kRound); }
    static int HeldPad(const Context&, int slot);
    static int NearestPad(const Context&, Vec3 from, Which);
    static int OwnPad(const Context&, int slot);
    static Vec3 RoundPads(const Context&, Vec3 from, Vec3 direction);
    static void SetSub(Context&, Sub, float seconds);
    static void StartRound(Context&);
    static void PlacePads(Context&, int count);
    static void CheckFouls(Context&);
    static void StopMusic(Context&);
    static void UpdateClaims(Context&);
    static void Claim(Context&, int pad, int slot);
    static void Tally(Context&);
    static void UpdateHead(EventWidget&, const Context&, const Participant* self, bool holds);
};

const FreeroamEventCatalog::Entry<MusicalTrucksMode> entry(FreeroamEventType::MusicalTrucks);

using Mode = MusicalTrucksMode;

// ---- Rounds

void Mode::SetSub(Context& ctx, Sub sub, float seconds) {
    ctx.SetModeData(kSub, sub);
    ctx.SetModeData(kSubEnds, ctx.In(seconds));
}

void Mode::Tick(Context& ctx) {
    const bool ends = ctx.CurrentTick() >= ctx.GetModeData(kSubEnds);
    switch (ctx.GetModeData(kSub)) {
        case kMusic: return ends ? StopMusic(ctx) : CheckFouls(ctx);
        case kScramble: return ends ? Tally(ctx) : UpdateClaims(ctx);
        case kTally:
            if (!ends) return;
            if (ctx.GetModeData(kFinal)) return ctx.SetModeData(kComplete, 1);
            [[fallthrough]];
        default: StartRound(ctx);
    }
}

// Every second round has one pad less, but there are always pads for half of the players, up to kMostPads.
void Mode::StartRound(Context& ctx) {
    constexpr float kGrace = 1.5f, kWholeRound = 17.5f, kShortest = 14;
    const int round = ctx.GetModeData(kRound), players = CountActive(ctx);
    const int pads = std::min(std::max({players - 1 - round / 2, (players + 1) / 2, 1}), kMostPads);
    ctx.SetModeData(kRound, round + 1);
    ctx.SetModeData(kPads, pads);
    for (const int cleared : {kStopLeader, kHisPads, kStolenPads}) ctx.SetModeData(cleared, 0);
    for (int pad = 0; pad < kMostPads; pad++) ctx.SetModeData(kClaimers + pad, 0);
    PlacePads(ctx, pads);

    const float left = ctx.PhaseSecondsRemaining();
    const bool byRounds = ctx.Format().mode == EventFormat::Mode::Rounds, noTime = left - kWholeRound < kShortest;
    float music = Random::Shared().Range(4.5f, 9.f);
    if (!byRounds && noTime) music = std::clamp(left - 9.5f, 2.5f, 13.5f);
    ctx.SetModeData(kFinal, noTime || (byRounds && round + 1 >= std::max(ctx.Format().value, 3)));
    UpdateJoined(ctx, [](Participant& p) { p.role = kOpen, p.aux3 = 0; });
    SetSub(ctx, kMusic, music);
    ctx.SetModeData(kFoulsFrom, ctx.In(kGrace));
}

void Mode::PlacePads(Context& ctx, int count) {
    constexpr int kTries = 10;
    constexpr float kFromPads = 14, kFromTrucks = 9;
    for (int pad = 0; pad < count; pad++) {
        Vec3 best;
        float room = std::numeric_limits<float>::lowest();
        for (int i = 0; i < kTries && room < 0; i++) {
            const Vec3 place = ctx.PickRandomGroundPoint(ctx.EventRadius() * 0.85f);
            float found = std::numeric_limits<float>::max();
            for (int other = 0; other < pad; other++)
                found = std::min(found, DistXZ(place, ctx.GetModePoint(other)) - kFromPads);
            for (const int slot : ctx.JoinedSlots())
                if (const auto at = TruckPos(ctx, *ctx.TryGetParticipant(slot)))
                    found = std::min(found, DistXZ(place, *at) - kFromTrucks);
            if (found > room) room = found, best = place;
        }
        ctx.SetModePoint(pad, best);
    }
}

// Whoever touches a pad while there is music gets none in this round.
void Mode::CheckFouls(Context& ctx) {
    constexpr float kTouch = 4.5f;
    if (ctx.CurrentTick() < ctx.GetModeData(kFoulsFrom)) return;
    for (const int slot : ctx.JoinedSlots()) {
        Participant p = *ctx.TryGetParticipant(slot);
        const auto at = IsFouled(ctx, p) ? std::nullopt : TruckPos(ctx, p);
        const int pad = at ? NearestPad(ctx, *at, Which::Any) : -1;
        if (pad < 0 || DistXZ(*at, ctx.GetModePoint(pad)) > kTouch) continue;
        p.aux2 = ctx.GetModeData(kRound);
        p.role = kFouled;
        p.markTick = ctx.CurrentTick();
        ctx.SetParticipant(slot, p);
        ctx.BroadcastModeFx(uint8_t(Fx::Foul), *at, slot);
    }
}

void Mode::StopMusic(Context& ctx) {
    const int leader = LeaderSlot(ctx);
    const auto p = ctx.TryGetParticipant(leader);
    ctx.SetModeData(kStopLeader, p && p->score >= 1 ? leader + 1 : 0);
    ctx.SetModeData(kStopped, ctx.CurrentTick());
    SetSub(ctx, kScramble, kScrambleFor);
    ctx.BroadcastModeFx(uint8_t(Fx::Stop), ctx.EventCenter(), ctx.GetModeData(kPads));
    UpdateClaims(ctx);
}

// ---- Pads

int Mode::HeldPad(const Context& ctx, int slot) {
    for (int pad = 0; slot >= 0 && pad < PadCount(ctx); pad++)
        if (Claimer(ctx, pad) == slot) return pad;
    return -1;
}

int Mode::NearestPad(const Context& ctx, Vec3 from, Which which) {
    int nearest = -1;
    float distance = std::numeric_limits<float>::max();
    for (int pad = 0; pad < PadCount(ctx); pad++) {
        const bool claimed = Claimer(ctx, pad) >= 0;
        if ((which == Which::Free && claimed) || (which == Which::Claimed && !claimed)) continue;
        if (const float to = DistXZ(from, ctx.GetModePoint(pad)); to < distance) distance = to, nearest = pad;
    }
    return nearest;
}

void Mode::UpdateClaims(Context& ctx) {
    constexpr float kKeeps = 7, kTakes = 6;
    const auto plays = [](const Participant& p) { return p.Has(Flag::Joined) && !p.Has(Flag::Away | Flag::Eliminated); };
    for (int pad = 0; pad < PadCount(ctx); pad++)
        if (const int slot = Claimer(ctx, pad); slot >= 0) {
            const auto p = ctx.TryGetParticipant(slot);
            const auto at = p && plays(*p) ? TruckPos(ctx, *p) : std::nullopt;
            if (!at || DistXZ(*at, ctx.GetModePoint(pad)) > kKeeps) ctx.SetModeData(kClaimers + pad, 0);
        }
    for (int pad = 0; pad < PadCount(ctx); pad++) {
        if (Claimer(ctx, pad) >= 0) continue;
        int nearest = -1;
        float distance = kTakes;
        for (const int slot : ctx.JoinedSlots()) {
            const Participant p = *ctx.TryGetParticipant(slot);
            const auto at = IsFouled(ctx, p) || HeldPad(ctx, slot) >= 0 ? std::nullopt : TruckPos(ctx, p);
            if (at && DistXZ(*at, ctx.GetModePoint(pad)) <= distance)
                distance = DistXZ(*at, ctx.GetModePoint(pad)), nearest = slot;
        }
        if (nearest >= 0) Claim(ctx, pad, nearest);
    }
}

// A pad that is taken from the leader pays more from then on, whoever has it in the end.
void Mode::Claim(Context& ctx, int pad, int slot) {
    Participant p = *ctx.TryGetParticipant(slot);
    p.markTick = ctx.CurrentTick();
    ctx.SetParticipant(slot, p);
    ctx.SetModeData(kClaimers + pad, slot + 1);
    const int bit = 1 << pad, his = ctx.GetModeData(kHisPads);
    const bool steals = slot != StopLeader(ctx) && his & bit;
    if (slot == StopLeader(ctx)) ctx.SetModeData(kHisPads, his | bit);
    if (steals) ctx.SetModeData(kHisPads, his & ~bit), ctx.SetModeData(kStolenPads, ctx.GetModeData(kStolenPads) | bit);
    ctx.BroadcastModeFx(uint8_t(steals ? Fx::Steal : Fx::Claim), ctx.GetModePoint(pad), slot, steals ? 0 : pad);
}

void Mode::Tally(Context& ctx) {
    UpdateClaims(ctx);
    for (const int slot : ctx.JoinedSlots()) {
        Participant p = *ctx.TryGetParticipant(slot);
        const int pad = HeldPad(ctx, slot);
        p.markTick = ctx.CurrentTick();
        if (pad >= 0) {
            p.aux++;
            p.aux3 = 1 + ctx.GetModeData(kFinal) + (ctx.GetModeData(kStolenPads) >> pad & 1);
            p.score += p.aux3;
            p.role = kSeated;
            ctx.BroadcastModeFx(uint8_t(Fx::Seated), ctx.GetModePoint(pad), slot, p.aux3);
        } else {
            p.aux3 = 0;
            p.role = IsFouled(ctx, p) ? kFouled : kBusted;
            if (const auto at = TruckPos(ctx, p)) ctx.BroadcastModeFx(uint8_t(Fx::Busted), *at, slot);
        }
        p.standing = p.aux + p.score * 100;
        ctx.SetParticipant(slot, p);
    }
    SetSub(ctx, kTally, kTallyFor);
}

// The pad that this truck would reach before all others. Pairs of truck and pad are formed by distance, the nearest first.
int Mode::OwnPad(const Context& ctx, int slot) {
    struct Seeker {
        int slot;
        Vec3 at;
    };
    std::array<Seeker, Context::kParticipants> seekers;
    std::size_t count = 0;
    for (const int one : ctx.JoinedSlots()) {
        const Participant p = *ctx.TryGetParticipant(one);
        const auto at = IsFouled(ctx, p) || HeldPad(ctx, one) >= 0 ? std::nullopt : TruckPos(ctx, p);
        if (at) seekers[count++] = {one, *at};
    }
    for (int taken = 0; count > 0;) {
        int pad = -1;
        std::size_t first = 0;
        float distance = std::numeric_limits<float>::max();
        for (int i = 0; i < PadCount(ctx); i++)
            for (std::size_t j = 0; j < count && Claimer(ctx, i) < 0 && !(taken >> i & 1); j++)
                if (const float to = DistXZ(seekers[j].at, ctx.GetModePoint(i)); to < distance)
                    distance = to, pad = i, first = j;
        if (pad < 0) return -1;
        if (seekers[first].slot == slot) return pad;
        taken |= 1 << pad;
        seekers[first] = seekers[--count];
    }
    return -1;
}

// The way past all pads, since trucks that touch one during the music are out. Right beside a pad it leads straight away
// from it.
Vec3 Mode::RoundPads(const Context& ctx, Vec3 from, Vec3 direction) {
    constexpr float kSeen = 16, kClear = 7;  // metres
    for (int pad = 0; pad < PadCount(ctx); pad++) {
        const Vec3 to = Flat(ctx.GetModePoint(pad) - from);
        const float distance = Length(to);
        if (distance > kSeen || distance < 0.1f) continue;
        const float beside = AngleSigned(to, direction, Vec3::Up());
        const float least = distance > kClear ? std::asin(kClear / distance) / kRadians : 90 + 15 * (kClear - distance);
        if (std::abs(beside) < least)
            direction = Quat::AngleAxis(std::copysign(least, beside), Vec3::Up()) * (to / distance);
    }
    return direction;
}

// Bots circle a pad of their own, if there is one for them, and need a moment to react when the music stops.
BotTarget Mode::GetBotTarget(Context& ctx, const Participant& bot) {
    constexpr float kCircle = 8.5f, kAhead = 15, kNear = 14, kInside = 2;  // metres
    constexpr float kCircling = 3.5f, kComing = 9;                         // m/s
    const auto at = TruckPos(ctx, bot);
    const int nearest = at ? NearestPad(ctx, *at, Which::Any) : -1, slot = SlotOf(ctx, bot);
    if (nearest < 0) return ctx.EventCenter();
    const int own = OwnPad(ctx, slot);
    if (SubOf(ctx) == kScramble && slot >= 0) {
        if (const int held = HeldPad(ctx, slot); held >= 0) return BotTarget(ctx.GetModePoint(held)).Stopping();
        if (ctx.Since(ctx.GetModeData(kStopped)) >= 0.3f + 0.15f * float(slot % 4)) {
            const int free = own >= 0 || IsFouled(ctx, bot) ? own : NearestPad(ctx, *at, Which::Free);
            if (free >= 0) return BotTarget(ctx.GetModePoint(free)).Stopping(kInside);
            const int claimed = NearestPad(ctx, *at, Which::Claimed);
            return BotTarget(ctx.GetModePoint(claimed >= 0 ? claimed : nearest)).Ramming();
        }
    }
    // Circles the pad, keeping it on the side where it is already; from afar it turns towards the pad.
    const Vec3 pad = Flat(ctx.GetModePoint(own >= 0 ? own : nearest) - *at), forward = Flat(ctx.TruckOf(bot)->Forward());
    const float distance = Length(pad), side = AngleSigned(pad, forward, Vec3::Up());
    const float beside = 90 - std::clamp((distance - kCircle) * 12, -60.f, 80.f);
    const Vec3 way = Quat::AngleAxis(std::copysign(beside, side), Vec3::Up()) * (distance < 0.1f ? forward : pad / distance);
    return BotTarget(*at + RoundPads(ctx, *at, way) * kAhead).NoFasterThan(distance < kNear ? kCircling : kComing);
}

// ---- What players read

std::string Mode::StatusText(const Context& ctx, const Participant& self) const {
    const bool fouled = IsFouled(ctx, self);
    switch (SubOf(ctx)) {
        case kTally:
            return self.role == kSeated ? Text("status_seated", "Seated! +{0}", self.aux3)
                                        : Text("status_busted", "Busted! No pad this time");
        case kScramble:
            if (HeldPad(ctx, SlotOf(ctx, self)) >= 0) return Text("status_holding", "You've got a pad. Hold it!");
            if (fouled) return Text("status_fouled_shove", "Fouled out. Shove someone off a pad!");
            return NearestPad(ctx, {}, Which::Free) < 0 ? Text("status_full", "All pads taken. Shove someone off!")
                                                        : Text("status_stop", "STOP! Grab a free pad!");
        case kMusic:
            return fouled ? Text("status_foul", "FOUL! You touched a pad early. Sit this stop out")
                          : Text("status_music", "Music's on. Circle the pads, don't touch!");
        default: return Text("status_ready", "Pads drop when the music starts");
    }
}

void Mode::UpdateWidget(EventWidget& w, const Context& ctx, const Participant* self) {
    const int sub = SubOf(ctx), pads = PadCount(ctx), own = self ? SlotOf(ctx, *self) : -1;
    w.SetClass("mt-root", "mt--stopped", sub == kScramble || sub == kTally);
    w.SetClass("mt-root", "mt--beat", sub == kMusic && OnBeat(ctx));
    UpdateHead(w, ctx, self, HeldPad(ctx, own) >= 0);
    int free = 0;
    for (int pad = 0; pad < pads; pad++) free += Claimer(ctx, pad) < 0;
    w.SetText("mt-pads", pads < 1 ? "-" : std::to_string(sub == kScramble ? free : pads));
    w.SetText("mt-pads-label", sub == kScramble ? Text("pads_free", "FREE") : Text("pads_total", "PADS"));
    w.SetHidden("mt-grab", sub != kScramble);
    w.SetFill("mt-grab-fill", ctx.Until(ctx.GetModeData(kSubEnds)) / kScrambleFor);
    w.SetHidden("mt-you-row", !self);
    if (self) w.SetText("mt-you", std::to_string(self->score));
    const auto rival = Rival(ctx, self);
    w.SetHidden("mt-rival", !rival);
    if (rival) {
        const bool leads = !self || rival->standing > self->standing;
        w.SetText("mt-rival-name", ctx.GetParticipantName(*rival));
        w.SetText("mt-rival-score", std::to_string(rival->score));
        w.SetClass("mt-rival", "mt__rival--leads", leads);
        w.SetRole("mt-rival", leads ? EventRole::Enemy : EventRole::Neutral);
    }
    w.SetHidden("mt-final", sub == kNone || !ctx.GetModeData(kFinal));
    w.SetHidden("mt-foul", sub != kMusic || !self || !IsFouled(ctx, *self));
    const int leader = StopLeader(ctx);
    const auto bounty = ctx.TryGetParticipant(leader);
    const bool shown = sub == kScramble && bounty && leader != own && HeldPad(ctx, leader) >= 0;
    w.SetHidden("mt-bounty", !shown);
    if (shown) w.SetText("mt-bounty", Text("bounty", "STEAL {0}'S PAD +1", ctx.GetParticipantName(*bounty)));
}

void Mode::UpdateHead(EventWidget& w, const Context& ctx, const Participant* self, bool holds) {
    const auto head = [&](const std::string& text, EventRole role) {
        w.SetText("mt-state", text);
        w.SetRole("mt-head", role);
    };
    switch (SubOf(ctx)) {
        case kMusic:
            if (self && IsFouled(ctx, *self)) return head(Text("state_foul", "FOUL"), EventRole::Danger);
            return head(Text("state_music", "MUSIC'S ON"), EventRole::Objective);
        case kScramble:
            if (holds) return head(Text("state_holding", "HOLD YOUR PAD"), EventRole::You);
            return head(Text("state_stop", "STOP! GRAB A PAD"), EventRole::Danger);
        case kTally:
            if (self && self->role == kSeated) return head(Text("state_seated", "SEATED +{0}", self->aux3), EventRole::Safe);
            return head(Text("state_busted", "BUSTED"), EventRole::Danger);
        default: return head(Text("state_ready", "GET SET"), EventRole::Neutral);
    }
}

// ---- What players see

class MusicalTrucksVisuals final : public EventModeVisuals {
public:
    void OnInit() override {
        floor_ = &Kit().Ring({}, 1, EventRole::Neutral);
        floor_->SetAlpha(0.3f);
        for (Pad& pad : pads_) {
            pad.ring = &Kit().Ring({}, kPadRadius, EventRole::Neutral);
            pad.ring->Fill();
            pad.beam = &Kit().Beam({}, EventRole::Objective, 30);
            pad.tag = &Kit().Label({}, "", EventRole::Objective, 7);
        }
        for (Said& said : said_) said.label = &Kit().Label({}, "", EventRole::Neutral, 6);
    }

    void Tick(float) override {
        const bool live = Ctx().Phase() == Phase::Countdown || Ctx().IsActive();
        floor_->SetVisible(live);
        floor_->Set(Ctx().EventCenter(), Ctx().EventRadius());
        const int count = live && Mode::SubOf(Ctx()) != kNone ? Mode::PadCount(Ctx()) : 0;
        for (int i = 0; i < kMostPads; i++) {
            Pad& pad = pads_[std::size_t(i)];
            pad.ring->SetVisible(i < count);
            pad.beam->SetVisible(false);
            pad.tag->SetVisible(false);
            if (i < count) Show(pad, i);
        }
        for (Said& said : said_) said.label->SetVisible(Time::Now() < said.until);
    }

    void OnModeFx(uint8_t code, Vec3 at, int slot, int points) override {
        const auto who = Ctx().TryGetParticipant(slot);
        const auto pop = [&](const std::string& text, EventRole role, float radius, float seconds) {
            Kit().Pulse(at, radius, role, seconds);
            const Transform* const truck = who ? Kit().TruckOf(*who) : nullptr;
            if (truck) Say(said_[std::size_t(slot)], *truck, text, role);
        };
        switch (Fx(code)) {
            case Fx::Stop:
                for (int pad = 0; pad < slot && pad < kMostPads; pad++)
                    Kit().Pulse(Ctx().GetModePoint(pad), 10.8f, EventRole::Objective, 0.7f);
                return Kit().Pulse(at, Ctx().EventRadius(), EventRole::Danger, 0.9f);
            case Fx::Claim:
                return Kit().Pulse(at, 8.4f, who && Ctx().IsLocal(*who) ? EventRole::You : EventRole::Enemy, 0.5f);
            case Fx::Foul: return pop(Text("pop_foul", "FOUL"), EventRole::Danger, 6, 0.6f);
            case Fx::Steal: return pop(Text("pop_steal", "STOLEN +1"), EventRole::Leader, 12, 0.8f);
            case Fx::Seated: return pop("+" + std::to_string(points), EventRole::Safe, 9.6f, 0.8f);
            case Fx::Busted: return pop(Text("pop_busted", "BUSTED"), EventRole::Danger, 6, 0.6f);
        }
    }

private:
    struct Pad {
        EventRing* ring = nullptr;
        EventBeam* beam = nullptr;
        EventLabel* tag = nullptr;
    };
    struct Said {  // a text above a truck
        EventLabel* label = nullptr;
        double until = 0;
    };

    // Drivers look at their own truck, so the text goes with it.
    static void Say(Said& said, const Transform& truck, const std::string& text, EventRole role) {
        said.label->SetText(text);
        said.label->SetRole(role);
        said.label->Follow(&truck, {0, 5.5f, 0});
        said.until = Time::Now() + 2.2;
    }

    // The pad is grey and pulses with the music while it is forbidden. Then it has the colour of whoever has it.
    void Show(Pad& pad, int index) {
        const int sub = Mode::SubOf(Ctx()), claimer = Mode::Claimer(Ctx(), index), leader = Mode::StopLeader(Ctx());
        const Vec3 at = Ctx().GetModePoint(index);
        const bool free = claimer < 0, mine = !free && claimer == Ctx().LocalSlot(), scramble = sub == kScramble;
        const bool isBounty = !free && claimer == leader;
        pad.ring->Set(at, kPadRadius);
        pad.ring->SetAlpha(sub != kMusic ? 0.9f : Mode::OnBeat(Ctx()) ? 0.6f : 0.25f);
        pad.ring->SetRole(sub == kMusic ? EventRole::Neutral
                          : free        ? (scramble ? EventRole::Objective : EventRole::Neutral)
                          : mine        ? (scramble ? EventRole::You : EventRole::Safe)
                                        : EventRole::Enemy);
        pad.ring->SetPulsing(scramble && (free || isBounty));
        pad.beam->SetVisible(scramble && free);
        pad.beam->SetPosition(at);
        const bool steal = scramble && isBounty && !mine, twice = free && Ctx().GetModeData(kFinal) && sub != kTally;
        pad.tag->SetVisible(steal || twice);
        pad.tag->SetPosition(at + Vec3{0, 5, 0});
        if (!steal && !twice) return;
        pad.tag->SetText(steal ? "+1" : "x2");
        pad.tag->SetRole(steal ? EventRole::Danger : EventRole::Objective);
    }

    EventRing* floor_ = nullptr;
    std::array<Pad, kMostPads> pads_;
    std::array<Said, IFreeroamEventContext::kParticipants> said_;  // by slot
};

std::unique_ptr<EventModeVisuals> Mode::MakeVisuals() const { return std::make_unique<MusicalTrucksVisuals>(); }

}  // namespace
}  // namespace game
