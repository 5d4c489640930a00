#include "game/online/community/views/common.h"

#include "game/framework/platform/firebase_analytics.h"
#include "game/framework/ui/dialogs/dialog_util.h"

using namespace engine;

namespace game {

void ShowPlayersText(const Ref<Label>& label, const std::string& text) {
    if (!label) return;
    label->style.markup = false;
    label->text = text;
}

void TurnOn(const Ref<Toggle>& state) {
    if (state) state->Set(true);
}

Task<Response<>> Submitting(Task<Response<>> work, std::string screen, std::string outcome) {
    DialogUtil::SpinnerForTask({"parse_submitting", "Submitting..."}, Awaited(work));
    FirebaseAnalyticsUtility::LogCurrentScreen(screen);
    const Response<> result = co_await work;
    FirebaseAnalyticsUtility::LogCurrentScreen(outcome + (result.Success() ? "success" : "failed"));
    co_return result;
}

void ContentBinding::Describe(Type<ContentBinding>& t) {
    t.Name("VYRGames.CommunityContent.ContentBinding"), DescribeBinding(t);
}

}  // namespace game
