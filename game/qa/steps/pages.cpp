// What a player reads on a whole dialog, which a few words would only sample:
//     expect page league_week/events      within ten seconds, the dialog on top reads as tests/tours/pages/league_week/events.txt
// If something has changed and is meant so, write all pages of a tour anew, and read what `git diff` shows:
//     RENEW=1 tools/tours league_week
#include <fmt/format.h>

#include <algorithm>
#include <cstdlib>
#include <regex>

#include "engine/assets/files.h"
#include "engine/core/time.h"
#include "engine/core/tour.h"
#include "engine/ui/doc/shown.h"
#include "game/framework/ui/uxml_dialog.h"
#include "game/qa/automation/sight.h"

using namespace engine;

namespace game {
namespace {

// Dates, times and codes are others each time.
std::string Lasting(std::string text) {
    // "2 Jan" of "2 Jan – 31 Mar", "Jan 2027", or "Sat 2 Jan, 3:00 PM" in a season's last hours
    static const std::string kDay =
        R"((\b(Mon|Tue|Wed|Thu|Fri|Sat|Sun) )?(\b\d\d? )?\b(Jan|Feb|Mar|Apr|May|Jun|Jul|Aug|Sep|Oct|Nov|Dec)\b( \d{4})?(,? \d\d?:\d\d( [AP]M)?)?)";
    static const std::pair<std::regex, const char*> kPassing[] = {
        {std::regex(R"(\d\d [A-Z][a-z]{2} \d{4}( \d+:\d\d [AP]M)?)"), "(date)"},
        {std::regex(R"((JAN|FEB|MAR|APR|MAY|JUN|JUL|AUG|SEP|OCT|NOV|DEC) \d\d(, \d{4})?)"), "(date)"},
        {std::regex(R"(\d+D \d+H|\d+H \d+M|\b\d+M\b( AGO)?|JUST NOW)"), "(time)"},
        {std::regex(kDay + "( – " + kDay + ")?|Q\\d \\d{4}|resets .*"), "(season)"},
        {std::regex(R"(\d\d\.\d{3})"), "(seconds)"},  // driven times, which each change of the trucks changes
        {std::regex("Invite: [A-Z0-9]{4}"), "Invite: (code)"},
        {std::regex("\n"), " / "}};
    for (const auto& [passing, word] : kPassing) text = std::regex_replace(text, passing, word);
    return text;
}

// A line for each thing that says something: its name, its words or setting, and how it is marked.
std::string Read(doc::Element& root) {
    static constexpr const char* kMarks[] = {"chosen", "lit",      "unlit",     "is-user",  "primary", "bad",
                                             "up",     "is-first", "is-second", "is-third", "blank"};
    std::string page;
    doc::EachShown(root, [&](doc::Element& element) {
        const Sight sight(element.shared_from_this());
        const auto* const text = dynamic_cast<const doc::Text*>(&element);
        std::string says = text ? text->Get() : "";
        if (const std::string set = sight.Setting(); !set.empty()) says += (says.empty() ? "" : " ") + set;
        std::string marks;
        for (const char* mark : kMarks)
            if (element.Has(mark)) marks += fmt::format(" {}", mark);
        if (!element.EnabledSelf()) marks += " off";
        if (says.empty() && marks.empty() && (element.Name().empty() || !sight.IsControl())) return;
        const bool isStar = element.Has("star");
        page +=
            fmt::format("{}{}{}\n", isStar ? "*" : element.Name(), says.empty() ? "" : " \"" + Lasting(says) + '"', marks);
    });
    return page;
}

std::string FirstDifference(std::string_view is, std::string_view shall) {
    const auto [a, b] = std::ranges::mismatch(is, shall);
    const auto lineAt = [](std::string_view text, std::size_t at) {
        const std::size_t from = at ? text.rfind('\n', at - 1) + 1 : 0;  // npos + 1 is 0
        return std::string(text.substr(from, text.find('\n', at) - from));
    };
    const char* const tour = std::getenv("GRAVELMAW_TOUR");  // set by tools/tours
    return fmt::format(
        "Here it reads [{}] and not [{}]. If you mean it: RENEW=1 tools/tours {}, and read what git diff shows",
        lineAt(is, std::size_t(a - is.begin())), lineAt(shall, std::size_t(b - shall.begin())), tour ? tour : "NAME");
}

Task<> ExpectPage(std::vector<std::string> words) {
    constexpr double kPatience = 10, kSettled = 3;  // seconds
    const Path file = Files::In("tests/tours/pages", words.at(0) + ".txt");
    const bool writes = std::getenv("RENEW");
    const auto stored = writes ? std::nullopt : Files::Read(file);
    if (!writes && !stored) throw Error("Nobody has written this page yet: see pages.cpp");
    const std::string shall = stored ? std::string(AsText(*stored)) : "";
    const auto now = [] {
        const UXMLDialog* const top = UXMLDialog::TopModal();
        return top && top->Root() ? Read(*top->Root()) : "";
    };
    std::string page = now();
    for (const double latest = Time::Real() + (writes ? kSettled : kPatience); page != shall; page = now()) {
        if (Time::Real() > latest) break;
        co_await NextFrame();
    }
    if (writes) {
        Files::Replace(file, AsBytes(page));
    } else if (page != shall) throw Error(FirstDifference(page, shall));
}

const TourStep expectPage{"expect page", &ExpectPage};

}  // namespace
}  // namespace game
