#include "game/screens/social/load_saved_data_ui.h"

#include <fmt/format.h>

#include <algorithm>

#include "engine/app/application.h"
#include "engine/app/desktop.h"
#include "engine/assets/files.h"
#include "engine/core/log.h"
#include "engine/render/halved.h"
#include "engine/render/image.h"
#include "engine/scene/find.h"
#include "engine/types/type.h"
#include "engine/ui/doc/basics.h"
#include "engine/ui/doc/fields.h"
#include "game/data/store/career_questions.h"
#include "game/data/store/cloud_save_controller.h"
#include "game/framework/localization/composite_format.h"
#include "game/framework/localization/document_texts.h"
#include "game/framework/localization/language.h"
#include "game/framework/platform/cloud_save_utility.h"
#include "game/framework/platform/native_platform.h"
#include "game/framework/ui/dialogs/dialog_util.h"
#include "game/framework/ui/menu_keys.h"
#include "game/framework/util/budgets.h"
#include "game/online/backend/ownership.h"
#include "game/online/backend/saves_here.h"
#include "game/shell/go_to.h"
#include "game/shell/sound_manager.h"

using namespace engine;

namespace game {
namespace {

constexpr int kFew = 5;  // up to this many are paged through one by one; for more there is a slider, too

std::string LongDate(DateTime time) { return FormatDate(time.Local(), "F", Language::FormattingCulture()); }

// "Today" or "3 days ago". Other languages have so many forms for numbers of days that they get a date.
std::string DayOf(const CloudSaveMetadata& save) {
    const std::string day = CloudSaveUtility::GetSaveDisplayName(save.lastModified);
    if (day == "Today" || day == "Yesterday") return Language::GetTranslation(LanguageKey::FromData(day));
    if (Language::CurrentLanguage() == LanguageId::English) return day;
    return FormatDate(save.lastModified.Local(), "D", Language::FormattingCulture());
}

// Returns a text like "[AUTO] Yesterday".
std::string KindOf(const CloudSaveMetadata& save) {
    const bool isReplaced = save.name.contains(SavesHere::kReplaced);
    const bool isAuto = save.name.contains("AUTO_SAVE") || save.name.contains("AUTOSAVE");
    const std::string kind = Language::GetTranslation(isReplaced ? LanguageKey("cloudsave_kind_replaced", "[REPLACED]")
                                                      : isAuto   ? LanguageKey("cloudsave_kind_auto", "[AUTO]")
                                                                 : LanguageKey("cloudsave_kind_manual", "[MANUAL]"));
    return Language::Joined({kind, " ", DayOf(save)});
}

bool IsTheirs(const CloudSaveMetadata& save) { return Ownership::IsTheirs(CloudSaveController::OwnerOf(save)); }

std::string LabelOf(const CloudSaveMetadata& save) {
    const std::string owner = Ownership::NameOf(CloudSaveController::OwnerOf(save));
    if (CloudSaveController::IsCareer(save))
        return Language::GetTranslation(LanguageKey("cloudsave_career_of", "CAREER: {0}").With(owner));
    return IsTheirs(save) ? KindOf(save) : Language::Joined({KindOf(save), "  ·  ", owner});
}

// A save may come from a server, so its name is made safe for a file.
Path ExportPath(const CloudSaveMetadata& save) {
    std::string name = save.name;
    for (char& letter : name)
        if (std::string_view(" /\\:~.").contains(letter)) letter = '_';
    return Files::In(Application::Info().cache,
                     fmt::format("KRB_Save_{}_{}.zip", name, FormatDate(save.lastModified.Local(), "yyyyMMdd_HHmmss")));
}

}  // namespace

void LoadSavedDataUI::LoadData() { LoadDataAsync().Forget(); }

Task<> LoadSavedDataUI::LoadDataAsync() {
    Choice chosen = co_await ShowSelectSaveAsync();
    if (!chosen || !co_await CloudSaveController::RestoreAsync(*std::move(chosen))) co_return;
    for (UXMLDialog* open : Find::All<UXMLDialog>()) open->Close();  // they show the career that has just been replaced
    GoTo::MainMenu();
}

Task<LoadSavedDataUI::Choice> LoadSavedDataUI::ShowSelectSaveAsync() {
    const Promise<Choice> choice = Spawn<LoadSavedDataUI>().WaitForResult<Choice>();
    co_return co_await choice;
}

bool LoadSavedDataUI::WireUI(doc::Element& root) {
    if (!root.Find("dialog")) return false;
    LocalizeTree(root);
    const auto wire = [&](const char* button, std::function<void()> call) {
        WireClick(root.Find<doc::Button>(button), [call] { SoundManager::Play("TAP"), call(); });
    };
    wire("cancel-btn", [this] { Close(); });
    wire("left-btn", [this] { Page(-1); });
    wire("right-btn", [this] { Page(1); });
    root.Find("save-slider")->On<doc::Changed<int>>([this](doc::Changed<int>& e) { Page(e.now - 1 - currentIndex_); });
    wire("delete-btn", [this] { AskToDelete(); });
    wire("export-btn", [this] { work_ = DownloadAndShareCurrentSave(); });
    wire("select-btn", [this] {
        SetResult<Choice>(Current());
        Close();
    });
    return true;
}

void LoadSavedDataUI::OnWired() {
    UXMLDialog::OnWired();
    FindElement("cancel-btn")->Focus();
    work_ = ListSaves();
}

Task<> LoadSavedDataUI::ListSaves() {
    ShowBusy(true);
    try {
        saves_ = co_await CloudSaveController::ListAsync();
    } catch (const std::exception& e) {
        Log::Error(std::string("Failed to load saves: ") + e.what());
        DialogUtil::ShowReportableError({"Failed to load save files", "Failed to load save files"}, std::exception_ptr(),
                                        "CloudSaveController.GetCloudSaves threw (exception logged)");
        co_return Close();
    }
    if (saves_.empty()) {
        DialogUtil::ShowInfoDialog({"There are no save files", "There are no save files"});
        co_return Close();
    }
    // The player's own come first, then those of other players of this machine, and careers at the end. The list opens on
    // the player's latest.
    const auto place = [](const CloudSaveMetadata& save) {
        return std::tuple(CloudSaveController::IsCareer(save), !IsTheirs(save), save.lastModified, save.name);
    };
    std::ranges::sort(saves_, {}, place);
    const auto worth = [](const CloudSaveMetadata& save) {
        return std::tuple(IsTheirs(save), !CloudSaveController::IsCareer(save), save.lastModified);
    };
    currentIndex_ = int(std::ranges::max_element(saves_, {}, worth) - saves_.begin());
    ShowBusy(false);
    Display();
    FindElement("select-btn")->Focus();
}

void LoadSavedDataUI::ShowBusy(bool busy) {
    ShowElement(*Root(), "spinner", busy);
    ShowElement(*Root(), "save", !busy);
}

void LoadSavedDataUI::Page(int step) {
    currentIndex_ = std::clamp(currentIndex_ + step, 0, int(saves_.size()) - 1);
    Display();
}

void LoadSavedDataUI::Display() {
    doc::Element& root = *Root();
    const int count = int(saves_.size());
    root.Find("left-btn")->Enable(currentIndex_ > 0);
    root.Find("right-btn")->Enable(currentIndex_ < count - 1);
    const auto slider = root.Find<doc::SliderOf<int>>("save-slider");
    slider->SetRange(1, count);
    slider->SetQuietly(currentIndex_ + 1);
    ShowElement(root, "save-slider", count > kFew);
    WriteText(root, "save-counter", fmt::format("{}/{}", currentIndex_ + 1, count));
    WriteText(root, "save-label", LabelOf(Current()));
    const bool isCareer = CloudSaveController::IsCareer(Current());
    const bool isDescribed = Current().career.IsPlayed();
    WriteText(root, "save-date",
              isCareer      ? Current().deviceName
              : isDescribed ? CareerQuestions::Describe(Current().career)
                            : LongDate(Current().lastModified));
    root.Find("delete-btn")->Enable(IsTheirs(Current()) && !isCareer);
    root.Find("export-btn")->Enable(!isCareer);
    Texture* const picture = Thumbnail(Current());
    root.Find("save-picture")->Inline().BackgroundImage(doc::Picture(picture));
    ShowElement(root, "no-picture", !picture);
    ShowElement(root, "save-elsewhere", CloudSaveUtility::IsFromElsewhere(Current().name));
}

Texture* LoadSavedDataUI::Thumbnail(const CloudSaveMetadata& save) {
    const auto [known, fresh] = thumbnailCache_.try_emplace(save.name + save.lastModified.Text());
    if (!fresh || save.thumbnail.empty()) return known->second.Get();
    if (auto image = ReadImage(save.thumbnail, Budgets::kThumbnail)) {
        known->second = &Texture::Create(save.name, WithLevels(*std::move(image)));
        TrackDispose(*known->second);
    } else {
        Log::Error("[CLOUD SAVE] The picture of " + save.name + " could not be loaded");
    }
    return known->second.Get();
}

// ---- What is done with one

void LoadSavedDataUI::AskToDelete() {
    DialogUtil::ShowLossDialog(
        LanguageKey("cloudsave_delete_confirm", "Are you sure you want to delete this save?\n\n{0}\nModified: {1}")
            .With(Current().name, LongDate(Current().lastModified)),
        [self = Ref(this)] {
            if (self && !self->IsClosing()) self->work_ = self->DeleteCurrentSave();
        },
        {"Delete", "Delete"}, {"Cancel", "Cancel"});
}

Task<> LoadSavedDataUI::DeleteCurrentSave() {
    ShowBusy(true);
    const std::string name = Current().name;
    const bool deleted = co_await CloudSaveController::DeleteAsync(name);
    ShowBusy(false);
    if (!deleted) {
        DialogUtil::ShowReportableError({"Failed to delete save", "Failed to delete save"}, std::exception_ptr(),
                                        "DeleteCloudSave(" + name + ") returned false");
        co_return;
    }
    saves_.erase(saves_.begin() + currentIndex_);
    if (saves_.empty()) {
        DialogUtil::ShowInfoDialog({"All saves deleted", "All saves deleted"});
        co_return Close();
    }
    Page(0);
}

Task<> LoadSavedDataUI::DownloadAndShareCurrentSave() {
    ShowBusy(true);
    const CloudSaveMetadata save = Current();
    try {
        const std::optional<Bytes> data = co_await NativePlatform::ofGame->LoadFromCloud(save.name, save.deviceName);
        if (!data || data->empty()) {
            DialogUtil::ShowReportableError({"Failed to download save data", "Failed to download save data"},
                                            std::exception_ptr(), "LoadFromCloud(" + save.name + ") returned no data");
        } else {
            const Path file = ExportPath(save);
            Files::Replace(file, *data);
            Log::Info(fmt::format("[CloudSave] Save written to {} ({} bytes)", file.string(), data->size()));
            const bool isShared = Desktop::CanShareFiles() && co_await Desktop::ShareFile(file);
            DialogUtil::ShowInfoDialog(
                LanguageKey(
                    "cloudsave_exported_file",
                    "This is the file: {0}\n\nTo go on with it elsewhere, copy it into this folder there, and choose LOAD "
                    "A SAVED GAME:\n{1}")
                    .With(isShared ? file.filename().string() : file.string(), CloudSaveUtility::FolderHere().string()));
        }
    } catch (const std::exception&) {
        DialogUtil::ShowReportableError({"Failed to export save", "Failed to export save"}, std::current_exception(),
                                        "Export save " + save.name);
    }
    ShowBusy(false);
}

void LoadSavedDataUI::Describe(Type<LoadSavedDataUI>& t) { t.Name("LoadSavedDataUI").Base<UXMLDialog>(); }

}  // namespace game
