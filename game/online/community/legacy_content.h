#pragma once

#include <map>

#include "game/framework/ui/binding/data_binding.h"
#include "game/online/community/content.h"

namespace game {

// Content that is built into the game, so that lists can show it together with players' content. Modules give it more to
// show:
//     level->BindModule<ILockedForClient>(std::make_shared<LockedForClientImpl>(true));
class LegacyGameContent final : public std::enable_shared_from_this<LegacyGameContent>,
                                public ICommunityContent,
                                public IOwnerManageableContent,
                                public IModuleBindings {
public:
    explicit LegacyGameContent(engine::Value state = {}, std::string title = {}, std::string ownerUsername = {})
        : state(std::move(state)), title(std::move(title)), ownerUsername(std::move(ownerUsername)) {}

    const engine::Value state;  // what it stands for: a level's entry in the catalogue
    std::string title, ownerUsername;
    engine::Parse::Map metadata;

    template <class T> void BindModule(const std::shared_ptr<T>& module) {
        modules_[&engine::RecordOf<T>()] = engine::ValueOf(module);
    }
    template <class T> std::shared_ptr<T> TryGetModule() const {
        return engine::SharedOf<T>(TryGetModule(engine::RecordOf<T>()));
    }
    engine::Value TryGetModule(const engine::TypeRecord&) const override;

    std::string ContentObjectID() const override { return {}; }
    std::string Title() const override { return title; }
    std::string Description() const override { return {}; }
    float Rating() const override { return 0; }
    std::string OwnerUserID() const override { return {}; }
    std::string OwnerUsername() const override { return ownerUsername; }

    PublishedContentStateFlags PublishState() const override { return PublishedContentStateFlags::None; }
    engine::Task<Response<>> Delete(engine::Cancel) override;  // this and the next function always fail
    engine::Task<Response<>> SetHidden(bool, engine::Cancel) override;

    static void Describe(engine::Type<LegacyGameContent>&);

private:
    engine::Parse::Data FindMetadata(std::string_view key) const override { return metadata[key]; }

    std::map<const engine::TypeRecord*, engine::Value> modules_;
};

class LockedForClientImpl final : public std::enable_shared_from_this<LockedForClientImpl>, public ILockedForClient {
public:
    explicit LockedForClientImpl(bool isLocked = false) : isLocked(isLocked) {}

    bool isLocked;
    bool IsLocked() const override { return isLocked; }

    static void Describe(engine::Type<LockedForClientImpl>&);
};

class PreviewImageSourceImpl final : public std::enable_shared_from_this<PreviewImageSourceImpl>,
                                     public IPreviewImageSource {
public:
    explicit PreviewImageSourceImpl(engine::Texture* texture = nullptr) : texture(texture) {}

    engine::Ref<engine::Texture> texture;  // owned by somebody else, who also destroys it
    engine::Task<Response<Image>> GetImageAsync(engine::Cancel) override;

    static void Describe(engine::Type<PreviewImageSourceImpl>&);
};

}  // namespace game
