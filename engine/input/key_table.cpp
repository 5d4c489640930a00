#include "engine/input/key_table.h"

#include <algorithm>
#include <utility>

namespace engine {

void KeyTable::Hold(Key key, bool down) {
    State& state = keys_[int(key)];
    const bool was = state.holders > 0;
    state.holders += down ? 1 : -1;
    if (was != (state.holders > 0)) state.changes++;
    calmFrames_ = 0;
}

void KeyTable::Consume(Key key) {
    if (!Knows(key)) return;
    State& state = keys_[int(key)];
    state.consumed = state.down;
    state.seen.Silence();
    calmFrames_ = 0;
}

void KeyTable::Cover(Key key) {
    if (Knows(key)) keys_[int(key)].seen.Cover();
}

void KeyTable::BeginFrame(bool gameStands) {
    constexpr int kNoNews = 2;  // frames without a touch after which another one would change nothing
    if (std::exchange(gameStood_, gameStands) != gameStands) calmFrames_ = 0;
    if (calmFrames_ > kNoNews) return;
    calmFrames_++;
    held_.clear();
    for (int i = 0; i < kCount; i++) {
        State& key = keys_[i];
        if (key.down || key.changes > 0) calmFrames_ = 0;
        if (key.changes > 0) {
            key.changes--;
            key.down = !key.down;
            if (!key.down) key.consumed = false;
        }
        key.seen.BeginFrame(key.down && !key.consumed, gameStands);
        const bool ofOnePad = i >= int(OnPad(1, Key::PadA));  // listed as the button of any pad already
        if (key.seen.On() && !ofOnePad) held_.push_back(Key(i));
    }
}

void KeyTable::BeginStep() {
    for (State& key : keys_) key.seen.BeginStep();
}

bool KeyTable::AnyWentOn() const {
    return std::ranges::any_of(keys_, [](const State& key) { return key.seen.WentOn(); });
}

}  // namespace engine
