#include "game/replay/viewer/transport.h"

#include <fmt/format.h>

#include "game/framework/localization/language.h"
#include "game/framework/util/words.h"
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
    : _desk(desk),
      _playButton(desk.Get("play-btn")),
      _zoomPlay(desk.Get("zoom-play-btn")),
      _commentaryButton(desk.Get("commentary-btn")),
      _timeLabel(desk.Get<doc::Label>("time-label")),
      _zoomTime(desk.Get<doc::Label>("zoom-time")) {
    for (const char* button : {"play-btn", "zoom-play-btn"}) desk.OnClick(button, [this] { TogglePlay(); });
    for (const char* button : {"speed-btn", "zoom-speed-btn"})
        desk.OnClick(button, [this] { SetSpeed((_speedIndex + 1) % std::size(Speeds)); });
    for (const auto& [mode, button] : kModeButtons) desk.OnClick(button, [this, mode] { SetMode(mode); });
    desk.OnClick("cam-btn", [&menu = desk.Get("cam-menu")] { menu.Class("hidden", !menu.Has("hidden")); });
    desk.OnClick("truck-btn", [] {
        Desk::Camera().FocusTruck = (Desk::Camera().FocusTruck + 1) % int(Desk::Player().Recording().Trucks.size());
    });
    desk.OnClick("level-reveal-btn", [this] {
        Desk::Player().ShowLevelAdded(!Desk::Player().LevelAddedShown());
        ShowHeader();
    });
}

void Transport::BeginWatching() {
    _shown = {};
    SetSpeed(DefaultSpeed);
    _desk.Get("cam-menu").Class("hidden");
    ShowHeader();
    BuildRoundChips();
}

// ---- Buttons

void Transport::TogglePlay() const {
    ReplayPlayer& player = Desk::Player();
    if (!player.Playing && !player.InTeaser() && !player.Repeat() && player.CurrentTime() >= player.EndTime() - 0.01f)
        player.SetTime(player.StartTime());
    player.Playing ^= true;
}

void Transport::SetSpeed(int index) {
    Desk::Player().Speed = Speeds[_speedIndex = index];
    for (const char* label : {"speed-label", "zoom-speed-label"}) _desk.Get<doc::Label>(label).Set(SpeedText(Speeds[index]));
}

void Transport::SetMode(ReplayCameraMode mode) const {
    if (mode == Orbit) Desk::Camera().EnterOrbit();
    else if (mode == Free) Desk::Camera().EnterFree();
    else Desk::Camera().Mode = mode;
    _desk.Get("cam-menu").Class("hidden");
    _desk.Get("cam-btn").Focus();
}

// ---- The header

void Transport::ShowHeader() const {
    const ReplayPlayer& player = Desk::Player();
    const ReplayRecording& recording = player.Recording();
    const auto show = [this](const char* label, const LanguageKey& text) {
        _desk.Get<doc::Label>(label).Set(Language::GetTranslation(text));
    };
    _desk.Get<doc::Label>("title").Set(EscapeRichText(ReplayLibrary::DisplayName(recording)));

    const bool guest = recording.Downloaded && !ReplayLibrary::Contains(recording.Meta.Id);
    _desk.root.Class("is-guest", guest);
    _desk.root.Class("has-owner", guest && !recording.Meta.PlayerName.empty());
    _desk.root.Class("single-truck", recording.Trucks.size() < 2);
    show("owner", LanguageKey("replay_by_owner", "BY {0}").With(EscapeRichText(recording.Meta.PlayerName)));

    _desk.root.Class("level-changed", player.LevelChanged());
    _desk.Get("level-reveal-btn").Class("is-revealed", player.LevelAddedShown());
    const LanguageKey notice =
        player.LevelRemoved() < 1
            ? LanguageKey("replay_level_changed_hidden", "Level changed since this replay: {0} new objects hidden")
            : LanguageKey("replay_level_changed", "Level changed since this replay: {0} new objects hidden, {1} removed");
    show("level-notice-text", notice.With(player.LevelAdded(), player.LevelRemoved()));
}

void Transport::BuildRoundChips() {
    const std::vector<ReplayRound>& rounds = Desk::Player().Recording().Rounds;
    doc::Element& row = _desk.Get("rounds");
    row.Clear();
    _roundChips.clear();
    _desk.root.Class("has-rounds", rounds.size() > 1);
    for (std::size_t i = 0; rounds.size() > 1 && i < rounds.size(); i++) {
        doc::Button& chip = *_roundChips.emplace_back(row.AddNew<doc::Button>().get());
        chip.Class("flat"), chip.Class("replay-round"), chip.Class("replay-round--b", i % 2);
        chip.AddNew<doc::Label>(EscapeRichText(directing::RoundTitle(rounds[i].Source->Meta, int(i) + 1)))
            ->Class("replay-round__name");
        chip.AddNew<doc::Label>()->Class("replay-round__time");
        _desk.OnClick(chip, [this, offset = rounds[i].Offset] { _desk.scrubTarget = offset; });
    }
}

// ---- Each frame

void Transport::RefreshTransport() {
    static const doc::Word kPlaying = "is-playing", kOff = "is-off", kTeaser = "in-teaser", kCurrent = "is-current";
    const ReplayPlayer& player = Desk::Player();
    for (doc::Element* button : {&_playButton, &_zoomPlay}) button->Class(kPlaying, _desk.MeansToPlay());
    _commentaryButton.Class(kOff, !player.Edit().CommentaryOn);
    _desk.root.Class(kTeaser, player.InTeaser());

    const float elapsed = player.InTeaser() ? 0 : player.Since(player.StartTime());
    if (Changes(_shown.tenths, TruncateToInt(elapsed * 10)))
        for (doc::Label* label : {&_timeLabel, &_zoomTime}) label->Set(FormatTime(elapsed));
    if (Changes(_shown.totalTenths, TruncateToInt(player.Length() * 10))) ShowLength();
    if (!_roundChips.empty() &&
        Changes(_shown.round, int(player.Recording().RoundAt(Desk::Playhead()) - player.Recording().Rounds.data())))
        for (int i = 0; doc::Button * chip : _roundChips) chip->Class(kCurrent, i++ == _shown.round);
    if (Changes(_shown.aspect, std::min(int(player.Edit().Aspect), 2)))
        _desk.Get<doc::Label>("aspect-label").Set(AspectLabels[_shown.aspect]);
    if (Changes(_shown.mode, int(Desk::Camera().Mode))) ShowCameraButton(Desk::Camera().Mode);
    if (Changes(_shown.truck, Desk::Camera().FocusTruck)) ShowTruck(_shown.truck);
}

void Transport::ShowLength() const {
    const ReplayPlayer& player = Desk::Player();
    for (const char* label : {"duration-label", "zoom-total"}) _desk.Get<doc::Label>(label).Set(FormatTime(player.Length()));
    for (std::size_t i = 0; i < _roundChips.size(); i++) {
        const float seconds = player.Edit().PlaybackTime(player.StartTime(), player.Recording().Rounds[i].Offset);
        _roundChips[i]->Find<doc::Label>({}, "replay-round__time")->Set(FormatClock(seconds));
    }
}

void Transport::ShowCameraButton(ReplayCameraMode now) const {
    for (const auto& [mode, button] : kModeButtons) {
        _desk.Get(button).Class("is-active", mode == now);
        _desk.Get("cam-btn").Class(fmt::format("replay-cam--{}", ModeSlug(mode)), mode == now);
    }
    _desk.Get<doc::Label>("cam-label")
        .Set(now == Cinematic ? Language::GetTranslation({"replay_cam_edited", "MY EDIT"}) : ModeLabel(now));
    _desk.Get("shot-band").Class("is-inactive", now != Cinematic && now != Keyframed);
}

void Transport::ShowTruck(int index) const {
    const ReplayRecording& recording = Desk::Player().Recording();
    const ReplayTruck* const truck = recording.HasTruck(index) ? &recording.Trucks[index] : nullptr;
    const std::string driver = truck && truck->PlayerName != truck->Name ? truck->PlayerName : "";
    _desk.Get<doc::Label>("truck-label").Set(truck ? EscapeRichText(truck->Name) : "");
    _desk.Get<doc::Label>("driver-label").Set(EscapeRichText(driver));
    _desk.Get("truck-btn").Class("has-driver", !driver.empty());
}

}  // namespace game::ReplayEditing
