#include "game/qa/support/request_help_picker.h"

#include "engine/types/type.h"
#include "game/framework/localization/document_texts.h"
#include "game/qa/support/inbox_board.h"
#include "game/qa/support/pressable.h"

using namespace engine;

namespace game {

bool SnagwireRequestHelpPicker::WireUI(doc::Element& root) {
    using enum SnagwireInboxBoard::Page;
    const auto dialog = root.Find("dialog");
    if (!dialog) return false;
    LocalizeTree(root);
    for (const auto& [button, page] : {std::pair("ask", Chat), std::pair("bug", ReportBug), std::pair("feature", Wishes)})
        MakePressable(*root.Find(button), [this, page] {
            Close();
            SnagwireInboxBoard::Open(page);
        });
    WireClick(root.Find<doc::Button>("close"), [this] { Close(); });
    WireCallback<doc::Click>(dialog, [this, beside = dialog.get()](doc::Click& click) {
        if (click.target.get() == beside) Close();
    });
    dialog->Class("hidden", false);
    return true;
}

void SnagwireRequestHelpPicker::Describe(Type<SnagwireRequestHelpPicker>& t) {
    t.Name("SnagwireRequestHelpPicker").Base<UXMLDialog>();
}

}  // namespace game
