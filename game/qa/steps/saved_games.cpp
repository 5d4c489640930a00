//     damage save            stores a save that can't be read, as if the player had just made it by hand

#include "engine/core/tour.h"
#include "game/framework/platform/native_platform.h"

using namespace engine;

namespace game {
namespace {

Task<> UploadDamagedSave(std::vector<std::string>) {
    if (!co_await NativePlatform::ofGame->SaveToCloud(Bytes(1000), {}, "MANUAL_SAVE_damaged"))
        throw Error("Nothing was saved");
}

const TourStep damaged{"damage save", &UploadDamagedSave};

}  // namespace
}  // namespace game
