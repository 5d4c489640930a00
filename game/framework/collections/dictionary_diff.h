#pragma once

#include <functional>
#include <map>

namespace game {

enum class DictDiffType { Changed = 0, Added = 1, Removed = 2 };

template <class T> struct DictValueDiff {
    DictDiffType type;
    T oldValue, newValue;  // T's default if that map doesn't have the key
};

// The changes that turn `a` into `b`, by key. `same(key, old, new)` compares two values. With `includeMismatchKeys` false,
// keys that only one of the maps has are ignored.
template <class K, class V, class Same>
std::map<K, DictValueDiff<V>> DiffDictionaryContent(const std::map<K, V>& a, const std::map<K, V>& b, Same same,
                                                    bool includeMismatchKeys) {
    std::map<K, DictValueDiff<V>> differences;
    for (const auto& [key, old] : a) {
        const auto found = b.find(key);
        if (found == b.end()) {
            if (includeMismatchKeys) differences[key] = {DictDiffType::Removed, old, V()};
        } else if (!same(key, old, found->second)) differences[key] = {DictDiffType::Changed, old, found->second};
    }
    if (includeMismatchKeys)
        for (const auto& [key, value] : b)
            if (!a.contains(key)) differences[key] = {DictDiffType::Added, V(), value};
    return differences;
}
template <class K, class V> std::map<K, DictValueDiff<V>> DiffDictionaryContent(const std::map<K, V>& a,
                                                                                const std::map<K, V>& b,
                                                                                bool includeMismatchKeys = false) {
    return DiffDictionaryContent(a, b, [](const K&, const V& x, const V& y) { return x == y; }, includeMismatchKeys);
}

}  // namespace game
