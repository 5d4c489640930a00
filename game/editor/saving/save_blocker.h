#pragma once

#include <span>
#include <string>

#include "engine/scene/behaviour.h"
#include "engine/scene/wired_event.h"

namespace game {

// A check that keeps a level's game mode from being played while it fails; the level itself is saved all the same. It runs
// again whenever a handle was let go, and after each edit. A class overrides Validate, and ends that with SetValid.
class SaveBlocker : public engine::Behaviour {
public:
    engine::WiredEvent<bool> onValidate;  // raised with IsValid

    static std::span<const engine::Ref<SaveBlocker>> All();  // all that fail at present, the oldest first

    virtual std::string ErrorMessage() const = 0;
    virtual void Validate() { onValidate.Raise(isValid_); }
    bool IsValid() const { return isValid_; }
    bool IsBlocking() const;

    void Activate();
    void Deactivate();

    void OnEnable() override;
    void OnDisable() override;

    static void Describe(engine::Type<SaveBlocker>&);

protected:
    void SetValid(bool);  // blocks or lets go, and raises onValidate

    bool isValid_ = true;

private:
    engine::Subscription dragged_, undone_, edited_;
};

}  // namespace game
