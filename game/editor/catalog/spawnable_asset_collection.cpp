#include "game/editor/catalog/spawnable_asset_collection.h"

#include "engine/assets/address.h"
#include "engine/assets/assets.h"
#include "engine/core/log.h"
#include "engine/types/type.h"

using namespace engine;

namespace VYRGames::RuntimeEditor::Props {

Task<SpawnableAssets> SpawnableAssetCollection::GetProps() {
    SpawnableAssets props;
    if (m_mode == kListedMode) {
        props = m_list;
    } else if (m_mode == kAddressableLabelMode) {
        for (const std::string& path : Addresses::Locate(m_addressableLabel))
            props.push_back(co_await Assets::LoadLater<SpawnableAssetMetadata>(path));
    } else if (m_mode == kBakedIndexMode) {
        for (const std::string& path : Addresses::Locate(m_indexReference))
            if (const auto index = co_await Assets::LoadLater<SpawnableAssetIndex>(path)) props = index->m_props;
    }
    std::erase_if(props, [](const auto& entry) { return !entry; });
    if (props.empty()) Log::Error("SpawnableAssetCollection has empty list.", this);
    co_return props;
}

void SpawnableAssetCollection::BeforeWrite() {
    if (m_mode != kListedMode) m_list.clear();
}

void SpawnableAssetCollection::Describe(Type<SpawnableAssetCollection>& t) {
    t.Name("VYRGames.RuntimeEditor.Props.SpawnableAssetCollection").Base<DataAsset>();
    t.Field("m_mode", &SpawnableAssetCollection::m_mode);
    t.Field("m_list", &SpawnableAssetCollection::m_list);
    t.Field("m_addressableLabel", &SpawnableAssetCollection::m_addressableLabel);
    t.Field("m_indexReference", &SpawnableAssetCollection::m_indexReference);
}

void SpawnableAssetIndex::Describe(Type<SpawnableAssetIndex>& t) {
    t.Name("VYRGames.RuntimeEditor.Props.SpawnableAssetIndex").Base<DataAsset>();
    t.Field("m_sourceLabel", &SpawnableAssetIndex::m_sourceLabel);
    t.Field("m_props", &SpawnableAssetIndex::m_props);
}

}  // namespace VYRGames::RuntimeEditor::Props
