#include "game/shell/services/adverts.h"

#include <fmt/format.h>
#include <algorithm>

#include "engine/core/log.h"
#include "engine/core/maths.h"
#include "engine/core/time.h"
#include "game/framework/core/context.h"
#include "game/shell/services/remote_config.h"

using namespace engine;
namespace Remote = game::FirebaseRemoteConfigUtility;

namespace game {

static constexpr double kPreloadLead = 90;  // seconds before an interstitial may be shown

std::shared_ptr<IAdProvider> Adverts::Ready(std::string_view key) const {
    const auto found =
        std::ranges::find_if(adProviders_, [key](const auto& unit) { return unit->IsSupported(key) && unit->IsReady(); });
    return found == adProviders_.end() ? nullptr : *found;
}

double Adverts::SinceLastShown() const { return lastShown_ ? Time::Real() - *lastShown_ : kInfinity; }

void Adverts::Load(std::string_view key) {
    const auto first = std::ranges::find_if(adProviders_, [key](const auto& unit) { return unit->IsSupported(key); });
    if (first == adProviders_.end()) return;
    if (!(*first)->IsRewarded() && SinceLastShown() < Remote::interstitialAdvertInterval - kPreloadLead) {
        Log::Info(fmt::format(
            "[ADVERTS] Skipping interstitial preload for '{}' — {:.0f}s since last shown, cadence gate still closed", key,
            SinceLastShown()));
        return;
    }
    Log::Info(fmt::format("Attempting to load advert: {}", key));
    for (const auto& unit : adProviders_)
        if (unit->IsSupported(key) && !unit->IsLoading()) unit->Load();
}

Task<bool> Adverts::Show(std::string key, bool isRewarded, AdvertsCallback callback) {
    if (!isRewarded && SinceLastShown() < Remote::interstitialAdvertInterval) co_return false;
    const std::shared_ptr<IAdProvider> provider = Ready(key);
    if (!provider) {
        Log::Info("[ADVERTS] Advert failed to show");
        co_return false;
    }
    const bool shown = co_await provider->Show(std::move(callback));
    if (shown && (!isRewarded || Remote::interstitialExtendOnRewarded)) lastShown_ = Time::Real();
    Log::Info(shown ? "[ADVERTS] Advert reward earned"
                    : "[ADVERTS] Advert provider was ready but reward not earned (skipped, failed to display, or ad type "
                      "does not grant reward)");
    co_return shown;
}

std::shared_ptr<IAdverts> AdvertPlatformFactory::Create() { return std::make_shared<Adverts>(); }

IAdverts& CurrentAdverts() {
    Context& context = Context::Current();
    if (!context.IsBound<IAdverts>()) context.Bind<IAdverts>(AdvertPlatformFactory::Create());
    return *context.Get<IAdverts>();
}

}  // namespace game
