#include "game/screens/scripts/describe_panel.h"

#include "engine/types/type.h"
#include "engine/ui/doc/controls.h"
#include "game/framework/localization/language.h"
#include "game/framework/util/trim.h"
#include "game/run/scripts/mod_system.h"
#include "game/screens/scripts/arrange.h"
#include "game/screens/scripts/ide_dialog.h"
#include "game/scripting/describe/router.h"
#include "game/scripting/host/calc.h"
#include "game/scripting/host/stored_number.h"
#include "game/shell/sound_manager.h"

using namespace engine;

namespace game {
namespace {

constexpr int kValueDelay = 300, kPulse = 900;  // milliseconds
constexpr const char* kSwatches[] = {"#FF3B30FF", "#FF9500FF", "#FFCC00FF", "#34C759FF",
                                     "#0A84FFFF", "#AF52DEFF", "#FFFFFFFF", "#1C1C1EFF"};

// Texts by players and by the model: tags in them have no effect, and they run in the direction of the screen.
LanguageKey Said(const std::string& text) { return LanguageKey::Raw(text); }
LanguageKey Quoted(const std::string& text) { return LanguageKey::Format("“{0}”{1}", text, ""); }

template <class T = doc::Label> doc::Ptr<T> AddText(doc::Element& parent, doc::Word cls, const LanguageKey& text) {
    const auto label = parent.AddNew<T>();
    label->Class(cls);
    label->SetMarkup(false);
    label->Set(Language::GetTranslation(text));
    return label;
}

doc::Ptr<doc::Element> AddBox(doc::Element& parent, doc::Word cls) {
    const auto box = parent.AddNew();
    box->Class(cls);
    return box;
}

void AddAnswer(doc::Element& parent, const AiAnswer& answer) {
    if (answer.question.empty()) AddText(parent, "describe-you", Quoted(answer.answer));
    else AddText(parent, "describe-decided", LanguageKey::Format("{0} {1}", answer.question, answer.answer));
}

}  // namespace

AiDescribePanel& AiDescribePanel::Create(std::shared_ptr<AiDescribe> describe) {
    AiDescribePanel& panel = Spawn<AiDescribePanel>();
    panel.describe_ = std::move(describe);
    return panel;
}

void AiDescribePanel::Open(const std::string& kind, const std::string& entryId) {
    describe_->Target(kind, entryId);
    if (!IsWired()) return;  // not wired yet: it draws itself as soon as it is
    SetPrompt("");
    SetLook(false);
    if (IsOpen()) OnShow();
    else Show();
}

void AiDescribePanel::SetPlaying(bool playing) {
    playing_ = playing;
    if (IsWired()) Redraw();
}

bool AiDescribePanel::WireUI(doc::Element& root) {
    if (!describe_ || !root.Find("describe-backdrop")) return false;
    Tap("describe-chip", [this] { Show(); });
    Tap("describe-close", [this] { Hide(); });
    Tap("describe-ide", [this] { ScriptIdeDialog::OpenForEntry(describe_->EntryId()); });
    Tap("describe-arrange", [this] { LeaveScreenTo(AiNotice::Arrange); });
    Tap("describe-stop", [this] { describe_->Cancel(); });
    Tap("describe-notice-action", [this] { ActOnNotice(); });
    Tap("describe-kind-mod", [this] { describe_->Target("mod", ""), FocusPrompt(); });
    Tap("describe-kind-mode", [this] { describe_->Target("mode", ""), FocusPrompt(); });
    Tap("describe-send", [this] { Send(), FocusPrompt(); });
    Tap("describe-skip", [this] {
        const std::string more = Prompt();
        SetPrompt("");
        describe_->MakeNow(more);
        FocusPrompt();
    });
    Tap("describe-look", [this] { SetLook(!look_), FocusPrompt(); });
    const auto prompt = root.Find<doc::TextField>("describe-prompt");
    prompt->edit.limit = AiDescribe::kMaxPrompt;

    changed_ = describe_->changed.Add([this] { Redraw(); });
    arranging_ = UiArrange::activeChanged.Add([this](bool) { Redraw(); });
    pulse_ = root.Every(
        kPulse, [dot = root.Find("describe-dot").get()] { dot->Class("describe-pulse", !dot->Has("describe-pulse")); });
    return true;
}

void AiDescribePanel::OnWired() {
    UXMLDialog::OnWired();
    OnShow();
}

void AiDescribePanel::OnShow() {
    Redraw();
    FocusPrompt();
}

void AiDescribePanel::OnUnwire() {
    changed_ = {}, arranging_ = {};
    pulse_.Stop();
    FlushValue();
    UXMLDialog::OnUnwire();
}

bool AiDescribePanel::OnBackRequested() {
    Hide();
    return true;
}

// ---- What it shows

void AiDescribePanel::Redraw() {
    if (!IsWired()) return;
    const std::optional<AiEntryInfo> entry = describe_->Entry();
    const bool busy = describe_->Busy(), asking = describe_->Asking(), isMode = describe_->Kind() == "mode";
    if (!busy) {
        // true also when the player has stopped the request, which leaves no notice
        const bool failed = describe_->Notice() ? describe_->Notice()->kind == AiNotice::Error : !asking;
        if (std::exchange(worked_, false) && failed && Trim(Prompt()).empty()) SetPrompt(describe_->LastPrompt());
        if (const std::string more = describe_->TakePending(); !more.empty())
            SetPrompt(Trim(Prompt()).empty() ? more : Prompt() + "\n" + more);
    } else worked_ = true;

    Mark("is-chip", !IsOpen() && playing_ && !ModSystem::arranging);
    Mark("has-entry", entry.has_value());
    Mark("has-ui", entry && AiRouter::HasUi(*entry));
    Mark("is-asking", asking);
    Mark("is-working", busy);
    Mark("has-next", !describe_->Pending().empty());
    if (busy) pulse_.Resume();
    else pulse_.Pause();
    if (!IsOpen()) return;

    Root()->Find("describe-kind-mod")->Class("chosen", !isMode);
    Root()->Find("describe-kind-mode")->Class("chosen", isMode);
    Write("describe-title", entry    ? LanguageKey("ai_describe_title_change", "Change {0}").With(entry->name)
                            : isMode ? LanguageKey("ai_describe_title_mode", "Make a game mode")
                                     : LanguageKey("ai_describe_title_mod", "Make a mod"));
    Write("describe-send", busy    ? LanguageKey("ai_describe_send_next", "Send next")
                           : entry ? LanguageKey("ai_describe_change", "Change it")
                                   : LanguageKey("ai_describe_make", "Make it"));
    Root()->Find<doc::TextField>("describe-prompt")->placeholder = Language::GetTranslation(
        asking   ? LanguageKey("ai_describe_placeholder_ask", "Anything to add or change? Type it here")
        : entry  ? LanguageKey("ai_describe_placeholder_change", "Change it… e.g. make it twice as strong")
        : isMode ? LanguageKey("ai_describe_placeholder_mode", "Describe your game mode… e.g. first to 5 flips wins")
                 : LanguageKey("ai_describe_placeholder", "Describe your mod… e.g. trucks bounce off walls"));
    Write("describe-next", LanguageKey("ai_describe_next", "Next: “{0}”").With(describe_->Pending()));
    Write("describe-status-text", describe_->Status());

    const AiEntryState state = entry ? entry->state : AiEntryState::Off;
    const auto badge = Root()->Find("describe-state");
    badge->Class("state-running", state == AiEntryState::Running);
    badge->Class("state-fix", state == AiEntryState::NeedsFix);
    Write("describe-state", state == AiEntryState::Running    ? LanguageKey("ai_describe_state_running", "● Running")
                            : state == AiEntryState::NeedsFix ? LanguageKey("ai_describe_state_fix", "Needs a fix")
                            : state == AiEntryState::On       ? LanguageKey("ai_describe_state_on", "On")
                                                              : LanguageKey("ai_describe_state_off", "Off"));
    DrawNotice();
    if (const std::pair turns(describe_->EntryId(), describe_->History().Revision()); turnsShown_ != turns) {
        turnsShown_ = turns;
        quickFor_.reset();  // drawn anew, since the values of the settings may have changed
        DrawTurns();
    }
    if (std::exchange(questionsShown_, describe_->Asking()) != describe_->Asking()) DrawQuestions();
    if (const std::string key = entry ? entry->id + "\n" + entry->source : ""; quickFor_ != key) {
        quickFor_ = key;
        DrawQuickChanges(entry);
    }
}

void AiDescribePanel::DrawNotice() {
    const std::optional<AiNotice>& notice = describe_->Notice();
    Mark("has-notice", notice.has_value());
    Mark("has-action", notice && notice->action != AiNotice::None);
    if (!notice) return;
    const auto box = Root()->Find("describe-notice");
    box->Class("notice-error", notice->kind == AiNotice::Error);
    box->Class("notice-success", notice->kind == AiNotice::Success);
    Write("describe-notice-text", notice->text);
    Write("describe-notice-action", notice->ActionText());
}

void AiDescribePanel::DrawTurns() {
    const auto list = Root()->Find("describe-turns");
    list->Clear();
    const std::vector<AiTurn> turns = describe_->History().Of(describe_->EntryId());
    for (const AiTurn& turn : turns) {
        const auto row = AddBox(*list, "describe-turn");
        row->Class("is-undone", turn.undone);
        if (!turn.prompt.empty()) AddText(*row, "describe-you", Quoted(turn.prompt));
        for (const AiAnswer& each : turn.choices) AddAnswer(*row, each);
        AddText(*row, "describe-ai", Said(turn.summary));
        const bool canUndo = describe_->History().CanUndo(turn.id);
        if (!canUndo && !describe_->History().CanRedo(turn.id)) continue;
        const auto button = AddText<doc::Button>(
            *row, "describe-pill",
            canUndo ? LanguageKey("ai_describe_undo", "Undo") : LanguageKey("ai_describe_redo", "Redo"));
        button->SetName(canUndo ? "describe-undo" : "describe-redo");
        button->clicked
            .Add([this, id = turn.id, canUndo] {
                SoundManager::Play("TAP");
                canUndo ? describe_->Undo(id) : describe_->Redo(id);
            })
            .Forget();
    }
    // scrolls to the end of the newest one, even if that is taller than the view
    if (!turns.empty()) Reveal(list->Children().back());
}

void AiDescribePanel::DrawQuestions() {
    const auto list = Root()->Find("describe-ask-list");
    list->Clear();
    if (!describe_->Asking()) return;
    Write("describe-ask-idea", Quoted(describe_->Idea()));
    for (const AiAnswer& each : describe_->Exchange())
        if (!each.answer.empty()) AddAnswer(*list, each);
    for (const AiQuestion& each : describe_->Questions()) DrawQuestion(*list, each);
    Reveal(Root()->Find("describe-ask"));
}

void AiDescribePanel::DrawQuestion(doc::Element& list, const AiQuestion& question) {
    const auto block = AddBox(list, "describe-question");
    AddText(*block, "describe-question-text", Said(question.text));
    const auto choices = AddBox(*block, "describe-choices");
    const auto other = block->AddNew<doc::TextField>();
    other->Class("describe-other");
    other->edit.limit = AiDescribe::kMaxAnswer;
    const auto* const field = other.get();

    // The last choice lets players write their own answer.
    const auto pick = [choices = choices.get(), other = other.get()](int index, bool own) {
        for (int i = 0; const auto& each : choices->Children()) each->Class("chosen", i++ == index);
        other->Class("is-other", own);
        if (own) other->Focus();
    };
    const std::string chosen = describe_->AnswerOf(question.id);
    for (int i = 0; i <= std::ssize(question.choices); i++) {
        const bool own = i == std::ssize(question.choices);
        const std::string answer = own ? "" : question.choices[std::size_t(i)];
        const auto choice = choices->AddNew<doc::Button>();
        choice->SetClasses("ui-button tab describe-choice");
        choice->SetName("describe-" + question.id + "-" + std::to_string(i + 1));
        AddText(*choice, "describe-choice-text",
                own ? LanguageKey("ai_describe_something_else", "Something else…") : Said(answer));
        if (i == question.recommended) AddText(*choice, "describe-choice-tag", {"ai_describe_recommended", "Recommended"});
        for (const auto& part : choice->Children()) part->picks = false;
        choice->clicked
            .Add([this, pick, id = question.id, i, own, answer, field] {
                SoundManager::Play("TAP");
                pick(i, own);
                describe_->Choose(id, own ? field->Value() : answer);
            })
            .Forget();
        if (!own && answer == chosen) pick(i, false);
    }
    other->On<doc::Changed<std::string>>([this, id = question.id, field](doc::Changed<std::string>& typed) {
        if (field->Has("is-other")) describe_->Choose(id, typed.now);
    });
}

// ---- Settings that need no words

void AiDescribePanel::DrawQuickChanges(const std::optional<AiEntryInfo>& entry) {
    const auto list = Root()->Find("describe-quick-list");
    list->Clear();
    if (entry)
        for (const ScriptPropertyInfo& each : entry->properties)
            DrawQuickChange(*list, each, each.ValueOrDefault(entry->values));
    Mark("has-quick", !list->Children().empty());
}

void AiDescribePanel::DrawQuickChange(doc::Element& list, const ScriptPropertyInfo& property, const std::string& stored) {
    using enum ScriptPropertyKind;
    const ScriptPropertyKind kind = property.kind;
    const bool isNumber = kind == Int || kind == Float;
    if (!(isNumber && property.ranged) && kind != Bool && kind != Color) return;
    const auto row = AddBox(list, "describe-quick-row");
    AddText(*row, "describe-quick-label", LanguageKey::FromData(property.label));
    const std::string field = property.field;

    const auto addSlider = [&]<class N>(N now) {
        const auto slider = row->AddNew<doc::SliderOf<N>>();
        slider->Class("describe-quick-slider");
        slider->SetRange(N(property.min), N(property.max));
        slider->SetQuietly(now);
        const auto value = AddText(*row, "describe-quick-value", Said(ScriptPropertyReader::Format(now)));
        slider->template On<doc::Changed<N>>([this, field, value = value.get()](doc::Changed<N>& moved) {
            value->Set(ScriptPropertyReader::Format(moved.now));
            QueueValue(field, ScriptPropertyReader::Format(moved.now));
        });
    };
    if (kind == Int) addSlider(StoredNumber<int>(stored).value_or(0));
    else if (kind == Float) addSlider(StoredNumber<float>(stored).value_or(0));
    else if (kind == Bool) {
        const auto toggle = row->AddNew<doc::Toggle>();
        toggle->SetQuietly(stored == "1");
        toggle->On<doc::Changed<bool>>(
            [this, field](doc::Changed<bool>& now) { describe_->SetValue(field, now.now ? "1" : "0"); });
    } else {
        const auto swatches = AddBox(*row, "describe-swatches");
        for (const char* each : kSwatches) {
            const auto swatch = swatches->AddNew<doc::Button>();
            swatch->Class("describe-swatch");
            swatch->Class("chosen", each == stored);
            swatch->Inline().BackgroundColour(ScriptColor::TryParseHtml(each).value());
            swatch->clicked
                .Add([this, field, each, all = swatches.get(), own = swatch.get()] {
                    if (!describe_->SetValue(field, each)) return;
                    for (const auto& other : all->Children()) other->Class("chosen", other.get() == own);
                })
                .Forget();
        }
    }
}

void AiDescribePanel::QueueValue(const std::string& field, std::string stored) {
    if (pendingValue_ && pendingValue_->first != field) FlushValue();
    pendingValue_ = {field, std::move(stored)};
    valueDelay_.Stop();
    valueDelay_ = Root()->After(kValueDelay, [this] { FlushValue(); });
}

void AiDescribePanel::FlushValue() {
    valueDelay_.Stop();
    if (const auto value = std::exchange(pendingValue_, std::nullopt)) describe_->SetValue(value->first, value->second);
}

// ---- What the player does

void AiDescribePanel::Send() {
    const std::string text = Prompt();
    const bool blank = Trim(text).empty();
    if (blank && (describe_->Busy() || !describe_->Asking())) return;
    FlushValue();
    SetPrompt("");
    if (describe_->Busy()) return describe_->Queue(text, look_);
    if (describe_->Asking()) describe_->Continue(text);
    else describe_->Send(text, look_);
}

void AiDescribePanel::ActOnNotice() {
    if (!describe_->Notice()) return;
    const AiNotice::Action action = describe_->Notice()->action;
    if (action == AiNotice::TryAgain && Prompt() == describe_->LastPrompt()) SetPrompt("");
    if (action == AiNotice::TryIt || action == AiNotice::Arrange) return LeaveScreenTo(action);
    describe_->Act(action);
    if (IsOpen()) FocusPrompt();
}

void AiDescribePanel::LeaveScreenTo(AiNotice::Action action) {
    Hide();
    describe_->Act(action);
    if (describe_->Notice()) Show();  // shows why it can't be sent
}

void AiDescribePanel::SetLook(bool on) {
    look_ = on;
    Root()->Find("describe-look")->Class("lit", on);
}

void AiDescribePanel::FocusPrompt() { Root()->Find<doc::TextField>("describe-prompt")->Focus(); }
std::string AiDescribePanel::Prompt() const { return Root()->Find<doc::TextField>("describe-prompt")->Value(); }
void AiDescribePanel::SetPrompt(std::string text) {
    Root()->Find<doc::TextField>("describe-prompt")->SetQuietly(std::move(text));
}

// ---- Helpers

void AiDescribePanel::Tap(std::string_view button, std::function<void()> call) {
    WireClick(Root()->Find<doc::Button>(button), [call = std::move(call)] { SoundManager::Play("TAP"), call(); });
}

void AiDescribePanel::Write(std::string_view name, const LanguageKey& text) const {
    const auto label = Root()->Find<doc::Text>(name);
    label->SetMarkup(false);
    label->Set(Language::GetTranslation(text));
}

// Scrolls to the part after the next layout, when it has its height. If it is taller than the view, its end is shown.
void AiDescribePanel::Reveal(doc::Ptr<doc::Element> part) {
    const auto scroll = Root()->Find<doc::ScrollView>("describe-scroll");
    scroll->After(0, [scroll = scroll.get(), part] {
        if (part->OnPanel()) scroll->Reveal(*part);
    });
}

void AiDescribePanel::Describe(Type<AiDescribePanel>& t) { t.Name("AiDescribePanel").Base<UXMLDialog>(); }

}  // namespace game
