#include "game/qa/automation/search.h"

#include <fmt/format.h>
#include <fmt/ranges.h>

#include <algorithm>
#include <cmath>
#include <tuple>

#include "engine/core/lifecycle.h"
#include "engine/core/log.h"
#include "engine/core/time.h"
#include "engine/input/on_screen.h"
#include "engine/input/screen.h"
#include "engine/scene/scene_object.h"
#include "engine/scene/scenes.h"
#include "engine/ui/wordings.h"
#include "game/framework/util/small_letters.h"
#include "game/framework/util/words.h"

using namespace engine;

namespace game {
namespace {

using Side = Search::Side;
constexpr std::string_view kSides[] = {"", "Right", "Below", "Left", "Above"};

Side SideNamed(std::string_view name) {
    const std::string lower = InSmallLetters(name);
    if (lower == "right") return Side::Right;
    if (lower == "left") return Side::Left;
    if (lower == "below" || lower == "down") return Side::Below;
    if (lower == "above" || lower == "up") return Side::Above;
    return Side::None;
}

std::string_view Trimmed(std::string_view text) {
    const std::size_t first = text.find_first_not_of(" \t"), last = text.find_last_not_of(" \t");
    return first == text.npos ? std::string_view() : text.substr(first, last - first + 1);
}

// Whether a text fits a pattern without "|". Both must be in capitals.
bool MatchesOne(std::string_view text, std::string_view pattern) {
    if (!pattern.contains('*')) return text == pattern;
    std::size_t at = 0;
    std::string_view part, rest = pattern;
    for (bool isFirst = true; !rest.empty(); isFirst = false) {
        part = rest.substr(0, rest.find('*'));
        rest.remove_prefix(std::min(part.size() + 1, rest.size()));
        const std::size_t found = text.find(part, at);
        if (found == text.npos || (isFirst && found != 0)) return false;
        at = found + part.size();
    }
    return pattern.ends_with('*') || text.ends_with(part);
}

// ---- Where one thing lies from another

struct Beside {
    bool isThere;  // whether it is on that side at all
    Vec2 own, other;
    float shift;  // how far it is off to the side
};

Beside Lie(Rect a, Rect b, Side side) {
    const Vec2 own = a.Centre(), other = b.Centre();
    switch (side) {
        case Side::Right: return {own.x >= other.x, {a.x, own.y}, {b.x + b.width, other.y}, std::abs(own.y - other.y)};
        case Side::Left: return {own.x <= other.x, {a.x + a.width, own.y}, {b.x, other.y}, std::abs(own.y - other.y)};
        case Side::Below: return {own.y <= other.y, {own.x, a.y + a.height}, {other.x, b.y}, std::abs(own.x - other.x)};
        case Side::Above: return {own.y >= other.y, {own.x, a.y}, {other.x, b.y + b.height}, std::abs(own.x - other.x)};
        case Side::None: break;
    }
    return {true, own, other, 0};
}

}  // namespace

bool MatchesPattern(std::string_view text, std::string_view pattern, bool isExact) {
    if (text.empty() || pattern.empty()) return false;
    const std::string seen(isExact ? std::string(text) : InCapitals(text)),
        wanted(isExact ? std::string(pattern) : InCapitals(pattern));
    if (!wanted.contains('|')) return MatchesOne(seen, wanted);
    for (std::size_t from = 0; from <= wanted.size();) {
        const std::size_t end = std::min(wanted.find('|', from), wanted.size());
        const std::string_view one = Trimmed(std::string_view(wanted).substr(from, end - from));
        if (one.empty() || MatchesOne(seen, one)) return true;
        from = end + 1;
    }
    return false;
}

// ---- What it says

const std::string_view Search::kKeys[] = {"text", "name", "type", "near", "adjacent", "tag", "path", "class", "any"};

constexpr std::string_view kNot = "not ", kExact = "exact ";

// What a search says beside its conditions
constexpr std::string_view kInactive = "includeInactive", kOffScreen = "includeOffScreen",
                           kOthers[] = {"direction", "index", kInactive, kOffScreen};

static bool IsBeside(std::string_view key) { return key == "near" || key == "adjacent"; }

std::optional<Search::Condition> Search::Named(std::string_view key) {
    Condition condition;
    const auto drop = [&](std::string_view word) {
        const bool has = key.starts_with(word);
        if (has) key.remove_prefix(word.size());
        return has;
    };
    condition.isNegated = drop(kNot), condition.isExact = drop(kExact);
    const auto known = std::ranges::find(kKeys, key);
    if (known == std::end(kKeys)) return {};
    condition.key = *known;
    return condition;
}

std::string Search::Condition::Key() const {
    return fmt::format("{}{}{}", isNegated ? kNot : "", isExact ? kExact : "", key);
}

std::optional<Search> Search::Make(const Pairs& pairs) {
    Search search;
    for (const auto& [key, value] : pairs) {
        if (std::optional<Condition> condition = Named(key)) {
            condition->pattern = value;
            search.conditions_.push_back(*std::move(condition));
        } else if (key == "direction") {  // of all before it that have none
            for (Condition& each : search.conditions_)
                if (IsBeside(each.key) && each.side == Side::None) each.side = SideNamed(value);
        } else if (key == "index") search.index = std::atoi(value.c_str());
        else if (key == kInactive) search.includeInactive = value == "true";
        else if (key == kOffScreen) search.includeOffScreen = value == "true";
    }
    for (Condition& each : search.conditions_)
        if (each.key == "adjacent" && each.side == Side::None) each.side = Side::Right;
    return search.conditions_.empty() ? std::nullopt : std::optional(std::move(search));
}

std::optional<Search> Search::Of(const Json::Map& target) {
    if (const std::string* const words = target["search"].AsText()) {
        std::optional<Search> search = Read(*words);
        if (search && target.Has("index")) search->index = target.GetInt("index");
        return search;
    }
    Pairs pairs;
    const auto add = [&](const std::string& key) {
        const Json& value = target[key];
        if (!value.IsNull()) pairs.emplace_back(key, value.AsText() ? *value.AsText() : value.Serialize());
    };
    for (const std::string_view key : kKeys)
        for (const std::string_view before : {"", "not ", "exact ", "not exact "}) add(std::string(before) += key);
    for (const std::string_view key : kOthers) add(std::string(key));
    return Make(pairs);
}

std::optional<Search> Search::Read(std::string_view words) {
    const auto isKey = [](std::string_view key) {
        return Named(key) || std::ranges::find(kOthers, key) != std::end(kOthers);
    };
    Pairs pairs;
    for (std::size_t from = 0; from < words.size();) {
        const std::size_t end = std::min(words.find("; ", from), words.size());
        const std::string_view part = words.substr(from, end - from);
        const std::size_t equals = std::min(part.find('='), part.size());
        if (equals < part.size() && isKey(part.substr(0, equals)))
            pairs.emplace_back(part.substr(0, equals), part.substr(equals + 1));
        else if (pairs.empty()) return {};
        else pairs.back().second += "; " + std::string(part);  // a part of the last value, which has a semicolon in it
        from = end + 2;
    }
    return Make(pairs);
}

std::string Search::Words() const {
    std::string words;
    for (const Condition& each : conditions_) {
        words += (words.empty() ? "" : "; ") + each.Key() + "=" + each.pattern;
        if (each.side != Side::None) words += "; direction=" + InSmallLetters(kSides[int(each.side)]);
    }
    if (index != 0) words += fmt::format("; index={}", index);
    if (includeInactive) words += fmt::format("; {}=true", kInactive);
    if (includeOffScreen) words += fmt::format("; {}=true", kOffScreen);
    return words;
}

Search& Search::Add(std::string_view key, std::string pattern, Side side, bool isExact) {
    std::optional<Condition> condition = Named(key);
    if (!condition) throw ArgumentError("Nothing can be found by " + std::string(key));
    condition->pattern = std::move(pattern), condition->side = side, condition->isExact |= isExact;
    condition->isNegated |= std::exchange(isNextNegated_, false);
    conditions_.push_back(*std::move(condition));
    return *this;
}

std::string Search::Code() const {
    std::string code = "new Search()";
    for (const Condition& each : conditions_) {
        std::string pattern;
        for (const char c : each.pattern) {
            if (c == '"' || c == '\\') pattern += '\\';
            pattern += c == '\n' ? ' ' : c;
        }
        code +=
            fmt::format("{}.{}{}(\"{}\"", each.isNegated ? ".Not" : "", char(each.key[0] - 32), each.key.substr(1), pattern);
        if (each.side != Side::None) code += fmt::format(", Direction.{}", kSides[int(each.side)]);
        code += each.isExact ? ", false)" : ")";
    }
    return code;
}

std::string Search::TextOf(const Condition& condition) {
    std::string key(condition.key);
    key[0] = char(key[0] - 32);
    const std::string side = condition.side == Side::None ? "" : ", " + std::string(kSides[int(condition.side)]);
    return fmt::format("{}{}(\"{}\"{})", condition.isNegated ? "Not." : "", key, condition.pattern, side);
}

std::string Search::ToString() const {
    std::string all;
    for (const Condition& each : conditions_) all += (all.empty() ? "" : ".") + TextOf(each);
    return all + (includeInactive ? ".IncludeInactive()" : "");
}

// ---- What fits

// All conditions of a search, for the things of one frame.
struct Matcher {
    struct Written {
        Sight on;
        Rect place;
        const Sight* beside = nullptr;  // the control that the text belongs to
    };
    struct Ready {
        const Search::Condition& condition;
        std::vector<std::string> patterns;  // the text in each language in which the game may show it
        std::vector<Written> texts;         // texts beside which the element must lie
    };

    const std::vector<Sight>& all;
    std::vector<Ready> conditions;

    Matcher(const Search& search, const std::vector<Sight>& all) : all(all) {
        for (const Search::Condition& condition : search.conditions_) {
            Ready& ready = conditions.emplace_back(condition);
            ready.patterns = {condition.pattern};
            const bool isBeside = IsBeside(condition.key);
            if ((condition.key == "text" || condition.key == "any" || isBeside) && ui::wordings)
                for (std::string& wording : ui::wordings(condition.pattern, true))
                    ready.patterns.push_back(std::move(wording));
            if (isBeside) FindTexts(ready);
        }
    }

    static bool IsAny(const std::vector<std::string>& texts, const std::vector<std::string>& patterns,
                      bool isExact = false) {
        return std::ranges::any_of(texts, [&](const std::string& text) {
            return std::ranges::any_of(patterns, [&](const std::string& one) { return MatchesPattern(text, one, isExact); });
        });
    }

    void FindTexts(Ready& ready) const {
        for (const Sight& one : all)
            if (IsAny(one.Texts(), ready.patterns) && one.IsOnScreen()) ready.texts.push_back({one, one.Place()});
        if (ready.condition.key != "adjacent" || ready.texts.empty()) return;
        std::vector<std::pair<const Sight*, Rect>> controls;
        for (const Sight& one : all)
            if (one.IsControl() && one.IsOnScreen()) controls.emplace_back(&one, one.Place());
        for (Written& text : ready.texts) {
            float best = kInfinity;
            for (const auto& [control, place] : controls) {
                if (control->IsUnder(text.on) || text.on.IsUnder(*control)) continue;
                const Beside lie = Lie(place, text.place, ready.condition.side);
                const float score = Distance(lie.own, lie.other) + 3 * lie.shift;
                if (lie.isThere && score < best) best = score, text.beside = control;
            }
        }
    }

    static float NearestText(const Ready& near, const Sight& one) {
        float nearest = kInfinity;
        const Rect place = one.Place();
        if (place.width <= 0 || place.height <= 0) return nearest;
        for (const Written& text : near.texts) {
            if (one.IsUnder(text.on) || text.on.IsUnder(one)) continue;
            const Beside lie = Lie(place, text.place, near.condition.side);
            if (lie.isThere) nearest = std::min(nearest, Distance(lie.own, lie.other));
        }
        return nearest;
    }

    static bool Fits(const Ready& ready, const Sight& one) { return MatchesKey(ready, one) != ready.condition.isNegated; }
    static bool MatchesKey(const Ready& ready, const Sight& one) {
        const auto& [key, pattern, side, isNegated, isExact] = ready.condition;
        if (key == "text") return IsAny(one.Texts(), ready.patterns, isExact);
        if (key == "name")
            return MatchesPattern(one.Name(), pattern, isExact) || MatchesPattern(one.OtherName(), pattern, isExact);
        if (key == "path") return MatchesPattern(one.Path(), pattern);
        if (key == "type") return IsAny(one.Types(), ready.patterns);
        if (key == "tag") return one.Has(pattern);
        if (key == "class") return IsAny(one.Classes(), ready.patterns);
        if (key == "near") return NearestText(ready, one) < kInfinity;
        if (key == "adjacent")
            return std::ranges::any_of(ready.texts, [&](const Written& text) { return text.beside && *text.beside == one; });
        return MatchesPattern(one.Name(), pattern) || IsAny(one.Texts(), ready.patterns) ||
               MatchesPattern(one.Path(), pattern) || IsAny(one.Pictures(), ready.patterns);
    }

    bool Fits(const Sight& one) const {
        return std::ranges::all_of(conditions, [&](const Ready& each) { return Fits(each, one); });
    }
};

// Sorts by the key, lowest first; equal ones keep their order.
template <class Key> std::vector<Sight> SortedBy(const Key& keyOf, const std::vector<Sight>& all) {
    std::vector<std::pair<decltype(keyOf(all[0])), std::size_t>> order;
    for (std::size_t i = 0; i < all.size(); i++) order.emplace_back(keyOf(all[i]), i);
    std::ranges::sort(order);
    std::vector<Sight> sorted;
    for (const auto& [key, i] : order) sorted.push_back(all[i]);
    return sorted;
}

std::vector<Sight> Search::FindAll() const {
    const std::vector<Sight> all = Sight::All(includeInactive);
    const Matcher matcher(*this, all);
    std::vector<Sight> found;
    for (const Sight& one : all)
        if (matcher.Fits(one) && (includeOffScreen || one.IsOnScreen())) found.push_back(one);
    const auto near = std::ranges::find_if(matcher.conditions, [](const Matcher::Ready& each) {
        return each.condition.key == "near" && !each.condition.isNegated;
    });
    if (near == matcher.conditions.end()) return SortedBy([](const Sight& one) { return one.GetDepth(); }, found);
    return SortedBy([&](const Sight& one) { return Matcher::NearestText(*near, one); }, found);
}

bool Search::Fits(const Sight& one) const { return Matcher(*this, Sight::All(true)).Fits(one); }

std::string Search::Explain(double seconds) const {
    const std::vector<Sight> all = Sight::All(true);
    const Matcher matcher(*this, all);
    std::string text = fmt::format(
        "Element not found within {:.3g}s\n\n--- DIAGNOSTIC REPORT ---\nSearch: {}\nScene: {} (frame {})\n"
        "Screen: {}x{}\n\nVisible text elements on screen:\n",
        seconds, ToString(), Scenes::Active().Name(), Time::Frame(), Screen::Width(), Screen::Height());
    // sorted as people read: from top to bottom, and from left to right
    std::vector<std::tuple<float, float, std::string>> written;
    for (const Sight& one : all)
        for (const std::string& said : one.Texts())
            if (const Vec2 at = one.Middle(); one.IsOnScreen())
                written.emplace_back(
                    -at.y, at.x,
                    fmt::format("  {} \"{}\" at ({:.0f},{:.0f})\n", one.Path(), said.substr(0, 60), at.x, at.y));
    std::ranges::sort(written);
    for (const auto& [down, across, line] : written) text += line;
    if (written.empty()) text += "  (none)\n";

    std::vector<std::pair<int, std::string>> misses;  // how many conditions each thing failed, and what it was
    for (const Sight& one : all) {
        int matched = 0;
        std::string failed;
        for (const Matcher::Ready& each : matcher.conditions)
            if (Matcher::Fits(each, one)) matched++;
            else failed += (failed.empty() ? "" : ", ") + TextOf(each.condition);
        const int count = int(conditions_.size());
        const bool isInactive = one.GetObject() && !one.GetObject()->ActiveInHierarchy();
        if (matched == 0 || (matched == count && !isInactive && one.IsOnScreen())) continue;
        if (failed.empty()) failed = "it is out of sight";
        misses.emplace_back(count - matched, fmt::format("  {}{} — matched {}/{}, failed: {}\n", one.Path(),
                                                         isInactive ? " [INACTIVE]" : "", matched, count, failed));
    }
    constexpr std::size_t kMost = 20;
    std::ranges::sort(misses);
    text += "\nNear-misses (matched some conditions but not all):\n";
    if (misses.empty()) text += "  (none — no objects matched any condition)\n";
    for (std::size_t i = 0; i < std::min(misses.size(), kMost); i++) text += misses[i].second;
    if (misses.size() > kMost) text += fmt::format("  ... and {} more\n", misses.size() - kMost);
    return text;
}

std::vector<std::string> Search::WordsFor(const Sight& one, std::size_t most) {
    const std::vector<std::string> texts = one.Texts(), types = one.Types();
    const std::string text = texts.empty() ? "" : "text=" + texts[0], name = one.Name().empty() ? "" : "name=" + one.Name();
    const std::string type = types.empty() ? "" : "type=" + types[0];
    std::vector<std::string> tries, fitting;
    const auto add = [&](std::initializer_list<std::string> parts) {
        if (std::ranges::none_of(parts, &std::string::empty)) tries.push_back(fmt::format("{}", fmt::join(parts, "; ")));
    };
    add({text}), add({name}), add({text, name}), add({type, text}), add({type, name});
    tries.push_back("path=" + one.Path());
    for (const std::string& words : tries) {
        if (fitting.size() == most) break;
        const std::optional<Search> search = Read(words);
        const std::vector<Sight> found = search ? search->FindAll() : std::vector<Sight>();
        if (found.size() == 1 && found[0] == one) fitting.push_back(words);
    }
    return fitting;
}

Task<std::vector<Sight>> FindAll(Search search, double seconds) {
    constexpr int kSteady = 3;  // frames
    std::vector<Sight> before;
    int steady = 0;
    for (const double latest = Time::Real() + seconds; Time::Real() < latest || steady > 0; co_await NextFrame()) {
        std::vector<Sight> now = search.FindAll();
        steady = now.empty() ? 0 : now == before ? steady + 1 : 1;
        before = std::move(now);
        if (steady == kSteady || Time::Real() >= latest + seconds) co_return before;
    }
    co_return {};
}

Task<std::optional<Sight>> Find(Search search, double seconds) {
    constexpr int kSteady = 3;  // frames
    std::optional<Sight> before;
    int steady = 0, late = 0;
    const double latest = Time::Real() + seconds;
    // What is there when the time is over gets the frames that it still needs, since they may be slow.
    for (; Time::Real() < latest || (steady > 0 && late++ < kSteady); co_await NextFrame()) {
        const std::vector<Sight> found = search.FindAll();
        if (search.index < 0 || std::size_t(search.index) >= found.size()) {
            before.reset(), steady = 0;
            continue;
        }
        const Sight& now = found[std::size_t(search.index)];
        steady = before == now ? steady + 1 : 1;
        before = now;
        if (steady < kSteady) continue;
        const Vec2 at = now.Middle();
        Log::Info(fmt::format("[Search] {} matched {}: '{}' at ({:.0f},{:.0f}) path={}", search.ToString(), found.size(),
                              now.Name(), at.x, at.y, now.Path()));
        co_return before;
    }
    co_return std::nullopt;
}

namespace {

// Steps of tours use this to wait until the thing is there and nothing covers it.
std::optional<Vec2> (*findByName)(std::string_view) = nullptr;

std::optional<Vec2> FindDescribed(std::string_view words) {
    const std::optional<Search> search = Search::Read(words);
    if (!search) return findByName ? findByName(words) : std::nullopt;
    const std::vector<Sight> found = search->FindAll();
    if (search->index < 0 || std::size_t(search->index) >= found.size()) return {};
    const Sight& one = found[std::size_t(search->index)];
    return one.IsCovered() ? std::nullopt : std::optional(one.Middle());
}

const StartupHook hook{Startup::Earliest, [] { findByName = std::exchange(Input::findOnScreen, &FindDescribed); }};

}  // namespace
}  // namespace game
