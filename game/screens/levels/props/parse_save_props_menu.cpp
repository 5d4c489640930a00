#include "game/screens/levels/props/parse_save_props_menu.h"

#include <fmt/format.h>

#include <algorithm>

#include "engine/scene/transform.h"
#include "engine/types/type.h"
#include "engine/ui/doc/text_field.h"
#include "game/editor/entities/runtime_entity.h"
#include "game/editor/saving/scene_edit_data.h"
#include "game/framework/platform/firebase_analytics.h"
#include "game/framework/ui/dialogs/scoped_spinner.h"
#include "game/framework/util/trim.h"
#include "game/framework/util/words.h"
#include "game/screens/levels/screenshot_ui.h"

using namespace engine;
using namespace VYRGames::RuntimeEditor;

namespace KRB::OnlineLevelStore {

void ParseSavePropsMenu::Create(std::string name, Objects objects) {
    ScreenshotUI::Abandon();
    auto& menu = Spawn<ParseSavePropsMenu>();
    menu.m_draftProp->Set("Name", std::move(name));
    menu.m_selectedEntities = std::move(objects);
}

void ParseSavePropsMenu::Fill() {
    Part<doc::TextField>("pack-name").SetQuietly(m_draftProp->Name());
    TakePicture(false);
    TrackUnwire([this] { picture_.Clear(); });
    OnClick("cancel-export", [this] { Close(); });
    OnClick("export-pack", [this] { StartRoutine(Save()); });
    OnClick("new-picture",
            [this] { ScreenshotUI::Open(*this, [self = Ref(this)] { self ? self->TakePicture(true) : void(); }); });
    Part("pack-name").Focus();
}

void ParseSavePropsMenu::TakePicture(bool useActiveCamera) {
    ScreenshotUI::TakeScreenshot(*m_draftProp, m_selectedEntities, useActiveCamera);
    if (m_draftProp->ScreenshotLocal) picture_.Show(Part<doc::Image>("picture"), *m_draftProp->ScreenshotLocal);
}

Task<> ParseSavePropsMenu::Save() {
    const std::string name(Trim(Part<doc::TextField>("pack-name").Value()));
    if (name.empty()) co_return DialogUtil::ShowInfoDialog({"props_enter_name", "Enter props name"});
    m_draftProp->Set("Name", name);
    Part("export-pack").Enable(false);
    bool saved = false;
    try {
        saved = co_await Upload();
    } catch (const std::exception&) {
        DialogUtil::ShowReportableError(std::current_exception());
    }
    FirebaseAnalyticsUtility::LogCurrentScreen(saved ? "saving_level_success" : "saving_level_fail");
    if (saved) Close();
    else if (!IsGone()) Part("export-pack").Enable(true);
}

Task<bool> ParseSavePropsMenu::Upload() {
    const ScopedSpinner spinner({"props_exporting", "Exporting Props"});
    FirebaseAnalyticsUtility::LogCurrentScreen("exporting_props");
    const auto EntityIsSelected = [this](const RuntimeEntityBase& entity) {
        return std::ranges::any_of(m_selectedEntities, [&](const Ref<SceneObject>& object) {
            return object && entity.GetTransform().IsUnder(object->GetTransform());
        });
    };
    const SceneEditData data{SavedEntityCollection::CreateDataFromSceneObjects(false, EntityIsSelected)};
    m_draftProp->DataBytes = ParseUtil::CompressData(data.ToBytes(), "propData.bytes");
    const auto result = co_await m_draftProp->Save({}, Life());

    const std::string name = EscapeRichText(m_draftProp->Name());
    if (result.Success()) DialogUtil::ShowInfoDialog(LanguageKey("props_exported", "\"{0}\" exported").With(name));
    else
        ShowUploadFailure(result, LanguageKey("props_export_aborted", "Exporting \"{0}\" aborted").With(name),
                          LanguageKey("props_name_exists", "Level props with name \"{0}\" already exists").With(name),
                          fmt::format("SaveCommunityLevelProp, {} entities, {} data bytes",
                                      data.m_sceneEntityData.EntityCount(), m_draftProp->DataBytes.size()));
    co_return result.Success();
}

void ParseSavePropsMenu::Describe(Type<ParseSavePropsMenu>& t) {
    t.Name("KRB.OnlineLevelStore.ParseSavePropsMenu").Base<StoreDialog>();
}

}  // namespace KRB::OnlineLevelStore
