#pragma once

namespace game {

// While a dialog has the keys, what lies beneath hears of no player action: no menu, and no truck.
class TakenActions {
public:
    static void Take();  // until the end of the next frame. Call it in each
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
