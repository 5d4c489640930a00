#pragma once

#include <any>
#include <functional>
#include <optional>
#include <string>
#include <typeinfo>

#include "engine/core/task.h"
#include "engine/core/turns.h"
#include "engine/scene/find.h"
#include "engine/scene/scene_object.h"
#include "engine/ui/event_system.h"
#include "game/framework/qa/snagwire_panel.h"
#include "game/framework/ui/pad_hints.h"
#include "game/framework/ui/uxml_controller.h"

namespace game {

// The base of all dialogs that are documents. One needs no place in a scene:
//     const bool yes = co_await UXMLDialog::Spawn<QuitDialog>().WaitForResult<bool>();
// Its markup lies at "UI/" and its registered name. The one on top takes the back key, arrows and the cross of a pad.
class UXMLDialog : public UXMLController, public ISnagwirePanel {
public:
    enum class VisualState { Hidden, Showing, Shown, Hiding };

    // Returns the open dialog if there is one, unless the class allows several.
    template <class T> static T& Spawn(bool* created = nullptr) {
        if (created) *created = false;
        for (T* open : engine::Find::All<T>(engine::Inactive::Include))
            if (IsInTheWay(*open)) return *open;
        T& dialog = NewObject(engine::RecordOf<T>()).template Add<T>();
        if (created) *created = true;
        return dialog;
    }
    template <class T> static T* FindOpen() {  // nullptr: none is open and ready
        for (T* open : engine::Find::All<T>())
            if (open->IsWired() && !open->IsClosing()) return open;
        return nullptr;
    }
    template <class T> static bool IsOpen() { return FindOpen<T>(); }
    static UXMLDialog* TopModal();  // of any class; nullptr: the screen is free

    VisualState State() const { return state_; }
    bool IsClosing() const { return closing_; }
    double PushTime() const { return pushTime_; }  // real seconds. The latest is on top
    doc::Ptr<doc::Element> DialogRoot();           // what Show and Hide mark with the class "hidden"

    // Completes when the dialog has a result, with T's default if it closes without one. May also be called after that.
    template <class T> engine::Promise<T> WaitForResult() {
        if (!resultSource_.has_value()) {
            KeepResult(engine::Promise<T>());
            if (resultCompleted_) completeWithDefault_();
        }
        if (const auto* source = std::any_cast<engine::Promise<T>>(&resultSource_)) return *source;
        LogOtherResult(typeid(T).name());
        engine::Promise<T> none;
        none.TrySet(T{});
        return none;
    }
    template <class T> void SetResult(T value) {  // only the first result counts
        if (std::exchange(resultCompleted_, true)) return;
        if (!resultSource_.has_value()) KeepResult(engine::Promise<T>());
        if (const auto* source = std::any_cast<engine::Promise<T>>(&resultSource_)) source->TrySet(std::move(value));
        else completeWithDefault_();
    }
    void CancelResult();

    virtual void Show();
    virtual void Hide();
    virtual engine::Task<> HideAsync();  // for dialogs with an animation at the end
    virtual void Close();
    virtual engine::Task<> CloseAsync();

    // For helper classes that connect the dialog's buttons.
    void WireClickInternal(const doc::Ptr<doc::Button>& button, std::function<void()> call) {
        WireClick(button, std::move(call));
    }
    void TrackUnwireInternal(std::function<void()> cleanup) { TrackUnwire(std::move(cleanup)); }

    void DescribePanel(SnagwirePanelInfo&) const override;
    void OnUpdate() override;

    static constexpr int kOrder = engine::Order::kDialogs;

    static void Describe(engine::Type<UXMLDialog>&);

protected:
    virtual std::string UxmlResourcePath() const;
    virtual std::string UxmlFallbackResourcePath() const { return {}; }
    virtual int PanelSortingOrder() const { return 32000; }
    virtual std::string DialogRootName() const { return "dialog"; }
    virtual bool IsModal() const { return true; }
    virtual bool AllowMultipleInstances() const { return false; }

    virtual bool ConfirmClose() { return true; }  // false: the dialog stays open
    virtual void OnShow() {}
    virtual void OnHide() {}
    virtual bool OnBackRequested();
    // Hints for a pad's buttons in this dialog. Empty: the document has its own, or it is no full page.
    virtual std::span<const PadHint> PadHints() const;
    bool TakeBackKey();  // true: "back" was pressed. For dialogs that override OnUpdate
    void ReleaseKeys();  // gives the keyboard focus back to whoever had it. Also happens when the dialog is destroyed

    doc::PanelSettings* CreatePanelSettings() override;
    void ConfigureDocument(doc::Document&) override;
    void OnWired() override;
    void OnUnwire() override;

private:
    static engine::SceneObject& NewObject(const engine::TypeRecord&);
    static bool IsInTheWay(const UXMLDialog&);  // whether the open dialog keeps a second one from opening
    void TakeKeys();
    void LogOtherResult(std::string_view wanted) const;
    void Guarded(std::string_view what, const std::function<void()>&) const;

    template <class T> void KeepResult(engine::Promise<T> source) {
        completeWithDefault_ = [source] { source.TrySet(T{}); };
        resultSource_ = std::move(source);
    }

    // Stops other menus from taking keys while the dialog is visible
    std::optional<engine::ui::NavigationPause> navigationPause_;
    std::weak_ptr<doc::Element> focusBefore_;
    std::optional<engine::Vec2> focusPlace_;
    doc::Ptr<doc::Element> dialogRoot_;
    VisualState state_ = VisualState::Shown;
    std::any resultSource_;  // a Promise, as soon as its type is known
    std::function<void()> completeWithDefault_;
    bool resultCompleted_ = false, closing_ = false;
    double pushTime_ = 0;
};

}  // namespace game
