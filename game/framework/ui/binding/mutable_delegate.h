#pragma once

#include <algorithm>
#include <concepts>
#include <functional>
#include <memory>
#include <mutex>
#include <vector>

#include "engine/core/flags.h"

namespace game {

enum class MutableDelegateFlags {
    None = 0,
    DisableLocking = 1,  // only for delegates that are used by a single thread
    Unordered = 2,       // the last listener takes the place of one that leaves
};
constexpr void AreFlags(MutableDelegateFlags) {}

// A function that can be found again: copies are equal, and nothing else is.
template <class... A> class Delegate {
public:
    Delegate() = default;
    template <std::invocable<A...> F> requires(!std::same_as<F, Delegate>)
    explicit Delegate(F function) : function_(std::make_shared<std::function<void(A...)>>(std::move(function))) {}

    void operator()(A... arguments) const { (*function_)(arguments...); }
    bool operator==(const Delegate&) const = default;

private:
    std::shared_ptr<std::function<void(A...)>> function_;
};

// Listeners that any thread may add, remove and call. Unlike an engine::Event, a call reaches exactly those that were there
// when it began: also one that is removed meanwhile. The list is copied only when it changes during a call.
template <class T> class MutableDelegate {
public:
    using Immutable = std::shared_ptr<const std::vector<T>>;

    explicit MutableDelegate(int initialCapacity = 0, MutableDelegateFlags flags = MutableDelegateFlags::None)
        : optimizationFlags_(flags) {
        delegates_->reserve(std::size_t(std::max(initialCapacity, 0)));
    }

    void Add(T listener) {
        const auto lock = Lock();
        if (listener != T{}) Own().push_back(std::move(listener));
    }
    void Remove(const T& listener) {  // removes its last occurrence
        const auto lock = Lock();
        const auto fromEnd = std::find(delegates_->rbegin(), delegates_->rend(), listener) - delegates_->rbegin();
        if (fromEnd == std::ssize(*delegates_)) return;
        std::vector<T>& all = Own();
        const auto found = all.end() - 1 - fromEnd;
        if (engine::Has(optimizationFlags_, MutableDelegateFlags::Unordered)) std::iter_swap(found, all.end() - 1);
        else std::rotate(found, found + 1, all.end());
        all.pop_back();
    }

    Immutable CaptureImmutable() const {
        const auto lock = Lock();
        isCaptured_ = true;
        return delegates_;
    }
    template <class... A> void Invoke(const A&... arguments) const {  // if a listener throws, the others aren't called
        const Immutable all = CaptureImmutable();
        for (const T& listener : *all) listener(arguments...);
    }

private:
    bool Locks() const { return !engine::Has(optimizationFlags_, MutableDelegateFlags::DisableLocking); }
    std::unique_lock<std::mutex> Lock() const { return Locks() ? std::unique_lock(gate_) : std::unique_lock<std::mutex>(); }

    // Copies the list before a change if a call may be reading it. With several threads it always copies: the number of
    // owners doesn't tell whether another thread has finished reading.
    std::vector<T>& Own() {
        if (std::exchange(isCaptured_, false) && (Locks() || delegates_.use_count() > 1))
            delegates_ = std::make_shared<std::vector<T>>(*delegates_);
        return *delegates_;
    }

    const MutableDelegateFlags optimizationFlags_;
    mutable std::mutex gate_;
    mutable bool isCaptured_ = false;
    std::shared_ptr<std::vector<T>> delegates_ = std::make_shared<std::vector<T>>();
};

}  // namespace game
