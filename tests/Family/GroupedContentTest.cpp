// Parameters reach the members of groups, and the groups of one type stay alike.
#include "Elem/Family.h"
#include "Gathra/ElementGroup.h"
#include "TovelDB/BuiltInIds.h"
#include "TovelDB/FamilyParams.h"
#include "TovelDB/GroupHelper.h"
#include "TovelDB/PEP.h"
#include "TovelDB/StyleSettings.h"
#include "tests/Kernova/World.h"

namespace {

// Checks that a changed family parameter reaches both a group member bound to it and that member's
// twin in a second placement of the group. The constructor builds a family document with one
// extrusion whose end is bound to FURNITURE_HEIGHT, groups it, and places the group again 5
// further along x. The test applies a new height through Family::applyParams, then measures leg
// and whatever twin() finds at that moment.
struct GroupedContentTest : World {
    Family* table = nullptr;
    ExtrusionElem* leg = nullptr;
    ElementGroup* groups[2] = {};

    GroupedContentTest() {
        initStyleSettings(&doc, UnitSystem::Metric);
        change([&] {
            table = new Family(&doc);
            doc.addElement(table);
            doc.setOwnerFamilyId(table->getId());
            doc.setFamilyOwned(true);
            table->setFamilyCategoryId(OST_Furniture);
            table->addUserParam(FURNITURE_HEIGHT, 2.0);
            leg = ExtrusionElem::create(
                &doc, addSketch(addSketchPlane(addLevel(0)), {{0, 0, 0}, {1, 0, 0}, {1, 1, 0}, {0, 1, 0}}), 0, 2);
            PEP::bindProp(leg, ExtrusionElem::getEndParamId(1), FURNITURE_HEIGHT);
            groups[0] = ElementGroup::create(&doc, {leg->getId()}, "Leg");
            groups[1] = groups[0]->place(Trf::translation(XYZ(5, 0, 0)));
        });
    }
    // Corresponding members have the same index in both groups, so the index of leg in the first
    // one leads to its counterpart in the second.
    Element* twin() const {
        return doc.getElement(groups[1]->getGroupHelper()->getMemberIdFromIndex(
            groups[0]->getGroupHelper()->getMemberIndex(leg->getId())));
    }
};

TEST_F(GroupedContentTest, AMemberThatFollowsAParameterTakesItsTwinsAlong) {
    const ElementId twinId = twin()->getId();
    FamilyParams params(*table->getDefaultParams());
    params.setParam(FURNITURE_HEIGHT, 3.0);
    ASSERT_EQ(change([&] { EXPECT_EQ(Family::applyParams(&doc, table->getId(), params, nullptr, nullptr), 0); }), 0);
    // The base is 1 by 1, so the volume equals the height.
    EXPECT_NEAR(volumeOf(leg), 3.0, 1e-9);
    EXPECT_NEAR(volumeOf(twin()), 3.0, 1e-9);
    // An unchanged id means that the twin was not replaced by a new element.
    EXPECT_EQ(twin()->getId(), twinId);
    EXPECT_EQ(twin()->getFamilyId(), table->getId());
    Outline bounds;
    twin()->getBBox(&bounds);
    EXPECT_NEAR(bounds.getMin().x, 5.0, 1e-9);
}

}  // namespace
