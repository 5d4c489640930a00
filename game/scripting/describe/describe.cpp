#include "game/scripting/describe/describe.h"

#include <algorithm>

#include "engine/core/log.h"
#include "engine/core/threads.h"
#include "game/framework/util/trim.h"
#include "game/scripting/assistant/text.h"
#include "game/scripting/describe/notes.h"
#include "game/scripting/describe/router.h"
#include "game/scripting/host/stored_number.h"

using namespace engine;

namespace game {

static constexpr int kMaxMessage = 300;

// For exceptions that nobody expects: the log gets the details, the player learns that something failed.
static AiResult Unexpected(const std::exception& error) {
    Log::Warning("[AiDescribe] " + std::string(error.what()));
    return AiResult::Failure(0, "unexpected", error.what());
}

LanguageKey AiNotice::ActionText() const {
    switch (action) {
        case TryAgain: return {"ai_describe_try_again", "Try again"};
        case TryIt: return {"ai_describe_try_it", "▶ Try it"};
        case Tweak: return {"ai_describe_change", "Change it"};
        case Fix: return {"ai_describe_fix", "Fix it"};
        case Arrange: return {"ai_describe_move_yourself", "Move it yourself (free)"};
        case None: break;
    }
    return {};
}

// ---- What it is about

void AiDescribe::Stop() {
    if (cancel_) cancel_->Request();
    running_.Stop();
}

void AiDescribe::Target(std::string kind, std::string entryId) {
    // A player who opens the same entry again while it is being worked on sees the progress.
    if (busy_ && entryId == entryId_ && (!entryId.empty() || kind == kind_)) return changed.Raise();
    kind_ = std::move(kind), entryId_ = std::move(entryId);
    if (const auto entry = Entry()) {
        kind_ = entry->kind;
        if (history_.Of(entry->id).empty())
            for (const AiRecent& each : AiNotes::RecentOf(entry->files))
                history_.Push(
                    {.entryId = entry->id, .op = each.op, .prompt = each.prompt, .summary = each.summary, .past = true});
    }
    ForgetQuestions();
    pending_.clear();
    lastPrompt_.clear();
    notice_.reset();
    Refresh();
}

void AiDescribe::Refresh() {
    if (const auto entry = Entry(); entry && entry->state == AiEntryState::NeedsFix && !busy_)
        Show({AiNotice::Error,
              {"ai_describe_runtime_fault", "Your mod stopped: it tried to do too much at once."},
              AiNotice::Fix});
    else if (notice_ && notice_->action == AiNotice::Fix && !busy_) notice_.reset();  // the script has been mended
    changed.Raise();
}

// ---- What the player does

void AiDescribe::Send(const std::string& prompt, bool look) {
    const std::string wish = AiText::First(Trim(prompt), kMaxPrompt);
    if (!busy_ && !wish.empty()) running_ = StartAsync(wish, look);
}

void AiDescribe::Continue(const std::string& message) {
    if (busy_ || !Asking()) return;
    CollectAnswers(message);
    running_ = lastQuestions_ ? MakeAsync() : AskAsync();
}

void AiDescribe::MakeNow(const std::string& message) {
    if (busy_ || !Asking()) return;
    CollectAnswers(message);
    running_ = MakeAsync();
}

void AiDescribe::Act(AiNotice::Action action) {
    if (busy_) return;
    const bool repeats = lastJob_ && (lastJob_->op == AiRouter::Fix || lastJob_->op == AiRouter::Create);
    switch (action) {
        case AiNotice::TryAgain:
            if (repeats) running_ = RunAsync(*lastJob_);
            else Send(lastPrompt_, lastLook_);
            break;
        case AiNotice::Fix:
            lastPrompt_.clear();
            running_ = RunAsync({std::string(AiRouter::Fix)});
            break;
        case AiNotice::Tweak: running_ = RunAsync({std::string(AiRouter::Tweak), lastPrompt_}); break;
        case AiNotice::TryIt: {
            const auto refusal = entryId_.empty() ? std::nullopt : host_.StartTest(entryId_);
            notice_.reset();
            if (refusal) Show({AiNotice::Error, LanguageKey::Raw(*refusal)});
            changed.Raise();
            break;
        }
        case AiNotice::Arrange:
            notice_.reset();
            if (!host_.Arrange()) Show({AiNotice::Info, {"ai_describe_cannot_arrange", "Start testing the level first."}});
            changed.Raise();
            break;
        case AiNotice::None: break;
    }
}

void AiDescribe::Cancel() {
    if (cancel_) cancel_->Request();
}

void AiDescribe::Choose(const std::string& question, std::string_view answer) {
    if (std::ranges::find(questions_, question, &AiQuestion::id) == questions_.end()) return;
    if (std::string chosen = AiText::First(Trim(answer), kMaxAnswer); chosen.empty()) chosen_.erase(question);
    else chosen_[question] = std::move(chosen);
    changed.Raise();
}

std::string AiDescribe::AnswerOf(const std::string& question) const {
    const auto answer = chosen_.find(question);
    return answer == chosen_.end() ? "" : answer->second;
}

void AiDescribe::Queue(const std::string& prompt, bool look) {
    const std::string_view more = Trim(prompt);
    if (!busy_ || more.empty()) return;
    pending_ = AiText::First(pending_ + (pending_.empty() ? "" : "\n") + std::string(more), kMaxPrompt);
    pendingLook_ = look;
    changed.Raise();
}

std::string AiDescribe::TakePending() { return std::exchange(pending_, ""); }

// ---- The questions before a script is made

Task<> AiDescribe::StartAsync(std::string prompt, bool look) {
    lastPrompt_ = prompt, lastLook_ = look;
    const std::string op(AiRouter::Pick(prompt, Entry(), look));
    if (op != AiRouter::Create) {
        co_await RunAsync({op, prompt});
        co_return;
    }
    ForgetQuestions();
    idea_ = prompt;
    co_await AskAsync();
}

Task<> AiDescribe::AskAsync() {
    lastJob_.reset();
    round_++;
    Begin("clarify");
    const std::optional<AiResult> answer = co_await RequestAsync({.op = std::string(AiRouter::Clarify),
                                                                  .kind = kind_,
                                                                  .prompt = idea_,
                                                                  .round = round_,
                                                                  .answers = exchange_,
                                                                  .language = language});
    busy_ = false;
    const bool hasLeft = round_ == 0;  // the player has turned to another script
    if (!answer || hasLeft || answer->error == "offline") {
        if (answer && !hasLeft) Show(NoticeOf(*answer));
        ForgetQuestions();
    } else if (!answer->ok || answer->ready || answer->questions.empty()) {
        co_await MakeAsync();  // even if the assistant can't ask questions, it may be able to write
        co_return;
    } else {
        questions_ = answer->questions;
        rounds_++;
        lastQuestions_ = answer->final;
        for (const AiQuestion& each : questions_)
            if (std::size_t(each.recommended) < each.choices.size())
                chosen_[each.id] = each.choices[std::size_t(each.recommended)];
    }
    changed.Raise();
}

void AiDescribe::CollectAnswers(std::string_view message) {
    for (const AiQuestion& each : questions_) exchange_.push_back({each.text, AnswerOf(each.id)});
    if (message = Trim(message); !message.empty()) exchange_.push_back({"", AiText::First(message, kMaxMessage)});
    questions_.clear();
    chosen_.clear();
}

Task<> AiDescribe::MakeAsync() {
    Job job{std::string(AiRouter::Create), idea_, exchange_};
    std::erase_if(job.answers, [](const AiAnswer& each) { return each.answer.empty(); });
    ForgetQuestions();
    co_await RunAsync(std::move(job));
}

void AiDescribe::ForgetQuestions() {
    questions_.clear();
    chosen_.clear();
    exchange_.clear();
    round_ = 0;
    lastQuestions_ = false;
}

// ---- Requests

Task<> AiDescribe::RunAsync(Job job) {
    const std::optional<AiEntryInfo> entry = Entry();
    job.entryId = entryId_, job.kind = entry ? entry->kind : kind_, job.path = entry ? entry->path : "";
    lastJob_ = job;
    Begin("connecting");
    std::optional<AiResult> result;
    if (job.op == AiRouter::Create || entry) result = co_await RequestAsync(BuildRequest(job));
    try {
        if (result && result->ok) Apply(job, *result);
    } catch (const std::exception& error) {
        result = Unexpected(error);
    }
    if (result && !result->ok && result->error != "ai_cancelled") Tell(job, NoticeOf(*result));
    busy_ = false;
    const bool endedWell =
        result && result->ok && (!notice_ || (notice_->kind != AiNotice::Error && notice_->action != AiNotice::Tweak));
    if (!pending_.empty() && endedWell) co_await StartAsync(TakePending(), pendingLook_);
    else changed.Raise();
}

// Those who wait for the result clear `busy_` when they are done with it.
Task<std::optional<AiResult>> AiDescribe::RequestAsync(AiRequest request) {
    cancel_.emplace();
    const auto report = [self = weak_from_this()](const AiProgress& progress) {
        if (const auto alive = self.lock()) alive->ShowStage(progress.stage);
    };
    const engine::Cancel token = cancel_->Token();
    std::optional<AiResult> result;
    try {
        result = co_await host_.RequestAsync(std::move(request), report, token);
    } catch (const Cancelled&) {
    } catch (const std::exception& error) {
        result = Unexpected(error);
    }
    cancel_.reset();
    status_ = {};
    if (token.Requested()) result.reset();
    co_return result;
}

AiRequest AiDescribe::BuildRequest(const Job& job) const {
    const std::optional<AiEntryInfo> entry = Entry();
    const bool makesUi = job.op == AiRouter::Create || job.op == AiRouter::Tweak;
    AiRequest request{
        .op = job.op, .kind = kind_, .prompt = WithChoices(job.prompt, job.answers), .ui = makesUi, .notes = ""};
    if (makesUi || job.op == AiRouter::Style) request.deviceJson = host_.DeviceJson();
    if (!entry || job.op == AiRouter::Create) return request;
    request.kind = entry->kind;
    request.path = entry->path;
    request.notes = AiNotes::Of(entry->files);
    request.recent = AiNotes::RecentOf(entry->files);
    if (job.op == AiRouter::Tweak || job.op == AiRouter::Fix) request.code = entry->source;
    if (job.op == AiRouter::Fix && !entry->problem.empty()) request.errors = {entry->problem};
    if (job.op != AiRouter::Adjust) return request;

    if (const AiTurn* const last = history_.LastDone(entry->id)) request.summary = last->summary;
    for (const ScriptPropertyInfo& each : AiRouter::Adjustable(*entry)) {
        using enum ScriptPropertyKind;
        const std::string now = each.ValueOrDefault(entry->values);
        AiProperty property{.name = each.field, .type = "text", .help = each.help, .value = now};
        switch (each.kind) {
            case Int: property.type = "int", property.value = StoredNumber<int>(now).value_or(0); break;
            case Float: property.type = "float", property.value = StoredNumber<float>(now).value_or(0); break;
            case Bool: property.type = "bool", property.value = now == "1"; break;
            // The assistant gets colours without their alpha
            case Color: property.type = "color", property.value = now.substr(0, 7); break;
            default: break;
        }
        if (each.ranged) property.min = each.min, property.max = each.max;
        request.properties.push_back(std::move(property));
    }
    return request;
}

std::string AiDescribe::WithChoices(const std::string& prompt, const Answers& choices) {
    if (choices.empty()) return prompt;
    std::string all = prompt + "\n\nPlayer's choices:";
    for (const AiAnswer& each : choices)
        all += "\n- " + (each.question.empty() ? "Player:" : each.question) + " " + each.answer;
    return AiText::First(all, kMaxPrompt);
}

void AiDescribe::Begin(std::string_view stage) {
    busy_ = true;
    notice_.reset();
    ShowStage(stage);
}

void AiDescribe::ShowStage(std::string_view stage) {
    const bool isMode = kind_ == "mode";
    LanguageKey text;
    if (stage == "connecting") text = {"ai_describe_stage_connecting", "Getting ready…"};
    else if (stage == "clarify") text = {"ai_describe_stage_clarify", "Thinking about your idea…"};
    else if (stage == "compiling") text = {"ai_describe_stage_compiling", "Checking it works…"};
    else if (stage == "proposed") text = {"ai_describe_stage_proposed", "Putting it in your level…"};
    else if (stage == "thinking" || stage == "docs" || stage == "files" || stage == "reading")
        text = isMode ? LanguageKey("ai_describe_stage_thinking_mode", "Working on your game mode…")
                      : LanguageKey("ai_describe_stage_thinking", "Working on your mod…");
    else return;
    if (!busy_ || text == status_) return;
    status_ = text;
    changed.Raise();
}

// Shows a notice. A player who has turned to another script is only told what went wrong.
void AiDescribe::Tell(const Job& job, AiNotice notice) {
    if (!IsAbout(job)) {
        if (notice.kind != AiNotice::Error) return;
        notice.action = AiNotice::None;
    }
    Show(std::move(notice));
}

AiNotice AiDescribe::NoticeOf(const AiResult& result) const {
    struct Failure {
        std::string_view code;
        LanguageKey text;
        AiNotice::Action action = AiNotice::None;
    };
    static const LanguageKey resting{"ai_describe_err_resting", "The mod maker is resting right now. Try again later."},
        busy{"ai_describe_err_server_busy", "The mod maker is busy. Try again in a minute."};
    static const Failure failures[] = {
        {"not_logged_in", {"ai_describe_err_sign_in", "Sign in to use AI help."}},
        {"ai_budget", resting},
        {"ai_unavailable", resting},
        {"ai_no_model",
         {"ai_describe_err_no_model",
          "Your server has no language model, which this needs. Whoever runs it can add one. You can write the script "
          "yourself."}},
        {"ai_refused", {"ai_describe_err_refused", "I can't make that one. Try a different idea."}},
        {"ai_limit",
         {"ai_describe_err_limit",
          "I couldn't make that one work. Try saying it a different way, or ask for something simpler."},
         AiNotice::TryAgain},
        {"ai_busy", {"ai_describe_err_busy", "Still working on your last request."}},
        {"ai_rate", {"ai_describe_err_rate", "That's the limit for today. Come back tomorrow."}},
        {"ai_failed", busy, AiNotice::TryAgain},
        {"ai_timeout", busy, AiNotice::TryAgain},
        {"offline",
         {"ai_describe_err_offline", "Can't reach the mod maker. Check your connection and try again."},
         AiNotice::TryAgain},
        {"", {"ai_describe_err_failed", "Something went wrong. Try again."}, AiNotice::TryAgain},
    };
    if (result.error == "bad_request" || result.error == "no_server")  // these tell the player why
        return {AiNotice::Error, LanguageKey::Raw(result.message)};
    const auto* failure = std::ranges::find(failures, result.error, &Failure::code);
    if (failure == std::end(failures)) failure--;
    return {AiNotice::Error, failure->text, failure->action};
}

}  // namespace game
