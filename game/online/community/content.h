#pragma once

#include <memory>
#include <string>
#include <string_view>

#include "engine/core/flags.h"
#include "engine/render/texture.h"
#include "engine/types/record.h"
#include "game/framework/assets/resource_handle.h"
#include "game/framework/core/response.h"
#include "game/online/backend/request/conversion.h"

// Interfaces with which browsers and displays show a level, a pack of props or a livery. Content is held by std::shared_ptr.
// Bindings find an interface through the registry, so a class names in its Describe each one that it adds:
//     t.Name("PublishedLevel").Base<CommunityLevelBase>().Base<IPreviewImageSource>();
namespace game {

class IOwnedByUser {
public:
    virtual ~IOwnedByUser() = default;
    virtual std::string OwnerUserID() const = 0;  // empty: it belongs to nobody
    virtual std::string OwnerUsername() const = 0;

    static void Describe(engine::Type<IOwnedByUser>&);
};

class ICommunityContent : public IOwnedByUser {
public:
    virtual std::string ContentObjectID() const = 0;  // empty: built into the game
    virtual std::string Title() const = 0;
    virtual std::string Description() const = 0;
    virtual float Rating() const = 0;  // the average; 0: not rated

    template <class T> T GetMetadata(std::string_view key, T otherwise = {}) const {
        const engine::Parse::Data value = FindMetadata(key);
        return value ? Conversion::ConvertTo<T>(value).value_or(otherwise) : otherwise;
    }

    static void Describe(engine::Type<ICommunityContent>&);

protected:
    virtual engine::Parse::Data FindMetadata(std::string_view key) const = 0;
};
using Content = std::shared_ptr<ICommunityContent>;

enum class PublishedContentStateFlags { None = 0, Published = 1, CanBeDeleted = 2, CanBeHidden = 4, Hidden = 8 };
constexpr void AreFlags(PublishedContentStateFlags) {}
using engine::operator|;

// For classes that also implement ICommunityContent.
class IOwnerManageableContent {
public:
    virtual ~IOwnerManageableContent() = default;
    virtual PublishedContentStateFlags PublishState() const = 0;
    virtual engine::Task<Response<>> Delete(engine::Cancel) = 0;
    virtual engine::Task<Response<>> SetHidden(bool hidden, engine::Cancel) = 0;

    static void Describe(engine::Type<IOwnerManageableContent>&);
};

class ILockedForClient {
public:
    virtual ~ILockedForClient() = default;
    virtual bool IsLocked() const = 0;  // whether this player can't use it yet

    static void Describe(engine::Type<ILockedForClient>&);
};

class IPreviewImageSource {
public:
    using Image = ResourceHandle<engine::Texture>;

    virtual ~IPreviewImageSource() = default;
    virtual engine::Task<Response<Image>> GetImageAsync(engine::Cancel) = 0;

    static void Describe(engine::Type<IPreviewImageSource>&);
};

}  // namespace game
