#pragma once

namespace game {

// Shows on the screen, and so in pictures, where is tapped, dragged, pinched and rolled, and which keys go down. For whoever
// watches a test: remote actions and runs switch it on while they last, tours say `show input`.
struct InputVisualizer {
    static bool Enabled();
    static void SetEnabled(bool);  // off, it forgets all marks

    class Meanwhile {  // on for as long as somebody holds one
    public:
        Meanwhile();
        ~Meanwhile();
        Meanwhile(const Meanwhile&) = delete;
    };
};

}  // namespace game
