#pragma once

#include <algorithm>
#include <utility>
#include <vector>

#include "engine/core/maths.h"

namespace game::ReplayEditing {

// The fingers that are down on one element, in the order they came. Places are in the panel.
class Pointers {
public:
    struct Pointer {
        int id;
        engine::Vec2 at;
    };

    std::size_t Count() const { return down_.size(); }
    engine::Vec2* Find(int id) {  // nullptr: it went down elsewhere
        const auto found = std::ranges::find(down_, id, &Pointer::id);
        return found == down_.end() ? nullptr : &found->at;
    }
    void Add(int id, engine::Vec2 at) { Remove(id), down_.push_back({id, at}); }
    bool Remove(int id) {
        return std::erase_if(down_, [&](const Pointer& pointer) { return pointer.id == id; });
    }
    std::vector<Pointer> TakeAll() { return std::exchange(down_, {}); }

    engine::Vec2 Last() const { return down_.back().at; }
    // From the first pointer to the second
    engine::Vec2 Across() const { return Count() < 2 ? engine::Vec2() : down_[1].at - down_[0].at; }
    engine::Vec2 Centroid() const {
        engine::Vec2 sum;
        for (const Pointer& pointer : down_) sum += pointer.at;
        return sum / float(Count());
    }

private:
    std::vector<Pointer> down_;
};

}  // namespace game::ReplayEditing
