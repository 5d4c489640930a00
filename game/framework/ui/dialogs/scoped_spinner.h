#pragma once

#include "game/framework/ui/dialogs/dialog_util.h"

namespace game {

// A spinner that closes at the end of its scope, even if that ends by an exception or because a task is stopped.
class [[nodiscard]] ScopedSpinner {
public:
    explicit ScopedSpinner(LanguageKey message) : spinner_(DialogUtil::ShowSpinner(std::move(message))) {}
    ScopedSpinner(const ScopedSpinner&) = delete;
    ~ScopedSpinner() { spinner_->Dispose(); }

    void SetMessage(const LanguageKey& message) const { spinner_->SetMessage(message); }

private:
    DialogUtil::Spinner spinner_;
};

}  // namespace game
