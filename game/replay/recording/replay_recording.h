#pragma once

#include <optional>
#include <span>
#include <string_view>

#include "game/framework/core/response.h"
#include "game/replay/edit/replay_meta.h"
#include "game/replay/recording/level_manifest.h"
#include "game/replay/recording/records.h"

namespace game {

// One run or match, or a show, which joins the rounds of an event. Times are seconds from its start.
// Reading never fails: for a truck that does not exist, every value is 0. Only one thread at a time, since even reading
// moves cursors.
// Source files: replay_recording.cpp (reading), binding.cpp, show.cpp, and those in ../file.
struct ReplayRecording {
    using Shared = std::shared_ptr<ReplayRecording>;

    static constexpr std::string_view Magic = "KRBR";
    static constexpr int FormatVersion = 9, OldestFormatVersion = 1, PlayerNameVersion = 2, CompactFormatVersion = 3,
                         LiveStateVersion = 4, LevelManifestVersion = 6, RoundsVersion = 7, LayersVersion = 8,
                         ColumnsVersion = 9;                        // keyframes may hold meshes in columns
    static constexpr float PositionScale = 1000;                    // stored units in a metre
    static constexpr float SmallestThreeScale = 2894.895263671875;  // 2047 times the root of 2
    static constexpr int ClockRateMask = 3, ClockCountdownFlag = 4;
    static constexpr float RoundGap = 0.05f;

    ReplayMeta meta;
    std::string cloudId;  // the server's id of a shared copy
    bool downloaded = false;
    std::vector<float> tickTimes;  // some 0.04 s apart
    std::vector<ReplayTruck> trucks;
    std::vector<ReplayDamageRef> damageRefs;
    std::vector<ReplayProp> props;
    std::vector<ReplayTrack> tracks;
    std::vector<ReplayEvent> events;  // by tick
    // The clock of the game mode: from this tick on it showed that much, and ran as the mode says.
    std::vector<int> clockTicks, clockMillis;
    std::vector<uint8_t> clockModes;
    std::vector<ReplayRound> rounds;  // of a show
    std::optional<ReplayLevelManifest> level;
    bool liveLevel = false;  // whether it was recorded on the level that is loaded now

    // ---- Time
    float Duration() const { return tickTimes.empty() ? 0 : tickTimes.back(); }
    int TickAt(float time, float& fraction) const;  // the last tick that is not later, and how far it is to the next
    int TickAt(float time) const;
    int KeyAt(std::span<const int> keyTicks, float time, int& cursor) const;  // the key in force; -1: before the first
    int FirstEventAtOrAfter(int tick) const;                                  // if there is none, the number of events
    const ReplayRound* RoundAt(float time) const;                             // nullptr: this is no show

    // ---- The clock. A rate is -1, 0 or 1
    float ClockAt(float time, bool& countdown) const;  // seconds; not a number without a clock
    void AddClockKey(int tick, float seconds, int rate, bool countdown);
    static int ClockRate(uint8_t mode) { return (mode & ClockRateMask) - 1; }
    static uint8_t ClockMode(int rate, bool countdown);

    // ---- Trucks
    bool HasTruck(int truck) const { return truck >= 0 && truck < int(trucks.size()); }
    int PlayerTruck() const;  // the first one that is the player's; -1: there is none
    bool InRound(int truck, float time) const;
    int ScoreAt(int truck, float time) const { return ChannelAt(&ReplayTruck::score, truck, time); }
    int ComboAt(int truck, float time) const { return ChannelAt(&ReplayTruck::combo, truck, time); }
    int PositionAt(int truck, float time) const { return ChannelAt(&ReplayTruck::position, truck, time); }
    float DamageAt(int truck, float time) const;  // 0 to 1
    float SpeedAt(int truck, float time) const;   // m/s
    float FinishTimeOf(int truck) const { return HasTruck(truck) ? trucks[truck].finishTime : 0; }

    // ---- The scene
    int Bind(std::span<TruckRoot* const> trucks);  // in the order of `trucks`. Gives how many records found nothing
    engine::Transform* Resolve(int truck, std::string_view path) const;

    // ---- Shows. The rounds stay as they are
    static Shared Compile(std::span<const Shared> rounds);
    static Shared WithRound(const ReplayRecording* show, Shared round);  // replaces an older copy of the same round

    // ---- The file. Any thread
    engine::Bytes ToBytes() const;
    static Response<Shared> FromBytes(engine::Span);          // checks the data: every index in the result is valid
    static Response<ReplayMeta> MetaFromBytes(engine::Span);  // faster than FromBytes, since the meta data comes first

private:
    int ChannelAt(ReplayChannel ReplayTruck::*, int truck, float time) const;

    mutable int clockCursor_ = 0;
};

}  // namespace game
