#pragma once

#include <functional>
#include <vector>

#include "engine/ui/doc/element.h"

namespace game::ReplayEditing {

// Elements of one kind that are laid out anew again and again, as often as each frame: Begin, Next for each, End.
class ElementPool {
public:
    using Element = engine::ui::doc::Element;

    explicit ElementPool(std::function<Element&()> addOne) : _addOne(std::move(addOne)) {}

    void Begin() { _used = 0; }
    Element& Next() {  // as its last use has left it
        if (_used == _elements.size()) _elements.push_back(&_addOne());
        _elements[_used]->Inline().Display(engine::ui::doc::Unset);
        return *_elements[_used++];
    }
    void End() {
        for (std::size_t i = _used; i < _elements.size(); i++)
            _elements[i]->Inline().Display(engine::ui::doc::Display::None);
    }

private:
    std::function<Element&()> _addOne;
    std::vector<Element*> _elements;  // their parent keeps them
    std::size_t _used = 0;
};

}  // namespace game::ReplayEditing
