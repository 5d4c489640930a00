#include "game/data/store/unsaved_work.h"

#include <fmt/format.h>
#include <fmt/ranges.h>

#include <algorithm>
#include <map>
#include <set>

#include "engine/app/application.h"
#include "engine/app/closing.h"
#include "engine/assets/preferences.h"
#include "engine/assets/preferences_file.h"
#include "engine/core/lifecycle.h"
#include "engine/core/log.h"
#include "game/data/store/database.h"
#include "game/framework/localization/language.h"
#include "game/framework/ui/dialogs/dialog_util.h"
#include "game/framework/ui/dialogs/popup_dialog.h"
#include "game/framework/util/words.h"
#include "game/online/backend/ownership.h"

using namespace engine;

namespace game::UnsavedWork {
namespace {

constexpr double kBetweenTries = 5;  // real seconds

struct Work {
    LanguageKey name;
    std::function<void()> write;
    std::string player;       // who has made it; empty: it is the machine's
    std::string reason = {};  // why the last try failed
    bool isTold = false;
};
std::map<std::string, Work> waiting;  // by key
bool isTrying = false, isAsking = false;

bool IsWritten(const std::string& key, Work& work) try {
    work.write();
    return true;
} catch (const std::exception& error) {
    if (work.reason.empty()) Log::Warning("[UnsavedWork] " + key + " waits: " + error.what());
    work.reason = Database::ReasonOf(error);
    return false;
}

void TryAll() {
    for (auto one = waiting.begin(); one != waiting.end();) {
        auto& [key, work] = *one;
        const bool isTheirs = work.player.empty() || work.player == Ownership::Player();
        one = isTheirs && IsWritten(key, work) ? waiting.erase(one) : std::next(one);
    }
}

Task<> KeepTrying() {
    if (std::exchange(isTrying, true)) co_return;
    while (!waiting.empty()) {
        co_await RealSeconds(kBetweenTries);
        TryAll();
    }
    isTrying = false;
}

void KeepOptions() {
    Write("options", {"unsaved_options", "Your options"}, &Preferences::SaveOrThrow);
    if (const auto options = waiting.find("options"); options != waiting.end()) options->second.player.clear();
}

// Asks whoever closes the window, too. Whoever does so once more while the question is open means it.
bool MayClose() {
    beforeLeaving.Raise();
    Preferences::Save();
    TryAll();
    if (waiting.empty() || isAsking) return true;
    [] static -> Task<> {
        if (co_await MayLeave()) Application::Quit();
    }()
                     .Forget();
    return false;
}

Subscription options;
const StartupHook begin{Startup::Earliest, [] {
                            waiting.clear();
                            isTrying = isAsking = false;
                            Application::mayClose = &MayClose;
                            options = Preferences::notSaved.Add(&KeepOptions);
                        }};

}  // namespace

void TryAgain(const std::string& key, LanguageKey name, std::function<void()> write) {
    waiting.insert_or_assign(key, Work{std::move(name), std::move(write), Ownership::Player()});
    KeepTrying().Forget();
}

void Write(const std::string& key, LanguageKey name, std::function<void()> write) {
    Work work{std::move(name), std::move(write), Ownership::Player()};
    if (IsWritten(key, work)) return Forget(key);
    const bool isKnown = std::ranges::any_of(waiting, [](const auto& one) { return one.second.isTold; });
    if (!std::exchange(work.isTold, true) && !isKnown)
        DialogUtil::ShowInfoDialog(LanguageKey("work_unsaved",
                                               "{0} can't be saved now. {1}\n\nThe game keeps it and tries again. Don't "
                                               "leave before that has worked.")
                                       .With(Language::GetTranslation(work.name), work.reason));
    waiting.insert_or_assign(key, std::move(work));
    KeepTrying().Forget();
}

void Forget(const std::string& key) { waiting.erase(key); }
bool Waits(const std::string& key) { return waiting.contains(key); }
LanguageKey Named(std::string_view name) { return LanguageKey::Raw("\"" + EscapeRichText(name) + "\""); }

Task<bool> MayLeave() {
    Preferences::Save();
    TryAll();
    if (waiting.empty()) co_return true;
    std::set<std::string> names;  // a run and its cuts have one
    std::string reason;
    for (const auto& [key, work] : waiting) {
        names.insert(Language::GetTranslation(work.name));
        if (!work.reason.empty()) reason = work.reason;
    }
    const Promise<bool> leaves;
    isAsking = true;
    PopupDialog::Show(
        {.message = LanguageKey("exit_work_unsaved", "This isn't saved yet, and is lost if you leave now: {0}\n\n{1}")
                        .With("\n" + fmt::format("{}", fmt::join(names, "\n")), reason),
         .buttons = {{.label = {"exit_stay", "Stay"}, .primary = true},
                     {.label = {"exit_anyway", "Exit anyway"}, .pressed = [leaves] { leaves.TrySet(true); }}},
         .backButton = 0,
         .closed = [leaves] { leaves.TrySet(false); }});
    const bool answer = co_await leaves;
    isAsking = false;
    co_return answer;
}

}  // namespace game::UnsavedWork
