#pragma once

#include "engine/core/maths.h"
#include "engine/render/image.h"
#include "game/framework/util/random_id.h"
#include "game/online/backend/cloud_func_options.h"
#include "game/online/backend/parse_user.h"
#include "game/online/community/content.h"
#include "game/online/community/paged_query.h"

namespace game {

// A pack of objects that a player exported from one level, to import it into others. Only its owner sees it.
class CommunityLevelProp final : public engine::Parse::Record,
                                 public ICommunityContent,
                                 public IOwnerManageableContent,
                                 public IPreviewImageSource {
public:
    using Held = std::shared_ptr<CommunityLevelProp>;

    // Only used by Save.
    engine::Bytes dataBytes;
    std::optional<engine::Image> screenshotLocal;
    // The id that a pack gives itself. If the answer to its upload is lost, the server recognises it by this
    const std::string ownId = RandomId();

    const std::string& Name() const { return (*this)["Name"].Text(); }
    std::shared_ptr<ParseUser> Owner() const { return (*this)["Owner"].As<ParseUser>(); }
    std::optional<engine::Parse::File> Data() const { return (*this)["Data"].To<engine::Parse::File>(); }

    // From where its picture was taken: metres from the pack's middle, and degrees.
    std::optional<engine::Vec3> CameraOffset() const;
    std::optional<engine::Vec3> CameraRotation() const;
    float CameraFOV() const { return float((*this)["CameraFOV"].Number()); }
    void SetCameraTransform(engine::Vec3 cameraPosition, engine::Quat cameraRotation, float fov, engine::Vec3 groupCenter);
    void SetScreenshot(const engine::Texture&);

    // Gives the server's record and doesn't change this object. Throws ArgumentError without dataBytes.
    engine::Task<Response<Held>> Save(CloudFuncOptions = {}, engine::Cancel = {}) const;
    engine::Task<Response<>> Rename(std::string newName, engine::Cancel = {});

    std::string ContentObjectID() const override { return Id(); }
    std::string Title() const override { return Name(); }
    std::string Description() const override { return {}; }
    float Rating() const override { return 0; }
    std::string OwnerUserID() const override { return Owner() ? Owner()->Id() : ""; }
    std::string OwnerUsername() const override { return Owner() ? Owner()->Name() : ""; }
    PublishedContentStateFlags PublishState() const override { return PublishedContentStateFlags::CanBeDeleted; }
    engine::Task<Response<>> Delete(engine::Cancel) override;
    engine::Task<Response<>> SetHidden(bool, engine::Cancel) override;  // always fails
    engine::Task<Response<Image>> GetImageAsync(engine::Cancel) override;

    static void Describe(engine::Type<CommunityLevelProp>&);

private:
    engine::Parse::Data FindMetadata(std::string_view) const override { return {}; }
};

// The packs of who is signed in.
class PropQuery final : public IPagedQuery<Content> {
public:
    std::string searchFilter;

    engine::Task<Response<PagedResult<Content>>> Q(PageToken cursor, int size, engine::Cancel = {},
                                                   ErrorDisplayOptions = ErrorDisplayOptions::None) override;
};

}  // namespace game
