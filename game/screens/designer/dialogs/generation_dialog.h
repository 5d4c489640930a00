#pragma once

#include <functional>
#include <memory>
#include <optional>
#include <string>

#include "engine/core/shapes.h"
#include "engine/render/texture.h"
#include "game/framework/core/response.h"
#include "game/framework/ui/uxml_dialog.h"
#include "game/online/generation/records.h"
#include "game/screens/designer/dialogs/option_pills.h"
#include "game/screens/designer/paint/image_2d_paint_controller.h"

namespace game {

// A picture that the player has accepted.
struct AIGenerationResult {
    std::string eventId, imageUrl, maskKey, userPrompt;
    engine::Ref<engine::Texture> cachedTexture;
};

// The player describes a flag, a poster or a logo, chooses options, waits, and takes what comes or has it changed. Dialogs
// that need more derive from it.
class AIGenerationDialog : public UXMLDialog {
public:
    using EventRef = std::shared_ptr<AIGenericEvent>;
    using OpenHistory = std::function<void(std::function<void(EventRef)> picked, std::function<void()> closed)>;
    struct Config {
        std::string displayName = {};
        engine::Size outputSize = {1024, 1024};
        std::string targetKey = {}, promptTemplate = {};
        OpenHistory openHistory = {};  // not set: there is no button for the history
        std::function<void(const AIGenerationResult&)> onApply = {};
        std::function<void()> onClose = {};  // called once, however the dialog ends
        // Uses the picture somewhere, then calls `done`. The texture still belongs to the dialog.
        std::function<void(const AIGenerationResult&, std::function<void()> done)> onAssign = {};
        std::shared_ptr<engine::Parse::Map> context = {};
        bool skipEditScreen = false;  // true: results can only be taken, not changed
        std::string acceptLabel = {};
        bool closeAfterAccept = false;        // only needed with skipEditScreen; otherwise the dialog closes anyway
        bool transferTextureOnApply = false;  // true: the receiver destroys the texture
        std::string promptPlaceholder = {};
        std::function<engine::Task<>()> prepareDispatchAsync = {};  // awaited before each request
        std::string initialEventId = {};
    };

    enum class Screen { Generate, Edit };

    void Close() override;
    static void Describe(engine::Type<AIGenerationDialog>&);

protected:
    template <class T> static T& OpenAs(Config config) {
        bool created = false;
        T& dialog = Spawn<T>(&created);
        if (created) dialog.config_ = std::move(config);
        return dialog;
    }

    std::string UxmlResourcePath() const override { return "UI/AIGenerationDialog"; }
    doc::PanelSettings* CreatePanelSettings() override;
    bool WireUI(doc::Element& root) final;
    void OnWired() override;
    void OnUnwire() override;

    // For derived dialogs to override
    virtual float PreviewAspect() const { return 1; }
    virtual void BuildExtras(doc::Element& root) {}
    virtual void PillsShown() {}
    virtual void PillPicked(const std::string& group, const OptionPills::Option&, bool isNew) {}
    virtual bool AllowsCustom(const OptionPills::Group&) const { return true; }
    virtual bool ValidateGeneratePrompt(const std::string&) { return true; }
    virtual void BeforeDispatch(engine::Parse::Map& pills, engine::Parse::Map& context) {}
    virtual void ResultShown(bool shown) {}  // false: the result has gone, and the preview is free again
    virtual engine::Task<bool> ApplyResult(EventRef, engine::Cancel);

    template <class T = doc::Element> doc::Ptr<T> Part(std::string_view name) const { return Root()->Find<T>(name); }
    void ShowPart(std::string_view name, bool shown) const;
    void Click(std::string_view button, std::function<void()>);
    void ShowInfo(const std::string& message);
    void ShowError(const std::string& message);
    void DropResult();
    bool IsRunning() const { return isRunning_; }
    bool HasResult() const { return currentEvent_ != nullptr; }
    engine::Texture* CurrentTexture() const { return currentTexture_.Get(); }

    Config config_;
    OptionPills pills_;

private:
    struct Order {
        std::string prompt, previousEventId;
    };

    engine::Task<> BuildPillRows();
    void SetScreen(Screen);
    void ApplyScreenVisibility();
    void Relayout() const;
    void SetRunningState(const std::string& status, bool cancelable);
    void SetIdleState();
    void SelectTool(const std::string&);
    void OnCancelClicked();
    void Run(Order);
    engine::Task<> Pipeline(Order);
    engine::Task<EventRef> Request(Order, engine::Cancel);
    engine::Task<> Countdown(std::string label, int seconds);
    void OpenHistoryBrowser();
    void ShowEarlier(EventRef);
    engine::Task<> LoadEarlier(EventRef);
    engine::Task<> LoadInitialEvent();
    void SaveAndClose();
    void Assign();
    AIGenerationResult Result() const;
    std::string Prompt(const char* field) const;

    Screen screen_ = Screen::Generate;
    EventRef currentEvent_;
    engine::Ref<engine::Texture> currentTexture_;
    std::unique_ptr<Image2DPaintController> paint_;  // null: results cannot be changed
    bool isRunning_ = false;
    std::optional<engine::CancelSource> run_;
    engine::Routine running_, countdown_;
    engine::Subscription estimate_;
};

}  // namespace game
