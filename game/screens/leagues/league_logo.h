#pragma once

#include "game/online/levels/leagues/level_group.h"
#include "game/screens/levels/level_views.h"

namespace game {

std::shared_ptr<IPreviewImageSource> LogoSource(engine::Parse::File);

// The logo of a league beside its name. Its owner has one made from that name; it is uploaded at once, and saved with the league.
class LeagueLogo : public std::enable_shared_from_this<LeagueLogo> {
public:
    LeagueLogo(doc::Image& image, std::shared_ptr<LevelGroup> league);

    void Design(const std::string& name, std::function<void()> changed);
    engine::Task<> Uploaded();  // or failed, as the player has been told. For whoever saves the league

private:
    engine::Task<> Upload(engine::Image);

    doc::Ptr<doc::Image> image_;
    std::shared_ptr<LevelGroup> league_;
    ShownPicture shown_;
    engine::Task<> upload_;
};

}  // namespace game
