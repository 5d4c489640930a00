#include <fmt/format.h>

#include <cmath>

#include "game/data/records/catalogue.h"
#include "game/data/records/database_assets.h"

// The career: five championships of eight levels each. A level has a drag race and a freestyle, the first sixteen also a
// race side by side.
namespace game::DatabaseAssets {
namespace {

struct Championship {
    const char* name;
    std::array<int, 12> earnings;
};
constexpr std::array kScarvaleEarnings{100000, 50000, 25000, 15000, 10000, 5000, 5000, 5000, 5000, 5000, 5000, 5000};
constexpr Championship kChampionships[] = {
    {"Scarvale East", kScarvaleEarnings},
    {"Scarvale West", kScarvaleEarnings},
    {"Scarvale Central", kScarvaleEarnings},
    {"Scarvale Central", kScarvaleEarnings},
    {"VYR Games Championship", {150000, 75000, 37500, 22500, 15000, 7500, 7500, 7500, 7500, 7500, 7500, 7500}},
};
constexpr int kLevelsEach = 8;

struct Level {
    int requiredPower;  // horsepower, side by side; 0: there is no such race
    int maxFreestyleScore;
    std::array<float, 3> splits;  // seconds
    float difficulty;
};
constexpr Level kLevels[] = {
    {800, 55000, {7.2f, 2.7f, 1.5f}, 0.7f}, {800, 110000, {6, 4, 3}, 0.63f},     {800, 250000, {6, 3, 1}, 0.65f},
    {800, 150000, {6.5f, 4, 3}, 0.7f},      {800, 200000, {5, 5, 3.8f}, 0.7f},   {800, 800000, {5, 5, 4}, 0.9f},
    {1200, 510000, {7, 7, 4}, 0.9f},        {1200, 215000, {9, 4, 4}, 0.7f},     {1200, 229000, {8, 2.5f, 3.5f}, 0.75f},
    {1200, 600000, {7, 10, 6.5f}, 0.8f},    {1200, 490000, {7, 7, 7}, 0.9f},     {1600, 675000, {3.1f, 3.1f, 3.1f}, 0.9f},
    {1600, 380000, {14, 4, 4}, 1},          {1600, 380000, {11, 8, 7}, 1},       {1600, 450000, {9, 9, 5}, 1},
    {1600, 580000, {10, 4.5f, 4.5f}, 1},    {0, 430000, {8, 5.5f, 4.3f}, 1},     {0, 640000, {9.5f, 9.2f, 11}, 1},
    {0, 1000000, {4.2f, 5.2f, 5.1f}, 1},    {0, 1400000, {4.2f, 9.2f, 4.2f}, 1}, {0, 1000000, {8.2f, 8, 6.1f}, 1},
    {0, 1200000, {10.2f, 9.2f, 10.1f}, 1},  {0, 500000, {8, 8, 8}, 1},           {0, 820000, {12.6f, 12, 12}, 1},
    {0, 820000, {4.6f, 3.7f, 4.6f}, 1},     {0, 920000, {6.6f, 4.1f, 4.6f}, 1},  {0, 620000, {4.6f, 3.3f, 3.4f}, 1},
    {0, 450000, {3.6f, 2.5f, 5.2f}, 1},     {0, 300000, {3.5f, 5.5f, 3.5f}, 1},  {0, 300000, {3.6f, 6.7f, 4.3f}, 1},
    {0, 300000, {5.7f, 7.3f, 2.6f}, 1},     {0, 300000, {6.6f, 4.8f, 4.8f}, 1},  {0, 700000, {4.6f, 3.7f, 4.6f}, 1},
    {0, 800000, {4.6f, 3.7f, 4.6f}, 1},     {0, 900000, {4.6f, 3.7f, 4.6f}, 1},  {0, 1100000, {4.6f, 3.7f, 4.6f}, 1},
    {0, 750000, {4.6f, 3.7f, 4.6f}, 1},     {0, 850000, {4.6f, 3.7f, 4.6f}, 1},  {0, 1000000, {4.6f, 3.7f, 4.6f}, 1},
    {0, 1400000, {4.6f, 3.7f, 4.6f}, 1},
};

void AddChampionship(int oid, const Championship& row) {
    ChampionshipInfo& championship = AllChampionships.emplace_back();
    championship.oid = oid;
    championship.championshipName = row.name;
    championship.logo = "logo_scarvale";
    championship.points = {25, 18, 10, 7, 6, 5, 3, 1, 0, 0, 0, 0};
    championship.positionEarnings = row.earnings;
}

void AddLevel(int oid, int championship, const Level& row) {
    const float leastShare = oid <= 2 ? 0.75f : 0.8f;  // of the freestyle scores that opponents reach
    AllLevels.push_back({
        .oid = oid,
        .prefab = fmt::format("level_{:02}", oid),
        .levelName = fmt::format("Level {}", oid),
        .leaderboard = fmt::format("LEVEL{:02}", oid),
        .championship = championship,
        .unlocked = oid == 1,
        .requiredPower = row.requiredPower,
        .difficulty = row.difficulty,
        .allowedTime = 60,
        .overtime = 30,
        .minSplit = row.splits,
        .minFreestyleScore = int(std::lrint(float(row.maxFreestyleScore) * leastShare)),
        .maxFreestyleScore = row.maxFreestyleScore,
        .maxDragScore = 100,
        .positionEarnings = {20000, 10000, 5000, 1000, 750, 500, 500, 500, 250, 250, 100, 50},
        .multiplierFlame = 0.035f,
        .decreaseFlame = 0.002f,
    });
}

void AddEvent(int championship, int level, EventInfoType type) {
    EventInfo& event = AllEvents.emplace_back();
    event.championship = championship;
    event.level = level;
    event.type = type;
}

}  // namespace

void AddCareer() {
    for (int championship = 1; championship <= int(std::size(kChampionships)); championship++)
        AddChampionship(championship, kChampionships[championship - 1]);
    for (int level = 1; level <= int(std::size(kLevels)); level++) {
        const Level& row = kLevels[level - 1];
        const int championship = (level - 1) / kLevelsEach + 1;
        AddLevel(level, championship, row);
        AddEvent(championship, level, EventInfoType::Drag);
        AddEvent(championship, level, EventInfoType::Freestyle);
        if (row.requiredPower) AddEvent(championship, level, EventInfoType::SideBySide);
    }
}

}  // namespace game::DatabaseAssets
