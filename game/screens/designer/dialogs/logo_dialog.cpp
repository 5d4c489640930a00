#include "game/screens/designer/dialogs/logo_dialog.h"

#include "engine/assets/assets.h"
#include "engine/core/date_time.h"
#include "engine/core/error.h"
#include "engine/types/type.h"
#include "engine/ui/doc/markup.h"
#include "game/framework/localization/document_texts.h"
#include "game/framework/localization/language.h"
#include "game/framework/ui/dialogs/dialog_util.h"
#include "game/online/generation/livery_client.h"
#include "game/screens/designer/references/gallery.h"
#include "game/screens/designer/references/picture_edits.h"
#include "game/screens/designer/references/reference_crop_overlay.h"

using namespace engine;

namespace game {

using Dialog = AILogoGenerationDialog;

static constexpr const char* ReferenceUrlContextKey = "referenceImageUrl";
static constexpr int MaxReferenceEdge = 1024;
static const LanguageKey kAttach{"ai_logo_attach_or_custom",
                                 "Attach an image, or switch to CUSTOM DESIGN to generate from the presets."};
static const LanguageKey kUploadFailed{"ai_logo_image_upload_failed",
                                       "Couldn't upload that image. Check your connection and try again."};

void Dialog::BuildExtras(doc::Element& root) {
    const auto prompt = root.Find<doc::TextField>("prompt-input");
    if (!prompt || !config_.context) return;
    prompt->SetQuietly((*config_.context)[LogoTextContextKey].Text());
    prompt->Enable(false);
    ShowPart("prompt-type-toggle", false);

    const auto extras = root.Find("extras");
    Assets::Load<doc::Markup>("UI/designer/LogoUpload")->CloneInto(*extras);
    LocalizeTree(*extras);
    Click("custom-design-tab", [this] { SelectTab(false); });
    Click("upload-tab", [this] { SelectTab(true); });
    Click("attachment-drop", [this] {
        if (picking_.Done()) picking_ = OpenImagePicker();
    });
    Click("attachment-clear", [this] { ClearReference(); });
    config_.prepareDispatchAsync = [self = Ref(this)]() -> Task<> { return self ? self->WaitForUpload() : Task<>(); };
    SelectTab(false);
}

void Dialog::OnUnwire() {
    AIGenerationDialog::OnUnwire();
    Destroy(referenceTexture_.Get());
}

void Dialog::SelectTab(bool upload) {
    uploadTabActive_ = upload;
    Part("custom-design-tab")->Class("active-tool", !upload);
    Part("upload-tab")->Class("active-tool", upload);
    ShowPart("pill-container", !upload);
    ShowPart("upload-panel", upload);
}

// ---- A picture of the player's own

void Dialog::ShowReference() const {
    const bool has(referenceTexture_);
    Part("attachment-preview")->Inline().BackgroundImage(doc::Picture(referenceTexture_.Get()));
    ShowPart("attachment-preview", has);
    ShowPart("attachment-clear", has);
    ShowPart("attachment-empty", !has);
}

void Dialog::ClearReference() {
    uploading_.Stop();
    Destroy(std::exchange(referenceTexture_, nullptr).Get());
    referenceUrl_.clear();
    ShowReference();
}

Task<> Dialog::OpenImagePicker() {
    const Ref self = this;
    constexpr std::size_t kLargest = 10'485'760;  // bytes
    const Ref<Texture> picked = co_await GalleryImageLoader::Pick({"ai_logo_select_image", "Select Logo Image"}, kLargest);
    if (!picked) co_return;
    const auto cut = co_await AIReferenceCropOverlay::Cut(picked);
    Destroy(picked.Get());
    if (!self || !IsWired() || !cut) co_return;
    ClearReference();
    Image picture = ScaledToFit(*cut, MaxReferenceEdge);
    referenceTexture_ = &TextureOf("logo_reference", picture);
    ShowReference();
    uploading_ = UploadReference(std::move(picture));
}

Task<> Dialog::UploadReference(Image picture) {
    co_await Upload(std::move(picture));
    if (referenceUrl_.empty())
        DialogUtil::ShowReportableError(kUploadFailed, std::exception_ptr(),
                                        "Logo reference upload: SaveFileResilientAsync returned false");
}

Task<> Dialog::Upload(Image picture) {
    const auto file = co_await ZOZizizaClient::SaveFileResilientAsync(
        "logo_ref_" + std::to_string(DateTime::Now().ticks) + ".png", WritePng(picture), "image/png");
    if (file) referenceUrl_ = file->url;
}

// ---- What is sent

bool Dialog::ValidateGeneratePrompt(const std::string&) {
    if (!uploadTabActive_ || referenceTexture_) return true;
    ShowInfo(Language::GetTranslation(kAttach));
    return false;
}

Task<> Dialog::WaitForUpload() {
    if (!uploadTabActive_) co_return;
    while (!uploading_.Done()) co_await NextFrame(Life());
    if (!referenceTexture_) throw Error(Language::GetTranslation(kAttach));
    if (referenceUrl_.empty()) uploading_ = Upload(referenceTexture_->Pixels());  // the first try has failed
    while (!uploading_.Done()) co_await NextFrame(Life());
    if (referenceUrl_.empty()) throw Error(Language::GetTranslation(kUploadFailed));
}

// Sends the player's own picture in place of the chosen options.
void Dialog::BeforeDispatch(Parse::Map& pills, Parse::Map& context) {
    context.Remove(ReferenceUrlContextKey);
    if (!uploadTabActive_) return;
    context.Set(ReferenceUrlContextKey, referenceUrl_);
    for (const OptionPills::Group& group : pills_.Groups()) pills.Remove(group.Key);
}

void Dialog::Describe(Type<Dialog>& t) { t.Name("AILogoGenerationDialog").Base<AIGenerationDialog>(); }

}  // namespace game
