#include "engine/render/texture.h"
#include "engine/scene/find.h"
#include "engine/types/member.h"
#include "game/RuntimeEditor/package_runtime_editor/catalog/spawnable_asset_collection.h"
#include "game/RuntimeEditor/package_runtime_editor/entities/runtime_entity.h"
#include "game/RuntimeEditor/package_runtime_editor/entities/scene_object_utils.h"
#include "game/RuntimeEditor/package_runtime_editor/saving/scene_edit_data.h"
#include "tests/engine/core/logged.h"
#include "tests/game/levels/objects/props_fixture.h"

using namespace engine;

namespace game {

static const auto& Entries() { return Assets::Load<Props::SpawnableAssetCollection>("Props/Catalog")->m_list; }

TEST_F(PropsTest, TheCatalogueListsEveryRecipeWithAPictureAndAGroup) {
    std::set<std::string> listed, recipes;
    for (const auto& entry : Entries()) {
        listed.insert(entry->m_asset.TemplatePath() + ".prop");
        EXPECT_TRUE(entry->IsValid() && entry->m_group && entry->LoadPreviewImage().Resource()) << entry->DisplayName();
    }
    for (const std::string& name : Assets::Names("Props/"))
        if (name.ends_with(".prop")) recipes.insert(name);
    EXPECT_EQ(listed, recipes);
}

}  // namespace game
