#pragma once

#include <functional>
#include <utility>

#include "engine/core/error.h"
#include "engine/core/event.h"

namespace game {

template <class T> using EqualityComparer = std::function<bool(const T&, const T&)>;

namespace SetPropertyUtility {

// Stores the value if it differs. Returns whether it did.
template <class T, class Equal = std::equal_to<T>>
bool Set(T& current, std::type_identity_t<T> value, const Equal& equal = {}) {
    if constexpr (requires { equal == nullptr; })
        if (equal == nullptr) throw engine::NullArgument("comparer");
    if (equal(current, value)) return false;
    current = std::move(value);
    return true;
}

}  // namespace SetPropertyUtility

// A value that raises an event when it changes. Main thread only.
template <class T> class ObservableValue {
public:
    engine::Event<const T&> onValueChanged;

    explicit ObservableValue(T value = {}, EqualityComparer<T> comparer = {})
        : comparer_(comparer ? std::move(comparer) : std::equal_to<T>()), val_(std::move(value)) {}

    const T& Value() const { return val_; }
    void SetValue(T value) {
        if (SetPropertyUtility::Set(val_, std::move(value), comparer_)) onValueChanged.Raise(val_);
    }

private:
    EqualityComparer<T> comparer_;
    T val_;
};
using ObservableBool = ObservableValue<bool>;

}  // namespace game
