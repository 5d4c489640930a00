#include "game/scripting/host/hud_model.h"

#include <fmt/ranges.h>

#include <algorithm>

namespace game {
namespace {

// Reports the limit if the amount is above it.
bool Exceeds(std::ptrdiff_t amount, int limit, const char* kind, const char* phrase) {
    if (amount <= limit) return false;
    if (const auto session = ModSession::Active()) session->ReportLimit(kind, phrase, {limit});
    return true;
}

std::string Clip(const std::string& text, int limit, const char* kind, const char* phrase) {
    const std::u16string units = ToUtf16(text);
    return Exceeds(std::ssize(units), limit, kind, phrase) ? ToUtf8(units.substr(0, limit)) : text;
}

}  // namespace

std::string ScriptHudModel::ClipText(const std::string& text) const {
    return Clip(text, limits.textLength, "hud-text", "Hud: texts are cut to {0} characters");
}

std::string ScriptHudModel::ClipBanner(const std::string& text) const {
    return Clip(text, limits.bannerLength, "hud-banner", "Hud: banners are cut to {0} characters");
}

bool ScriptHudModel::HasRoomFor(const HudItem& item) const {
    std::ptrdiff_t own = 1, ofMods = 1;
    for (const auto& [id, other] : items_) own += other.owner == item.owner, ofMods += other.isOfMod;
    if (item.owner && Exceeds(own, limits.perScript, "hud-count",
                              "Hud: at most {0} texts and bars at once per script (Hud.Remove old ones)"))
        return false;
    if (item.isOfMod &&
        Exceeds(ofMods, limits.modShare, "hud-mods", "Hud: at most {0} texts and bars at once for all mods together"))
        return false;
    return !Exceeds(std::ssize(items_) + 1, limits.total, "hud-total",
                    "Hud: at most {0} texts and bars at once for all scripts together");
}

bool ScriptHudModel::IsAnchor(const std::string& anchor) {
    if (std::ranges::count(Anchors, anchor)) return true;
    const auto session = ModSession::Active();
    if (session && !anchor.empty())
        session->ReportLimit(
            "hud-anchor", "Hud: there is no anchor '{0}'. There are {1}",
            {engine::Value(anchor.substr(0, 40)), engine::Value(fmt::format("{}", fmt::join(Anchors, ", ")))});
    return false;
}

ScriptHudModel::HudItem* ScriptHudModel::Acquire(const std::string& id, const std::string& anchor, HudItemKind kind) {
    if (!IsAnchor(anchor)) return nullptr;
    if (!Has(id)) {
        const auto session = ModSession::Active();
        const bool isOfScript = session && session->Current();
        const HudItem made{kind, isOfScript ? std::optional(session->CurrentEntryId()) : std::nullopt,
                           isOfScript && session->CurrentIsMod()};
        if (!HasRoomFor(made)) return nullptr;
        items_.emplace(id, made);
    }
    HudItem& item = items_.at(id);
    if (item.kind != kind) return nullptr;
    if (std::exchange(item.anchor, anchor) != anchor) view_.AddItem(id, kind, anchor);
    return &item;
}

void ScriptHudModel::Text(const std::string& id, const std::string& text, const std::string& anchor,
                          const std::string& style) {
    HudItem* const item = Acquire(id, anchor, HudItemKind::Text);
    if (!item) return;
    item->text = ClipText(text);
    item->style = style;
    DrawWhenDue(id, *item);
}

void ScriptHudModel::Bar(const std::string& id, float value01, const std::string& label, const std::string& anchor) {
    HudItem* const item = Acquire(id, anchor, HudItemKind::Bar);
    if (!item) return;
    item->value = value01 > 0 ? std::min(value01, 1.f) : 0;
    item->text = ClipText(label);
    DrawWhenDue(id, *item);
}

void ScriptHudModel::DrawWhenDue(const std::string& id, HudItem& item) {
    item.isDrawPending = clock_.UnscaledTime() < item.nextDraw;
    if (item.isDrawPending) return;
    item.nextDraw = clock_.UnscaledTime() + limits.redrawSeconds;
    if (item.kind == HudItemKind::Bar) view_.DrawBar(id, item.value, item.text);
    else view_.DrawText(id, item.text, item.style);
}

void ScriptHudModel::Tint(const std::string& id, engine::Colour colour) {
    if (Has(id)) view_.TintItem(id, colour);
}

void ScriptHudModel::Remove(const std::string& id) {
    if (items_.erase(id)) view_.RemoveItem(id);
}

void ScriptHudModel::Banner(const std::string& text, float seconds) {
    view_.ShowBanner(ClipBanner(text));
    bannerShown = true;
    bannerEnd_ = clock_.Time() + seconds;
}

void ScriptHudModel::Scoreboard(bool show) {
    scoreboardShown = show;
    view_.ShowScoreboard(show);
    nextRefresh_ = kAtOnce;
}

void ScriptHudModel::Clear() {
    for (const auto& [id, item] : std::exchange(items_, {})) view_.RemoveItem(id);
    bannerShown = false;
    view_.HideBanner();
    Scoreboard(false);
}

void ScriptHudModel::Tick() {
    if (bannerShown && clock_.Time() >= bannerEnd_) bannerShown = false, view_.HideBanner();
    for (auto& [id, item] : items_)
        if (item.isDrawPending) DrawWhenDue(id, item);
    if (!scoreboardShown || clock_.Time() < nextRefresh_) return;
    nextRefresh_ = clock_.Time() + limits.scoreboardRefreshSeconds;
    view_.RefreshScoreboard();
}

}  // namespace game
