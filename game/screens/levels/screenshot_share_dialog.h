#pragma once

#include "game/screens/levels/level_views.h"

namespace game {

// A level's picture with its name, author, stars and plays, as it goes among the player's pictures.
class ScreenshotShareDialog final : public StoreDialog {
public:
    static ScreenshotShareDialog& Open(HeldLevel, std::string name);  // the level may be unsaved

    static void Describe(engine::Type<ScreenshotShareDialog>&);

private:
    void Fill() override;
    engine::Task<> Share();

    HeldLevel level_;
    std::string name_;
    ShownPicture picture_;
    engine::Task<> sharing_;
};

}  // namespace game
