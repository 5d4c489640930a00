#pragma once

#include <memory>
#include <optional>
#include <string>

#include "engine/net/session/network_object.h"
#include "game/framework/localization/language.h"
#include "game/modes/roam/event_context.h"
#include "game/modes/roam/event_objects.h"
#include "game/modes/roam/ground.h"
#include "game/screens/roam/event_widget.h"

namespace game {

class EventModeVisuals;

// Where a bot wants to be. How it gets there is the kit's business: see bot_pilot.h.
struct BotTarget {
    engine::Vec3 point;
    float speed = 1;     // share of what the truck can do
    float fastest = 99;  // m/s
    float within = 7;    // metres: so near is near enough to stop
    bool stops = false;  // true: it stops there; false: it circles
    bool rams = false;   // goes right through what stands there: a truck, a prop

    BotTarget(engine::Vec3 point) : point(point) {}  // not explicit, so that a plain point can be returned
    BotTarget Ramming() const {
        BotTarget copy = *this;
        return copy.rams = true, copy;
    }
    BotTarget Stopping(float within = 7) const {
        BotTarget copy = *this;
        return copy.stops = true, copy.within = within, copy;
    }
    BotTarget NoFasterThan(float speed) const {
        BotTarget copy = *this;
        return copy.fastest = speed, copy;
    }
    BotTarget At(float share) const {
        BotTarget copy = *this;
        return copy.speed = share, copy;
    }
};

// A text of an event. "tag_win" stands for the key "menu_multiplayer_freeroam_event_tag_win".
template <class... A> std::string EventText(std::string_view key, std::string_view english, const A&... arguments) {
    const LanguageKey text(KeyText("menu_multiplayer_freeroam_event_" + std::string(key)), KeyText(std::string(english)));
    if constexpr (sizeof...(A) == 0) return Language::GetTranslation(text);
    else return Language::GetTranslation(text.With(arguments...));
}

// The rules of one kind of event. Each peer has an object of its own, and another host may go on at any moment: so it keeps
// nothing but what it can work out again from the context.
class EventModeBase {
public:
    using Vec3 = engine::Vec3;
    using Quat = engine::Quat;
    using Context = IFreeroamEventContext;
    using Participant = EventParticipant;
    using Flag = FreeroamParticipantFlags;

    virtual ~EventModeBase() = default;

    // ---- What it is
    virtual std::string ObjectiveText() const = 0;     // one line that tells what to do
    virtual std::string WinConditionText() const = 0;  // one line that tells who wins
    virtual float ActiveSeconds() const { return 120; }
    virtual bool ContributesRecord() const { return false; }  // scores are kept as personal records
    virtual bool NeedsRival() const { return false; }         // whether the event makes no sense for a single player
    virtual bool CountsCombos() const { return false; }       // whoever loses their combo loses points
    // Whether one run consists of several rounds, which the event counts itself
    virtual bool ManagesOwnRounds() const { return false; }
    virtual bool ConsumesRouteAsPath() const { return false; }  // whether the event follows the route that the host draws
    virtual std::unique_ptr<EventModeVisuals> MakeVisuals() const { return nullptr; }

    // ---- The game. On the host alone
    virtual void Setup(Context&) {}          // called before each round, when it is known who has joined
    virtual void OnActiveStart(Context&) {}  // the countdown is over
    virtual void Tick(Context&) = 0;
    virtual bool IsComplete(Context&) const { return false; }  // whether the event ends before its time is up
    virtual void Cleanup(Context& ctx) { ctx.DespawnAllObjectives(); }
    virtual void OnAuthorityGained(Context&) {}  // called when this peer takes over an event that another peer has run
    // The data comes from another player's game: check it
    virtual void OnParticipantAction(Context&, int slot, uint8_t action, int argument) {}
    virtual BotTarget GetBotTarget(Context& ctx, const Participant& bot) { return ctx.EventCenter(); }

    // ---- Where one starts. On every peer
    virtual float StartRingRadius(const Context& ctx) const { return std::max(6.f, ctx.EventRadius() / 2); }
    virtual Vec3 GetStartPosition(const Context&, int joinIndex, int joinCount) const;
    // in a circle towards the centre, else level
    virtual Quat GetStartRotation(const Context&, int joinIndex, int joinCount) const;

    // ---- What a player reads, ten times a second
    virtual std::string StatusText(const Context&, const Participant& self) const { return ""; }
    virtual std::string WatcherText(const Context&) const;  // for players who don't take part
    virtual std::string FormatRowValue(const Participant& p) const { return std::to_string(p.score); }
    virtual std::string ResultText(const Participant& self) const { return FormatRowValue(self); }
    virtual bool HasNavObjective() const { return true; }  // the compass leads to what matters
    virtual std::string NavLabel(const Context&, const Participant& self) const;
    virtual std::optional<Vec3> NavPoint(const Context& ctx, const Participant& self) const { return ctx.EventCenter(); }
    virtual EventRole RoleOf(const Context&, const Participant& p) const {
        return p.Has(Flag::IsIt) ? EventRole::It : EventRole::Neutral;
    }
    virtual bool IsConcealed(const Context&, const Participant&) const { return false; }  // no compass or map shows them
    // Whether the world is hidden from this player's camera
    virtual bool IsBlindfolded(const Context&, const Participant& self) const { return false; }
    virtual std::string BadgeOf(const Context&, const Participant&) const;  // a word over their truck, if they have a role
    virtual void BindWidget(EventWidget&, Context&) {}                      // called once, to connect the widget's buttons
    // `self` is nullptr for players who only watch
    virtual void UpdateWidget(EventWidget&, const Context&, const Participant* self) {}

    // ---- Helpers, also for visuals
    static Vec3 OnRing(Vec3 centre, float radius, int index, int count);  // a starting place on this ring, on open ground
    static Quat Towards(Vec3 from, Vec3 to);  // stays level. No rotation if both places are the same
    static float DistXZ(Vec3 a, Vec3 b) { return std::hypot(a.x - b.x, a.z - b.z); }
    static Vec3 Flat(Vec3 v) { return {v.x, 0, v.z}; }
    static std::string Clock(float seconds);  // "45", "2:05"; rounded up
    static std::string Number(int);           // "12,450"
    static std::optional<Vec3> TruckPos(const Context&, const Participant&);
    // The multiplier of a player's combo; 0: none runs. When the time is up, those who stand on their wheels have landed theirs
    static int RunningCombo(const Context&, const EventTruck&);
    static int LeaderSlot(const Context&);  // this and the next three functions return -1 if there is none
    static int RandomActiveSlot(const Context&);
    static int FlagHolderSlot(const Context&, Flag);
    static int SlotOf(const Context&, const Participant&);
    static bool IsLeader(const Context&, const Participant&);
    static int CountActive(const Context&, bool includeEliminated = false);  // players and bots

    // The best of all others, even if they are out already
    static std::optional<Participant> Rival(const Context&, const Participant* self);

    struct Near {
        Participant participant;
        EventTruck truck;
    };
    static std::optional<Near> NearestTruck(const Context&, Vec3 from,
                                            const std::function<bool(const Participant&)>& counts = {});

    // Whether a truck stands still there. What players should drive to must not come to whoever waits for it.
    static bool SomebodyWaits(const Context&, Vec3 place, float radius);

    // Changes the records of those who play:  UpdateJoined(ctx, [](Participant& p) { p.score++; });
    template <class F> static void UpdateJoined(Context& ctx, F change, bool includeEliminated = false) {
        for (const int slot : ctx.JoinedSlots(includeEliminated)) {
            const Participant before = *ctx.TryGetParticipant(slot);
            Participant after = before;
            change(after);
            if (after != before) ctx.SetParticipant(slot, after);
        }
    }

    template <class T> static T* Objective(const Context& ctx, int index) {  // nullptr: none, or of another kind
        engine::NetworkObject* const object = ctx.TryGetObjective(index);
        return object ? object->template Get<T>() : nullptr;
    }
    static NetworkEventZone* Zone(const Context& ctx) { return Objective<NetworkEventZone>(ctx, 0); }
    static NetworkEventZone* SetupZone(Context&, Vec3 centre, float radius, engine::Colour, float platformHeight = 0,
                                       bool disc = false);  // returns nullptr on all peers but the host
    static NetworkEventProp* SpawnProp(Context&, Vec3 at, EventPropKind, EventRole, float radius, bool solid = false);
};

}  // namespace game
