#pragma once

#include "game/modes/roam/event_mode.h"

namespace game {

// Three letters lie in the middle. Each that a truck carries scores, and ramming a carrier steals one. Who keeps all three for
// ten seconds has won.
class CollectKRBMode final : public EventModeBase {
public:
    static constexpr int kLetters = 3, kAll = 7;  // a bit for each, in a participant's letterMask
    static constexpr float kPickUp = 4.5f;        // metres

    enum class Fx : uint8_t {
        PickedUp = 1,  // a: the player; b: the letter
        Stolen,        // b: the letter, and 256 times the victim
        Spelling,      // a: the player who has all three letters
        Broken,
        Spelled,
        Dropped
    };

    std::string ObjectiveText() const override;
    std::string WinConditionText() const override;
    float ActiveSeconds() const override { return 150; }
    bool NeedsRival() const override { return true; }
    std::unique_ptr<EventModeVisuals> MakeVisuals() const override;
    // Trucks always start around the letters, whatever formation the host has chosen.
    Vec3 GetStartPosition(const Context&, int joinIndex, int joinCount) const override;
    Quat GetStartRotation(const Context&, int joinIndex, int joinCount) const override;

    void Setup(Context&) override;
    void Tick(Context&) override;
    bool IsComplete(Context&) const override;
    BotTarget GetBotTarget(Context&, const Participant& bot) override;

    std::string StatusText(const Context&, const Participant& self) const override;
    std::string NavLabel(const Context&, const Participant& self) const override;
    std::optional<Vec3> NavPoint(const Context&, const Participant& self) const override;
    std::string FormatRowValue(const Participant&) const override;
    std::string ResultText(const Participant&) const override;
    EventRole RoleOf(const Context&, const Participant&) const override;
    std::string BadgeOf(const Context& ctx, const Participant& p) const override {
        return "";  // their letters are shown there instead
    }
    void UpdateWidget(EventWidget&, const Context&, const Participant* self) override;

    // ---- What visuals ask, too
    static const char* Glyph(int letter);
    static int HolderSlot(const Context&, int letter);  // -1: nobody holds the letter
    static Vec3 LetterAt(const Context& ctx, int letter) { return ctx.GetModePoint(letter); }
    static float ArenaRadius(const Context& ctx) { return ctx.EventRadius() + 15; }
    static bool IsOutOfBounds(const Context&, const Participant&);
    struct Speller {
        Participant participant;
        float secondsLeft;
    };
    static std::optional<Speller> TryGetSpeller(const Context&);
};

}  // namespace game
