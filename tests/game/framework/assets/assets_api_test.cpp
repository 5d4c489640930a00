#include "game/framework/assets/assets_api.h"

#include "engine/assets/data_asset.h"
#include "engine/scene/behaviour.h"
#include "engine/scene/find.h"
#include "engine/scene/scenes.h"
#include "engine/scene/transform.h"
#include "engine/types/type.h"
#include "game/framework/assets/resource_owner.h"
#include "tests/engine/assets/content.h"

namespace game {
namespace {

using namespace engine;

class Lamp final : public Behaviour {
public:
    AssetKey shade;
    static void Describe(Type<Lamp>& t) {
        t.Name("AssetsApiTest.Lamp").Base<Behaviour>();
        t.Field("shade", &Lamp::shade);
    }
};

class AssetsApiTest : public ContentTest {
protected:
    AssetsApiTest() {
        Write("song.txt", "la la");
        Write("Lamp.template", "object lamp at=1,2,3\n  AssetsApiTest.Lamp shade={m_key:UI/Shade}\n");
        Write("Stone.template", "object stone\n");
        Mount();
    }
    ~AssetsApiTest() override { Scenes::End(); }
};

TEST_F(AssetsApiTest, KeysComeFromTextsAndReferences) {
    AssetReference reference;
    EXPECT_FALSE(AssetKey(reference).Valid());
    reference.guid = Addresses::GuidOf("song");
    for (const AssetKey& key : {AssetKey("song"), AssetKey(reference)})
        EXPECT_EQ(AssetsAPI::LoadAsset<TextAsset>(key).Resource()->Text(), "la la");
    EXPECT_FALSE(AssetsAPI::LoadAsset<TextAsset>("Lamp"));
    EXPECT_FALSE(AssetsAPI::LoadAsset<TextAsset>("nothing"));
    EXPECT_THROW(AssetsAPI::LoadAsset<TextAsset>(""), ArgumentError);
    EXPECT_THROW(AssetsAPI::Instantiate({}), ArgumentError);
    EXPECT_EQ(logged_.messages, "");
}

TEST_F(AssetsApiTest, AnAssetLastsAsLongAsItsHandles) {
    auto first = AssetsAPI::LoadAsset<TextAsset>("song");
    const Ref<TextAsset> song = first.Resource();
    auto second = first;
    first.Dispose();
    Loop::Step(0.02);
    EXPECT_TRUE(song);
    second.Dispose();
    second.Dispose();
    Loop::Step(0.02);
    EXPECT_TRUE(song.IsDestroyed());
}

TEST_F(AssetsApiTest, CopiesTemplatesOrNothing) {
    const Lamp* lamp = AssetsAPI::Instantiate<Lamp>("Lamp");
    EXPECT_EQ(lamp->shade.key, "UI/Shade");
    EXPECT_EQ(lamp->GetTransform().Position(), Vec3(1, 2, 3));
    const SceneObject* placed = AssetsAPI::Instantiate("Lamp", {.position = {4, 0, 0}, .world = true, .place = true});
    EXPECT_EQ(placed->GetTransform().Position(), Vec3(4, 0, 0));
    EXPECT_FALSE(AssetsAPI::Instantiate<Lamp>("Stone"));
    EXPECT_FALSE(Find::ByName("/stone(Clone)")) << "nothing is left in the scene";
    EXPECT_FALSE(AssetsAPI::Instantiate("nothing"));

    EXPECT_TRUE(Assets::Instantiate<Lamp>("Lamp", &placed->GetTransform()).GetTransform().IsUnder(placed->GetTransform()));
    try {
        Assets::Instantiate<Lamp>("UI/Missing");
        ADD_FAILURE();
    } catch (const ArgumentError& error) {
        EXPECT_TRUE(std::string_view(error.what()).starts_with("UI/Missing ")) << error.what();
    }
}

Task<> LoadAll(bool* done) {
    EXPECT_EQ((co_await AssetsAPI::LoadAssetAsync<TextAsset>("song")).Resource()->Text(), "la la");
    EXPECT_FALSE(co_await AssetsAPI::LoadAssetAsync<TextAsset>("nothing"));
    const Ref<Lamp> lamp = co_await AssetsAPI::InstantiateAsync<Lamp>("Lamp");
    EXPECT_EQ(lamp->shade.key, "UI/Shade");
    EXPECT_FALSE(co_await AssetsAPI::InstantiateAsync<Lamp>("Stone"));
    SceneObject& parent = SceneObject::Create("parent");
    auto under = AssetsAPI::InstantiateAsync("Lamp", {.parent = &parent.GetTransform()});
    DestroyNow(&parent);
    EXPECT_FALSE(co_await std::move(under)) << "it has no place any more";
    *done = true;
}
TEST_F(AssetsApiTest, LoadsWhileFramesGoOn) {
    bool done = false;
    const Task<> all = LoadAll(&done);
    StepUntil([&] { return done; });
}

// ---- Owners

struct Releases {
    std::string order;
    ResourceHandle<SceneObject> Handle(char name) {
        return ResourceHandle<SceneObject>::FromManagedResource(&SceneObject::Create({name}), [this](SceneObject* resource) {
            order += resource->Name();
            Destroy(resource);
        });
    }
};

TEST_F(AssetsApiTest, AnOwnerReleasesWhatItKeeps) {
    Releases releases;
    ResourceOwner owner;
    const auto a = releases.Handle('a');
    EXPECT_EQ(owner.Claim(a, "skin"), a.Resource());
    owner.Claim(a, "skin");
    EXPECT_TRUE(a) << "claimed twice, it stays";
    owner.Claim(releases.Handle('b'), "flag");
    EXPECT_EQ(owner.Claim(releases.Handle('c'), "flag")->Name(), "c");
    EXPECT_EQ(releases.order, "b") << "replaced";
    owner.Claim(releases.Handle('d'));
    EXPECT_TRUE(owner.Release("flag"));
    EXPECT_FALSE(owner.Release("flag"));
    owner.Release();
    EXPECT_EQ(releases.order, "bcd") << "somebody else still has a";
    EXPECT_FALSE(owner.Claim(ResourceHandle<SceneObject>()));
}

TEST_F(AssetsApiTest, TheOwnerOfAnObjectEndsWithIt) {
    Releases releases;
    SceneObject& object = SceneObject::Create("object");
    ResourceOwner& owner = ResourceOwner::FromGameObject(&object);
    EXPECT_EQ(&ResourceOwner::FromGameObject(&object), &owner);
    owner.Claim(releases.Handle('a'));
    DestroyNow(&object);
    EXPECT_EQ(releases.order, "a");
    EXPECT_FALSE(owner.Claim(releases.Handle('b')));
    EXPECT_FALSE(ResourceOwner::FromGameObject(nullptr).Claim(releases.Handle('c')));
    EXPECT_EQ(releases.order, "abc");
}

}  // namespace
}  // namespace game
