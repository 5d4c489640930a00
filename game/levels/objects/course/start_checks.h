#pragma once

#include "game/editor/saving/save_blocker.h"

namespace engine {
class BoxCollider;
struct Volume;
}  // namespace engine

// Checks that keep a level from offering a course that can't be driven. They run at the start, at the end of a drag, and in
// Validate.
namespace game {

class CourseChecker : public SaveBlocker {
public:
    uint32_t layerMask = ~0u;

    void Validate() override { SetValid(!FindsFault()); }
    void OnStart() override;  // checks without raising an event
    static void Describe(engine::Type<CourseChecker>&);

protected:
    // Whether a trigger of this kind lies in the volume; or, with `below`, is the first thing under this object.
    template <class Trigger> bool Finds(const engine::Volume&, bool below) const;

private:
    virtual bool FindsFault() const = 0;
};

class StartFinishOverlapChecker final : public CourseChecker {
public:
    std::string ErrorMessage() const override {
        return "Finish trigger is overlapping with start position. Unable to proceed.";
    }
    static void Describe(engine::Type<StartFinishOverlapChecker>&);

private:
    bool FindsFault() const override;
};

class StartRestartOverlapChecker final : public CourseChecker {
public:
    std::string ErrorMessage() const override { return "Spawn is overlapping or directly above a restart point."; }
    static void Describe(engine::Type<StartRestartOverlapChecker>&);

private:
    bool FindsFault() const override;
};

class StartAboveLavaChecker final : public CourseChecker {
public:
    engine::Ref<engine::BoxCollider> lavaCollider;  // the play area, as seen from above and unturned

    std::string ErrorMessage() const override { return "Spawn is outside the play area."; }
    void OnStart() override {}  // the lava may not have its place yet
    static void Describe(engine::Type<StartAboveLavaChecker>&);

private:
    bool FindsFault() const override;
};

class FinishTriggerOverlapChecker final : public CourseChecker {
public:
    void SetFinishTriggerCollider(engine::Collider*);

    std::string ErrorMessage() const override { return "Finish line is overlapping with a restart point."; }
    static void Describe(engine::Type<FinishTriggerOverlapChecker>&);

private:
    bool FindsFault() const override;

    engine::Ref<engine::Collider> collider_;
};

}  // namespace game
