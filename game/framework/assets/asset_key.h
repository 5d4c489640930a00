#pragma once

#include <string>
#include <string_view>

#include "engine/assets/address.h"
#include "game/framework/names.h"

namespace VYRFramework {

// Names an asset: by path, by address or by GUID. Texts and references turn into one by themselves.
struct AssetKey {
    std::string Key;

    AssetKey() = default;  // no asset
    AssetKey(std::string_view key) : Key(key) {}
    AssetKey(const std::string& key) : Key(key) {}
    AssetKey(const char* key) : Key(key) {}
    AssetKey(const engine::AssetReference& reference);

    bool Valid() const { return !Key.empty(); }  // says nothing of whether there is such an asset
    bool operator==(const AssetKey&) const = default;

    static void Describe(engine::Type<AssetKey>&);
};

}  // namespace VYRFramework
