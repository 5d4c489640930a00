#pragma once

#include <functional>
#include <string>
#include <variant>

#include "engine/core/maths.h"
#include "engine/core/task.h"
#include "game/framework/ui/menu.h"

namespace engine {
class Texture;
}

namespace game {

class PopupDialog;

// The one dialog that modes share: a title, a text or a picture, and one or two buttons. Generator::UI::Confirm fills and
// shows it. Mouse, keys and controller all give the same answers; the back key cancels.
class UIConfirm final : public Menu {
public:
    static UIConfirm& Instance();  // creates the dialog if there is none yet

    // The texts as they are shown. Empty ones are left out.
    std::string titleText, bodyText;
    std::string okOnlyText, okText, cancelText;

    // The function that gets the answer: only the last of these three that was set. Each also removes the picture.
    void SetEventDelegate(std::function<void()>);          // called whatever the player chooses
    void SetEventDelegate(std::function<void(bool)>);      // called with false if the player cancels
    void SetMultiEventDelegate(std::function<void(int)>);  // called with 2 for OK, 1 for the only button, 0 for cancelling
    void SetImage(engine::Vec2 offset, engine::Texture*);  // the texture is destroyed once the player has answered

    void Close();  // closes the dialog without an answer
    void RaiseEvent(bool);
    void RaiseMultiEvent(int);

    // "Level 2 Unlocked!", with a picture of it. `then` follows when the player has seen it, or at once for a level that
    // does not exist. Several are shown one after the other.
    static void LevelUnlocked(int level, std::function<void()> then);

    void OnAwake() override;
    void OnLateUpdate() override {}
    void OnDestroy() override;
    static void Describe(engine::Type<UIConfirm>&);

private:
    enum Answer { Cancelled, OkOnly, Ok };
    using Callback = std::variant<std::function<void()>, std::function<void(bool)>, std::function<void(int)>>;

    void OnVisibility() override;
    void Listen(Callback);
    void Select(Answer);
    engine::Task<> Announce(int level, std::function<void()> then);

    static inline engine::Ref<UIConfirm> instance_;

    Callback confirmed_;
    engine::Ref<engine::Texture> image_;
    engine::Ref<PopupDialog> popup_;
    bool levelUnlockedRendering_ = false;
};

// A short notice without buttons. Generator::UI::Info fills and shows it.
class UIConfirmInfo final : public Menu {
public:
    static UIConfirmInfo& Instance();  // creates the notice if there is none yet

    std::string bodyText, tipText;

    void OnAwake() override;
    void OnDestroy() override;
    static void Describe(engine::Type<UIConfirmInfo>&);

private:
    void OnVisibility() override;

    static inline engine::Ref<UIConfirmInfo> instance_;

    engine::Ref<PopupDialog> popup_;
};

}  // namespace game
