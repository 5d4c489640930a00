#pragma once

#include "engine/core/event.h"
#include "game/framework/localization/language_key.h"
#include "game/scripting/describe/history.h"
#include "game/scripting/describe/host.h"

namespace game {

// How something went, with a button for what can be done next.
struct AiNotice {
    enum Kind { Info, Success, Error };
    enum Action { None, TryAgain, TryIt, Tweak, Fix, Arrange };

    Kind kind;
    LanguageKey text;
    Action action = None;

    LanguageKey ActionText() const;
};

// The talk in which a player describes a mode or a mod, or a change to one: questions first, then the script, in the level at
// once. Each change can be taken back. Who shows it looks at everything anew after `changed`.
//     describe->Target("mode", "");
//     describe->Send("First to 5 flips wins", false);
class AiDescribe : public std::enable_shared_from_this<AiDescribe> {
public:
    static constexpr int kMaxPrompt = 4000, kMaxAnswer = 120;

    explicit AiDescribe(IAiDescribeHost& host) : host_(host) {}  // the host must call Stop before it is destroyed
    void Stop();

    // Sets what the talk is about: a new script of that kind ("mode" or "mod"), or one of the level's. A request that is
    // running stays with its own script.
    void Target(std::string kind, std::string entryId);
    void Refresh();  // call it when the level plays, or has stopped a script

    // Send and all other calls that take a while do nothing while the assistant is busy. `look`: the player speaks only of
    // how things look.
    void Send(const std::string& prompt, bool look);
    // Sends the answers to the assistant's questions, and the player's other remarks
    void Continue(const std::string& message);
    void MakeNow(const std::string& message);  // makes the script now, without further questions
    void Act(AiNotice::Action);
    void Cancel();

    void Choose(const std::string& question, std::string_view answer);  // "": none
    void Queue(const std::string& prompt, bool look);                   // sent after what runs now, if that ends well
    std::string TakePending();
    const std::string& LastPrompt() const { return lastPrompt_; }  // "": since the last Target there was none

    bool Undo(int turn);
    bool Redo(int turn);
    // changes a setting, but adds no turn to the history
    bool SetValue(const std::string& field, const std::string& stored);

    std::optional<AiEntryInfo> Entry() const { return entryId_.empty() ? std::nullopt : host_.Entry(entryId_); }
    const std::string& EntryId() const { return entryId_; }
    const std::string& Kind() const { return kind_; }
    bool Busy() const { return busy_; }
    const LanguageKey& Status() const { return status_; }  // what the assistant is doing, while it is busy
    const std::optional<AiNotice>& Notice() const { return notice_; }
    const std::string& Pending() const { return pending_; }

    // The assistant's open questions. Asking returns the number of their round; 0: none are open.
    int Asking() const { return questions_.empty() ? 0 : rounds_; }
    const std::vector<AiQuestion>& Questions() const { return questions_; }
    std::string AnswerOf(const std::string& question) const;
    const std::string& Idea() const { return idea_; }                    // the idea that the questions are about
    const std::vector<AiAnswer>& Exchange() const { return exchange_; }  // the questions and answers of earlier rounds

    const AiTurnHistory& History() const { return history_; }

    // Converts the value of a setting to the form that the level stores. None: it doesn't fit.
    static std::optional<std::string> Stored(const ScriptPropertyInfo&, const Json&);
    static std::string WithChoices(const std::string& prompt, const std::vector<AiAnswer>&);

    std::string language{"en"};  // the language of the assistant's questions
    engine::Event<> changed;

private:
    using Answers = std::vector<AiAnswer>;
    struct Job {
        std::string op, prompt{};
        Answers answers{};
        std::string entryId{}, kind{}, path{};  // of the job's script, as it was when the job was sent
    };

    engine::Task<> StartAsync(std::string prompt, bool look);
    engine::Task<> AskAsync();
    engine::Task<> MakeAsync();
    engine::Task<> RunAsync(Job);
    engine::Task<std::optional<AiResult>> RequestAsync(AiRequest);  // empty: the player has stopped the request
    AiRequest BuildRequest(const Job&) const;
    void Begin(std::string_view stage);
    void ShowStage(std::string_view stage);
    AiNotice NoticeOf(const AiResult&) const;
    void Show(AiNotice notice) { notice_ = std::move(notice); }
    void Tell(const Job&, AiNotice);
    bool IsAbout(const Job& job) const { return job.entryId == entryId_ && job.kind == kind_; }
    void ForgetQuestions();
    void CollectAnswers(std::string_view message);

    // results.cpp
    void Apply(const Job&, const AiResult&);
    void ApplyFiles(const Job&, const AiEntryInfo&, const AiResult&);
    void ApplyValues(const Job&, const AiEntryInfo&, const AiResult&);
    void AddEntry(const Job&, const AiResult&);
    bool Record(const Job&, const AiEntryInfo& before, AiSnapshot after, const std::string& summary);
    bool ApplyTurn(int turn, bool undo);
    void Follow(const std::string& oldId, const std::string& newId);

    IAiDescribeHost& host_;
    AiTurnHistory history_;
    std::string kind_{"mode"}, entryId_;

    bool busy_ = false;
    LanguageKey status_;
    std::optional<AiNotice> notice_;
    std::optional<engine::CancelSource> cancel_;
    engine::Task<> running_;

    std::vector<AiQuestion> questions_;
    std::map<std::string, std::string> chosen_;
    Answers exchange_;
    std::string idea_;
    bool lastQuestions_ = false;
    int round_ = 0, rounds_ = 0;  // rounds of questions: for this idea, and in all

    std::string pending_, lastPrompt_;
    bool pendingLook_ = false, lastLook_ = false;
    std::optional<Job> lastJob_;  // none: the last request only asked questions
};

}  // namespace game
