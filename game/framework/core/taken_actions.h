#pragma once

namespace game {

// While a dialog has the keys, what lies beneath hears of no player action: no menu, and no truck.
class TakenActions {
public:
    static void Take();  // takes the player actions until the end of the next frame, so call it in each frame
    static bool Any();

    // As long as this exists, the dialog reads these actions itself.
    TakenActions() { areRead_ = true; }
    TakenActions(const TakenActions&) = delete;
    ~TakenActions() { areRead_ = false; }
    static bool AreRead() { return areRead_; }

private:
    static inline bool areRead_ = false;
};

}  // namespace game
