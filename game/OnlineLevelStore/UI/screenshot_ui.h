#pragma once

#include "game/OnlineLevelStore/UI/store_dialog.h"

namespace KRB::OnlineLevelStore {

// The picture of a level is what the editor's camera sees. This bar waits while the player looks for a good view.
class ScreenshotUI final : public StoreDialog {
public:
    static ScreenshotUI& Open(HeldLevel);
    static void TakeScreenshot(PublishedLevel&);  // as its picture and thumbnail, for the next save

    void OnUpdate() override;
    static void Describe(engine::Type<ScreenshotUI>&);

private:
    void Fill() override;
    bool IsModal() const override { return false; }

    HeldLevel level_;
};

}  // namespace KRB::OnlineLevelStore
