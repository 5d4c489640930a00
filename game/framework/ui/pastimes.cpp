#include "game/framework/ui/pastimes.h"

#include <algorithm>

#include "game/framework/ui/uxml_dialog.h"

using namespace engine;

namespace game {

static std::vector<Ref<UXMLDialog>> pastimes;

void Pastimes::Add(UXMLDialog& dialog) {
    std::erase_if(pastimes, [](const auto& one) { return !one; });
    pastimes.emplace_back(&dialog);
}

void Pastimes::Close() {
    double since = kInfinity;
    for (const auto& one : std::exchange(pastimes, {}))
        if (one) since = std::min(since, one->PushTime());
    for (UXMLDialog* dialog : Find::All<UXMLDialog>())
        if (dialog->IsWired() && dialog->PushTime() >= since) dialog->Close();
    onClose.Raise();
}

}  // namespace game
