#pragma once

#include <array>
#include <cstdint>
#include <functional>
#include <optional>
#include <span>
#include <string>
#include <vector>

#include "engine/core/flags.h"
#include "game/framework/localization/language_key.h"
#include "game/framework/ui/menu_keys.h"
#include "game/framework/ui/uxml_controller.h"

namespace game {

using engine::operator|;
using engine::operator&;

// The display of a drag event, for those who race and those who watch. The match says which panels stand there and what they
// show; the board knows no rules. What is told again and again costs nothing while it stays the same.
class DragBoard final : public UXMLController {
public:
    enum class Panels : uint8_t {
        None = 0,
        Waiting = 1,  // for players who are still loading
        Bracket = 2,
        Versus = 4,
        Tree = 8,
        Timing = 16,
        Result = 32,   // the result of one race
        Results = 64,  // the results of the whole match
        Hold = 128     // shown while somebody is missing
    };
    friend constexpr void AreFlags(Panels) {}
    enum class TreeLights : uint8_t {
        None = 0,
        PreStage = 1,
        Stage = 2,
        Amber1 = 4,
        Amber2 = 8,
        Amber3 = 16,
        Green = 32,
        Red = 64
    };
    friend constexpr void AreFlags(TreeLights) {}

    static constexpr int kMatches = 7;  // quarter finals, semi finals, the final
    static constexpr std::size_t kSlots = 2 * kMatches + 1, kChampion = kSlots - 1;

    struct SlotView {
        std::string seed, name, truck;
        bool isWinner = false, isLoser = false, isLocal = false, isEmpty = false;
        int wins = 0, winsNeeded = 0;  // only set in a series
    };
    struct RacerView {
        std::string seed, name, truck;
        bool isLocal = false;
    };
    enum class Badge : uint8_t { None, Win, Forfeit, RedLight, Dnf };
    struct LaneLiveView {
        int progress = 0;               // percent
        std::optional<int> reactionMs;  // below 0: too early
        int elapsedMs = -1;             // -1: none yet
        bool isRunning = false, isSplit = false;
        Badge badge = Badge::None;
        int lead = 0;  // distance to the other driver, in the player's unit of length; shown in place of a badge

        bool operator==(const LaneLiveView&) const = default;
    };
    struct StandingView {
        std::string name, truck, bestEt, prize;
        bool isLocal = false;
    };

    std::function<void()> onContinue, onVote, onLeave;

    void ShowPanels(Panels);
    void SetBug(std::string_view round, std::string_view heat);  // shows the round and the heat; empty: hidden
    void SetChip(std::string_view);                              // shows what the player should do; empty: hidden
    void ShowNotice(std::string_view text, bool isGood);         // shows the text for a moment
    void SetWaiting(int ready, int total);

    // Quarter finals first, with two slots for each match, and last the champion. With `animate` it shows what has changed.
    void SetBracket(int size, std::span<const SlotView, kSlots>, int liveMatch, bool animate);
    void SetBracketRound(std::string_view);
    void SetBracketCountdown(const LanguageKey& label, int seconds);

    void SetVersus(std::string_view heading, const RacerView& left, const RacerView& right);
    void SetLanes(const RacerView& left, const RacerView& right);  // the drivers whose times are shown
    void SetTree(TreeLights left, TreeLights right);
    void SetTiming(int side, const LaneLiveView&);
    void SetResult(std::string_view title, std::string_view name, std::string_view truck, std::string_view detail);

    void SetResults(const RacerView& champion, std::span<const StandingView>, std::string_view prize);
    void SetLobbyCountdown(int seconds, bool canContinue);
    void SetHoldNames(std::string_view);
    void SetHold(int seconds, bool canVote, bool hasVoted, int votes, int needed);

    void OnUpdate() override;
    static void Describe(engine::Type<DragBoard>&);

private:
    doc::PanelSettings* CreatePanelSettings() override { return &UIPanelSettingsFactory::CreateDialog(90); }
    bool WireUI(doc::Element& root) override;
    void Write(std::string_view label, std::string_view text);  // an empty text hides the label
    void WriteRacer(const std::string& card, const RacerView&);
    bool IsNews(int count, int of = 0);
    void ApplySlot(std::size_t index, const SlotView&, bool animate);
    void Later(doc::Element&, int milliseconds, std::function<void()>);
    void Pop(doc::Element&, int milliseconds, std::function<void()> with);

    BoardKeys keys_;
    std::array<doc::Ptr<doc::Element>, kSlots> slots_;
    std::array<std::optional<SlotView>, kSlots> shown_;
    int size_ = 0;
    std::vector<doc::Timer> animations_;
    std::array<std::optional<LaneLiveView>, 2> timing_;
    std::array<TreeLights, 2> tree_{};
    std::pair<int, int> counted_{-1, -1};  // the two numbers that IsNews was last asked about
    doc::Timer notice_;
    bool isCovered_ = false;  // by the bracket or the results
    bool hasButtons_ = false;
};

}  // namespace game
