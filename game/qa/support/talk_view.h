#pragma once

#include <optional>

#include "engine/core/date_time.h"
#include "engine/ui/doc/controls.h"
#include "game/qa/support/talk.h"

namespace game {

namespace doc = engine::ui::doc;

// Shows a talk, newest below, with a field for the next word. Looks for news every five seconds.
class SupportTalkView {
public:
    explicit SupportTalkView(doc::Element& place);  // fills this element

    void Show(std::shared_ptr<SupportTalk>);  // null: none, and its pictures are freed
    void Update();                            // call it each frame while the view is visible

private:
    void SendReply();
    void ShowDraft();
    void AddBubbles();
    void AddPause(std::optional<engine::DateTime> last, std::optional<engine::DateTime> next);
    void AddHead(doc::Element& bubble, const SupportTalk::Said&);
    void AddText(doc::Element& bubble, const SupportTalk::Said&);
    void AddRequest(doc::Element& bubble, const SupportTalk::Said&);
    void AddQuestion(doc::Element& bubble, const SupportTalk::Said&);

    doc::Ptr<doc::ScrollView> list_;
    doc::Ptr<doc::Label> trouble_, empty_;
    doc::Ptr<doc::TextField> reply_, email_;
    doc::Ptr<doc::Button> attach_, send_;
    doc::Ptr<doc::Element> pictures_;  // the pictures that go with the message
    std::shared_ptr<SupportTalk> talk_;
    int shown_ = -1;  // the version of the talk that is shown
    std::size_t shownCount_ = 0;
    bool sending_ = false;
    double nextLook_ = 0;
};

}  // namespace game
