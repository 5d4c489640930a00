#include <fmt/format.h>

#include "game/framework/ui/dialogs/dialog_util.h"
#include "game/online/community/content_base.h"
#include "game/online/community/views/content_browser.h"

namespace game {

using namespace engine;

// An invented level, whose picture shows a sky over a ground.
class SampleLevel final : public CommunityLevelBase, public IPreviewImageSource {
public:
    explicit SampleLevel(int number = 0) : number_(number) {
        SetName(fmt::format("Arena {}", number + 1));
        SetAsServer("AverageRating", number * 7 % 11 / 2.0);
    }

    Task<Response<Image>> GetImageAsync(Cancel) override {
        const auto shade = [&](int base, int step) { return std::byte(base + number_ * step % 70); };
        const std::byte opaque{255};
        const engine::Image pixels{
            1,
            2,
            Format::Colour,
            {shade(110, 23), shade(70, 11), shade(30, 5), opaque, shade(60, 31), shade(110, 17), shade(170, 13), opaque}};
        Texture& picture = Texture::Create(Name(), std::span(&pixels, 1));
        picture.SetWrapping(Wrap::Clamp);
        co_return Image::FromManagedResource(&picture, [](Texture* shown) { Destroy(shown); });
    }

    static void Describe(Type<SampleLevel>& t) {
        t.Name("SampleLevel").Base<CommunityLevelBase>().Base<IPreviewImageSource>();
    }

private:
    int number_;
};

// The browser of community content, without a backend. Stands in scenes/gallery/browser.
class BrowserGallery final : public Behaviour {
public:
    void OnStart() override {
        auto& browser = *Get<CommunityContentBrowser>();
        picking_ = browser.onContentSelected.Add(
            [](const Content& level) { DialogUtil::ShowInfoDialog(LanguageKey::Raw("Picked " + level->Title())); });
        browser.SetQuery(std::make_shared<Samples>());
    }

    static void Describe(Type<BrowserGallery>& t) { t.Name("BrowserGallery").Base<Behaviour>(); }

private:
    struct Samples final : LocalPagedQuery<Content> {
        int Count() const override { return 100; }
        Task<std::vector<Content>> Query(int offset, int count, Cancel) override {
            std::vector<Content> page;
            for (int i = 0; i < count; i++) page.push_back(std::make_shared<SampleLevel>(offset + i));
            co_return page;
        }
    };

    Subscription picking_;
};

}  // namespace game
