#include "game/framework/ui/screens/new_content_popup.h"

#include <fmt/format.h>

#include "engine/render/video.h"
#include "engine/scene/instantiate.h"
#include "engine/types/type.h"
#include "engine/ui/canvas/controls.h"
#include "engine/ui/canvas/graphic.h"
#include "game/framework/localization/localized_text.h"

using namespace engine;

namespace game {

using NewContentPopup = NewContentMultiPageVideoPreviewPopupUI;

static void Write(canvas::Label& label, std::string text) {
    if (auto* const translated = label.Get<LocalizedText>()) translated->Set(std::move(text));
    else label.text = std::move(text);
}

void NewContentPageUI::Initialize(std::string title, std::string description, std::string_view video) {
    Write(*titleLabel, std::move(title));
    Write(*descriptionLabel, std::move(description));
    if (videoPlayer) videoPlayer->file = video;
}
void NewContentPageUI::OnEnable() {
    if (actionButton) actionButton->Select();
}

void NewContentPageUI::SetupNextButton(SceneObject& nextPage) {
    Write(*buttonLabel, "Next");
    SetupDoneButton([this, next = Ref(&nextPage)] {
        Log::Info("Next");
        Destroy(&GetObject());
        next->SetActive(true);
    });
}
void NewContentPageUI::SetupDoneButton(std::function<void()> call) { actionButton->clicked.Add(std::move(call)).Forget(); }

NewContentPopup* NewContentPopup::Create(const AssetKey& key, std::function<void()> done, std::function<void()> closed) {
    auto* popup = UI::Create<NewContentPopup>(key);
    if (!popup) return nullptr;
    popup->OnUIDestroyed(std::move(closed));
    if (popup->pagesUI_.empty()) popup->GeneratePages();
    const auto& pages = popup->pagesUI_;
    if (pages.empty()) return popup;
    pages.front()->GetObject().SetActive(true);
    for (std::size_t i = 1; i < pages.size(); i++) pages[i - 1]->SetupNextButton(pages[i]->GetObject());
    pages.back()->SetupDoneButton([popup, done = std::move(done)] {
        if (done) done();
        popup->Destroy();
    });
    return popup;
}

void NewContentPopup::GeneratePages() {
    for (const auto& page : std::exchange(pagesUI_, {}))
        if (page) DestroyNow(&page->GetObject());
    if (newContentPages.empty()) return Log::Error("[NEWCONTENT_MULIPAGE] pages array is empty", this);
    for (const NewContentPage& record : newContentPages) {
        NewContentPageUI& page = Instantiate(*pageItem, pageHolder.Get());
        page.SetName(fmt::format("Page {0}", pagesUI_.size() + 1));
        page.Initialize(record.title, record.description, record.video);
        page.GetObject().SetActive(pagesUI_.empty());
        pagesUI_.push_back(&page);
    }
    pagesUI_.front()->actionButton->Select();
    Log::Info("[NEWCONTENT_MULIPAGE] pages generated");
}

void NewContentPageUI::Describe(Type<NewContentPageUI>& t) {
    t.Name("NewContentPageUI").Base<Behaviour>();
    t.Field("titleLabel", &NewContentPageUI::titleLabel);
    t.Field("descriptionLabel", &NewContentPageUI::descriptionLabel);
    t.Field("buttonLabel", &NewContentPageUI::buttonLabel);
    t.Field("actionButton", &NewContentPageUI::actionButton);
    t.Field("videoPlayer", &NewContentPageUI::videoPlayer);
}
void NewContentPopup::NewContentPage::Describe(Type<NewContentPage>& t) {
    t.Name("NewContentMultiPageVideoPreviewPopupUI+NewContentPage");
    t.Field("title", &NewContentPage::title);
    t.Field("description", &NewContentPage::description);
    t.Field("video", &NewContentPage::video);
}
void NewContentPopup::Describe(Type<NewContentPopup>& t) {
    t.Name("NewContentMultiPageVideoPreviewPopupUI").Base<UI>();
    t.Field("pageHolder", &NewContentPopup::pageHolder);
    t.Field("pageItem", &NewContentPopup::pageItem);
    t.Field("newContentPages", &NewContentPopup::newContentPages);
    t.Field("pagesUI", &NewContentPopup::pagesUI_);
}

}  // namespace game
