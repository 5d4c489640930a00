#pragma once

#include <functional>
#include <vector>

#include "engine/ui/doc/element.h"

namespace game::ReplayEditing {

// Elements of one kind that are laid out anew again and again, as often as each frame: Begin, Next for each, End.
class ElementPool {
public:
    using Element = engine::ui::doc::Element;

    explicit ElementPool(std::function<Element&()> addOne) : addOne_(std::move(addOne)) {}

    void Begin() { used_ = 0; }
    Element& Next() {  // the element still looks as it did when it was last used
        if (used_ == elements_.size()) elements_.push_back(&addOne_());
        elements_[used_]->Inline().Display(engine::ui::doc::Unset);
        return *elements_[used_++];
    }
    void End() {
        for (std::size_t i = used_; i < elements_.size(); i++)
            elements_[i]->Inline().Display(engine::ui::doc::Display::None);
    }

private:
    std::function<Element&()> addOne_;
    std::vector<Element*> elements_;  // owned by their parent
    std::size_t used_ = 0;
};

}  // namespace game::ReplayEditing
