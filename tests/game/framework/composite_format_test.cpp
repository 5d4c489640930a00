#include "game/framework/localization/composite_format.h"

#include <gtest/gtest.h>

#include <limits>

#include "engine/types/codec.h"

using namespace engine;

namespace game {

static std::string Format(std::string_view phrase, std::initializer_list<Value> arguments) {
    return CompositeFormat(phrase, {arguments.begin(), arguments.size()});
}

TEST(CompositeFormat, PutsArgumentsIntoTheirPlaces) {
    EXPECT_EQ(Format("{1}{0} {{0}} {1}", {1, "b"}), "b1 {0} b");
    EXPECT_EQ(Format("{0,5}|{0,-5}|{0, 1}", {"é€"}), "   é€|é€   |é€");
    EXPECT_EQ(Format("{0}, {1}, {2}", {0.1f, true, Value()}), "0.1, True, ");
    for (const char* broken : {"{0", "{}", "{1}", "{-1}", "{0:N0", "}", "{x}", "{0 }", "{99999999999}"})
        EXPECT_THROW(Format(broken, {1}), FormatError) << broken;
}

TEST(CompositeFormat, WritesNumbers) {
    struct Case {
        Value number;
        const char *format, *text;
    };
    const Case cases[] = {
        {1234567, "N0", "1,234,567"},
        {-1234.5, "N2", "-1,234.50"},
        {999.995, "N2", "1,000.00"},
        {2.675, "F2", "2.68"},
        {0.5f, "F0", "1"},
        {-0.4, "F0", "0"},
        {0.04, "F1", "0.0"},
        {0.05, "F1", "0.1"},
        {1e15, "F0", "1000000000000000"},
        {1e-7, "F2", "0.00"},
        {12, "F", "12.00"},
        {7, "D3", "007"},
        {-7, "D3", "-007"},
        {0.123, "P0", "12%"},
        {5, "00", "05"},
        {12345, "0,0", "12,345"},
        {5, "0,0", "05"},
        {1234.5, "$#,##0", "$1,235"},
        {0.5, "0.##", "0.5"},
        {3.0, "0.##", "3"},
        {0.5, "#.0", ".5"},
        {12.345, "0.0 cm", "12.3 cm"},
        {0.256, "0%", "26%"},
        {2.5, "+0.##;-0.##;0", "+2.5"},
        {-2.5, "+0.##;-0.##;0", "-2.5"},
        {0.001, "+0.##;-0.##;0", "0"},
        {-3, "0 'km'", "-3 km"},
        {uint64_t(18446744073709551615u), "N0", "18,446,744,073,709,551,615"},
        {std::numeric_limits<double>::infinity(), "N0", "Infinity"},
        {std::numeric_limits<double>::quiet_NaN(), "0.0", "NaN"},
    };
    for (const Case& c : cases) EXPECT_EQ(FormatNumber(c.number, c.format), c.text) << c.format;
    EXPECT_THROW(FormatNumber(1, "Q2"), FormatError);
}

TEST(CompositeFormat, WritesDates) {
    const DateTime date = DateTime::From({2031, 5, 4, 16, 7, 9, 1'230'000});
    const std::pair<const char*, const char*> cases[] = {
        {"d", "5/4/2031"},
        {"D", "Sunday, May 4, 2031"},
        {"t", "4:07 PM"},
        {"g", "5/4/2031 4:07 PM"},
        {"MMMM d, yyyy", "May 4, 2031"},
        {"yyyyMMdd_HHmmss", "20310504_160709"},
        {"ddd dd MMM yy h 'o''clock' fff", "Sun 04 May 31 4 oclock 123"},
        {"o", "2031-05-04T16:07:09.1230000Z"},
    };
    for (const auto& [format, text] : cases) EXPECT_EQ(FormatDate(date, format), text);
    EXPECT_EQ(Format("{0:MMM d} at {0:HH:mm}", {date}), "May 4 at 16:07");
}

}  // namespace game
