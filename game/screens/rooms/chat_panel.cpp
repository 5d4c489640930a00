#include "game/screens/rooms/chat_panel.h"

#include <algorithm>

#include "engine/core/time.h"
#include "engine/input/input.h"
#include "engine/input/screen.h"
#include "engine/scene/find.h"
#include "engine/types/type.h"
#include "engine/ui/doc/controls.h"
#include "engine/ui/doc/document.h"
#include "engine/ui/doc/scroll_view.h"
#include "engine/ui/event_system.h"
#include "engine/ui/pointers.h"
#include "game/editor/runtime_scene_editor.h"
#include "game/framework/localization/document_texts.h"
#include "game/framework/ui/focus.h"
#include "game/framework/ui/input/hands.h"
#include "game/framework/ui/pastimes.h"
#include "game/framework/ui/screens/pad_keyboard.h"
#include "game/framework/util/words.h"
#include "game/multiplayer/rooms/room_manager.h"
#include "game/screens/roam/freeroam_map.h"
#include "game/screens/rooms/drag_board.h"
#include "game/screens/settings/parental_lock.h"

using namespace engine;

namespace game {

// seconds that a line is shown; seconds that it takes to fade at their end
static constexpr double kStays = 5, kFades = 0.8;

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
        Input::Consume(event.key);  // else the screen beneath would leave the room, or pause the match
        sends ? Send() : Open(false);
    });
    WireClick(root.Find<doc::Button>("chat-toggle-btn"), [this] {
        if (MultiplayerTextChat::current && ScreenIsFree()) Open(true);
    });
    WireClick(root.Find<doc::Button>("chat-send"), [this] { Send(); });
    newLine_ = MultiplayerTextChat::onLine.Add([this] { changed_ = true; });
    runBegins_ = Pastimes::onClose.Add([this] { CloseUnlessWriting(); });
    Open(false);
    return true;
}

void MultiplayerChatPanel::Open(bool open) {
    open_ = open;
    const auto input = Root()->Find<doc::TextField>("chat-input");
    input->Set("");
    ShowElement(*Root(), "chat-window", open);
    for (const char* part : {"chat-feed", "chat-toggle-btn"}) ShowElement(*Root(), part, !open);
    changed_ = true;
    if (open) {
        inRoom_ = !!MultiplayerRoomManager::current;
        focusBefore_ = TakeFocus();
        return input->Focus();
    }
    input->Blur();
    if (const auto element = std::exchange(focusBefore_, {}).lock(); element && ScreenIsFree()) element->Focus();
}

// Players who have begun a line when the match or their turn starts may finish it. For all others the chat closes, or they would type
// "wwww" instead of driving.
void MultiplayerChatPanel::CloseUnlessWriting() {
    if (open_ && Root()->Find<doc::TextField>("chat-input")->Value().empty()) Open(false);
}

// Whether a press outside closes the chat. What lies there gets the press, too.
bool MultiplayerChatPanel::IsPressedElsewhere() const {
    const doc::Element& window = *Root()->Find("chat-window");
    return !PadKeyboard::IsOpen() && std::ranges::any_of(ui::PointersNow(), [&](const ui::Pointer& pointer) {
        return pointer.pressed && !window.World().Contains(window.OnPanel()->FromScreen(pointer.at));
    });
}

// In a room the field stays open for more lines, until an empty one is sent. In a match it closes, since drivers need their
// keys.
void MultiplayerChatPanel::Send() {
    const auto input = Root()->Find<doc::TextField>("chat-input");
    const std::string line = input->Value();
    if (MultiplayerTextChat::current) MultiplayerTextChat::current->SendChat(line);
    if (line.empty() || !MultiplayerRoomManager::current || byPad_) return Open(false);
    input->Set("");
    input->Focus();
}

void MultiplayerChatPanel::OnUpdate() {
    if (!IsWired() || !MultiplayerTextChat::current) return;
    ShowLines();
    Root()->Find("chat")->Class("beside-inspector", RuntimeSceneEditor::IsRunning());
    Root()->Find("chat")->Class("in-room", !!MultiplayerRoomManager::current);
    Root()->Find("chat")->Class("tall", Screen::Height() > Screen::Width());
    constexpr auto kWide = UIPanelSettingsFactory::HudReferenceResolution;
    const bool isNarrow = Screen::Width() * kWide.height < Screen::Height() * kWide.width;
    Root()->Find("chat")->Class("above-large-times", isNarrow && Find::First<DragBoard>());
    Root()->Find("chat")->Class("below-map", FreeroamMap::opened);  // else the chat's lines would cover the list of drivers
    ShowKeyHints(*Root());
    ShowElement(*Root(), "chat-toggle-btn", !open_ && ScreenIsFree());
    if (open_ && IsPressedElsewhere()) {
        focusBefore_.reset();  // the focus has gone where the player pressed
        Open(false);
    }
    if (open_) {
        const bool leftRoom = std::exchange(inRoom_, !!MultiplayerRoomManager::current) && !inRoom_;
        const bool leftKeyboard = std::exchange(byPad_, byPad_ && PadKeyboard::IsOpen()) && !byPad_;
        if (leftKeyboard) Open(false);
        if (leftRoom) CloseUnlessWriting();
        return;
    }
    byPad_ = Hands::Presses(Key::PadRightStick);
    if ((!byPad_ && !Input::Released(Key::T)) || !ScreenIsFree() || ui::EventSystem::IsEditingText()) return;
    Open(true);
    if (byPad_) PadKeyboard::Open();
}

bool MultiplayerChatPanel::Shows(const MultiplayerTextChat::Line& line, double seconds) const {
    const bool stays = MultiplayerRoomManager::current && !line.author.empty();
    return stays || Time::Real() - line.at < seconds;
}

// Shows all stored lines while the chat is open, and otherwise only new ones.
void MultiplayerChatPanel::ShowLines() {
    const auto& all = MultiplayerTextChat::current->Lines();
    if (open_) {
        if (!std::exchange(changed_, false)) return;
        auto* const log = Root()->Find<doc::ScrollView>("chat-log").get();
        log->Clear();
        for (const auto& line : all) AddLine(*log, line);
        return log->ScrollTo({0, kInfinity});
    }
    std::array<const MultiplayerTextChat::Line*, kLines> fresh{};
    std::array<double, kLines> feed{};
    std::size_t count = 0;
    for (auto line = all.rbegin(); line != all.rend() && count < kLines; ++line)
        if (Shows(*line, kStays)) fresh[count] = &*line, feed[count++] = line->at;
    doc::Element& list = *Root()->Find("chat-feed");
    if (std::exchange(feed_, feed) != feed || std::exchange(changed_, false)) {
        changed_ = false;
        list.Clear();
        for (std::size_t i = count; i-- > 0;) AddLine(list, *fresh[i]);
    }
    for (std::size_t i = 0; i < count; i++) {
        doc::Element& row = *list.Children()[count - 1 - i];
        const bool fades = !Shows(*fresh[i], kStays - kFades);
        if (row.Has("fade-out") != fades) row.Class("fade-out", fades);
    }
}

void MultiplayerChatPanel::AddLine(doc::Element& list, const MultiplayerTextChat::Line& line) {
    const auto row = list.AddNew<doc::Label>();
    row->picks = false;
    row->Class("chat-line");
    row->Class("system", line.author.empty());
    row->SetMarkup(!line.author.empty());
    row->Set(line.author.empty()
                 ? line.text
                 : "<color=#FFBF13>" + EscapeRichText(line.author) + "</color>: " + EscapeRichText(line.text));
}

void MultiplayerChatPanel::Describe(Type<MultiplayerChatPanel>& t) { t.Name("MultiplayerChatPanel").Base<UXMLController>(); }

}  // namespace game
