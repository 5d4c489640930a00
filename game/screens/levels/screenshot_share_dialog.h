#pragma once

#include "game/screens/levels/level_views.h"

namespace game {

// A level's picture with its name, author, stars and plays, to be saved among the player's pictures.
class ScreenshotShareDialog final : public StoreDialog {
public:
    static ScreenshotShareDialog& Open(HeldLevel, std::string name);  // the level need not be saved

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
