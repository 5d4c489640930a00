#include "game/screens/menus/main_menu.h"

#include <fmt/format.h>

#include <cmath>
#include <filesystem>

#include "engine/core/time.h"
#include "engine/scene/find.h"
#include "engine/types/type.h"
#include "engine/ui/doc/document.h"
#include "game/data/store/database.h"
#include "game/framework/localization/composite_format.h"
#include "game/framework/localization/language.h"
#include "game/framework/platform/cloud_save_utility.h"
#include "game/framework/ui/disable_legacy_ui.h"
#include "game/online/backend/account.h"
#include "game/online/backend/ownership.h"
#include "game/online/messages/notification_service.h"
#include "game/screens/menus/mode_toggle_config.h"
#include "game/shell/sound_manager.h"

using namespace engine;

namespace game {

static constexpr int kSortingOrder = 100;
static constexpr int kPulseEveryMs = 2500, kPulseMs = 300;

MainMenu* MainMenu::Instance() { return Find::First<MainMenu>(); }

bool MainMenu::ToggleEnabled(int index) { return Config::Get<ModeToggleConfig>().GetToggleData(index); }

doc::PanelSettings* MainMenu::CreatePanelSettings() { return &FrontEndPanel(kSortingOrder); }

bool MainMenu::WireUI(doc::Element& root) {
    if (!root.Find("main-menu")) return false;
    for (const auto& button : root.FindAll<doc::Button>()) WireClick(button, [this, name = button->Name()] { Send(name); });
    WireClickable(root.Find("presents"), [this] { Send("btnTruckCollection"); });
    if (const auto button = root.Find("btnNewTrucks"))
        button->Every(kPulseEveryMs, [&element = *button] {
            element.Class("pulse");
            element.After(kPulseMs, [&element] { element.Class("pulse", false); });
        });
    FocusFollowsMouse(root);
    root.Find<doc::Label>("signed-in")->SetMarkup(false);
    stepsAside_ =
        DisableLegacyUI::OnWantsDisableLegacyUIChanged().Add([this](bool aside) { OnWantsDisableLegacyUIChanged(aside); });
    root.Class("aside", DisableLegacyUI::WantsDisableLegacyUI());
    const auto noteOwner = [this] {
        const std::string player = Ownership::Player();
        ownerOffline_ = player == Ownership::kMachine
                            ? ""
                            : Language::GetTranslation(
                                  LanguageKey("menu_not_signed_in", "{0}, not signed in").With(Ownership::NameOf(player)));
    };
    noteOwner();
    signedOut_ = ParseAccountAPI::OnLogout.Add(noteOwner);
    SoundManager::StopCashTick();
    return true;
}

void MainMenu::OnWantsDisableLegacyUIChanged(bool disableLegacyUI) {
    if (IsWired()) Root()->Class("aside", disableLegacyUI);
}

// Legacy screens, for which the menu steps aside, are no dialogs, so they are asked about separately.
bool MainMenu::HasKeys() { return ScreenIsFree() && !DisableLegacyUI::WantsDisableLegacyUI(); }

void MainMenu::Send(std::string_view command) const {
    if (menuButton && HasKeys()) menuButton(command);
}

// ---- What it shows

void MainMenu::ShowPage(Page next) {
    doc::Element& root = *Root();
    if (doc::Element* const chosen = root.OnPanel()->Focused())
        chosen_[std::to_underlying(page_)] = chosen->weak_from_this();
    page_ = next;
    ShowElement(root, "mainMenuCanvas", page_ == Page::Showroom);
    ShowElement(root, "playMenuCanvas", page_ == Page::Play);
    ShowElement(root, "orbitCanvas", page_ == Page::Orbit);
    if (!ScreenIsFree()) return;
    if (const auto before = chosen_[std::to_underlying(page_)].lock()) before->Focus();
    StepFocus(root, 0);
}

void MainMenu::ShowTruck(const TruckFacts& truck) {
    doc::Element& root = *Root();
    root.Find<doc::Label>("truck_name")->SetMarkup(false);  // players choose the names of their painted trucks
    WriteText(root, "truck_name", truck.name);
    WriteText(
        root, "truck_place",
        Language::GetTranslation(LanguageKey("menu_truck_place", "TRUCK {0} OF {1}").With(truck.place + 1, truck.listed)));
    WriteText(root, "truckCollectionAmount",
              fmt::format("<color=white>{0}</color>/{1}", truck.ownedTrucks, truck.allTrucks));
    if (std::exchange(power_, truck.horsePower) != truck.horsePower)
        powerBefore_ = shownPower_, powerSince_ = Time::Unscaled();
    WriteText(root, "max_power", "/ " + FormatNumber(truck.maxHorsePower, "N0"));
    root.Find("statHorsePower")->Inline().Width(doc::Percent(100.f * float(truck.horsePower) / float(truck.maxHorsePower)));

    WriteText(root, "txtPrice", truck.price);
    root.Find("buyPanel")->Class("too-dear", !truck.affordable);
    ShowElement(root, "main", truck.owned);
    ShowElement(root, "buyPanel", !truck.owned);
    ShowElement(root, "owned", truck.owned);
    if (ScreenIsFree()) StepFocus(root, 0);
}

void MainMenu::ShowPresents(int trucks) {
    ShowElement(*Root(), "presents", trucks > 0);
    WriteText(*Root(), "presents",
              Language::GetTranslation(
                  LanguageKey("menu_presents", "A present: {0} more trucks are yours, and all parts in the garage.")
                      .With(trucks)));
}

void MainMenu::ShowNewBodies(bool shown) { ShowElement(*Root(), "new-bodies", shown); }
void MainMenu::ShowBuyBack(bool shown) { ShowElement(*Root(), "btnBuyBack", shown); }

void MainMenu::ShowFirstPurchase() {
    for (const auto& element : Root()->FindAll({}, "after-first-purchase")) element->Class("hidden");
    ShowElement(*Root(), "first_purchase", true);
    isFirstPurchase_ = true;
    ShowWaysToAccount();
}

// Shows ways to an account: new players may have a career elsewhere or in a file, and visitors want to sign out.
void MainMenu::ShowWaysToAccount() {
    std::error_code missing;
    const std::filesystem::directory_iterator saves(CloudSaveUtility::FolderHere(), missing);
    ShowElement(*Root(), "loadGame", saves != std::filesystem::directory_iterator());
    // The career becomes theirs a moment after they have signed in
    const bool isSignedIn = ParseAccountAPI::User() || Ownership::Player() != Ownership::kMachine;
    ShowElement(*Root(), "Profile", isSignedIn);
    ShowElement(*Root(), "signIn", !isSignedIn);
}

void MainMenu::ShowCash() {
    const int cash = Database::profile ? Database::profile->cash() : 0;
    if (std::exchange(shownCash_, cash) != cash) WriteText(*Root(), "cash", CashText(cash));
}

// The number runs to the power of the next truck, as the gauge does.
void MainMenu::ShowPower() {
    constexpr double kSeconds = 0.2;
    const float share = Clamp01(float((Time::Unscaled() - powerSince_) / kSeconds));
    const int power = int(std::lround(Lerp(float(powerBefore_), float(power_), share)));
    if (std::exchange(shownPower_, power) != power) WriteText(*Root(), "power", FormatNumber(power, "N0"));
}

void MainMenu::ShowUnread() {
    const std::string unread = UnreadText(NotificationService::Instance().Counts());
    if (std::exchange(shownUnread_, unread) == unread) return;
    WriteText(*Root(), "unread", unread);
    ShowElement(*Root(), "unread", !unread.empty());
}

// Shows the name even without a server, so that nobody spends another player's cash by mistake.
void MainMenu::ShowWhoPlays() {
    const auto user = ParseAccountAPI::User();
    const std::string name = user ? user->Name() : ownerOffline_;
    if (std::exchange(shownUser_, name) == name) return;
    WriteText(*Root(), "signed-in", name);
    if (isFirstPurchase_) ShowWaysToAccount();
}

// ---- Keys

void MainMenu::OnUpdate() {
    if (!IsWired()) return;
    ShowCash();
    ShowPower();
    ShowUnread();
    ShowWhoPlays();
    doc::Element& root = *Root();
    ShowKeyHints(root);
    const MenuKeys::Step step = keys_.Read();
    if (page_ == Page::None || !HasKeys()) return;

    const doc::Element* const focused = root.OnPanel()->Focused();
    // buttons in the corner lie side by side, so there left and right don't turn the truck
    const bool inCorner = focused && focused->Parent() && focused->Parent()->Has("corner");
    const bool turns = page_ == Page::Showroom && !inCorner;
    const int turn = turns ? step.right + Swipe() : 0;
    const int places = turns ? step.down : step.down + step.right;
    if (turn) Send(turn > 0 ? "btnNext" : "btnPrev");
    else if (places || !root.OnPanel()->Focused()) StepFocus(root, places);
    if (places) reachedByKeys_ = root.OnPanel()->Focused();
    NameIcon();
}

// Shows the name of the focused icon, for players who have no mouse to rest on it.
void MainMenu::NameIcon() {
    const doc::Element* const focused = Root()->OnPanel()->Focused();
    const doc::Element* const icon = focused == reachedByKeys_ && focused && !focused->tooltip.empty() ? focused : nullptr;
    if (std::exchange(namedIcon_, icon) == icon) return;
    if (icon) WriteText(*Root(), "icon-name", Language::GetTranslation(LanguageKey::FromData(icon->tooltip)));
    ShowElement(*Root(), "icon-name", icon != nullptr);
}

void MainMenu::Describe(Type<MainMenu>& t) { t.Name("MainMenu").Base<UXMLController>(); }

}  // namespace game
