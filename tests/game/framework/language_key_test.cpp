#include "game/framework/localization/language_key.h"

#include <gtest/gtest.h>

#include "engine/core/error.h"

using namespace engine;

namespace game {

TEST(LanguageKey, IsTheSameWhenKeyAndArgumentsAre) {
    EXPECT_EQ(LanguageKey(nullptr, "Quit"), LanguageKey::None);
    EXPECT_EQ(LanguageKey::FromData(nullptr), LanguageKey::None);
    EXPECT_NE(LanguageKey::FromData("  "), LanguageKey::None) << "empty, but there";
    EXPECT_NE(LanguageKey::None.With(1), LanguageKey::None);
    EXPECT_EQ(LanguageKey::FromData(std::string("  menu_quit\n")), LanguageKey("menu_quit", "Quit"));
    EXPECT_EQ(LanguageKey("a").With(1).With(2), LanguageKey("a").With(2)) << "earlier arguments are dropped";
    EXPECT_NE(LanguageKey("a").With(1), LanguageKey("a").With(1.0));

    const std::vector<Value> five{1, 2, 3, 4, "five"};
    const LanguageKey key = LanguageKey("a").WithAll(five);
    EXPECT_EQ(key, LanguageKey("a").With(1, 2, 3, 4, std::string("five")));
    EXPECT_EQ(key.GetHashCode(), LanguageKey("a").With(1, 2, 3, 4, "five").GetHashCode());
    EXPECT_EQ(key.GetArgument(4).Text(), "five");
    EXPECT_THROW(key.GetArgument(5), ArgumentError);
    EXPECT_THROW(key.GetArgument(-1), ArgumentError);
}

TEST(LanguageKey, IsOrderedByKeyThenArgumentsThenTheirNumber) {
    const LanguageKey ordered[] = {LanguageKey::None,
                                   {""},
                                   {"a"},
                                   LanguageKey("a").With(Value()),
                                   LanguageKey("a").With(1),
                                   LanguageKey("a").With(1, "x"),
                                   LanguageKey("a").With(2),
                                   {"b"}};
    for (std::size_t i = 0; i < std::size(ordered); i++)
        for (std::size_t j = 0; j < std::size(ordered); j++)
            EXPECT_EQ(ordered[i] <=> ordered[j], std::partial_ordering(i <=> j)) << i << " and " << j;
}

TEST(LanguageKey, KeepsTextsThatDoNotLast) {
    std::string name = "a key that is too long to lie inside";
    const LanguageKey key(name), copy = key;
    name.assign(name.size(), '?');
    EXPECT_EQ(copy.Key(), "a key that is too long to lie inside");
    EXPECT_EQ(LanguageKey(name.empty() ? "lost" : "won"), LanguageKey("won"));
}

}  // namespace game
