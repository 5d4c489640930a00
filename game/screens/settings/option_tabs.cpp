#include "game/screens/settings/option_tabs.h"

#include <fmt/format.h>

#include <algorithm>
#include <cctype>

#include "engine/assets/preferences.h"
#include "engine/core/log.h"
#include "engine/input/screen.h"
#include "game/data/store/cloud_save_controller.h"
#include "game/data/store/game_units.h"
#include "game/data/store/settings.h"
#include "game/driving/hud/controls.h"
#include "game/driving/hud/drive_controls.h"
#include "game/driving/wheels/wheel.h"
#include "game/framework/core/version.h"
#include "game/framework/localization/composite_format.h"
#include "game/framework/localization/language.h"
#include "game/framework/localization/localization_service.h"
#include "game/framework/localization/right_to_left.h"
#include "game/framework/platform/native_platform.h"
#include "game/framework/qa/snagwire.h"
#include "game/framework/util/engine_id.h"
#include "game/multiplayer/finding/region_ping_service.h"
#include "game/online/backend/account.h"
#include "game/online/backend/ownership.h"
#include "game/screens/collection/livery_browser.h"
#include "game/screens/settings/bug_reports.h"
#include "game/screens/settings/option_menu.h"
#include "game/screens/social/load_saved_data_ui.h"
#include "game/shell/jukebox.h"
#include "game/shell/sound_manager.h"

using namespace engine;

namespace game {

using Database::SetSystemProperty;
using Setting = Database::SystemPropertyEnum;

// ---- Gameplay

static constexpr const char* WHEEL_MODE_KEY = "WHEEL_MODE_KEY";

void UIOptionsGameplay::ToggleWheelPhysics(bool alternative) {
    Preferences::Set(WHEEL_MODE_KEY, int(alternative));
    Wheel::onWheelPhysicsToggle.Raise(alternative);
}

static std::string PingLimit(int most) {
    return most == RegionPingService::NoPingLimit ? "Any" : fmt::format("{} ms", most);
}

// Automatic comes first. The player's own region stays in the list even when it does not answer.
static std::vector<std::string> Regions() {
    std::vector<std::string> keys = RegionPingService::RegionKeys();
    keys.insert(keys.begin(), "");
    const std::string preferred = RegionPingService::PreferredRegion();
    if (std::ranges::count(keys, preferred) == 0) keys.push_back(preferred);
    return keys;
}

static std::string RegionName(const std::string& key) {
    if (!key.empty()) return RegionPingService::Describe(key);
    const std::string best = RegionPingService::BestRegionKey();
    if (best.empty()) return "Auto";
    return InReadingOrder(OptionList::Localize("Auto")) + " · " + RegionPingService::Describe(best);
}

// Where to play with others, and how far away they may be.
static void AddConnection(OptionList& list) {
    using namespace RegionPingService;
    static constexpr int kUsual = 3;  // the usual choice: 250 ms
    std::vector<std::string> limits;
    for (const int most : MaxPingChoices) limits.push_back(PingLimit(most));
    list.AddSwitcher(
        "MAXIMUM PING", std::move(limits),
        [] {
            const auto found = std::ranges::find(MaxPingChoices, MaxPingMs());
            return found == std::end(MaxPingChoices) ? kUsual : int(found - std::begin(MaxPingChoices));
        },
        [](int choice) { SetMaxPingMs(MaxPingChoices[choice]); });
    list.AddSwitcher(
        "PREFERRED REGION",
        [] {
            std::vector<std::string> names;
            for (const std::string& key : Regions()) names.push_back(RegionName(key));
            return names;
        },
        [] {
            const std::vector<std::string> keys = Regions();
            return int(std::ranges::find(keys, PreferredRegion()) - keys.begin());
        },
        [](int choice) { SetPreferredRegion(Regions()[std::size_t(choice)]); });
}

void UIOptionsGameplay::Fill(OptionList& list) {
    list.AddSwitcher(
        "UNITS", {GameUnits::SelectableNames.begin(), GameUnits::SelectableNames.end()},
        [] { return int(GameUnits::Preference()); }, [](int units) { GameUnits::SetPreference(GameUnits::Stored(units)); });
    AddConnection(list);
    pingsUpdated_ = RegionPingService::OnPingsUpdated.Add([&list] { list.Refresh(); });
    RegionPingService::EnsureStarted();
    list.AddToggle("ALTERNATIVE WHEEL PHYSICS", [] { return Preferences::Int(WHEEL_MODE_KEY) == 1; }, &ToggleWheelPhysics);
    if (ParseAccountAPI::UserHasAdminPrivileges())
        list.AddButton("PLAYERS' LIVERIES", [] {
            if (auto* const options = UXMLDialog::FindOpen<UIOptionMenu>()) options->Close();
            LiveryBrowser::Create();
        });
}

// ---- Controls

namespace {

struct Scheme {
    InputMode steering, throttle;
    const char* label;
};
constexpr Scheme kSchemes[] = {
    // indexed by UIOptionControls::Type
    {InputMode::Tap, InputMode::Tap, "TAP STEERING"},
    {InputMode::Joystick, InputMode::Tap, "JOYSTICK STEERING"},
    {InputMode::Joystick, InputMode::Joystick, "DUAL JOYSTICKS"},
    {InputMode::Accelerometer, InputMode::Tap, "TILT STEERING"},
};

// The keys of each action, as content/input.json binds them.
constexpr std::string_view kKeys[][3] = {
    {"Throttle, brake and reverse", "W and S, or up and down", "Triggers"},
    {"Steer", "A and D, or left and right", "Left stick"},
    {"Steer the rear wheels", "Q and E", "Right stick"},
    {"Back on the wheels", "R", "X"},
    {"Repair a damaged truck", "Click the wrench", "B"},
    {"Camera", "C", "Y"},
    {"Pause", "P, or Escape", "Start"},
};

}  // namespace

UIOptionControls::Type UIOptionControls::GetCurrentControlType() {
    const UIControls stored = UIControls::Retrieve();
    const auto found = std::ranges::find_if(kSchemes, [&](const Scheme& scheme) {
        return scheme.steering == stored.steeringMode && scheme.throttle == stored.throttleMode;
    });
    return found == std::end(kSchemes) ? Type::Tap : Type(found - std::begin(kSchemes));
}

void UIOptionControls::OnSelectControlType(Type type) {
    const Scheme& scheme = kSchemes[std::size_t(type)];
    UIButtonDrive::SetControls(scheme.steering, scheme.throttle);
    SetSystemProperty(Setting::SteeringMode, int(scheme.steering));
    SetSystemProperty(Setting::ThrottleMode, int(scheme.throttle));
}

UIOptionControls::UIOptionControls() : sensitivityValue_(UIControls::Retrieve().sensitivity) {}

UIOptionControls::~UIOptionControls() {
    SetSystemProperty(Setting::SteeringSensitivty, sensitivityValue_);
    const UIControls stored = UIControls::Retrieve();
    if (InputiPhone::instance) InputiPhone::instance->SetSteeringMode(stored.steeringMode, stored.throttleMode);
}

void UIOptionControls::Fill(OptionList& list) {
    std::vector<std::string> labels;
    for (const Scheme& scheme : kSchemes) labels.emplace_back(scheme.label);
    list.AddSlider(
        "STEERING SENSITIVITY", [this] { return sensitivityValue_; }, [this](float value) { sensitivityValue_ = value; });
    list.AddToggle("INVERT REAR STEERING", &InputiPhone::InvertRearSteer, &InputiPhone::SetInvertRearSteer);
    list.AddSwitcher(
        "ON-SCREEN CONTROLS", labels, [] { return int(GetCurrentControlType()); },
        [](int type) { OnSelectControlType(Type(type)); });
    list.AddToggle(
        "VIBRATION", [] { return Vibration::vibration; },
        [](bool on) { SetSystemProperty(Setting::VibrationEnabled, Vibration::vibration = on); });
    list.AddLine({"", "KEYBOARD", "CONTROLLER"}, true);
    for (const auto& [what, keys, pad] : kKeys) list.AddLine({what, keys, pad});
}

// ---- Sound

void UIOptionSound::Fill(OptionList& list) {
    list.AddSlider("SOUND", &SoundManager::SoundVolume, &SoundManager::SetSoundVolume);
    list.AddSlider("MUSIC", &SoundManager::MusicVolume, &SoundManager::SetMusicVolume);
    list.AddButton("SKIP TRACK", &Jukebox::NextTrack, [this] { return OptionList::Localize(currentTrackText_); });
    songChanged_ = Jukebox::AddHandler([this, &list](Jukebox&, const JukeBoxArgs& song) {
        currentTrackText_ = song.title;
        for (char& letter : currentTrackText_) letter = char(std::toupper(static_cast<unsigned char>(letter)));
        list.Refresh();
    });
}

// ---- Graphics

template <class Level>
void UIOptionGraphics::AddLevel(OptionList& list, std::string_view caption, Level& entry, std::vector<std::string> names) {
    list.AddSwitcher(
        caption, std::move(names), [&entry] { return int(entry); },
        [this, &entry](int level) {
            entry = Level(level);
            Quality::Apply(entries_.detail, entries_.shadow, entries_.texture, -1);
        });
}

void UIOptionGraphics::Fill(OptionList& list) {
    list.AddToggle("FULL SCREEN", &Screen::IsFullScreen, &Screen::SetFullScreen);
    AddLevel(list, "DETAIL", entries_.detail, {"Low", "Medium", "High", "Best"});
    AddLevel(list, "SHADOWS", entries_.shadow, {"Off", "Low", "Medium", "High"});
    AddLevel(list, "TEXTURES", entries_.texture, {"Quarter", "Half", "Full"});
    AddLevel(list, "CUSTOM RESOLUTION", entries_.resolutionEnabled, {"OFF", "ON"});
    list.AddSlider(
        "RESOLUTION", [this] { return entries_.resolutionValue; },
        [this](float value) { entries_.resolutionValue = value; });
    list.ShowLastWhile([this] { return entries_.resolutionEnabled; });
    list.AddButton(
        "APPLY", [this] { OnApplyClick(); },
        [this] { return entries_ == Entries() ? "" : OptionList::Localize("NOT SAVED YET"); });
    list.AddButton("CANCEL", [this] { Cancel(); });
}

void UIOptionGraphics::OnApplyClick() {
    Quality::SetDetail(entries_.detail);
    Quality::SetShadow(entries_.shadow);
    Quality::SetTexture(entries_.texture);
    Quality::SetResolutionEnabled(entries_.resolutionEnabled);
    Quality::SetResolutionValue(entries_.resolutionEnabled ? entries_.resolutionValue : 1);
    entries_ = {};
    Quality::Apply();
}

void UIOptionGraphics::Cancel() {
    if (std::exchange(entries_, {}) != entries_) Quality::Apply();
}

// ---- Saved games

struct UIOptionSavedGames::Shown : std::enable_shared_from_this<Shown> {
    std::string lastSaved;
    std::function<void()> refresh;

    void Show(std::string text) {
        lastSaved = std::move(text);
        refresh();
    }
    Task<> Read();
    Task<> Save();
};

Task<> UIOptionSavedGames::Shown::Read() {
    try {
        const auto saved = co_await NativePlatform::ofGame->GetMostRecentSaveTimestamp();
        Show(saved ? FormatDate(saved->Local(), "g", Language::FormattingCulture()) : OptionList::Localize("NO COPY YET"));
    } catch (const std::exception& failure) {
        Log::Error(std::string("Failed to refresh timestamp: ") + failure.what());
        Show(OptionList::Localize("ERROR"));
    }
}

static Task<> SaveThenTell(Promise<> done) {
    co_await CloudSaveController::ManualSaveToCloudAsync();
    done.TrySet();
}

Task<> UIOptionSavedGames::Shown::Save() {
    const Promise<> done;  // saving goes on even if the tab is closed
    SaveThenTell(done).Forget();
    co_await done;
    co_await Read();
}

void UIOptionSavedGames::Fill(OptionList& list) {
    const auto shown = std::make_shared<Shown>();
    shown->refresh = [&list] { list.Refresh(); };
    list.AddToggle("AUTOMATIC SAVING", &CloudSaveController::IsAutoSaveEnabled, &CloudSaveController::EnableAutoSave);
    list.AddButton("SAVE NOW", [this, shown] { work_ = shown->Save(); }, [shown] { return shown->lastSaved; });
    list.AddButton("LOAD A SAVED GAME", &LoadSavedDataUI::LoadData);
    list.AddLine({Ownership::Player() == Ownership::kMachine
                      ? "Saved games are kept on this machine only: sign in to take them along"
                      : "Saved games are kept with your account"});
    work_ = shown->Read();
}

// ---- Language

void UIOptionLanguage::ChangeLanguage(std::string_view isoCode) {
    const LanguageInfo* const language = Language::FindSupportedLanguage(isoCode);
    Language::SetLanguage(language ? language->language : LanguageId::English);
    Snagwire::Goal("The game speaks the language that was picked", "", "Pick a language in the settings")
        .Is(std::string(Language::ISOCode()), std::string(isoCode), "It speaks another one");
}

// Each language's own name for itself, so that players can find theirs in any language.
static std::string OwnNameOf(LanguageId id) {
    const std::string name(NameOf(id));
    return id == Language::CurrentLanguage() ? name : Language::GetTranslation(id, {name, name});
}

void UIOptionLanguage::Fill(OptionList& list) {
    for (const LanguageId id : Config::Get<LanguageConfig>().supportedLanguages)
        if (const LanguageInfo* const language = Language::FindSupportedLanguage(id))
            list.AddButton(
                OwnNameOf(id), [language] { ChangeLanguage(language->isoCode); },
                [id] { return id == Language::CurrentLanguage() ? OptionList::Localize("SELECTED") : ""; });
}

// ---- About

void UIOptionDebug::Fill(OptionList& list) {
    const Version& version = Version::Application();
    list.AddLine({"Version", version.Full()});
    if (!version.branch.empty()) list.AddLine({"Branch", version.branch});
    list.AddLine({"Installation", EngineID::ShortID()});
    list.AddButton("SHARE DIAGNOSTICS DATA", [] { Bug::ProvideFeedback().Forget(); });
    if (Snagwire::RequestHelp) list.AddButton("HELP AND BUG REPORTS", Snagwire::RequestHelp);
    if (Snagwire::RequestFeature) list.AddButton("REQUEST A FEATURE", Snagwire::RequestFeature);
}

}  // namespace game
