#pragma once

#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "engine/core/task.h"

namespace game {

// Called by the provider that shows an advert; not at all when none is shown. Reward only on success.
using AdvertsCallback = std::function<void(bool success, float value, std::string_view rewardType)>;

// One unit of an advert network.
class IAdProvider {
public:
    virtual ~IAdProvider() = default;
    virtual bool IsReady() const = 0;
    virtual bool IsLoading() const = 0;
    virtual bool IsRewarded() const = 0;
    virtual bool IsSupported(std::string_view key) const = 0;
    virtual void Load() = 0;
    virtual engine::Task<bool> Show(AdvertsCallback) = 0;
};

// Adverts over the whole screen, by key: "interstitial" between two modes; "repair", "double_earnings", "skip_level" and
// "extend_time" for a reward. No network serves this platform, so none is ever ready: ask before you offer one.
//     if (co_await CurrentAdverts().Show("repair", true)) Repair();
class IAdverts {
public:
    virtual ~IAdverts() = default;
    virtual bool IsReady(std::string_view key) const = 0;
    virtual void Load(std::string_view key) = 0;
    virtual engine::Task<bool> Show(std::string key, bool isRewarded, AdvertsCallback = {}) = 0;  // true: seen to its end
};

// Hands each request to the first provider that serves its key, and keeps interstitials as far apart as the remote
// configuration says.
class Adverts final : public IAdverts, public std::enable_shared_from_this<Adverts> {
public:
    explicit Adverts(std::vector<std::shared_ptr<IAdProvider>> providers = {}) : adProviders_(std::move(providers)) {}

    bool IsReady(std::string_view key) const override { return Ready(key) != nullptr; }
    void Load(std::string_view key) override;
    engine::Task<bool> Show(std::string key, bool isRewarded, AdvertsCallback = {}) override;

private:
    std::shared_ptr<IAdProvider> Ready(std::string_view key) const;
    double SinceLastShown() const;  // seconds

    std::vector<std::shared_ptr<IAdProvider>> adProviders_;
    std::optional<double> lastShown_;  // real time
};

namespace AdvertPlatformFactory {
std::shared_ptr<IAdverts> Create();
}

IAdverts& CurrentAdverts();  // that of the Context; binds the factory's when nobody has bound one

}  // namespace game
