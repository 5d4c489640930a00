#include "game/replay/viewer/transport.h"

#include <fmt/format.h>

#include "game/framework/localization/language.h"
#include "game/framework/util/words.h"
#include "game/online/backend/account.h"
#include "game/replay/director/director.h"
#include "game/replay/director/replay_camera.h"
#include "game/replay/library/replay_library.h"
#include "game/replay/viewer/labels.h"

using namespace engine;

namespace game::ReplayEditing {
namespace {

using enum ReplayCameraMode;

constexpr float Speeds[] = {0.25f, 0.5f, 1, 2};
constexpr int DefaultSpeed = 2;
constexpr const char* AspectLabels[] = {"16:9", "9:16", "1:1"};
constexpr std::pair<ReplayCameraMode, const char*> kModeButtons[] = {
    {Cinematic, "mode-cinematic"}, {Chase, "mode-chase"}, {Orbit, "mode-orbit"},
    {Free, "mode-free"},           {TV, "mode-tv"},       {Keyframed, "mode-keyframed"}};

bool Changes(int& shown, int now) { return std::exchange(shown, now) != now; }

}  // namespace

Transport::Transport(Desk& desk)
    : desk_(desk),
      playButton_(desk.Get("play-btn")),
      zoomPlay_(desk.Get("zoom-play-btn")),
      commentaryButton_(desk.Get("commentary-btn")),
      timeLabel_(desk.Get<doc::Label>("time-label")),
      zoomTime_(desk.Get<doc::Label>("zoom-time")) {
    for (const char* button : {"play-btn", "zoom-play-btn"}) desk.OnClick(button, [this] { TogglePlay(); });
    for (const char* button : {"speed-btn", "zoom-speed-btn"})
        desk.OnClick(button, [this] { SetSpeed((speedIndex_ + 1) % std::size(Speeds)); });
    for (const auto& [mode, button] : kModeButtons) desk.OnClick(button, [this, mode] { SetMode(mode); });
    desk.OnClick("cam-btn", [&menu = desk.Get("cam-menu")] { menu.Class("hidden", !menu.Has("hidden")); });
    desk.OnClick("truck-btn", [] {
        Desk::Camera().focusTruck = (Desk::Camera().focusTruck + 1) % int(Desk::Player().Recording().trucks.size());
    });
    desk.OnClick("level-reveal-btn", [this] {
        Desk::Player().ShowLevelAdded(!Desk::Player().LevelAddedShown());
        ShowHeader();
    });
}

void Transport::BeginWatching() {
    shown_ = {};
    SetSpeed(DefaultSpeed);
    desk_.Get("cam-menu").Class("hidden");
    ShowHeader();
    BuildRoundChips();
}

// ---- Buttons

void Transport::TogglePlay() const {
    ReplayPlayer& player = Desk::Player();
    if (!player.playing && !player.InTeaser() && !player.Repeat() && player.CurrentTime() >= player.EndTime() - 0.01f)
        player.SetTime(player.StartTime());
    desk_.MeanToPlay(!desk_.MeansToPlay());  // not whether it plays now: after a drag, the timeline may still be rolling
}

void Transport::SetSpeed(int index) {
    Desk::Player().speed = Speeds[speedIndex_ = index];
    for (const char* label : {"speed-label", "zoom-speed-label"}) desk_.Get<doc::Label>(label).Set(SpeedText(Speeds[index]));
}

void Transport::SetMode(ReplayCameraMode mode) const {
    if (mode == Orbit) Desk::Camera().EnterOrbit();
    else if (mode == Free) Desk::Camera().EnterFree();
    else Desk::Camera().mode = mode;
    desk_.Get("cam-menu").Class("hidden");
    desk_.Get("cam-btn").Focus();
}

// ---- The header

void Transport::ShowHeader() const {
    const ReplayPlayer& player = Desk::Player();
    const ReplayRecording& recording = player.Recording();
    const auto show = [this](const char* label, const LanguageKey& text) {
        desk_.Get<doc::Label>(label).Set(Language::GetTranslation(text));
    };
    desk_.Get<doc::Label>("title").Set(EscapeRichText(ReplayLibrary::DisplayName(recording)));

    const bool guest = recording.downloaded && !ReplayLibrary::Contains(recording.meta.id);
    desk_.root.Class("is-guest", guest);
    desk_.root.Class("is-admin", guest && ParseAccountAPI::UserHasAdminPrivileges());
    desk_.root.Class("has-owner", guest && !recording.meta.playerName.empty());
    desk_.root.Class("single-truck", recording.trucks.size() < 2);
    show("owner", LanguageKey("replay_by_owner", "BY {0}").With(EscapeRichText(recording.meta.playerName)));

    desk_.root.Class("level-changed", player.LevelChanged());
    desk_.Get("level-reveal-btn").Class("is-revealed", player.LevelAddedShown());
    const LanguageKey notice =
        player.LevelRemoved() < 1
            ? LanguageKey("replay_level_changed_hidden", "Level changed since this replay: {0} new objects hidden")
            : LanguageKey("replay_level_changed", "Level changed since this replay: {0} new objects hidden, {1} removed");
    show("level-notice-text", notice.With(player.LevelAdded(), player.LevelRemoved()));
}

void Transport::BuildRoundChips() {
    const std::vector<ReplayRound>& rounds = Desk::Player().Recording().rounds;
    doc::Element& row = desk_.Get("rounds");
    row.Clear();
    roundChips_.clear();
    desk_.root.Class("has-rounds", rounds.size() > 1);
    for (std::size_t i = 0; rounds.size() > 1 && i < rounds.size(); i++) {
        doc::Button& chip = *roundChips_.emplace_back(row.AddNew<doc::Button>().get());
        chip.Class("flat"), chip.Class("replay-round"), chip.Class("replay-round--b", i % 2);
        chip.AddNew<doc::Label>(EscapeRichText(directing::RoundTitle(rounds[i].source->meta, int(i) + 1)))
            ->Class("replay-round__name");
        chip.AddNew<doc::Label>()->Class("replay-round__time");
        desk_.OnClick(chip, [this, offset = rounds[i].offset] { desk_.scrubTarget = offset; });
    }
}

// ---- Each frame

void Transport::RefreshTransport() {
    static const doc::Word kPlaying = "is-playing", kOff = "is-off", kTeaser = "in-teaser", kCurrent = "is-current";
    const ReplayPlayer& player = Desk::Player();
    for (doc::Element* button : {&playButton_, &zoomPlay_}) button->Class(kPlaying, desk_.MeansToPlay());
    commentaryButton_.Class(kOff, !player.Edit().commentaryOn);
    desk_.root.Class(kTeaser, player.InTeaser());

    const float elapsed = player.InTeaser() ? 0 : player.Since(player.StartTime());
    if (Changes(shown_.tenths, TruncateToInt(elapsed * 10)))
        for (doc::Label* label : {&timeLabel_, &zoomTime_}) label->Set(FormatTime(elapsed));
    if (Changes(shown_.totalTenths, TruncateToInt(player.Length() * 10))) ShowLength();
    if (!roundChips_.empty() &&
        Changes(shown_.round, int(player.Recording().RoundAt(Desk::Playhead()) - player.Recording().rounds.data())))
        for (int i = 0; doc::Button * chip : roundChips_) chip->Class(kCurrent, i++ == shown_.round);
    if (Changes(shown_.aspect, std::min(int(player.Edit().aspect), 2)))
        desk_.Get<doc::Label>("aspect-label").Set(AspectLabels[shown_.aspect]);
    if (Changes(shown_.mode, int(Desk::Camera().mode))) ShowCameraButton(Desk::Camera().mode);
    if (Changes(shown_.truck, Desk::Camera().focusTruck)) ShowTruck(shown_.truck);
}

void Transport::ShowLength() const {
    const ReplayPlayer& player = Desk::Player();
    for (const char* label : {"duration-label", "zoom-total"}) desk_.Get<doc::Label>(label).Set(FormatTime(player.Length()));
    for (std::size_t i = 0; i < roundChips_.size(); i++) {
        const float seconds = player.Edit().PlaybackTime(player.StartTime(), player.Recording().rounds[i].offset);
        roundChips_[i]->Find<doc::Label>({}, "replay-round__time")->Set(FormatClock(seconds));
    }
}

void Transport::ShowCameraButton(ReplayCameraMode now) const {
    for (const auto& [mode, button] : kModeButtons) {
        desk_.Get(button).Class("is-active", mode == now);
        desk_.Get("cam-btn").Class(fmt::format("replay-cam--{}", ModeSlug(mode)), mode == now);
    }
    desk_.Get<doc::Label>("cam-label")
        .Set(now == Cinematic ? Language::GetTranslation({"replay_cam_edited", "MY EDIT"}) : ModeLabel(now));
    desk_.Get("shot-band").Class("is-inactive", now != Cinematic && now != Keyframed);
}

void Transport::ShowTruck(int index) const {
    const ReplayRecording& recording = Desk::Player().Recording();
    const ReplayTruck* const truck = recording.HasTruck(index) ? &recording.trucks[index] : nullptr;
    const std::string driver = truck && truck->playerName != truck->name ? truck->playerName : "";
    desk_.Get<doc::Label>("truck-label").Set(truck ? EscapeRichText(truck->name) : "");
    desk_.Get<doc::Label>("driver-label").Set(EscapeRichText(driver));
    desk_.Get("truck-btn").Class("has-driver", !driver.empty());
}

}  // namespace game::ReplayEditing
