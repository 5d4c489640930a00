#include "game/modes/match/scripted/hud_mirror.h"

#include <algorithm>
#include <cmath>

#include "engine/core/time.h"
#include "engine/core/utf16.h"
#include "engine/net/session/network_object.h"
#include "engine/net/session/session.h"
#include "engine/scene/scene_object.h"
#include "game/run/scripts/trucks.h"

using namespace engine;

namespace game {

using Hud = ScriptHudMirror;
using Item = ScriptHudItem;

static constexpr int kEveryone = -1, kTextLength = 32, kBannerLength = 64;
static constexpr double kBetweenWrites = 0.1;  // seconds between two changes of one item

static void ReportLimit(const char* kind, const char* phrase, int limit) {
    if (const auto session = ModSession::Active()) session->ReportLimit(kind, phrase, {limit});
}

static const std::string& Told(const std::string& text, int limit, const char* kind, const char* phrase) {
    if (std::ssize(ToUtf16(text)) > limit) ReportLimit(kind, phrase, limit);
    return text;
}
static const std::string& Label(const std::string& text) {
    return Told(text, kTextLength, "hud-text", "Hud: texts and bar labels are cut to {0} characters in multiplayer");
}

template <class T> static int IndexOf(const T& names, std::string_view name) {
    return int(std::ranges::find(names, name) - names.begin());
}

// ---- Scripts write

Item Hud::Now(int index) const {
    const Waiting& waiting = waiting_[std::size_t(index)];
    return waiting.item ? *waiting.item : netHud_[index];
}

// The place of this item, or else a free one.
std::optional<int> Hud::Find(String id, int target) {
    const NetText<16> wanted(id);
    std::optional<int> free;
    int ofMods = 0;
    for (int i = 0; i < HudCap; i++) {
        const Item item = Now(i);
        if (!item.kind) {
            if (!free) free = i;
            continue;
        }
        ofMods += waiting_[std::size_t(i)].isOfMod;
        if (item.id == wanted && item.target == target) return i;
    }
    const auto session = ModSession::Active();
    const ModScriptPtr script = session ? session->Current() : nullptr;
    const bool isOfMod = script && !script->isMode;
    if (isOfMod && ofMods >= ModHudCap)
        return ReportLimit("hud-mod-count", "Hud: mods share at most {0} texts and bars at once in multiplayer", ModHudCap),
               std::nullopt;
    if (!free) ReportLimit("hud-multiplayer-count", "Hud: at most {0} texts and bars at once in multiplayer", HudCap);
    else waiting_[std::size_t(*free)].isOfMod = isOfMod;
    return free;
}

void Hud::Put(String id, Truck target, String anchor, const std::function<void(Item&)>& change) {
    const int slot = target ? match_.SlotOf(target) : kEveryone;
    if (!runner_.IsMine() || id.empty() || (target && slot < 0) || !ScriptHudModel::IsAnchor(anchor)) return;
    const std::optional<int> place = Find(id, slot);
    if (!place) return;
    Item item = Now(*place);
    if (!item.kind) item = {.id = id, .target = int8_t(slot)};
    item.anchor = uint8_t(IndexOf(ScriptHudModel::Anchors, anchor));
    change(item);
    // If the place already shows this item, its new content can wait.
    const Item sent = netHud_[*place];
    Waiting& waiting = waiting_[std::size_t(*place)];
    const bool isUpdate = sent.kind == item.kind && sent.id == item.id && sent.target == item.target;
    if (isUpdate && Time::Unscaled() < waiting.next) waiting.item = item;
    else Write(*place, item);
}

void Hud::Write(int index, const Item& item) {
    Waiting& waiting = waiting_[std::size_t(index)];
    waiting.item.reset();
    if (netHud_[index] == item) return;
    netHud_.Set(index, item);
    waiting.next = Time::Unscaled() + kBetweenWrites;
}

void Hud::Flush() {
    for (int i = 0; i < HudCap; i++)
        if (const Waiting& waiting = waiting_[std::size_t(i)]; waiting.item && Time::Unscaled() >= waiting.next)
            Write(i, Item(*waiting.item));
}

void Hud::Text(String id, String text, String anchor, String style, Truck target) {
    Put(id, target, anchor, [&](Item& item) {
        item.kind = Item::Text;
        item.text = Label(text);
        item.phrase = {};
        item.style = uint8_t(IndexOf(ScriptHudModel::Styles, style) % int(ScriptHudModel::Styles.size()));
    });
}

void Hud::PhraseText(String id, HudPhrase phrase, const Value& first, const Value& second, String anchor, String style) {
    Put(id, nullptr, anchor, [&](Item& item) {
        item.kind = Item::Text;
        item.text = {};
        item.phrase = Encode(phrase, first, second);
        item.style = uint8_t(IndexOf(ScriptHudModel::Styles, style) % int(ScriptHudModel::Styles.size()));
    });
}

void Hud::Bar(String id, float value01, String label, String anchor, Truck target) {
    Put(id, target, anchor, [&](Item& item) {
        item.kind = Item::Bar;
        item.value = value01 > 0 ? std::min(value01, 1.f) : 0;
        item.text = Label(label);
        item.phrase = {};
    });
}

void Hud::Tint(String id, Colour colour, Truck target) {
    if (!runner_.IsMine()) return;
    const int slot = target ? match_.SlotOf(target) : kEveryone;
    const auto part = [](float share) { return uint32_t(std::lround(Clamp01(share) * 255)); };
    for (int i = 0; i < HudCap; i++) {
        Item item = Now(i);
        if (!item.kind || item.id != NetText<16>(id) || (target && item.target != slot)) continue;
        item.tinted = true;
        item.tint = part(colour.r) | part(colour.g) << 8 | part(colour.b) << 16 | part(colour.a) << 24;
        Write(i, item);
    }
}

void Hud::Remove(String id) {
    for (int i = 0; runner_.IsMine() && i < HudCap; i++)
        if (const Item item = Now(i); item.kind && item.id == NetText<16>(id)) Write(i, {});
}

void Hud::Banner(String text, float seconds, Truck target) {
    if (!runner_.IsMine()) return;
    Told(text, kBannerLength, "hud-banner", "Hud: banners are cut to {0} characters in multiplayer");
    if (!target) return SetBanner(text, {}, seconds);
    if (const int slot = match_.SlotOf(target); slot >= 0) match_.ShowBannerTo(slot, NetText<64>(text).Text(), seconds);
}

void Hud::PhraseBanner(HudPhrase phrase, const Value& first, const Value& second, float seconds) {
    if (runner_.IsMine()) SetBanner("", Encode(phrase, first, second), seconds);
}

void Hud::SetBanner(const std::string& text, ScriptHudPhrase phrase, float seconds) {
    const NetworkSession& session = runner_.Network()->Session();
    netBannerText_ = text;
    netBannerPhrase_ = phrase;
    netBannerEndTick_ = session.Tick() + session.Ticks(std::clamp(seconds, 0.f, 3600.f));
    ++netBannerSeq_;
}

void Hud::Scoreboard(bool show) {
    if (runner_.IsMine()) netScoreboard_ = show;
}

void Hud::Clear() {
    if (!runner_.IsMine()) return;
    for (int i = 0; i < HudCap; i++) Write(i, {});
    SetBanner("", {}, 0);
    netScoreboard_ = false;
}

void Hud::HostClear() {
    waiting_ = {};
    Clear();
}

ScriptHudPhrase Hud::Encode(HudPhrase phrase, const Value& first, const Value& second) const {
    ScriptHudPhrase encoded{phrase};
    const auto encode = [&](const Value& value, uint8_t bit) {
        if (SceneObject* truck = value.To<SceneObject>()) return encoded.slots |= bit, match_.SlotOf(truck);
        return value.As<int>() ? *value.As<int>() : 0;
    };
    encoded.first = encode(first, 1);
    encoded.second = encode(second, 2);
    return encoded;
}

// ---- Every peer draws

std::string Hud::Translate(const ScriptHudPhrase& phrase) const {
    const auto argument = [&](int32_t value, uint8_t bit) {
        return phrase.slots & bit ? Value(match_.SlotName(value)) : Value(int(value));
    };
    return ScriptHudView::Translate(phrase.phrase, argument(phrase.first, 1), argument(phrase.second, 2));
}

void Hud::Update(ScriptHudView& view) {
    if (runner_.IsMine()) Flush();
    if (std::exchange(seenBanner_, netBannerSeq_) != netBannerSeq_) {
        const NetworkSession& session = runner_.Network()->Session();
        const double left = (double(netBannerEndTick_) - session.Tick()) * session.TickSeconds();
        const ScriptHudPhrase phrase = netBannerPhrase_;
        const std::string text = phrase.phrase != HudPhrase::None ? Translate(phrase) : netBannerText_.Get().Text();
        view.Banner(text, float(std::clamp(left, 0.0, 3600.0)), nullptr);
    }
    if (std::exchange(scoreboardShown_, netScoreboard_) != netScoreboard_) view.Scoreboard(netScoreboard_);
    RemoveGone(view);
    for (int i = 0; i < HudCap; i++) Draw(view, i);
}

static std::string IdOf(const Item& item) { return item.id.Text() + (item.target == kEveryone ? "" : "#own"); }

static bool IsSame(const Item& a, const Item& b) {
    return a.kind == b.kind && a.id == b.id && (a.target == kEveryone) == (b.target == kEveryone);
}

Item Hud::Shown(int index) const {
    const Item item = netHud_[index];
    return item.target == kEveryone || item.target == match_.LocalSlot() ? item : Item();
}

// Removes all that is gone before anything is drawn, since an item may only have moved to another place.
void Hud::RemoveGone(ScriptHudView& view) {
    for (int i = 0; i < HudCap; i++) {
        const Item drawn = drawn_[std::size_t(i)];
        if (!drawn.kind || IsSame(drawn, Shown(i))) continue;
        view.Remove(IdOf(drawn));
        for (Item& other : drawn_)
            if (IsSame(other, drawn)) other = {};
    }
}

void Hud::Draw(ScriptHudView& view, int index) {
    const Item item = Shown(index);
    if (std::exchange(drawn_[std::size_t(index)], item) == item) return;
    if (item.kind != Item::Text && item.kind != Item::Bar) return;
    const std::string id = IdOf(item);
    const std::string text = item.phrase.phrase != HudPhrase::None ? Translate(item.phrase) : item.text.Text();
    const std::string anchor(
        ScriptHudModel::Anchors[std::min<std::size_t>(item.anchor, ScriptHudModel::Anchors.size() - 1)]);
    if (item.kind == Item::Bar) view.Bar(id, item.value, text, anchor, nullptr);
    else
        view.Text(id, text, anchor,
                  std::string(ScriptHudModel::Styles[std::min<std::size_t>(item.style, ScriptHudModel::Styles.size() - 1)]));
    const auto part = [&](int shift) { return float(item.tint >> shift & 255) / 255; };
    if (item.tinted) view.Tint(id, {part(0), part(8), part(16), part(24)}, nullptr);
}

}  // namespace game
