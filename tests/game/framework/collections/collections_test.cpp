#include <gtest/gtest.h>

#include <span>
#include <string>

#include "game/framework/collections/dictionary_diff.h"
#include "game/framework/collections/unique_list.h"

namespace game {
namespace {

TEST(UniqueList, HoldsEachItemOnceInOrder) {
    UniqueList<int> list;
    EXPECT_TRUE(list.AddRange(std::vector{3, 1, 3, 2}));
    EXPECT_FALSE(list.AddRange(std::vector{1, 2}));
    EXPECT_FALSE(list.Add(3));
    EXPECT_TRUE(std::ranges::equal(list, std::vector{3, 1, 2}));
    EXPECT_TRUE(list.SetEquals(std::vector{1, 2, 3, 3}));
    EXPECT_FALSE(list.SetEquals(std::vector{1, 2}));

    EXPECT_TRUE(list.Remove(list[1])) << "also by its own item";
    EXPECT_FALSE(list.Remove(1));
    EXPECT_FALSE(list.Contains(1));
    const std::span<const int> view = list;
    EXPECT_TRUE(std::ranges::equal(view, std::vector{3, 2}));
    list.Clear();
    EXPECT_TRUE(list.empty() && list.Add(3));
}

TEST(DictionaryDiff, TellsWhatChanged) {
    const std::map<std::string, int> before{{"same", 1}, {"other", 2}, {"gone", 3}},
        after{{"same", 1}, {"other", 4}, {"new", 5}};
    const auto changed = DiffDictionaryContent(before, after);
    ASSERT_EQ(changed.size(), 1u);
    EXPECT_EQ(changed.at("other").oldValue, 2);
    EXPECT_EQ(changed.at("other").newValue, 4);

    const auto all = DiffDictionaryContent(before, after, true);
    EXPECT_EQ(all.size(), 3u);
    EXPECT_EQ(all.at("gone").type, DictDiffType::Removed);
    EXPECT_EQ(all.at("new").type, DictDiffType::Added);
    EXPECT_EQ(all.at("new").newValue, 5);

    const auto onlyLarge = [](const std::string&, int a, int b) { return std::abs(a - b) < 3; };
    EXPECT_TRUE(DiffDictionaryContent(before, after, onlyLarge, false).empty());
}

}  // namespace
}  // namespace game
