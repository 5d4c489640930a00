#pragma once

#include "game/framework/core/context.h"
#include "game/shell/services/adverts.h"

namespace game {

// An advert that is always there.
struct TestAdvert : IAdProvider, std::enable_shared_from_this<TestAdvert> {
    TestAdvert(std::string key, bool rewarded) : key(std::move(key)), rewarded(rewarded) {}

    std::string key;
    bool rewarded, watched = true;
    int loads = 0;

    bool IsReady() const override { return true; }
    bool IsLoading() const override { return false; }
    bool IsRewarded() const override { return rewarded; }
    bool IsSupported(std::string_view asked) const override { return asked == key; }
    void Load() override { loads++; }
    engine::Task<bool> Show(AdvertsCallback) override { co_return watched; }
};

// Makes one the game's only advert, as long as this lives.
struct BoundAdvert {
    BoundAdvert(std::string key, bool rewarded) : unit(std::make_shared<TestAdvert>(std::move(key), rewarded)) {
        Context::Current().Bind<IAdverts>(std::make_shared<Adverts>(std::vector<std::shared_ptr<IAdProvider>>{unit}));
    }
    ~BoundAdvert() { Context::Current().Bind<IAdverts>(AdvertPlatformFactory::Create()); }

    std::shared_ptr<TestAdvert> unit;
};

}  // namespace game
