#pragma once

#include "game/framework/ui/uxml_dialog.h"
#include "game/replay/library/replay_library.h"

namespace game {

// Shares a replay: signs the player in, asks for their consent once, uploads it, and gives them its code, and the address
// at which a browser shows what it is.
class ReplayShareDialog final : public UXMLDialog {
public:
    static void Open(const ReplayLibrary::StoredReplay&);
    static void Open(const ReplayRecording::Shared&);  // stores the replay in the library first

    static void Describe(engine::Type<ReplayShareDialog>&);

private:
    int PanelSortingOrder() const override { return 31600; }
    bool WireUI(doc::Element& root) override;
    void OnWired() override;

    void BeginShare();
    engine::Task<> ShareAsync();
    engine::Task<> AcceptTermsAsync();
    void ShowCopied(std::string_view button);  // an empty name hides both marks
    void SetState(std::string_view state);
    void Fail(const Response<>&);

    ReplayRecording::Shared recording_;
    ReplayLibrary::StoredReplay replay_;
};

}  // namespace game
