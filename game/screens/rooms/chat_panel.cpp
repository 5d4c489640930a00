#include "game/screens/rooms/chat_panel.h"

#include <algorithm>

#include "engine/core/time.h"
#include "engine/input/input.h"
#include "engine/types/type.h"
#include "engine/ui/doc/controls.h"
#include "engine/ui/event_system.h"
#include "game/editor/runtime_scene_editor.h"
#include "game/framework/localization/document_texts.h"
#include "game/multiplayer/chat/text_chat.h"
#include "game/multiplayer/rooms/room_manager.h"
#include "game/screens/settings/parental_lock.h"

using namespace engine;

namespace game {

static constexpr std::size_t kLines = 6;
static constexpr double kStays = 12;  // seconds, in a match

void MultiplayerChatPanel::OnAwake() { UIOptionParental::BindChat(*this, true); }

void MultiplayerChatPanel::OnDestroy() {
    UIOptionParental::BindChat(*this, false);
    UXMLController::OnDestroy();
}

bool MultiplayerChatPanel::WireUI(doc::Element& root) {
    const auto input = root.Find<doc::TextField>("chat-input");
    if (!input) return false;
    LocalizeTree(root);
    WireCallback<doc::KeyDown>(input, [this](doc::KeyDown& event) {
        if (event.key == Key::Enter || event.key == Key::NumpadEnter) Send();
        if (event.key == Key::Escape) Open(false);
    });
    newLine_ = MultiplayerTextChat::onLine.Add([this] { changed_ = true; });
    Open(false);
    return true;
}

void MultiplayerChatPanel::Open(bool open) {
    open_ = open;
    const auto input = Root()->Find<doc::TextField>("chat-input");
    input->Set("");
    ShowElement(*Root(), "chat-input", open);
    ShowElement(*Root(), "chat-hint", !open);
    open ? input->Focus() : input->Blur();
}

void MultiplayerChatPanel::Send() {
    MultiplayerTextChat::current->SendChat(Root()->Find<doc::TextField>("chat-input")->Value());
    Open(false);
}

void MultiplayerChatPanel::OnUpdate() {
    if (!IsWired() || !MultiplayerTextChat::current) return;
    ShowLines();
    Root()->Find("chat")->Class("beside-inspector", RuntimeSceneEditor::IsRunning());
    if (open_ || !ScreenIsFree() || !Input::Released(Key::T) || ui::EventSystem::IsEditingText()) return;
    Open(true);
}

void MultiplayerChatPanel::ShowLines() {
    const auto& all = MultiplayerTextChat::current->Lines();
    const bool stays = MultiplayerRoomManager::current || open_;
    const auto fresh =
        std::ranges::count_if(all, [&](const auto& line) { return stays || Time::Real() - line.at < kStays; });
    const std::size_t count = std::min(kLines, std::size_t(fresh));
    if (!std::exchange(changed_, false) && count == shown_) return;
    shown_ = count;
    doc::Element& log = *Root()->Find("chat-log");
    log.Clear();
    for (std::size_t i = all.size() - count; i < all.size(); i++) {
        const auto row = log.AddNew<doc::Label>();
        row->SetMarkup(false);
        row->Class("chat-line");
        row->Class("system", all[i].author.empty());
        row->Set(all[i].author.empty() ? all[i].text : all[i].author + ": " + all[i].text);
    }
}

void MultiplayerChatPanel::Describe(Type<MultiplayerChatPanel>& t) { t.Name("MultiplayerChatPanel").Base<UXMLController>(); }

}  // namespace game
