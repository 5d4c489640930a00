#pragma once

#include <optional>
#include <string>
#include <vector>

#include "engine/core/colour.h"
#include "engine/core/random.h"

namespace game {

struct ScriptCalc {
    static std::string FormatTime(float seconds);         // 1:15
    static std::string FormatTimePrecise(float seconds);  // 1:15.45
    // the result never lies beyond outMin and outMax
    static float Remap(float value, float inMin, float inMax, float outMin, float outMax);
    static float Percent(float value, float total) { return total == 0 ? 0 : value / total * 100; }

    // randomBelow(n) gives 0 to n - 1.
    template <class T> static T Pick(const std::vector<T>& items, auto randomBelow) {
        return items.empty() ? T() : items[randomBelow(int(items.size()))];
    }
    template <class T> static std::vector<T> Shuffle(std::vector<T> items, auto randomBelow) {
        for (int count = int(items.size()); count > 1; count--) std::swap(items[count - 1], items[randomBelow(count)]);
        return items;
    }
};

struct ScriptColor {
    static std::optional<engine::Colour> TryParseHtml(std::string_view);  // "red", "#F80", "#FF880080"
    static std::string ToHtmlRGBA(engine::Colour colour) { return colour.Hex(true); }
};

struct EngineScriptCalc {
    static bool Chance(float probability01) { return engine::Random::Shared().Share() < probability01; }
    template <class T> static T Pick(const std::vector<T>& items) { return ScriptCalc::Pick(items, Below); }
    template <class T> static std::vector<T> Shuffle(std::vector<T> items) {
        return ScriptCalc::Shuffle(std::move(items), Below);
    }

    static engine::Vec3 Flat(engine::Vec3 v) { return {v.x, 0, v.z}; }
    static float FlatDistance(engine::Vec3 a, engine::Vec3 b);
    static engine::Vec3 Direction(engine::Vec3 from, engine::Vec3 to);
    static engine::Vec3 Offset(engine::Vec3 point, engine::Vec3 direction, float metres) {
        return point + direction * metres;
    }

private:
    static int Below(int count) { return engine::Random::Shared().Range(0, count); }
};

}  // namespace game
