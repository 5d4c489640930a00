#include "game/replay/director/commentary/booth.h"

#include <algorithm>

#include "engine/core/random.h"
#include "engine/ui/units.h"
#include "game/replay/director/chance.h"
#include "game/replay/director/commentary/commentary.h"
#include "game/replay/director/commentary/talking_points.h"
#include "game/replay/director/cutting/graphics.h"

namespace game::directing {
namespace {

using ReplayCommentary::Exchange;
using ReplayCommentary::Line;
using ReplayCommentary::Take;

constexpr Vec2 kCommentaryPosition{0.5f, 0.86f};
constexpr float kCommentaryTurnGap = 0.15f, kCommentaryVoicePad = 0.2f;
constexpr float kHighlightLate = 1.5f, kOutroWindow = 10;

float ReadLength(const Line& line) {
    constexpr float kCommentaryMinShow = 1.2f, kCommentaryCharsPerSecond = 14;
    int units = 0;
    for (std::string_view rest = line.text; !rest.empty();) {
        const auto letter = engine::ui::FirstLetter(rest);
        units += letter.Units(), rest.remove_prefix(letter.bytes);
    }
    return std::max(kCommentaryMinShow, float(units) / kCommentaryCharsPerSecond);
}

const Take* Voiced(const Exchange& exchange) {
    const Take* take = ReplayCommentary::FindTake(exchange.id);
    return take && take->Fits(exchange) ? take : nullptr;
}

float ExchangeLength(const Exchange& exchange) {
    if (const Take* take = Voiced(exchange)) return take->duration;
    float seconds = 0;
    for (const Line& line : exchange.turns) seconds += ReadLength(line) + kCommentaryTurnGap;
    return seconds;
}

class Booth {
public:
    explicit Booth(Direction& d)
        : d_(d),
          edit_(d.edit),
          seats_(d.edit.commentary),
          mode_(ScriptMode(d.Meta())),
          random_(StableHash("booth/" + d.Meta().id)) {}

    std::vector<Call> Commentate() && {
        const std::vector<Highlight> highlights = Highlights(d_);
        const float outro = OutroFrom();
        float cursor = d_.start;
        for (const ReplayOverlay& overlay : edit_.overlays)
            if (overlay.automatic && overlay.stat == "Open") cursor = overlay.start;
        if (!d_.laterRound) {
            const auto climax = std::ranges::find(highlights, 3, &Highlight::rank);
            cursor = PlaceExchange({"intro"}, 2, cursor, climax == highlights.end() ? outro : climax->time);
        }
        for (auto h = highlights.begin(); h != highlights.end(); ++h) {
            const float from = std::max(h->time, cursor), next = h + 1 != highlights.end() ? h[1].time
                                                                 : h->rank == 3            ? d_.end
                                                                                           : outro;
            if (edit_.PlaybackTime(h->time, from) > kHighlightLate) continue;
            const float until = PlaceExchange(h->tags, h->rank, from, std::max(next, from));
            if (until > from) cursor = until, calls_.back().subject = h->subject, calls_.back().at = h->at;
        }
        PlaceOutro(OutroTags(d_.Meta()), std::max(cursor, outro));
        return std::move(calls_);
    }

private:
    // When the closing words may begin: after the action, and after its instant replays.
    float OutroFrom() const {
        const auto horn = d_.ClockMarks().horn;
        float from = horn && *horn < d_.end ? *horn : d_.Finish().value_or(d_.Before(d_.end, kOutroWindow));
        for (const ReplayRepeat& repeat : edit_.repeats)
            if (repeat.automatic) from = std::max(from, repeat.InsertAt() + 0.001f);
        return from;
    }

    // Returns the exchange's end, or `time` if none fits.
    float PlaceExchange(const Tags& tags, int intensity, float time, float limit) {
        for (const std::string_view tag : tags) {
            const Exchange* exchange =
                called_.contains(tag) ? nullptr : DrawExchange(tag, intensity, edit_.PlaybackTime(time, limit));
            if (!exchange) continue;
            const float end = Place(*exchange, time, limit);
            if (end > time) called_.insert(tag);
            return end;
        }
        return time;
    }

    // Places the last words as late as possible.
    void PlaceOutro(const Tags& tags, float from) {
        if (from >= d_.end) return;
        const int intensity = std::ranges::count(tags, "outro:lose") ? 2 : 3;
        for (const std::string_view tag : tags)
            if (const Exchange* exchange = DrawExchange(tag, intensity, edit_.PlaybackTime(from, d_.end)))
                return void(Place(*exchange,
                                  ShiftPlayback(edit_, d_.end, -ExchangeLength(*exchange) - kCommentaryVoicePad, from),
                                  d_.end));
    }

    bool CanSay(const Exchange& exchange, float room) const {
        const auto isOurs = [&](const Line& line) { return line.persona.empty() || IsSeated(line.persona); };
        const Take* take = Voiced(exchange);
        return !d_.voices.usedLines.contains(exchange.id) && !exchange.turns.empty() && exchange.AllowsMode(mode_) &&
               std::ranges::all_of(exchange.turns, isOurs) && ExchangeLength(exchange) <= room &&
               !(take && d_.voices.heard.contains(take->Key()));
    }

    // Draws an exchange. Those with a recording that wasn't heard lately come first, then other recordings, and then mere
    // texts. After that the right excitement counts, and then chance.
    const Exchange* DrawExchange(std::string_view tag, int intensity, float room) {
        constexpr double kIntensitySpread = 0.25;
        constexpr int kUnvoicedPenalty = 20000, kRecentPenalty = 10000;
        if (random_.Share() < kIntensitySpread) intensity = intensity != 2 ? 2 : random_.Share() < 0.5 ? 1 : 3;
        const Exchange* best = nullptr;
        int lowest = 0;
        for (const Exchange& exchange : ReplayCommentary::Exchanges()) {
            if (!exchange.HasTag(tag) || !CanSay(exchange, room)) continue;
            const Take* take = Voiced(exchange);
            const int penalty = !take ? kUnvoicedPenalty : d_.voices.recent.contains(take->Key()) ? kRecentPenalty : 0;
            const int score = penalty + random_.Range(0, 1000) + 1000 * std::abs(exchange.intensity - intensity);
            if (!best || score < lowest) best = &exchange, lowest = score;
        }
        if (best) d_.voices.usedLines.insert(best->id);
        return best;
    }

    float Place(const Exchange& exchange, float time, float limit) {
        Call call;
        const Take* take = Voiced(exchange);
        const float end = take ? PlaceTake(call, exchange, *take, time, limit) : PlaceText(call, exchange, time, limit);
        if (call.captions.empty()) return time;
        call.start = time, call.end = call.captions.front().end;
        if (take) d_.voices.heard.insert(take->Key());
        calls_.push_back(std::move(call));
        return end;
    }

    float PlaceText(Call& call, const Exchange& exchange, float time, float limit) const {
        for (const Line& line : exchange.turns) {
            const float read = ShiftPlayback(edit_, time, ReadLength(line), limit);
            if (read <= time) break;
            call.captions.push_back(Caption(line, SeatPersona(line), time, read));
            time = ShiftPlayback(edit_, read, kCommentaryTurnGap, limit);
        }
        return time;
    }

    // Places a recording whole, or not at all.
    float PlaceTake(Call& call, const Exchange& exchange, const Take& take, float time, float limit) const {
        const float end = ShiftPlayback(edit_, time, take.duration, limit + 1);
        if (end <= time || end > limit) return time;
        call.sound = ReplaySound{.time = time, .sound = take.Sound(), .automatic = true};
        for (auto turn = take.turns.begin(); turn != take.turns.end(); ++turn) {
            const Line& line = exchange.turns[turn->index];
            const float next = turn + 1 != take.turns.end() ? turn[1].start : turn->end + kCommentaryVoicePad;
            const float from = ShiftPlayback(edit_, time, turn->start, limit), to = ShiftPlayback(edit_, time, next, limit);
            if (from < to)
                call.captions.push_back(Caption(line, turn->persona.empty() ? SeatPersona(line) : turn->persona, from, to));
        }
        return end;
    }

    bool IsSeated(const std::string& persona) const { return persona == seats_.pbp || persona == seats_.color; }

    const std::string& SeatPersona(const Line& line) const {
        return IsSeated(line.persona) ? line.persona : line.speaker == "color" ? seats_.color : seats_.pbp;
    }

    static ReplayOverlay Caption(const Line& line, const std::string& persona, float from, float to) {
        ReplayOverlay caption = NewOverlay(ReplayOverlayKind::Text, "commentary", from, to, kCommentaryPosition, 4);
        caption.text = line.text, caption.subtext = persona, caption.stat = line.id;
        if (const auto* speaker = ReplayCommentary::FindPersona(persona)) caption.color = speaker->Tint();
        return caption;
    }

    const Direction& d_;
    const ReplayEdit& edit_;
    const ReplayBooth seats_;
    const std::string_view mode_;
    engine::Random random_;
    std::set<std::string_view> called_;  // tags about which something has been said already
    std::vector<Call> calls_;
};

}  // namespace

// Adds the commentary even if it is switched off, since the player may want to hear it later.
std::vector<Call> Commentate(Direction& d) {
    ReplayCommentary::Seat(d.edit);
    if (d.edit.commentary.pbp.empty() || d.edit.commentary.color.empty()) return {};
    return Booth(d).Commentate();
}

}  // namespace game::directing
