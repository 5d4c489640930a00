#pragma once

#include <memory>
#include <vector>

namespace game {

// The results that were on the truck since the screen was opened, for stepping back and forth. A new result after a step
// back replaces all later ones.
template <class T> class ResultHistory {
public:
    void Clear() {
        entries_.clear();
        index_ = -1;
    }
    void Push(std::shared_ptr<T> entry) {
        if (!entry) return;
        entries_.resize(std::size_t(index_ + 1));
        entries_.push_back(std::move(entry));
        index_++;
    }

    bool Empty() const { return entries_.empty(); }
    int Index() const { return index_; }  // index of the result that is shown; -1: none
    bool CanStep(int by) const { return index_ + by >= 0 && index_ + by < int(entries_.size()) && index_ >= 0; }
    std::shared_ptr<T> At(int index) const { return entries_[std::size_t(index)]; }
    void GoTo(int index) { index_ = index; }

private:
    std::vector<std::shared_ptr<T>> entries_;  // the oldest result first
    int index_ = -1;
};

}  // namespace game
