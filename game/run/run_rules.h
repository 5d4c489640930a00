#pragma once

#include <string>
#include <string_view>

namespace game {

struct LevelAsset;

// What a mode asks of a run: plain values, which a test can compare and a host can send.
struct RunRules {
    enum class Counts { Own, Tricks, Time };    // Own: the mode keeps the score, if there is one
    enum class Start { AtOnce, Lights, Told };  // Told: the mode calls Run::GoAt, as trees, scripts and hosts do

    Counts counts = Counts::Own;
    int seconds = 0;        // 0: the run ends when the player or the mode says so
    bool overtime = false;  // tricks may earn more time
    Start start = Start::Lights;
    float lightsAfter = 0.75f;  // seconds until the start lights begin. Green comes 2.5 seconds later
    float power = kUsualPower;  // power of the computer's trucks
    bool bestParts = false;     // the computer's trucks have all parts that can be bought
    bool keepsDents = false;    // the truck brings its dents along, and takes new ones home
    bool repair = true;         // whether the player may get a new truck during the run, and keep the score
    std::string replay = {};    // name of the mode in replays, such as "Freestyle"; empty: no replay is kept

    static constexpr float kUsualPower = 3.4f;  // this many times the power that their engines have
};

// All modes side by side: the one place for how long, how strong, and what counts.
namespace Rules {

RunRules Freestyle(const LevelAsset&);
RunRules Practice();
// The opponent is weaker after a loss in that arena, and stronger after a win
RunRules Drag(const LevelAsset&, float arenaPower, bool sideBySide);
// The tag is like "RUMBLE". The level's maker may have set another time
RunRules PlayersLevel(std::string_view gamemodeTag);
RunRules PlayersDrag(float difficulty);  // `difficulty` is that of the lane, from 1 to 3
RunRules Recording();                    // for recording a lane by driving it
RunRules TestDrive();
RunRules ScriptedMatch();
RunRules DragMatch();
RunRules Match(bool together);  // `together`: online. Otherwise players take turns
RunRules FreeRoam();            // for online play, where events keep their own scores

}  // namespace Rules

// What each arena of the career remembers of the player: by how much the opponent's engine power is multiplied, 0.7 to 1.5.
namespace DragDifficulty {
inline constexpr float kStep = 0.03f;

float Get(int level);
void Win(int level);
void Loss(int level);

}  // namespace DragDifficulty

}  // namespace game
