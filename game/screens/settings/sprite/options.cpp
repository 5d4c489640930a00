#include "game/screens/settings/sprite/options.h"

#include <algorithm>

#include "engine/app/desktop.h"
#include "engine/scene/transform.h"
#include "engine/types/type.h"
#include "game/data/store/settings.h"
#include "game/driving/hud/controls.h"
#include "game/framework/util/words.h"
#include "game/screens/game_vars.h"
#include "game/screens/settings/bug_reports.h"
#include "game/screens/settings/info_menu.h"
#include "game/screens/settings/option_tabs.h"
#include "game/shell/game_mode_machine.h"
#include "game/shell/jukebox.h"
#include "game/shell/pause_menu.h"
#include "game/shell/sound_manager.h"

using namespace engine;

namespace game {

using Setting = Database::SystemPropertyEnum;

static void BackToOptions(Menu& page) {
    page.SetVisibility(false);
    UIOptions::Create();
}

// ---- The hub

void UIOptions::CreateFromPause() {
    UIOptions& menu = Create();
    menu.createFromPause_ = true;
    menu.At("credits").SetActive(false);
}

void UIOptions::OnAwake() {
    ButtonMenu::OnAwake();
    const auto leadsTo = [this](std::string_view button, void (*open)()) {
        OnTap(button, [this, open] { SetVisibility(false), open(); });
    };
    leadsTo("controls", &UIControlsMenu::Create);
    leadsTo("sound", &UISound::Create);
    leadsTo("language", &UILanguage::Create);
    leadsTo("performance", &UIPerformance::Create);
    OnTap("credits", &UIInfo::Create);
    OnTap("sharediagnosticsdata", [] { Bug::ProvideFeedback().Forget(); });
    OnTap("rate", [] { Desktop::OpenAddress(GameVars::Instance().rateURLAndroid); });
    At("rate").SetActive(!GameVars::Instance().rateURLAndroid.empty());
    OnTap("back", [this] { OnEscapeKey(); });
}

void UIOptions::OnEscapeKey() {
    SetVisibility(false);
    At("credits").SetActive(true);
    if (std::exchange(createFromPause_, false) && !GameModeMachine::IsIn("GameModeMainMenu")) UIPause::SetPaused(true);
}

// ---- Controls

// For each UIOptionControls::Type, its button and its short name.
static constexpr std::pair<const char*, const char*> kControlTypes[] = {
    {"select/tap", "TAP"}, {"select/joystick", "JOYSTICK"}, {"select/dual", "JOYSTICKS"}, {"select/tilt", "TILT"}};

void UIControlsMenu::OnAwake() {
    ButtonMenu::OnAwake();
    for (int type = 0; type < std::ssize(kControlTypes); type++)
        OnTap(kControlTypes[type].first, [this, type] {
            UIOptionControls::OnSelectControlType(UIOptionControls::Type(type));
            Refresh();
        });
    for (const bool on : {true, false})
        OnTap(on ? "controls/on" : "controls/off", [this, on] {
            Database::SetSystemProperty(Setting::VibrationEnabled, on);
            Refresh();
        });
    SliderAt("controls/slider").changed = [](float value) {
        Database::SetSystemProperty(Setting::SteeringSensitivty, value);
    };
    OnTap("controls/changeType", [this] { ShowTypes(true); });
    OnTap("controls/back", [this] { OnEscapeKey(); });
}

void UIControlsMenu::ShowTypes(bool shown) {
    At("select").SetActive(shown);
    At("controls").SetActive(!shown);
}

void UIControlsMenu::Refresh() {
    ShowTypes(false);
    SliderAt("controls/slider").Set(UIControls::Retrieve().sensitivity);
    const auto& current = kControlTypes[int(UIOptionControls::GetCurrentControlType())];
    Write("controls/changeType", current.second);
    for (const auto& type : kControlTypes) Highlight(type.first, &type == &current);
    Highlight("controls/on", Vibration::vibration);
    Highlight("controls/off", !Vibration::vibration);
}

void UIControlsMenu::OnEscapeKey() {
    const UIControls stored = UIControls::Retrieve();
    if (InputiPhone::instance) InputiPhone::instance->SetSteeringMode(stored.steeringMode, stored.throttleMode);
    BackToOptions(*this);
}

// ---- Sound

void UISound::Create() {
    const UISound& menu = Shown<UISound>("ui_sound");
    menu.SliderAt("musicSlider").Set(SoundManager::MusicVolume());
    menu.SliderAt("soundSlider").Set(SoundManager::SoundVolume());
}

void UISound::OnAwake() {
    ButtonMenu::OnAwake();
    SliderAt("musicSlider").changed = &SoundManager::SetMusicVolume;
    SliderAt("soundSlider").changed = &SoundManager::SetSoundVolume;
    songChanged_ = Jukebox::AddHandler([this](Jukebox&, const JukeBoxArgs& song) { Write("song", InCapitals(song.title)); });
    OnTap("skip_track", &Jukebox::NextTrack);
    OnTap("back", [this] { OnEscapeKey(); });
}

void UISound::OnEscapeKey() { BackToOptions(*this); }

// ---- Language

void UILanguage::OnAwake() {
    Menu::OnAwake();  // not that of ButtonMenu, since the names of the languages are not translated
    for (const Transform* entry : At("languages").GetTransform().Children())
        OnTap("languages/" + entry->Name(), [this, code = entry->Name()] { ChangeLanguage(code); });
    Write("title", "SELECT LANGUAGE");
}

void UILanguage::ChangeLanguage(std::string_view isoCode) {
    UIOptionLanguage::ChangeLanguage(isoCode);
    OnEscapeKey();
}

void UILanguage::OnEscapeKey() {
    BackToOptions(*this);
    Destroy(&GetObject());
}

// ---- Performance

void UIPerformance::Create() {
    UIPerformance& menu = Shown<UIPerformance>("ui_performance");
    menu.detailQuality_ = Quality::Detail();
    menu.shadowQuality_ = Quality::Shadow();
    menu.textureQuality_ = Quality::Texture();
    menu.toggleCustomResolution_ = Quality::ResolutionEnabled();
    menu.SliderAt("slider").Set(Quality::ResolutionValue());
    menu.Refresh();
}

template <class Level> void UIPerformance::WireLevel(const std::string& row, Level& level, Level highest) {
    for (const int step : {-1, 1})
        OnTap(row + (step < 0 ? "/previous" : "/next"), [this, &level, highest, step] {
            level = Level(std::clamp(int(level) + step, 0, int(highest)));
            Refresh();
        });
}

void UIPerformance::OnAwake() {
    ButtonMenu::OnAwake();
    WireLevel("detail", detailQuality_, DetailQuality::Best);
    WireLevel("shadow", shadowQuality_, ShadowQuality::High);
    WireLevel("texture", textureQuality_, TextureQuality::Full);
    WireLevel("resolution", toggleCustomResolution_, true);
    OnTap("apply", [this] { Apply(); });
    OnTap("cancel", [this] { OnEscapeKey(); });
}

void UIPerformance::Refresh() {
    Write("detail/value", std::array{"Low", "Medium", "High", "Best"}[std::size_t(detailQuality_)]);
    Write("shadow/value", std::array{"Off", "Low", "Medium", "High"}[std::size_t(shadowQuality_)]);
    Write("texture/value", std::array{"Quarter", "Half", "Full"}[std::size_t(textureQuality_)]);
    Write("resolution/value", toggleCustomResolution_ ? "ON" : "OFF");
    At("slider").SetActive(toggleCustomResolution_);
}

void UIPerformance::Apply() {
    Quality::SetDetail(detailQuality_);
    Quality::SetShadow(shadowQuality_);
    Quality::SetTexture(textureQuality_);
    Quality::SetResolutionEnabled(toggleCustomResolution_);
    Quality::SetResolutionValue(toggleCustomResolution_ ? SliderAt("slider").Value() : 1);
    Quality::Apply();
    OnEscapeKey();
}

void UIPerformance::OnEscapeKey() {
    SetVisibility(false);
    UIPause::SetPaused(false);
}

void UIOptions::Describe(Type<UIOptions>& t) { t.Name("UIOptions").Base<ButtonMenu>(); }
void UIControlsMenu::Describe(Type<UIControlsMenu>& t) { t.Name("UIControls").Base<ButtonMenu>(); }
void UISound::Describe(Type<UISound>& t) { t.Name("UISound").Base<ButtonMenu>(); }
void UILanguage::Describe(Type<UILanguage>& t) { t.Name("UILanguage").Base<ButtonMenu>(); }
void UIPerformance::Describe(Type<UIPerformance>& t) { t.Name("UIPerformance").Base<ButtonMenu>(); }

}  // namespace game
