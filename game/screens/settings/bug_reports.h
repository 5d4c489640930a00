#pragma once

#include <functional>
#include <string>
#include <vector>

#include "engine/core/bytes.h"
#include "engine/core/task.h"
#include "game/framework/core/config.h"
#include "game/framework/ui/user_interface.h"

// Lets players send us a report when something has gone wrong.
namespace game {

namespace Bug {

// Packs all that the game keeps on this machine, but for its keys, and hands the archive to the desktop. Meanwhile the player waits,
// but their match goes on; a second call does nothing.
engine::Task<> ProvideFeedback();

void TakeFeedbackScreenshot(int targetY);  // keeps a picture of this frame, so many pixels high, for the next archives
void ClearFeedbackScreenshot();

}  // namespace Bug

struct BugReportAttachment {
    BugReportAttachment(std::string fileName, engine::Bytes content);  // throws for a blank name

    std::string fileName;
    engine::Bytes content;
};

enum class SeverityLevel { Ignore = -1, Default = 0, Fatal = 1 };
void Describe(engine::Type<SeverityLevel>&);

// A known error, with the text that is shown instead.
struct AnticipatedErrorInfo {
    std::string regex, displayMessage;
    SeverityLevel severity = SeverityLevel::Default;

    std::string ToString() const;
    static void Describe(engine::Type<AnticipatedErrorInfo>&);
};

class AnticipatedErrorsConfig final : public Config {
public:
    std::vector<AnticipatedErrorInfo> errors;

    static void Describe(engine::Type<AnticipatedErrorsConfig>&);
};

class BugHelpButtonUI final : public UI {
public:
    engine::Ref<canvas::Button> helpButton, stopRecordButton;

    static void Describe(engine::Type<BugHelpButtonUI>&);
};

}  // namespace game
