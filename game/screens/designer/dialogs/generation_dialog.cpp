#include "game/screens/designer/dialogs/generation_dialog.h"

#include <algorithm>
#include <cmath>

#include "engine/core/log.h"
#include "engine/net/parse/query.h"
#include "engine/types/type.h"
#include "engine/ui/doc/controls.h"
#include "game/framework/localization/language.h"
#include "game/framework/localization/said.h"
#include "game/framework/ui/dialogs/builders.h"
#include "game/framework/ui/dialogs/dialog_util.h"
#include "game/framework/ui/drag_scroll_manipulator.h"
#include "game/framework/ui/menu_keys.h"
#include "game/online/generation/generic_client.h"
#include "game/online/generation/generic_images.h"
#include "game/screens/designer/generation_wait.h"
#include "game/screens/designer/prompt_type_toggle.h"
#include "game/screens/designer/prompts.h"
#include "game/shell/sound_manager.h"

using namespace engine;

namespace game {

using Dialog = AIGenerationDialog;

static std::string MessageOf(const std::exception_ptr& failure, const char* otherwise) {
    try {
        if (failure) std::rethrow_exception(failure);
    } catch (const std::exception& error) {
        std::string text = error.what();
        text = text.substr(0, text.find("\n[RAW]"));
        if (const std::size_t end = text.find("] "); text.starts_with('[') && end != text.npos) text.erase(0, end + 2);
        if (!text.empty()) return text;
    }
    return Said(otherwise);
}

// ---- The document

doc::PanelSettings* Dialog::CreatePanelSettings() { return &FrontEndPanel(PanelSortingOrder()); }

void Dialog::ShowPart(std::string_view name, bool shown) const {
    if (const auto part = Part(name)) {
        part->Class("hidden", !shown);
        if (!shown) part->Blur();
    }
}
void Dialog::Click(std::string_view button, std::function<void()> call) {
    WireClick(Part<doc::Button>(button), [call = std::move(call)] { SoundManager::Play("TAP"), call(); });
}

bool Dialog::WireUI(doc::Element& root) {
    const auto viewer = root.Find("viewer");
    if (!viewer || !root.Find("pill-container")) return false;
    const auto write = [&](const char* name, const std::string& text) {
        if (const auto label = root.Find<doc::Text>(name); label && !text.empty()) label->Set(text);
    };
    write("title", config_.displayName);
    write("accept-btn", !config_.acceptLabel.empty() ? config_.acceptLabel : config_.skipEditScreen ? Said("SHARE") : "");
    viewer->Class(config_.targetKey);
    for (const auto& [toggle, field] :
         {std::pair("prompt-type-toggle", "prompt-input"), {"refine-type-toggle", "refine-input"}})
        if (const auto types = root.Find<PromptTypeToggle>(toggle)) {
            types->BindAutoDetect(root.Find<doc::TextField>(field));
            types->Class("hidden", config_.targetKey == "poster");
        }
    if (const auto prompt = root.Find<doc::TextField>("prompt-input")) prompt->placeholder = config_.promptPlaceholder;
    for (const auto& list : root.FindAll<doc::ScrollView>()) DragScrollManipulator().AddTo(*list);

    Click("history-btn", [this] { OpenHistoryBrowser(); });
    Click("cancel-btn", [this] { OnCancelClicked(); });
    Click("generate-btn", [this] {
        const std::string prompt = Prompt("prompt-input");
        if (ValidateGeneratePrompt(prompt)) Run({prompt, ""});
    });
    Click("apply-btn", [this] {
        if (currentEvent_) Run({Prompt("refine-input"), currentEvent_->Id()});
    });
    Click("accept-btn", [this] { SaveAndClose(); });
    Click("assign-btn", [this] { Assign(); });
    Click("back-btn", [this] { screen_ == Screen::Edit ? SetScreen(Screen::Generate) : Close(); });
    for (const char* tool : {"brush", "eraser", "line"})
        Click(std::string(tool) + "-btn", [this, tool] { SelectTool(tool); });
    WireCallback<doc::GeometryChanged>(root.Find("viewer-column"), [this](doc::GeometryChanged&) { Relayout(); });

    if (!config_.skipEditScreen) {
        paint_ =
            std::make_unique<Image2DPaintController>(*viewer, std::max(config_.outputSize.width, config_.outputSize.height));
        TrackUnwire([this] { paint_.reset(); });
        Click("undo-btn", [this] { paint_->Undo(); });
        Click("redo-btn", [this] { paint_->Redo(); });
        Click("clear-mask-btn", [this] { paint_->Clear(); });
        if (const auto slider = root.Find<doc::Slider>("size-slider"))
            WireValueChanged<float>(slider, [this, at = slider.get()](doc::Changed<float>& e) {
                paint_->SetBrushSizeFromSlider(e.now, at->Low(), at->High());
            });
    }
    BuildExtras(root);
    pills_.allowsCustom = [this](const OptionPills::Group& group) { return AllowsCustom(group); };
    pills_.picked = [this](const std::string& group, const OptionPills::Option& option, bool isNew) {
        PillPicked(group, option, isNew);
    };
    SetScreen(Screen::Generate);
    SetIdleState();
    return true;
}

void Dialog::OnWired() {
    UXMLDialog::OnWired();
    Relayout();
    StartRoutine(BuildPillRows());
    if (!config_.initialEventId.empty()) StartRoutine(LoadInitialEvent());
}

// Shows the suggestions of the last time at once, and newer ones when they arrive.
Task<> Dialog::BuildPillRows() {
    const auto show = [this](AIGenericClient::PillGroups groups) {
        pills_.Show(*Part("pill-container"), std::move(groups));
        PillsShown();
    };
    if (auto known = AIGenericClient::LoadCachedPills(config_.targetKey); known && !known->empty()) show(std::move(*known));
    auto fresh = co_await AIGenericClient::GetPills(config_.targetKey, Life());
    if (IsWired() && fresh.Success() && !fresh.Value().empty()) show(std::move(fresh).Value());
}

void Dialog::OnUnwire() {
    if (run_) run_->Request();
    UXMLDialog::OnUnwire();
    Destroy(currentTexture_.Get());
    if (const auto closed = std::exchange(config_.onClose, {})) closed();
}

void Dialog::Close() {
    if (run_) run_->Request();
    UXMLDialog::Close();
}

// ---- What can be seen

void Dialog::SetScreen(Screen screen) {
    screen_ = screen;
    if (screen == Screen::Edit && paint_) {
        paint_->Clear();
        SelectTool("brush");
    }
    ApplyScreenVisibility();
}

void Dialog::ApplyScreenVisibility() {
    const bool edits = screen_ == Screen::Edit;
    ShowPart("generate-panel", !edits && !isRunning_);
    ShowPart("generate-btn", !edits && !isRunning_);
    ShowPart("edit-panel", edits && !isRunning_);
    ShowPart("apply-btn", edits && !isRunning_);
    ShowPart("accept-btn", !isRunning_ && (config_.skipEditScreen ? HasResult() : edits));
    ShowPart("history-btn", !isRunning_ && config_.openHistory);
    ShowPart("viewer-progress", isRunning_);
    ShowPart("viewer-placeholder", !isRunning_ && !HasResult());
    if (paint_) paint_->SetActive(edits && !isRunning_);
}

void Dialog::Relayout() const {
    const Rect room = Part("viewer-column")->ContentRect();
    if (!(room.width > 0 && room.height > 0)) return;
    const float height = std::floor(std::min(room.height, room.width / PreviewAspect()));
    Part("viewer-wrap")->Inline().Width(std::floor(height * PreviewAspect())).Height(height);
}

void Dialog::SetRunningState(const std::string& status, bool cancelable) {
    isRunning_ = true;
    if (const auto text = Part<doc::Text>("status-text")) text->Set(status);
    if (const auto bar = Part<doc::ProgressBar>("progress-bar")) bar->SetQuietly(0);
    ShowPart("cancel-btn", cancelable);
    ApplyScreenVisibility();
}
void Dialog::SetIdleState() {
    isRunning_ = false;
    countdown_.Stop();
    ApplyScreenVisibility();
}

void Dialog::SelectTool(const std::string& tool) {
    static const std::pair<const char*, LanguageKey> kTools[] = {
        {"brush", {"livery_close_a_loop_to_auto_fill", "close a loop to auto-fill"}},
        {"eraser", {"livery_erase_painted_areas", "erase painted areas"}},
        {"line", {"livery_click_drag_to_draw_a_straight", "click + drag to draw a straight line"}}};
    for (const auto& [name, hint] : kTools) {
        if (const auto button = Part(std::string(name) + "-btn")) button->Class("active-tool", tool == name);
        if (const auto label = Part<doc::Text>("tool-hint"); label && tool == name)
            label->Set(Language::GetTranslation(hint));
    }
    if (paint_) paint_->SetTool(tool);
}

void Dialog::ShowInfo(const std::string& message) { DialogUtil::ShowInfoDialog(LanguageKey::Raw(message)); }
void Dialog::ShowError(const std::string& message) {
    Log::Warning("[AIGenerationDialog] " + message, this);
    ShowInfo(message);
}

std::string Dialog::Prompt(const char* field) const {
    const auto input = Part<doc::TextField>(field);
    return input ? input->Value() : "";
}

// ---- A request

void Dialog::Run(Order order) {
    if (isRunning_) return;
    run_.emplace();
    running_ = StartRoutine(Pipeline(std::move(order)));
}

void Dialog::OnCancelClicked() {
    if (!isRunning_) return;
    ConfirmDialogBuilder::Create({"Skipping wait...", "Skipping wait..."})
        .WithDenyKey({"Keep waiting", "Keep waiting"})
        .WithConfirmKey({"Skip anyway", "Skip anyway"})
        .WithConfirmCallback([self = Ref(this), run = run_] {
            if (!self || !self->isRunning_ || run->Token().Requested()) return;
            self->run_->Request();
            self->running_.Stop();
            self->estimate_.End();
            self->SetIdleState();
        })
        .Build();
}

Task<> Dialog::Pipeline(Order order) {
    const bool edits = !order.previousEventId.empty();
    const std::string label = Said(edits ? "Applying edit" : "Generating");
    SetRunningState(label + "…", true);
    const Cancel cancel = run_->Token();
    estimate_ = AIGenericClient::OnEstimateReceived.Add([this, label](int seconds) {
        if (!countdown_.Running()) countdown_ = StartRoutine(Countdown(label, seconds + 5));
    });
    try {
        const EventRef made = co_await Request(std::move(order), cancel);
        estimate_.End();
        const bool shown = made && co_await ApplyResult(made, cancel);
        SetIdleState();
        if (shown && !edits && !config_.skipEditScreen) SetScreen(Screen::Edit);
    } catch (const std::exception& error) {
        estimate_.End();
        SetIdleState();
        if (!cancel.Requested()) ShowError(error.what());
    }
}

Task<Dialog::EventRef> Dialog::Request(Order order, Cancel cancel) {
    struct Ambient {  // clears these details at the end, so that the client's next request doesn't get them
        ~Ambient() {
            AIGenericClient::SelectedPills = {};
            AIGenericClient::Context = {};
        }
    } ambient;
    if (config_.prepareDispatchAsync) {
        if (const auto text = Part<doc::Text>("status-text")) text->Set(Said("Preparing…"));
        co_await config_.prepareDispatchAsync();
    }
    const bool edits = !order.previousEventId.empty();
    Parse::Map pills = pills_.Selected();
    if (const auto types = Part<PromptTypeToggle>(edits ? "refine-type-toggle" : "prompt-type-toggle"))
        pills.Set("promptType", types->ServerKey());
    if (!config_.context) config_.context = std::make_shared<Parse::Map>();
    BeforeDispatch(pills, *config_.context);
    AIGenericClient::SelectedPills = std::move(pills);
    AIGenericClient::Context = *config_.context;

    GenericOrder asked{.targetKey = config_.targetKey,
                       .promptTemplate = config_.promptTemplate,
                       .userPrompt = order.prompt,
                       .maskKey = "none"};
    asked.outputSize = config_.outputSize;
    asked.previousEventId = order.previousEventId;
    if (edits && paint_) asked.editStrokes = paint_->GetStrokesJson();
    const auto id = edits ? co_await AIGenericClient::Edit(std::move(asked), cancel)
                          : co_await AIGenericClient::Generate(std::move(asked), cancel);
    if (!id.Success()) {
        if (!cancel.Requested()) ShowError(MessageOf(id.Exception(), "Dispatch failed"));
        co_return nullptr;
    }
    const auto made = co_await AIGenericClient::WaitForResult(id.Value(), cancel);
    if (made.Success()) {
        SayUnknownWords(*made.Value());
        co_return made.Value();
    }
    if (!cancel.Requested()) ShowError(MessageOf(made.Exception(), "Generation failed"));
    co_return nullptr;
}

Task<> Dialog::Countdown(std::string label, int seconds) {
    for (int elapsed = 0;; elapsed++) {
        const int left = seconds - elapsed;
        if (const auto text = Part<doc::Text>("status-text"))
            text->Set(Language::GetTranslation(left > 0
                                                   ? LanguageKey("livery_status_countdown", "{0}… {1}s").With(label, left)
                                                   : CountdownText(seconds, elapsed)));
        if (const auto bar = Part<doc::ProgressBar>("progress-bar"))
            bar->SetQuietly(Clamp01(float(elapsed) / float(std::max(seconds, 1))) * bar->High());
        co_await RealSeconds(1);
    }
}

// ---- Results

Task<bool> Dialog::ApplyResult(EventRef event, Cancel cancel) {
    const auto loaded = co_await AIGenericClient::LoadEventTexture(event, cancel);
    if (!loaded.Success() || !loaded.Value()) {
        if (!cancel.Requested()) ShowError(MessageOf(loaded.Exception(), "Failed to load result"));
        co_return false;
    }
    Destroy(currentTexture_.Get());
    currentTexture_ = loaded.Value();
    currentEvent_ = std::move(event);
    const auto viewer = Part("viewer");
    viewer->Inline().BackgroundImage(doc::Picture(currentTexture_.Get()));
    viewer->Class("has-result");
    if (paint_) {
        paint_->Clear();
        paint_->SetMarkColor(Image2DPaintController::ContrastMarkFor(currentTexture_.Get()));
    }
    ResultShown(true);
    co_return true;
}

void Dialog::DropResult() {
    if (!currentEvent_) return;
    currentEvent_ = nullptr;
    Part("viewer")->Inline().BackgroundImage(doc::Unset);
    Part("viewer")->Class("has-result", false);
    Destroy(currentTexture_.Get());
    ResultShown(false);
    ApplyScreenVisibility();
}

void Dialog::OpenHistoryBrowser() {
    if (!config_.openHistory) return;
    Hide();
    const Ref<Dialog> self = this;
    config_.openHistory(
        [self](EventRef picked) {
            if (self) self->ShowEarlier(std::move(picked));
        },
        [self] {
            if (self) self->Show();
        });
}

void Dialog::ShowEarlier(EventRef event) {
    if (!event || isRunning_) return;
    run_.emplace();
    running_ = StartRoutine(LoadEarlier(std::move(event)));
}

Task<> Dialog::LoadEarlier(EventRef event) {
    SetRunningState(Said("Loading…"), false);
    const bool shown = co_await ApplyResult(event, run_->Token());
    SetIdleState();
    if (!shown) co_return;
    if (const auto prompt = Part<doc::TextField>("prompt-input")) prompt->SetQuietly(event->userPrompt());
    if (const auto change = Part<doc::TextField>("refine-input")) change->SetQuietly("");
    if (const std::string type = event->selectedPills()["promptType"].Text(); !type.empty())
        if (const auto types = Part<PromptTypeToggle>("prompt-type-toggle"))
            types->Select(PromptTypeToggle::FromServerKey(type));
    pills_.Restore(event->selectedPills());
    if (!config_.skipEditScreen) SetScreen(Screen::Edit);
}

Task<> Dialog::LoadInitialEvent() {
    try {
        ShowEarlier(co_await Parse::Query::Get<AIGenericEvent>(config_.initialEventId, Life()));
    } catch (const std::exception& error) {
        Log::Warning("[AIGenerationDialog] Failed to fetch initial event " + config_.initialEventId + ": " + error.what());
    }
}

AIGenerationResult Dialog::Result() const {
    return {.eventId = currentEvent_->Id(),
            .imageUrl = currentEvent_->resultImageKtx2().url,
            .maskKey = currentEvent_->maskKey(),
            .userPrompt = currentEvent_->userPrompt(),
            .cachedTexture = currentTexture_};
}

void Dialog::Assign() {
    if (!currentEvent_ || !config_.onAssign) return;
    Hide();
    config_.onAssign(Result(), [self = Ref(this)] {
        if (self && !self->IsClosing()) self->Show();
    });
}

void Dialog::SaveAndClose() {
    if (!currentEvent_) return;
    if (config_.onApply) config_.onApply(Result());
    if (config_.transferTextureOnApply) currentTexture_ = nullptr;
    if (!config_.skipEditScreen || config_.closeAfterAccept) Close();
}

void Dialog::Describe(Type<Dialog>& t) { t.Name("AIGenerationDialog").Base<UXMLDialog>(); }

}  // namespace game
