#include "game/qa/support/chat_banner.h"

#include "engine/assets/assets.h"
#include "engine/scene/scene_object.h"
#include "engine/types/type.h"
#include "engine/ui/doc/controls.h"
#include "engine/ui/doc/document.h"
#include "engine/ui/doc/markup.h"
#include "game/framework/localization/document_texts.h"
#include "game/framework/ui/menu_keys.h"
#include "game/qa/support/chat_poller.h"
#include "game/qa/support/inbox_board.h"

using namespace engine;

namespace game {

static Ref<SnagwireChatBanner> banner;

void SnagwireChatBanner::Show(int unread) {
    Hide();
    SceneObject& host = SceneObject::Create("Snagwire_ChatBanner");
    host.KeepAcrossLoads();
    banner = &host.Add<SnagwireChatBanner>();
    banner->unread_ = unread;
}

void SnagwireChatBanner::Hide() {
    if (banner) Destroy(&banner->GetObject());
    banner = nullptr;
}

doc::Document* SnagwireChatBanner::ResolveDocument() { return &GetObject().Add<doc::Document>(); }
doc::PanelSettings* SnagwireChatBanner::CreatePanelSettings() { return &UIPanelSettingsFactory::Create(27500); }
void SnagwireChatBanner::ConfigureDocument(doc::Document& document) {
    document.markup = Assets::Load<doc::Markup>("UI/SnagwireChatBanner");
}

bool SnagwireChatBanner::WireUI(doc::Element& root) {
    const auto open = root.Find<doc::Button>("banner-open");
    if (!open) return false;
    LocalizeTree(root);
    WriteText(root, "banner-count", std::to_string(unread_));
    WireClick(open, [] {
        Hide();
        SnagwirePoller::NotifyBannerOpened();
        SnagwireInboxBoard::Open(SnagwireInboxBoard::Chat);
    });
    WireClick(root.Find<doc::Button>("banner-close"), [] {
        Hide();
        SnagwirePoller::NotifyBannerDismissed();
    });
    return true;
}

void SnagwireChatBanner::Describe(Type<SnagwireChatBanner>& t) { t.Name("SnagwireChatBanner").Base<UXMLController>(); }

}  // namespace game
