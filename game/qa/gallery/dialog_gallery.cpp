#include "engine/assets/assets.h"
#include "engine/types/type.h"
#include "engine/ui/doc/document.h"
#include "engine/ui/doc/markup.h"
#include "game/data/records/database_assets.h"
#include "game/framework/ui/dialogs/cancellable_popup.h"
#include "game/framework/ui/dialogs/dialog_util.h"
#include "game/framework/ui/focus.h"
#include "game/framework/ui/loading_background.h"
#include "game/screens/collection/truck_info.h"

namespace game {

using namespace engine;

// All popups, to be looked at and tried. Stands in scenes/gallery/dialogs.
class DialogGallery final : public UXMLController {
public:
    void OnUpdate() override {
        if (IsWired() && !UXMLDialog::TopModal()) MoveFocusByKeys(*Root());
    }

    static void Describe(Type<DialogGallery>& t) { t.Name("DialogGallery").Base<UXMLController>(); }

private:
    struct Asked final : IDontShowAgainHandler {
        bool never = false;
        void DontShowAgain(bool ticked) override { never = ticked; }
    };

    doc::PanelSettings* CreatePanelSettings() override { return &UIPanelSettingsFactory::Create(0); }
    void ConfigureDocument(doc::Document& document) override {
        document.markup = Assets::Load<doc::Markup>("scenes/gallery/dialogs");
    }

    std::function<void()> Say(std::string answer) {
        return [self = Ref<DialogGallery>(this), answer = std::move(answer)] {
            if (self && self->IsWired()) self->Root()->Find<doc::Label>("answer")->Set(answer);
        };
    }

    bool WireUI(doc::Element& root) override {
        const auto on = [&](std::string_view name, std::function<void()> ask) {
            WireClick(root.Find<doc::Button>(name), std::move(ask));
        };
        on("info",
           [this] { DialogUtil::ShowInfoDialog({"gallery_info", "Your truck is ready. Mind the crowd."}, Say("Read")); });
        on("confirm", [this] {
            DialogUtil::ShowConfirmationDialog({"gallery_confirm", "Sell Rust Bucket for $ 12,450?"}, Say("Sold"), {}, {},
                                               Say("Kept"));
        });
        on("once", [this] {
            const auto asked = std::make_shared<Asked>();
            DialogUtil::ShowConfirmationDialog(
                {"gallery_once", "Leave the race? Your time will be lost."}, Say("Left"), {}, {},
                [=, this] { Say(asked->never ? "Stayed for good" : "Stayed")(); }, asked);
        });
        on("retry", [this] { Retry().Forget(); });
        on("three", [this] {
            DialogUtil::ShowTwoChoiceAndCancelDialog(
                {"gallery_three_title", "UNSAVED LIVERY"}, {"gallery_three", "What shall become of your paint job?"},
                {"gallery_save", "Save"}, Say("Saved"), {"gallery_drop", "Drop it"}, Say("Dropped"));
        });
        on("list", [this] {
            std::vector<ListSelectionItem> trucks;
            for (const char* name :
                 {"GRAVELMAW", "GREAT WHITE", "BAD HABIT", "RUST BUCKET", "ROCKSTAR", "IRON TUSK", "HOG WILD"})
                trucks.push_back({name, Say(name + std::string(" chosen"))});
            DialogUtil::ShowListSelectionDialog({"gallery_list_title", "CHOOSE A TRUCK"},
                                                {"gallery_list", "Who drives next?"}, std::move(trucks), {}, Say("Nobody"));
        });
        on("text", [this] {
            DialogUtil::ShowTextInputDialog({"gallery_text", "How shall your truck be called?"},
                                            [this](const std::string& name) { Say("Named " + name)(); },
                                            {.placeholder = {"gallery_name", "A name"}, .showPasteButton = true});
        });
        on("spinner",
           [this] { DialogUtil::ShowCancelableSpinner({"gallery_spinner", "Loading the quarry ..."}, Say("Cancelled")); });
        on("cover", [this] { Cover().Forget(); });
        on("tow", [this] { Tow().Forget(); });
        on("body", [this] {
            UITruckInfo::CreateForLiveryPurchase(
                *DatabaseAssets::AllLiveryTemplates.front(),
                [this](const TruckAsset& made) { Say("To be painted: " + made.displayName)(); }, Say("Back"));
        });
        return true;
    }
    void OnWired() override { Root()->Find("info")->Focus(); }

    Task<> Cover() {
        LoadingBackground::Show();
        const auto spinner =
            DialogUtil::ShowSpinner({"LOADING...", "LOADING..."}, {SpinnerDialogOpacityOption::Invisible, 0, 1000});
        co_await GameSeconds(1, Life());
        spinner->Dispose();
        LoadingBackground::Hide();
        Say("Loaded")();
    }
    // The wreck must be hooked up before anybody may leave.
    Task<> Tow() {
        const auto popup =
            CancellableDisplayPopupDialog::CreateCancellableDisplayDialog({"gallery_hook", "Hooking up the wreck ..."});
        popup->OnDialogCancelled(Say("Left where it was"));
        popup->SetCancelButtonAvailable(false);
        co_await GameSeconds(1, Life());
        popup->SetMessage({"gallery_tow", "Towing the wreck ..."});
        popup->SetCancelButtonAvailable(true);
        co_await GameSeconds(3, Life());
        if (popup->IsCancelled()) co_return;
        popup->CloseDialog();
        Say("Towed")();
    }
    Task<> Retry() {
        const bool again = co_await DialogUtil::ShowRetryDialog({"gallery_retry", "The level could not be loaded."});
        Say(again ? "Tried again" : "Given up")();
    }
};

}  // namespace game
