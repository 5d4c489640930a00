#pragma once

#include <string>
#include <string_view>
#include <vector>

namespace game {

// Tells which of two copies has gone on from the other, wherever they lie. Whatever players make can hold one: careers and
// levels do. The backend's `lineage.js` asks the same of copies in accounts.
//
// A copy may only be replaced by one that has gone on from it. Clocks, names and machines don't decide that, since people
// set clocks, copy folders and play on two machines.
struct Lineage {
    // Names what this copy holds. A digest of the contents serves well: then a save that is sent twice is one state. Empty:
    // nothing is known of this copy, and nothing has gone on from it.
    std::string state;
    std::vector<std::string> past;  // the states that it has come from, the last one at the end

    void GoOnTo(std::string next);               // call it when the contents have changed, before any copy of them is made
    void GoOnFromBoth(const Lineage& other);     // call it when the other copy can be replaced by this one, too
    bool Knows(std::string_view earlier) const;  // whether that is its state, or one that it has come from
    bool HasGoneOnFrom(const Lineage& earlier) const { return Knows(earlier.state); }  // also if both are the same

    // The backend takes and gives `past` as one text, with blanks between the states. It has the latest of them, up to 64 KB.
    std::string PastText() const;
    static Lineage FromTexts(std::string state, std::string_view past);

    // Adds a state, or moves it to the end. Of more than fit into that text, the oldest are forgotten: that is half a year of
    // work, and whoever comes back with an older copy keeps one too many.
    static void Note(std::vector<std::string>& states, const std::string& state);
};

}  // namespace game
