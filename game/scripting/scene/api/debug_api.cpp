#include "engine/assets/assets.h"
#include "engine/core/log.h"
#include "engine/core/time.h"
#include "engine/render/lines.h"
#include "engine/render/material.h"
#include "engine/types/type.h"
#include "game/framework/localization/composite_format.h"
#include "game/scripting/scene/api/api.h"

namespace game {

using namespace engine;

namespace {

constexpr std::size_t kMostLines = 256;
constexpr float kWidth = 0.08f;  // metres

struct Line {
    Ref<LineRenderer> line;
    double until;
};
std::vector<Line>& Lines() {
    static auto* const lines = new std::vector<Line>;
    return *lines;
}

// Lines that are over wait here for the next ones: most scripts draw theirs anew in each frame.
std::vector<Ref<LineRenderer>>& Spare() {
    static auto* const spare = new std::vector<Ref<LineRenderer>>;
    return *spare;
}

LineRenderer& TakeLine() {
    while (!Spare().empty()) {
        const Ref<LineRenderer> line = Spare().back();
        Spare().pop_back();
        if (!line) continue;
        line->GetObject().SetActive(true);
        return *line;
    }
    static Ref<Material> material;
    if (!material) material = &Material::Create(*Assets::Load<Shader>("Sprites/Default"));
    auto& line = SceneObject::Create("~ScriptLine").Add<LineRenderer>();
    line.look.width = Curve::Constant(kWidth);
    line.SetSharedMaterial(material.Get());
    line.SetCastShadows(Shadows::Off);
    line.SetReceiveShadows(false);
    return line;
}

void DrawLine(Vec3 from, Vec3 to, Colour colour, float seconds) {
    const auto& isShown = EngineScripting::Options().showsDebugLines;
    if (!isShown || !isShown() || !AreFinite(from, to) || Lines().size() >= kMostLines) return;
    LineRenderer& line = TakeLine();
    line.look.colours = {{{colour, 0}}, {{colour.a, 0}}};
    line.SetPoints(std::array{from, to});
    Lines().push_back({&line, Time::Now() + std::max(seconds, 0.f)});
}

struct Debug {
    template <auto write> static void Write(Value message) {
        WriteToLog(EngineScripting::Options().logPrefix, message, write);
    }
    template <auto write> static void Format(const std::string& phrase, const std::vector<Value>& values) {
        Write<write>(CompositeFormat(phrase, values));
    }
    static void Describe(Type<Debug>& t) {
        t.Name("Engine.Debug");
        t.Method("Log", &Write<&Log::Info>);
        t.Method("LogWarning", &Write<&Log::Warning>);
        t.Method("LogError", &Write<&Log::Warning>);  // errors of the log count as faults of the game
        t.Method("LogFormat", &Format<&Log::Info>).Takes({"phrase", Rest("values")});
        t.Method("LogWarningFormat", &Format<&Log::Warning>).Takes({"phrase", Rest("values")});
        t.Method("LogErrorFormat", &Format<&Log::Warning>).Takes({"phrase", Rest("values")});
        const ParameterDescription colour("colour", Colour::White()), seconds("seconds", 0.f);
        t.Method("DrawLine", &DrawLine).Takes({"from", "to", colour, seconds});
        t.Method(
             "DrawRay",
             +[](Vec3 from, Vec3 way, Colour colour, float seconds) { DrawLine(from, from + way, colour, seconds); })
            .Takes({"from", "way", colour, seconds});
    }
};

}  // namespace

void DebugLines::Clear(double until) {
    std::erase_if(Lines(), [until](const Line& each) {
        if (until != 0 && each.until >= until) return false;
        if (each.line && until != 0) each.line->GetObject().SetActive(false), Spare().push_back(each.line);
        else if (each.line) Destroy(&each.line->GetObject());
        return true;
    });
    if (until != 0) return;
    for (const Ref<LineRenderer>& line : Spare())
        if (line) Destroy(&line->GetObject());
    Spare().clear();
}

}  // namespace game
