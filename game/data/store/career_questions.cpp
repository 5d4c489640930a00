#include "game/data/store/career_questions.h"

#include <algorithm>

#include "engine/assets/preferences.h"
#include "engine/core/lifecycle.h"
#include "engine/core/log.h"
#include "engine/core/time.h"
#include "game/data/store/careers.h"
#include "game/data/store/cloud_archive.h"
#include "game/data/store/cloud_save_controller.h"
#include "game/data/store/database.h"
#include "game/data/store/recovery.h"
#include "game/framework/localization/composite_format.h"
#include "game/framework/localization/language.h"
#include "game/framework/platform/cloud_save_utility.h"
#include "game/framework/platform/native_platform.h"
#include "game/framework/ui/dialogs/builders.h"
#include "game/online/backend/account.h"
#include "game/online/backend/account_platform.h"
#include "game/online/backend/ownership.h"

using namespace engine;

namespace game::CareerQuestions {
namespace {

using Database::CareerFacts;

Promise<ConfirmDialogResult> Ask(LanguageKey question, const LanguageKey& confirm, const LanguageKey& deny) {
    return ConfirmDialogBuilder::Create(std::move(question))
        .WithTwoWaysOn()
        .WithConfirmKey(confirm)
        .WithDenyKey(deny)
        .BuildAwaitResult();
}

// Whoever puts the question away has chosen neither career, and so doesn't sign in.
bool Decided(ConfirmDialogResult answer) {
    if (answer == ConfirmDialogResult::ClosedWithoutDecision) throw Cancelled();
    return answer == ConfirmDialogResult::Confirmed;
}

// ---- What the account has

using Saves = std::vector<CloudSaveMetadata>;

// The account's saved games, newest first. Careers that the player has replaced are left out, since they turned those down.
Task<Saves> SavesOfAccount() {
    Saves saves = co_await ListAccountSaves();
    std::erase_if(saves, [](const auto& save) { return save.name.starts_with(CloudSaveController::kReplaced); });
    std::ranges::sort(saves, std::greater(), &CloudSaveMetadata::lastModified);
    co_return saves;
}

struct Found {
    Bytes archive;
    CareerFacts facts;
};
Task<std::optional<Found>> Fetch(CloudSaveMetadata save) {
    std::optional<Bytes> archive = co_await NativePlatform::ofGame->LoadFromCloud(save.name, save.deviceName);
    const auto facts = archive ? co_await Database::LookIntoArchive(*archive) : std::nullopt;
    if (!facts) co_return std::nullopt;
    co_return Found{*std::move(archive), *facts};
}

// The latest that can be read. Nothing: the account has no saved games.
Task<std::optional<Found>> LatestOfAccount() {
    try {
        const Saves saves = co_await SavesOfAccount();
        for (const CloudSaveMetadata& save : saves)
            if (auto found = co_await Fetch(save)) co_return found;
        if (saves.empty()) co_return std::nullopt;
    } catch (const std::exception& e) {
        Log::Warning(std::string("[Careers] The account's can't be had: ") + e.what());
    }
    throw Error(Language::GetTranslation({"career_account_closed", "Your account's saved games can't be opened now."}));
}

// ---- A career that has gone on

struct Newer {
    CareerFacts facts;
    std::function<Task<bool>()> open;
    LanguageKey where;
};

bool Has(const std::vector<std::string>& all, const std::string& one) { return std::ranges::count(all, one) > 0; }

// The machine's career says who has left it there, unless it is an old one.
bool IsLeftByOther(const CareerFacts& machines, const CareerFacts& here, const std::string& player) {
    const auto& accounts = machines.owner.accounts;
    return !accounts.empty() && std::ranges::none_of(accounts, [&](const std::string& account) {
        return account == player || Has(here.owner.accounts, account) || Ownership::HaveOneName(account, player);
    });
}

// A newer career on this machine: that of the player's other account, or the machine's own, if they had signed out and gone
// on there.
std::optional<Newer> NewerHere(const CareerFacts& here) {
    const std::string player = Ownership::Player();
    for (const CareerFacts& other : Careers::Waiting()) {
        const std::string& owner = other.owner.owner;
        const bool isSamePlayers =
            Has(here.owner.accounts, owner) || Has(other.owner.accounts, player) || Ownership::HaveOneName(owner, player);
        const bool isVisitors = owner == Ownership::kMachine && (!other.Knows(here) || IsLeftByOther(other, here, player));
        if (!isSamePlayers || isVisitors || here.Knows(other)) continue;
        return Newer{other, [owner] { return Careers::GoOnWithCopy(owner); }, LanguageKey::Raw(Ownership::NameOf(owner))};
    }
    return {};
}

// The account is asked for newer careers after signing in, at the start, and every few minutes in the main menu.
constexpr double kLookEvery = 300;  // real seconds
double lookAfter = 0;
Subscription login;
const StartupHook begin{Startup::AfterFirstScene, [] {
                            lookAfter = 0;
                            login = ParseAccountAPI::OnLogin.Add([] { lookAfter = 0; });
                        }};

Task<std::optional<Newer>> NewerElsewhere(CareerFacts here) {
    const std::string player = Ownership::Player(),
                      known = "CAREER_KNOWN " + player;  // preference: the last that was looked at
    if (!ParseAccountAPI::User()) co_return std::nullopt;
    Saves saves = co_await SavesOfAccount();
    std::erase_if(saves, [](const auto& save) { return !CloudSaveUtility::IsFromElsewhere(save.name); });
    if (saves.empty()) co_return std::nullopt;
    const std::string latest = saves.front().name + " " + saves.front().lastModified.Text();
    if (Preferences::Text(known) == latest) co_return std::nullopt;
    const auto found = co_await Fetch(saves.front());
    if (!found || Ownership::Player() != player) co_return std::nullopt;
    if (here.Knows(found->facts)) {
        Preferences::Set(known, std::string_view(latest));
        co_return std::nullopt;
    }
    co_return Newer{found->facts,
                    [archive = found->archive] { return Database::CreateDatabaseFromZip(archive); },
                    {"career_other_machine", "Another machine"}};
}

}  // namespace

std::string Describe(const CareerFacts& career) {
    return Language::GetTranslation(LanguageKey("cloudsave_career", "${0}  ·  trucks bought: {1}  ·  last played: {2}")
                                        .With(FormatNumber(career.cash, "N0"), career.trucks,
                                              FormatDate(career.played.Local(), "g", Language::FormattingCulture())));
}

Task<First> AskForFirst(std::string ownerOfOpen) {
    std::optional<Found> elsewhere = co_await LatestOfAccount();
    const auto here = Database::CareerHere();
    if (!here || !here->IsPlayed()) {
        if (elsewhere) co_return First{std::move(elsewhere->archive)};
        co_return First{.isOpenOne = ownerOfOpen == Ownership::kMachine};
    }
    if (elsewhere) {
        const auto answer = Ask(
            LanguageKey("career_which",
                        "Which career do you want to go on with on this machine?\n\nYOUR ACCOUNT'S\n{0}\n\nA COPY OF THE "
                        "OPEN ONE\n{1}\n\nNeither is lost: you find both where saved games are loaded.")
                .With(Describe(elsewhere->facts), Describe(*here)),
            {"career_account", "My account's"}, {"career_open", "The open one"});
        if (Decided(co_await answer)) co_return First{std::move(elsewhere->archive)};
        co_return First{.isOpenOne = true, .other = elsewhere->facts};
    }
    const auto answer =
        Ask(LanguageKey(
                "career_whose",
                "Whose is the career that is open here?\n\n{0}\n{1}\n\nIf it is yours, you go on with it. If not, you begin "
                "a new one, and this one waits until you sign out.")
                .With(Ownership::NameOf(ownerOfOpen), Describe(*here)),
            {"career_mine", "It's mine"}, {"career_new", "Begin a new one"});
    const bool isTheirs = Decided(co_await answer);
    co_return First{.isOpenOne = isTheirs, .isTheirs = isTheirs};
}

Task<bool> OfferNewer() {
    const std::string player = Ownership::Player();
    if (player == Ownership::kMachine || Database::LostCareer() || Time::Real() < lookAfter) co_return false;
    if (ParseAccountAPI::User()) lookAfter = Time::Real() + kLookEvery;
    const auto here = Database::CareerHere();
    if (!here) co_return false;
    std::optional<Newer> newer = NewerHere(*here);
    if (!newer) newer = co_await NewerElsewhere(*here);
    if (!newer) co_return false;
    const auto question =
        Ask(LanguageKey("career_gone_on",
                        "Your career has gone on elsewhere. Which one do you want to go on with here?\n\n{0}\n{1}\n\nOPEN "
                        "NOW\n{2}\n\nNeither is lost: you find both where saved games are loaded.")
                .With(Language::GetTranslation(newer->where), Describe(newer->facts), Describe(*here)),
            {"career_other", "The other one"}, {"career_open", "The open one"});
    const ConfirmDialogResult answer = co_await question;
    if (Ownership::Player() != player || !Careers::IsPlayers()) co_return false;
    if (answer == ConfirmDialogResult::Confirmed) co_return co_await CloudSaveController::ReplaceKeeping(newer->open);
    if (answer == ConfirmDialogResult::Denied) Careers::TurnDown(newer->facts);
    co_return false;
}

}  // namespace game::CareerQuestions
