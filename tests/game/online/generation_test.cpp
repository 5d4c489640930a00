#include "engine/assets/assets.h"
#include "engine/assets/preferences.h"
#include "engine/render/material.h"
#include "engine/render/renderer.h"
#include "game/driving/livery/livery_texture_cache.h"
#include "game/driving/livery/livery_textures.h"
#include "game/driving/livery/zo_ziziza_data.h"
#include "game/framework/cache/cache_keys.h"
#include "game/framework/cache/file_cache.h"
#include "game/framework/cache/needed_files.h"
#include "game/online/generation/generic_client.h"
#include "game/online/generation/generic_images.h"
#include "game/online/generation/livery_client.h"
#include "game/online/generation/texture_client.h"
#include "tests/game/online/online_test.h"

using namespace engine;

namespace game {
namespace {

WebReply Picture() {
    Image image{8, 8, Format::Colour, Bytes(256, std::byte(90))};
    return {.end = WebEnd::Ok, .status = 200, .body = WriteKtx2(image)};
}

Task<Response<Parse::Map>> AnswerAfter(Promise<> silence) {
    co_await silence;
    co_return Parse::Map{};
}

class GenerationTest : public ScriptedBackendTest {
protected:
    static std::string Why(const Response<>& response) { return ParseUtil::WhyFailed(response); }
};

TEST_F(GenerationTest, WaitsUntilThePictureIsThereOrNeverWillBe) {
    struct Case {
        std::vector<WebReply> replies;  // the answers of the address at which the game waits for the picture
        std::string why;                // the reason for a failure; empty: the picture arrives
        double least;                   // the least time in seconds
    };
    const WebReply nobody = Says("", 0), busy = Says("", 504), broken = Says("{}"), refused = Says("Not that", 422);
    const Case cases[] = {
        {{busy, broken, Picture()}, "", 2},  // the game must pause between requests, even if the server answers at once
        {{refused}, "[GENERATION_FAILED] Not that", 0},
        {{nobody, nobody, busy, nobody, nobody, Picture()}, "", 8},
        {{nobody, nobody, nobody}, "[OFFLINE] The painter is offline. Please try again in a few minutes.", 4}};
    for (const Case& c : cases) {
        replies_ = {Says(R"({"result":{"objectId":"e1","ktx2WaitUrl":"https://backend.test/wait","estimatedSeconds":7}})")};
        replies_.insert(replies_.end(), c.replies.begin(), c.replies.end());
        otherwise_ = Says(R"({"objectId":"e1","className":"ZOZizizaEvent","userPrompt":"a skull"})");
        const double begin = Time::Real();
        const auto made = Await(ZOZizizaClient::CreateLivery(
            {.userPrompt = "a skull", .truckModelName = "livery_car", .zoZizizaId = "livery_car"}));
        EXPECT_EQ(made.Success() ? "" : Why(made), c.why);
        EXPECT_GE(Time::Real() - begin, c.least);
        EXPECT_EQ(ZOZizizaClient::LastEstimatedSeconds, 7);
        if (!made.Success()) continue;
        EXPECT_EQ(made.Value()->userPrompt(), "a skull");
        EXPECT_TRUE(ZOZizizaClient::HasCachedLiveryTexture("e1"));
        FileCache::Release(CacheKeys::LiverySkinKtx2("e1"));
    }
}

TEST_F(GenerationTest, OnlyAnswersAboutOnesOwnPicturesNameTheMaker) {
    LogIn("ann");
    const auto by = [](const std::string& user) {
        return R"(,"user":{"__type":"Pointer","className":"_User","objectId":")" + user + "\"}";
    };
    for (const auto& [maker, isOfAnother] : {std::pair(by("ann"), false), {by("ben"), true}, {std::string(), true}}) {
        otherwise_ = Says(R"({"objectId":"e1","className":"ZOZizizaEvent")" + maker + "}");
        EXPECT_EQ(Await(ZOZizizaClient::IsOfAnother("e1")), isOfAnother) << maker;
    }
}

TEST_F(GenerationTest, OrdersNameWhatTheyNeed) {
    EXPECT_EQ(Why(Await(ZOZizizaClient::CreateLivery({.userPrompt = "x", .truckModelName = "a"}))),
              "ZOZiziza objectId is required");
    EXPECT_EQ(Why(Await(ZOZizizaClient::EditLivery({}))), "At least one edit action is required");
    EXPECT_EQ(Why(Await(AIGenericClient::Edit({.targetKey = "flag", .promptTemplate = "f"}))),
              "previousEventId is required for Edit");
    EXPECT_EQ(Why(Await(AIGenericClient::WaitForResult("never ordered"))), "Generation failed — no result URL.");
    EXPECT_TRUE(requests_.empty());
    for (const auto& [key, normal] :
         {std::pair<const char*, const char*>{" Left Door! ", "left_door"}, {"--a--b--", "a_b"}, {"  ", ""}})
        EXPECT_EQ(AIGenericClient::NormalizeMaskKey(key), normal);
}

TEST_F(GenerationTest, WhoSkipsTheWaitIsFreeWhileTheBackendIsStillSilent) {
    const Promise<> silence;
    int ordered = 0;
    CloudStandIn::Install([&](std::string, Parse::Map) { return ordered++, AnswerAfter(silence); });
    CancelSource skip;
    const auto order = ZOZizizaClient::EditLivery({.liveryFileUrl = "https://backend.test/a.png",
                                                   .zoZizizaId = "livery_car",
                                                   .sourceEventId = "e1",
                                                   .actions = {{{"type", "remove"}}}},
                                                  skip.Token());
    RunUntil([&] { return ordered > 0; });
    EXPECT_FALSE(order.Done());
    skip.Request();
    Run(0.1);
    EXPECT_TRUE(order.Done());
    silence.TrySet();
    Run(0.1);
}

// The backend gives equal requests the same answer, so they must differ.
TEST_F(GenerationTest, TheSameOrderAgainIsANewOne) {
    otherwise_ = Refuses(141);
    const auto requests = [&](auto order) {
        requests_.clear();
        for (int i = 0; i < 2; i++) EXPECT_FALSE(order());
        return requests_.size() == 2 ? std::pair(requests_[0].body, requests_[1].body) : std::pair(Bytes(), Bytes());
    };
    const auto generic = requests([&] {
        return Await(AIGenericClient::Generate({.targetKey = "flag", .promptTemplate = "flag_generate"})).Success();
    });
    EXPECT_NE(generic.first, generic.second);
    const auto edit = requests([&] {
        return Await(ZOZizizaClient::EditLivery({.liveryFileUrl = "https://backend.test/a.png",
                                                 .zoZizizaId = "livery_car",
                                                 .sourceEventId = "e1",
                                                 .actions = {{{"type", "remove"}}}}))
            .Success();
    });
    EXPECT_NE(edit.first, edit.second);
}

TEST_F(GenerationTest, TrucksShareATextureUntilNobodyWearsIt) {
    using namespace LiveryTextureCache;
    EXPECT_EQ(Key("a", 0), "a");
    EXPECT_EQ(Key("a", 2), "a@2");
    BeginLoad("a");
    const auto pending = TryGetPending("a");
    Texture& texture = Texture::Create("a", 1, 1);
    EXPECT_EQ(EndLoad("a", &texture).Get(), &texture);
    EXPECT_TRUE(pending->Done());
    const Ref<Texture> twin = &Texture::Create("a", 1, 1);
    EXPECT_EQ(EndLoad("a", twin).Get(), &texture);  // both have loaded it at the same time
    Release("a", &texture), Release("a", &texture);
    EXPECT_EQ(TryAcquire("a").Get(), &texture);
    TrimUnreferenced();
    Frame();
    EXPECT_TRUE(!twin && !texture.IsDestroyed());
    Release("a", &texture);
    const Ref<Texture> last = &texture;
    TrimUnreferenced();
    Frame();
    EXPECT_FALSE(last);
}

TEST_F(GenerationTest, BlocksShareAnOrderedTextureAndItsOneLoad) {
    const std::string event = R"({"objectId":"t1","className":"AITextureEvent",
        "resultFile":{"__type":"File","name":"a.png","url":"https://backend.test/a.png"}})";
    replies_ = {Says(event),
                Says("", 404),
                Says(event),
                {.end = WebEnd::Ok, .status = 200, .body = WritePng(Image{8, 8, Format::Colour, Bytes(256)})}};
    EXPECT_FALSE(Await(AITextureClient::LoadTexture("t1")).Success());
    {
        const auto first = AITextureClient::LoadTexture("t1"), second = AITextureClient::LoadTexture("t1");
        RunUntil([&] { return first.Done() && second.Done(); });
        EXPECT_EQ(requests_.size(), 4u);
    }
    Ref<Texture> shown;
    {
        const auto one = Await(AITextureClient::LoadTexture("t1")), other = Await(AITextureClient::LoadTexture("t1"));
        shown = one.Value().Resource();
        EXPECT_TRUE(shown);
        EXPECT_EQ(shown.Get(), other.Value().Resource());
    }
    Frame();
    EXPECT_FALSE(shown) << "nobody shows it any more";
    EXPECT_EQ(requests_.size(), 4u);
    FileCache::Release(CacheKeys::AiTex("t1"));
}

TEST_F(GenerationTest, ALevelShowsOnlySoManyOrderedTextures) {
    otherwise_ = Says("", 404);
    std::vector<Task<AITextureClient::TextureResponse>> loading;
    for (int i = 0; i < 64; i++) loading.push_back(AITextureClient::LoadTexture("many" + std::to_string(i)));
    EXPECT_FALSE(loading.back().Done());
    EXPECT_TRUE(AITextureClient::LoadTexture("one more").Done()) << "refused at once";
    EXPECT_FALSE(AITextureClient::LoadTexture("many1").Done()) << "which is on its way already";
    RunUntil([&] { return std::ranges::all_of(loading, [](const auto& one) { return one.Done(); }); });
    EXPECT_FALSE(AITextureClient::LoadTexture("one more").Done());
    Frame();
}

TEST_F(GenerationTest, OnePlotOfAWorldCannotUseUpTheTexturesOfAll) {
    otherwise_ = Says("", 404);
    std::vector<Task<AITextureClient::TextureResponse>> loading;
    for (int i = 0; i < 8; i++) loading.push_back(AITextureClient::LoadTexture("greedy" + std::to_string(i), "Eve's"));
    EXPECT_TRUE(AITextureClient::LoadTexture("greedy 8", "Eve's").Done()) << "refused at once";
    EXPECT_FALSE(AITextureClient::HasRoomFor("Eve's"));
    loading.push_back(AITextureClient::LoadTexture("honest", "Ben's"));
    loading.push_back(AITextureClient::LoadTexture("of all"));
    EXPECT_FALSE(loading[8].Done() || loading[9].Done());
    RunUntil([&] { return std::ranges::all_of(loading, [](const auto& one) { return one.Done(); }); });
    Frame();
}

class LiveryDataTest : public GenerationTest {
protected:
    LiveryDataTest() {
        SceneObject& body = SceneObject::Create("body");
        shell_ = &SceneObject::Create("Shell", &body.GetTransform()).Add<MeshRenderer>();
        Material& paint = Material::Create(*Assets::Load<Shader>("Truck/Body"));
        paint.Set(kPaint, static_cast<const Texture*>(&Texture::White()));
        shell_->SetSharedMaterial(&paint);
        ZOZizizaData::FitTo(body, "livery_car");
        data_ = body.Get<ZOZizizaData>();
        answers_ = Web::Answer([this](const WebRequest& request) -> std::optional<WebReply> {
            asked_.push_back(request.url);
            if (request.url.ends_with(".ktx2")) return Picture();
            return Says("", 404);
        });
        Run(0.1);
    }
    const Texture* Shown() const { return shell_->SharedMaterial()->Get<Texture*>(kPaint); }

    const Property kPaint{"_MainTex"};
    Ref<MeshRenderer> shell_;
    Ref<ZOZizizaData> data_;
    std::vector<std::string> asked_;
    Subscription answers_;
};

TEST_F(LiveryDataTest, TheLastPaintThatWasWantedIsShown) {
    data_->LoadFromEventId("one", "https://backend.test/one.ktx2");
    data_->LoadFromEventId("two", "https://backend.test/two.ktx2");
    EXPECT_FALSE(shell_->Enabled());  // the truck isn't shown until it has the right colours
    RunUntil([&] { return data_->HasLoadedLivery(); });
    Run(0.2);
    EXPECT_TRUE(data_->LiveryTextureApplied("two"));
    EXPECT_EQ(Shown(), data_->CachedTexture());
    EXPECT_TRUE(shell_->Enabled());

    data_->LoadFromEventId("", "");
    EXPECT_EQ(Shown(), &Texture::White());
    EXPECT_FALSE(data_->HasLoadedLivery());
}

TEST_F(LiveryDataTest, APictureThatAnotherServerGaveThisIdIsOnlyShownIfHereIsNone) {
    const CacheEntry kept = FileCache::Get(CacheTier::Persistent, CacheKeys::LiverySkinKtx2("one"));
    const std::string here = std::exchange(FileCache::place, "elsewhere.test");
    kept.WriteBytes(WriteKtx2(Image{16, 16, Format::Colour, Bytes(1024)}));
    FileCache::place = here;
    const auto shown = [&](const std::string& url) {
        data_->LoadFromEventId("one", url);
        RunUntil([&] { return data_->HasLoadedLivery(); });
        const int width = data_->CachedTexture()->Width();
        data_->LoadFromEventId("", "");
        LiveryTextureCache::TrimUnreferenced();
        return width;
    };
    EXPECT_EQ(shown("https://backend.test/gone"), 16);
    EXPECT_EQ(shown("https://backend.test/one.ktx2"), 8);
    EXPECT_EQ(shown("https://backend.test/gone"), 16) << "it may be another player's own paint, so it stays";
    FileCache::Release(kept.key);
}

TEST_F(LiveryDataTest, AFlagThatAnotherServerGaveThisIdIsOnlyShownIfHereIsNone) {
    const CacheEntry kept = FileCache::Get(CacheTier::Temporary, CacheKeys::AiKtx2("flag"));
    const std::string here = std::exchange(FileCache::place, "elsewhere.test");
    kept.WriteBytes(WriteKtx2(Image{16, 16, Format::Colour, Bytes(1024)}));
    FileCache::place = "here.test";
    const auto shown = [&](const std::string& url) {
        const Ref<Texture> texture = Await(AIGenericClient::LoadKtx2("flag", {}, 0, url)).Value();
        const int width = texture ? texture->Width() : 0;
        Destroy(texture.Get());
        return width;
    };
    EXPECT_EQ(shown("https://backend.test/gone"), 16);
    EXPECT_EQ(shown("https://backend.test/one.ktx2"), 8);
    EXPECT_EQ(shown("https://backend.test/gone"), 8);

    FileCache::place = "elsewhere.test";
    kept.WriteBytes(WriteKtx2(Image{16, 16, Format::Colour, Bytes(1024)}));
    FileCache::place = "here.test";
    Preferences::Set("PLAYER_SERVER anna", "elsewhere.test");
    NeededFiles::Note("truck 2000", {.owner = "anna", .keys = {kept.key}});
    EXPECT_EQ(shown("https://backend.test/one.ktx2"), 8);
    EXPECT_EQ(shown("https://backend.test/gone"), 16) << "her truck wears it";
    NeededFiles::Forget("truck 2000");
    FileCache::place = here;
    FileCache::Release(kept.key);
}

TEST_F(LiveryDataTest, NewPaintThatDoesNotComeLeavesTheOldOne) {
    const auto paint = [](const std::string& id, const char* file) {
        auto event = std::make_shared<ZOZizizaEvent>();
        event->SetId(id);
        event->SetAsServer("truckName", id);
        event->SetAsServer("resultFileKtx2", Parse::File{file, std::string("https://backend.test/") + file});
        return event;
    };
    const auto ending = [&](const Task<>& setting) {
        RunUntil([&] { return setting.Done(); });
        Run(0.2);
        return data_->eventObjectId + " " + data_->liveryTruckName;
    };
    data_->LoadFromEventId("first", "https://backend.test/first.ktx2");
    const Task<> early = data_->SetEvent(paint("gone", "gone.png"));  // before the first picture has arrived
    EXPECT_EQ(ending(early), "first ");
    RunUntil([&] { return data_->HasLoadedLivery(); });

    EXPECT_EQ(ending(data_->SetEvent(paint("old", "old.ktx2"))), "old old");
    const Texture* const old = data_->CachedTexture();
    EXPECT_EQ(ending(data_->SetEvent(paint("gone", "gone.png"))), "old old");
    CancelSource cancel;
    const Task<> cancelled = data_->SetEvent(paint("new", "new.ktx2"), cancel.Token());
    cancel.Request();
    EXPECT_EQ(ending(cancelled), "old old");
    EXPECT_TRUE(old && data_->CachedTexture() == old && Shown() == old);

    const Task<> first = data_->SetEvent(paint("one", "one.ktx2")), second = data_->SetEvent(paint("two", "two.ktx2"));
    EXPECT_EQ(ending(second), "two two");
    EXPECT_TRUE(first.Done() && Shown() == data_->CachedTexture() && shell_->Enabled());
}

TEST_F(LiveryDataTest, PaintThatDoesNotComeLeavesTheBodyAsItWas) {
    for (const char* url : {"https://backend.test/gone.png", "ftp://stranger.test/a.ktx2", "http://stranger.test/a.ktx2"}) {
        data_->LoadFromEventId(url, url);
        const Task<> ready = data_->WaitForReady();
        RunUntil([&] { return shell_->Enabled(); });
        EXPECT_EQ(Shown(), &Texture::White()) << url;
        EXPECT_FALSE(data_->HasLoadedLivery());
    }
}

TEST_F(GenerationTest, AServerGetsNoTextureThatItsLevelsDoNotName) {
    for (const char* id : {"named", "other"}) FileCache::Get(CacheTier::Temporary, CacheKeys::AiTex(id)).WriteBytes({});
    replies_ = {Says(R"({"result":{"lacking":["other","named"]}})")};
    otherwise_ = Says(R"({"result":{}})");
    const Task<> bringing = AITextureClient::BringLost({"named"});
    RunUntil([&] { return bringing.Done(); });
    ASSERT_EQ(requests_.size(), 2u);
    EXPECT_TRUE(AsText(requests_.back().body).contains("named"));
}

}  // namespace
}  // namespace game
