#include "game/editor/catalog/spawnable_asset_collection.h"

#include "engine/assets/address.h"
#include "engine/assets/assets.h"
#include "engine/core/log.h"
#include "engine/types/type.h"

using namespace engine;

namespace game {

Task<SpawnableAssets> SpawnableAssetCollection::GetProps() {
    SpawnableAssets props;
    if (mode == kListedMode) {
        props = list;
    } else if (mode == kAddressableLabelMode) {
        for (const std::string& path : Addresses::Locate(addressableLabel))
            props.push_back(co_await Assets::LoadLater<SpawnableAssetMetadata>(path));
    } else if (mode == kBakedIndexMode) {
        for (const std::string& path : Addresses::Locate(indexReference))
            if (const auto index = co_await Assets::LoadLater<SpawnableAssetIndex>(path)) props = index->props;
    }
    std::erase_if(props, [](const auto& entry) { return !entry; });
    if (props.empty()) Log::Error("SpawnableAssetCollection has empty list.", this);
    co_return props;
}

void SpawnableAssetCollection::BeforeWrite() {
    if (mode != kListedMode) list.clear();
}

void SpawnableAssetCollection::Describe(Type<SpawnableAssetCollection>& t) {
    t.Name("VYRGames.RuntimeEditor.Props.SpawnableAssetCollection").Base<DataAsset>();
    t.Field("m_mode", &SpawnableAssetCollection::mode);
    t.Field("m_list", &SpawnableAssetCollection::list);
    t.Field("m_addressableLabel", &SpawnableAssetCollection::addressableLabel);
    t.Field("m_indexReference", &SpawnableAssetCollection::indexReference);
}

void SpawnableAssetIndex::Describe(Type<SpawnableAssetIndex>& t) {
    t.Name("VYRGames.RuntimeEditor.Props.SpawnableAssetIndex").Base<DataAsset>();
    t.Field("m_sourceLabel", &SpawnableAssetIndex::sourceLabel);
    t.Field("m_props", &SpawnableAssetIndex::props);
}

}  // namespace game
