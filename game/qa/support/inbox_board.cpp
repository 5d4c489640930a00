#include "game/qa/support/inbox_board.h"

#include <algorithm>

#include "engine/assets/preferences.h"
#include "engine/types/type.h"
#include "game/framework/localization/document_texts.h"
#include "game/framework/qa/snagwire.h"
#include "game/framework/ui/menu_keys.h"
#include "game/framework/util/trim.h"
#include "game/qa/reports/short_text.h"
#include "game/qa/support/bugs_tab.h"
#include "game/qa/support/chat_tab.h"
#include "game/qa/support/pressable.h"
#include "game/qa/support/wishes_tab.h"

using namespace engine;

namespace game {
namespace {

constexpr const char* kTabs[] = {"chat-tab", "wishes-tab", "bugs-tab"};
constexpr const char* kBodies[] = {"chat-body", "wishes-body", "bugs-body"};

}  // namespace

void SnagwireInboxBoard::Open(Page page) { Spawn<SnagwireInboxBoard>().first_ = page; }

void SnagwireInboxBoard::OpenBug(std::string issueId, std::string title, const std::string& comment) {
    SnagwireInboxBoard& board = Spawn<SnagwireInboxBoard>();
    board.first_ = Bugs;
    board.bug_ = {std::move(issueId), std::move(title)};
    SupportBugsTab::TalkAbout(board.bug_.first)->draft->Append(comment);
}

bool SnagwireInboxBoard::WireUI(doc::Element& root) {
    const auto dialog = root.Find("dialog");
    if (!dialog) return false;
    LocalizeTree(root);
    for (std::size_t tab = 0; tab < tabs_.size(); tab++) MakePressable(*root.Find(kTabs[tab]), [this, tab] { Choose(tab); });
    WireClick(root.Find<doc::Button>("close"), [this] { OnBackRequested(); });

    const auto bugs = std::make_shared<SupportBugsTab>(*root.Find(kBodies[2]),
                                                       [this](std::string text) { Report(std::move(text)).Forget(); });
    const auto showBug = [this, bugs = bugs.get()](const std::string& id, const std::string& title) {
        Choose(Bugs);
        bugs->ShowBug(id, title);
    };
    tabs_ = {std::make_shared<SupportChatTab>(*root.Find(kBodies[0]), bugs, showBug),
             std::make_shared<SupportWishesTab>(*root.Find(kBodies[1])), bugs};
    Choose(std::min<std::size_t>(first_, Bugs));
    if (first_ == ReportBug) bugs->Write();
    if (!bug_.first.empty()) bugs->ShowBug(bug_.first, bug_.second);
    dialog->Class("hidden", false);
    return true;
}

void SnagwireInboxBoard::OnUnwire() {
    tabs_ = {};
    Preferences::Save();  // stores drafts that were not sent
    UXMLDialog::OnUnwire();
}

void SnagwireInboxBoard::Choose(std::size_t tab) {
    chosen_ = tab;
    for (std::size_t each = 0; each < tabs_.size(); each++) {
        Root()->Find(kTabs[each])->Class("is-selected", each == tab);
        ShowElement(*Root(), kBodies[each], each == tab);
    }
    for (std::size_t each = 0; each < tabs_.size(); each++) each == tab ? tabs_[each]->Enter() : tabs_[each]->LookForNews();
}

void SnagwireInboxBoard::OnUpdate() {
    UXMLDialog::OnUpdate();
    if (!IsWired() || !tabs_[0]) return;
    tabs_[chosen_]->Update();
    for (std::size_t each = 0; each < tabs_.size(); each++)
        Root()->Find(kTabs[each])->Class("news", each != chosen_ && tabs_[each]->HasNews());
}

bool SnagwireInboxBoard::OnBackRequested() {
    if (!tabs_[chosen_]->Back()) Close();
    return true;
}

// Sends a bug report. Its picture of the game is taken when these screens are gone.
Task<> SnagwireInboxBoard::Report(std::string text) {
    Close();
    for (int frame = 0; frame < 3; frame++) co_await NextFrame();
    const std::string_view all = Trim(text);
    constexpr std::size_t kTitle = 80;  // letters
    Snagwire::Report(FirstLetters(all.substr(0, all.find('\n')), kTitle), all);
}

void SnagwireInboxBoard::Describe(Type<SnagwireInboxBoard>& t) { t.Name("SnagwireInboxBoard").Base<UXMLDialog>(); }

}  // namespace game
