#pragma once

#include <functional>
#include <map>
#include <memory>
#include <set>
#include <string>

#include "engine/render/texture.h"
#include "game/framework/core/response.h"

namespace game::overlays {

// The frames of an animated picture in one texture, row by row from the upper left.
struct StickerFrames {
    engine::Ref<engine::Texture> texture;
    int frames = 1, cols = 1, rows = 1;
    float fps = 0;
    int border = 0;  // pixels inside each cell
};

// Returns a sheet of frames that the overlay layer then owns.
using StickerResolver = std::function<engine::Task<Response<StickerFrames>>(std::string media, engine::Cancel)>;
void RegisterStickerSource(std::string prefix, StickerResolver);
bool IsSticker(std::string_view media);  // false: `media` names an imported picture

engine::Texture* BuiltInLogo(std::string_view id);  // nullptr: there is none

// The logos, pictures and stickers of one replay. What is asked for the first time starts to load, and is missing until
// Version changes. What has failed is not tried again.
class Pictures {
public:
    // `guest`: the replay comes from another player, so its pictures may not be on this machine.
    Pictures(bool guest, const std::string& leagueLogoUrl);
    Pictures(const Pictures&) = delete;
    ~Pictures();

    engine::Texture* LogoFor(const std::string& logo);
    const StickerFrames* Media(const std::string& id);  // a picture is a sheet of one frame
    void KeepOnly(const std::set<std::string>& ids);

    int Version() const { return store_->version; }
    bool Loading() const { return store_->loading > 0; }
    int MissingStickers() const;  // how many stickers couldn't be loaded; only valid once nothing is loading

private:
    using Load = std::function<engine::Task<Response<StickerFrames>>()>;

    // Shared with the loads, which may outlive this object.
    struct Store {
        std::map<std::string, StickerFrames> sheets;  // without a texture: it is loading, or has failed
        int loading = 0, version = 0;

        ~Store();
    };

    void Request(const std::string& id, Load);
    static engine::Task<> Receive(std::shared_ptr<Store>, std::string id, Load);
    const StickerFrames* Loaded(const std::string& id) const;

    bool guest_;
    std::shared_ptr<Store> store_ = std::make_shared<Store>();
    engine::CancelSource end_;
};

}  // namespace game::overlays
