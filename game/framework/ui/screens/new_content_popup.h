#pragma once

#include <functional>
#include <string>
#include <vector>

#include "game/framework/ui/user_interface.h"

namespace engine {
class VideoPlayer;
}

// Pages that show what is new in a release.
namespace game {

class NewContentPageUI final : public engine::Behaviour {
public:
    engine::Ref<canvas::Label> titleLabel, descriptionLabel, buttonLabel;
    engine::Ref<canvas::Button> actionButton;
    engine::Ref<engine::VideoPlayer> videoPlayer;

    void Initialize(std::string title, std::string description, std::string_view video);
    void SetupNextButton(engine::SceneObject& nextPage);  // `nextPage` replaces this page
    void SetupDoneButton(std::function<void()>);

    void OnEnable() override;
    static void Describe(engine::Type<NewContentPageUI>&);
};

class NewContentMultiPageVideoPreviewPopupUI final : public UI {
public:
    struct NewContentPage {
        std::string title, description, video;

        static void Describe(engine::Type<NewContentPage>&);
    };

    engine::Ref<engine::Transform> pageHolder;
    engine::Ref<NewContentPageUI> pageItem;
    std::vector<NewContentPage> newContentPages;

    // `done` runs after the last page, `closed` whenever the popup closes. nullptr: there is no such template.
    static NewContentMultiPageVideoPreviewPopupUI* Create(const AssetKey&, std::function<void()> done,
                                                          std::function<void()> closed);

    int pagesLength() const { return int(pagesUI_.size()); }
    void GeneratePages();  // makes the pages from the records. Create calls it if the template has none

    static void Describe(engine::Type<NewContentMultiPageVideoPreviewPopupUI>&);

private:
    std::vector<engine::Ref<NewContentPageUI>> pagesUI_;
};

}  // namespace game
