#include "game/data/store/levels.h"

#include <algorithm>
#include <set>

#include "engine/core/log.h"
#include "game/data/records/unlocks.h"
#include "game/data/store/achievements.h"
#include "game/data/store/database.h"

using namespace engine;

namespace game::Database {

const LevelAsset* Level(int oid) {
    const auto found = std::ranges::find(Levels(), oid, &LevelAsset::oid);
    return found == Levels().end() ? nullptr : &*found;
}

// ---- Open levels

static std::set<int> UnlockedOIDs() {
    std::set<int> unlocked;
    if (RecordStore* store = ObjectDb())
        for (const LevelUnlocked& record : store->All<LevelUnlocked>()) unlocked.insert(record.level);
    return unlocked;
}

bool IsLevelUnlocked(const LevelAsset& level) {
    if (level.oid == 1) return true;
    try {
        return UnlockedOIDs().contains(level.oid);
    } catch (const std::exception&) {
        Log::Exception(std::current_exception());
        return false;
    }
}

LevelAssets FindUnlockedLevels() {
    const std::set<int> unlocked = UnlockedOIDs();
    LevelAssets levels;
    for (const LevelAsset& level : Levels())
        if (unlocked.contains(level.oid)) levels.push_back(&level);
    if (levels.size() == Levels().size()) ReportAchievement("LEVELS");
    return levels;
}

bool SetUnlockedLevel(int level) {
    const bool isNew = !UnlockedOIDs().contains(level);
    StoreObject(LevelUnlocked(level));
    FindUnlockedLevels();  // also reports the achievement, if all levels are open now
    return isNew;
}

// ---- Freestyle: one result for each level

std::optional<FreestyleResult> FindBestFreestyleResult(int level) {
    std::optional<FreestyleResult> best;
    if (RecordStore* store = ObjectDb())
        for (const FreestyleResult& result : store->All<FreestyleResult>())
            if (result.level == level && (!best || result.points > best->points)) best = result;
    return best;
}

std::optional<FreestyleResult> GetFreestyleScore(int level) {
    const std::optional<FreestyleResult> best = FindBestFreestyleResult(level);
    return best && best->points > 0 ? best : std::nullopt;
}

bool SetFreestyleScore(FreestyleResult newResult) {
    RecordStore* const store = ObjectDb();
    if (!store) return false;
    const auto old = store->Where<FreestyleResult>([&](const auto& result) { return result.level == newResult.level; });
    if (std::ranges::any_of(old, [&](const auto& result) { return result.points > newResult.points; })) return false;
    for (const FreestyleResult& result : old) Delete(result);
    StoreObject(newResult);
    return true;
}

// ---- Races: all results, but a beaten best one goes. One without times is not measured, so it is never the best

template <class R> static std::optional<R> FindFastest(int level) {
    std::optional<R> best;
    const auto counts = [&](const R& result) {
        return result.level == level && result.course == R::kCourse && result.Total() > 0;
    };
    if (RecordStore* store = ObjectDb())
        for (const R& result : store->All<R>())
            if (counts(result) && (!best || result.Total() < best->Total())) best = result;
    return best;
}

template <class R> static void AddResult(R newResult) {
    newResult.oid = 0;
    newResult.course = R::kCourse;
    const std::optional<R> best = FindFastest<R>(newResult.level);
    if (best && newResult.Total() > 0 && newResult.Total() < best->Total()) Delete(*best);
    StoreObject(newResult);
}

std::optional<DragResult> FindBestDragResult(int level) { return FindFastest<DragResult>(level); }
std::optional<SideBySideResult> FindBestSideBySideResult(int level) { return FindFastest<SideBySideResult>(level); }

void SetDragScore(DragResult newResult) { AddResult(std::move(newResult)); }

void SetSideBySideScore(const DragResult& newResult) {
    SideBySideResult result;
    result.splits = newResult.splits;
    result.level = newResult.level;
    AddResult(result);
}

// ---- Totals over all levels

float GetTotalFreestylePoints() {
    float points = 0;
    for (const LevelAsset& level : Levels())
        if (const auto best = FindBestFreestyleResult(level.oid)) points += float(best->points);
    return points;
}

float GetTotalDragTime() {
    float seconds = 0;
    for (const LevelAsset& level : Levels())
        if (const auto best = FindBestDragResult(level.oid)) seconds += best->Total();
    return seconds * 1000;
}

}  // namespace game::Database
