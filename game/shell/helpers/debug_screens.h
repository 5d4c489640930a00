#pragma once

#include <functional>
#include <map>
#include <string>
#include <vector>

#include "engine/core/event.h"
#include "engine/core/maths.h"
#include "engine/core/task.h"
#include "engine/scene/behaviour.h"

// Screens for developers. Players never see them.
namespace game {

class IDiagnostic {
public:
    virtual ~IDiagnostic() = default;
    virtual void OnDebugGUI() = 0;  // draws its controls with engine::ui::gui
};

// F8 shows a list of all that have registered, and beside it the controls of the chosen one.
class Diagnostics final : public engine::Behaviour {
public:
    // Listed for as long as the result is kept. Throws for one that is listed already.
    static engine::Subscription Register(IDiagnostic&, std::string name);

    void OnUpdate() override;
    void OnGui() override;
    static void Describe(engine::Type<Diagnostics>&);

private:
    struct Diagnostic {
        std::string name;
        IDiagnostic* target;
    };
    std::vector<Diagnostic> Listed();

    engine::Event<std::vector<Diagnostic>&> collect_;
    const IDiagnostic* selected_ = nullptr;
    engine::Vec2 scroll_;
    bool show_ = false;
};

// Sliders for tuning numbers: code adds a number to the map, and reads its value there.
class LogBehaviour final : public engine::Behaviour {
public:
    struct InputMinMax {
        float min = 0, max = 1, value = 0;
    };
    static inline std::map<std::string, InputMinMax> minMax;

    void OnGui() override;
    static void Describe(engine::Type<LogBehaviour>&);
};

// Shows facts about this machine.
class Splash final : public engine::Behaviour {
public:
    static engine::Task<> Show();  // until a key or its button is pressed

    void OnUpdate() override;
    void OnGui() override;
    static void Describe(engine::Type<Splash>&);

private:
    bool close_ = false;
};

}  // namespace game
