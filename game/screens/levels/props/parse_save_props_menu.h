#pragma once

#include "game/online/levels/community_level_prop.h"
#include "game/screens/levels/level_views.h"

namespace game {

// Names some objects of the level that is being edited, and sends them to the store as a pack of props.
class ParseSavePropsMenu final : public StoreDialog {
public:
    using Objects = std::vector<engine::Ref<engine::SceneObject>>;

    static void Create(std::string name, Objects);  // only for signed-in players. The objects' children are included

    static void Describe(engine::Type<ParseSavePropsMenu>&);

private:
    void Fill() override;
    void TakePicture(bool useActiveCamera);
    engine::Task<> Save();
    engine::Task<bool> Upload();

    CommunityLevelProp::Held draftProp_ = std::make_shared<CommunityLevelProp>();
    Objects selectedEntities_;
    ShownPicture picture_;
};

}  // namespace game
