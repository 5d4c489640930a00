#pragma once

namespace game {

// Shows on the screen, and so in pictures, where is tapped, dragged, pinched and rolled, and which keys go down. For whoever
// watches a test: remote actions and runs switch it on while they last, tours say `show input`.
struct InputVisualizer {
    static bool Enabled();
    static void SetEnabled(bool);  // false also removes all marks that are shown

    // On for as long as somebody holds one. The game then also listens while the player looks at another window.
    class Meanwhile {
    public:
        Meanwhile();
        ~Meanwhile();
        Meanwhile(const Meanwhile&) = delete;
    };
};

}  // namespace game
