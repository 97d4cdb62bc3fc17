// Parameters also apply to group members, and groups of the same type stay identical.
#include "Gathra/ElementGroup.h"
#include "TovelDB/Helpers/GroupHelper.h"
#include "TovelDB/Parameters/PEP.h"
#include "tests/Family/BoardFamily.h"

#include <cmath>

namespace {

// Checks that a parameter change reaches the groups of a type alike, including nested groups,
// groups tied to a plane and groups that contain the planes themselves. GroupedContentTest works
// with a leg whose end is bound to FURNITURE_HEIGHT, and GroupedBoards with a board whose width
// follows two labelled planes. Both group their element and place a second copy; the tests then
// change values, undo or edit by hand, and compare the geometry in both groups.
struct GroupedContentTest : FurnitureFamily {
    ExtrusionElem* leg = nullptr;
    ElementGroup* groups[2] = {};

    GroupedContentTest() {
        change([&] {
            table->addUserParam(FURNITURE_HEIGHT, 2.0);
            leg = ExtrusionElem::create(
                &doc, addSketch(addSketchPlane(addLevel(0)), {{0, 0, 0}, {1, 0, 0}, {1, 1, 0}, {0, 1, 0}}), 0, 2);
            // The base is 1 by 1, so a leg's volume equals its height, which the tests below rely
            // on.
            PEP::bindProp(leg, ExtrusionElem::getEndParamId(1), FURNITURE_HEIGHT);
            groups[0] = ElementGroup::create(&doc, {leg->getId()}, "Leg");
            groups[1] = groups[0]->place(Trf::translation(XYZ(5, 0, 0)));
        });
    }
    static Outline boxOf(const Element* element) {
        Outline box;
        EXPECT_TRUE(element->getBBox(&box));
        return box;
    }
    // Finds the leg's counterpart by position: the index of leg in the first group is looked up in
    // the second. This is done on each call, so an element that had been replaced would be found
    // too.
    Element* twin() const {
        return doc.getElement(groups[1]->getGroupHelper()->getMemberIdFromIndex(
            groups[0]->getGroupHelper()->getMemberIndex(leg->getId())));
    }
};

TEST_F(GroupedContentTest, ParameterChangesReachGroupTwins) {
    // Kept so that the test can tell an updated twin from a new element in its place.
    const ElementId twinId = twin()->getId();
    FamilyParams params(*table->getDefaultParams());
    params.setParam(FURNITURE_HEIGHT, 3.0);
    ASSERT_EQ(change([&] { EXPECT_EQ(Family::applyParams(&doc, table->getId(), params, nullptr, nullptr), 0); }), 0);
    EXPECT_NEAR(volumeOf(leg), 3.0, 1e-9);
    EXPECT_NEAR(volumeOf(twin()), 3.0, 1e-9);
    EXPECT_EQ(twin()->getId(), twinId);
    EXPECT_EQ(twin()->getFamilyId(), table->getId());
    EXPECT_NEAR(boxOf(twin()).getMin().x, 5.0, 1e-9);
}

// When a type is regenerated, the innermost groups come first; the groups around them follow.
TEST_F(GroupedContentTest, NestedGroupsFollowWhenATypeRegenerates) {
    ElementGroup* room = nullptr;
    ElementGroup* nextRoom = nullptr;
    change([&] {
        room = ElementGroup::create(&doc, {groups[0]->getId(), groups[1]->getId()}, "Room");
        nextRoom = room->place(Trf::translation(XYZ(0, 10, 0)));
    });
    ASSERT_TRUE(nextRoom);
    // Collects the heights of the legs two levels down, skipping direct members that aren't
    // groups. Volumes stand for heights and are rounded to six decimals so that whole vectors can
    // be compared for equality.
    const auto heightsOf = [&](const ElementGroup* outer) {
        std::vector<double> heights;
        for (const auto& [outerIndex, groupId] : outer->getMembers())
            if (const auto* inner = doc.getElementAs<ElementGroup>(groupId))
                for (const auto& [index, id] : inner->getMembers())
                    if (doc.getElementAs<ExtrusionElem>(id))
                        heights.push_back(std::round(volumeOf(doc.getElement(id)) * 1e6) / 1e6);
        return heights;
    };
    for (double height : {3.0, 1.5}) {
        FamilyParams params(*table->getDefaultParams());
        params.setParam(FURNITURE_HEIGHT, height);
        change([&] {
            // regen gets the values as an argument, so the family's own parameters are set to the
            // same ones first.
            table->getDefaultParamsForWrite()->assign(params);
            EXPECT_EQ(Family::regen(&doc, table->getId(), params, {}, nullptr, nullptr, nullptr, false), 0);
        });
        EXPECT_EQ(heightsOf(room), (std::vector<double>{height, height}));
        EXPECT_EQ(heightsOf(nextRoom), (std::vector<double>{height, height}));
    }
    // Takes back only the second round, from 1.5 to 3.
    doc.getTransactions().undo();
    EXPECT_EQ(heightsOf(nextRoom), (std::vector<double>{3.0, 3.0}));
}

// A table has a leg at each end.
TEST_F(GroupedContentTest, GroupsHeldByTheirOwnPlaneStayThere) {
    change([&] {
        table->addUserParam(FURNITURE_WIDTH, 6.0);
        const RefPlane *left = addPlane(0, 0), *right = addPlane(0, 6);
        addDimension(left, right, {1, 0, 0})->setSegParamId(evaluator, 0, FURNITURE_WIDTH);
        // The twin lies between x = 5 and 6, so its outline's curve at x = 6 is tied to the right
        // plane. The first group gets no such dimension and must stay at the origin.
        for (const auto& [index, id] : groups[1]->getMembers())
            if (const auto* outline = doc.getElementAs<Sketch>(id))
                addDimension(right, outline->getCurveElem(1), {1, 0, 0}, nullptr, true);
    });
    // Width and height get the same number but in separate changes, so the height change must not
    // push the twin back. For 8, the twin spans x from 7 to 8 and both legs are 8 high.
    for (const double width : {8.0, 4.0}) {
        EXPECT_EQ(change([&] { EXPECT_EQ(table->setValue(FURNITURE_WIDTH, width), Err_Success); }), Err_Success);
        EXPECT_EQ(change([&] { EXPECT_EQ(table->setValue(FURNITURE_HEIGHT, width), Err_Success); }), Err_Success);
        EXPECT_LT(vecDist(boxOf(leg).getMax(), {1, 1, width}), 1e-6);
        EXPECT_LT(vecDist(boxOf(twin()).getMin(), {width - 1, 0, 0}), 1e-6);
        EXPECT_LT(vecDist(boxOf(twin()).getMax(), {width, 1, width}), 1e-6);
    }
}

// One board is between the planes, and its twin next to it.
struct GroupedBoards : BoardFamily {
    ElementGroup* groups[2] = {};

    GroupedBoards() { label(refTo(left), refTo(right), {1, 0, 0}, {0, 0, 1}, FURNITURE_WIDTH); }
    void group(const Arr<ElementId>& members) {
        change([&] {
            groups[0] = ElementGroup::create(&doc, members, "Board");
            groups[1] = groups[0]->place(Trf::translation(XYZ(0, 5, 0)));
        });
    }
    // The copies lie 5 apart in y but must both begin at x = 0 and end at width. Members other
    // than extrusions are passed over.
    void expectWidth(double width) const {
        for (const ElementGroup* group : groups)
            for (const auto& [index, id] : group->getMembers())
                if (const auto* member = doc.getElementAs<ExtrusionElem>(id)) {
                    Outline bounds;
                    member->getBBox(&bounds);
                    EXPECT_LT(vecDist(bounds.getMin(), {0, group == groups[0] ? 0.0 : 5.0, 0}), 1e-9);
                    EXPECT_NEAR(bounds.getMax().x, width, 1e-9);
                    EXPECT_NEAR(volumeOf(member), 2 * width, 1e-9);
                }
    }
};

TEST_F(GroupedBoards, PlaneChangesInOneGroupReachTheOthers) {
    group({board->getId()});
    EXPECT_EQ(set(FURNITURE_WIDTH, 5), Err_Success);
    expectWidth(5);
    ASSERT_TRUE(doc.getTransactions().undo());
    expectWidth(3);
    ASSERT_TRUE(doc.getTransactions().redo());
    EXPECT_EQ(change([&] { move(right, {1, 0, 0}); }), Err_Success);  // manually
    expectWidth(6);
    change([&] {  // changing the twin doesn't release the board from its planes
        groups[1]->beginModification();
        for (const auto& [index, id] : groups[1]->getMembers())
            if (auto* twin = doc.getElementAs<ExtrusionElem>(id)) {
                EXPECT_EQ(twin->setEndParam(1, 1), Err_Success);
            }
        groups[1]->finishModification();
    });
    EXPECT_EQ(set(FURNITURE_WIDTH, 4), Err_Success);
    expectWidth(4);
    EXPECT_NEAR(volumeOf(board), 8, 1e-9);
}

// The planes and the board are members, but the dimension with the label stays outside the group.
TEST_F(GroupedBoards, GroupedPlanesFollowTheirParameter) {
    group({left->getId(), right->getId(), board->getId()});
    EXPECT_EQ(set(FURNITURE_WIDTH, 5), Err_Success);
    expectWidth(5);
}

TEST_F(GroupedBoards, GroupsCanIncludeTheirControllingPlanes) {
    Arr<ElementId> members;
    // Unlike in the test before, the dimensions are members too, so the label is inside the group.
    for (const ElementId id : table->getContents().getIds())
        if (doc.getElementAs<RefPlane>(id) || doc.getElementAs<Dimension>(id) || id == board->getId())
            members.push_back(id);
    group(members);
    EXPECT_EQ(set(FURNITURE_WIDTH, 5), Err_Success);
    expectWidth(5);
}

}  // namespace
