#include "game/modes/levels/scripted/new_script_entry_dialog.h"

#include "engine/assets/assets.h"
#include "engine/types/type.h"
#include "engine/ui/doc/markup.h"
#include "game/framework/localization/language.h"
#include "game/framework/ui/dialogs/dialog_util.h"
#include "game/modes/editor/describe/describe_host.h"
#include "game/run/scripts/template_store.h"
#include "game/screens/levels/community_modes/game_mode_browser_dialog.h"
#include "game/shell/sound_manager.h"

using namespace engine;

namespace game {

static std::string BlankOf(std::string_view kind) { return kind == ScriptedModeData::ModKind ? "Mods/Blank" : "Blank"; }

NewScriptEntryDialog& NewScriptEntryDialog::Open(ScriptedModeData& data, std::string_view kind) {
    bool isNew = false;
    auto& dialog = Spawn<NewScriptEntryDialog>(&isNew);
    if (isNew) dialog.data_ = &data, dialog.kind_ = kind;
    return dialog;
}

void NewScriptEntryDialog::Fill() {
    Write("ns-title", kind_ == ScriptedModeData::ModKind ? LanguageKey("gamemode_new_mod", "NEW MOD")
                                                         : LanguageKey("gamemode_new_mode", "NEW MODE"));
    OnClick("ns-close", [this] { Close(); });
    OnClick("ns-back", [this] { ShowTemplates(false); });
    OnClick("ns-opt-template", [this] { ShowTemplates(true); });
    OnClick("ns-opt-blank", [this] { Create(BlankOf(kind_)); });
    OnClick("ns-opt-browse", [this] { BrowseCommunity(); });
    OnClick("ns-opt-ai", [this] { CreateWithAi(); });
    ListTemplates();
    ShowTemplates(false);
    templates_ = ScriptTemplateStore::changed.Add([this] {
        if (!IsGone()) ListTemplates();
    });
    ScriptTemplateStore::Refresh();
}

void NewScriptEntryDialog::ShowTemplates(bool shown) {
    ShowPart("ns-template-list", shown);
    ShowPart("ns-back", shown);
    ShowPart("ns-options", !shown);
    (shown ? *Part("ns-template-list").Find<doc::Button>("ns-option") : Part<doc::Button>("ns-opt-ai")).Focus();
}

void NewScriptEntryDialog::ListTemplates() {
    const ScriptTemplateCatalog& catalog = ScriptTemplateStore::Catalog();
    if (std::exchange(listed_, &catalog) == &catalog) return;
    doc::Element& list = Part("ns-template-list");
    const bool isShown = !list.Has("hidden");
    list.Clear();
    for (const ScriptTemplate* each : catalog.OfKind(kind_)) {
        if (each->resource == BlankOf(kind_)) continue;
        const auto holder = list.AddNew();
        Assets::Load<doc::Markup>("UI/store/NewScriptEntryOption")->CloneInto(*holder);
        holder->Find<doc::Label>("ns-option-name")->Set(Language::GetTranslation(LanguageKey::FromData(each->label)));
        holder->Find<doc::Label>("ns-option-description")
            ->Set(Language::GetTranslation(LanguageKey::FromData(each->description)));
        WireClick(holder->Find<doc::Button>("ns-option"),
                  [this, each] { SoundManager::Play("TAP"), Create(each->resource); });
    }
    if (isShown) ShowTemplates(true);
}

// If the entry can't be made, the dialog stays open for another choice.
void NewScriptEntryDialog::Create(const std::string& resource) {
    if (!data_) return Close();
    if (!ScriptTemplateStore::Catalog().Find(kind_, resource))
        return DialogUtil::ShowInfoDialog(
            {"script_templates_unavailable", "Couldn't load the templates. Check your connection and try again."});
    const auto oneStep = UndoManager::BeginAggregationScope();
    const auto id = data_->CreateEntry(kind_, "", resource);
    if (!id) return;
    if (kind_ == ScriptedModeData::ModeKind) data_->PickMode(*id);
    Close();
}

void NewScriptEntryDialog::CreateWithAi() {
    const auto data = data_;
    const std::string kind = kind_;
    Close();
    if (data) KrbAiDescribe::Open(*data, kind);
}

void NewScriptEntryDialog::BrowseCommunity() {
    const auto data = data_;
    const std::string kind = kind_;
    Close();
    GameModeBrowserDialog::Open(kind, [data](const GameModeBrowserDialog::Entry& chosen) {
        if (data) data->ApplyCommunity(*chosen);
    });
}

void NewScriptEntryDialog::Describe(Type<NewScriptEntryDialog>& t) {
    t.Name("KRB.RuntimeEditor.NewScriptEntryDialog").Base<StoreDialog>();
}

}  // namespace game
