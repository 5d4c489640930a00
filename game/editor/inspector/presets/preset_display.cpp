#include "game/editor/inspector/presets/preset_display.h"

#include <fmt/format.h>

#include "engine/core/log.h"
#include "engine/render/texture.h"
#include "game/framework/assets/assets_api.h"

using namespace engine;

namespace game {

PresetSelection ResolveSelectionTab(const PresetTabs& tabs, std::string memberValue) {
    for (int i = int(tabs.size()) - 1; i > 0; i--) {
        if (!tabs[i] || tabs[i] == tabs[0] || !tabs[i]->currentSelectionKey) continue;
        if (std::string key = tabs[i]->currentSelectionKey(); !key.empty()) return {i, tabs[i].Get(), std::move(key)};
    }
    return {0, &*tabs[0], std::move(memberValue)};
}

struct PresetPicture::Request {
    int32_t list = 0;
    std::string key;  // the name for the list's own loader; without a loader, the path of the picture
    const char* warning = nullptr;
    Shower show;
    CancelSource cancel = CancelSource();
    ResourceHandle<Sprite> handle = {};
    bool done = false;
};

void PresetPicture::ShowOption(const PresetPropertyOptions& list, const IPresetOption& option) {
    Ask(list, list.thumbnailLoader, option.key, &option);
}

void PresetPicture::ShowSelection(const PresetSelection& selection, const IPresetOption* option) {
    const PresetPropertyOptions& list = *selection.tab;
    Ask(list, list.currentSelectionThumbnailLoader ? list.currentSelectionThumbnailLoader : list.thumbnailLoader,
        selection.key, option);
}

void PresetPicture::Ask(const PresetPropertyOptions& list, const PresetPropertyOptions::SpriteLoader& loader,
                        const std::string& optionKey, const IPresetOption* option) {
    const std::string key = loader ? optionKey : option ? option->PreviewSpriteRuntimeKey().key : "";
    if (request_ && request_->list == list.InstanceId() && request_->key == key && (Loading() || request_->handle)) return;
    Clear();
    if (key.empty()) return;
    request_ = std::make_shared<Request>(Request{list.InstanceId(), key, warning_, show_});
    Load(request_, loader).Forget();
}

static void DestroyLoaderSprite(Sprite* sprite) {
    if (sprite) Destroy(sprite->GetTexture());
    Destroy(sprite);
}

// Wraps a texture into a sprite. It isn't loaded as one, since sprites don't repeat, and textures of the ground must.
static ResourceHandle<Sprite> SpriteOf(ResourceHandle<Texture> picture) {
    if (!picture) return {};
    Texture& texture = *picture.Resource();
    Sprite& sprite = Sprite::Create(texture, {0, 0, float(texture.Width()), float(texture.Height())});
    return ResourceHandle<Sprite>::FromManagedResource(&sprite, [picture](Sprite* made) { Destroy(made); });
}

Task<> PresetPicture::Load(std::shared_ptr<Request> request, PresetPropertyOptions::SpriteLoader loader) {
    try {
        if (loader) {
            const Ref<Sprite> made = co_await loader(request->key, request->cancel.Token());
            request->handle = ResourceHandle<Sprite>::FromManagedResource(made.Get(), &DestroyLoaderSprite);
        } else request->handle = SpriteOf(co_await AssetsAPI::LoadAssetAsync<Texture>(request->key));
        if (!request->cancel.Token().Requested()) request->show(request->handle.Resource());
    } catch (const Cancelled&) {
    } catch (const std::exception& failure) {
        Log::Warning(fmt::format("{} '{}' failed: {}", request->warning, request->key, failure.what()));
    }
    request->done = true;
}

bool PresetPicture::Loading() const { return request_ && !request_->done; }

void PresetPicture::Clear() {
    show_(nullptr);
    Drop();
}

void PresetPicture::Drop() {
    if (const auto request = std::exchange(request_, nullptr)) request->cancel.Request();
}

}  // namespace game
