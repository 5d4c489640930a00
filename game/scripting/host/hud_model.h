#pragma once

#include <array>

#include "engine/core/colour.h"
#include "game/scripting/host/session.h"

namespace game {

struct HudLimits {
    static HudLimits SinglePlayer() { return {}; }
    static HudLimits Multiplayer() { return {.total = 16, .modShare = 8, .textLength = 32, .bannerLength = 64}; }

    int perScript = 16, total = 48, modShare = 48;  // the most texts and bars: of one script, of all, and of all mods
    int textLength = 120, bannerLength = 120;
    float redrawSeconds = 0.1f;              // real time
    float scoreboardRefreshSeconds = 0.25f;  // game time
};

enum class HudItemKind { Text, Bar };

class IScriptHudView {
public:
    virtual ~IScriptHudView() = default;

    // Adds an item, or moves an existing one to this anchor
    virtual void AddItem(const std::string& id, HudItemKind, const std::string& anchor) = 0;
    virtual void DrawText(const std::string& id, const std::string& text, const std::string& style) = 0;
    virtual void DrawBar(const std::string& id, float value01, const std::string& label) = 0;
    virtual void TintItem(const std::string& id, engine::Colour) = 0;
    virtual void RemoveItem(const std::string& id) = 0;
    virtual void ShowBanner(const std::string& text) = 0;
    virtual void HideBanner() = 0;
    virtual void ShowScoreboard(bool show) = 0;
    virtual void RefreshScoreboard() = 0;
};

enum class HudPhrase : uint8_t { None, RoundOf, WinsRound, Draw, KnockedOut, IsOut };

// The HUD as a match sees it. Phrases are translated where they are shown.
class IScriptMatchHud {
public:
    using String = const std::string&;
    virtual ~IScriptMatchHud() = default;

    virtual void Text(String id, String text, String anchor, String style) = 0;
    virtual void PhraseText(String id, HudPhrase, const engine::Value& first, const engine::Value& second, String anchor,
                            String style) = 0;
    virtual void PhraseBanner(HudPhrase, const engine::Value& first, const engine::Value& second, float seconds) = 0;
    virtual void Scoreboard(bool show) = 0;
    virtual void Remove(String id) = 0;
};

// What scripts show over the game, within limits. Items belong to the current script of the active session, which also
// hears of the limits. What a script gets wrong does nothing.
class ScriptHudModel {
public:
    static constexpr std::array<std::string_view, 7> Anchors{"top-left",    "top",    "top-right",   "center",
                                                             "bottom-left", "bottom", "bottom-right"};
    static constexpr std::array<std::string_view, 3> Styles{"title", "label", "small"};

    ScriptHudModel(IScriptHudView& view, const IModClock& clock, HudLimits limits = {})
        : limits(limits), view_(view), clock_(clock) {}

    void Text(const std::string& id, const std::string& text, const std::string& anchor, const std::string& style);
    void Bar(const std::string& id, float value01, const std::string& label, const std::string& anchor);
    void Tint(const std::string& id, engine::Colour);
    void Remove(const std::string& id);
    bool Has(const std::string& id) const { return items_.contains(id); }
    std::size_t Count() const { return items_.size(); }

    void Banner(const std::string& text, float seconds);
    void Scoreboard(bool show);
    void Clear();
    void Tick();  // each frame

    std::string ClipText(const std::string&) const;
    std::string ClipBanner(const std::string&) const;

    static bool IsAnchor(const std::string&);  // tells the script if it is not

    const HudLimits limits;
    bool bannerShown = false, scoreboardShown = false;

private:
    static constexpr double kAtOnce = -std::numeric_limits<double>::infinity();
    struct HudItem {
        HudItemKind kind;
        std::optional<std::string> owner;
        bool isOfMod;
        std::string anchor{}, text{}, style{};
        float value = 0;
        double nextDraw = kAtOnce;
        bool isDrawPending = false;
    };
    HudItem* Acquire(const std::string& id, const std::string& anchor, HudItemKind);
    bool HasRoomFor(const HudItem&) const;
    void DrawWhenDue(const std::string& id, HudItem&);

    IScriptHudView& view_;
    const IModClock& clock_;
    std::map<std::string, HudItem> items_;
    double bannerEnd_ = 0, nextRefresh_ = kAtOnce;
};

}  // namespace game
