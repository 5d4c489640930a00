#pragma once

#include <vector>

#include "engine/core/task.h"
#include "game/editor/catalog/spawnable_asset.h"

namespace game {

using SpawnableAssets = std::vector<engine::Ref<SpawnableAssetMetadata>>;

// The entries that carry a label, listed ahead of time.
class SpawnableAssetIndex final : public engine::DataAsset {
public:
    std::string sourceLabel = "scene_editor_prop_data";
    SpawnableAssets props;

    static void Describe(engine::Type<SpawnableAssetIndex>&);
};

// The props that a player may place: a list of its own, all assets with a label, or all in an index.
class SpawnableAssetCollection final : public engine::DataAsset {
public:
    static constexpr uint8_t kListedMode = 0, kAddressableLabelMode = 1, kBakedIndexMode = 2;

    uint8_t mode = kListedMode;
    SpawnableAssets list;
    std::string addressableLabel;
    std::string indexReference;  // the address of a SpawnableAssetIndex

    engine::Task<SpawnableAssets> GetProps();  // leaves out missing files

    void BeforeWrite() override;

    static void Describe(engine::Type<SpawnableAssetCollection>&);
};

}  // namespace game
