#include "game/screens/scripts/ide_dialog.h"

#include <qrencode.h>

#include "engine/app/desktop.h"
#include "engine/net/web.h"
#include "engine/render/texture.h"
#include "engine/types/type.h"
#include "engine/ui/doc/controls.h"
#include "game/editor/play_mode.h"
#include "game/framework/localization/document_texts.h"
#include "game/framework/localization/language.h"
#include "game/screens/scripts/ide_bridge.h"

using namespace engine;

namespace game {

ScriptIdeDialog& ScriptIdeDialog::Open() {
    ScriptIdeBridge::Start();
    bool created = false;
    ScriptIdeDialog& dialog = Spawn<ScriptIdeDialog>(&created);
    if (!created && dialog.IsWired()) dialog.Refresh(), dialog.Show();
    return dialog;
}

ScriptIdeDialog& ScriptIdeDialog::OpenForEntry(const std::string& entryId) {
    ScriptIdeBridge::Start();
    const auto path = ScriptIdeBridge::Running() ? ScriptIdeBridge::Instance()->BindEntry(entryId) : std::nullopt;
    ScriptIdeDialog& dialog = Open();
    dialog.path_ = path.value_or("");
    return dialog;
}

bool ScriptIdeDialog::WireUI(doc::Element& root) {
    panel_ = root.Find("sid-panel");
    if (!panel_) return false;
    LocalizeTree(root);
    WireClick(root.Find<doc::Button>("sid-browser"), [this] {
        if (!ScriptIdeBridge::Running()) return;
        const std::string url = ScriptIdeBridge::Instance()->Ide().Status().url;
        Desktop::OpenAddress(path_.empty() ? url : url + "#" + Web::Escape(path_));
    });
    driven_ = RuntimeEditorPlayMode::OnStateChanged.Add([this](bool playing) {
        if (playing) Close();  // the page has started a test drive
    });
    WireClick(root.Find<doc::Button>("sid-retry"), [this] { Retry(); });
    WireClick(root.Find<doc::Button>("sid-disconnect"), [this] { Disconnect(); });
    WireClick(root.Find<doc::Button>("sid-close"), [this] { Close(); });
    timer_ = panel_->Every(500, [this] { Refresh(); });
    if (ScriptIdeBridge::Running()) told_ = ScriptIdeBridge::Instance()->Ide().changed.Add([this] { Refresh(); });
    Refresh();
    return true;
}

// What the player should know of the files; none: all is well.
static std::optional<std::string> TroubleOf(const Workspace& files) {
    const WorkspaceTrouble trouble = files.Trouble();
    if (!trouble.unsaved.empty())
        return Language::GetTranslation(
            LanguageKey("script_files_unsaved", "Your scripts can't be saved. {0}").With(trouble.unsaved));
    if (trouble.unread.empty()) return std::nullopt;
    return Language::GetTranslation(LanguageKey("script_files_unread",
                                                "Scripts that you kept earlier can't be read now. What you write is saved "
                                                "beside them. {0}")
                                        .With(trouble.unread));
}

void ScriptIdeDialog::Refresh() {
    using enum HostedIdePairing;
    if (!panel_ || !ScriptIdeBridge::Running()) return;
    HostedIde& ide = ScriptIdeBridge::Instance()->Ide();
    const HostedIdePairing pairing = ide.Pairing();
    for (const char* name : {"sid-error", "sid-failed"}) panel_->Class(name, pairing == Failed);
    panel_->Class("sid-pending", pairing < Ready);
    panel_->Class("sid-connected", pairing == Connected);

    const std::string text =
        pairing == Failed ? ScriptIdeBridge::HostedError()
        : pairing == Connecting
            ? Language::GetTranslation({"script_ide_online_connecting", "Connecting to the online editor…"})
        : pairing == Connected ? Language::GetTranslation({"script_ide_online_connected", "Editor connected"})
        : ide.Session()        ? Language::GetTranslation({"script_ide_online_ready", "Online editor ready"})
                               : Language::GetTranslation({"script_ide_local_ready", "Write your script in your browser."});
    const std::optional<std::string> trouble = TroubleOf(ide.Local());
    panel_->Find<doc::Label>("sid-status")->Set(trouble ? text + "\n" + *trouble : text);
    if (pairing < Ready) return;

    const HostedStatus status = ide.Status();
    panel_->Class("sid-local", status.code.empty());  // the page is this machine's alone, and needs no pairing
    panel_->Find<doc::Label>("sid-code")->Set(status.code);
    panel_->Find<doc::Label>("sid-url")->Set(ide.ShownUrl());
    if (std::exchange(drawnUrl_, status.url) == status.url) return;
    Destroy(qr_.Get());
    qr_ = DrawQr(status.url);
    panel_->Find<doc::Image>("sid-qr")->Set(qr_.Get(), doc::Image::Fit::Stretch);
}

Texture* ScriptIdeDialog::DrawQr(const std::string& text) {
    const std::unique_ptr<QRcode, void (*)(QRcode*)> code(QRcode_encodeString8bit(text.c_str(), 0, QR_ECLEVEL_M),
                                                          &QRcode_free);
    if (!code) return nullptr;
    constexpr int kQuiet = 2, kScale = 8;  // modules of the light margin that readers need, and pixels for each module
    const int modules = code->width + 2 * kQuiet;
    Texture& texture = Texture::Create("~PairingCode", modules * kScale, modules * kScale);
    texture.SetSmoothing(Smooth::None);
    Image& image = texture.Edit();
    for (int y = 0; y < texture.Height(); y++)
        for (int x = 0; x < texture.Width(); x++) {
            // textures begin with their lowest row
            const int column = x / kScale - kQuiet, row = modules - 1 - y / kScale - kQuiet;
            const bool inside = column >= 0 && row >= 0 && column < code->width && row < code->width;
            const bool isDark = inside && (code->data[row * code->width + column] & 1);
            std::fill_n(&image.bytes[std::size_t(y * image.width + x) * 4], 3, isDark ? std::byte(0) : std::byte(255));
        }
    texture.Upload(true);
    return &texture;
}

void ScriptIdeDialog::Retry() {
    if (ScriptIdeBridge::Running()) ScriptIdeBridge::Instance()->Ide().Retry();
    Refresh();
}

void ScriptIdeDialog::Disconnect() {
    ScriptIdeBridge::Stop();
    Close();
}

void ScriptIdeDialog::OnUnwire() {
    timer_ = {};
    driven_.End();
    told_.End();
    panel_.reset();
    Destroy(qr_.Get());
    UXMLDialog::OnUnwire();
}

void ScriptIdeDialog::Describe(Type<ScriptIdeDialog>& t) { t.Name("ScriptIdeDialog").Base<UXMLDialog>(); }

}  // namespace game
