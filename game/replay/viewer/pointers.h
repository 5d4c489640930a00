#pragma once

#include <algorithm>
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

    std::size_t Count() const { return _down.size(); }
    engine::Vec2* Find(int id) {  // nullptr: it went down elsewhere
        const auto found = std::ranges::find(_down, id, &Pointer::id);
        return found == _down.end() ? nullptr : &found->at;
    }
    void Add(int id, engine::Vec2 at) { Remove(id), _down.push_back({id, at}); }
    bool Remove(int id) {
        return std::erase_if(_down, [&](const Pointer& pointer) { return pointer.id == id; });
    }
    std::vector<Pointer> TakeAll() { return std::exchange(_down, {}); }

    engine::Vec2 Last() const { return _down.back().at; }
    engine::Vec2 Across() const { return Count() < 2 ? engine::Vec2() : _down[1].at - _down[0].at; }  // of the first two
    engine::Vec2 Centroid() const {
        engine::Vec2 sum;
        for (const Pointer& pointer : _down) sum += pointer.at;
        return sum / float(Count());
    }

private:
    std::vector<Pointer> _down;
};

}  // namespace game::ReplayEditing
