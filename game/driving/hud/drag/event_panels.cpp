#include "game/driving/hud/drag/event_panels.h"

#include "engine/scene/scene_object.h"
#include "engine/types/type.h"
#include "engine/ui/canvas/controls.h"
#include "engine/ui/canvas/graphic.h"
#include "game/driving/hud/drag/accept_loss.h"
#include "game/driving/hud/drag/result_fields.h"
#include "game/framework/ui/dialogs/popup_dialog.h"

using namespace engine;

namespace game {

static void Show(const Ref<SceneObject>& prompt) {
    if (prompt) prompt->SetActive(true);
}

void EndDragModeListItemUI::Describe(Type<EndDragModeListItemUI>& t) {
    t.Name("EndDragModeListItemUI").Base<Behaviour>();
    DescribeTableRow(t);
}

void EndDragModeQualifyUI::OnEnable() { Show(tap); }

void EndDragModeQualifyUI::Describe(Type<EndDragModeQualifyUI>& t) {
    using T = EndDragModeQualifyUI;
    t.Name("EndDragModeQualifyUI").Base<Behaviour>();
    DescribeQualifyingTable(t);
    t.Field("tap", &T::tap);
}

void EndDragModeRoundItemUI::Describe(Type<EndDragModeRoundItemUI>& t) {
    t.Name("EndDragModeRoundItemUI").Base<Behaviour>();
    t.Field("text", &EndDragModeRoundItemUI::text);
}

void EndDragModeRoundUI::OnEnable() { Show(tap); }

void EndDragModeRoundUI::Describe(Type<EndDragModeRoundUI>& t) {
    using T = EndDragModeRoundUI;
    t.Name("EndDragModeRoundUI").Base<Behaviour>();
    DescribeBracket(t);
    t.Field("tap", &T::tap);
}

// ---- One race

void EndDragModeRaceUI::OnAwake() {
    taps_.push_back(accept->clicked.Add([this] { TryAgain(); }));
    taps_.push_back(decline->clicked.Add([this] { NoThanks(); }));
}

void EndDragModeRaceUI::OfferRetry(bool mayRetry) {
    continued_ = false;
    offer->SetActive(mayRetry);
    tap->SetActive(!mayRetry);
}

bool EndDragModeRaceUI::Offers() const { return offer->ActiveSelf(); }

void EndDragModeRaceUI::TryAgain() {
    OfferRetry(false);
    continued_ = true;
}

void EndDragModeRaceUI::NoThanks() {
    if (question_) return;
    question_ = AskToAcceptLoss(Life(), [this] { OfferRetry(false); }, [this] { TryAgain(); });
}

void EndDragModeRaceUI::Describe(Type<EndDragModeRaceUI>& t) {
    using T = EndDragModeRaceUI;
    t.Name("EndDragModeRaceUI").Base<Behaviour>();
    DescribeHeatLabels(t);
    t.Field("screenButton", &T::screenButton);
    t.Field("accept", &T::accept);
    t.Field("decline", &T::decline);
    t.Field("offer", &T::offer);
    t.Field("tap", &T::tap);
}

}  // namespace game
