#include "game/data/store/database.h"

#include <fmt/format.h>

#include <filesystem>
#include <memory>
#include <set>
#include <system_error>

#include "engine/app/application.h"
#include "engine/assets/room.h"
#include "engine/core/lifecycle.h"
#include "engine/core/log.h"
#include "game/data/livery/livery_trucks.h"
#include "game/data/livery/needed_pictures.h"
#include "game/data/records/unlocks.h"
#include "game/data/store/file_log.h"
#include "game/data/store/levels.h"
#include "game/data/store/player.h"
#include "game/data/store/recovery.h"
#include "game/data/store/unsaved_work.h"
#include "game/framework/diagnostics/bug.h"
#include "game/framework/localization/language.h"
#include "game/framework/qa/snagwire.h"
#include "game/framework/ui/dialogs/dialog_util.h"

using namespace engine;

namespace game::Database {

static std::unique_ptr<RecordStore> objectDb;
static std::unique_ptr<FileLog> dbLog;
static bool diskFullThisSession = false;

static const LanguageKey kDiskFull("Unable to save data, is your internal disk full?",
                                   "Unable to save data, is your internal disk full?");

Path DbPath() { return Application::Info().persistent / "Database" / "External"; }
bool Opened() { return objectDb != nullptr; }
RecordStore* ObjectDb() { return objectDb.get(); }

static const LanguageKey kNoAccess("save_no_access",
                                   "Your progress cannot be saved in {0}. Make sure that this folder belongs to you.");

// ---- Opening and closing

void Open() { OpenAsync().Forget(); }

// Opens the store, and repairs it if it is damaged.
static Task<> OpenSound() {
    std::string damage;
    try {
        if (IsLogDamaged(DbPath() / RecordStore::kFile)) throw DamagedStore("Its log is broken");
        OpenSilent();
        objectDb->Check();
        co_return;
    } catch (const DamagedStore& e) {
        damage = e.what();
    }
    Close();
    const Path backup = co_await RecoverStoreAsync(damage);
    OpenSilent();
    if (LostCareer()) co_return;  // the main menu asks how to go on
    DialogUtil::ShowInfoDialog(
        LanguageKey("save_repaired",
                    "Your saved game was damaged. It is repaired, but what you won or bought last may be "
                    "missing.\n\nThe damaged one is kept in {0}")
            .With(backup.string()));
}

// False: the player gives up.
static Promise<bool> AskForAnotherTry(const std::exception& failure) {
    const LanguageKey trouble = IsDiskFullException(failure) ? kDiskFull : kNoAccess.With(DbPath().string());
    const Promise<bool> again;
    const std::shared_ptr<void> unanswered(nullptr, [again](void*) { again.TrySet(false); });
    const auto answer = [again, unanswered](bool yes) { return [again, unanswered, yes] { again.TrySet(yes); }; };
    DialogUtil::ShowConfirmationDialog(trouble, answer(true), {"retry", "TRY AGAIN"}, {"menu_quit", "Quit"}, answer(false));
    return again;
}

Task<> OpenAsync() {
    Close();
    while (!Opened()) {
        std::optional<Promise<bool>> again;
        try {
            co_await OpenSound();
        } catch (const std::exception& failure) {
            Log::Error(std::string("[Database] It cannot be opened: ") + failure.what());
            Close();
            again = AskForAnotherTry(failure);
        }
        if (!again || co_await *again) continue;
        Application::Quit();
        throw Cancelled();  // the game can't go on without the store
    }
    LoadLiveryTrucks();
    NoteNeedsOfTrucks();
    NoteNeedsOfPosters();
    co_await DbCheck();
}

void OpenSilent() {
    std::filesystem::create_directories(DbPath());
    objectDb = std::make_unique<RecordStore>(DbPath());
    dbLog = std::make_unique<FileLog>(DbPath() / kLogFile);
    Snagwire::AddAttachmentRule("save-db", "[PersistentDataPath]/Database/External", "*", 8 << 20);
    profile = objectDb->First<Profile>([](const Profile&) { return true; }).value_or(Profile());
}

void Close() {
    if (!objectDb) return;
    try {
        objectDb->Flush();
    } catch (const std::exception& e) {
        Log::Warning(std::string("[Database] ") + e.what());
    }
    objectDb.reset();
    dbLog.reset();
}

static void GiveStarterCash() {
    const bool ownsTrucks = !objectDb->All<TruckUnlocked>().empty();
    if (profile->cash_ < kStarterCash && !ownsTrucks) profile->cash_ = kStarterCash;
    else if (profile->cash_ < 0) profile->cash_ = 0;
}

// Removes tiers that are fitted but not owned. Tier 0 comes with the truck, so it stays.
static void RemoveUnownedUpgrades() {
    const auto unlocked = objectDb->All<UpgradeUnlocked>();
    std::set<std::tuple<int, int, int>> owned;
    for (const UpgradeUnlocked& upgrade : unlocked) owned.emplace(upgrade.truck, upgrade.type, upgrade.index);
    for (const UpgradeAttached& fitted : objectDb->All<UpgradeAttached>())
        if (fitted.index != 0 && !owned.contains({fitted.truck, fitted.type, fitted.index})) Delete(fitted);
}

Task<> DbCheck() {
    GiveStarterCash();
    if (!objectDb->First<LevelUnlocked>([](const LevelUnlocked& unlocked) { return unlocked.level == 1; }))
        SetUnlockedLevel(1);
    RemoveUnownedUpgrades();
    co_await NextFrame();
}

// ---- While the program sleeps or nobody looks at it

void RevalidateOnResume() {
    if (!objectDb) return;
    Bug::Breadcrumb("DATABASE: revalidating file handles on resume");
    try {
        objectDb->Reopen();
    } catch (const std::exception& e) {
        Log::Error(std::string("[Database] Failed to reopen database after resume: ") + e.what());
    }
}

bool RevalidatePending() { return objectDb && !objectDb->IsConnected(); }

static void HandleApplicationFocusChanged(bool hasFocus) {
    static bool wasLost = false;
    if (hasFocus && wasLost) RevalidateOnResume();
    wasLost = !hasFocus;
}

static void EndRun() {
    Close();
    profile.reset();
    diskFullThisSession = false;
}

static Subscription focus, end;
static const StartupHook follow{Startup::BeforeFirstScene, [] {
                                    focus = Lifecycle::Focused.Add(&HandleApplicationFocusChanged);
                                    end = Lifecycle::Unloading.Add(&EndRun);
                                }};

// ---- Writing

void detail::Note(std::string_view verb, std::string_view type, int oid, std::string_view key) {
    if (dbLog) dbLog->Write(fmt::format("{} {} {}, {}", verb, type, oid, key));
}

static int changing = 0;  // how many calls of SaveTogether are running

void SaveTogether(const std::function<void()>& change) {
    {
        struct Change {
            Change() { changing++; }
            ~Change() { changing--; }
        } const open;
        change();
    }
    if (objectDb) detail::Flush();
}

void detail::Flush() {
    if (changing) return;
    try {
        objectDb->Flush();
    } catch (const std::exception& e) {
        if (!IsDiskFullException(e)) throw;
        if (Files::makeRoom && Files::makeRoom(DbPath())) return Flush();
        NotifyDiskFull();
        UnsavedWork::TryAgain("career", {"unsaved_career", "Your career"}, [] {
            if (objectDb) objectDb->Flush();
        });
    }
}

bool IsDiskFullException(const std::exception& e) {
    if (const auto* system = dynamic_cast<const std::system_error*>(&e))
        return system->code() == std::errc::no_space_on_device;
    return dynamic_cast<const DiskFull*>(&e);
}

std::string ReasonOf(const std::exception& e) {
    return IsDiskFullException(e) ? Language::GetTranslation({"career_disk_full", "The disk is full."}) : e.what();
}

void NotifyDiskFull() {
    if (std::exchange(diskFullThisSession, true)) return;
    DialogUtil::ShowInfoDialog(kDiskFull);
}

Task<> ShowInfoOkAsync(LanguageKey message) {
    const Promise<> read;
    // Destroyed with the dialog's callback, so that the wait also ends if the dialog can't be shown.
    std::shared_ptr<void> unread(nullptr, [read](void*) { read.TrySet(); });
    DialogUtil::ShowInfoDialog(message, [read, unread = std::move(unread)] { read.TrySet(); });
    co_await read;
}

}  // namespace game::Database
