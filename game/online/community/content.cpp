#include "game/online/community/content.h"

#include "engine/types/type.h"

using namespace engine;

namespace game {

void IOwnedByUser::Describe(Type<IOwnedByUser>& t) { t.Name("VYRGames.CommunityContent.IOwnedByUser").Interface(); }
void ICommunityContent::Describe(Type<ICommunityContent>& t) {
    t.Name("VYRGames.CommunityContent.ICommunityContent").Interface().Base<IOwnedByUser>();
}
void IOwnerManageableContent::Describe(Type<IOwnerManageableContent>& t) {
    t.Name("VYRGames.CommunityContent.IOwnerManageableContent").Interface();
}
void ILockedForClient::Describe(Type<ILockedForClient>& t) {
    t.Name("VYRGames.CommunityContent.ILockedForClient").Interface();
}
void IPreviewImageSource::Describe(Type<IPreviewImageSource>& t) {
    t.Name("VYRGames.CommunityContent.IPreviewImageSource").Interface();
}

}  // namespace game
