#pragma once

#include <functional>
#include <string>

#include "engine/core/bytes.h"
#include "engine/core/maths.h"
#include "engine/core/object.h"
#include "engine/scene/behaviour.h"
#include "game/qa/reports/video_ring.h"

namespace engine {
class Texture;
}

// Full-screen forms for testers. Whoever attaches one must remove it when it has called back.
namespace game {

struct BugReportData {
    std::string title, description, severity;  // "low", "medium", "high" or "critical"
    bool includeScreenshot = true, includeLogs = true;
};

class BugReportUI final : public engine::Behaviour {
public:
    void Init(std::function<void(BugReportData)> onSubmit, std::function<void()> onCancel);
    void Fill(const BugReportData& typed) { title_ = typed.title, desc_ = typed.description; }
    BugReportData Typed() const;
    void OnGui() override;
    static void Describe(engine::Type<BugReportUI>&);

private:
    std::function<void(BugReportData)> onSubmit_;
    std::function<void()> onCancel_;
    std::string title_, desc_;
    int sev_ = 1;
    const SnagwireVideoRing::Pause filmStands_;
};

struct CrashReportContext {
    std::string exceptionMessage, stackTrace, videoPath = {};
    engine::Bytes screenshotJpg = {};
};

struct CrashReportResult {
    std::string title, description, severity;
    bool includeVideo = true, includeLogs = true;
    std::string videoPath = {};
    int videoTrimStartMs = 0, videoTrimEndMs = 0;
};

// Shows what is known of a crash, and asks what the tester was doing.
class CrashReportUI final : public engine::Behaviour {
public:
    void Init(CrashReportContext, std::function<void(CrashReportResult)> onSubmit, std::function<void()> onDismiss);
    void OnGui() override;
    void OnDestroy() override;
    static void Describe(engine::Type<CrashReportUI>&);

private:
    void ShowWhatIsKnown();

    std::function<void(CrashReportResult)> onSubmit_;
    std::function<void()> onDismiss_;
    CrashReportContext context_;
    std::string title_, desc_;
    int sev_ = 2;
    bool includeVideo_ = true, includeLogs_ = true;
    engine::Vec2 stackScroll_;
    engine::Ref<engine::Texture> thumbnail_;
};

enum class PermissionResult { AllowOnce, AllowAlways, Deny };

// Asks whether a script may run. It allows nothing by itself: whoever shows it decides what the answer means.
class PermissionUI final : public engine::Behaviour {
public:
    void Init(std::string name, std::string description, std::function<void(PermissionResult)> onAnswer);
    void OnGui() override;
    static void Describe(engine::Type<PermissionUI>&);

private:
    std::string name_, desc_;
    std::function<void(PermissionResult)> onAnswer_;
};

}  // namespace game
