#include "game/run/scripts/game_ui.h"

#include <algorithm>
#include <array>
#include <cmath>

#include "engine/core/error.h"
#include "engine/core/time.h"
#include "engine/scene/find.h"
#include "engine/types/type.h"
#include "engine/ui/doc/controls.h"
#include "engine/ui/doc/document.h"
#include "engine/ui/units.h"
#include "game/driving/hud/drive_controls.h"
#include "game/driving/vehicle/truck_root.h"
#include "game/run/scripts/match.h"
#include "game/run/scripts/trucks.h"
#include "game/scripting/host/ui/elements.h"
#include "game/scripting/host/ui/hud_view.h"
#include "game/scripting/host/ui/mirror/wire.h"
#include "game/scripting/host/vector/icons.h"

using namespace engine;

namespace game {
namespace {

using Part = GameUIPart;
using Wish = GameUIWish;
using Wishes = std::map<Part, Wish>;

struct Named {
    Literal name;
    const char* element;  // the element's name in the drive HUD, or its class in the HUD of scripts
};
constexpr std::array<Named, 20> kParts{{
    {"SteerPad", "button-steering"},
    {"ThrottlePad", "button-throttle"},
    {"LeftStick", "joystick-left"},
    {"RightStick", "joystick-right"},
    {"Camera", "button-camera"},
    {"Respawn", "button-respawn"},
    {"RearSteer", "button-rear-steer"},
    {"Clutch", "button-clutch"},
    {"Repair", "button-repair"},
    {"Fire", "button-fire"},
    {"Exhaust", "button-exhaust"},
    {"PatrolLight", "button-patrol-light"},
    {"Arrow", "drive-arrow"},
    {"DamageIndicator", "damage-indicator"},
    {"FailureFeed", "failure-feed"},
    {"Scoreboard", "hud-board"},
    {"Banner", "hud-banner"},
    {"Timer", "hud-anchor--top-right"},
    {"ModeHud", ""},
    {"StartLights", ""},
}};
constexpr std::string_view kModeHuds[] = {"UITrick", "UIRumbleScore", "UIPointToPoint", "UIDrag"};
constexpr std::string_view kStartLights[] = {"UILightSimple"};

constexpr float kRoomAroundPause = 12, kSmallest = 0.25f, kLargest = 4;  // panel units; scales
constexpr int kLongestLabel = 40;

// How this screen shows a part at the moment.
struct Look {
    Wish wish;
    doc::Ptr<doc::Element> element;
    bool isDirty = true;
    Vec2 screen;  // the size for which it was placed
    std::vector<Ref<Menu>> hiddenMenus;
};

struct State {
    Wishes shared;
    std::map<Ref<SceneObject>, Wishes> perTruck;
    std::map<Part, Look> looks;
    double nextMenuScan = 0;
};
int version = 0;

State& Data() {
    static auto* const state = new State;
    return *state;
}

doc::Ptr<doc::Element> DriveHud() {
    const auto* const controls = UIButtonDrive::Instance();
    return controls ? controls->Hud().Root() : nullptr;
}

doc::Ptr<doc::Element> ElementOf(Part part) {
    const char* const name = kParts[std::size_t(part)].element;
    if (part < Part::Scoreboard) return DriveHud() ? DriveHud()->Find(name) : nullptr;
    return part < Part::ModeHud && Match::host ? Match::host->HudHere().Layer().Find({}, name) : nullptr;
}

// ---- Controls

template <class T> doc::Given<T> If(const std::optional<T>& value) {
    if (value) return *value;
    return doc::Unset;
}

// Puts the icon in place of what the control shows.
void ShowIcon(doc::Element& control, const Wish& wish) {
    auto icon = control.Find<Icon>();
    control.Class("script-control-icon-host", !wish.icon.empty());
    if (wish.icon.empty()) return icon ? icon->Remove() : void();
    if (!icon) {
        icon = control.AddNew<Icon>();
        icon->picks = false;
        icon->Class("script-control-icon");
    }
    icon->Set("icon", wish.icon);
    icon->Inline().TextColour(If(wish.tint));
}

void ShowLabel(doc::Element& control, const Wish& wish) {
    auto label = control.Find<doc::Label>({}, "script-control-label");
    if (wish.label.empty()) return label ? label->Remove() : void();
    if (!label) {
        label = control.AddNew<doc::Label>();
        label->picks = false;
        label->Class("script-control-label");
    }
    label->Set(wish.label);
}

// False: the control has no place yet.
bool Place(Part part, Look& look) {
    doc::Element& control = *look.element;
    Wish& wish = look.wish;
    control.Inline().Scale(doc::Unset).Translate(doc::Unset);
    if (wish.scale == 1 && !wish.position) return true;
    if (!(control.Layout().width > 0)) return false;

    // Not from its own place in the panel, which still has the last shift.
    const Vec2 authored = control.Parent()->ToPanel(control.Layout().Centre());
    const Rect screen = control.OnPanel()->Top().World();
    const Vec2 size = Vec2{control.Layout().width, control.Layout().height} * wish.scale, half = size / 2;
    const auto within = [](float wanted, float from, float length, float halfSize) {
        return std::max(from + halfSize, std::min(wanted, from + length - halfSize));
    };
    Vec2 centre = authored;
    if (wish.position)
        centre = {within(screen.x + screen.width * wish.position->x, screen.x, screen.width, half.x),
                  within(screen.y + screen.height * wish.position->y, screen.y, screen.height, half.y)};

    const auto pause = DriveHud()->Find("button-pause");
    Rect kept = pause ? pause->World() : Rect();
    kept = {kept.x - kRoomAroundPause, kept.y - kRoomAroundPause, kept.width + 2 * kRoomAroundPause,
            kept.height + 2 * kRoomAroundPause};
    if (pause && kept.Overlaps({centre.x - half.x, centre.y - half.y, size.x, size.y})) {
        wish.position.reset(), wish.scale = 1;
        if (const auto session = ModSession::Active())
            session->ReportError(fmt::format("GameUI: {} can't be moved or grown over the pause button.",
                                             kParts[std::size_t(part)].name.text));
        return true;
    }
    const Vec2 shift = centre - authored;
    control.Inline().Scale(Vec2{wish.scale, wish.scale}).Translate(doc::Shift{shift.x, shift.y});
    return true;
}

void Apply(Part part, Look& look) {
    doc::Element& element = *look.element;
    const Wish& wish = look.wish;
    look.isDirty = false;
    if (part >= Part::Scoreboard)
        return void(element.Inline().Visibility(If(wish.hidden ? std::optional(doc::Visibility::Hidden) : std::nullopt)));
    element.Class("script-hidden", wish.hidden);
    if (part >= Part::Arrow) return;
    element.Enable(!wish.disabled);
    element.Class("script-disabled", wish.disabled);
    element.Inline().Opacity(If(wish.opacity < 1 ? std::optional(wish.opacity) : std::nullopt));
    element.Inline().BackgroundTint(If(wish.tint));
    ShowIcon(element, wish);
    ShowLabel(element, wish);
    look.isDirty = !Place(part, look);
}

// ---- Displays of the modes, which are menus

void ShowMenus(Look& look) {
    for (const Ref<Menu>& menu : std::exchange(look.hiddenMenus, {}))
        if (menu) menu->SetVisibility(true);
}

void HideMenus(Part part, Look& look) {
    using Names = std::span<const std::string_view>;
    const Names kinds = part == Part::StartLights ? Names(kStartLights) : Names(kModeHuds);
    for (Menu* menu : Find::All<Menu>())
        if (menu->Visibility() && std::ranges::count(kinds, RecordOf(*menu).ShortName())) {
            menu->SetVisibility(false);
            look.hiddenMenus.emplace_back(menu);
        }
}

// ---- Looks

void Restore(Part part, Look& look) {
    ShowMenus(look);
    look.wish = {};
    if (look.element && look.element->OnPanel()) Apply(part, look);
}

void SetWish(Part part, const Wish& wish) {
    Look& look = Data().looks[part];
    const Wish before = std::exchange(look.wish, wish);
    look.isDirty = true;
    const bool goes = (wish.hidden && !before.hidden) || (wish.disabled && !before.disabled);
    if (goes && part <= Part::RightStick && UIButtonDrive::Instance()) UIButtonDrive::Instance()->Hud().ReleaseAll();
    if (!wish.hidden) ShowMenus(look);
}

// Cuts between two letters, never inside one.
std::string Cut(std::string_view label) { return std::string(label.substr(0, ui::ByteAt(label, kLongestLabel))); }

// ---- What scripts call

// Only known parts and trucks may be keys, or a script could fill the memory with others.
Wish* WishOf(Part part, Truck truck) {
    if (std::size_t(part) >= kParts.size()) throw ArgumentError("There is no such part.", "part");
    version++;
    return truck ? &Data().perTruck[truck].try_emplace(part, Data().shared[part]).first->second : &Data().shared[part];
}

void Finite(auto... numbers) {
    if (!(std::isfinite(numbers) && ...)) throw ArgumentError("The number is not finite.", "value");
}

template <auto change, class... A> struct Change {
    static void ForAll(Part part, A... arguments) { change(*WishOf(part, nullptr), arguments...); }
    static void ForOne(Truck truck, Part part, A... arguments) {
        if (Trucks::Car(truck)) change(*WishOf(part, &Trucks::Car(truck)->GetObject()), arguments...);
    }
    static void Describe(Type<GameUI>& t, Literal all, Literal one, auto... names) {
        t.Method(all, &ForAll).Takes({"part", names...});
        t.Method(one, &ForOne).Takes({"truck", "part", names...});
    }
};

constexpr auto kMove = [](Wish& wish, float x, float y) {
    Finite(x, y);
    wish.position = {std::clamp(x, 0.f, 1.f), std::clamp(y, 0.f, 1.f)};
};
constexpr auto kScale = [](Wish& wish, float scale) {
    Finite(scale);
    wish.scale = std::clamp(scale, kSmallest, kLargest);
};
constexpr auto kFade = [](Wish& wish, float opacity) {
    Finite(opacity);
    wish.opacity = std::clamp(opacity, 0.f, 1.f);
};
constexpr auto kIcon = [](Wish& wish, const std::string& icon) {
    if (!icon.empty() && !LucideIcons::Has(icon))
        throw ArgumentError("There is no icon '" + icon.substr(0, 40) + "'.", "icon");
    wish.icon = icon;
};

}  // namespace

Wishes GameUI::WishesFor(Truck truck) {
    Wishes wishes = Data().shared;
    if (const auto own = Data().perTruck.find(truck); truck && own != Data().perTruck.end())
        for (const auto& [part, wish] : own->second) wishes[part] = wish;
    return wishes;
}

void GameUI::Tick() {
    State& state = Data();
    if (state.shared.empty() && state.perTruck.empty() && state.looks.empty()) return;
    const Wishes wishes = WishesFor(Trucks::Player());
    for (auto entry = state.looks.begin(); entry != state.looks.end();) {
        const auto look = entry++;
        if (wishes.contains(look->first)) continue;
        Restore(look->first, look->second);
        state.looks.erase(look);
    }
    for (const auto& [part, wish] : wishes)
        if (const auto shown = state.looks.find(part); shown == state.looks.end() || shown->second.wish != wish)
            SetWish(part, wish);

    const bool scans = Time::Unscaled() >= state.nextMenuScan;
    if (scans) state.nextMenuScan = Time::Unscaled() + 1;
    for (auto& [part, look] : state.looks) {
        if (part >= Part::ModeHud) {
            if (look.wish.hidden && (scans || look.isDirty)) HideMenus(part, look);
            look.isDirty = false;
            continue;
        }
        const bool isShown = look.element && look.element->OnPanel();
        const Vec2 screen = isShown ? look.element->OnPanel()->Top().World().Max() : Vec2();
        if (!look.isDirty && isShown && std::exchange(look.screen, screen) == screen) continue;
        look.element = ElementOf(part);  // the HUD makes some of its elements anew
        if (look.element && look.element->OnPanel()) Apply(part, look);
    }
}

void GameUI::ResetAll() {
    for (auto& [part, look] : Data().looks) Restore(part, look);
    Data() = {};
    version++;
}

// ---- Over the network: a count, and for each part its number, flags, and what those say

enum WishFlag : uint8_t { kHidden = 1, kDisabled = 2, kPlaced = 4, kTinted = 8 };

int GameUI::Version() { return version; }

Bytes GameUI::Encode(Truck truck) {
    const Wishes wishes = WishesFor(truck);
    Bytes block;
    const MirrorWriter to{block};
    to.Put(uint8_t(wishes.size()));
    for (const auto& [part, wish] : wishes) {
        to.Put(uint8_t(part), uint8_t((wish.hidden ? kHidden : 0) | (wish.disabled ? kDisabled : 0) |
                                      (wish.position ? kPlaced : 0) | (wish.tint ? kTinted : 0)));
        if (wish.position) to.Put(wish.position->x, wish.position->y);
        to.Put(wish.scale, wish.opacity);
        if (wish.tint) to.Colour(*wish.tint);
        to.String(wish.icon), to.String(wish.label);
    }
    return block;
}

void GameUI::ApplyRemote(Span block) {
    MirrorReader from{block};
    Wishes wishes;
    for (int left = from.Get<uint8_t>(); left > 0; left--) {
        const auto part = from.Get<uint8_t>(), flags = from.Get<uint8_t>();
        Wish wish;
        wish.hidden = flags & kHidden;
        wish.disabled = flags & kDisabled;
        if (flags & kPlaced) wish.position = {Clamp01(from.Real(1)), Clamp01(from.Real(1))};
        wish.scale = std::clamp(from.Real(kLargest), kSmallest, kLargest);
        wish.opacity = Clamp01(from.Real(1));
        if (flags & kTinted) wish.tint = from.Colour();
        if (const std::string icon(from.String()); LucideIcons::Has(icon)) wish.icon = icon;
        wish.label = Cut(from.String());
        if (part < kParts.size()) wishes[Part(part)] = std::move(wish);
    }
    Data().shared = std::move(wishes);
    Data().perTruck.clear();
}

void Describe(Type<GameUIPart>& t) {
    t.Name("KRB.Scripting.GameUIPart");
    for (std::size_t i = 0; i < kParts.size(); i++) t.Value(kParts[i].name, Part(i));
}

void GameUI::Describe(Type<GameUI>& t) {
    t.Name("KRB.Scripting.GameUI");
    Change<[](Wish& wish) { wish.hidden = true; }>::Describe(t, "Hide", "HideFor");
    Change<[](Wish& wish) { wish.hidden = false; }>::Describe(t, "Show", "ShowFor");
    Change<[](Wish& wish) { wish.disabled = true; }>::Describe(t, "Disable", "DisableFor");
    Change<[](Wish& wish) { wish.disabled = false; }>::Describe(t, "Enable", "EnableFor");
    Change<kMove, float, float>::Describe(t, "Move", "MoveFor", "x", "y");
    Change<kScale, float>::Describe(t, "Scale", "ScaleFor", "scale");
    Change<kFade, float>::Describe(t, "Fade", "FadeFor", "opacity");
    Change<[](Wish& wish, Colour tint) { wish.tint = tint; }, Colour>::Describe(t, "Tint", "TintFor", "colour");
    Change<kIcon, const std::string&>::Describe(t, "Icon", "IconFor", "icon");
    Change<[](Wish& wish, const std::string& label) { wish.label = Cut(label); }, const std::string&>::Describe(
        t, "Label", "LabelFor", "text");
    Change<[](Wish& wish) { wish = {}; }>::Describe(t, "Reset", "ResetFor");
    t.Method("ResetAll", &ResetAll);
}

}  // namespace game
