// Repeated storeys, arrays and groups that are changed afterwards.
#include "Ductory/ConnectorElem.h"
#include "Ductory/MEPCurve.h"
#include "Gathra/ElementGroup.h"
#include "Kernova/Curves/AutoJoin.h"
#include "Kernova/Curves/CurveDriver.h"
#include "Kitwise/Assembly.h"
#include "Pictal/GLine.h"
#include "Replico/BaseArray.h"
#include "TovelDB/Connectors/ConnectorManager.h"
#include "TovelDB/Document/ElementTable.h"
#include "TovelDB/Helpers/GroupHelper.h"
#include "TovelDB/Helpers/MoveHelper.h"
#include "TovelDB/Parameters/ParameterValue.h"
#include "TovelDB/Pasting/PasteClipboard.h"
#include "TovelDB/Project/AllProjectPhases.h"
#include "TovelDB/Project/DesignOptionMgr.h"
#include "TovelDB/Transactions/DocFailures.h"
#include "Wallix/ProfileRoof.h"
#include "tests/Copying/LinkedProject.h"
#include "tests/Instances/FurnishedProject.h"
#include "tests/support/BeamFamily.h"
#include "tests/support/ColumnFamily.h"
#include "tests/support/DrawnFamily.h"
#include "tests/support/Phases.h"

#include <cmath>
#include <functional>
#include <map>
#include <numbers>

namespace {

// Tests how repeated storeys behave when something changes afterwards: a level moves, one copy of
// a group is edited, or an element is deleted. The fixture adds levels at 10 and 20 to the
// inherited `floor`, and loads a bench and a socket whose lowest points serve as height probes. A
// typical test draws a storey, repeats it with place, paste or an array, then edits one copy
// between beginModification and finishModification. It finds the matching element of another copy
// with twinOf and compares heights with lowOf. Steps run through `must`, one transaction each, so
// checks made between them see the result of a finished transaction.
struct RepeatedStoreysTest : FurnishedProject {
    Level *upper = nullptr, *third = nullptr;
    FamilySymbol *bench = nullptr, *sockets = nullptr;
    ElementId layers;

    // The box starts at the family's origin and grows to `to`, so the lowest corner of a placed,
    // unrotated box is its insertion point. The tests rely on this when they compare lowOf with
    // the height at which something was placed.
    static void drawBox(ADocument* drawn, const XYZ& to) {
        Drawing drawing(drawn);
        ExtrusionElem::create(drawn,
                              drawing.addSketch(drawing.addSketchPlane(drawing.addPlane(2, 0)),
                                                {{0, 0, 0}, {to.x, 0, 0}, {to.x, to.y, 0}, {0, to.y, 0}}),
                              0, to.z);
    }
    RepeatedStoreysTest() {
        bench = loadDrawnFamily(&doc, "Bench", OST_Furniture, [](ADocument* drawn) { drawBox(drawn, {2, 1, 1}); });
        sockets = loadDrawnFamily(&doc, "Socket", OST_ElectricalFixtures, [](ADocument* drawn) {
            // This is what lets a socket be placed on slabs and wall faces as well as at a free
            // point in space.
            asKindOf<Family>(drawn->getOwnerFamilyBase())->setWorkPlaneBased(true);
            drawBox(drawn, {0.2, 0.4, 0.1});
        });
        change([&] {
            upper = addLevel(10), third = addLevel(20);
            layers = addLayers(0.3);
        });
    }
    // Runs the work as one transaction and checks that it succeeds, showing the refusal if not.
    // ASSERT_EQ needs a function that returns void, and it leaves only this function: the calling
    // test goes on after a failure, so tests check pointers that they depend on separately.
    template <class Work>
    void must(Work work) {
        ASSERT_EQ(change(work), Err_Success) << doc.getFailures()->getRefusal().c_str();
    }
    // Copies and pastes within one transaction. Without a level, the options get an invalid level
    // id and the shift alone places the copy. With a level, the shift is given in addition to it,
    // so {20, 0, 0} puts the copy aside on the chosen storey. The returned ids are those that the
    // paste reports.
    Arr<ElementId> paste(const Arr<ElementId>& ids, const Level* level, const XYZ& shift = {}) {
        Arr<ElementId> pasted;
        must([&] {
            EXPECT_EQ(copyToClipboard(&doc, nullptr, ids), Err_Success);
            PasteOptions options;
            options.trf = Trf::translation(shift);
            options.levelId = level ? level->getId() : ElementId();
            EXPECT_EQ(pasteFromClipboard(&doc, nullptr, options, &pasted), Err_Success);
        });
        return pasted;
    }
    // The slab is drawn at the level's height and its 0.3 of layers lie below that. A slab on a
    // level at 10 therefore has its lowest point at 9.7, which is the number that later tests
    // expect.
    Floor* drawSlab(const Level* level) {
        Floor* slab = nullptr;
        const double z = level->getElevation();
        must([&] { slab = addSlab({0, 0, z}, {50, 30, z}, layers, level); });
        return slab;
    }
    // The profile rises from height 10 to 14 along x and is extruded from 0 to 9. It starts at the
    // height of `upper`, although no level is passed here, so tests can see which level a copy of
    // the roof is matched with.
    ElementId drawRoof() {
        ElementId id;
        must([&] {
            auto* profile = draw(new Sketch(&doc, addSketchPlane(addPlane(1, 0))->getId()));
            profile->addCurve(Owner<GCurve>(new GLine({0, 0, 10}, {8, 0, 14})));
            id = ProfileRoof::create(&doc, layers, profile, 0, 9)->getId();
        });
        return id;
    }
    // A missing element or one without a box is recorded as a failure but does not stop the test,
    // and the height returned then is that of an untouched outline.
    double lowOf(ElementId id) const {
        Outline box;
        EXPECT_TRUE(doc.getElement(id) && doc.getElement(id)->getBBox(&box));
        return box.getMin().z;
    }
    template <class T>
    T* find(const Arr<ElementId>& ids) const {
        for (const ElementId id : ids)
            if (T* found = doc.getElementAs<T>(id))
                return found;
        return nullptr;
    }
    // Counts the instances of one type in the whole document, whether they stand alone or in
    // groups and arrays. A repeated or recreated element thus shows up as a wrong total.
    int count(const FamilySymbol* type) const {
        int number = 0;
        for (const ElementId id : doc.getElementTable().getIds(FamilyInstance::s_GetARunTimeClass()))
            number += doc.getElement(id)->getTypeId() == type->getId();
        return number;
    }
    ElementGroup* makeGroup(const Arr<ElementId>& ids) {
        ElementGroup* group = nullptr;
        must([&] { group = ElementGroup::create(&doc, ids, "Workplace"); });
        return group;
    }
    // The member of another group that corresponds to this member of the first.
    ElementId twinOf(ElementId member, const ElementGroup* first, const ElementGroup* other) const {
        return other->getGroupHelper()->getMemberIdFromIndex(first->getGroupHelper()->getMemberIndex(member));
    }
    // Begins, moves and finishes in a single transaction, so the other copies of the group are
    // already updated when it returns. The movement is given in the coordinates of the project,
    // even if the group is a rotated or mirrored copy.
    void modify(ElementGroup* group, ElementId member, const XYZ& way) {
        must([&] {
            group->beginModification();
            transformElements(&doc, {member}, Trf::translation(way));
            EXPECT_EQ(group->finishModification(), Err_Success);
        });
    }
    // Checks the axis of the pipe at both ends, in the order in which it was drawn. A pipe that is
    // moved as a whole and one that is stretched can be told apart in this way.
    void expectHeights(ElementId pipe, double start, double end) const {
        const auto* curve = doc.getElementAs<MEPCurve>(pipe);
        EXPECT_NEAR(curve->getEnd(0).z, start, 1e-6);
        EXPECT_NEAR(curve->getEnd(1).z, end, 1e-6);
    }
    // `member` must stay, and its copy be higher by `rise`, before and after either group changes.
    void expectRiseAfterChanges(ElementId member, ElementGroup* group, ElementGroup* above, double rise) {
        // The height and the twin's id are taken before the changes. The edits go sideways only,
        // so neither height may differ afterwards, and the twin must still be found under its old
        // id rather than being replaced.
        const double height = lowOf(member);
        const ElementId twin = twinOf(member, group, above);
        EXPECT_NEAR(lowOf(twin), height + rise, 1e-6);
        modify(group, member, {0, 1, 0});
        modify(above, twin, {0, 1, 0});
        EXPECT_NEAR(lowOf(member), height, 1e-6);
        EXPECT_NEAR(lowOf(twin), height + rise, 1e-6);
    }
};

TEST_F(RepeatedStoreysTest, NewArrayFollowsItsFirstMemberWithinTheTransaction) {
    ElementId thin, thick;
    const BaseArray* row = nullptr;
    // The lambda refers to `row` by reference, because the array is not created until later, in
    // the same transaction that calls it.
    const auto setType = [&](int index, ElementId type) {
        EXPECT_EQ(Drawing::changeType(doc.getElement(row->getMember(index)[0]), type), Err_Success);
    };
    const auto expectTypes = [&](const std::vector<ElementId>& types) {
        ASSERT_EQ(row->getCount(), int(types.size()));
        for (int i = 0; i < row->getCount(); ++i)
            EXPECT_EQ(doc.getElement(row->getMember(i)[0])->getTypeId(), types[i]) << i;
    };
    must([&] {
        thin = addLayers(0.1), thick = addLayers(0.6);
        row =
            BaseArray::create(&doc, {addWall({0, 0, 0}, {10, 0, 0}, layers)->getId()}, Trf::translation({0, 5, 0}), 3);
        // The first member is changed after the array was created but before the transaction ends.
        // The second member has to take over this type, while the third has been given a type of
        // its own and must keep it.
        setType(0, thick);
        setType(2, thin);
    });
    expectTypes({thick, thick, thin});
    must([&] {
        // The added fourth member follows the first one to `layers`, as does the second. The third
        // is still `thin`, so its own type outlasts a change of the count as well.
        EXPECT_EQ(doc.getElementAs<BaseArray>(row->getId())->setCount(4), Err_Success);
        setType(0, layers);
    });
    expectTypes({layers, layers, thin, layers});
}

TEST_F(RepeatedStoreysTest, GroupEditAcrossTransactionsUpdatesJoinedWalls) {
    VWall *walls[3] = {}, *between = nullptr;
    must([&] {
        walls[0] = addWall({0, 0, 0}, {10, 0, 0}, layers);
        walls[1] = addWall({0, 8, 0}, {10, 8, 0}, layers);
        between = addWall({4, 0, 0}, {4, 8, 0}, layers);
        autoJoin(&doc, true, {});
    });
    // Only the id is kept, and getGroup looks the group up again in each of the transactions that
    // follow.
    const ElementId group = makeGroup({walls[0]->getId(), walls[1]->getId(), between->getId()})->getId();
    const auto getGroup = [&] { return doc.getElementAs<ElementGroup>(group); };
    const ElementGroup* other = nullptr;
    must([&] { other = getGroup()->place(Trf::translation({0, 20, 0})); });
    // Beginning, moving and finishing are three transactions here, unlike in `modify`. The state
    // of being edited therefore has to last from one transaction to the next.
    must([&] { EXPECT_EQ(getGroup()->beginModification(), Err_Success); });
    must([&] { transformElements(&doc, {between->getId()}, Trf::translation({2, 0, 0})); });
    must([&] { EXPECT_EQ(getGroup()->finishModification(), Err_Success); });
    const auto* twin = doc.getElementAs<VWall>(twinOf(between->getId(), getGroup(), other));
    // The inner wall was moved from x = 4 to x = 6. The copy lies 20 further along y, so its x
    // must be the same 6.
    EXPECT_NEAR(twin->getCurve()->getEnd(0).x, 6, 1e-6);
}

TEST_F(RepeatedStoreysTest, GroupsArePastedToTheSelectedLevel) {
    VWall* wall = nullptr;
    must([&] { wall = addWall({0, 0, 0}, {10, 0, 0}, layers); });
    const ElementId seat = place(bench, {2, 3, 0})->getId(), wallId = wall->getId();
    const ElementGroup* group = makeGroup({wallId, seat});
    for (const Level* level : {upper, third}) {
        // Each pass pastes the original again, first to 10 and then to 20. Both the height and the
        // associated level are checked, since a member could be at the right height and still
        // belong to another level.
        const auto* copy = find<ElementGroup>(paste({group->getId()}, level));
        ASSERT_TRUE(copy);
        for (const ElementId id : {wallId, seat}) {
            EXPECT_NEAR(lowOf(twinOf(id, group, copy)), level->getElevation(), 1e-6);
            EXPECT_EQ(doc.getElement(twinOf(id, group, copy))->getAssocLevelId(), level->getId());
        }
    }
}

// The roof's level is 10 above the floor, but 12 above the third storey.
TEST_F(RepeatedStoreysTest, PastedRoofsStayOnTheirLevelWhenTheirGroupChanges) {
    // The levels are now at 0, 10, 20 and 32. The group is pasted from 0 to 20, and the roof's
    // level at 10 corresponds to the one at 32, so the roof rises by 22 while the rest of the
    // group rises by 20.
    must([&] { addLevel(32); });
    const ElementId roofId = drawRoof(), seat = place(bench, {2, 3, 0})->getId();
    const double height = lowOf(roofId);
    ElementGroup* group = makeGroup({roofId, seat});
    const auto* copy = find<ElementGroup>(paste({group->getId()}, third, {20, 0, 0}));
    ASSERT_TRUE(copy);
    // Editing the bench and editing the roof itself are both tried, because each updates the copy.
    // Neither may bring the roof's copy back to a rise of 20.
    for (const ElementId member : {seat, roofId}) {
        modify(group, member, {0, 1, 0});
        EXPECT_NEAR(lowOf(twinOf(roofId, group, copy)), height + 22, 1e-6);
    }
}

TEST_F(RepeatedStoreysTest, RoofsThatAreAssignedToALevelRiseWithTheirGroup) {
    const ElementId roof = drawRoof();
    // The roof is tied to `upper` explicitly, before the group is made. Its copy then belongs to
    // `third`.
    must([&] { doc.getElement(roof)->setAssocLevelIdIfSupported(upper->getId()); });
    ElementGroup *group = makeGroup({roof}), *above = nullptr;
    must([&] { above = group->place(Trf::translation({0, 0, 10})); });
    EXPECT_NEAR(lowOf(twinOf(roof, group, above)), lowOf(roof) + 10, 1e-6);
    // Only the copy's level moves, from 20 to 21. The original stays where it is, so the
    // difference between the two roofs grows from 10 to 11.
    must([&] { third->setElevation_(21); });
    EXPECT_NEAR(lowOf(twinOf(roof, group, above)), lowOf(roof) + 11, 1e-6);
}

// The level that the roof is on is further away there.
TEST_F(RepeatedStoreysTest, RoofsKeepTheirHeightOnAHigherStoreyWhenTheirGroupChanges) {
    // The storey above `upper` is 11 high from the start. Placing the group 10 higher takes the
    // roof from the level at 10 to the one at 21, a rise of 11.
    must([&] { third->setElevation_(21); });
    const ElementId roof = drawRoof(), seat = place(bench, {2, 3, 0})->getId();
    ElementGroup *group = makeGroup({roof, seat}), *above = nullptr;
    must([&] { above = group->place(Trf::translation({0, 0, 10})); });
    expectRiseAfterChanges(roof, group, above, 11);
    // The rise of 12 must come from the level alone, and then survive another edit of each group.
    must([&] { third->setElevation_(22); });
    expectRiseAfterChanges(roof, group, above, 12);
}

// When the copy was placed, there was no level at the height of its roof. In files of former releases, copies of roofs
// may also be at another height above their level.
TEST_F(RepeatedStoreysTest, RoofsStayWhenTheirGroupChangesAfterTheLevelAboveWasDrawn) {
    must([&] { doc.deleteElementAndChildren(third->getId()); });
    const ElementId roof = drawRoof(), seat = place(bench, {2, 3, 0})->getId();
    ElementGroup *group = makeGroup({roof, seat}), *above = nullptr;
    // There is no level at 20 at this moment, so the roof's copy simply rises by 10 like the
    // bench.
    must([&] { above = group->place(Trf::translation({0, 0, 10})); });
    must([&] { third = addLevel(21); });
    // The new level at 21 must not pull the roof up to it when either group is edited: the rise
    // remains 10, which leaves the copy 1 lower than the original would be against its level.
    expectRiseAfterChanges(roof, group, above, 10);
    must([&] { third->setElevation_(22); });
    // The level goes from 21 to 22 and takes the roof along by 1. It thus follows the level but
    // keeps its distance from it, giving 11 rather than 12.
    expectRiseAfterChanges(roof, group, above, 11);
    // With the bench gone from the copy, the roof is the only member left there to show the
    // storey. Its height must still hold.
    must([&] { doc.deleteElementAndChildren(twinOf(seat, group, above)); });
    expectRiseAfterChanges(roof, group, above, 11);
}

// The pipe on top of a tank may begin above the next level. Pipes between storeys get longer.
TEST_F(RepeatedStoreysTest, PipesRiseWithTheTanksThatHoldThem) {
    // Loads a tank with one pipe connector in the middle of its box. An outlet height other than 0
    // gives a connector that points up, and 0 gives one at the bottom that points down.
    const auto loadTank = [&](const char* name, double height, double outlet) {
        return loadDrawnFamily(&doc, name, OST_MechanicalEquipment, [&](ADocument* drawn) {
            drawBox(drawn, {2, 2, height});
            ConnectorElem::create(drawn, {1, 1, outlet}, {0, 0, outlet ? 1.0 : -1.0}, ConnectorDomainType::Piping);
            auto* family = asKindOf<Family>(drawn->getOwnerFamilyBase());
            // Runs after the connector has been created, while the family document is still open
            // for drawing.
            ConnectorElem::computeAndSetFamilyData(family, family);
        });
    };
    const FamilySymbol *tall = loadTank("Tall", 11, 11), *low = loadTank("Low", 2, 2),
                       *upstairs = loadTank("Top", 2, 0);
    Arr<ElementId> ids;
    must([&] {
        ids = {Drawing::place(tall, {2, 3, 0})->getId(), Drawing::place(low, {12, 3, 0})->getId(),
               Drawing::place(upstairs, {12, 3, 10})->getId()};
    });
    ElementId pipe, riser;
    const auto connect = [&](MEPCurve* drawn, int end, ElementId tank) {
        // Each tank has a single connector, so index 0 is the one to join.
        drawn->getEndConnector(end)->addRef(doc.getElement(tank)->getConnectorManager()->getAt(0));
    };
    must([&] {
        third->setElevation_(21);
        // The pipe starts at 11, on top of the tall tank, which stands at 0. By its own height it
        // would be counted with the level at 10 and rise by 11, but it has to rise by 10 with its
        // tank.
        auto* first = draw(new MEPCurve(&doc, ConnectorDomainType::Piping, {3, 4, 11}, {3, 4, 15}));
        // The riser joins a tank on the floor with one on `upper`, so its two ends belong to
        // different storeys.
        auto* second = draw(new MEPCurve(&doc, ConnectorDomainType::Piping, {13, 4, 2}, {13, 4, 10}));
        connect(first, 0, ids[0]);
        connect(second, 0, ids[1]);
        connect(second, 1, ids[2]);
        pipe = first->getId(), riser = second->getId();
    });
    ids.append({pipe, riser});
    ElementGroup *group = makeGroup(ids), *above = nullptr;
    must([&] { above = group->place(Trf::translation({0, 0, 10})); });
    // A connection that was torn apart or a pipe that didn't fit would be reported here, even if
    // the transaction succeeded.
    EXPECT_TRUE(doc.getFailures()->getShown().empty());
    expectHeights(twinOf(pipe, group, above), 21, 25);
    // The lower end goes from 2 to 12 with its tank, the upper end from 10 to 21 with the other
    // one. The riser grows from 8 to 9.
    expectHeights(twinOf(riser, group, above), 12, 21);
}

// The first one was placed before the level of its roof was drawn.
TEST_F(RepeatedStoreysTest, RoofsOfGroupsOnTheSameStoreyKeepTheirOwnHeight) {
    must([&] { doc.deleteElementAndChildren(third->getId()); });
    const ElementId roof = drawRoof();
    ElementGroup *group = makeGroup({roof, place(bench, {2, 3, 0})->getId()}), *first = nullptr, *next = nullptr;
    // While this copy is placed, the roof finds no level near 20 and rises by 10. The copy placed
    // after the level at 21 was drawn rises by 11, so two copies on one storey differ by 1.
    must([&] { first = group->place(Trf::translation({0, 20, 10})); });
    must([&] { third = addLevel(21); });
    must([&] { next = group->place(Trf::translation({0, 40, 10})); });
    // This lambda hides the fixture's method of the same name. It keeps the roof's original height
    // in `low`, so `raised` is measured from the state before the edits.
    const auto expectHeights = [&, low = lowOf(roof)](double raised) {
        EXPECT_NEAR(lowOf(roof), low + raised, 1e-6);
        EXPECT_NEAR(lowOf(twinOf(roof, group, first)), low + 10 + raised, 1e-6);
        EXPECT_NEAR(lowOf(twinOf(roof, group, next)), low + 11 + raised, 1e-6);
    };
    expectHeights(0);
    must([&] {
        // Two edits in one transaction: the first lifts the roof by 0.5, the second only moves it
        // aside. The lift must reach all three roofs exactly once, and the second edit must not
        // apply it again or level out the difference of 1 between the copies.
        for (const XYZ& way : {XYZ(0, 0, 0.5), XYZ(1, 0, 0)}) {
            first->beginModification();
            transformElements(&doc, {twinOf(roof, group, first)}, Trf::translation(way));
            EXPECT_EQ(first->finishModification(), Err_Success);
        }
    });
    expectHeights(0.5);
}

// The riser belongs to the lower storey, and the pipe at its top to the next one.
TEST_F(RepeatedStoreysTest, RisersOfCopiesReachTheNextStorey) {
    ElementId riser, branch;
    must([&] {
        third->setElevation_(21);
        // The riser starts at 2 and ends at 13, which is 3 above `upper`. There it is connected to
        // a level pipe at the same height.
        auto* lower = draw(new MEPCurve(&doc, ConnectorDomainType::Piping, {0, 0, 2}, {0, 0, 13}));
        auto* upstairs = draw(new MEPCurve(&doc, ConnectorDomainType::Piping, {0, 0, 13}, {5, 0, 13}));
        lower->getEndConnector(1)->addRef(upstairs->getEndConnector(0));
        riser = lower->getId(), branch = upstairs->getId();
    });
    ElementGroup *group = makeGroup({riser, branch}), *above = nullptr;
    must([&] { above = group->place(Trf::translation({0, 9, 10})); });
    for (const ElementGroup* each : {above, group}) {
        // The upper storey is 11 high, so what belongs to it rises by 11 and the foot of the riser
        // by 10. The copied riser runs from 12 to 24 and meets its branch there. For the original
        // group both values are 0, which checks that it has not been changed by its copy.
        const double rise = each == above ? 10 : 0, riseOfNext = each == above ? 11 : 0;
        expectHeights(twinOf(riser, group, each), 2 + rise, 13 + riseOfNext);
        expectHeights(twinOf(branch, group, each), 13 + riseOfNext, 13 + riseOfNext);
    }
}

TEST_F(RepeatedStoreysTest, StacksThroughRepeatedFlatsStayConnectedWhenTheseChange) {
    ElementId piece;
    must([&] { piece = draw(new MEPCurve(&doc, ConnectorDomainType::Piping, {0, 0, 2}, {0, 0, 12}))->getId(); });
    ElementGroup *group = makeGroup({piece, place(bench, {2, 3, 0})->getId()}), *above = nullptr;
    must([&] { above = group->place(Trf::translation({0, 0, 10})); });
    const ElementId next = twinOf(piece, group, above);
    must([&] {
        // The lower pipe ends at 12, where its copy begins. They are joined across the border
        // between the two groups, so neither group holds both ends of this connection.
        doc.getElementAs<MEPCurve>(piece)->getEndConnector(1)->addRef(
            doc.getElementAs<MEPCurve>(next)->getEndConnector(0));
    });
    for (const bool isAbove : {false, true}) {
        // Either group is edited in turn. The edit also moves the pipe of the other group, so both
        // shift aside by the same amount and their shared end at 12 has to remain connected.
        modify(isAbove ? above : group, isAbove ? next : piece, {0, 1, 0});
        expectHeights(piece, 2, 12);
        expectHeights(next, 12, 22);
        EXPECT_FALSE(doc.getElementAs<MEPCurve>(next)->getEndConnector(0)->getAllRefs().empty());
    }
}

// The level of the upper pipe is the one that the lower one is pasted to.
TEST_F(RepeatedStoreysTest, PipesOfTwoStoreysArePastedToTheNextOnes) {
    Arr<ElementId> pipes;
    must([&] {
        third->setElevation_(21);
        // The pipe at 3 belongs to the floor and the one at 13 to `upper`, each 3 above its level.
        for (const double height : {3, 13})
            pipes.push_back(
                draw(new MEPCurve(&doc, ConnectorDomainType::Piping, {0, 0, height}, {5, 0, height}))->getId());
    });
    const Arr<ElementId> pasted = paste(pipes, upper);
    ASSERT_EQ(pasted.size(), 2);
    expectHeights(pasted[0], 13, 13);
    // The first goes to 10 + 3 = 13. The second belongs to the next level up, which is at 21, so
    // it lands at 24 and not at 23.
    expectHeights(pasted[1], 24, 24);
}

// Only the pipes themselves find their levels.
TEST_F(RepeatedStoreysTest, GroupsOfPipesStayOnTheirStoreyWhenTheyChange) {
    ElementId pipe;
    must([&] { pipe = draw(new MEPCurve(&doc, ConnectorDomainType::Piping, {0, 0, 3}, {9, 0, 3}))->getId(); });
    ElementGroup *group = makeGroup({pipe}), *above = nullptr;
    // The pipe is the group's only member and lies 3 above the floor. After the edit the copy has
    // to stay at 10 + 3 = 13.
    must([&] { above = group->place(Trf::translation({0, 0, 10})); });
    modify(group, pipe, {0, 1, 0});
    EXPECT_NEAR(lowOf(twinOf(pipe, group, above)), 13, 1e-6);
}

TEST_F(RepeatedStoreysTest, GroupedGablesRiseWithTheirOwnLevel) {
    ElementId gable, slope;
    must([&] {
        // The wall is drawn from x = 16 to x = 0, so the triangle that is cut out of it lies at
        // the wall's end. The triangle's lowest point is at height 4.
        gable = addWall({16, 0, 0}, {0, 0, 0}, layers, 8)->getId();
        slope =
            Opening::create(&doc, gable, addSketch(addSketchPlane(addPlane(1, 0)), {{0, 0, 4}, {8, 0, 8}, {0, 0, 8}}))
                ->getId();
    });
    ElementGroup* group = makeGroup({gable, slope, place(bench, {2, 3, 0})->getId()});
    auto* above = find<ElementGroup>(paste({group->getId()}, third, {0, 30, 0}));
    ASSERT_TRUE(above);
    // Reads the start of the opening's first sketch line, which is the point that was drawn at
    // height 4. The sketch is checked instead of a bounding box, since a sketch can be left behind
    // when its wall moves.
    const auto expectFoot = [&](const ElementGroup* each, double height) {
        const auto* opening = doc.getElementAs<Opening>(twinOf(slope, group, each));
        EXPECT_NEAR(opening->getSketch()->getCurveElem(0)->getCurve()->getEnd(0).z, height, 1e-6);
    };
    // The copy is edited first and the original must keep its sketch at 4. Then the original is
    // edited, which updates the copy upstairs.
    modify(above, twinOf(gable, group, above), {1, 0, 0});
    expectFoot(group, 4);
    modify(group, gable, {1, 0, 0});
    must([&] { third->setElevation_(21); });
    // The level at 21 plus the 4 of the drawn triangle gives 25. A sketch that rose with the edit
    // but not with the level would still be at 24.
    expectFoot(above, 25);
}

// The second one was pasted from a lower storey, since the ground had been lowered.
TEST_F(RepeatedStoreysTest, CopiesOnTheSameStoreyStayAtTheSameHeight) {
    Floor* slab = drawSlab(floor);
    const ElementId seat = place(bench, {2, 3, 0})->getId();
    ElementGroup* group = makeGroup({slab->getId(), seat});
    auto* first = find<ElementGroup>(paste({group->getId()}, upper, {60, 0, 0}));
    // From now on the original is at -1, and the second paste has to rise by 11 to reach the same
    // storey that the first one reached by rising 10.
    must([&] { floor->setElevation_(-1); });
    const auto* second = find<ElementGroup>(paste({group->getId()}, upper, {120, 0, 0}));
    ASSERT_TRUE(first && second);
    modify(first, twinOf(seat, group, first), {0, 1, 0});
    // The edit of the first copy updates the second. Both slabs must have their underside at 9.7
    // and both benches must stand on 10, although their distances from the original were different
    // when they were pasted.
    for (const ElementGroup* copy : {static_cast<const ElementGroup*>(first), second}) {
        EXPECT_NEAR(lowOf(twinOf(slab->getId(), group, copy)), 9.7, 1e-6);
        EXPECT_NEAR(lowOf(twinOf(seat, group, copy)), 10, 1e-6);
    }
    EXPECT_NEAR(lowOf(seat), -1, 1e-6);
}

TEST_F(RepeatedStoreysTest, LampsAboveAStaircaseFollowTheirLevel) {
    ElementId lamp;
    const BaseArray* row = nullptr;
    must([&] { lamp = Drawing::place(sockets, {3, 5, 7})->getId(); });
    // Each lamp of the row is 2 further along and 0.5 higher than the one before, so the lamps
    // start at 7, 7.5 and 8.
    must([&] { row = BaseArray::create(&doc, {lamp}, Trf::translation({2, 0, 0.5}), 3); });
    must([&] { floor->setElevation_(0.3); });
    // The first pass moves the lamp by nothing and the second by 1 sideways. Raising the floor by
    // 0.3 must be counted once in both cases: the lamps are expected at 7.3, 7.8 and 8.3.
    for (const double aside : {0.0, 1.0}) {
        must([&] { transformElements(&doc, {lamp}, Trf::translation({0, aside, 0})); });
        for (const int i : {0, 1, 2})
            EXPECT_NEAR(lowOf(row->getMember(i)[0]), 7.3 + 0.5 * i, 1e-6);
    }
}

TEST_F(RepeatedStoreysTest, FurnitureKeepsItsLevelWhileAnotherOneIsEquallyHigh) {
    const ElementId seat = place(bench, {2, 3, 0})->getId();
    ElementGroup* group = makeGroup({seat});
    const auto* beside = find<ElementGroup>(paste({group->getId()}, upper, {20, 0, 0}));
    ASSERT_TRUE(beside);
    const double height = floor->getElevation();
    // Both levels now have the same height. The edit that follows can't tell from the heights
    // alone which level the copy belongs to, and a wrong choice would only show once the levels
    // part again.
    must([&] { upper->setElevation_(height); });
    modify(group, seat, {0, 1, 0});
    must([&] { upper->setElevation_(height + 5); });
    EXPECT_NEAR(lowOf(seat), height, 1e-6);
    // The copy goes up with `upper` by 5 while the original stays, so each has kept its own level
    // through the edit.
    EXPECT_NEAR(lowOf(twinOf(seat, group, beside)), height + 5, 1e-6);
}

TEST_F(RepeatedStoreysTest, AStoreyCanBeRepeatedWithItsLevel) {
    ElementId wall, seat;
    must([&] {
        wall = makeNewWall(WallClass::Basic, &doc, GLine({0, 5, 20}, {9, 5, 20}), layers, third->getId(), 3)->getId();
        seat = Drawing::place(bench, {2, 3, 20}, third)->getId();
    });
    // The level is a member of the group together with the wall and the bench that stand on it. No
    // level exists at 24 before, yet both have to end up there, 4 above the original storey.
    ElementGroup *group = makeGroup({third->getId(), wall, seat}), *above = nullptr;
    must([&] { above = group->place(Trf::translation({0, 0, 4})); });
    ASSERT_TRUE(above);
    for (const ElementId id : {wall, seat})
        EXPECT_NEAR(lowOf(twinOf(id, group, above)), 24, 1e-6);
}

TEST_F(RepeatedStoreysTest, GroupedLampsFollowTheLevelOfTheirOwnStorey) {
    ElementId lamp;
    must([&] { lamp = Drawing::place(sockets, {3, 5, 7})->getId(); });
    ElementGroup* group = makeGroup({lamp, place(bench, {2, 3, 0})->getId()});
    const auto* above = find<ElementGroup>(paste({group->getId()}, third, {20, 0, 0}));
    ASSERT_TRUE(above);
    modify(group, lamp, {0, 1, 0});
    // The copy is made from a copy, and downwards: the lamp goes from 27 on `third` to 17 on
    // `upper`.
    const auto* between = find<ElementGroup>(paste({above->getId()}, upper, {20, 0, 0}));
    ASSERT_TRUE(between);
    must([&] {
        upper->setElevation_(11);
        third->setElevation_(22);
    });
    // The lamps hang 7 above their own levels. With these at 0, 22 and 11, the heights have to be
    // 7, 29 and 18.
    EXPECT_NEAR(lowOf(lamp), 7, 1e-6);
    EXPECT_NEAR(lowOf(twinOf(lamp, group, above)), 29, 1e-6);
    EXPECT_NEAR(lowOf(twinOf(lamp, group, between)), 18, 1e-6);
}

// The bathroom's wall ends at a wall of the flat, which ends at a wall of the house.
TEST_F(RepeatedStoreysTest, WallsInNestedGroupsEndAtSurroundingWalls) {
    ElementId house, flat, bathroom;
    must([&] {
        house = addWall({0, 0, 0}, {20, 0, 0}, layers)->getId();
        flat = addWall({5, 0, 0}, {5, 10, 0}, layers)->getId();
        bathroom = addWall({5, 5, 0}, {12, 5, 0}, layers)->getId();
        autoJoin(&doc, true, {});
    });
    const ElementGroup* inner = makeGroup({bathroom});
    ElementGroup *outer = makeGroup({inner->getId(), flat}), *beside = nullptr;
    // The copy's wall of the flat lies at x = 13. Its joints to the house wall are made by the
    // next step, since the house is not part of the group.
    must([&] { beside = outer->place(Trf::translation({8, 0, 0})); });
    must([&] { autoJoin(&doc, true, {}); });
    paste({outer->getId(), beside->getId(), house}, upper);
    std::map<double, int> lengths;
    // Dividing the volume by thickness and height gives a wall's effective length. It is rounded
    // to three decimals, as lengths that differ by a tiny amount would otherwise become separate
    // keys of the map.
    for (const ElementId id : doc.getElementTable().getIds(SWall::s_GetARunTimeClass()))
        ++lengths[std::round(Drawing::volumeOf(doc.getElement(id)) / (0.3 * 3) * 1000) / 1000];
    // Each wall that ends at another loses half of that wall's thickness: 7 - 0.15 = 6.85 for the
    // bathrooms and 10 - 0.15 = 9.85 for the flats. There are two of each on either storey and one
    // uncut house wall of 20.
    EXPECT_EQ(lengths, (std::map<double, int>{{6.85, 4}, {9.85, 4}, {20, 2}}));
}

// Each bay is a group, and so is the storey with its end wall. One storey gets another bay, and its end wall moves
// there. Then a bay gets deeper.
TEST_F(RepeatedStoreysTest, EndWallsFollowTheBaysOfTheirStorey) {
    const auto add = [&](const XYZ& from, const XYZ& to) { return addWall(from, to, layers)->getId(); };
    Arr<ElementId> walls;
    must([&] { walls = {add({0, 0, 0}, {10, 0, 0}), add({0, 8, 0}, {10, 8, 0}), add({0, 0, 0}, {0, 8, 0})}; });
    ElementGroup* bay = makeGroup(walls);
    ElementId next, end;
    must([&] {
        // The bay has two long walls and one cross wall at its left. The second bay closes the
        // first, and the separate end wall closes the second.
        next = bay->place(Trf::translation({10, 0, 0}))->getId();
        end = add({20, 0, 0}, {20, 8, 0});
        autoJoin(&doc, true, {});
    });
    ElementGroup* storey = makeGroup({bay->getId(), next, end});
    Trf mirror, turn;
    mirror.setMirrorTrf({40, 0, 0}, {1, 0, 0});
    turn.setToRotationAtPoint({0, 40, 0}, {0, 0, 1}, std::numbers::pi / 2);
    // Three more storeys are made: one above, one mirrored at x = 40 and one turned by a quarter.
    // With the original that is the factor 4 in the expected sums.
    must([&] { storey->place(Trf::translation({0, 0, 10})), storey->place(mirror), storey->place(turn); });
    must([&] {
        storey->beginModification();
        // The third bay begins at x = 20, where the end wall has been, and the end wall moves on
        // to x = 30. Both happen in one edit, so the copies get them together.
        storey->addMember(bay->place(Trf::translation({20, 0, 0}))->getId());
        EXPECT_EQ(transformElements(&doc, {end}, Trf::translation({10, 0, 0})), Err_Success);
        EXPECT_EQ(storey->finishModification(), Err_Success);
    });
    const auto getLength = [&] {
        double length = 0;
        for (const ElementId id : doc.getElementTable().getIds(SWall::s_GetARunTimeClass()))
            length += Drawing::volumeOf(doc.getElement(id)) / (0.3 * 3);
        return length;
    };
    // The bays form a front and a back of 30, each with half a thickness more at both ends, which
    // is 30.3. The four cross walls fit between them: 8 - 2 * 0.15 = 7.7. A corner left open in
    // one copy would change the sum.
    EXPECT_NEAR(getLength(), 4 * (2 * 30.3 + 4 * 7.7), 1e-6);
    must([&] {
        bay->beginModification();
        // Only the bay's back wall is moved. The bay's cross walls and also the end wall, which
        // belongs to the storey and not to the bay, have to reach it: 8.7 instead of 7.7 in each
        // of the four storeys.
        EXPECT_EQ(transformElements(&doc, {walls[1]}, Trf::translation({0, 1, 0})), Err_Success);
        EXPECT_EQ(bay->finishModification(), Err_Success);
    });
    EXPECT_NEAR(getLength(), 4 * (2 * 30.3 + 4 * 8.7), 1e-6);
}

// The front belongs to a group within the storey, the end wall to the storey itself.
TEST_F(RepeatedStoreysTest, TheEndWallOfAMirroredOrRotatedStoreyStaysAtItsCorner) {
    Trf mirror, turn;
    mirror.setMirrorTrf({30, 0, 0}, {1, 0, 0});
    turn.setToRotationAtPoint({0, 30, 0}, {0, 0, 1}, std::numbers::pi / 2);
    ElementId front, end;
    must([&] {
        front = addWall({0, 0, 0}, {10, 0, 0}, layers)->getId(), end = addWall({10, 0, 0}, {10, 8, 0}, layers)->getId();
        autoJoin(&doc, true, {});
    });
    // The front is put into a group of its own, which then becomes a member of the storey beside
    // the end wall.
    const ElementId inner = makeGroup({front})->getId();
    ElementGroup* storey = makeGroup({inner, end});
    must([&] { storey->place(mirror), storey->place(turn); });
    must([&] {
        storey->beginModification();
        // The end wall goes from x = 10 to x = 12. To keep the corner closed, the front has to be
        // stretched although it belongs to the inner group, and the same must happen in the
        // mirrored and the turned copy.
        EXPECT_EQ(transformElements(&doc, {end}, Trf::translation({2, 0, 0})), Err_Success);
        EXPECT_EQ(storey->finishModification(), Err_Success);
    });
    double length = 0;
    for (const ElementId id : doc.getElementTable().getIds(SWall::s_GetARunTimeClass()))
        length += Drawing::volumeOf(doc.getElement(id)) / (0.3 * 3);
    // At a corner one wall gains the half thickness that the other one loses, so the sum of a pair
    // is simply 12 + 8. Three storeys make 60.
    EXPECT_NEAR(length, 3 * (12 + 8), 1e-6);
}

TEST_F(RepeatedStoreysTest, CornersStayClosedWhenTheWallOfARotatedCopyUpstairsIsMoved) {
    VWall *front = nullptr, *side = nullptr;
    must([&] {
        front = addWall({0, 0, 0}, {10, 0, 0}, layers), side = addWall({10, 0, 0}, {10, 8, 0}, layers);
        autoJoin(&doc, true, {});
    });
    // Only the front is grouped. The side wall stays outside, but it is joined to the front and
    // has to react when the front is moved by way of its copy.
    ElementGroup *group = makeGroup({front->getId()}), *above = nullptr;
    Trf turn;
    turn.setToRotationAtPoint({0, 30, 0}, {0, 0, 1}, std::numbers::pi / 2);
    must([&] { above = group->place(Trf::translation({0, 0, 10}) * turn); });
    // The copy is turned by a quarter, so moving it by 1 along x means moving the original by -1
    // along y. The front goes from y = 0 to y = -1.
    modify(above, twinOf(front->getId(), group, above), {1, 0, 0});
    // The front keeps its length of 10. The side wall now has to run from y = -1 to y = 8, which
    // is 9.
    EXPECT_NEAR(Drawing::volumeOf(front) + Drawing::volumeOf(side), 0.3 * 3 * (10 + 9), 1e-6);
}

TEST_F(RepeatedStoreysTest, NewFaceHostedElementsCanBeMovedImmediately) {
    const Floor* slab = drawSlab(floor);
    Instance* socket = nullptr;
    ElementGroup* second = nullptr;
    must([&] {
        socket = Drawing::place(sockets, {5, 5, 0}, slab);
        // The socket is moved in the transaction in which it was placed, before anything has been
        // updated for it. The new position must count, not the one at which it was hosted.
        EXPECT_EQ(transformElements(&doc, {socket->getId()}, Trf::translation({1, 0, 0})), Err_Success);
    });
    expectAt(asKindOf<FamilyInstance>(socket), {6, 5, 0});
    must([&] {
        const Instance* other = Drawing::place(sockets, {5, 9, 0}, slab);
        // Here the group is made and placed again in the same transaction as its only member, so
        // the copy is taken from a socket that is just as new. It is expected 2 further along x,
        // at 7.
        second = ElementGroup::create(&doc, {other->getId()}, "Socket")->place(Trf::translation({2, 0, 0}));
    });
    expectAt(doc.getElementAs<FamilyInstance>(second->getMembers().begin()->second), {7, 9, 0});
}

TEST_F(RepeatedStoreysTest, PasteOffsetAppliesToFloorSockets) {
    const Floor* slab = drawSlab(floor);
    Instance* socket = nullptr;
    must([&] { socket = Drawing::place(sockets, {5, 5, 0}, slab); });
    // No level is given, so the socket stays at the height of its slab and the shift of 3 takes it
    // from 5 to 8.
    expectAt(find<FamilyInstance>(paste({socket->getId()}, nullptr, {3, 0, 0})), {8, 5, 0});
}

TEST_F(RepeatedStoreysTest, ArrayIsCopiedAndMovedAsAWhole) {
    const FamilyInstance* first = place(bench, {0, 0, 0});
    BaseArray* row = nullptr;
    must([&] { row = BaseArray::create(&doc, {first->getId()}, Trf::translation({3, 0, 0}), 5); });
    // The array alone is enough to copy all its members: 5 benches become 10.
    paste({row->getId()}, upper);
    EXPECT_EQ(count(bench), 10);
    // The first bench is named in addition to its array. It must not be copied twice, so the total
    // is 15 and not 16.
    paste({row->getId(), first->getId()}, third);
    EXPECT_EQ(count(bench), 15);
    must([&] { transformElements(&doc, {row->getId()}, Trf::translation({0, 4, 0})); });
    // The fifth member is four steps of 3 from the first, and moving the array as a whole has
    // added 4 along y.
    expectAt(doc.getElementAs<FamilyInstance>(row->getMember(4)[0]), {12, 4, 0});
    // Grouping the array and placing the group repeats the members as well, which adds another 5.
    must([&] { ElementGroup::create(&doc, {row->getId()}, "Row")->place(Trf::translation({0, 9, 0})); });
    EXPECT_EQ(count(bench), 20);
}

// This includes changes to another group.
TEST_F(RepeatedStoreysTest, GroupedSocketsStayOnTheirOwnSlab) {
    const Floor* slab = drawSlab(floor);
    Instance* socket = nullptr;
    must([&] { socket = Drawing::place(sockets, {5, 5, 0}, slab); });
    const ElementId seat = place(bench, {5, 7, 0})->getId(), socketId = socket->getId();
    ElementGroup* group = makeGroup({socketId, seat});
    // The slab is pasted along but does not belong to the group. The socket's copy therefore has a
    // host outside its group, and must be attached to the pasted slab.
    const Arr<ElementId> pasted = paste({slab->getId(), group->getId()}, upper);
    const ElementId twin = twinOf(socketId, group, find<ElementGroup>(pasted));
    modify(group, seat, {1, 0, 0});
    // The bench was edited on the lower storey. Updating the copies must not replace the work
    // plane of the upper socket with the slab of the original.
    EXPECT_EQ(doc.getElementAs<FamilyInstance>(twin)->getWorkPlaneRefId(), find<Floor>(pasted)->getId());
    must([&] { upper->setElevation_(11); });
    EXPECT_NEAR(lowOf(twin), 11, 1e-6);
    // Editing the socket itself passes on its shift along x, but the copy has to stay at the
    // raised height of 11.
    modify(group, socketId, {1, 0, 0});
    expectAt(doc.getElementAs<FamilyInstance>(twin), {6, 5, 11});
}

TEST_F(RepeatedStoreysTest, FurnitureStaysOnItsSlabInAFlatBetweenLevels) {
    const Floor* slab = drawSlab(floor);
    ElementId seat;
    must([&] { seat = Drawing::place(bench, {5, 7, 0}, slab)->getId(); });
    ElementGroup *flat = makeGroup({slab->getId(), seat}), *higher = nullptr, *mirrored = nullptr;
    Trf mirror;
    mirror.setMirrorTrf({0, -10, 0}, {0, 1, 0});
    must([&] {
        // Both copies lie 0.5 above the floor, where there is no level. What holds the bench is
        // its slab, so it must neither drop to 0 nor be tied to another level.
        higher = flat->place(Trf::translation({0, 40, 0.5}));
        mirrored = flat->place(Trf::translation({0, 0, 0.5}) * mirror);
    });
    modify(flat, seat, {1, 0, 0});
    expectAt(doc.getElementAs<FamilyInstance>(twinOf(seat, flat, higher)), {6, 47, 0.5});
    // Mirroring at y = -10 takes 7 to -27. The edit along x is not turned round by this mirror, so
    // 5 becomes 6 here as well.
    expectAt(doc.getElementAs<FamilyInstance>(twinOf(seat, flat, mirrored)), {6, -27, 0.5});
}

TEST_F(RepeatedStoreysTest, RepeatedSlabsStayWhenFurnitureOfTheirGroupIsMoved) {
    const ElementId seat = place(bench, {2, 3, 0})->getId(), slab = drawSlab(floor)->getId();
    const BaseArray* row = nullptr;
    must([&] { row = BaseArray::create(&doc, {slab}, Trf::translation({0, 40, 0}), 2); });
    // The group gets the slab and its array. The array's second slab is a member too, although it
    // is not named here, and so twinOf can find its copy below.
    ElementGroup *group = makeGroup({seat, slab, row->getId()}), *above = nullptr;
    must([&] { above = group->place(Trf::translation({0, 0, 10})); });
    modify(group, seat, {1, 0, 0});
    // The slabs are 0.3 thick and their top is at 10. The edit concerned the bench alone, and both
    // the first slab and the repeated one must remain at 9.7.
    EXPECT_NEAR(lowOf(twinOf(slab, group, above)), 9.7, 1e-6);
    EXPECT_NEAR(lowOf(twinOf(row->getMember(1)[0], group, above)), 9.7, 1e-6);
}

TEST_F(RepeatedStoreysTest, RepeatedSlabsStayWhenTheirGroupUpstairsIsModifiedTwice) {
    const ElementId slab = drawSlab(floor)->getId();
    const BaseArray* row = nullptr;
    must([&] { row = BaseArray::create(&doc, {slab}, Trf::translation({0, 40, 0}), 2); });
    ElementGroup *group = makeGroup({slab, row->getId()}), *above = nullptr;
    must([&] { above = group->place(Trf::translation({0, 0, 10})); });
    const ElementId last = twinOf(row->getMember(1)[0], group, above);
    for (int i = 0; i < 2; ++i)
        modify(above, twinOf(slab, group, above), {1, 0, 0});
    ASSERT_TRUE(doc.getElement(last));
    EXPECT_NEAR(lowOf(last), 9.7, 1e-6);
}

// This includes slabs that were updated from another one on their storey.
TEST_F(RepeatedStoreysTest, DeletingAFlatKeepsSlabsOfOtherFlats) {
    const ElementId slab = drawSlab(floor)->getId(), seat = place(bench, {5, 7, 0})->getId();
    ElementGroup *flat = makeGroup({slab, seat}), *second = nullptr, *last = nullptr;
    must([&] {
        second = flat->place(Trf::translation({0, 40, 10}));
        last = flat->place(Trf::translation({0, 80, 10}));
    });
    // After this edit, the slabs of the other flats have taken their shape from the last flat,
    // which is the one to be deleted.
    modify(last, twinOf(slab, flat, last), {1, 0, 0});
    must([&] {
        kvo::Set<ElementId> all{last->getId()};
        // The group and all its members are deleted together. This must not reach the slab of the
        // second flat, which had been updated from one of them.
        last->getGroupHelper()->insertMemberIds(&all);
        doc.deleteElementsAndChildren(all);
    });
    EXPECT_TRUE(doc.getElement(twinOf(slab, flat, second)));
    EXPECT_EQ(second->getMembers().size(), flat->getMembers().size());
}

// Its wall extends down from the storey of the group that was changed.
TEST_F(RepeatedStoreysTest, SignsInMirroredGroupsStayOnTheirStorey) {
    VWall* wall = nullptr;
    Instance* sign = nullptr;
    must([&] { wall = addWall({0, 0, 0}, {10, 0, 0}, layers); });
    // The sign is attached to the wall's face, at half the thickness of 0.3, and at a height of 2.
    must([&] { sign = Drawing::place(sockets, {5, 0.15, 2}, wall); });
    ASSERT_TRUE(sign);
    const ElementId signId = sign->getId(), wallId = wall->getId();
    const double low = lowOf(signId);
    ElementGroup *group = makeGroup({wallId, signId}), *beside = nullptr, *above = nullptr;
    must([&] {
        Trf mirror;
        mirror.setMirrorTrf({0, 20, 0}, {0, 1, 0});
        beside = group->place(mirror);
        above = group->place(Trf::translation({0, 0, 10}));
    });
    must([&] {
        above->beginModification();
        // Changing the height of the wall upstairs updates the walls of the other two groups, and
        // with them the faces that carry the signs.
        doc.getElementAs<VWall>(twinOf(wallId, group, above))->setHeight(2.8);
        EXPECT_EQ(above->finishModification(), Err_Success);
    });
    EXPECT_NEAR(lowOf(signId), low, 1e-6);
    EXPECT_NEAR(lowOf(twinOf(signId, group, beside)), low, 1e-6);
    // The signs keep their height above their own storey: `low` for the original and the mirrored
    // copy, 10 more upstairs.
    EXPECT_NEAR(lowOf(twinOf(signId, group, above)), low + 10, 1e-6);
}

// Nothing must be recreated by the next change to a group.
TEST_F(RepeatedStoreysTest, EditingGroupsDoesNotRecreateADeletedStorey) {
    VWall* wall = nullptr;
    must([&] { wall = addWall({0, 0, 0}, {10, 0, 0}, layers); });
    const ElementId seat = place(bench, {2, 3, 0})->getId();
    ElementGroup *group = makeGroup({seat}), *room = makeGroup({wall->getId()});
    must([&] {
        for (ElementGroup* each : {group, room})
            EXPECT_TRUE(each->place(Trf::translation({0, 0, 10})));
    });
    EXPECT_EQ(count(bench), 2);
    // Deleting the level takes the copied bench with it, so the count drops from 2 to 1.
    must([&] { doc.deleteElementAndChildren(upper->getId()); });
    EXPECT_EQ(count(bench), 1);
    modify(group, seat, {1, 0, 0});
    EXPECT_EQ(count(bench), 1);
    // This repeats the attempt with a wall. `must` checks that the edit succeeds even though the
    // copy's storey is gone.
    modify(room, wall->getId(), {1, 0, 0});
}

TEST_F(RepeatedStoreysTest, DeletingALevelDeletesOnlyItsOwnGroup) {
    ElementGroup *group = makeGroup({drawSlab(floor)->getId()}), *above = nullptr;
    must([&] { above = group->place(Trf::translation({0, 0, 10})); });
    // The ids are taken beforehand because the first group is expected to be deleted along with
    // its level, after which its pointer must not be used.
    const ElementId groupId = group->getId(), aboveId = above->getId();
    must([&] { doc.deleteElementAndChildren(floor->getId()); });
    EXPECT_FALSE(doc.getElement(groupId));
    EXPECT_TRUE(doc.getElement(aboveId));
}

// They had lost their only member there.
TEST_F(RepeatedStoreysTest, NewMembersOfEmptiedGroupsAreOnTheirOwnLevel) {
    // Both directions are tried: first the original loses its member and the copy is edited, then
    // the other way round. The upper level is put back to 10 at the end of a pass so that the next
    // one starts alike.
    for (const bool isUpperEmptied : {false, true}) {
        ElementGroup *group = makeGroup({place(bench, {2, 3, 0})->getId()}), *above = nullptr;
        must([&] { above = group->place(Trf::translation({0, 0, 10})); });
        must([&] { upper->setElevation_(11); });
        ElementGroup *emptied = isUpperEmptied ? above : group, *other = isUpperEmptied ? group : above;
        const Level *own = isUpperEmptied ? upper : floor, *theirs = isUpperEmptied ? floor : upper;
        // The group remains but has no member left to show its level. Its height difference from
        // the other group has also changed, since `upper` is now at 11 instead of 10.
        must([&] { doc.deleteElementAndChildren(emptied->getMembers().begin()->second); });
        must([&] {
            other->beginModification();
            EXPECT_TRUE(other->addMember(Drawing::place(bench, {6, 3, theirs->getElevation()})->getId()));
            EXPECT_EQ(other->finishModification(), Err_Success);
        });
        // Only the newly added bench may appear. The deleted one must not come back with the
        // update.
        ASSERT_EQ(emptied->getMembers().size(), 1u);
        const ElementId added = emptied->getMembers().begin()->second;
        EXPECT_EQ(doc.getElement(added)->getAssocLevelId(), own->getId());
        EXPECT_NEAR(lowOf(added), own->getElevation(), 1e-6);
        must([&] { upper->setElevation_(10); });
    }
}

// Nothing that was there before tells on which levels they are.
TEST_F(RepeatedStoreysTest, GroupsThatAreReplacedAsAWholeStayOnTheirStorey) {
    const ElementId beams = BeamFamily().load(&doc)->getId();
    // Three kinds of members are tried: a pipe, a beam, and a group that holds a bench. They are
    // drawn at `y` so that the replacement can be put elsewhere.
    const std::function<Element*(double)> kinds[] = {
        [&](double y) {
            return draw(new MEPCurve(&doc, ConnectorDomainType::Piping, {0, y, 3}, {9, y, 3}));
        },
        [&](double y) {
            return Drawing::placeAlong(doc.getElementAs<FamilySymbol>(beams), {0, y, 2}, {9, y, 2});
        },
        [&](double y) {
            return ElementGroup::create(&doc, {Drawing::place(bench, {2, y, 0})->getId()}, "Seat");
        },
    };
    for (const auto& drawOne : kinds) {
        SCOPED_TRACE(&drawOne - kinds);
        ElementId id;
        must([&] { id = drawOne(0)->getId(); });
        ElementGroup *group = makeGroup({id}), *above = nullptr;
        must([&] { above = group->place(Trf::translation({0, 0, 10})); });
        must([&] { upper->setElevation_(11); });
        must([&] {
            group->beginModification();
            // The old member is deleted with everything inside it. If it is a group, its own
            // members have to be listed as well.
            kvo::Set<ElementId> all{id};
            if (const GroupHelper* inner = doc.getElement(id)->getGroupHelper())
                inner->insertMemberIds(&all);
            doc.deleteElementsAndChildren(all);
            id = drawOne(5)->getId();
            EXPECT_TRUE(group->addMember(id));
            EXPECT_EQ(group->finishModification(), Err_Success);
        });
        // For a nested group, the height is that of its first member.
        const auto lowest = [&](ElementId member) {
            const auto* inner = doc.getElementAs<ElementGroup>(member);
            return lowOf(inner ? inner->getMembers().begin()->second : member);
        };
        // The copy was placed 10 higher, but its level is at 11 by now. The new member has to
        // appear 11 above the original, so the old distance between the groups must not be used.
        EXPECT_NEAR(lowest(twinOf(id, group, above)) - lowest(id), 11, 1e-6);
        must([&] { upper->setElevation_(10); });
    }
}

// Its only bench is replaced in two steps.
TEST_F(RepeatedStoreysTest, ARefilledGroupStaysOnItsStorey) {
    const ElementId seat = place(bench, {2, 3, 0})->getId();
    ElementGroup *group = makeGroup({seat}), *above = nullptr;
    must([&] { above = group->place(Trf::translation({0, 0, 10})); });
    const auto modifyGroup = [&](const std::function<void()>& work) {
        must([&] {
            group->beginModification();
            work();
            EXPECT_EQ(group->finishModification(), Err_Success);
        });
    };
    modifyGroup([&] { doc.deleteElementAndChildren(seat); });
    // The level moves while both groups are empty, so no bench is there that could move with it.
    must([&] { upper->setElevation_(11); });
    modifyGroup([&] { EXPECT_TRUE(group->addMember(Drawing::place(bench, {2, 3, 0})->getId())); });
    EXPECT_NEAR(lowOf(above->getMembers().begin()->second), 11, 1e-6);
}

// The upper storey is higher than the lower one by now.
TEST_F(RepeatedStoreysTest, PostsAddedToAGroupReachTheNextLevelOnEachStorey) {
    const ElementId posts = ColumnFamily{.width = 0.5}.load(&doc)->getId();
    ElementGroup *group = makeGroup({place(bench, {2, 3, 0})->getId()}), *above = nullptr;
    must([&] { above = group->place(Trf::translation({0, 0, 10})); });
    must([&] { third->setElevation_(22); });
    ElementId post;
    must([&] {
        above->beginModification();
        // The post is drawn in the copy upstairs, from 10 to 22, and is therefore 12 high.
        post = ColumnFamily::place(this, doc.getElementAs<FamilySymbol>(posts), {6, 3, 10}, upper, third)->getId();
        EXPECT_TRUE(above->addMember(post));
        EXPECT_EQ(above->finishModification(), Err_Success);
    });
    Outline box;
    ASSERT_TRUE(doc.getElement(twinOf(post, above, group))->getBBox(&box));
    EXPECT_NEAR(box.getMin().z, 0, 1e-6);
    // On the lower storey the post has to end at the next level, which is at 10, and not keep its
    // 12.
    EXPECT_NEAR(box.getMax().z, 10, 1e-6);
}

// There may be a landing between them, and levels of another wing. Pipes are as high above the next level as before.
TEST_F(RepeatedStoreysTest, PostsReachTheNextLevelOfStoreysWithOtherHeights) {
    const ElementId posts = ColumnFamily{.width = 0.5}.load(&doc)->getId();
    const struct {
        std::vector<double> levels;  // besides those at 0 and 10
        // `storey` is how far the copy is raised and also where its post must begin. `top` is
        // where the post must end, and `landing` is where the copy of the bench at height 3 must
        // stand.
        double storey, top, landing;
    } cases[] = {{{3, 21, 32}, 10, 21, 13},
                 {{6, 21, 32}, 10, 21, 13},
                 {{0.5, 9.5, 20, 20.5}, 0.5, 10.5, 3.5},
                 {{-2, 9, 19, 20}, -2, 9, 1},
                 {{3, 26, 36}, 10, 26, 13}};
    // The levels of each case replace `third`, which would otherwise add one at 20 to all of them.
    must([&] { doc.deleteElementAndChildren(third->getId()); });
    for (const auto& each : cases) {
        SCOPED_TRACE(each.top);
        ElementId post, seat, pipe;
        must([&] {
            for (const double level : each.levels)
                addLevel(level);
            // The pipe lies 1.5 above the level at 10. Its copy is expected 1.5 above the top of
            // the copied post, for instance at 22.5 if that ends at 21.
            pipe = draw(new MEPCurve(&doc, ConnectorDomainType::Piping, {2, 1, 11.5}, {6, 1, 11.5}))->getId();
            post = ColumnFamily::place(this, doc.getElementAs<FamilySymbol>(posts), {6, 3, 0}, floor, upper)->getId();
            seat = Drawing::place(bench, {2, 3, 3})->getId();
        });
        ElementGroup *group = makeGroup({post, seat, pipe}), *copy = nullptr;
        must([&] { copy = group->place(Trf::translation({0, 20, each.storey})); });
        Outline box;
        ASSERT_TRUE(doc.getElement(twinOf(post, group, copy))->getBBox(&box));
        EXPECT_NEAR(box.getMin().z, each.storey, 1e-6);
        // The post is 10 high at first and grows or stays as the levels demand: from 10 to 21 or
        // 26, and from -2 to 9. With 0.5 there is no level at 10.5, and the post keeps its height
        // instead of stopping at 9.5 or 10.
        EXPECT_NEAR(box.getMax().z, each.top, 1e-6);
        EXPECT_NEAR(lowOf(twinOf(seat, group, copy)), each.landing, 1e-6);
        EXPECT_NEAR(doc.getElementAs<MEPCurve>(twinOf(pipe, group, copy))->getEnd(0).z, each.top + 1.5, 1e-6);
        // A pass makes three transactions: drawing, grouping and placing. Undoing just these
        // removes the levels of this case before those of the next one are added.
        for (int i = 0; i < 3; ++i)
            doc.getTransactions().undo();
    }
}

TEST_F(RepeatedStoreysTest, PostsInInnerGroupsFitIntoStoreysWithOtherHeights) {
    const ElementId posts = ColumnFamily{.width = 0.5}.load(&doc)->getId();
    ElementId post;
    must([&] {
        addLevel(0.5), addLevel(9.5);
        post = ColumnFamily::place(this, doc.getElementAs<FamilySymbol>(posts), {6, 3, 0}, floor, upper)->getId();
    });
    // The post is two groups deep. Raising the outer one by 0.5 must give the same post from 0.5
    // to 10.5 as if it were a direct member, although there are levels at 9.5 and 10 close to its
    // end.
    ElementGroup *bay = makeGroup({post}), *storey = makeGroup({bay->getId()}), *copy = nullptr;
    must([&] { copy = storey->place(Trf::translation({0, 20, 0.5})); });
    ASSERT_TRUE(copy);
    Outline box;
    const auto* twin = doc.getElementAs<ElementGroup>(twinOf(bay->getId(), storey, copy));
    ASSERT_TRUE(doc.getElement(twinOf(post, bay, twin))->getBBox(&box));
    EXPECT_NEAR(box.getMin().z, 0.5, 1e-6);
    EXPECT_NEAR(box.getMax().z, 10.5, 1e-6);
}

TEST_F(RepeatedStoreysTest, SocketsAddedToMirroredFlatsAreAtTheSameHeightOnWallsUpstairs) {
    ElementId wall, socket;
    must([&] {
        third->setElevation_(22);
        // The wall stands on `upper`, while the bench of the same group stands on the floor. The
        // copy is placed 10 higher, where the wall's level corresponds to the one at 22.
        wall = makeNewWall(WallClass::Basic, &doc, GLine({0, 5, 10}, {9, 5, 10}), layers, upper->getId(), 3)->getId();
    });
    ElementGroup *group = makeGroup({place(bench, {2, 3, 0})->getId(), wall}), *copy = nullptr;
    Trf mirror;
    mirror.setMirrorTrf({20, 0, 0}, {1, 0, 0});
    must([&] { copy = group->place(Trf::translation({0, 0, 10}) * mirror); });
    must([&] {
        group->beginModification();
        // The socket is added to the original later, on the face of its wall at y = 5 + 0.15. The
        // mirrored copy has to find its own wall for it.
        socket = Drawing::place(sockets, {5, 5.15, 12}, doc.getElement(wall))->getId();
        group->addMember(socket);
        EXPECT_EQ(group->finishModification(), Err_Success);
    });
    // The wall's storey rises from 10 to 22, so the socket rises by 12, more than the 10 by which
    // the group was placed.
    EXPECT_NEAR(lowOf(twinOf(socket, group, copy)), lowOf(socket) + 12, 1e-6);
}

// Its first member is on the level above.
TEST_F(RepeatedStoreysTest, FurnitureFollowsItsLevelIfTheNextStoreyHasAnotherHeight) {
    ElementId above, seat;
    must([&] {
        third->setElevation_(22);
        above = Drawing::place(bench, {6, 3, 10})->getId(), seat = Drawing::place(bench, {2, 3, 0})->getId();
    });
    // The bench on the upper level is listed first, so a group that took its storey from its first
    // member would place the other bench wrongly.
    ElementGroup *group = makeGroup({above, seat}), *copy = nullptr;
    must([&] { copy = group->place(Trf::translation({0, 20, 10})); });
    must([&] { upper->setElevation_(11); });
    EXPECT_NEAR(lowOf(twinOf(seat, group, copy)), 11, 1e-6);
    // The two copies stand on `upper` and `third`. Raising `upper` to 11 lifts the one, and the
    // other stays at 22.
    EXPECT_NEAR(lowOf(twinOf(above, group, copy)), 22, 1e-6);
}

TEST_F(RepeatedStoreysTest, NestedGroupsAddedAfterALevelWasRaisedStayOnIt) {
    ElementGroup *group = makeGroup({place(bench, {2, 3, 0})->getId()}), *above = nullptr, *nested = nullptr;
    must([&] { above = group->place(Trf::translation({0, 0, 10})); });
    must([&] { upper->setElevation_(11); });
    must([&] {
        group->beginModification();
        // The nested group is created while its future container is being edited, and `upper` is
        // at 11 already. Its copy has never been at 10, so it must be put at 11 directly.
        nested = ElementGroup::create(&doc, {Drawing::place(bench, {6, 3, 0})->getId()}, "Corner");
        EXPECT_TRUE(group->addMember(nested->getId()));
        EXPECT_EQ(group->finishModification(), Err_Success);
    });
    // Another edit moves the nested group as a whole, and its copy must keep the height of its
    // level again.
    modify(group, nested->getId(), {1, 0, 0});
    const auto* twin = doc.getElementAs<ElementGroup>(twinOf(nested->getId(), group, above));
    EXPECT_NEAR(lowOf(twin->getMembers().begin()->second), 11, 1e-6);
}

// The house has a group on each of its storeys. The upper storey of its copy is higher by now.
TEST_F(RepeatedStoreysTest, NestedGroupsRiseWithTheirOwnLevel) {
    ElementId below, above;
    must([&] {
        below = Drawing::place(bench, {2, 3, 0})->getId();
        above = Drawing::place(bench, {6, 3, 10})->getId();
    });
    ElementGroup *lower = makeGroup({below}), *higher = makeGroup({above}), *copy = nullptr;
    ElementGroup* house = makeGroup({lower->getId(), higher->getId()});
    must([&] { copy = house->place(Trf::translation({0, 20, 10})); });
    must([&] { third->setElevation_(22); });
    // Compares the whole lowest corner, so a wrong shift aside is noticed as well as a wrong
    // height.
    const auto expectTwin = [&](ElementGroup* group, const XYZ& lowest) {
        const auto* twin = doc.getElementAs<ElementGroup>(twinOf(group->getId(), house, copy));
        Outline box;
        ASSERT_TRUE(doc.getElement(twin->getMembers().begin()->second)->getBBox(&box));
        EXPECT_LT(vecDist(box.getMin(), lowest), 1e-6);
    };
    // The first edit changes an inner group itself, the second moves an inner group within the
    // house. Both have to reach the copy of the house.
    modify(lower, below, {1, 0, 0});
    modify(house, higher->getId(), {0, 1, 0});
    expectTwin(lower, {3, 23, 10});
    // The upper bench was at {6, 3, 10}. The copy adds 20 along y, the edit 1 more, and its level
    // is now at 22.
    expectTwin(higher, {6, 24, 22});
}

// The flat has a group on its upper storey. The storey above the third level is lower.
TEST_F(RepeatedStoreysTest, NestedGroupsAreOnTheMatchingStoreyWhenTheirGroupIsPlacedOrMoved) {
    ElementId below, above;
    must([&] {
        addLevel(27);
        below = Drawing::place(bench, {2, 3, 0})->getId();
        above = draw(FamilyInstance::create(&doc, XYZ(6, 3, 0).data(), bench->getId(), nullptr, {}, upper->getId()))
                    ->getId();
    });
    ElementGroup *nested = makeGroup({above}), *flat = makeGroup({below, nested->getId()}), *copy = nullptr;
    // The flat goes from 0 to 20, and the nested group from the level at 10 to the next one above
    // 20, which is at 27 and not at 30.
    must([&] { copy = flat->place(Trf::translation({0, 20, 20})); });
    // The original is moved in the same way as the copy was placed, and its nested group has to
    // find the level at 27 too.
    must([&] { EXPECT_EQ(transformElements(&doc, {flat->getId()}, Trf::translation({0, 0, 20})), Err_Success); });
    const auto* twin = doc.getElementAs<ElementGroup>(twinOf(nested->getId(), flat, copy));
    const ElementId placed = twin->getMembers().begin()->second;
    EXPECT_NEAR(lowOf(placed), 27, 1e-6);
    EXPECT_NEAR(lowOf(above), 27, 1e-6);
    // Neither bench belongs to `upper` any longer. Raising it and then editing the flat must leave
    // both at 27.
    must([&] { upper->setElevation_(11); });
    modify(flat, below, {1, 0, 0});
    EXPECT_NEAR(lowOf(placed), 27, 1e-6) << "it no longer belongs to the storey of the original";
    EXPECT_NEAR(lowOf(above), 27, 1e-6);
}

TEST_F(RepeatedStoreysTest, MembersAddedBesideANestedGroupStayOnItsStorey) {
    // The house has no direct member but a group, so only the bench inside that group can show on
    // which storey the copy of the house is.
    ElementGroup *house = makeGroup({makeGroup({place(bench, {2, 3, 0})->getId()})->getId()}), *above = nullptr;
    must([&] { above = house->place(Trf::translation({0, 0, 10})); });
    must([&] { upper->setElevation_(11); });
    ElementId added;
    must([&] {
        house->beginModification();
        added = Drawing::place(bench, {6, 3, 0})->getId();
        EXPECT_TRUE(house->addMember(added));
        EXPECT_EQ(house->finishModification(), Err_Success);
    });
    EXPECT_NEAR(lowOf(twinOf(added, house, above)), 11, 1e-6);
}

TEST_F(RepeatedStoreysTest, GroupCopiesKeepTheirOwnPhase) {
    const ElementId seat = place(bench, {2, 3, 0})->getId();
    ElementGroup *group = makeGroup({seat}), *second = nullptr;
    ElementId now, later;
    must([&] {
        second = group->place(Trf::translation({0, 0, 10}));
        // Both phases are appended in this order, and their ids are stored on the way.
        for (ElementId* id : {&now, &later})
            AllProjectPhases::getOrCreate(&doc)->appendPhase(*id = draw(new ProjectPhase(&doc, "Phase"))->getId());
        doc.getElement(seat)->setPhaseCreated_(now);
        doc.getElement(twinOf(seat, group, second))->setPhaseCreated_(later);
    });
    modify(group, seat, {1, 0, 0});
    // The edit was made in the original, whose bench has the phase `now`. Updating the copy moves
    // the bench but must not overwrite the phase that it was given.
    EXPECT_EQ(doc.getElement(twinOf(seat, group, second))->getCreatedPhaseId(), later);
    ElementId added;
    must([&] {
        // The phase is now set for the group as a whole, so that members added to it afterwards
        // have one to take over.
        second->setPhaseCreated_(later);
        group->beginModification();
        Element* other = Drawing::place(bench, {6, 3, 0});
        other->setPhaseCreated_(now);
        added = other->getId();
        EXPECT_TRUE(group->addMember(added));
        EXPECT_EQ(group->finishModification(), Err_Success);
    });
    EXPECT_EQ(doc.getElement(twinOf(added, group, second))->getCreatedPhaseId(), later) << "not before its group";
}

// There are two alternatives for one workplace.
TEST_F(RepeatedStoreysTest, GroupBelongsToADesignOptionAsAWhole) {
    const ElementId seat = place(bench, {2, 3, 0})->getId();
    // The local `third` is a group and hides the level of that name in the fixture.
    ElementGroup *group = makeGroup({seat}), *second = nullptr, *third = nullptr;
    ElementId options[2];
    must([&] {
        auto* set = draw(new DesignOptionSet(&doc, "Workplaces"));
        for (ElementId& option : options)
            option = set->addOption("Workplace")->getId();
        second = group->place(Trf::translation({0, 5, 0}));
        second->setDesignOptionId(options[0]);
        // The active option is a different one than that of the second group, which is copied
        // next. The copy must go into the active option, not into that of its source.
        EXPECT_EQ(DesignOptionMgr::getOrCreate(&doc)->setActiveOption(options[1]), Err_Success);
    });
    must([&] { third = second->place(Trf::translation({0, 5, 0})); });
    ElementGroup* pasted = find<ElementGroup>(paste({group->getId()}, nullptr, {0, 15, 0}));
    must([&] {
        // The edit is made with the main model active, so the new members must not simply take the
        // active option. They have to follow the group that they are added to.
        EXPECT_EQ(DesignOptionMgr::getOrCreate(&doc)->setActiveOption(DesignOptionMgr::kMainModel), Err_Success);
        group->beginModification();
        transformElements(&doc, {seat}, Trf::translation({1, 0, 0}));
        EXPECT_TRUE(group->addMember(Drawing::place(bench, {6, 3, 0})->getId()));
        EXPECT_EQ(group->finishModification(), Err_Success);
    });
    for (const auto& [each, option] :
         {std::pair(group, ElementId()), {second, options[0]}, {third, options[1]}, {pasted, options[1]}}) {
        EXPECT_EQ(each->getMembers().size(), 2u);
        for (const auto& [index, id] : each->getMembers())
            EXPECT_EQ(doc.getElement(id)->getDesignOptionId(), option) << index;
    }
    must([&] { doc.deleteElementsAndChildren(Arr<ElementId>{options[0], options[1]}); });
    // Deleting the options removes the three groups in them. The two benches of the original are
    // left.
    EXPECT_EQ(count(bench), 2);
}

// This overrides previous settings of the members.
TEST_F(RepeatedStoreysTest, MembersTakeOptionsAndPhasesFromTheirContainer) {
    const Arr<ElementId> seats{place(bench, {2, 3, 0})->getId(), place(bench, {2, 6, 0})->getId()};
    ElementId option, now, later;
    must([&] {
        now = addPhase(&doc), later = addPhase(&doc);
        option = draw(new DesignOptionSet(&doc, "Seats"))->addOption("Benches")->getId();
    });
    const std::function<Element*()> kinds[] = {
        [&] { return ElementGroup::create(&doc, seats, "Seats"); },
        [&] {
            return BaseArray::create(&doc, seats, Trf::translation({5, 0, 0}), 2);
        },
        [&] { return Assembly::create(&doc, seats); },
    };
    for (const auto& make : kinds) {
        Element* whole = nullptr;
        must([&] { whole = make(); });
        SCOPED_TRACE(whole->getClassName());
        // Checks every family instance of the document, which includes the benches that the array
        // has made in addition to the two given.
        const auto expectAll = [&](ElementId inOption, ElementId built, ElementId demolished) {
            for (const ElementId id : doc.getElementTable().getIds(FamilyInstance::s_GetARunTimeClass())) {
                EXPECT_EQ(doc.getElement(id)->getDesignOptionId(), inOption);
                EXPECT_EQ(doc.getElement(id)->getCreatedPhaseId(), built);
                EXPECT_EQ(doc.getElement(id)->getDemolishedPhaseId(), demolished);
            }
        };
        must([&] {
            whole->setDesignOptionId(option);
            whole->setPhaseCreated_(now);
            whole->setPhaseDemolished_(later);
        });
        expectAll(option, now, later);
        must([&] {
            whole->setDesignOptionId(ElementId());
            // The demolition is cleared before the phase of creation is set to `later`, because
            // `later` is still the phase of demolition until then.
            whole->setPhaseDemolished_(ElementId());
            whole->setPhaseCreated_(later);
        });
        expectAll(ElementId(), later, ElementId());
        // The phase is set for one bench alone, past its container, whose own value is empty
        // already.
        must([&] { doc.getElement(seats[0])->setPhaseDemolished_(later); });
        // This sets the container to the value that it has. It still has to reach the bench that
        // differs, so an unchanged value must not end the call early.
        must([&] { whole->setPhaseDemolished_(ElementId()); });
        expectAll(ElementId(), later, ElementId());
        // The five transactions of this pass are undone so that the same two benches can be put
        // into the next kind of container.
        for (int i = 0; i < 5; ++i)
            doc.getTransactions().undo();
    }
}

// The wall can't be moved alone. The attempt must not cause it to be updated before its sign.
TEST_F(RepeatedStoreysTest, GroupsChangeTheirOptionAndPhaseAsAWhole) {
    ElementId wall, option, later;
    ElementGroup* group = nullptr;
    must([&] { wall = addWall({0, 0, 0}, {10, 0, 0}, layers)->getId(); });
    must([&] {
        group = ElementGroup::create(&doc, {wall, Drawing::place(sockets, {5, 0.15, 2}, doc.getElement(wall))->getId()},
                                     "Sign");
        option = draw(new DesignOptionSet(&doc, "Signs"))->addOption("Sign")->getId(), later = addPhase(&doc);
    });
    const std::function<void()> changes[] = {[&] { group->setDesignOptionId(option); },
                                             [&] { group->setPhaseCreated_(later); },
                                             [&] { group->setPhaseDemolished_(later); }};
    for (const auto& work : changes) {
        // The group is not being edited, and the result of the attempt is not checked. What counts
        // is that the transaction ends well and that the change of the whole group succeeds after
        // it.
        must([&] { transformElements(&doc, {wall}, Trf::translation({1, 0, 0})); });
        must(work);
    }
}

// Needs a suite name of its own, since GoogleTest allows just one fixture class in a suite.
struct WatchingStoreysTest : LinkedProject {};

TEST_F(WatchingStoreysTest, LampCopiedFromALinkCanBePasted) {
    const FamilyInstance* lamp = other.place(other.addFixture("Lamp", FamHost::None), {4, 6, 0});
    addLink(Trf());
    // The lamp is copied out of the linked project into this one, and it is this copy that goes to
    // the clipboard.
    const FamilyInstance* watching = copy(lamp);
    ASSERT_TRUE(watching);
    Arr<ElementId> pasted;
    EXPECT_EQ(change([&] {
                  EXPECT_EQ(copyToClipboard(&doc, nullptr, {watching->getId()}), Err_Success);
                  PasteOptions options;
                  options.trf = Trf::translation({3, 0, 0});
                  EXPECT_EQ(pasteFromClipboard(&doc, nullptr, options, &pasted), Err_Success);
              }),
              Err_Success);
    // One lamp was copied, so just one element may result. Nothing from the link may come along
    // with it.
    EXPECT_EQ(pasted.size(), 1);
}

// Otherwise it would be high above the lower slab, and follow that.
TEST_F(RepeatedStoreysTest, SocketCopiedUpstairsAttachesToTheSlabThere) {
    const Floor *slab = drawSlab(floor), *above = drawSlab(upper);
    Instance* socket = nullptr;
    must([&] { socket = Drawing::place(sockets, {5, 5, 0}, slab); });
    const auto* copy = find<FamilyInstance>(paste({socket->getId()}, upper));
    ASSERT_TRUE(copy);
    // The slab upstairs is not pasted along but was there before. The copy has to be attached to
    // it although its original is attached to the lower slab.
    EXPECT_EQ(copy->getWorkPlaneRefId(), above->getId());
    ElementGroup *group = makeGroup({socket->getId(), place(bench, {5, 7, 0})->getId()}), *second = nullptr;
    // Placing a group must find the same slab as pasting does, even with a shift of 2 aside.
    must([&] { second = group->place(Trf::translation({2, 0, 10})); });
    const auto* twin = doc.getElementAs<FamilyInstance>(twinOf(socket->getId(), group, second));
    EXPECT_EQ(twin->getWorkPlaneRefId(), above->getId());
    expectAt(twin, {7, 5, 10});
}

// A wall through two storeys has a window in each. It is repeated where only the wall has a level.
TEST_F(RepeatedStoreysTest, WindowsInTallWallsBelongToTheirOwnStorey) {
    const FamilySymbol* type = addInsertFamily("Window", OST_Windows, {-1, 0, 0}, {1, 0, 3});
    VWall* wall = nullptr;
    FamilyInstance *low = nullptr, *high = nullptr;
    // The wall is 20 high and starts at the floor, so it passes `upper` at 10.
    must([&] { wall = addWall({0, 0, 0}, {20, 0, 0}, layers, 20); });
    must([&] {
        low = asKindOf<FamilyInstance>(Drawing::place(type, {5, 0, 0}, wall));
        high = asKindOf<FamilyInstance>(Drawing::place(type, {5, 0, 10}, wall));
    });
    EXPECT_EQ(low->getAssocLevelId(), floor->getId());
    EXPECT_EQ(high->getAssocLevelId(), upper->getId());
    // The wall stands on the floor and stays. The upper window must rise with its own level from
    // 10 to 11, and the lower one must not move.
    must([&] { move(upper, {0, 0, 1}); });
    EXPECT_NEAR(lowOf(low->getId()), 0, 1e-6);
    EXPECT_NEAR(lowOf(high->getId()), 11, 1e-6);

    ElementGroup* copy = nullptr;
    must([&] {
        copy = ElementGroup::create(&doc, {wall->getId(), low->getId(), high->getId()}, "Front")
                   ->place(Trf::translation({0, 9, 20}));
    });
    // Heights are rounded to whole numbers, so tiny deviations can't add entries to the set.
    kvo::Set<int> heights;
    for (const auto& [index, id] : copy->getMembers())
        if (doc.getElementAs<FamilyInstance>(id))
            heights.insert(int(std::lround(lowOf(id))));
    // The group rises by 20. The lower window gets to 20 and the upper one from 11 to 31, where
    // there is no level that it could be matched with.
    EXPECT_EQ(heights, (kvo::Set<int>{20, 31}));

    const FamilyInstance* sign = nullptr;
    must([&] { sign = asKindOf<FamilyInstance>(Drawing::place(sockets, {9, 0.15, 14}, wall)); });
    // The first pass checks that both belong to `upper` and then deletes that level. The second
    // pass expects both to be still there, in the wall, and to belong to the floor now.
    for (const Level* level : {upper, floor}) {
        EXPECT_EQ(high->getAssocLevelId(), level->getId());
        EXPECT_EQ(sign->getParameterValue(SCHEDULE_LEVEL_PARAM)->asElementId(), level->getId());
        if (level == upper)
            must([&] { doc.deleteElementAndChildren(upper->getId()); });
    }
}

// The upper flat has no gallery, so the order of the levels doesn't show which of them correspond.
TEST_F(RepeatedStoreysTest, ColumnsOfACopyStillReachTheirLevelBesideAGallery) {
    const ElementId posts = ColumnFamily{.width = 0.5}.load(&doc)->getId();
    ElementId post;
    must([&] {
        // This is a second level at the height of the floor. The post stands on it, so its foot
        // can't be matched by height alone, and the gallery at 5 lies between its two levels.
        const Level* ground = addLevel(0);
        addLevel(5);
        post = ColumnFamily::place(this, doc.getElementAs<FamilySymbol>(posts), {6, 3, 0}, ground, upper)->getId();
    });
    ElementGroup *group = makeGroup({post}), *above = nullptr;
    must([&] { above = group->place(Trf::translation({0, 0, 10})); });
    // The copy's post was placed from 10 to 20, and its upper end now has to follow to 22.
    must([&] { third->setElevation_(22); });
    modify(group, post, {1, 0, 0});
    Outline box;
    ASSERT_TRUE(doc.getElement(twinOf(post, group, above))->getBBox(&box));
    // The post is 0.5 wide and centred on its point: 6 + 1 - 0.25 = 6.75 shows that the edit has
    // reached the copy.
    EXPECT_NEAR(box.getMin().x, 6.75, 1e-6);
    EXPECT_NEAR(box.getMin().z, 10, 1e-6);
    EXPECT_NEAR(box.getMax().z, 22, 1e-6);
}

// The copies lose their walls, too, and their beams fall to the height that the row gives them.
TEST_F(RepeatedStoreysTest, TheLevelOfARepeatedStoreyCanBeDeletedAfterOthersWereRaised) {
    const FamilySymbol* beams = BeamFamily().load(&doc);
    Arr<ElementId> storey;
    const BaseArray* row = nullptr;
    must([&] {
        for (const double x : {0, 15})
            storey.push_back(addWall({x, 0, 0}, {x, 12, 0}, layers, 10)->getId());
    });
    // The beam lies at 10.6, above the level at 10, and is drawn after the walls. It is the third
    // element of each item in the row.
    must([&] { storey.push_back(Drawing::placeAlong(beams, {0, 6, 10.6}, {15, 6, 10.6})->getId()); });
    must([&] { row = BaseArray::create(&doc, storey, Trf::translation({0, 0, 10}), 3); });
    // The copies are no longer 10 apart from one another after this, so the levels and the spacing
    // of the row contradict each other when the floor is deleted.
    must([&] { upper->setElevation_(11.3), third->setElevation_(23); });
    must([&] { doc.deleteElementAndChildren(floor->getId()); });
    EXPECT_FALSE(doc.getElement(storey[0]));
    // The original walls go with their level, and their copies go from the row as well. Of the
    // three elements of the last item, the beam is the one that remains.
    EXPECT_EQ(row->getMember(2).size(), 1u);
}

}  // namespace
