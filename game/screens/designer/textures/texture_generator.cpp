#include "game/screens/designer/textures/texture_generator.h"

#include <fmt/format.h>

#include "engine/core/log.h"
#include "engine/types/type.h"
#include "engine/ui/doc/controls.h"
#include "game/framework/localization/language.h"
#include "game/framework/ui/dialogs/dialog_util.h"
#include "game/framework/ui/dialogs/scoped_spinner.h"
#include "game/framework/util/trim.h"
#include "game/online/backend/failures.h"
#include "game/online/generation/texture_client.h"
#include "game/screens/designer/prompts.h"

using namespace engine;

namespace game {

using Screen = AITextureGeneratorUI;

Promise<AITextureResult> Screen::CreateTexture(Order order) {
    bool created = false;
    auto& screen = Spawn<Screen>(&created);
    if (created)
        screen.tag_ = std::move(order.tag), screen.maskId_ = std::move(order.maskId), screen.plot_ = std::move(order.plot);
    if (order.preview) screen.previews_.push_back(std::move(order.preview));
    return screen.WaitForResult<AITextureResult>();
}

void Screen::Fill() {
    OnClick("generate-btn", [this] { OnGenerateButtonClick(); });
    OnClick("accept-btn", [this] { OnAcceptButtonClick(); });
    OnClick("cancel-btn", [this] { Close(); });
    WireValueChanged<float>(FindElement("temperature-slider"), [this](doc::Changed<float>&) { UpdateTemperatureLabel(); });
    Part("preview").Class(tag_);  // the preview repeats textures of the ground, but not of a sign
    UpdateTemperatureLabel();
    loadingHistory_ = LoadHistory();
    UpdateUIStates();
    Part<doc::TextField>("prompt-input").Focus();
}

void Screen::OnDestroy() {
    historyItems_.clear();
    StoreDialog::OnDestroy();
    if (!isAccepted_) Preview(nullptr);
}

void Screen::Preview(Texture* texture) const {
    for (const auto& preview : previews_) preview(texture);
}

// ---- What can be done now

void Screen::UpdateUIStates() const {
    Part("generate-btn").Enable(!isGenerating_);
    Part("prompt-input").Enable(!isGenerating_);
    Part("temperature-slider").Enable(!isGenerating_);
    Part("accept-btn").Enable(CanAccept());
    ShowPart("nothing-yet", !selectedTexture_);
}

bool Screen::CanAccept() const { return selectedTexture_ && wanted_ == selectedEvent_ && !isGenerating_; }

void Screen::UpdateTemperatureLabel() {
    Write("temperature-label", CreativityText(Part<doc::Slider>("temperature-slider").Value()));
}

// ---- Ordering a new texture

void Screen::OnGenerateButtonClick() {
    if (isGenerating_) return;
    auto& field = Part<doc::TextField>("prompt-input");
    const std::string prompt(Trim(field.Value()));
    if (!prompt.empty()) return void(StartRoutine(Generate(prompt)));
    field.Class("wanted");
    field.Focus();
    Root()->After(2000, [field = field.weak_from_this()] {
        if (const auto still = field.lock()) still->Class("wanted", false);
    });
}

Task<> Screen::Generate(std::string prompt) {
    if (!co_await SignIn()) {
        if (!IsGone() && HasBackend())  // the player has been told if there is none
            DialogUtil::ShowInfoDialog({"ai_texture_login_required", "Please log in to generate AI textures."});
        co_return;
    }
    isGenerating_ = true;
    UpdateUIStates();
    Response<Event> made;
    {
        const ScopedSpinner spinner(LanguageKey::None);
        made =
            co_await AITextureClient::CreateTexture({.prompt = std::move(prompt),
                                                     .tag = tag_,
                                                     .temperatureOverride = Part<doc::Slider>("temperature-slider").Value(),
                                                     .maskId = maskId_});
        if (!IsGone() && made.Success()) co_await SelectTexture(made.Value());
    }
    if (IsGone()) co_return;
    isGenerating_ = false;
    UpdateUIStates();
    if (made.Success()) {
        loadingHistory_ = LoadHistory();
        co_return;
    }
    const std::string why = ParseUtil::WhyFailed(made);
    if (why.contains("SAFETY_BLOCKED") || why.contains("PROMPT_BLOCKED"))
        DialogUtil::ShowInfoDialog({"ai_texture_safety_notice",
                                    "AI Safety Notice\n\nYour prompt was blocked by AI safety filters.\n\nPlease try a "
                                    "different prompt."});
    else
        DialogUtil::ShowReportableError(
            LanguageKey("ai_texture_failed", "Failed to generate texture:\n\n{0}").With(why), made,
            fmt::format("AITextureClient.CreateTexture failed; tag {}, mask {}", tag_, maskId_.empty() ? "none" : maskId_));
}

// ---- Earlier textures

Task<> Screen::LoadHistory() {
    if (tag_.empty()) co_return;
    const auto events = co_await AITextureClient::GetHistoryByTag(tag_, 20);
    if (IsGone()) co_return;
    if (!events.Success()) {
        Log::Warning("[AITextureGeneratorUI] Failed to load history: " + ParseUtil::WhyFailed(events));
        co_return;
    }
    historyItems_.clear();
    auto& list = Part<doc::ScrollView>("history");
    for (const Event& event : events.Value()) {
        historyItems_.push_back(std::make_unique<TextureHistoryItem>(
            list.Content(), event, [this](Event chosen) { selecting_ = SelectTexture(std::move(chosen)); }));
        historyItems_.back()->SetSelected(wanted_ && wanted_->Id() == event->Id());
    }
    ShowPart("history-caption", !historyItems_.empty());
    list.ScrollTo({});
}

void Screen::Want(Event event) {
    wanted_ = std::move(event);
    for (const auto& item : historyItems_) item->SetSelected(wanted_ && item->TextureEvent()->Id() == wanted_->Id());
    UpdateUIStates();
}

// Only the texture that was asked for last is shown.
Task<> Screen::SelectTexture(Event event) {
    Want(event);
    const auto loaded = co_await AITextureClient::LoadTexture(event, plot_);
    if (IsGone() || wanted_ != event) co_return;
    const auto& texture = loaded.Value();
    if (!texture) {
        Log::Warning("[AITextureGeneratorUI] Failed to load texture: " + ParseUtil::WhyFailed(loaded));
        if (!AITextureClient::HasRoomFor(plot_))
            DialogUtil::ShowInfoDialog(
                {"ai_texture_no_room", "There is no room here for more textures in words. Use one that is here already."});
        co_return Want(selectedEvent_);
    }
    Preview(texture.Resource());
    Part("preview").Inline().BackgroundImage(doc::Picture(texture.Resource()));
    selectedTexture_ = texture;
    selectedEvent_ = event;
    if (!event->userPrompt().empty()) Part<doc::TextField>("prompt-input").SetQuietly(event->userPrompt());
    UpdateUIStates();
}

void Screen::OnAcceptButtonClick() {
    if (!CanAccept()) return;
    isAccepted_ = true;
    SetResult(AITextureResult{true, selectedTexture_, selectedEvent_});
    Close();
}

void Screen::Describe(Type<Screen>& t) { t.Name("AITextureGeneratorUI").Base<StoreDialog>(); }

}  // namespace game
