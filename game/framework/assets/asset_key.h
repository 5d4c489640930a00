#pragma once

#include <string>
#include <string_view>

#include "engine/assets/address.h"

namespace game {

// Names an asset: by path, by address or by GUID. Texts and references turn into one by themselves.
struct AssetKey {
    std::string key;

    AssetKey() = default;  // no asset
    AssetKey(std::string_view key) : key(key) {}
    AssetKey(const std::string& key) : key(key) {}
    AssetKey(const char* key) : key(key) {}
    AssetKey(const engine::AssetReference& reference);

    bool Valid() const { return !key.empty(); }  // says nothing of whether there is such an asset
    bool operator==(const AssetKey&) const = default;

    static void Describe(engine::Type<AssetKey>&);
};

}  // namespace game
