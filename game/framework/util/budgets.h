#pragma once

#include <cstddef>

#include "engine/render/image.h"
#include "engine/types/codec.h"

// Limits for levels, matches, worlds, replays and pictures, so that they can't overload the machine that loads them. They
// come from anybody, and a few bytes can stand for gigabytes or minutes. All loading code checks here first; for a new kind
// of file, add lines to this table. The limits are far beyond anything that players have built or recorded.
namespace game {

struct TooMuch : engine::FormatError {  // what() returns a text for players
    using FormatError::FormatError;
};

struct Budget {
    std::size_t most;
    const char* of;

    bool Allows(std::size_t count) const { return count <= most; }
    void Check(std::size_t count) const;  // throws TooMuch: "It has 60000 objects, of 50000 at most."
};

// For components that add further things to the level.
class IBringsMore {
public:
    virtual ~IBringsMore() = default;
    virtual std::size_t PartsToCome() const { return 0; }       // how many ordinary components take as much memory
    virtual const Budget* OneOfFew() const { return nullptr; }  // how many of its kind work at a time; nullptr: all
};

namespace Budgets {

// Levels, those of matches and worlds as well
inline constexpr engine::Limits kLevelFile{.memory = 128 << 20, .depth = 64};
inline constexpr Budget kObjects{50'000, "objects"};
inline constexpr Budget kParts{150'000, "parts of props"};       // 5,000 props of all kinds have 145,000, and take 0.4 GB
inline constexpr Budget kWorldParts{290'000, "parts of props"};  // for a world, which holds many plots
inline constexpr Budget kSkies{4, "storms"};                     // 280 clouds each
inline constexpr Budget kScriptText{2'000'000, "bytes of scripts"};     // this much takes a second to compile
inline constexpr Budget kTouches{100'000, "moving things that touch"};  // physics keeps a record for each pair
inline constexpr Budget kBeams{20'000, "beams of roofs"};               // counted with their lamps
inline constexpr Budget kSolidLetters{2000, "solid letters"};           // up to 250 KB and 6 ms each
inline constexpr Budget kParticles{100'000, "particles"};               // of effects that play all the time: 55 us each
inline constexpr Budget kFlatLetters{100'000, "letters on signs"};      // 200 bytes and 8 us each
inline constexpr Budget kOrderedTextures{64, "textures in words"};      // 21 MB each; many blocks can share one

// Trucks on stands, in all that is loaded: 1 MB each, and 7 MB for one that may move
inline constexpr Budget kStandingTrucks{200, "trucks on stands"}, kMovingTrucks{32, "trucks on stands that move"};

// Replays. A recorder that runs for a quarter of an hour beside eight trucks stays far below.
inline constexpr std::size_t kReplayBytes = 64 << 20, kReplayMetaBytes = 1 << 20;  // unpacked, all rounds together
inline constexpr float kReplaySeconds = 3600;
inline constexpr Budget kRounds{32, "rounds"}, kTicks{100'000, "ticks"}, kThings{200'000, "things"};
inline constexpr Budget kReplayTrucks{32, "trucks"}, kShowTrucks{64, "trucks in all rounds"};  // 16 MB each
inline constexpr Budget kEvents{500'000, "events"};
inline constexpr Budget kFailures{10'000, "failures"};  // of all trucks, with wheels and tarps that come off
inline constexpr Budget kHits{20'000,
                              // Hits since the last keyframe of the trucks' meshes: a seek repeats all of them
                              "hits to repeat"};

// Saved games. A long career has some thousand.
inline constexpr Budget kRecords{200'000, "records"};

// Pictures: pixels a side. Our painter makes none larger than 2048, which takes 16 MB, and 5 more with its smaller levels.
// Browsers show dozens of thumbnails; ours are 1066 wide.
inline constexpr engine::ImageLimits kPicture{.side = 2048}, kThumbnail{.side = 1280};

}  // namespace Budgets
}  // namespace game
