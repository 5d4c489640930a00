#pragma once

#include <array>
#include <span>
#include <vector>

#include "engine/input/key.h"
#include "engine/input/switch.h"

namespace engine {

// All keys and buttons of all devices together.
class KeyTable {
public:
    static bool Knows(Key key) { return int(key) > 0 && int(key) < kCount; }

    void Hold(Key, bool down);  // called once for each device that presses or releases the key
    void Consume(Key);
    void Cover(Key);

    void BeginFrame(bool gameStands);
    void BeginStep();

    const Switch& operator[](Key key) const { return keys_[Knows(key) ? int(key) : 0].seen; }
    std::span<const Key> Held() const { return held_; }
    bool AnyWentOn() const;

private:
    static constexpr int kCount = int(OnPad(8, Key::PadRight)) + 1;

    struct State {
        Switch seen;
        bool down = false, consumed = false;
        int holders = 0;  // how many devices hold the key down
        // Presses and releases that frames have not been shown yet. Each frame shows one, or quick taps would vanish
        int changes = 0;
    };

    std::array<State, kCount> keys_;
    std::vector<Key> held_;
    int calmFrames_ = 0;  // frames since any key was down
    bool gameStood_ = false;
};

}  // namespace engine
