// Old projects contain the contents of their families, entirely or in part. Whatever the nesting, the project must look
// the same when opened, each family must get a separate document, and everything must still be parametric.
#include "Replico/BaseArray.h"
#include "TovelDB/Families/SeparatedFamilies.h"
#include "TovelDB/Helpers/MoveHelper.h"
#include "TovelDB/Parameters/ParamDef.h"
#include "tests/Loading/Shop.h"
#include "tests/support/OldDocument.h"

namespace {

enum Flat { Nothing = 0, Knobs = 1, Drawers = 2, Desks = 4 };  // families whose contents are in the containing document

// A desk contains two drawers, and each drawer two knobs. The height of one knob follows the width of its drawer; the
// other knob is mirrored and has its own height. An array of drawers has fewer members than were drawn.
struct OldFurniture : Shop, testing::WithParamInterface<std::tuple<int, int>> {
    Desk knob{0.5}, drawer{1}, desk;

    static void loadInto(ADocument* doc, const Shop& shop, Desk& part, const char* name, bool isFlat) {
        const Owner<TempDisableFamilySeparation> flat(isFlat ? new TempDisableFamilySeparation : nullptr);
        ASSERT_EQ(shop.load(doc, part.doc, name), Err_Success);
    }
    static void addRing(Desk& holder, const FamilyInstance* part) {
        holder.change([&] {
            Trf step;
            step.setToRotationAtPoint({0, 0, 0}, {0, 0, 1}, 1);
            BaseArray* ring = BaseArray::create(&holder.doc, {part->getId()}, step, 4);
            ASSERT_TRUE(ring);
            ring->setCountParam(holder.author.addParameter("Count", Owner<ParamDef>(new ParamDefInt), ParamStorage(4)));
        });
    }
    static void nestTwo(Desk& holder, const char* type) {
        const FamilySymbol* found = findType(holder.doc, type);
        ASSERT_TRUE(found);
        holder.nest(found, "Height", holder.width);
        FamilyInstance* mirrored = holder.nest(found);
        EXPECT_EQ(set(mirrored, "Height", 0.7), Err_Success);
        holder.change([&] { mirrorElements(&holder.doc, {mirrored->getId()}, Plane(XYZ(1, 0, 0), XYZ(-2, 0, 0))); });
    }
    void build(ADocument* doc, int flat) {
        knob.addSize("K", 0.5);
        loadInto(&drawer.doc, *this, knob, "Knob", flat & Knobs);
        nestTwo(drawer, "Knob:K");
        drawer.addSize("D", 1);
        loadInto(&desk.doc, *this, drawer, "Drawer", flat & Drawers);
        nestTwo(desk, "Drawer:D");
        addRing(desk, desk.nest(findType(desk.doc, "Drawer:D")));
        desk.addType("A", {{desk.width, ParamStorage(2.0)}, {desk.find("Count"), ParamStorage(2)}});
        loadInto(doc, *this, desk, "Desk", flat & Desks);
    }
    // Describes the desk with a width of 2, then 2.5, then 2 again.
    static std::string describe(ADocument& doc) {
        std::string text;
        for (const double width : {2.0, 2.5, 2.0}) {
            FamilySymbol* type = findType(doc, "Desk:A");
            EXPECT_EQ(set(type, "Width", width), Err_Success);
            const Outline box = type->getOutline();
            text += AString::format("%.3f from %.3f %.3f %.3f to %.3f %.3f %.3f\n", Drawing::volumeOfAll(type),
                                    box.getMin().x, box.getMin().y, box.getMin().z, box.getMax().x, box.getMax().y,
                                    box.getMax().z)
                        .c_str();
        }
        return text;
    }
};

TEST_P(OldFurniture, OldFurnitureOpensUnchangedAndFollowsParameters) {
    const auto [number, flat] = GetParam();
    build(&project, flat);
    const FamilyInstance *placed = place("Desk:A"), *high = place("Desk:A", {0, 20, 0});
    EXPECT_EQ(set(const_cast<FamilyInstance*>(high), "Height", 4.0), Err_Success);
    const std::string expected = describe(project);
    OldDocument old(project, number);
    ADocument* opened = old.open();
    ASSERT_TRUE(opened);
    for (const AString& text : old.opened.leftOut)
        ADD_FAILURE() << text;
    EXPECT_FALSE(hasSeparableNonSparatedFamilies(opened));
    for (const FamilyInstance* each : {placed, high}) {
        const auto* now = opened->getElementAs<FamilyInstance>(each->getId());
        ASSERT_TRUE(now);
        EXPECT_TRUE(vecAlmostEqual(sizeOf(now), sizeOf(each)));
        EXPECT_NEAR(Drawing::volumeOfAll(now), Drawing::volumeOfAll(each), 1e-6);
    }
    old.expectDone();
    EXPECT_EQ(describe(*opened), expected);
    EXPECT_EQ(takeMessages(*opened), "");
    expectSound(*opened, "opened");
}
INSTANTIATE_TEST_SUITE_P(Numbers, OldFurniture,
                         testing::Combine(testing::Values(400, 1500),
                                          testing::Values(Desks, Desks | Drawers, Desks | Drawers | Knobs)));

}  // namespace
