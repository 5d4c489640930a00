#include "game/framework/ui/dialogs/file_picker.h"

#include "engine/app/desktop.h"
#include "engine/core/log.h"
#include "game/framework/ui/dialogs/dialog_util.h"

using namespace engine;

namespace game {

Task<Path> PickFile(std::string title, std::vector<std::string> extensions, LanguageKey failed) {
    const Desktop::Picked picked = co_await Desktop::PickFile(std::move(title), std::move(extensions));
    if (picked) co_return picked->value_or(Path());
    Log::Error("No file can be chosen: " + picked.error());
    if (picked.error() == Desktop::kNoFileDialog)
        DialogUtil::ShowInfoDialog({"file_dialog_missing", "To choose a file, install zenity, kdialog or yad."});
    else DialogUtil::ShowReportableError(failed, std::exception_ptr(), picked.error());
    co_return Path();
}

}  // namespace game
