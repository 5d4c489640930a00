#include "server/painter/prompt.h"

#include <algorithm>
#include <cctype>
#include <utility>

#include "engine/ui/capitals.h"
#include "engine/ui/units.h"
#include "server/painter/emblems.h"
#include "server/painter/foreign_words.h"
#include "server/painter/vocabulary.h"

namespace game::painter {
namespace {

// Whether the list contains the word, or its singular: "bees" is found as "bee".
bool Has(std::string_view words, std::string_view word) {
    const auto has = [&](std::string_view one) { return words.find(" " + std::string(one) + " ") != words.npos; };
    return !word.empty() && (has(word) || (word.size() > 3 && word.ends_with('s') && has(word.substr(0, word.size() - 1))));
}

// Replaces digits and punctuation of other scripts by the usual ones.
char32_t Plain(char32_t letter) {
    if (letter >= U'٠' && letter <= U'٩') return U'0' + (letter - U'٠');
    if (letter == U'،' || letter == U'؛' || letter == U'、' || letter == U'。') return ',';
    if (letter == U'’') return '\'';
    const bool isSign = letter < 0xC0 || (letter >= 0x2000 && letter < 0x2E80) || letter >= 0x1F000;
    return letter >= 0x80 && isSign ? U' ' : letter;
}

// Splits a text into words. Commas and the ends of sentences become words of their own: ",".
std::vector<std::string> WordsOf(std::string_view text) {
    std::vector<std::string> words(1);
    while (!text.empty()) {
        const engine::ui::Letter letter = engine::ui::FirstLetter(text);
        text.remove_prefix(std::size_t(letter.bytes));
        const char32_t plain = Plain(letter.code);
        if (plain >= 0x80 || std::isalnum(int(plain))) {
            engine::ui::Append(words.back(), engine::ui::Small(plain));
            continue;
        }
        const char c = char(plain);
        if (!words.back().empty() && c != '\'') words.emplace_back();
        if (std::string_view(",;.!?()\n").contains(c)) words.back() = ",", words.emplace_back();
        if (c == ':') words.back() = ":", words.emplace_back();
        if (c == '&') words.back() = "and", words.emplace_back();
    }
    if (words.back().empty()) words.pop_back();
    return words;
}

// Joins pairs of words that mean one thing: "spider web" is a web, "navy blue" one colour, and "ice cream" isn't cream.
std::vector<std::string> Joined(std::vector<std::string> words) {
    for (std::size_t i = 0; i + 1 < words.size(); i++) {
        const std::string both = words[i] + words[i + 1];
        const bool isOne = both == "usflag" || !Emblem::Meant(both).empty() ||
                           std::ranges::any_of(kColours, [&](const NamedColour& c) { return Has(c.words, both); });
        if (isOne) words[i + 1] = both;
        if (isOne || (words[i].starts_with("spider") && words[i + 1].starts_with("web")))
            words.erase(words.begin() + std::ptrdiff_t(i));
    }
    return words;
}

// Removes a text in quotation marks from the prompt, and returns it: it is painted as letters.
std::string TakeQuoted(std::string& text) {
    for (const auto& [open, close] : {std::pair<std::string, std::string>{"\"", "\""}, {"“", "”"}, {"„", "“"}, {"«", "»"}}) {
        const std::size_t begin = text.find(open), end = begin == text.npos ? begin : text.find(close, begin + open.size());
        if (end == text.npos) continue;
        std::string quoted = text.substr(begin + open.size(), end - begin - open.size());
        text.erase(begin, end + close.size() - begin);
        return quoted;
    }
    return {};
}

// The same without quotation marks, as most people write it: "a dragon with the words MIND THE GAP on red". If the text
// begins with words in capitals, it ends before the first word with small letters, otherwise at a comma.
std::string TakeSaid(std::string& text) {
    for (const std::string_view sign : {"with the words ", "with the word ", "with the text ", "that says ", "which says ",
                                        "that reads ", "which reads ", "saying "}) {
        const std::size_t begin = text.find(sign);
        if (begin == text.npos) continue;
        std::string said = text.substr(begin + sign.size());
        said.resize(std::min(said.find_first_of(",.;"), said.size()));
        const std::size_t small = said.find_first_of("abcdefghijklmnopqrstuvwxyz");
        const bool beginsLarge = small != said.npos && small > 2;  // "MIND" begins with a word in capitals, "I am" doesn't
        if (const std::size_t space = said.rfind(' ', small); beginsLarge && space != said.npos) said.resize(space);
        text.erase(begin, sign.size() + said.size());
        return said;
    }
    return {};
}

// Reads a prompt word by word. A colour belongs to the thing behind it ("a copper bonnet"), or to the thing before it if
// nothing follows ("the bonnet in copper").
class Reader {
public:
    Reader(Wish& wish, std::vector<std::string>& words) : wish_(wish), words_(words) {}

    void Read() {
        const auto any = [&](std::string_view of) {
            return std::ranges::any_of(words_, [&](const std::string& word) { return Has(of, word); });
        };
        wish_.matt = any(kMatt);
        wish_.shiny = any(kShiny);
        wish_.worn = any(kWorn);
        wish_.dirty = any(kDirty);
        wish_.plain = any(kPlain);
        for (at_ = 0; at_ < words_.size(); at_++) ReadWord(words_[at_]);
        EndPhrase();
        ToGround(pending_);
        for (const NamedPart& each : parts_) {
            if (!each.colour) continue;
            // "cream above, red below": the lower colour is the ground.
            if (each.part == "sills" && wish_.ground.empty()) wish_.ground = {*each.colour};
            else wish_.parts.push_back({std::string(each.part), *each.colour});
        }
        // In "blue and white stripes", the first colour is the ground. Spots and pelts are dark by themselves, so for them
        // even a single colour is the ground.
        for (Wanted& pattern : wish_.patterns)
            if (pattern.colours.size() > (Has(" spots pelt ", pattern.what) ? 0 : 1) && wish_.ground.empty()) {
                wish_.ground.push_back(pattern.colours[0]);
                pattern.colours.erase(pattern.colours.begin());
            }
        // The sides have the most room for a picture, so the silhouette that the prompt wants there comes first.
        if (const auto wanted = std::ranges::find(wish_.emblems, onSides_, &Wanted::what); wanted != wish_.emblems.end())
            std::rotate(wish_.emblems.begin(), wanted, wanted + 1);
        const bool isEverywhere = any(" everywhere ") || std::ranges::search(words_, kAllOver).begin() != words_.end();
        if (isEverywhere && !wish_.emblems.empty()) {
            wish_.patterns.push_back({"many " + wish_.emblems[0].what, wish_.emblems[0].colours});
            wish_.emblems.erase(wish_.emblems.begin());
        }
        if (any(kHalves) && wish_.ground.size() > 1 && wish_.patterns.empty()) wish_.patterns.push_back({"halves", {}});
    }

private:
    static constexpr std::string_view kAllOver[] = {"all", "over"};

    using Colours = std::vector<Colour>;
    struct NamedPart {
        std::string_view part;
        std::optional<Colour> colour;  // none: the prompt names the part without a colour
    };

    void ReadWord(const std::string& word) {
        if (word == "and" || word == ",") EndPhrase();
        if (word == ",") {
            isApart_ = true, last_ = nullptr;
            std::size_t next = at_ + 1;
            // "black and purple, a spider": the colours before the comma are the ground.
            if (pending_.size() > 1 && !TakeColour(next)) ToGround(pending_);
        }
        if (const auto colour = TakeColour(at_)) {
            EndPhrase();
            pending_.push_back(*colour);
            at_--;
            isApart_ = false;
            return;
        }
        if (word.size() <= 3 &&
            std::ranges::all_of(word, [](char c) { return std::isdigit(static_cast<unsigned char>(c)); })) {
            wish_.number = word;
            Colours own = TakeBehind();
            if (own.empty() && !isApart_ && !isStrange_) own = std::exchange(pending_, {});
            if (!own.empty()) wish_.numberColour = own.back();
            return;
        }
        if (word == "no" || word == "without") return LeaveOut();
        if (IsWhere(at_)) return;
        if (const std::string_view part = PartAt(at_); !part.empty()) return ReadPart(part);
        if (word == "on" || word == "over") return ReadWhere();
        if (Has(kAnew, word)) {  // "blue with a gold lion": what stands before "with" is the ground
            ToGround(pending_);
            isStrange_ = false, isTold_ = true;
        } else if (Has(kUnpainted, word) && (!TakeBehind().empty() || !pending_.empty())) {
            if (!pending_.empty()) pending_.pop_back();
            ToGround(pending_);
        } else if (!ReadThing(word)) {
            const bool isVehicle = Has(kVehicles, word) && at_ == afterLast_;
            if ((Has(kHide, word) || isVehicle) && !ofLast_.empty()) ToGround(ofLast_);
            else if (Has(kGround, word)) {
                ToGround(pending_);
                ToGround(TakeBehind());
            } else if (Has(kLinks, word)) return;
            else isStrange_ |= !pending_.empty();
            last_ = nullptr;
            ofLast_.clear();
        }
        isList_ = false;
    }

    // Reads "on" and "over". Behind them is a thing's place or its ground: "a skull on the roof", "copper on the bonnet",
    // "yellow on dark blue"
    void ReadWhere() {
        const std::size_t next = PastLinks(at_ + 1);
        const bool isPart = !PartAt(next).empty();
        if (isPart && !last_) return;
        if (isPart && PartAt(next) == "sides") onSides_ = last_->what;
        if (isPart) at_ = next;
        Colours behind = TakeBehind();
        if (isPart && last_->colours.empty()) last_->colours = std::move(behind);
        else ToGround(behind);
        if (isPart) return;
        const bool isOfPattern = !wish_.patterns.empty() && wish_.patterns.back().colours.empty();
        if (isOfPattern) wish_.patterns.back().colours = std::exchange(pending_, {});  // "zebra stripes, black on pink"
        else ToGround(pending_);
    }

    // Reads what the player doesn't want: "no name, without stripes"
    void LeaveOut() {
        if (!isStrange_) ToGround(pending_);
        const std::size_t next = PastLinks(at_ + 1);
        if (next >= words_.size()) return;
        const std::string& word = words_[next];
        wish_.nameless |= Has(kLettering, word);
        wish_.plain |= !PatternOf(word).empty() || Has(kCoat, word);
        if (Has(kLettering, word) || Has(kCoat, word) || !PatternOf(word).empty() || !Emblem::Meant(word).empty())
            words_[at_ = next].clear();
    }

    // Reads a thing that can be painted: a pattern, a silhouette or both, as "tiger" is a head and stripes
    bool ReadThing(const std::string& word) {
        const std::string_view pattern = PatternOf(word);
        const bool isCoat = Has(" spots pelt ", pattern) && at_ + 1 < words_.size() && Has(kCoat, words_[at_ + 1]);
        const std::string_view emblem = isCoat ? std::string_view() : Emblem::Meant(word);
        if (pattern.empty() && emblem.empty()) return false;
        const bool isKind = !emblem.empty() && IsKindOfVehicle();
        if (isCoat) at_++;
        Colours own = TakeBehind();
        if (isKind) ToGround(Colours(own));
        if (own.empty()) own = std::exchange(pending_, {});
        else ToGround(pending_);
        if (own.empty() && word.starts_with("blood")) own.push_back(ColourFrom(0xa50f23));
        isStrange_ = false;
        if (!pattern.empty()) Add(wish_.patterns, pattern, own);
        if (!emblem.empty() && pattern != "flames" && pattern != "stars") Add(wish_.emblems, emblem, own);
        ofLast_ = emblem.empty() ? Colours() : own;
        afterLast_ = at_ + 1;
        return true;
    }
    // In some languages, the vehicle stands before the word that describes it, and the colour comes last: "un camion fantôme
    // rose".
    bool IsKindOfVehicle() const {
        std::size_t before = at_;
        while (before > 0 && words_[before - 1] == "the") before--;
        return before > 0 && Has(kVehicles, words_[before - 1]);
    }
    static std::string_view PatternOf(const std::string& word) {
        if (word == "star") return {};  // one star is a silhouette, several are a pattern
        const auto pattern = std::ranges::find_if(kPatterns, [&](const Pattern& p) { return Has(p.words, word); });
        return pattern == std::end(kPatterns) ? std::string_view() : pattern->name;
    }
    void Add(std::vector<Wanted>& to, std::string_view what, const Colours& own) {
        const auto known = std::ranges::find(to, what, &Wanted::what);
        Wanted& wanted = known == to.end() ? to.emplace_back(std::string(what)) : *known;
        wanted.colours.insert(wanted.colours.end(), own.begin(), own.end());
        last_ = &wanted;
    }

    // ---- Parts of the truck

    // The part of the truck that is named at this position; "": none.
    std::string_view PartAt(std::size_t at) const {
        if (at >= words_.size()) return {};
        const std::string& word = words_[at];
        const auto part = std::ranges::find_if(kParts, [&](const PartWords& p) { return Has(p.words, word); });
        if (part != std::end(kParts)) return IsWhere(at) ? std::string_view() : part->part;
        if (word != "wings" && word != "wing") return {};
        const bool fly = std::ranges::any_of(words_, [](const std::string& each) { return Has(kFlying, each); });
        std::size_t next = at + 1;
        const bool hasColour = !pending_.empty() || isList_ || !ColoursBehind(next).empty();
        return fly || last_ || !hasColour || (at + 1 < words_.size() && words_[at + 1] == "on") ? std::string_view()
                                                                                                : "fenders";
    }

    // Whether the word only describes the next one: "the front doors", "white side stripes"
    bool IsWhere(std::size_t at) const {
        if (at + 1 >= words_.size()) return false;
        const std::string &word = words_[at], &next = words_[at + 1];
        if (std::ranges::none_of(kParts, [&](const PartWords& p) { return Has(p.words, word); })) return false;
        if (!PartAt(at + 1).empty()) return Has(" front rear back side top ", word);
        return !PatternOf(next).empty() || !Emblem::Meant(next).empty();
    }

    void ReadPart(std::string_view part) {
        if (isApart_ && !isStrange_) ToGround(pending_);  // "mint, the bonnet": the colour before the comma is the ground
        const Colours behind = TakeBehind();
        std::optional<Colour> colour;
        if (!behind.empty()) {
            colour = behind.front();
            for (std::size_t i = parts_.size(); isList_ && i-- > 0 && !parts_[i].colour;) parts_[i].colour = colour;
        } else if (!pending_.empty() && !isStrange_) {
            colour = pending_.back();
            pending_.pop_back();
        } else if (isList_) {  // "a black roof and bonnet": both have the same colour
            colour = parts_.back().colour;
        }
        if (colour && !isStrange_) ToGround(pending_);  // "mint, copper bonnet": colours that are left over are the ground
        parts_.push_back({part, colour});
        isList_ = true;
        last_ = nullptr;
        ofLast_.clear();
    }

    // ---- Colours

    // The colour at this position, also with a word before it, as in "dark red". Moves `at` behind it.
    std::optional<Colour> TakeColour(std::size_t& at) const {
        std::size_t i = at;
        float shade = 1;
        if (i < words_.size())
            shade = Has(" dark deep ", words_[i]) ? 0.45f : Has(" light pale pastel ", words_[i]) ? 1.5f : 1;
        if (shade != 1) i++;
        if (i >= words_.size()) return {};
        const auto named = std::ranges::find_if(kColours, [&](const NamedColour& c) { return Has(c.words, words_[i]); });
        if (named == std::end(kColours)) return {};
        at = i + 1;
        const Colour c = ColourFrom(named->colour);
        // Dark colours are darkened less, so that "deep navy" isn't black.
        if (shade < 1 && std::max({c.r, c.g, c.b}) < 0.4f) shade = 0.75f;
        return shade < 1 ? Colour{c.r * shade, c.g * shade, c.b * shade} : Lerp(c, Colour::White(), shade - 1);
    }

    // The colours that follow and belong to the thing before them: "the bonnet copper", "a skull in gold and black"
    Colours ColoursBehind(std::size_t& at) const {
        Colours found;
        while (at < words_.size() && Has(kBehind, words_[at])) at++;
        for (std::size_t next = at; next < words_.size();) {
            Colours run;
            while (const auto colour = TakeColour(next)) run.push_back(*colour);
            if (run.empty() || (next < words_.size() && !Has(kEnds, words_[next]))) break;
            found.insert(found.end(), run.begin(), run.end());
            at = next;
            if (next < words_.size() && words_[next] != "and") break;
            next++;
        }
        return found;
    }
    Colours TakeBehind() {
        std::size_t end = at_ + 1;
        Colours found = ColoursBehind(end);
        if (!found.empty()) at_ = end - 1;
        return found;
    }
    std::size_t PastLinks(std::size_t at) const {
        while (at < words_.size() && (Has(kLinks, words_[at]) || IsWhere(at))) at++;
        return at;
    }

    void ToGround(Colours& colours) { ToGround(std::exchange(colours, {})); }
    void ToGround(Colours&& colours) { wish_.ground.insert(wish_.ground.end(), colours.begin(), colours.end()); }

    // Colours of an unknown thing are used for the ground if it is the first one, as in "a black beast", and otherwise for
    // details.
    void EndPhrase() {
        if (!std::exchange(isStrange_, false)) return;
        Colours& to = isTold_ ? wish_.accents : wish_.ground;
        to.insert(to.end(), pending_.begin(), pending_.end());
        pending_.clear();
    }

    Wish& wish_;
    std::vector<std::string>& words_;  // without the words that the prompt excludes, once it has been read
    std::size_t at_ = 0;
    Colours pending_;         // colours that were named, but don't belong to anything yet
    Wanted* last_ = nullptr;  // the thing that was named last; nullptr: something else was named since
    Colours ofLast_;          // the colours of the last thing, if that is a silhouette
    std::size_t afterLast_ = 0;
    bool isStrange_ = false;  // an unknown word stands behind the pending colours
    bool isApart_ = false;    // a comma stands behind the pending colours
    bool isTold_ = false;     // the truck itself has been described, and what follows is on it
    std::vector<NamedPart> parts_;
    std::string onSides_;  // the thing that the prompt wants on the sides
    bool isList_ = false;  // since the last part there were only words like "and"
};

}  // namespace

Colour ColourFrom(uint32_t rgb) { return engine::Colour32(uint8_t(rgb >> 16), uint8_t(rgb >> 8), uint8_t(rgb)); }

Wish::Place ReadPlace(std::string_view text) {
    static constexpr std::pair<std::string_view, Wish::Place> kPlaces[] = {
        {" bonnet hood front nose ", Wish::Place::Bonnet},
        {" roof top cabin ", Wish::Place::Roof},
        {" tail tailgate rear back behind ", Wish::Place::Tail}};
    for (const std::string& word : InEnglish(WordsOf(text)))
        for (const auto& [words, place] : kPlaces)
            if (Has(words, word)) return place;
    return Wish::Place::Sides;
}

static std::string TakeLettering(std::string& text, std::string_view type) {
    std::string lettering = TakeQuoted(text);
    if (lettering.empty()) lettering = TakeSaid(text);
    return type == "text" && lettering.empty() ? std::exchange(text, {}) : lettering;
}

std::vector<std::string> UnknownWords(std::string_view prompt, std::string_view type) {
    std::string text(prompt);
    TakeLettering(text, type);
    std::vector<std::string> unknown;
    for (const std::string& word : Joined(InEnglish(WordsOf(text)))) {
        const auto isIn = [&](const auto& table) {
            return std::ranges::any_of(table, [&](const auto& row) { return Has(row.words, word); });
        };
        const bool isSign = word.size() < 3 || std::ranges::any_of(word, [](char c) { return c >= '0' && c <= '9'; });
        const bool isKnown = isSign || isIn(kColours) || isIn(kPatterns) || isIn(kParts) || isIn(kThemes) ||
                             !Emblem::Meant(word).empty() ||
                             std::ranges::any_of(kUnderstood, [&](std::string_view words) { return Has(words, word); });
        if (!isKnown && !std::ranges::count(unknown, word)) unknown.push_back(word);
    }
    return unknown;
}

Wish ReadPrompt(std::string_view prompt, std::string_view type) {
    Wish wish;
    std::string text(prompt);
    for (const char c : text) wish.seed = wish.seed * 31 + static_cast<unsigned char>(c);
    wish.lettering = TakeLettering(text, type);
    std::vector<std::string> words = Joined(InEnglish(WordsOf(text)));
    Reader(wish, words).Read();

    const std::string beast = wish.emblems.empty() ? "" : wish.emblems[0].what;
    int best = 0;
    bool isScene = false;  // whether the prompt describes a whole scene, such as "a white shark in the ocean"
    for (const Theme& theme : kThemes) {
        const auto hits = [&](const std::string& word) { return Has(theme.words, word); };
        const int count = int(std::ranges::count_if(words, hits));
        if (count > best) best = count, wish.theme = &theme;
        isScene |= std::ranges::any_of(words, [&](const std::string& w) { return hits(w) && Emblem::Meant(w) != beast; });
    }
    if (wish.ground.empty() && !isScene && Has(kBeasts, beast) && !wish.emblems[0].colours.empty())
        wish.ground = std::exchange(wish.emblems[0].colours, {});
    if (!wish.theme) {
        const auto plain = std::ranges::find(kThemes, "", &Theme::words);
        wish.theme = plain + wish.seed / 7 % unsigned(std::end(kThemes) - plain);
    }
    return wish;
}

}  // namespace game::painter
