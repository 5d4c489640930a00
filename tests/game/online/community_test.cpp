#include "engine/assets/assets.h"
#include "engine/ui/canvas/layout.h"
#include "game/online/community/content_base.h"
#include "game/online/community/legacy_content.h"
#include "game/online/community/task_pool.h"
#include "game/online/community/views/access_binders.h"
#include "game/online/community/views/comments_manager.h"
#include "game/online/community/views/content_browser.h"
#include "game/online/community/views/like_button.h"
#include "game/online/community/views/report_controller.h"
#include "game/online/community/views/screenshot_display.h"
#include "tests/game/framework/ui/widget_stage.h"
#include "tests/game/online/online_test.h"

using namespace engine;

namespace game {

struct TestComment final : std::enable_shared_from_this<TestComment>, IComment {
    std::string text;

    std::string OwnerUserID() const override { return "bob"; }
    std::string OwnerUsername() const override { return "Bob"; }
    bool IsEditable() const override { return false; }
    std::string Text() const override { return text; }
    void SetText(std::string to) override { text = std::move(to); }
    DateTime CreationDate() const override { return DateTime::Now(); }
};

// A level with five comments.
struct TestLevel final : CommunityLevelBase, ICommentsSource, IOwnerManageableContent {
    bool isOffline = false;

    Task<Response<int>> GetCommentCount(CloudFuncOptions, Cancel) override { co_return 5; }
    Task<Response<Comments>> GetComments(int, int, CloudFuncOptions, Cancel) override { co_return Comments(); }
    Task<Response<ICommentQueryResult>> GetCommentsWithCount(int count, int page, CloudFuncOptions, Cancel) override {
        co_await NextFrame();
        if (isOffline) co_return Error("offline");
        ICommentQueryResult result{{}, 5};
        for (int i = page * count; i < std::min(5, (page + 1) * count); i++)
            result.data.emplace_back(std::make_shared<TestComment>())->SetText(std::to_string(i));
        co_return result;
    }
    PublishedContentStateFlags PublishState() const override { return PublishedContentStateFlags::CanBeDeleted; }
    Task<Response<>> Delete(Cancel token) override { return CommunityContentBase::Delete({}, token); }
    Task<Response<>> SetHidden(bool, Cancel) override { co_return Response<>(); }

    static void Describe(Type<TestLevel>& t) {
        t.Name("TestLevel").Base<CommunityLevelBase>().Base<ICommentsSource>().Base<IOwnerManageableContent>();
    }
};

namespace {

// Built-in levels whose names are their numbers.
struct Numbers final : LocalPagedQuery<Content> {
    int count = 45, timeouts = 0;
    Ref<Texture> picture;

    int Count() const override { return count; }
    Task<std::vector<Content>> Query(int offset, int number, Cancel) override {
        std::vector<Content> page;
        for (int i = offset; i < offset + number; i++) {
            const auto level = std::make_shared<LegacyGameContent>(i, std::to_string(i));
            level->BindModule<IPreviewImageSource>(std::make_shared<PreviewImageSourceImpl>(picture.Get()));
            page.push_back(level);
        }
        co_return page;
    }
    Task<Response<PagedResult<Content>>> Q(PageToken cursor, int size, Cancel token, ErrorDisplayOptions options) override {
        if (timeouts-- > 0) co_return BackendFault(124, "slow");
        co_return co_await LocalPagedQuery::Q(cursor, size, token, options);
    }
};

class CommunityTest : public ScriptedBackendTest {
protected:
    template <class T> T& Make() { return SceneObject::Create("view", &screen_.GetTransform()).Add<T>(); }

    std::shared_ptr<TestLevel> LevelOf(const std::string& owner) {
        Parse::Register<TestLevel>("TestLevel");
        replies_ = {
            Says(R"({"result":{"__type":"Object","className":"TestLevel","objectId":"canyon","Name":"Canyon","Plays":"12",)"
                 R"("Owner":{"__type":"Pointer","className":"_User","objectId":")" +
                 owner + "\"}}}")};
        return Await(ParseUtil::CallCloudFunc<std::shared_ptr<TestLevel>>("GetLevel")).Value();
    }
    ContentBinding& Holding(Content content) {
        auto& binding = Make<ContentBinding>();
        binding.SetValue(std::move(content));
        return binding;
    }
    std::string_view LastBody() const { return AsText(requests_.back().body); }

    canvas::Canvas& screen_ = SceneObject::Create("Canvas").Add<canvas::Canvas>();
};

TEST_F(CommunityTest, ALocalListEndsWithItsLastItem) {
    for (const auto& [count, sizes] : {std::pair{45, std::vector<std::size_t>{20, 20, 5}}, {40, {20, 20}}, {0, {0}}}) {
        const auto query = std::make_shared<Numbers>();
        query->count = count;
        std::vector<std::size_t> got;
        for (PageToken cursor; !cursor.IsEnd();) {
            const auto page = Await(query->Q(cursor, 20, {}, {})).Value();
            got.push_back(page.data.size());
            cursor = page.next;
        }
        EXPECT_EQ(got, sizes);
        EXPECT_FALSE(Await(query->Q(PageToken::End(), 20, {}, {})).Success());
    }
}

TEST_F(CommunityTest, ThePoolPutsUrgentJobsFirstAndKeepsThePlaceOfOneThatFails) {
    const auto pool = std::make_shared<TaskPool>(1);
    const Counted idle(pool->completed);
    std::string order;
    for (const char name : {'a', 'b', '!'})
        pool->Enqueue(
            [&order, name] {
                order += name;
                return []() static -> Task<> {
                    co_await NextFrame();
                    throw Error("It fails");
                }();
            },
            name == '!');
    EXPECT_EQ(order, "a");
    Run(0.1);
    EXPECT_EQ(order, "a!b");
    EXPECT_EQ(idle.count, 1);
}

TEST_F(CommunityTest, TheBrowserRetriesFillsItsViewAndLoadsOnAsThePlayerScrolls) {
    auto& scroll = Assets::Instantiate<canvas::ScrollView>("UI/parts/canvas/ScrollView", &screen_.GetTransform());
    DestroyNow(scroll.content->Get<canvas::LayoutGroup>());
    scroll.content->GetObject().Add<canvas::GridGroup>().cell = {150, 120};
    auto& browser = Make<CommunityContentBrowser>();
    browser.scrollArea = &scroll, browser.pageSize = 2;
    const Heard<Content> picked(browser.onContentSelected);
    const auto query = std::make_shared<Numbers>();
    query->timeouts = 2, query->picture = &Texture::Create("preview", 16, 9);
    const auto cell = [&](const std::string& title) -> ContentPreviewButton* {
        for (auto* binder : scroll.GetAll<CommunityContentDataBinder>(Where::Below))
            if (binder->contentTitle() == title) return binder->Get<ContentPreviewButton>();
        return nullptr;
    };

    browser.SetQuery(query);
    Run(1);
    ASSERT_TRUE(cell("3")) << logged_.messages;
    EXPECT_EQ(cell("0")->Get<ScreenshotDisplay>()->image->texture, query->picture);
    EXPECT_FALSE(cell("44"));
    for (int i = 0; i < 30; i++) scroll.SetPosition({0, 0}), Run(0.1);
    ASSERT_TRUE(cell("44"));
    cell("44")->button->clicked.Raise();
    EXPECT_EQ(picked.at(0)->Title(), "44");
    EXPECT_EQ(Popups(), Texts());

    browser.retryLimit = 0, query->timeouts = 1;
    browser.SetQuery(query);
    Run(0.1);
    EXPECT_EQ(Popups(), Texts{"The request timed out. Please try again."});
    EXPECT_FALSE(cell("0") || browser.IsPolling());
}

TEST_F(CommunityTest, CommentsCanBePagedOnAfterAPageHasFailed) {
    const auto level = LevelOf("bob");
    auto& comments = Make<CommunityCommentsManager>();
    comments.source = &Holding(level);
    for (int i = 0; i < 2; i++) comments.commentDisplays.emplace_back(&Make<CommentBinder>())->text = &Make<Label>();
    const auto shown = [&] {
        Run(0.1);
        std::string all;
        for (const auto& display : comments.commentDisplays)
            if (display->ActiveAndEnabled()) all += display->text->text;
        return all;
    };
    comments.ForceResetState();
    EXPECT_EQ(shown(), "01");
    level->isOffline = true;
    comments.NavigateForward();
    EXPECT_EQ(shown(), "01");
    level->isOffline = false;
    comments.NavigateForward(), comments.NavigateForward();  // the second call comes too early, and has no effect
    EXPECT_EQ(shown(), "23");
    comments.NavigateForward();
    EXPECT_EQ(shown(), "4");
}

TEST_F(CommunityTest, OnlyALongCommentIsFolded) {
    SceneObject& object = SceneObject::Create("comment", &screen_.GetTransform());
    object.SetActive(false);
    auto& expander = object.Add<CommentExpander>();
    expander.text = &Make<Label>(), expander.expandButton = &Make<canvas::Button>();
    const auto height = [&] { return expander.text->Rectangle().Local().height; };
    expander.text->text = "Short";
    object.SetActive(true);
    EXPECT_FALSE(expander.expandButton->ActiveAndEnabled());

    expander.text->text = std::string(20, '\n') + "Long";
    expander.ForceUpdateState();
    EXPECT_EQ(height(), expander.maxCollapsedHeight);
    // The second press comes while the panel still moves.
    for (int presses = 0; presses < 2; presses++) expander.expandButton->clicked.Raise(), Run(0.1);
    Run(0.5);
    EXPECT_GT(height(), 2 * expander.maxCollapsedHeight);
}

TEST_F(CommunityTest, OnlyItsOwnerDeletesContentAndOnlyAfterAQuestion) {
    LogIn("ann");
    auto& binder = Make<OwnerManageableContentBinder>();
    binder.confirmDeleteLocalizationKey = "Sure?";
    const Heard<bool> offered(binder.onBindCanBeDeleted);
    const auto others = LevelOf("bob"), own = LevelOf("ann");
    EXPECT_EQ(others->OwnerUsername(), "VYRGames");
    EXPECT_EQ(others->GetMetadata("Plays", 7), 12);
    EXPECT_EQ(others->GetMetadata("Name", 7), 7);
    EXPECT_FALSE(Await(others->Delete({})).Success());

    binder.CastAndBind(Holding(others).GetBoundValue());
    binder.CastAndBind(Holding(own).GetBoundValue());
    EXPECT_EQ(offered, (std::vector{false, false, true}));  // the first event came while no content was set
    for (const bool agrees : {false, true}) {
        binder.DeleteContent();
        EXPECT_EQ(Popups(agrees ? "confirm" : "deny"), Texts{"Sure?"});
        EXPECT_EQ(own->HasBeenDeletedByUser(), agrees);
    }
    EXPECT_EQ(LastBody(), R"({"level":"canyon"})");
}

TEST_F(CommunityTest, AReportNeedsAReason) {
    LogIn("ann");
    auto& form = Make<ContentReportController>();
    form.contentBinding = &Holding(LevelOf("bob"));
    form.reasons = {{"spam", &Make<Toggle>()}, {"rude", &Make<Toggle>()}};
    form.SubmitReport();
    EXPECT_EQ(Popups(), Texts{"Please enter cause of report before submitting"});
    form.reasons[1].toggle->Set(true);
    form.SubmitReport();
    Run(0.5);
    EXPECT_EQ(Popups(), Texts{"Report has been submitted."});
    EXPECT_EQ(LastBody(), R"({"contentClassName":"TestLevel","objectId":"canyon","reportList":["rude"]})");
}

TEST_F(CommunityTest, ALikeThatComesLateDoesNotMarkTheNextItem) {
    LogIn("ann");
    auto& like = Make<LikeableContentHelper>();
    like.columnID = "favoriteLevels", like.likedState = &Make<Toggle>();
    like.SetContentID("canyon");
    like.ToggleLiked();
    like.SetContentID("quarry");
    Run(0.2);
    EXPECT_FALSE(like.likedState->On());
    like.SetContentID("canyon");
    EXPECT_TRUE(like.likedState->On());
}

}  // namespace
}  // namespace game
