#include "game/online/community/legacy_content.h"

using namespace engine;

namespace game {

Value LegacyGameContent::TryGetModule(const TypeRecord& type) const {
    const auto found = modules_.find(&type);
    return found == modules_.end() ? Value() : found->second;
}

Task<Response<>> LegacyGameContent::Delete(Cancel) {
    Log::Warning("Nothing happened. Legacy content cannot be deleted this way.");
    co_return Response<>::Failure();
}
Task<Response<>> LegacyGameContent::SetHidden(bool, Cancel) {
    Log::Warning("Nothing happened. Legacy content cannot be hidden this way.");
    co_return Response<>::Failure();
}

Task<Response<IPreviewImageSource::Image>> PreviewImageSourceImpl::GetImageAsync(Cancel) {
    co_return Image::FromManagedResource(texture.Get());
}

void LegacyGameContent::Describe(Type<LegacyGameContent>& t) {
    t.Name("VYRGames.CommunityContent.LegacyGameContent");
    t.Base<ICommunityContent>().Base<IOwnerManageableContent>().Base<IModuleBindings>();
}
void LockedForClientImpl::Describe(Type<LockedForClientImpl>& t) {
    t.Name("VYRGames.CommunityContent.LockedForClientImpl").Base<ILockedForClient>();
}
void PreviewImageSourceImpl::Describe(Type<PreviewImageSourceImpl>& t) {
    t.Name("VYRGames.CommunityContent.PreviewImageSourceImpl").Base<IPreviewImageSource>();
}

}  // namespace game
