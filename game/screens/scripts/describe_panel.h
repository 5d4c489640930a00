#pragma once

#include "game/framework/ui/uxml_dialog.h"
#include "game/scripting/describe/describe.h"

namespace game {

// The sheet beside the level in which players talk with the assistant. While the level is test-driven a small button stands for
// it. It shows what AiDescribe says, and is hidden rather than closed.
class AiDescribePanel final : public UXMLDialog {
public:
    static AiDescribePanel& Create(std::shared_ptr<AiDescribe>);

    void Open(const std::string& kind, const std::string& entryId);
    bool IsOpen() const { return State() == VisualState::Shown; }
    void SetPlaying(bool);

    void OnUnwire() override;

    static void Describe(engine::Type<AiDescribePanel>&);

private:
    std::string UxmlResourcePath() const override { return "UI/AiDescribe"; }
    std::string DialogRootName() const override { return "describe-backdrop"; }
    int PanelSortingOrder() const override { return 31900; }  // below the dialogs
    bool WireUI(doc::Element& root) override;
    void OnWired() override;
    bool OnBackRequested() override;
    void OnShow() override;
    void OnHide() override { Redraw(); }

    void Redraw();
    void DrawNotice();
    void DrawTurns();
    void DrawQuestions();
    void DrawQuestion(doc::Element& list, const AiQuestion&);
    void DrawQuickChanges(const std::optional<AiEntryInfo>&);
    void DrawQuickChange(doc::Element& list, const ScriptPropertyInfo&, const std::string& stored);

    void Send();
    void SetPrompt(std::string text);
    void SetLook(bool);
    void FocusPrompt();  // so that the player can go on writing at once
    void ActOnNotice();
    void LeaveScreenTo(AiNotice::Action);  // hides the sheet, which would cover what the action shows
    void QueueValue(const std::string& field, std::string stored);
    void FlushValue();

    std::string Prompt() const;
    void Tap(std::string_view button, std::function<void()>);
    void Write(std::string_view name, const LanguageKey&) const;
    // Sets a class of the root, for the style sheet
    void Mark(std::string_view cls, bool on) const { Root()->Class(cls, on); }
    void Reveal(doc::Ptr<doc::Element>);

    std::shared_ptr<AiDescribe> describe_;
    engine::Subscription changed_, arranging_;
    bool playing_ = false, look_ = false, worked_ = false;
    std::pair<std::string, int> turnsShown_;  // the entry whose conversation is shown, and its revision
    int questionsShown_ = 0;
    std::optional<std::string> quickFor_;  // the entry whose settings are shown, and the source that they come from
    doc::Timer pulse_, valueDelay_;
    std::optional<std::pair<std::string, std::string>> pendingValue_;
};

}  // namespace game
