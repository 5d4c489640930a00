#include "game/screens/rooms/chat_panel.h"

#include <algorithm>

#include "engine/core/time.h"
#include "engine/input/input.h"
#include "engine/types/type.h"
#include "engine/ui/doc/controls.h"
#include "engine/ui/event_system.h"
#include "game/editor/runtime_scene_editor.h"
#include "game/framework/localization/document_texts.h"
#include "game/framework/ui/focus.h"
#include "game/framework/ui/screens/pad_keyboard.h"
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
        const bool sends = event.key == Key::Enter || event.key == Key::NumpadEnter;
        if (!sends && event.key != Key::Escape) return;
        Input::Consume(event.key);  // or the screen beneath would leave the room, or pause the match
        sends ? Send() : Open(false);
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
    if (open) {
        focusBefore_ = TakeFocus();
        return input->Focus();
    }
    input->Blur();
    if (const auto element = std::exchange(focusBefore_, {}).lock(); element && ScreenIsFree()) element->Focus();
}

void MultiplayerChatPanel::Send() {
    MultiplayerTextChat::current->SendChat(Root()->Find<doc::TextField>("chat-input")->Value());
    Open(false);
}

void MultiplayerChatPanel::OnUpdate() {
    if (!IsWired() || !MultiplayerTextChat::current) return;
    ShowLines();
    Root()->Find("chat")->Class("beside-inspector", RuntimeSceneEditor::IsRunning());
    ShowKeyHints(*Root());
    ShowElement(*Root(), "chat-hints", !open_ && ScreenIsFree());
    if (open_) {
        if (std::exchange(byPad_, byPad_ && PadKeyboard::IsOpen()) != byPad_) Open(false);
        return;
    }
    byPad_ = Input::Released(Key::PadRightStick);
    if ((!byPad_ && !Input::Released(Key::T)) || !ScreenIsFree() || ui::EventSystem::IsEditingText()) return;
    Open(true);
    if (byPad_) PadKeyboard::Open();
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
