// Lets tours look at what the game does not show by itself yet.
//     show helper notification      also: terms, splash, vignette, thumbnail (into the folder of saved games)

#include "game/shell/helpers/debug_screens.h"
#include "engine/assets/assets.h"
#include "engine/core/tour.h"
#include "engine/render/camera.h"
#include "engine/scene/scene_object.h"
#include "game/framework/platform/cloud_save_utility.h"
#include "game/framework/platform/native_platform.h"
#include "game/framework/ui/screen_effects.h"
#include "game/screens/settings/privacy.h"
#include "game/shell/notifications/notifications_manager.h"

using namespace engine;

namespace game {
namespace {

Task<> SaveWithThumbnail() {
    const std::optional<Bytes> picture = co_await CloudSaveUtility::CaptureThumbnailPngAsync(270);
    if (!picture || !co_await NativePlatform().SaveToCloud(*picture, *picture, "Tour")) throw Error("Nothing was saved");
}

Task<> ShowHelper(std::vector<std::string> words) {
    const std::string name = words.size() == 1 ? words[0] : "";
    if (name == "notification") StandaloneNotificationUI::ShowNotification("Gravelmaw", "Your truck upgrades are ready!");
    else if (name == "splash") Splash::Show().Forget();
    else if (name == "vignette") Camera::Main()->GetObject().Add<PostProcessVignetting>().intensity = 3;
    else if (name == "thumbnail") co_await SaveWithThumbnail();
    else if (name == "terms") {
        Config::Get<PrivacyConfig>().privacyUrl = "https://example.org/privacy";
        Assets::Instantiate("UI/TermsConfirmationMenu");
    } else throw ArgumentError("Say the name of a helper");
}

const TourStep showHelper{"show helper", &ShowHelper};

}  // namespace
}  // namespace game
