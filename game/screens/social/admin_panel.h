#pragma once

#include "engine/core/cancel.h"
#include "game/framework/ui/uxml_dialog.h"

namespace game {

// Lets administrators act as a player, and be themselves again.
class AdminPanel final : public UXMLDialog {
public:
    static AdminPanel& Open() { return Spawn<AdminPanel>(); }
    static void Describe(engine::Type<AdminPanel>&);

private:
    std::string DialogRootName() const override { return "panel"; }
    bool WireUI(doc::Element& root) override;
    void OnUnwire() override;

    void RefreshView();
    void SetBusy(bool, std::string_view status);
    engine::Task<> OnGo();
    engine::Task<> OnStop();

    engine::CancelSource cts_;  // cancels the request that is under way
};

}  // namespace game
