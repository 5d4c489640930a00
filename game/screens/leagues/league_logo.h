#pragma once

#include "engine/render/render_texture.h"
#include "game/online/levels/leagues/level_group.h"
#include "game/screens/levels/level_views.h"

namespace game {

std::shared_ptr<IPreviewImageSource> LogoSource(engine::Parse::File);

// Shows a logo with a glow behind it, in an element that contains nothing else.
class ShownLogo {
public:
    ~ShownLogo();
    void Show(doc::Element& box, std::shared_ptr<IPreviewImageSource> logo) { picture_.Show(Prepare(box), std::move(logo)); }
    void Show(doc::Element& box, const engine::Image& logo) { picture_.Show(Prepare(box), logo); }

private:
    doc::Image& Prepare(doc::Element& box);

    ShownPicture picture_;
    engine::Ref<engine::RenderTexture> glow_;
};

// The logo of a league beside its name. Its owner has one made from that name; it is uploaded at once, and used when the league
// is saved.
class LeagueLogo : public std::enable_shared_from_this<LeagueLogo> {
public:
    LeagueLogo(doc::Element& box, std::shared_ptr<LevelGroup> league);

    void Design(const std::string& name, std::function<void()> changed);
    // Call it before the league is saved: it waits for the upload, and tries once more if that has failed. False: it has
    // failed again, and the player has been told.
    engine::Task<bool> Uploaded();
    engine::Task<bool>
    UploadedAgain();  // if the server doesn't know it any more. False: there is no new one, or it has failed

private:
    engine::Task<> Upload();

    doc::Ptr<doc::Element> box_;
    std::shared_ptr<LevelGroup> league_;
    ShownLogo shown_;
    bool isSent_ = false;  // the new one
    engine::Task<> upload_;
};

}  // namespace game
