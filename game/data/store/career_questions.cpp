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

// True: the player goes on with the other career. `isOtherFirst`: Enter chooses the other one. It must not do so if only the
// open career has gone on.
Task<bool> AskForOther(LanguageKey question, LanguageKey other, bool isOtherFirst) {
    const LanguageKey open{"career_open", "The open one"};
    const auto answer = Ask(std::move(question), isOtherFirst ? other : open, isOtherFirst ? open : other);
    co_return Decided(co_await answer) == isOtherFirst;
}

// ---- Saved games of the account

using Saves = std::vector<CloudSaveMetadata>;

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

// The account's latest saved game that can be read, if possible one in which somebody has played. Nothing: the account has
// no saved games.
Task<std::optional<Found>> LatestOfAccount() {
    try {
        Saves saves = co_await ListAccountSaves();
        std::ranges::sort(saves, std::greater(), [](const CloudSaveMetadata& save) {
            const bool isPlayed = save.career.IsPlayed() || save.career.state.empty();
            return std::tuple(save.isLatest && isPlayed, save.lastModified);
        });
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
    SavedCareer career;
    std::function<Task<bool>()> open;
    LanguageKey where;
    bool hasGoneOn;  // from the open one. If not, both have gone on, each by itself
};

// However long ago they were made: the open career still knows that it has gone on from them.
template <class Copies, class CareerOf = std::identity> void HoldStatesOf(const Copies& copies, CareerOf careerOf = {}) {
    std::vector<std::string> states;
    for (const auto& copy : copies) {
        const SavedCareer& career = std::invoke(careerOf, copy);
        states.push_back(career.state), states.push_back(career.olderState);
    }
    Careers::HoldStates(states);
}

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
    const std::vector<CareerFacts> waiting = Careers::Waiting();
    HoldStatesOf(waiting);
    for (const CareerFacts& other : waiting) {
        const std::string& owner = other.owner.owner;
        const bool isSamePlayers =
            Has(here.owner.accounts, owner) || Has(other.owner.accounts, player) || Ownership::HaveOneName(owner, player);
        const bool hasGoneOn = other.HasGoneOnFrom(here);
        const bool isVisitors = owner == Ownership::kMachine && (!hasGoneOn || IsLeftByOther(other, here, player));
        if (!isSamePlayers || isVisitors || here.HasGoneOnFrom(other) || here.HasDeclined(other)) continue;
        return Newer{other, [owner] { return Careers::GoOnWithCopy(owner); }, LanguageKey::Raw(Ownership::NameOf(owner)),
                     hasGoneOn};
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

// Saved games of older versions don't tell their state, so the latest of another machine is fetched, once.
Task<Saves> WithLatestKnown(Saves saves, CareerFacts here) {
    std::ranges::sort(saves, std::greater(), &CloudSaveMetadata::lastModified);
    const auto save = std::ranges::find_if(saves, [](const CloudSaveMetadata& one) {
        return one.career.state.empty() && CloudSaveUtility::IsFromElsewhere(one.name);
    });
    if (save == saves.end()) co_return saves;
    const std::string known = "CAREER_KNOWN " + Ownership::Player();  // preference: the last that was looked at
    const std::string latest = save->name + " " + save->lastModified.Text();
    const std::optional<Found> found = Preferences::Text(known) == latest ? std::nullopt : co_await Fetch(*save);
    if (!found) co_return saves;
    save->career = found->facts;
    save->hasGoneOn = found->facts.HasGoneOnFrom(here);
    if (here.HasGoneOnFrom(found->facts) || here.HasDeclined(found->facts))
        Preferences::Set(known, std::string_view(latest));
    co_return saves;
}

// The open career, as another machine has saved it last. It knows which other careers the player has turned down there.
Task<std::optional<CareerFacts>> OpenOneElsewhere(Saves saves, CareerFacts here) {
    std::erase_if(saves, [&](const CloudSaveMetadata& save) {
        const bool isOpenOne = save.hasGoneOn || here.HasGoneOnFrom(save.career);
        return !isOpenOne || !CloudSaveUtility::IsFromElsewhere(save.name);
    });
    if (saves.empty()) co_return std::nullopt;
    const auto found = co_await Fetch(std::ranges::max(saves, {}, &CloudSaveMetadata::lastModified));
    co_return found ? std::optional(found->facts) : std::nullopt;
}

// A career in the account that has gone on from the open one, or else any other that its player hasn't seen here. It may have been
// saved by a machine of the same name, from a copy of this folder.
Task<std::optional<CloudSaveMetadata>> FindNewerElsewhere(CareerFacts here) {
    const std::string player = Ownership::Player();
    Saves saves = co_await WithLatestKnown(co_await ListAccountSaves(here), here);
    if (Ownership::Player() != player) co_return std::nullopt;
    HoldStatesOf(saves, &CloudSaveMetadata::career);
    Saves newer = saves;
    std::erase_if(newer, [&](const CloudSaveMetadata& save) {
        const SavedCareer& career = save.career;
        return !save.isLatest || !career.IsPlayed() || here.HasGoneOnFrom(career) || here.HasDeclined(career);
    });
    // Whoever has chosen on another machine isn't asked again on this one.
    const auto elsewhere = newer.empty() ? std::nullopt : co_await OpenOneElsewhere(std::move(saves), here);
    if (Ownership::Player() != player || !Careers::IsPlayers()) co_return std::nullopt;
    const auto isTurnedDown = [&](const CloudSaveMetadata& save) {
        return elsewhere && elsewhere->HasDeclined(save.career);
    };
    std::erase_if(newer, [&](const CloudSaveMetadata& save) {
        if (save.hasGoneOn || !isTurnedDown(save)) return false;
        Careers::TurnDown(save.career);
        return true;
    });
    if (newer.empty()) co_return std::nullopt;
    co_return std::ranges::max(newer, {}, [&](const CloudSaveMetadata& save) {
        return std::tuple(save.hasGoneOn, !isTurnedDown(save), save.lastModified);
    });
}

// The other career is fetched before the player is asked: the open one is saved meanwhile, and may take its name. See
// findPlace in the backend's `saves.js`.
Task<std::optional<Newer>> NewerElsewhere(CareerFacts here) {
    constexpr int kTries = 3;  // that may also happen between the list and the copy
    for (int tries = 0; tries < kTries && Ownership::IsSignedIn(); tries++) {
        const auto newer = co_await FindNewerElsewhere(here);
        if (!newer) break;
        const std::optional<Found> found = co_await Fetch(*newer);
        if (!found || !found->facts.HasGoneOnFrom(newer->career)) continue;
        const auto open = [archive = found->archive] { return Database::CreateDatabaseFromZip(archive); };
        // It knows more of its past than the account does
        const bool hasGoneOn = newer->hasGoneOn || found->facts.HasGoneOnFrom(here);
        co_return Newer{found->facts, open, {"career_other_machine", "Another machine"}, hasGoneOn};
    }
    co_return std::nullopt;
}

}  // namespace

std::string Describe(const SavedCareer& career) {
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
    if (elsewhere && elsewhere->facts.IsPlayed()) {
        const LanguageKey question =
            LanguageKey("career_which",
                        "Which career do you want to go on with on this machine?\n\nYOUR ACCOUNT'S\n{0}\n\nA COPY OF THE "
                        "OPEN ONE\n{1}\n\nNeither is lost: you find both where saved games are loaded.")
                .With(Describe(elsewhere->facts), Describe(*here));
        const bool isOutdated = here->HasGoneOnFrom(elsewhere->facts);
        if (co_await AskForOther(question, {"career_account", "My account's"}, !isOutdated))
            co_return First{std::move(elsewhere->archive)};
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
    co_return First{.isOpenOne = isTheirs, .isTheirs = isTheirs, .isOthers = !isTheirs};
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
    const LanguageKey question =
        LanguageKey("career_gone_on",
                    "Your career has gone on elsewhere. Which one do you want to go on with here?\n\nTHE OTHER "
                    "ONE: {0}\n{1}\n\nTHE OPEN ONE\n{2}\n\nNeither is lost: you find both where saved games are loaded.")
            .With(Language::GetTranslation(newer->where), Describe(newer->career), Describe(*here));
    const bool isOther = co_await AskForOther(question, {"career_other", "The other one"}, newer->hasGoneOn);
    if (Ownership::Player() != player || !Careers::IsPlayers()) co_return false;
    if (isOther) co_return co_await CloudSaveController::ReplaceKeeping(newer->open);
    Careers::TurnDown(newer->career);
    lookAfter = 0;  // look again at once, since there may be a third career
    co_return false;
}

}  // namespace game::CareerQuestions
