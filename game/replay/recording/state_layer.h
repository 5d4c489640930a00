#pragma once

#include <memory>
#include <optional>

#include "engine/core/bytes.h"

namespace game {

// A state of a thing that has changed little since an earlier one. It holds that difference, and the layers below it: a truck
// in wrecks, saved every few seconds, takes a tenth of the room.
class StateLayer {
public:
    using Shared = std::shared_ptr<const StateLayer>;
    static constexpr int kMostBelow = 12;  // the most layers below one, since all of them must be unpacked to get its state
    static constexpr std::size_t kMostBytes = 8 << 20;  // for one state. That of a wrecked truck takes less than 1 MB

    static Shared Of(engine::Span state, const Shared& before);
    // Makes a layer from data of a file. nullptr: the data can't be right.
    static Shared From(Shared below, std::size_t size, engine::Bytes difference);

    std::optional<engine::Bytes> State() const;  // nothing: the file held damaged data

    const Shared& Below() const { return below_; }  // nullptr: the state is stored whole
    std::size_t Size() const { return size_; }      // size of the unpacked state
    engine::Span Difference() const { return difference_; }

private:
    StateLayer(Shared below, std::size_t size, engine::Bytes difference);

    Shared below_;
    int depth_;
    int number_ = 0;  // its index among the states of this row
    std::size_t size_;
    engine::Bytes difference_;
};

}  // namespace game
