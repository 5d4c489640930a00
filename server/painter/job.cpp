#include "server/painter/job.h"

#include <algorithm>
#include <utility>

#include "engine/assets/files.h"
#include "engine/core/error.h"
#include "engine/types/type.h"
#include "server/painter/flat.h"
#include "server/painter/livery.h"

namespace game::painter {

static constexpr int kSmallest = 16, kLargest = 2048;  // pixels a side

static engine::Image Finished(const Job& job) {
    const auto file = engine::Files::Read(job.reference);
    const engine::Span bytes = file ? engine::Span(*file) : engine::Span();
    const auto known = engine::Ktx2::Open(bytes, {.side = kLargest});
    const auto plain = known ? std::nullopt : engine::ReadImage(bytes, {.side = kLargest});  // of textures, games keep a PNG
    if (!known && !plain) throw engine::Error("That is no picture of a game.");
    engine::Image picture = known ? known->Read(0) : *plain;
    if (std::min(picture.width, picture.height) < kSmallest || (job.kind == "livery" && picture.width != picture.height))
        throw engine::Error("No picture has this size.");
    return picture;
}

engine::Image Paint(const Job& job) {
    if (job.finished) return Finished(job);
    if (std::min(job.width, job.height) < kSmallest || std::max(job.width, job.height) > kLargest)
        throw engine::Error("No picture has this size.");
    static constexpr std::pair<std::string_view, engine::Image (*)(const Job&)> kKinds[] = {
        {"livery", &PaintLivery}, {"flag", &PaintFlag},       {"logo", &PaintLogo}, {"poster", &PaintPoster},
        {"tyres", &PaintTyres},   {"texture", &PaintTexture}, {"sign", &PaintSign}};
    for (const auto& [kind, paint] : kKinds)
        if (kind == job.kind) return paint(job);
    throw engine::Error("This server makes no such pictures.");
}

void Stroke::Describe(engine::Type<Stroke>& t) {
    t.Name("Stroke").Storable();
    t.Field("points", &Stroke::points);
    t.Field("radius", &Stroke::radius);
    t.Field("type", &Stroke::type);
    t.Field("brush", &Stroke::brush);
}

void Job::Describe(engine::Type<Job>& t) {
    t.Name("Job").Storable();
    t.Field("kind", &Job::kind);
    t.Field("prompt", &Job::prompt);
    t.Field("type", &Job::type);
    t.Field("name", &Job::name);
    t.Field("place", &Job::place);
    t.Field("style", &Job::style);
    t.Field("body", &Job::body);
    t.Field("without", &Job::without);
    t.Field("seed", &Job::seed);
    t.Field("width", &Job::width);
    t.Field("height", &Job::height);
    t.Field("creativity", &Job::creativity);
    t.Field("from", &Job::from);
    t.Field("reference", &Job::reference);
    t.Field("laidOut", &Job::laidOut);
    t.Field("finished", &Job::finished);
    t.Field("action", &Job::action);
    t.Field("strokes", &Job::strokes);
    t.Field("outline", &Job::outline);
    t.Field("outlineWidth", &Job::outlineWidth);
    t.Field("into", &Job::into);
}

}  // namespace game::painter
