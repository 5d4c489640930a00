#pragma once

#include <functional>
#include <utility>

#include "engine/core/error.h"
#include "engine/core/event.h"
#include "game/framework/names.h"

namespace VYRGames {

template <class T> using EqualityComparer = std::function<bool(const T&, const T&)>;

namespace SetPropertyUtility {

// Stores the value unless it is equal, and gives whether it did.
template <class T, class Equal = std::equal_to<T>>
bool Set(T& current, std::type_identity_t<T> value, const Equal& equal = {}) {
    if constexpr (requires { equal == nullptr; })
        if (equal == nullptr) throw engine::NullArgument("comparer");
    if (equal(current, value)) return false;
    current = std::move(value);
    return true;
}

}  // namespace SetPropertyUtility

// A value that tells when it becomes another. Main thread only.
template <class T> class ObservableValue {
public:
    engine::Event<const T&> OnValueChanged;

    explicit ObservableValue(T value = {}, EqualityComparer<T> comparer = {})
        : m_comparer(comparer ? std::move(comparer) : std::equal_to<T>()), m_val(std::move(value)) {}

    const T& Value() const { return m_val; }
    void SetValue(T value) {
        if (SetPropertyUtility::Set(m_val, std::move(value), m_comparer)) OnValueChanged.Raise(m_val);
    }

private:
    EqualityComparer<T> m_comparer;
    T m_val;
};
using ObservableBool = ObservableValue<bool>;

}  // namespace VYRGames
