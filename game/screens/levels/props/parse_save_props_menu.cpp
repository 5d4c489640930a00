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
using namespace game;

namespace game {

void ParseSavePropsMenu::Create(std::string name, Objects objects) {
    ScreenshotUI::Abandon();
    auto& menu = Spawn<ParseSavePropsMenu>();
    menu.draftProp_->Set("Name", std::move(name));
    menu.selectedEntities_ = std::move(objects);
}

void ParseSavePropsMenu::Fill() {
    Part<doc::TextField>("pack-name").SetQuietly(draftProp_->Name());
    TakePicture(false);
    TrackUnwire([this] { picture_.Clear(); });
    OnClick("cancel-export", [this] { Close(); });
    OnClick("export-pack", [this] { StartRoutine(Save()); });
    WireCallback<doc::Submit>(FindElement("pack-name"), [this](doc::Submit&) {
        if (Part("export-pack").EnabledSelf()) StartRoutine(Save());
    });
    OnClick("new-picture", [this] {
        const auto taken = [self = Ref(this)] {
            if (!self) return;
            self->TakePicture(true);
            self->Part("pack-name").After(1, [self] { self ? self->Part("pack-name").Focus() : void(); });
        };
        ScreenshotUI::Open(*this, taken, selectedEntities_);
    });
    Part("pack-name").Focus();
}

void ParseSavePropsMenu::TakePicture(bool useActiveCamera) {
    ScreenshotUI::TakeScreenshot(*draftProp_, selectedEntities_, useActiveCamera);
    if (draftProp_->screenshotLocal) picture_.Show(Part<doc::Image>("picture"), *draftProp_->screenshotLocal);
}

Task<> ParseSavePropsMenu::Save() {
    const std::string name(Trim(Part<doc::TextField>("pack-name").Value()));
    if (name.empty()) {
        Part("pack-name").Focus();  // gets the keys back after the message, so one can type at once
        co_return DialogUtil::ShowInfoDialog({"props_enter_name", "Enter props name"});
    }
    draftProp_->Set("Name", name);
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
        return std::ranges::any_of(selectedEntities_, [&](const Ref<SceneObject>& object) {
            return object && entity.GetTransform().IsUnder(object->GetTransform());
        });
    };
    const SceneEditData data{SavedEntityCollection::CreateDataFromSceneObjects(false, EntityIsSelected)};
    draftProp_->dataBytes = ParseUtil::CompressData(data.ToBytes(), "propData.bytes");
    const auto result = co_await draftProp_->Save({}, Life());

    const std::string name = EscapeRichText(draftProp_->Name());
    if (result.Success()) DialogUtil::ShowInfoDialog(LanguageKey("props_exported", "\"{0}\" exported").With(name));
    else
        ShowUploadFailure(result, LanguageKey("props_export_aborted", "Exporting \"{0}\" aborted").With(name),
                          LanguageKey("props_name_exists", "Level props with name \"{0}\" already exists").With(name),
                          fmt::format("SaveCommunityLevelProp, {} entities, {} data bytes",
                                      data.sceneEntityData.EntityCount(), draftProp_->dataBytes.size()));
    co_return result.Success();
}

void ParseSavePropsMenu::Describe(Type<ParseSavePropsMenu>& t) {
    t.Name("KRB.OnlineLevelStore.ParseSavePropsMenu").Base<StoreDialog>();
}

}  // namespace game
