#pragma once

#include <array>

#include "engine/net/session/state.h"
#include "game/run/scripts/hud_view.h"

namespace game {

struct ScriptHudPhrase {
    HudPhrase phrase = HudPhrase::None;
    uint8_t slots = 0;  // bit 0: the first argument is a participant's slot; bit 1: the second
    int32_t first = 0, second = 0;

    bool operator==(const ScriptHudPhrase&) const = default;
};

struct ScriptHudItem {
    enum Kind : uint8_t { None, Text, Bar };

    engine::NetText<16> id = {};
    engine::NetText<32> text = {};
    Kind kind = None;
    uint8_t anchor = 0, style = 0;  // numbers from ScriptHudModel
    int8_t target = -1;             // the slot of the only player who sees it; -1: everybody does
    ScriptHudPhrase phrase = {};    // in place of the text, and in each player's language
    float value = 0;
    bool tinted = false;
    uint32_t tint = 0;

    bool operator==(const ScriptHudItem&) const = default;
};

// Shows what the host's scripts draw over the game on every screen. Scripts write it on the host; each peer draws it.
class ScriptHudMirror final : public IScriptHudRenderer {
public:
    static constexpr int HudCap = 16, ModHudCap = 8;

    struct Participants {                     // tells who takes part in the match
        virtual int SlotOf(Truck) const = 0;  // -1: none
        virtual int LocalSlot() const = 0;
        virtual std::string SlotName(int slot) const = 0;
        virtual void ShowBannerTo(int slot, const std::string& text, float seconds) = 0;

    protected:
        ~Participants() = default;
    };

    ScriptHudMirror(engine::NetworkBehaviour& runner, Participants& match) : runner_(runner), match_(match) {}

    void Update(ScriptHudView&);  // call it each frame
    void HostClear();             // call it before scripts start

    void Text(String id, String text, String anchor, String style) override { Text(id, text, anchor, style, nullptr); }
    void Text(String id, String text, String anchor, String style, Truck target) override;
    void PhraseText(String id, HudPhrase, const engine::Value& first, const engine::Value& second, String anchor,
                    String style) override;
    void PhraseBanner(HudPhrase, const engine::Value& first, const engine::Value& second, float seconds) override;
    void Bar(String id, float value01, String label, String anchor, Truck target) override;
    void Tint(String id, engine::Colour, Truck target) override;
    void Banner(String text, float seconds, Truck target) override;
    void Scoreboard(bool show) override;
    void Remove(String id) override;
    void Clear() override;

private:
    struct Waiting {  // a change of an item that was sent a moment ago
        std::optional<ScriptHudItem> item;
        double next = 0;
        bool isOfMod = false;
    };
    ScriptHudItem Now(int index) const;
    std::optional<int> Find(String id, int target);
    void Put(String id, Truck target, String anchor, const std::function<void(ScriptHudItem&)>& change);
    void Write(int index, const ScriptHudItem&);
    void Flush();
    ScriptHudPhrase Encode(HudPhrase, const engine::Value& first, const engine::Value& second) const;
    std::string Translate(const ScriptHudPhrase&) const;
    void SetBanner(const std::string& text, ScriptHudPhrase, float seconds);
    ScriptHudItem Shown(int index) const;  // empty if the item is meant for another player
    void RemoveGone(ScriptHudView&);
    void Draw(ScriptHudView&, int index);

    engine::NetworkBehaviour& runner_;
    Participants& match_;
    engine::NetArray<ScriptHudItem, HudCap> netHud_{&runner_};
    engine::Net<engine::NetText<64>> netBannerText_{&runner_};
    engine::Net<ScriptHudPhrase> netBannerPhrase_{&runner_};
    engine::Net<int> netBannerSeq_{&runner_}, netBannerEndTick_{&runner_};
    engine::Net<bool> netScoreboard_{&runner_};

    std::array<Waiting, HudCap> waiting_;
    std::array<ScriptHudItem, HudCap> drawn_;
    int seenBanner_ = 0;
    bool scoreboardShown_ = false;
};

}  // namespace game
