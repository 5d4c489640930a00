#pragma once

#include "game/framework/ui/uxml_dialog.h"

namespace engine {
class Texture;
}

namespace game {

// Pairs the script editor's page with this game: shows its address, a code, and both as a picture for phones.
class ScriptIdeDialog final : public UXMLDialog {
public:
    static ScriptIdeDialog& Open();
    static ScriptIdeDialog& OpenForEntry(const std::string& entryId);  // the entry's files are there when the page opens

    // A QR code, as small as it can be. Null: the text is too long.
    static engine::Texture* DrawQr(const std::string& text);

    void OnUnwire() override;

    static void Describe(engine::Type<ScriptIdeDialog>&);

private:
    bool WireUI(doc::Element& root) override;
    void Refresh();
    void Retry();
    void Disconnect();

    doc::Ptr<doc::Element> panel_;
    engine::Ref<engine::Texture> qr_;
    std::string drawnUrl_;
    doc::Timer timer_;
    std::string path_;  // path of the script that the page opens with; empty: none
    engine::Subscription driven_, told_;
};

}  // namespace game
