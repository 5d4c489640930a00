#include "game/screens/designer/tyre_trial.h"

#include <utility>

#include "engine/core/log.h"
#include "game/screens/customisation/ai_tyre_data.h"
#include "game/screens/customisation/tyres.h"

using namespace engine;

namespace game {

void TyreTrial::Begin(AITyreData& tyres, Reward_Tyres* part) {
    *this = {};
    tyres_ = &tyres;
    part_ = part;
    sourceEventId = ownEventId_ = tyres.eventObjectId;
    ownResultUrl_ = tyres.resultFileUrl;
}

void TyreTrial::End() {
    PutOwnBack();
    *this = {};
}

AITyreData* TyreTrial::Tyres() const { return tyres_.Get(); }
bool TyreTrial::HavePicture() const { return tyres_ && !tyres_->eventObjectId.empty(); }

void TyreTrial::ShowPlainTread() {
    if (!tyres_) return;
    tyres_->ClearTyre();
    sourceEventId.clear();
    if (part_) {
        if (!ownTint_) ownTint_ = part_->tyreTint;
        part_->tyreTint = Colour::White();
        part_->ApplyPropertyChanges();
    }
    tyres_->ShowAiBasePreview();
}

void TyreTrial::Accept() {
    if (tyres_) ownEventId_ = tyres_->eventObjectId, ownResultUrl_ = tyres_->resultFileUrl;
    ownTint_.reset();
}

static Task<> PutOn(Ref<AITyreData> tyres, std::string eventId, std::string resultUrl) {
    try {
        co_await tyres->ApplyEvent(std::move(eventId), std::move(resultUrl));
    } catch (const std::exception& error) {
        Log::Warning("[Tyre] The truck's own tyres could not be put back on: " + std::string(error.what()));
    }
}

void TyreTrial::PutOwnBack() {
    sourceEventId = ownEventId_;
    if (!tyres_) return;
    if (const auto tint = std::exchange(ownTint_, std::nullopt); tint && part_) {
        part_->tyreTint = *tint;
        part_->ApplyPropertyChanges();
    }
    if (ownEventId_.empty()) return tyres_->ClearTyre();
    if (tyres_->eventObjectId == ownEventId_ && tyres_->CachedTexture()) return;
    PutOn(tyres_, ownEventId_, ownResultUrl_).Forget();
}

void TyreTrial::SwapWithOwn() {
    if (!tyres_) return;
    std::swap(tyres_->eventObjectId, ownEventId_);
    std::swap(tyres_->resultFileUrl, ownResultUrl_);
    if (part_ && ownTint_) std::swap(part_->tyreTint, *ownTint_);
}

}  // namespace game
