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
    for (std::string_view rest = line.Text; !rest.empty();) {
        const auto letter = engine::ui::FirstLetter(rest);
        units += letter.Units(), rest.remove_prefix(letter.bytes);
    }
    return std::max(kCommentaryMinShow, float(units) / kCommentaryCharsPerSecond);
}

const Take* Voiced(const Exchange& exchange) {
    const Take* take = ReplayCommentary::FindTake(exchange.Id);
    return take && take->Fits(exchange) ? take : nullptr;
}

float ExchangeLength(const Exchange& exchange) {
    if (const Take* take = Voiced(exchange)) return take->Duration;
    float seconds = 0;
    for (const Line& line : exchange.Turns) seconds += ReadLength(line) + kCommentaryTurnGap;
    return seconds;
}

class Booth {
public:
    explicit Booth(Direction& d)
        : d_(d),
          edit_(d.edit),
          seats_(d.edit.Commentary),
          mode_(ScriptMode(d.Meta())),
          random_(StableHash("booth/" + d.Meta().Id)) {}

    std::vector<Call> Commentate() && {
        const std::vector<Highlight> highlights = Highlights(d_);
        const float outro = OutroFrom();
        float cursor = d_.start;
        for (const ReplayOverlay& overlay : edit_.Overlays)
            if (overlay.Auto && overlay.Stat == "Open") cursor = overlay.Start;
        if (!d_.laterRound) {
            const auto climax = std::ranges::find(highlights, 3, &Highlight::Rank);
            cursor = PlaceExchange({"intro"}, 2, cursor, climax == highlights.end() ? outro : climax->Time);
        }
        for (auto h = highlights.begin(); h != highlights.end(); ++h) {
            const float from = std::max(h->Time, cursor), next = h + 1 != highlights.end() ? h[1].Time
                                                                 : h->Rank == 3            ? d_.end
                                                                                           : outro;
            if (edit_.PlaybackTime(h->Time, from) > kHighlightLate) continue;
            const float until = PlaceExchange(h->Tags, h->Rank, from, std::max(next, from));
            if (until > from) cursor = until, calls_.back().Subject = h->Subject, calls_.back().At = h->At;
        }
        PlaceOutro(OutroTags(d_.Meta()), std::max(cursor, outro));
        return std::move(calls_);
    }

private:
    // When the action is over, and after its instant replays.
    float OutroFrom() const {
        const auto horn = d_.ClockMarks().horn;
        float from = horn && *horn < d_.end ? *horn : d_.Finish().value_or(d_.Before(d_.end, kOutroWindow));
        for (const ReplayRepeat& repeat : edit_.Repeats)
            if (repeat.Auto) from = std::max(from, repeat.InsertAt() + 0.001f);
        return from;
    }

    // Gives its end; `time` where nothing fits.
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

    // As late as it can be.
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
        const auto isOurs = [&](const Line& line) { return line.Persona.empty() || IsSeated(line.Persona); };
        const Take* take = Voiced(exchange);
        return !d_.voices.usedLines.contains(exchange.Id) && !exchange.Turns.empty() && exchange.AllowsMode(mode_) &&
               std::ranges::all_of(exchange.Turns, isOurs) && ExchangeLength(exchange) <= room &&
               !(take && d_.voices.heard.contains(take->Key()));
    }

    // A fresh recording before a stale one, that before none; then the right excitement; then chance.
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
            const int score = penalty + random_.Range(0, 1000) + 1000 * std::abs(exchange.Intensity - intensity);
            if (!best || score < lowest) best = &exchange, lowest = score;
        }
        if (best) d_.voices.usedLines.insert(best->Id);
        return best;
    }

    float Place(const Exchange& exchange, float time, float limit) {
        Call call;
        const Take* take = Voiced(exchange);
        const float end = take ? PlaceTake(call, exchange, *take, time, limit) : PlaceText(call, exchange, time, limit);
        if (call.Captions.empty()) return time;
        call.Start = time, call.End = call.Captions.front().End;
        if (take) d_.voices.heard.insert(take->Key());
        calls_.push_back(std::move(call));
        return end;
    }

    float PlaceText(Call& call, const Exchange& exchange, float time, float limit) const {
        for (const Line& line : exchange.Turns) {
            const float read = ShiftPlayback(edit_, time, ReadLength(line), limit);
            if (read <= time) break;
            call.Captions.push_back(Caption(line, SeatPersona(line), time, read));
            time = ShiftPlayback(edit_, read, kCommentaryTurnGap, limit);
        }
        return time;
    }

    // Whole, or not at all.
    float PlaceTake(Call& call, const Exchange& exchange, const Take& take, float time, float limit) const {
        const float end = ShiftPlayback(edit_, time, take.Duration, limit + 1);
        if (end <= time || end > limit) return time;
        call.Sound = ReplaySound{.Time = time, .Sound = take.Sound(), .Auto = true};
        for (auto turn = take.Turns.begin(); turn != take.Turns.end(); ++turn) {
            const Line& line = exchange.Turns[turn->Index];
            const float next = turn + 1 != take.Turns.end() ? turn[1].Start : turn->End + kCommentaryVoicePad;
            const float from = ShiftPlayback(edit_, time, turn->Start, limit), to = ShiftPlayback(edit_, time, next, limit);
            if (from < to)
                call.Captions.push_back(Caption(line, turn->Persona.empty() ? SeatPersona(line) : turn->Persona, from, to));
        }
        return end;
    }

    bool IsSeated(const std::string& persona) const { return persona == seats_.Pbp || persona == seats_.Color; }

    const std::string& SeatPersona(const Line& line) const {
        return IsSeated(line.Persona) ? line.Persona : line.Speaker == "color" ? seats_.Color : seats_.Pbp;
    }

    static ReplayOverlay Caption(const Line& line, const std::string& persona, float from, float to) {
        ReplayOverlay caption = NewOverlay(ReplayOverlayKind::Text, "commentary", from, to, kCommentaryPosition, 4);
        caption.Text = line.Text, caption.Subtext = persona, caption.Stat = line.Id;
        if (const auto* speaker = ReplayCommentary::FindPersona(persona)) caption.Color = speaker->Tint();
        return caption;
    }

    const Direction& d_;
    const ReplayEdit& edit_;
    const ReplayBooth seats_;
    const std::string_view mode_;
    engine::Random random_;
    std::set<std::string_view> called_;  // tags that have had their word
    std::vector<Call> calls_;
};

}  // namespace

std::vector<Call> Commentate(Direction& d) {
    ReplayCommentary::Seat(d.edit);
    if (!d.edit.CommentaryOn || d.edit.Commentary.Pbp.empty() || d.edit.Commentary.Color.empty()) return {};
    return Booth(d).Commentate();
}

}  // namespace game::directing
