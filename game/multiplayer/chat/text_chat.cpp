#include "game/multiplayer/chat/text_chat.h"

#include <algorithm>

#include "engine/core/time.h"
#include "engine/core/utf16.h"
#include "engine/types/type.h"
#include "game/framework/localization/language.h"
#include "game/framework/util/profanity_filter.h"
#include "game/multiplayer/entities/network_player.h"
#include "game/multiplayer/rooms/room_manager.h"
#include "game/multiplayer/session/fusion_launcher.h"

using namespace engine;

namespace game {

// a line costs so many seconds, and each player may be so many seconds in advance
static constexpr double kALine = 1, kAtOnce = 5;

// Shortens the text to so many bytes at most, without cutting a character in two.
static std::string_view Cut(std::string_view text, std::size_t most) {
    if (text.size() <= most) return text;
    while (most > 0 && (text[most] & 0xC0) == 0x80) most--;
    return text.substr(0, most);
}

void MultiplayerTextChat::OnSpawned() {
    current = this;
    roomSays_ =
        MultiplayerRoomManager::onSystemMessage.Add([this](std::string text) { DisplaySystemMessage(std::move(text)); });
    playerLeft_ = FusionLauncher::onPlayerLeftAction.Add([this](PlayerRef player) { TellLeft(player); });
    Call(&MultiplayerTextChat::LearnNames, 1, 1);
}

void MultiplayerTextChat::OnDespawned(bool) {
    roomSays_.End();
    playerLeft_.End();
    CancelCalls();
    if (current == this) current = nullptr;
}

void MultiplayerTextChat::SendChat(std::string_view text) {
    const std::string clean(Cut(LocalProfanityFilter::CleanProfanities(text), kLongest));
    if (Network() && !clean.empty()) rpcSendMessageToClients_(clean);
}

void MultiplayerTextChat::Take(Sender sender, std::string text) {
    double& quiet = quietUntil_[sender.player];
    const double now = Time::Real();
    if (quiet - now > kALine * kAtOnce) return;
    quiet = std::max(quiet, now) + kALine;
    std::erase_if(text, [](unsigned char letter) { return letter < ' '; });
    // checked here as well, since the sender's game may have been changed
    text = LocalProfanityFilter::CleanProfanities(text);
    Add(NetworkEntity::DisplayNameOr(NetworkPlayer::GetPlayer(sender.player), "Player"), std::string(Cut(text, kLongest)));
}

void MultiplayerTextChat::LearnNames() {
    for (const NetworkPlayer* player : NetworkEntity::Players())
        if (const std::string name = NetworkEntity::DisplayNameOr(player, ""); !name.empty())
            names_[player->InputAuth()] = name;
}

void MultiplayerTextChat::TellLeft(PlayerRef player) {
    if (const auto gone = names_.extract(player))
        DisplaySystemMessage(Language::GetTranslation(LanguageKey("mp_has_left", "[{0}] has left").With(gone.mapped())));
}

void MultiplayerTextChat::DisplaySystemMessage(std::string message) { Add("", std::move(message)); }

void MultiplayerTextChat::WithdrawSystemMessage(std::string_view message) {
    const auto isIt = [&](const Line& line) { return line.author.empty() && line.text == message; };
    const auto last = std::find_if(lines_.rbegin(), lines_.rend(), isIt);
    if (last == lines_.rend()) return;
    lines_.erase(std::next(last).base());
    onLine.Raise();
}

void MultiplayerTextChat::Add(std::string author, std::string text) {
    lines_.push_back({std::move(author), std::move(text), Time::Real()});
    if (lines_.size() > MaxChatRows) lines_.pop_front();
    onLine.Raise();
}

void MultiplayerTextChat::Describe(Type<MultiplayerTextChat>& t) {
    t.Name("MultiplayerFusion.MultiplayerTextChat").Base<NetworkBehaviour>();
}

}  // namespace game
