#include "game/modes/match/scripted/ui_mirror.h"

#include <algorithm>

#include "engine/core/log.h"
#include "engine/core/time.h"
#include "engine/net/session/session.h"
#include "engine/types/codec.h"
#include "game/multiplayer/session/fusion_launcher.h"
#include "game/multiplayer/session/fusion_utility.h"
#include "game/run/scripts/game_ui.h"
#include "game/run/scripts/mod_system.h"
#include "game/screens/settings/parental_lock.h"

using namespace engine;

namespace game {

using Link = ScriptUiLink;

static constexpr double kBetweenSends = 0.1;           // seconds
static constexpr std::size_t kLargestBlock = 150'000;  // bytes; larger data is sent in several blocks

Link::ScriptUiLink(const NetworkBehaviour& runner, Ends ends)
    : runner_(runner),
      ends_(std::move(ends)),
      mirror_({}, ModSystem::Instance().Ui().limits),
      layer_(ModSystem::Instance().UiSurface().AddLayer("script-ui-mirror", true)),
      received_(FusionLauncher::onDataSetReceivedAction.Add([this](const ReliableDataSet& set) { Receive(set); })),
      chatSwitched_(UIOptionParental::onlineChatSwitched.Add([](bool allowed) { isTypingForbidden = !allowed; })) {
    isTypingForbidden = !UIOptionParental::OnlineChatEnabled();
    mirror_.AttachClient(layer_, ModSystem::Instance().UiSurface().area, ends_.send, ends_.images);
}

Link::~ScriptUiLink() {
    isTypingForbidden = false;
    mirror_.ClearClient();
    layer_->Remove();
    GameUI::ResetAll();
}

void Link::Update() {
    if (!runner_.IsMine()) {
        ModSystem::Instance().Ui().Tick();  // called by hand, since scripts don't run on this peer
        GameUI::Tick();
        return mirror_.TickClient();
    }
    if (mirror_.ClientElementCount()) mirror_.ClearClient();  // left from when another player was the host
    if (Time::Unscaled() < nextSend_) return;
    nextSend_ = Time::Unscaled() + kBetweenSends;
    Send();
}

// ---- The host

void Link::Send() {
    mirror_.BeginCapture();
    if (ModSession::Active())
        for (const auto& layer : ModSystem::Instance().Ui().Layers())
            for (const auto& view : layer->views) {
                const int slot = view->isForOne ? ends_.slotOfTruck(view->owner.Get()) : Everyone;
                if (!view->isForOne || slot >= 0)
                    mirror_.Capture(view.get(), view->root, layer->script->entryId, int8_t(slot),
                                    {layer->script->entryId, ""});
            }
    mirror_.EndCapture();

    const NetworkSession& session = runner_.Network()->Session();
    const List<PlayerRef> players = session.Players();
    std::erase_if(peers_, [&](const auto& peer) { return !std::ranges::count(players, peer.first); });
    for (const PlayerRef player : players)
        if (player != session.Local()) SendTo(player, peers_[player]);
    mirror_.ClearOps();
}

// A change that is too large is not offered again: that player gets all documents anew, without those that never fit.
void Link::SendTo(PlayerRef player, Peer& peer) {
    if (peer.asks && answers_.Allows(player)) peer.asks = peer.synced = false;
    const auto slot = int8_t(ends_.slotOf(player));
    const bool isFull = !peer.synced, tellsGameUI = isFull || peer.gameUIVersion != GameUI::Version();
    const auto blocks = isFull ? mirror_.FullFor(slot, kLargestBlock) : std::vector<Bytes>{mirror_.DiffFor(slot)};
    const Bytes gameUI = tellsGameUI ? GameUI::Encode(ends_.truckOf(player)) : Bytes();
    if (!isFull && blocks[0].empty() && !tellsGameUI) return;

    const auto flags = uint8_t((isFull ? UiFull : 0) | (tellsGameUI ? UiHasGameUI : 0));
    bool isWhole = SendBlock(player, peer, flags, gameUI, blocks[0]);
    if (isFull && !isWhole) SendBlock(player, peer, flags, gameUI, {});
    for (std::size_t i = 1; i < blocks.size(); i++) isWhole &= SendBlock(player, peer, 0, {}, blocks[i]);
    peer.synced = isFull || isWhole;
    if (peer.synced) peer.gameUIVersion = GameUI::Version();
    if (const auto scripts = ModSession::Active(); scripts && !isWhole)
        scripts->ReportLimit("ui-size", "Multiplayer: a document of the scripts is too large for other players", {});
}

bool Link::SendBlock(PlayerRef player, Peer& peer, uint8_t flags, Span gameUI, Span ops) const {
    Bytes payload;
    const MirrorWriter to{payload};
    to.Put(UiWireVersion, int32_t(runner_.Network()->Session().Local().number), flags);
    if (flags & UiHasGameUI) to.Put(uint16_t(gameUI.size())), to.Append(gameUI);
    to.Append(ops);
    const bool sent =
        FusionUtility::SendReliablePayloadTo(runner_, player, peer.revision + 1, payload, ReliableDataType::ScriptUi);
    if (sent) peer.revision++;
    return sent;
}

void Link::Take(PlayerRef player, const MirrorInput& input) {
    const int slot = ends_.slotOf(player);
    if (slot < 0 || !ModSession::Active()) return;
    ScriptUiView::actor = ends_.truckOf(player);
    mirror_.Dispatch(int8_t(slot), input);
    ScriptUiView::actor = nullptr;
}

// ---- All others

void Link::AskForAll() {
    if (!std::exchange(asked_, true)) ends_.askForAll();
}

void Link::Receive(const ReliableDataSet& set) {
    if (set.dataType != ReliableDataType::ScriptUi || !runner_.Network() || runner_.IsMine() ||
        set.source != runner_.Network()->StateAuthority())
        return;
    const auto wrapped = TryUnwrapReliablePayload(set.GetAllContentBytes());
    if (!wrapped || wrapped->sender != runner_.Network()->Id() || wrapped->bytes.size() < UiHeaderSize) return;
    try {
        MirrorReader from{wrapped->bytes};
        if (from.Get<uint8_t>() != UiWireVersion) return;
        const auto epoch = from.Get<int32_t>();
        const auto flags = from.Get<uint8_t>();
        const bool isNext = epoch == epoch_ && wrapped->revision == revision_ + 1;
        if (!(flags & UiFull) && !isNext) return AskForAll();
        epoch_ = epoch, revision_ = wrapped->revision, asked_ = false;
        if (flags & UiFull) mirror_.ClearClient();
        if (flags & UiHasGameUI) GameUI::ApplyRemote(from.Take(from.Get<uint16_t>()));
        mirror_.Apply(from.rest);
    } catch (const FormatError& error) {
        Log::Warning(std::string("[MP][Scripted] Mod UI update could not be read (") + error.what() +
                     "); asking the host for all of it");
        AskForAll();
    }
}

}  // namespace game
