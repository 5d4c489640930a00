#include "game/framework/ui/dialogs/dialog_util.h"

#include "engine/core/log.h"

namespace VYRFramework {

void DialogUtil::ShowInfoDialog(const LanguageKey& message, std::function<void()> dismissAction, const LanguageKey&) {
    engine::Log::Warning("Displaying info UI. Message: " + std::string(message.Key()));
    if (dismissAction) dismissAction();
}

}  // namespace VYRFramework
