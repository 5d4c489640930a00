#include "game/screens/settings/licenses_dialog.h"

#include <fmt/format.h>
#include <ranges>

#include "engine/assets/assets.h"
#include "engine/core/log.h"
#include "engine/types/type.h"
#include "engine/ui/doc/document.h"
#include "engine/ui/doc/scroll_view.h"
#include "game/framework/core/taken_actions.h"
#include "game/framework/localization/document_texts.h"

using namespace engine;

namespace game {

static constexpr float kScrollStep = 120;  // panel units

static std::vector<std::string> ReadPages() {
    const auto file = Assets::Read(std::string(ThirdPartyLicensesDialog::LicensesResourcePath) + ".txt");
    if (!file) {
        Log::Error("[ThirdPartyLicensesDialog] Missing Resources/Legal/ThirdPartyLicenses.txt");
        return {};
    }
    const std::string_view text(reinterpret_cast<const char*>(file->data()), file->size());
    std::vector<std::string> pages;
    for (const auto page : std::views::split(text, '\f')) pages.emplace_back(page.begin(), page.end());
    return pages;
}

bool ThirdPartyLicensesDialog::WireUI(doc::Element& root) {
    const auto dialog = root.Find("dialog");
    const auto text = root.Find<doc::Label>("tpl-text");
    if (!dialog || !text) return false;
    LocalizeTree(root);
    text->SetMarkup(false);  // mail addresses stand in angle brackets
    pages_ = ReadPages();
    Turn(0);
    WireClick(root.Find<doc::Button>("tpl-previous"), [this] { Turn(-1); });
    WireClick(root.Find<doc::Button>("tpl-next"), [this] { Turn(1); });
    WireClick(root.Find<doc::Button>("tpl-close"), [this] { Close(); });
    dialog->Class("hidden", false);
    return true;
}

void ThirdPartyLicensesDialog::Turn(int direction) {
    if (pages_.empty()) return;
    page_ = (page_ + pages_.size() + std::size_t(direction)) % pages_.size();
    const std::string_view text = pages_[page_];
    const std::string_view heading = text.substr(0, text.find('\n'));
    doc::Element& root = *Root();
    WriteText(root, "tpl-name", heading);
    WriteText(root, "tpl-page", fmt::format("{} / {}", page_ + 1, pages_.size()));
    WriteText(root, "tpl-text", text.substr(std::min(heading.size() + 1, text.size())));
    root.Find<doc::ScrollView>()->ScrollTo({});
}

void ThirdPartyLicensesDialog::OnUpdate() {
    if (!IsWired()) return;
    const TakenActions areOurs;
    doc::Element& root = *Root();
    ShowKeyHints(root);
    const MenuKeys::Step step = keys_.Read();
    if (TopModal() != this || TakeBackKey()) return;
    if (!root.OnPanel()->Focused()) root.Find("tpl-close")->Focus();
    if (step.right) Turn(step.right);
    if (!step.down) return;
    const auto view = root.Find<doc::ScrollView>();
    view->ScrollTo(view->Offset() + Vec2(0, kScrollStep * float(step.down)));
}

void ThirdPartyLicensesDialog::Describe(Type<ThirdPartyLicensesDialog>& t) {
    t.Name("ThirdPartyLicensesDialog").Base<UXMLDialog>();
}

}  // namespace game
