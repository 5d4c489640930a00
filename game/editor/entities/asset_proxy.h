#pragma once

#include <memory>
#include <string>
#include <string_view>

#include "engine/assets/address.h"

namespace game {

enum class AssetSource { Resource = 0, Addressable = 1 };

// Names the template that a prop is made from. By GUID it is still found after the template has moved.
struct AssetProxy {
    int assetSource = 0;  // an AssetSource; files may hold any number, which then counts as Resource
    std::string assetResourcePath;
    std::shared_ptr<engine::AssetReference> assetReference;

    // These throw ArgumentError if they get nothing, or an address at which there is no asset.
    static AssetProxy FromResourcePath(std::string path);
    static AssetProxy FromAssetReference(std::shared_ptr<engine::AssetReference>);
    static AssetProxy FromAddress(std::string_view path);  // finds the GUID of the template at this address

    AssetSource AssetSourceType() const { return assetSource == 1 ? AssetSource::Addressable : AssetSource::Resource; }
    bool IsEmpty() const;              // true: it has neither a GUID nor a path
    bool HasValidAsset() const;        // whether its path leads to an asset that can be loaded; a GUID isn't checked
    std::string TemplatePath() const;  // path for Assets; empty: the GUID is unknown
    std::string ToString() const;

    // asset references are compared by identity, so those of two files never match
    bool operator==(const AssetProxy&) const;

    static void Describe(engine::Type<AssetProxy>&);
};

}  // namespace game
