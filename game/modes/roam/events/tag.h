#pragma once

#include "game/modes/roam/event_mode.h"

namespace game {

// One truck is IT and must ram another. All others earn points while they are free and in the arena.
class TagMode final : public EventModeBase {
public:
    std::string ObjectiveText() const override;
    std::string WinConditionText() const override;
    float ActiveSeconds() const override { return 150; }
    bool NeedsRival() const override { return true; }
    std::unique_ptr<EventModeVisuals> MakeVisuals() const override;
    float StartRingRadius(const Context& ctx) const override { return 0.55f * ctx.EventRadius(); }

    void Setup(Context&) override;
    void OnActiveStart(Context&) override;
    void Tick(Context&) override;
    BotTarget GetBotTarget(Context&, const Participant& bot) override;

    std::string StatusText(const Context&, const Participant& self) const override;
    std::string NavLabel(const Context&, const Participant& self) const override;
    std::optional<Vec3> NavPoint(const Context&, const Participant& self) const override;
    std::string FormatRowValue(const Participant&) const override;
    std::string ResultText(const Participant&) const override;
    EventRole RoleOf(const Context&, const Participant&) const override;
    std::string BadgeOf(const Context& ctx, const Participant& p) const override {
        if (p.Has(Flag::IsIt)) return EventText("tag_badge_it", "IT!");
        return IsImmune(ctx, p) ? EventText("tag_chip_safe", "SAFE") : EventText("badge_bounty", "BOUNTY");
    }
    void UpdateWidget(EventWidget&, const Context&, const Participant* self) override;

    // ---- What visuals ask, too
    static bool InArena(const Context& ctx, Vec3 at) { return DistXZ(at, ctx.EventCenter()) <= ctx.EventRadius(); }
    static float NetRadius(const Context&);  // metres at which IT catches a truck. It grows the longer the same player is IT
    static float SecondsToTagReady(const Context&);  // 0: IT can tag now
    static std::optional<Participant> TryGetIt(const Context&);
    static std::optional<Participant> TryGetBounty(const Context&);  // the leader, once they are ahead

    enum class Fx : uint8_t { Tagged = 1 };  // at the victim. a: who tagged; b: the victim, and 256 for each point lost

private:
    static bool IsImmune(const Context&, const Participant&);
    static bool IsBounty(const Context&, const Participant&);
    static int ResolveIt(Context&);
    static void MakeIt(Context&, int slot, double grace);
    static void TryTag(Context&, int it);
    static int ComputeBounty(const Context&);
    static BotTarget Hunt(const Context&, Vec3 from);
};

}  // namespace game
