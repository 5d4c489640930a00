#include "game/modes/roam/events/collect_krb.h"

#include <bit>
#include <cmath>

#include "game/modes/roam/event_catalog.h"

using namespace engine;

namespace game {
namespace {

using Mode = CollectKRBMode;
using Context = IFreeroamEventContext;
using Participant = EventParticipant;

// Mode points 0 to 2 are where the letters are. For a participant, `aux` counts the half ticks that score, `aux3` is until
// when nothing can be stolen from them, `markTick` when their letters changed, and `role` says that they have spelled the
// word.
enum Data { kSpeller, kSpelledAt, kWinner };  // slot + 1; a tick; slot + 1

constexpr double kSpelling = 10, kShield = 3;  // seconds
constexpr int kCatchUp = 15, kSpelledFirst = 1 << 28;

const FreeroamEventCatalog::Entry<CollectKRBMode> entry(FreeroamEventType::CollectKRB);

std::string Text(std::string_view key, std::string_view english, const auto&... arguments) {
    return EventText("collectkrb_" + std::string(key), english, arguments...);
}

int Count(const Participant& p) { return std::popcount(unsigned(p.letterMask & Mode::kAll)); }
std::string Letters(const Participant& p) {
    std::string letters;
    for (int i = 0; i < Mode::kLetters; i++)
        if (p.letterMask >> i & 1) letters += Mode::Glyph(i);
    return letters;
}
bool AnyLoose(const Context& ctx) {
    for (int i = 0; i < Mode::kLetters; i++)
        if (Mode::HolderSlot(ctx, i) < 0) return true;
    return false;
}

// Scores are counted in units. A letter brings two each tick, so that holding one for a second is a point.
double SecondsPerUnit(const Context& ctx) { return ctx.TickSeconds() / 2; }
bool IsTrailing(const Context& ctx, const Participant& p) {
    int leader = 0;
    for (const int slot : ctx.JoinedSlots()) leader = std::max(leader, ctx.TryGetParticipant(slot)->aux);
    return leader >= p.aux + RoundToInt(kCatchUp / SecondsPerUnit(ctx));
}
bool IsShielded(const Context& ctx, const Participant& p) { return ctx.CurrentTick() < p.aux3; }

void Say(Context& ctx, Mode::Fx what, Vec3 at, int a, int b = 0) { ctx.BroadcastModeFx(uint8_t(what), at, a, b); }

// ---- What happens in each tick

void DropAwayLetters(Context& ctx) {
    for (int slot = 0; slot < Context::kParticipants; slot++) {
        auto p = ctx.TryGetParticipant(slot);
        if (!p || !p->IsAway() || !p->letterMask) continue;
        for (int i = 0; i < Mode::kLetters; i++)
            if (p->letterMask >> i & 1) Say(ctx, Mode::Fx::Dropped, ctx.GetModePoint(i), i);
        p->letterMask = 0;
        ctx.SetParticipant(slot, *p);
    }
}

void CarryLetters(Context& ctx) {
    constexpr float kBehind = 1.5f;
    for (const int slot : ctx.JoinedSlots()) {
        const Participant p = *ctx.TryGetParticipant(slot);
        const auto truck = p.letterMask ? ctx.TruckOf(p) : std::nullopt;
        for (int i = 0; truck && i < Mode::kLetters; i++)
            if (p.letterMask >> i & 1 && Distance(ctx.GetModePoint(i), truck->position) > kBehind)
                ctx.SetModePoint(i, truck->position);
    }
}

void PickUpLooseLetters(Context& ctx) {
    constexpr float kHeight = 6;
    for (int i = 0; i < Mode::kLetters; i++) {
        if (Mode::HolderSlot(ctx, i) >= 0) continue;
        const Vec3 at = ctx.GetModePoint(i);
        float nearest = Mode::kPickUp;
        int winner = -1;
        for (const int slot : ctx.JoinedSlots()) {
            const auto truck = ctx.TruckOf(*ctx.TryGetParticipant(slot));
            if (!truck || std::abs(truck->position.y - at.y) > kHeight) continue;
            if (const float distance = Mode::DistXZ(truck->position, at); distance <= nearest)
                nearest = distance, winner = slot;
        }
        if (winner < 0) continue;
        Participant p = *ctx.TryGetParticipant(winner);
        p.letterMask |= uint8_t(1 << i);
        p.markTick = ctx.CurrentTick();
        ctx.SetParticipant(winner, p);
        Say(ctx, Mode::Fx::PickedUp, at, winner, i);
    }
}

void Steal(Context& ctx, int rammer, int victim, Vec3 from, Vec3 to) {
    auto thief = ctx.TryGetParticipant(rammer), robbed = ctx.TryGetParticipant(victim);
    if (!thief || !robbed || !robbed->letterMask || IsShielded(ctx, *robbed)) return;
    const int letter = std::countr_zero(unsigned(robbed->letterMask));
    robbed->letterMask &= uint8_t(~(1 << letter));
    thief->letterMask |= uint8_t(1 << letter);
    robbed->aux3 = thief->aux3 = ctx.In(kShield);
    robbed->markTick = thief->markTick = ctx.CurrentTick();
    ctx.SetParticipant(victim, *robbed);
    ctx.SetParticipant(rammer, *thief);
    ctx.SetModePoint(letter, to);
    Say(ctx, Mode::Fx::Stolen, from, rammer, letter + 256 * victim);
}

// When two trucks touch, the one that drives faster towards the other steals.
void TrySteal(Context& ctx) {
    constexpr float kHeight = 4, kTouch = 6, kSpeed = 4;
    for (const int i : ctx.JoinedSlots())
        for (const int j : ctx.JoinedSlots()) {
            const auto a = ctx.TruckOf(*ctx.TryGetParticipant(i)), b = ctx.TruckOf(*ctx.TryGetParticipant(j));
            if (i >= j || !a || !b || std::abs(a->position.y - b->position.y) > kHeight) continue;
            const Vec3 way = Mode::Flat(b->position - a->position);
            if (Length(way) > kTouch || Length(way) < 0.01f) continue;
            const float first = Dot(a->velocity, Normalise(way)), second = -Dot(b->velocity, Normalise(way));
            if (std::max(first, second) < kSpeed) continue;
            if (first >= second) Steal(ctx, i, j, b->position, a->position);
            else Steal(ctx, j, i, a->position, b->position);
        }
}

Vec3 PlaceOf(const Context& ctx, int slot) {
    const auto p = ctx.TryGetParticipant(slot);
    return p ? Mode::TruckPos(ctx, *p).value_or(Vec3()) : Vec3();
}

void UpdateSpell(Context& ctx) {
    int speller = -1;
    for (const int slot : ctx.JoinedSlots())
        if (ctx.TryGetParticipant(slot)->letterMask == Mode::kAll) speller = slot;
    const int before = ctx.GetModeData(kSpeller) - 1;
    if (speller != before) {
        if (before >= 0) Say(ctx, Mode::Fx::Broken, PlaceOf(ctx, before), before);
        ctx.SetModeData(kSpeller, speller + 1);
        ctx.SetModeData(kSpelledAt, speller < 0 ? 0 : ctx.In(kSpelling));
        if (speller >= 0) Say(ctx, Mode::Fx::Spelling, PlaceOf(ctx, speller), speller);
    } else if (speller >= 0 && ctx.CurrentTick() >= ctx.GetModeData(kSpelledAt)) {
        Participant p = *ctx.TryGetParticipant(speller);
        p.role = 1;
        ctx.SetParticipant(speller, p);
        ctx.SetModeData(kWinner, speller + 1);
        Say(ctx, Mode::Fx::Spelled, PlaceOf(ctx, speller), speller);
    }
}

void BankPoints(Context& ctx) {
    std::array<bool, Context::kParticipants> trails = {};
    for (const int slot : ctx.JoinedSlots()) trails[std::size_t(slot)] = IsTrailing(ctx, *ctx.TryGetParticipant(slot));
    for (const int slot : ctx.JoinedSlots()) {
        const Participant before = *ctx.TryGetParticipant(slot);
        Participant p = before;
        if (Mode::TruckPos(ctx, p) && !Mode::IsOutOfBounds(ctx, p)) p.aux += Count(p) * (trails[std::size_t(slot)] ? 3 : 2);
        p.score = int(p.aux * SecondsPerUnit(ctx));
        p.standing = p.aux + (p.role == 1 ? kSpelledFirst : 0);
        if (p != before) ctx.SetParticipant(slot, p);
    }
}

std::optional<Vec3> NearestLoose(const Context& ctx, Vec3 from) {
    std::optional<Vec3> nearest;
    for (int i = 0; i < Mode::kLetters; i++)
        if (const Vec3 at = ctx.GetModePoint(i);
            Mode::HolderSlot(ctx, i) < 0 && (!nearest || Mode::DistXZ(at, from) < Mode::DistXZ(*nearest, from)))
            nearest = at;
    return nearest;
}

// The player with the most letters who can be robbed; of several, the nearest one.
std::optional<EventTruck> Prey(const Context& ctx, const Participant& hunter, Vec3 from) {
    std::optional<EventTruck> best;
    float highest = -kInfinity;
    for (const int slot : ctx.JoinedSlots()) {
        const Participant p = *ctx.TryGetParticipant(slot);
        const auto truck = p.letterMask && !p.SameAs(hunter) ? ctx.TruckOf(p) : std::nullopt;
        if (!truck) continue;
        const float weight =
            1000.f * float(Count(p)) - Mode::DistXZ(truck->position, from) - (IsShielded(ctx, p) ? 2000.f : 0.f);
        if (weight > highest) highest = weight, best = truck;
    }
    return best;
}

Vec3 Flee(const Context& ctx, const Participant& bot, Vec3 at) {
    constexpr float kRun = 30, kInside = 0.85f, kSwing = 60;
    const auto threat = Mode::NearestTruck(ctx, at, [&](const Participant& p) { return !p.SameAs(bot); });
    Vec3 away = Mode::Flat(at - (threat ? threat->truck.position : ctx.EventCenter()));
    away = Length(away) < 0.1f ? Vec3::Forward() : Normalise(away);
    const Vec3 goal = at + away * kRun, out = Mode::Flat(at - ctx.EventCenter());
    if (Mode::DistXZ(goal, ctx.EventCenter()) <= ctx.EventRadius() || Length(out) < 0.1f) return goal;
    const float side = away.x * out.z - away.z * out.x >= 0 ? kSwing : -kSwing;
    return ctx.EventCenter() + Quat::AngleAxis(side, Vec3::Up()) * Normalise(out) * (kInside * ctx.EventRadius());
}

}  // namespace

// ---- The game

std::string Mode::ObjectiveText() const {
    return Text("objective",
                "Grab the K, R and B in the middle. Every letter you carry scores each second. Ram carriers to steal them!");
}
std::string Mode::WinConditionText() const {
    return Text("win", "Hold all three for 10s to spell K.R.B and win, or score the most by time-up.");
}

void Mode::Setup(Context& ctx) {
    constexpr float kFromMiddle = 6;
    for (int i = 0; i < kLetters; i++) {
        const float angle = (90 + 120 * float(i)) * kRadians;
        const Vec3 place = ctx.StartAnchor() + Vec3{std::cos(angle), 0, std::sin(angle)} * kFromMiddle;
        ctx.SetModePoint(i, Ground::SnapToOpenGround(place, ctx.StartAnchor()));
    }
}

Vec3 Mode::GetStartPosition(const Context& ctx, int joinIndex, int joinCount) const {
    constexpr float kRing = 30;
    return OnRing(ctx.StartAnchor(), kRing, joinIndex, joinCount);
}
Quat Mode::GetStartRotation(const Context& ctx, int joinIndex, int joinCount) const {
    return Towards(GetStartPosition(ctx, joinIndex, joinCount), ctx.StartAnchor());
}

void Mode::Tick(Context& ctx) {
    if (ctx.GetModeData(kWinner)) return;
    DropAwayLetters(ctx);
    CarryLetters(ctx);
    PickUpLooseLetters(ctx);
    TrySteal(ctx);
    UpdateSpell(ctx);
    BankPoints(ctx);
}

bool Mode::IsComplete(Context& ctx) const { return ctx.GetModeData(kWinner) != 0; }

BotTarget Mode::GetBotTarget(Context& ctx, const Participant& bot) {
    constexpr float kGrabs = 20, kAhead = 0.5f;  // metres; seconds
    const auto at = TruckPos(ctx, bot);
    if (!at) return ctx.EventCenter();
    const auto ram = [](const EventTruck& truck) { return BotTarget(truck.position + truck.velocity * kAhead).Ramming(); };
    if (const auto speller = TryGetSpeller(ctx); speller && !speller->participant.SameAs(bot))
        if (const auto truck = ctx.TruckOf(speller->participant)) return ram(*truck);
    const auto loose = NearestLoose(ctx, *at);
    if (loose && (!bot.letterMask || DistXZ(*loose, *at) <= kGrabs)) return *loose;
    if (bot.letterMask) return Flee(ctx, bot, *at);
    const auto prey = Prey(ctx, bot, *at);
    return prey ? ram(*prey) : BotTarget(ctx.EventCenter());
}

// ---- The letters, and who holds them

const char* Mode::Glyph(int letter) {
    static constexpr const char* kGlyphs[] = {"K", "R", "B"};
    return kGlyphs[std::clamp(letter, 0, kLetters - 1)];
}

int Mode::HolderSlot(const Context& ctx, int letter) {
    for (const int slot : ctx.JoinedSlots())
        if (ctx.TryGetParticipant(slot)->letterMask >> letter & 1) return slot;
    return -1;
}

bool Mode::IsOutOfBounds(const Context& ctx, const Participant& p) {
    const auto at = TruckPos(ctx, p);
    return at && DistXZ(*at, ctx.EventCenter()) > ArenaRadius(ctx);
}

std::optional<Mode::Speller> Mode::TryGetSpeller(const Context& ctx) {
    const auto p = ctx.IsActive() ? ctx.TryGetParticipant(ctx.GetModeData(kSpeller) - 1) : std::nullopt;
    if (!p || p->letterMask != kAll) return {};
    return Speller{*p, ctx.Until(ctx.GetModeData(kSpelledAt))};
}

EventRole Mode::RoleOf(const Context& ctx, const Participant& p) const {
    const auto speller = TryGetSpeller(ctx);
    if (speller && speller->participant.SameAs(p)) return ctx.IsLocal(p) ? EventRole::You : EventRole::It;
    if (p.letterMask) return ctx.IsLocal(p) ? EventRole::You : EventRole::Objective;
    return p.aux > 0 && IsLeader(ctx, p) ? EventRole::Leader : EventRole::Neutral;
}

// ---- What players read

std::string Mode::StatusText(const Context& ctx, const Participant& self) const {
    if (ctx.Phase() == FreeroamEventPhase::Countdown) return Text("state_ready", "Race to the letters in the middle!");
    if (const auto speller = TryGetSpeller(ctx)) {
        const int seconds = int(std::ceil(speller->secondsLeft));
        return speller->participant.SameAs(self) ? Text("state_spelling_you", "HOLD ON! K.R.B in {0}s", seconds)
                                                 : Text("state_spelling", "{0} spells K.R.B in {1}s. RAM THEM!",
                                                        ctx.GetParticipantName(speller->participant), seconds);
    }
    if (self.letterMask)
        return IsOutOfBounds(ctx, self) ? Text("state_out", "Out of bounds! Get back to score")
                                        : Text("state_keepaway", "Holding {0}: keep away!", Letters(self));
    return AnyLoose(ctx) ? Text("state_grab", "Grab a loose letter!")
                         : Text("state_steal", "Ram a carrier to steal a letter!");
}

std::string Mode::NavLabel(const Context& ctx, const Participant& self) const {
    const auto speller = TryGetSpeller(ctx);
    if (speller && !speller->participant.SameAs(self)) return Text("nav_stop", "Stop the K.R.B holder!");
    if (self.letterMask) return Text("nav_keepaway", "Keep away!");
    return AnyLoose(ctx) ? Text("nav", "Grab the letters") : Text("nav_steal", "Steal a letter");
}

std::optional<Vec3> Mode::NavPoint(const Context& ctx, const Participant& self) const {
    const Vec3 at = TruckPos(ctx, self).value_or(ctx.EventCenter());
    if (const auto speller = TryGetSpeller(ctx); speller && !speller->participant.SameAs(self))
        return TruckPos(ctx, speller->participant);
    if (const auto loose = NearestLoose(ctx, at)) return loose;
    const auto prey = self.letterMask ? std::nullopt : Prey(ctx, self, at);
    return prey ? prey->position : ctx.EventCenter();
}

std::string Mode::FormatRowValue(const Participant& p) const {
    return (p.letterMask ? Letters(p) + "  " : "") + std::to_string(p.score);
}
std::string Mode::ResultText(const Participant& p) const {
    return p.role == 1 ? Text("result_spelled", "SPELLED K.R.B!") : Text("result_points", "SCORE {0}", p.score);
}

static void ShowTiles(EventWidget& w, const Context& ctx, const Participant* self) {
    constexpr float kFresh = 0.6f;
    static constexpr const char *kTiles[] = {"krb-tile-k", "krb-tile-r", "krb-tile-b"},
                                *kCaptions[] = {"krb-cap-k", "krb-cap-r", "krb-cap-b"};
    for (int i = 0; i < Mode::kLetters; i++) {
        const auto holder = ctx.TryGetParticipant(Mode::HolderSlot(ctx, i));
        const bool mine = holder && self && holder->SameAs(*self);
        w.SetRole(kTiles[i], !holder ? EventRole::Objective : mine ? EventRole::You : EventRole::Enemy);
        w.SetText(kCaptions[i], !holder ? Text("free", "FREE")
                                : mine  ? Language::GetTranslation({"YOU", "YOU"})
                                        : ctx.GetParticipantName(*holder));
        w.SetClass(kTiles[i], "krb__tile--held", holder.has_value());
        w.SetClass(kTiles[i], "krb__tile--fresh", holder && ctx.Since(holder->markTick) < kFresh);
    }
}

void Mode::UpdateWidget(EventWidget& w, const Context& ctx, const Participant* self) {
    constexpr float kUrgent = 3;
    ShowTiles(w, ctx, self);
    int most = 1;
    for (const int slot : ctx.JoinedSlots(true)) most = std::max(most, ctx.TryGetParticipant(slot)->aux);
    w.SetHidden("krb-you", !self);
    if (self)
        w.SetFill("krb-you-fill", float(self->aux) / float(most)), w.SetText("krb-you-pts", std::to_string(self->score));
    const auto rival = Rival(ctx, self);
    w.SetHidden("krb-rival", !rival);
    if (rival) {
        const bool leads = !self || rival->aux > self->aux;
        w.SetText("krb-rival-name", ctx.GetParticipantName(*rival));
        w.SetFill("krb-rival-fill", float(rival->aux) / float(most));
        w.SetText("krb-rival-pts", std::to_string(rival->score));
        w.SetClass("krb-rival", "krb__line--leads", leads);
        w.SetRole("krb-rival", leads ? EventRole::Enemy : EventRole::Neutral);
    }
    const auto speller = TryGetSpeller(ctx);
    w.SetHidden("krb-spell", !speller);
    if (speller) {
        const bool mine = self && speller->participant.SameAs(*self);
        const int seconds = int(std::ceil(speller->secondsLeft));
        w.SetText("krb-spell-text",
                  mine ? Text("spell_you", "HOLD ON! {0}s", seconds)
                       : Text("spell_other", "{0} WINS IN {1}s", ctx.GetParticipantName(speller->participant), seconds));
        w.SetFill("krb-spell-fill", speller->secondsLeft / float(kSpelling));
        w.SetRole("krb-spell", mine ? EventRole::You : EventRole::Danger);
        w.SetClass("krb-spell", "krb__spell--urgent", speller->secondsLeft <= kUrgent);
    }
    const bool carries = self && ctx.IsActive() && self->letterMask, out = carries && IsOutOfBounds(ctx, *self);
    w.SetHidden("krb-out", !out);
    w.SetHidden("krb-catchup", !carries || out || !IsTrailing(ctx, *self));
    w.SetHidden("krb-shield", !self || !ctx.IsActive() || !IsShielded(ctx, *self));
}

}  // namespace game
