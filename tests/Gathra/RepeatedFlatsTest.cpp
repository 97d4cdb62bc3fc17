// Flats are groups on several storeys, and rooms are repeated in arrays. Whatever is changed in one of them or in the
// building, each twin must be in the position given by its group or array, on its local walls and storey.
#include "CurveDrivers/CurveDriverEnumerations.h"
#include "Ductory/MEPCurve.h"
#include "Formex/CurveTools.h"
#include "Formex/Plane.h"
#include "Gathra/ElementGroup.h"
#include "Kernova/Curves/AutoJoin.h"
#include "Kernova/Curves/CurveDriver.h"
#include "Kernova/Curves/Joins.h"
#include "Kernova/Datums/Grid.h"
#include "Kernova/Datums/SketchPlane.h"
#include "Kernova/Datums/WorkPlaneInterface.h"
#include "Kernova/Dimensions/LinearConstraint.h"
#include "Kernova/Forms/Opening.h"
#include "Kernova/Instances/InstanceParams.h"
#include "Kitwise/Assembly.h"
#include "Mullara/CurtainGridLine.h"
#include "Mullara/CurtainHostAttr.h"
#include "Ostrel/Outline.h"
#include "Replico/BaseArray.h"
#include "Stepwell/BaseRailingSym.h"
#include "Stepwell/Railing.h"
#include "TovelDB/Copying/CopyElementsInPlace.h"
#include "TovelDB/DLLAccess_Tarnhold.h"
#include "TovelDB/Document/AtomType.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Document/ElementTable.h"
#include "TovelDB/Document/FormParamIds.h"
#include "TovelDB/Families/FamilyBase.h"
#include "TovelDB/Helpers/DeletePicks.h"
#include "TovelDB/Helpers/EarlierCalls.h"
#include "TovelDB/Helpers/GroupHelper.h"
#include "TovelDB/Helpers/MoveHelper.h"
#include "TovelDB/Helpers/MovedTogether.h"
#include "TovelDB/Helpers/SplitHelper.h"
#include "TovelDB/Parameters/FamilyParams.h"
#include "TovelDB/Parameters/ParameterValue.h"
#include "TovelDB/Parameters/UnitsElem.h"
#include "TovelDB/Pasting/PasteClipboard.h"
#include "TovelDB/Project/DesignOptionMgr.h"
#include "TovelDB/Regeneration/RegenHelper.h"
#include "TovelDB/Regeneration/RegenStepRepository.h"
#include "TovelDB/Transactions/DocFailures.h"
#include "TovelDB/Views/DBView.h"
#include "Trussel/BeamSystem.h"
#include "Trussel/Truss.h"
#include "Zonara/RoomElem.h"
#include "tests/Instances/FurnishedProject.h"
#include "tests/support/BeamFamily.h"
#include "tests/support/ColumnFamily.h"
#include "tests/support/OldDocument.h"
#include "tests/support/TrussFamily.h"

#include <functional>
#include <map>
#include <numbers>

namespace {

// Each test groups some elements as `first`, places a copy as `second`, changes one flat in a
// transaction and then looks up the matching elements in the other one to compare places, sizes or
// volumes. `modify` edits whatever `first` points to and `twinOf` maps from `first` to `second`,
// so both fields must be set before these helpers are called, and a test that wants to edit the
// copy through them swaps the two pointers. The helpers for boxes and counts read the document as
// the last transaction left it.
struct RepeatedFlatsTest : FurnishedProject {
    ElementGroup *first = nullptr, *second = nullptr;

    // Runs `work` through `change` and expects it to succeed, with the document's refusal as the
    // message. A failed ASSERT returns from this helper alone, not from the test that called it,
    // so the lines after a `must` still run and may meet pointers that were not set.
    template <class Work>
    void must(Work work) {
        ASSERT_EQ(change(work), Err_Success) << doc.getFailures()->getRefusal().c_str();
    }
    // Walls drawn here are 0.3 thick, so their faces lie 0.15 on either side of the line. Numbers
    // such as 0.15, 10.15 or 20.85 in the tests come from this half thickness, and 0.3 is also a
    // factor in the expected volumes.
    VWall* drawWall(const XYZ& from, const XYZ& to) {
        VWall* wall = nullptr;
        must([&] { wall = addWall(from, to, addLayers(0.3)); });
        return wall;
    }
    // The block starts at the family's origin, so the low corner of an unrotated bench is the
    // point where it was placed. Tests rely on this when they compare `lowOf` with an insertion
    // point. It is 2 wide, 1 deep and 1 high.
    FamilySymbol* addBench() {
        return addFamily("Bench", OST_Furniture, [&](Family*) { addBlock({0, 0, 0}, {2, 1, 1}); });
    }
    FamilySymbol* addDesk() { return addStretchedFamily("Desk", OST_Furniture); }
    // Members of two groups of one type correspond by index, not by id: the id is turned into an
    // index in `first`, and this index into an id in `second`. The result is null if the second
    // flat has lost that member, which some tests check on purpose, so others must not call this
    // for a member that may be gone.
    template <class T>
    T* twinOf(const T* member) const {
        return doc.getElementAs<T>(
            second->getGroupHelper()->getMemberIdFromIndex(first->getGroupHelper()->getMemberIndex(member->getId())));
    }
    // Opens `first`, runs the work and finishes the group within one transaction, so the other
    // groups of the type are already updated when the caller looks at them. To edit another group,
    // a test either swaps `first` and `second` or calls `beginModification` and
    // `finishModification` itself.
    template <class Work>
    void modify(Work work) {
        EXPECT_EQ(change([&] {
                      first->beginModification();
                      work();
                      EXPECT_EQ(first->finishModification(), Err_Success);
                  }),
                  Err_Success);
    }
    // Returns an id instead of a pointer, and leaves `second` as it is, so that a test can have a
    // third flat next to the two that `twinOf` compares.
    ElementId addCopy(ElementGroup* group, const XYZ& way) {
        ElementId id;
        must([&] { id = group->place(Trf::translation(way))->getId(); });
        return id;
    }
    // Three benches from (1, 2, 0), each 3 further along, in both flats.
    const BaseArray* repeatFlatWithRow() {
        // The group is given the bench and the row, not the other two benches. They come in
        // through the row, which is what the tests that use this rely on when they look for the
        // twins of row members.
        const ElementId bench = place(addBench(), {1, 2, 0})->getId();
        const BaseArray* row = nullptr;
        must([&] { row = BaseArray::create(&doc, {bench}, Trf::translation({3, 0, 0}), 3); });
        must([&] {
            first = ElementGroup::create(&doc, {bench, row->getId()}, "Flat");
            second = first->place(Trf::translation({0, 20, 0}));
        });
        return row;
    }
    // A missing element or one without a box is reported as a failure, but the test goes on with
    // an empty outline, so further failures after this one may just be its consequences.
    static Outline boxOf(const Element* element) {
        Outline box;
        EXPECT_TRUE(element && element->getBBox(&box));
        return box;
    }
    static XYZ lowOf(const Element* element) { return boxOf(element).getMin(); }
    // This is the extent along the x axis, so it equals a length only for elements drawn along x.
    // Tests that use it for walls and beams draw them in that direction.
    static double widthOf(const Element* element) { return boxOf(element).getMax().x - lowOf(element).x; }
    // Counts the family instances of the whole document, grouped or not. A test that expects a
    // total must therefore include the originals, the members of rows and whatever it has placed
    // outside the groups.
    size_t countPlaced() const { return doc.getElementTable().getIds(FamilyInstance::s_GetARunTimeClass()).size(); }
};

// Groups with the same name may have changed since then or, in another project, be different ones.
TEST_F(RepeatedFlatsTest, PastedGroupsKeepTheMembersThatWereCopied) {
    ADocument other;
    World::changeIn(&other, [&] {
        initStyleSettings(&other, UnitSystem::Metric);
        Drawing(&other).addLevel(0);
    });
    const FamilySymbol* bench = addBench();
    const Element *near = nullptr, *far = nullptr;
    must([&] {
        near = Drawing::place(bench, {0, 0, 0}), far = Drawing::place(bench, {5, 0, 0});
        first = ElementGroup::create(&doc, {near->getId(), far->getId()}, "Flat");
    });
    // Returns the first group among the pasted elements, since a paste also yields the members. It
    // takes the target document as a parameter because the same clipboard is pasted into both
    // projects.
    const auto paste = [](ADocument* to) {
        Arr<ElementId> pasted;
        World::changeIn(to, [&] { EXPECT_EQ(pasteFromClipboard(to, nullptr, {}, &pasted), Err_Success); });
        for (const ElementId id : pasted)
            if (auto* group = to->getElementAs<ElementGroup>(id))
                return group;
        // Looking up an invalid id gives a null pointer of the same type as the return above. A
        // plain `nullptr` would not compile here, because both returns of a lambda without a
        // declared result must have one type.
        return to->getElementAs<ElementGroup>(ElementId());
    };
    const auto copy = [this](const Element* element) {
        EXPECT_EQ(copyToClipboard(&doc, nullptr, {element->getId()}), Err_Success);
    };
    // Works on the group's own document, so it also serves the second project, where `modify`
    // can't be used. Each call moves the first member by 3 along y, so two calls on the same group
    // put it at y = 6.
    const auto moveMember = [](ElementGroup* group) {
        World::changeIn(group->getDocument(), [&] {
            group->beginModification();
            move(group->getDocument()->getElement(group->getMembers().begin()->second), {0, 3, 0});
            EXPECT_EQ(group->finishModification(), Err_Success);
        });
    };

    // The clipboard holds benches at y = 0. `same` is pasted while the type is unchanged and
    // shares it. After the first move the type has its bench at y = 3, so the next two pastes get
    // a type of their own, with the bench still at 0. After the second move, `same` has followed
    // to 6 and `old` is still at 0.
    copy(first);
    const ElementGroup* same = paste(&doc);
    EXPECT_EQ(same->getTypeId(), first->getTypeId());
    moveMember(first);
    const ElementGroup *old = paste(&doc), *next = paste(&doc);
    // The second of these two pastes finds the type that the first one has just made, so there is
    // one message for both and they share one type.
    EXPECT_EQ(doc.getFailures()->getShown().size(), 1u);
    EXPECT_NE(old->getTypeId(), first->getTypeId());
    EXPECT_EQ(old->getTypeId(), next->getTypeId());
    moveMember(first);
    EXPECT_NEAR(lowOf(doc.getElement(old->getMembers().begin()->second)).y, 0, 1e-9);
    EXPECT_NEAR(lowOf(doc.getElement(same->getMembers().begin()->second)).y, 6, 1e-9);

    Arr<ElementId> benches;
    // A single bench is carried over to the other project first, so that a group named "Flat" with
    // different content can be made there. The group pasted next has two members at y = 6, and
    // editing the local "Flat" must not move them.
    must([&] { near = Drawing::place(bench, {50, 0, 0}); });
    copy(near);
    ElementGroup* theirs = nullptr;
    World::changeIn(&other, [&] {
        EXPECT_EQ(pasteFromClipboard(&other, nullptr, {}, &benches), Err_Success);
        theirs = ElementGroup::create(&other, benches, "Flat");
    });
    copy(first);
    const ElementGroup* pasted = paste(&other);
    moveMember(theirs);
    ASSERT_EQ(pasted->getMembers().size(), 2u);
    EXPECT_NEAR(lowOf(other.getElement(pasted->getMembers().begin()->second)).y, 6, 1e-9);

    ElementGroup* single = nullptr;
    must([&] { single = ElementGroup::create(&doc, {near->getId()}, "Bench"); });
    copy(single);
    // The number of members changes after the copy, while the copied bench stays where it was. The
    // comparison with the clipboard must notice this, too, and not only members that have moved.
    must([&] { EXPECT_TRUE(single->addMember(Drawing::place(bench, {55, 0, 0})->getId())); });
    EXPECT_NE(paste(&doc)->getTypeId(), single->getTypeId());
    // The clipboard is not part of one document, as the pastes into two projects above show. It is
    // emptied so that nothing copied here is left for whatever runs next.
    clearClipboards();
}

// Otherwise each group would contain another one.
TEST_F(RepeatedFlatsTest, ACopyOfAnOpenGroupIsPastedOutsideIt) {
    const FamilyInstance* bench = place(addBench(), {1, 1, 0});
    must([&] { first = ElementGroup::create(&doc, {bench->getId()}, "Flat"); });
    must([&] {
        first->beginModification();
        PasteOptions options;
        options.trf = Trf::translation({0, 10, 0});
        EXPECT_EQ(copyToClipboard(&doc, nullptr, {first->getId()}), Err_Success);
        EXPECT_EQ(pasteFromClipboard(&doc, nullptr, options), Err_Success);
        EXPECT_EQ(first->finishModification(), Err_Success);
    });
    clearClipboards();
    EXPECT_EQ(countPlaced(), 2u);
}

// The first transaction ends with the group still open, so this state has to be saved with the
// document. After reopening, the group is finished without beginning again, and the twin must then
// get the change made before saving: the bench goes from x = 1 to 4, and its twin is 20 further
// along y, at (4, 21, 0).
TEST_F(RepeatedFlatsTest, ModificationsCanBeFinishedAfterReopening) {
    FamilyInstance* bench = place(addBench(), {1, 1, 0});
    must([&] {
        first = ElementGroup::create(&doc, {bench->getId()}, "Flat");
        second = first->place(Trf::translation({0, 20, 0}));
    });
    must([&] {
        EXPECT_EQ(first->beginModification(), Err_Success);
        move(bench, {3, 0, 0});
    });
    const Owner<ADocument> opened = reopen();
    auto* group = opened->getElementAs<ElementGroup>(first->getId());
    EXPECT_EQ(World::changeIn(opened.get(), [&] { EXPECT_EQ(group->finishModification(), Err_Success); }), Err_Success);
    // `first`, `second` and `bench` belong to the document that was saved. They supply the ids
    // here, and `in` gives the element of the reopened document, where the twin was updated.
    expectAt(in(*opened, twinOf(bench)), {4, 21, 0});
}

// The second flat is placed 10 higher and so belongs to the level there. When that level is raised
// to 11, the flat must rise with it, and a later change to the lower flat must not put it back to
// the distance of 10 at which it was placed.
TEST_F(RepeatedFlatsTest, GroupedFlatMovesWithItsLevel) {
    const ElementId columnType = ColumnFamily().load(&doc)->getId();
    const FamilySymbol* benchType = addBench();
    FamilyInstance* bench = place(benchType, {1, 2, 0});
    VWall* wall = drawWall({0, 0, 0}, {10, 0, 0});
    Level* upper = nullptr;
    Element *slab = nullptr, *column = nullptr;
    ElementGroup* podium = nullptr;
    must([&] {
        // The column reaches from the lowest level to the one at 10. The level at 20 gives the
        // copy one storey up a level for its top as well.
        upper = addLevel(10), addLevel(20);
        slab = addSlab({0, 0, 0}, {9, 5, 0}, addLayers(0.2), floor);
        column = ColumnFamily::place(this, doc.getElementAs<FamilySymbol>(columnType), {8, 2, 0}, floor, upper);
        first = ElementGroup::create(&doc, {wall->getId(), bench->getId(), slab->getId(), column->getId()}, "Flat");
        second = first->place(Trf::translation({0, 0, 10}));
    });
    const FamilyInstance* stool = place(benchType, {30, 0, 0});
    // `place` returns the copy, so `podium` is the upper group while `stool` stays in the lower
    // one. The copy is then lifted by another 0.5, to cover a group that has an offset from its
    // level.
    must([&] { podium = ElementGroup::create(&doc, {stool->getId()}, "Stool")->place(Trf::translation({0, 0, 10})); });
    must([&] { EXPECT_EQ(transformElements(&doc, {podium->getId()}, Trf::translation({0, 0, 0.5})), Err_Success); });
    const auto expectAbove = [&](double rise, const char* when) {
        for (const Element* member : {static_cast<Element*>(wall), static_cast<Element*>(bench), slab, column})
            EXPECT_NEAR(lowOf(twinOf(member)).z - lowOf(member).z, rise, 1e-6)
                << when << ", " << member->debugGetClassName();
        // The lower stool stands at z = 0, so the height of its twin can be compared with the rise
        // directly. The 0.5 by which the podium was lifted must be kept in each of the three
        // states.
        EXPECT_NEAR(lowOf(doc.getElement(podium->getMembers().begin()->second)).z, rise + 0.5, 1e-6) << when;
    };
    expectAbove(10, "placed");
    must([&] { upper->setElevation_(11); });
    modify([&] { move(bench, {1, 0, 0}); });
    must([&] {
        // The variable `podium` holds the copy, so the original group is found through its member.
        // `modify` can't be used since it edits `first`.
        auto* group = doc.getElementAs<ElementGroup>(stool->getGroupId());
        group->beginModification();
        move(doc.getElement(stool->getId()), {1, 0, 0});
        group->finishModification();
    });
    expectAbove(11, "raised, and changed below");
    // Touching everything forces a full recomputation. It would show a position that had been
    // right just because it was left over from the last change, and not because it follows from
    // the level and the group.
    must([&] { markAllAtomsTouched(&doc); });
    expectAbove(11, "computed anew");
}

// Walls are placed on levels, so the copies could end up inside the originals.
TEST_F(RepeatedFlatsTest, PastedFlatIncludesItsSlab) {
    const VWall* wall = drawWall({0, 0, 0}, {10, 0, 0});
    const Element* slab = nullptr;
    must([&] {
        slab = addSlab({0, 0, 0}, {9, 5, 0}, addLayers(0.2), floor);
        first = ElementGroup::create(&doc, {wall->getId(), slab->getId()}, "Flat");
    });
    Trf mirror, turn;
    mirror.setMirrorTrf({0, -6, 0}, {0, 1, 0});
    turn.setToRotationAtPoint({0, -6, 0}, {0, 0, 1}, std::numbers::pi);
    for (const Trf& way : {Trf::translation({3, -21, 0}), mirror, turn}) {
        must([&] {
            PasteOptions options;
            options.trf = way;
            Arr<ElementId> pasted;
            EXPECT_EQ(copyToClipboard(&doc, nullptr, {first->getId()}), Err_Success);
            EXPECT_EQ(pasteFromClipboard(&doc, nullptr, options, &pasted), Err_Success);
            // `second` is set to the pasted group so that `twinOf` can be used to find the
            // counterparts of the wall and the slab, just as for a group that was placed.
            for (const ElementId id : pasted)
                if (auto* group = doc.getElementAs<ElementGroup>(id))
                    second = group;
        });
        clearClipboards();
        ASSERT_TRUE(second);
        for (const Element* member : {static_cast<const Element*>(wall), slab}) {
            Outline due = boxOf(member);
            due.transform(way);
            EXPECT_LT(vecDist(boxOf(twinOf(member)).getCenter(), due.getCenter()), 1e-6)
                << member->debugGetClassName() << ' ' << way.getOrigin().y;
        }
    }
}

TEST_F(RepeatedFlatsTest, ChangingAMembersTypeUpdatesAllCopies) {
    FamilyInstance* seat = place(addBench(), {1, 2, 0});
    const FamilySymbol* stool = addFamily("Stool", OST_Furniture, [&](Family*) { addBlock({0, 0, 0}, {0.5, 0.5, 1}); });
    must([&] {
        first = ElementGroup::create(&doc, {seat->getId()}, "Flat");
        second = first->place(Trf::translation({5, 0, 0}));
    });
    // The bench is 2 wide and the stool 0.5, so the width of the twin shows which type it has
    // after the group is finished.
    modify([&] { EXPECT_EQ(Drawing::changeType(seat, stool->getId()), Err_Success); });
    EXPECT_NEAR(widthOf(twinOf(seat)), 0.5, 1e-6);
}

// Its floor stays as it is, so there is nothing to warn about, as without a group.
TEST_F(RepeatedFlatsTest, MovingAGroupedWallWithItsDoorDoesNotWarn) {
    const FamilySymbol* door = addInsertFamily("Door", OST_Doors, {-0.5, 0, 0}, {0.5, 0, 2});
    VWall* wall = drawWall({0, 0, 0}, {10, 0, 0});
    const FamilyInstance* placed = placeIn(door, {5, 0, 0}, wall);
    must([&] {
        const Floor* slab = addSlab({0, 0, 0}, {10, 6, 0}, addLayers(0.3), floor);
        first = ElementGroup::create(&doc, {wall->getId(), placed->getId(), slab->getId()}, "Flat");
        second = first->place(Trf::translation({0, 20, 0}));
    });
    // Whatever was reported while the flat was drawn is dropped, so the check below sees the
    // messages of the move alone.
    doc.getFailures()->clearShown();
    modify([&] { move(wall, {0, -3, 0}); });
    EXPECT_TRUE(doc.getFailures()->getShown().empty());
    // The door isn't moved itself but goes with its wall, by -3. In the copy, this is 20 - 3 = 17.
    EXPECT_NEAR(twinOf(placed)->getTrf().getOrigin().y, 17, 1e-9);
}

// The window is moved in the second flat, and the original must follow, so this covers the
// direction from the copy to the original. The expected host is the wall in the first flat that
// corresponds to the one chosen in the second, not that wall itself.
TEST_F(RepeatedFlatsTest, MovingAGroupedWindowToAnotherWallDoesNotWarn) {
    const XYZ corners[] = {{0, 0, 0}, {20, 0, 0}, {20, 15, 0}, {0, 15, 0}};
    std::vector<VWall*> walls;
    // The modulo leads the last wall back to the first corner, so the four walls enclose a
    // rectangle of 20 by 15.
    for (const int i : {0, 1, 2, 3})
        walls.push_back(drawWall(corners[i], corners[(i + 1) % 4]));
    const FamilySymbol* type = addInsertFamily("Window", OST_Windows, {-0.5, 0, 0}, {0.5, 0, 1});
    const FamilyInstance* window = placeIn(type, {10, 0, 1}, walls[0]);
    must([&] {
        first = ElementGroup::create(
            &doc, {walls[0]->getId(), walls[1]->getId(), walls[2]->getId(), walls[3]->getId(), window->getId()},
            "Flat");
        second = first->place(Trf::translation({10, 60, 0}));
    });
    for (const int i : {1, 2, 3}) {
        must([&] {
            second->beginModification();
            twinOf(window)->changeHost(twinOf(walls[i])->getId(), 7);
            EXPECT_EQ(second->finishModification(), Err_Success);
        });
        EXPECT_EQ(doc.getFailures()->getShown().size(), 0) << i;
        EXPECT_EQ(window->getHostElem(), walls[i]);
    }
}

// A copy 5 above the wall would be on a storey for which no level exists. Placing a group, making
// an array and moving a group are three separate ways to get there, and each must make its
// transaction fail with the same explanation.
TEST_F(RepeatedFlatsTest, WallsCannotBeRepeatedWithoutALevel) {
    const VWall* wall = drawWall({0, 0, 0}, {10, 0, 0});
    const Trf way = Trf::translation({0, 0, 5});
    const std::function<void()> ways[] = {
        [&] { EXPECT_FALSE(ElementGroup::create(&doc, {wall->getId()}, "Wall")->place(way)); },
        [&] { EXPECT_FALSE(BaseArray::create(&doc, {wall->getId()}, way, 2)); },
        [&] { ElementGroup::create(&doc, {wall->getId()}, "Wall")->transformGroup(way, nullptr); }};
    // Each way runs in a transaction of its own that is expected to be refused. All three begin
    // with the same wall, so a group made in one of them must not remain for the next.
    for (const auto& work : ways) {
        EXPECT_NE(change(work), Err_Success);
        EXPECT_TRUE(doc.getFailures()->getRefusal().contains("Walls need a level"));
    }
}

// A view, a wall type, a family symbol, its family and the units belong to the whole project and
// not to a place in it. Grouping, arraying and adding them to a group must all be declined by a
// null or false result, while the transaction around these calls still succeeds.
TEST_F(RepeatedFlatsTest, ProjectWideElementsCannotBeGroupedOrArrayed) {
    const FamilySymbol* bench = addBench();
    ElementId view, layers, wall;
    must([&] {
        view = draw(new DBViewPlan(&doc, ElementId(), floor->getId()))->getId();
        layers = addLayers(0.3);
        wall = addWall({0, 0, 0}, {10, 0, 0}, layers)->getId();
    });
    const Arr<ElementId> shared{view, layers, bench->getId(), bench->getSymbolFamilyId(),
                                doc.getElementTable().getIds(UnitsElem::s_GetARunTimeClass())[0]};
    must([&] {
        for (const ElementId id : shared) {
            EXPECT_FALSE(ElementGroup::create(&doc, {wall, id}, "Flat")) << doc.getElement(id)->getClassName();
            EXPECT_FALSE(BaseArray::create(&doc, {wall, id}, Trf::translation({0, 5, 0}), 2));
        }
        // The wall can be grouped by itself, which shows that the failures above were due to the
        // other element. The group also serves to check `addMember`, which must decline the same
        // elements.
        ElementGroup* group = ElementGroup::create(&doc, {wall}, "Flat");
        ASSERT_TRUE(group);
        for (const ElementId id : shared)
            EXPECT_FALSE(group->addMember(id)) << doc.getElement(id)->getClassName();
        EXPECT_FALSE(
            DLLAccess_Tarnhold::getInstance()->isHostWithoutHostedMembers(doc.getElement(wall), group->getId()));
    });
}

TEST_F(RepeatedFlatsTest, ArrayOfGroupsInsideAGroupKeepsItsMembers) {
    const FamilyInstance* bench = place(addBench(), {1, 1, 0});
    BaseArray* row = nullptr;
    must([&] { first = ElementGroup::create(&doc, {bench->getId()}, "One"); });
    must([&] { row = BaseArray::create(&doc, {first->getId()}, Trf::translation({0, 10, 0}), 2); });
    // The id of the bench in the second group of the row is noted before the outer group is made.
    // Finding it again afterwards shows that the member was kept and not replaced by a new
    // element.
    const ElementId next = doc.getElementAs<ElementGroup>(row->getMember(1)[0])->getMembers().begin()->second;
    must([&] {
        ElementGroup::create(&doc, {first->getId(), row->getMember(1)[0], row->getId()}, "Both")
            ->place(Trf::translation({20, 0, 0}));
    });
    EXPECT_TRUE(doc.getElement(next));
    modify([&] { move(doc.getElement(bench->getId()), {0.5, 0, 0}); });
    // Two groups of one bench each, and the same two in the copy of the outer group, make four. A
    // row that repeated its members once more inside the outer group would give a higher number.
    EXPECT_EQ(countPlaced(), 4u);
}

// The group is given both benches but not the row. It must take in the row itself, or else the new
// count would apply in one group only: three benches in each of the two groups make six.
TEST_F(RepeatedFlatsTest, GroupWithAllMembersOfARowIncludesTheRow) {
    const FamilyInstance* bench = place(addBench(), {1, 1, 0});
    BaseArray* row = nullptr;
    must([&] {
        row = BaseArray::create(&doc, {bench->getId()}, Trf::translation({0, 3, 0}), 2);
        first = ElementGroup::create(&doc, {bench->getId(), row->getMember(1)[0]}, "Benches");
        second = first->place(Trf::translation({20, 0, 0}));
    });
    modify([&] { EXPECT_EQ(row->setCount(3), Err_Success); });
    EXPECT_EQ(countPlaced(), 6u);
}

// The row is made while the group is open, and only its second bench is added explicitly. When the
// group is finished, the row must belong to it and be repeated, so that the later change to three
// gives 3 + 3 = 6 benches.
TEST_F(RepeatedFlatsTest, RowsDrawnInAnOpenGroupBelongToIt) {
    const FamilyInstance* bench = place(addBench(), {1, 1, 0});
    BaseArray* row = nullptr;
    must([&] {
        first = ElementGroup::create(&doc, {bench->getId()}, "Benches");
        second = first->place(Trf::translation({20, 0, 0}));
    });
    modify([&] {
        row = BaseArray::create(&doc, {bench->getId()}, Trf::translation({0, 3, 0}), 2);
        EXPECT_TRUE(first->addMember(row->getMember(1)[0]));
    });
    modify([&] { EXPECT_EQ(row->setCount(3), Err_Success); });
    EXPECT_EQ(countPlaced(), 6u);
}

// One bench is deleted from the second group, first the one that begins the row and then the
// middle one. The first group must keep its three benches, and the third bench of the second group
// must still follow them.
TEST_F(RepeatedFlatsTest, ARowKeepsTheMembersThatAnotherGroupHasLost) {
    const FamilySymbol* type = addBench();
    for (const int lost : {0, 1}) {
        const double y = 20 * lost;
        // The two passes are 20 apart along y, so their benches don't get in each other's way. The
        // row runs along y with steps of 3, and the second group is 20 further along x.
        FamilyInstance* bench = place(type, {1, y, 0});
        BaseArray* row = nullptr;
        must([&] {
            row = BaseArray::create(&doc, {bench->getId()}, Trf::translation({0, 3, 0}), 3);
            first = ElementGroup::create(&doc, {bench->getId(), row->getMember(1)[0], row->getMember(2)[0]}, "Benches");
            second = first->place(Trf::translation({20, 0, 0}));
        });
        const auto getBench = [&](int i) { return doc.getElementAs<FamilyInstance>(row->getMember(i)[0]); };
        const FamilyInstance* last = twinOf(getBench(2));
        must([&] { doc.deleteElementAndChildren(twinOf(getBench(lost))->getId()); });
        modify([&] { move(bench, {1, 0, 0}); });
        // Moving the bench by 1 puts the row at x = 2 and the remaining twin at 21 + 1 = 22. Then
        // the whole first group is moved by 2, so the row is found at x = 4 in the second pass
        // while the twin stays at 22: moving a group as a whole doesn't concern the other one.
        for (const double x : {2, 4}) {
            for (const int i : {0, 1, 2})
                expectAt(getBench(i), {x, y + 3 * i, 0});
            expectAt(last, {22, y + 6, 0});
            must([&] { move(first, {2, 0, 0}); });
        }
        EXPECT_FALSE(twinOf(getBench(lost)));
    }
}

TEST_F(RepeatedFlatsTest, ArrayedWallsCopyOpeningsOfTheFirst) {
    const VWall* wall = drawWall({0, 0, 0}, {10, 0, 0});
    const double whole = volumeOfAll(wall);
    const auto cut = [&](double x) {  // 1 x 1 x 0.3
        Opening* hole = nullptr;
        must([&] {
            hole = Opening::create(
                &doc, wall->getId(),
                addSketch(addSketchPlane(addPlane(1, 0)), {{x, 0, 0}, {x + 1, 0, 0}, {x + 1, 0, 1}, {x, 0, 1}}));
        });
        return hole->getId();
    };
    BaseArray* row = nullptr;
    // `numbers` has one entry for each wall of the row, in order. Its size is checked first, since
    // the walls are then read by index.
    const auto expectGaps = [&](const std::vector<int>& numbers) {
        ASSERT_EQ(row->getCount(), static_cast<int>(numbers.size()));
        for (int i = 0; i < row->getCount(); ++i)
            EXPECT_NEAR(volumeOfAll(doc.getElement(row->getMember(i)[0])), whole - 0.3 * numbers[i], 1e-9) << i;
    };
    // This is the id of the first opening and hides the group pointer of the same name. It is kept
    // to delete this opening from the first wall at the end.
    const ElementId first = cut(2);
    must([&] { row = BaseArray::create(&doc, {wall->getId()}, Trf::translation({0, 5, 0}), 3); });
    expectGaps({1, 1, 1});
    cut(5);
    expectGaps({2, 2, 2});
    // The third wall now has one opening fewer than the others. The next steps must not restore
    // it: the wall added by the count of four copies the first one and has two, and after the cut
    // at x = 8 the walls have 3, 3, 2 and 3.
    must([&] { doc.deleteElementAndChildren(doc.getElementAs<VWall>(row->getMember(2)[0])->findInserts()[0]); });
    expectGaps({2, 2, 1});
    must([&] { row->setCount(4); });
    cut(8);
    expectGaps({3, 3, 2, 3});
    // The first wall loses one of its three openings, and so do the copies that have its
    // counterpart. The third wall had already lost that one, so it keeps its two, and all walls
    // end with two.
    must([&] { doc.deleteElementAndChildren(first); });
    expectGaps({2, 2, 2, 2});
}

// Each shower has a partition, either on its own or in a group with other elements.
TEST_F(RepeatedFlatsTest, NewArrayMembersJoinTheFirstOnesWall) {
    for (const bool isGrouped : {false, true}) {
        VWall *wall = drawWall({0, 0, 0}, {0, 40, 0}), *partition = drawWall({0, 5, 0}, {4, 5, 0});
        must([&] { autoJoin(&doc, true, {}); });
        BaseArray* row = nullptr;
        must([&] {
            const ElementId repeated =
                isGrouped ? ElementGroup::create(&doc, {partition->getId()}, "Cubicle")->getId() : partition->getId();
            row = BaseArray::create(&doc, {repeated}, Trf::translation({0, 5, 0}), 2);
        });
        must([&] { EXPECT_EQ(row->setCount(4), Err_Success); });
        must([&] { move(wall, {-2, 0, 0}); });
        // In the second pass, the row repeats groups, so its fourth member is a group and the wall
        // has to be looked for among that group's members. In the first pass, the set holds the
        // wall itself.
        const kvo::Set<ElementId> all = withMembersOfGroups(&doc, {row->getMember(3)[0]});
        const double lengthOfFirst = widthOf(partition);
        for (const ElementId id : all)
            if (const auto* last = doc.getElementAs<VWall>(id)) {
                EXPECT_NEAR(widthOf(last), lengthOfFirst, 1e-9) << isGrouped;
            }
        EXPECT_NEAR(lengthOfFirst, 6, 1e-9);
        must([&] { doc.deleteElementsAndChildren(kvo::Set<ElementId>{wall->getId(), row->getId()}); });
    }
}

// Each cubicle has a partition, and a panel in front that extends to the next partition.
TEST_F(RepeatedFlatsTest, PanelsStayJoinedToRepeatedPartitions) {
    Arr<ElementId> cubicle;
    // `cubicle` is captured by reference, because it is filled anew in each pass, after the table
    // of cases has been made. Its first id is the partition and its second one the panel.
    const auto pullPartition = [&] {
        Element* partition = doc.getElement(cubicle[0]);
        partition->getCurveDriverForWrite()->setLineEnd(partition, 1, {2, 5.8, 0});
    };
    const auto movePanel = [&] { move(doc.getElement(cubicle[1]), {0, 0.3, 0}); };
    const struct {
        std::function<void()> work;
        double length;  // of all walls
    } cases[] = {{pullPartition, 30 + 3 * 5.65 + 2 * 5.7 + 5.85}, {movePanel, 30 + 5.15 + 2 * 5 + 3 * 6}};
    for (const auto& [work, length] : cases)
        for (const bool isRow : {false, true}) {
            drawWall({0, 0, 0}, {30, 0, 0});
            cubicle = {drawWall({2, 0, 0}, {2, 5, 0})->getId(), drawWall({2, 5, 0}, {8, 5, 0})->getId()};
            const Trf next = Trf::translation({6, 0, 0});
            // The original walls are joined before they are repeated, so the joins of the copies
            // have to come from the group or the array itself.
            must([&] { autoJoin(&doc, true, {}); });
            must([&] {
                if (isRow)
                    BaseArray::create(&doc, cubicle, next, 3);
                else
                    (first = ElementGroup::create(&doc, cubicle, "Cubicle"))->place(next)->place(next);
            });
            // The members of a group can be changed while the group is open, but the first member
            // of an array can be changed directly.
            if (isRow)
                must(work);
            else
                modify(work);
            double volume = 0;
            kvo::Set<ElementId> all;
            for (const ElementId id : doc.getAllElementIds())
                if (const auto* wall = doc.getElementAs<VWall>(id); wall && !wall->isInAFamily()) {
                    volume += volumeOf(wall);
                    all.insert({id, wall->getGroupId()});
                }
            // The walls are 0.3 thick and 3 high, so the volume divided by 0.9 is the total length
            // from the table.
            EXPECT_NEAR(volume, 0.3 * 3 * length, 1e-6) << &work - &cases[0].work << isRow;
            // Walls that are in no group have put an invalid id into the set. It is removed so
            // that the deletion, which clears the ground for the next pass, gets ids of existing
            // elements.
            all.erase(ElementId());
            must([&] { doc.deleteElementsAndChildren(all); });
        }
}

// In arrays saved by older versions, only the first wall has openings, and this must not change.
TEST_F(RepeatedFlatsTest, OldArraysKeepOpeningsInTheFirstWallOnly) {
    const VWall* wall = drawWall({0, 0, 0}, {10, 0, 0});
    BaseArray* row = nullptr;
    must([&] { row = BaseArray::create(&doc, {wall->getId()}, Trf::translation({0, 5, 0}), 3); });
    {
        // Within this scope, the array doesn't take notice of the new opening, so the copies don't
        // get one. This gives the state in which an older version would have saved the row.
        const ADocument::LoadingScope unnoticed(&doc);
        Opening::create(&doc, wall->getId(),
                        addSketch(addSketchPlane(addPlane(1, 0)), {{2, 0, 0}, {3, 0, 0}, {3, 0, 1}, {2, 0, 1}}));
    }
    OldDocument old(doc, OldDocument::kLastNumber);
    ADocument* opened = old.open();
    ASSERT_TRUE(opened);
    // Changing the height makes the array update its copies in the opened document. Without a
    // change, the missing openings would prove nothing, since nothing would have been copied.
    ASSERT_EQ(World::changeIn(opened, [&] { opened->getElementAs<VWall>(wall->getId())->setHeight(4); }), Err_Success);
    for (int i = 0; i < 3; ++i)
        EXPECT_EQ(opened->getElementAs<VWall>(row->getMember(i)[0])->findInserts().size(), i == 0 ? 1 : 0) << i;
}

// A wall and the socket on its face are repeated by copying, by an array and by a group. In each
// case the new socket must refer to the new wall, and not to the original one, and must have the
// transform of the original multiplied by the one used for the copy.
TEST_F(RepeatedFlatsTest, CopiedSocketsAttachToTheirCopiedWall) {
    const FamilySymbol* type = addSocketFamily();
    Trf way;
    way.setToRotationAtPoint({0, 0, 0}, {0, 0, 1}, std::numbers::pi / 6);
    // The right factor is applied first: the wall is turned by 30 degrees about the origin and
    // then shifted by 30 along y. A rotation is included because a shift alone wouldn't show a
    // socket whose axes were left unturned.
    way = Trf::translation({0, 30, 0}) * way;
    for (const std::string how : {"copied", "in a row", "in a group"}) {
        const VWall* wall = drawWall({0, 0, 0}, {10, 0, 0});
        const FamilyInstance* socket = placeOn(type, wall, wall->getSideFaceId(0, true), {4, 0.15, 1}, {1, 0, 0});
        const Arr<ElementId> both{wall->getId(), socket->getId()};
        ElementId twin, twinWall;
        must([&] {
            if (how == "copied") {
                kvo::Map<ElementId, ElementId> copies;
                copyElementsInPlace(&doc, nullptr, both, &copies);
                twinWall = copies[both[0]], twin = copies[both[1]];
                // Both copies lie on their originals at first and are moved together in one call,
                // so wall and socket go through the same transform.
                transformElements(&doc, {twinWall, twin}, way);
            } else if (how == "in a row") {
                const BaseArray* row = BaseArray::create(&doc, both, way, 2);
                twinWall = row->getMember(1)[0], twin = row->getMember(1)[1];
            } else {
                first = ElementGroup::create(&doc, both, "Wall");
                second = first->place(way);
                twinWall = twinOf(wall)->getId(), twin = twinOf(socket)->getId();
            }
        });
        const auto* copy = doc.getElementAs<FamilyInstance>(twin);
        EXPECT_TRUE(copy->getTrf().isEqual(way * socket->getTrf(), 1e-6)) << how;
        EXPECT_EQ(copy->getWorkPlaneRefId(), twinWall) << how;
    }
    // `first` is the group from the last pass of the loop. Its first member may well be the wall,
    // for which this lookup gives null, so the loop below searches all members for the family
    // instance.
    const auto* socket = doc.getElementAs<FamilyInstance>(first->getMembers().begin()->second);
    for (const auto& [index, id] : first->getMembers())
        if (const auto* member = doc.getElementAs<FamilyInstance>(id))
            socket = member;
    // The shift is along the wall and upwards, so the socket stays on the face it belongs to. The
    // shift of the twin has to be turned by 30 degrees, which the comparison through `way` covers.
    modify([&] { transformElements(&doc, {socket->getId()}, Trf::translation({1, 0, 0.5})); });
    EXPECT_TRUE(twinOf(socket)->getTrf().isEqual(way * socket->getTrf(), 1e-6));
}

// A chest is drawn from the side, so its faces have different ids than those of the bench.
TEST_F(RepeatedFlatsTest, SignsStayInFrontWhenTheirHostChangesFamily) {
    const ElementId chests =
        addFamily("Chest", OST_Furniture, [&](Family*) {
            const SketchPlane* end = addSketchPlane(addPlane(0, 0));
            // The profile is drawn in the y-z plane and extruded by 2 along x, so the chest is as
            // wide as the bench. It starts at y = -0.5 instead of 0, which is what moves the
            // front.
            ExtrusionElem::create(&doc, addSketch(end, {{0, -0.5, 0}, {0, 1, 0}, {0, 1, 1}, {0, -0.5, 1}}), 0, 2);
        })->getId();
    FamilyInstance *bench = place(addBench(), {5, 3, 0}), *sign = nullptr;
    const FamilySymbol* signs = addSocketFamily();
    // The point is 0.1 in front of the bench at y = 3, halfway up its height.
    must([&] { sign = asKindOf<FamilyInstance>(Drawing::place(signs, {6, 2.9, 0.5}, bench)); });
    ASSERT_TRUE(sign) << reason;
    must([&] { first = ElementGroup::create(&doc, {bench->getId(), sign->getId()}, "Waiting"); });
    must([&] { second = first->place(Trf::translation({0, 20, 0})); });
    modify([&] { EXPECT_EQ(Drawing::changeType(bench, chests), Err_Success); });
    expectAt(sign, {6, 2.5, 0.5});
    expectAt(twinOf(sign), {6, 22.5, 0.5});
    EXPECT_EQ(twinOf(sign)->getWorkPlaneRefId(), twinOf(bench)->getId());
}

// The new wall passes the end of the first wall alone, 0.1 away from it. Joining makes that wall
// 8.1 long although its group is closed, and the other wall of the row, which has no neighbour,
// must get the same length.
TEST_F(RepeatedFlatsTest, ARowInAClosedGroupFollowsItsFirstWallToANewOneOutside) {
    const VWall* wall = drawWall({0, 0, 0}, {8, 0, 0});
    const Element* copy = nullptr;
    must([&] {
        const BaseArray* row = BaseArray::create(&doc, {wall->getId()}, Trf::translation({0, 20, 0}), 2);
        copy = doc.getElement(row->getMember(1)[0]);
        first = ElementGroup::create(&doc, {wall->getId(), copy->getId(), row->getId()}, "Flat");
        second = first->place(Trf::translation({50, 0, 0}));
    });
    must([&] {
        addWall({-0.1, -3, 0}, {-0.1, 4, 0}, wall->getTypeId());
        autoJoin(&doc, true, {});
        // Lets the pending consequences of the join take effect before the transaction ends, so
        // the row follows within the same transaction.
        EarlierCalls::settle(&doc);
    });
    EXPECT_NEAR(widthOf(copy), 8.1, 1e-6);
}

// The wall itself isn't grouped, only the opening in it. The wall is raised by 1.5 while the group
// is closed, and the openings must go with it.
TEST_F(RepeatedFlatsTest, OpeningsInAClosedGroupRiseWithTheirWallOutside) {
    VWall* wall = drawWall({0, 0, 0}, {20, 0, 0});
    const Opening* hole = nullptr;
    must([&] {
        hole = Opening::create(&doc, wall->getId(),
                               addSketch(addSketchPlane(addPlane(1, 0)), {{2, 0, 1}, {3, 0, 1}, {3, 0, 2}, {2, 0, 2}}));
    });
    must([&] {
        first = ElementGroup::create(&doc, {hole->getId()}, "Hole");
        second = first->place(Trf::translation({5, 0, 0}));
    });
    const double volume = volumeOfAll(wall);
    must([&] { wall->setHeightAboveLevel(1.5); });
    // Were an opening to stay between z = 1 and 2, the wall that now begins at 1.5 would lose only
    // half of it, and the volume would be 1 x 0.5 x 0.3 = 0.15 greater. An unchanged volume thus
    // shows that the openings have risen with the wall.
    EXPECT_NEAR(volumeOfAll(wall), volume, 1e-6);
    EXPECT_NEAR(lowOf(wall).z, 1.5, 1e-6);
}

// Numbers and names of grids identify single elements, so they are the one thing that must differ
// between twins. Each number is set once, then both the group and the row are changed, and no
// number may have been overwritten by that of the original.
TEST_F(RepeatedFlatsTest, RepeatedElementsGetUniqueNumbers) {
    const FamilySymbol* doorType = addInsertFamily("Door", OST_Doors, {-0.5, 0, 0}, {0.7, 0, 2});
    const VWall* wall = drawWall({0, 0, 0}, {10, 0, 0});
    FamilyInstance *door = placeIn(doorType, {2, 0, 0}, wall), *bench = place(addBench(), {1, 3, 0});
    FamilyInstance* window =
        placeIn(addInsertFamily("Window", OST_Windows, {-0.5, 0, 0}, {0.5, 0, 1}), {7, 0, 0}, wall);
    // This instance begins as a window and gets the type of the door, so that it has a door
    // number. It covers an element whose family has changed since it was placed.
    must([&] { EXPECT_EQ(Drawing::changeType(window, doorType->getId()), Err_Success); });
    const FamilyInstance* single = placeIn(doorType, {2, -30, 0}, drawWall({0, -30, 0}, {20, -30, 0}));
    RoomElem* room = nullptr;
    Grid *axis = nullptr, *added = nullptr;
    BaseArray* row = nullptr;
    must([&] {
        room = RoomElem::create(&doc, makePolygon({{0, 0, 0}, {5, 0, 0}, {5, 5, 0}, {0, 5, 0}}), 3);
        axis = draw(new Grid(&doc, {0, -1, 0}, {0, 6, 0}, "A"));
        first = ElementGroup::create(
            &doc, {wall->getId(), door->getId(), window->getId(), bench->getId(), room->getId(), axis->getId()},
            "Flat");
        second = first->place(Trf::translation({0, 20, 0}));
        row = BaseArray::create(&doc, {single->getId()}, Trf::translation({4, 0, 0}), 2);
    });
    const struct {
        // Each line names an element, its parameter and the number it should keep. The elements
        // are pairs of originals and twins, and the single door with its copy in the row.
        ElementId id, param;
        const char* number;
    } rows[] = {{door->getId(), DOOR_NUMBER, "1"},   {twinOf(door)->getId(), DOOR_NUMBER, "2"},
                {room->getId(), ROOM_NUMBER, "101"}, {twinOf(room)->getId(), ROOM_NUMBER, "201"},
                {single->getId(), DOOR_NUMBER, "3"}, {row->getMember(1)[0], DOOR_NUMBER, "4"},
                {window->getId(), DOOR_NUMBER, "5"}, {twinOf(window)->getId(), DOOR_NUMBER, "6"}};
    // The numbers are set in transactions of their own while the group is closed, so this kind of
    // change must be allowed without opening it.
    for (const auto& [id, param, number] : rows)
        EXPECT_EQ(change([&] {
                      const StringParameterValue value(number);
                      EXPECT_EQ(doc.getElement(id)->setParameterValue(param, &value), Err_Success);
                  }),
                  Err_Success);
    modify([&] {
        move(bench, {0.5, 0, 0});
        move(axis, {0.5, 0, 0});
        // The first grid is "A" and its twin takes the next free name, "B". So the new one is
        // drawn as "C", and its twin must become "D" when the group is finished.
        added = draw(new Grid(&doc, {3, -1, 0}, {3, 6, 0}, "C"));
        first->addMember(added->getId());
    });
    must([&] { move(doc.getElement(single->getId()), {0.5, 0, 0}); });
    for (const auto& [id, param, number] : rows)
        EXPECT_EQ(doc.getElement(id)->getParameterValue(param)->asString(), AString(number)) << id.getInt();
    EXPECT_EQ(twinOf(axis)->getDatumName(), AString("B"));
    EXPECT_EQ(twinOf(added)->getDatumName(), AString("D"));
}

// The mirror at x = 20 maps x to 40 - x, so the slab from 0 to 9 appears from 31 to 40. The copy
// is also one storey up and must follow this level from 10 to 12, mirrored or not.
TEST_F(RepeatedFlatsTest, MirroredSlabFollowsTheUpperLevel) {
    Floor* slab = nullptr;
    Trf mirror;
    mirror.setMirrorTrf({20, 0, 0}, {1, 0, 0});
    Level* upper = nullptr;
    must([&] {
        upper = addLevel(10);
        slab = addSlab({0, 0, 0}, {9, 5, 0}, addLayers(0.2), floor);
        first = ElementGroup::create(&doc, {slab->getId()}, "Slab");
        // The mirror is the right factor, so it is applied first and the shift by 10 after it.
        second = first->place(Trf::translation({0, 0, 10}) * mirror);
    });
    ASSERT_TRUE(second);
    EXPECT_LT(vecDist(lowOf(twinOf(slab)), {31, 0, lowOf(slab).z + 10}), 1e-6);
    must([&] { upper->setElevation_(12); });
    EXPECT_LT(vecDist(lowOf(twinOf(slab)), {31, 0, lowOf(slab).z + 12}), 1e-6);
}

// The plane itself isn't moved, because another house has a slab on it, too.
TEST_F(RepeatedFlatsTest, SlabOnAReferencePlaneMovesWithItsGroup) {
    const CurveElem* line = nullptr;
    const Floor* slabs[2] = {};
    must([&] {
        const SketchPlane* plane = addSketchPlane(addPlane(2, 4));
        const ElementId layers = addLayers(0.5);
        for (const double x : {0.0, 20.0})
            slabs[x > 0] = Floor::create(&doc, layers, addSketch(plane, {{x, 0, 4}, {x + 9, 0, 4}, {x + 9, 5, 4}}));
        line = addLine(plane, {1, 1, 4}, {3, 1, 4});
        first = ElementGroup::create(&doc, {slabs[0]->getId(), line->getId()}, "Platform");
    });
    must([&] { EXPECT_EQ(transformElements(&doc, {first->getId()}, Trf::translation({2, 3, 1})), Err_Success); });
    EXPECT_LT(vecDist(lowOf(slabs[0]), {2, 3, 4.5}), 1e-6);
    EXPECT_LT(vecDist(line->getCurve()->getEnd(0), {3, 4, 5}), 1e-6);
    EXPECT_LT(vecDist(lowOf(slabs[1]), {20, 0, 3.5}), 1e-6);
}

// After the rotation, it is on a plane that wasn't drawn by the user.
TEST_F(RepeatedFlatsTest, RotatedRampMovesWithItsGroup) {
    Floor* ramp = nullptr;
    must([&] {
        const RefPlane* plane = draw(new RefPlane(&doc, ElementId(), Plane(XYZ(-0.1, 0, 1).unit(), {0, 0, 0})));
        ramp = Floor::create(&doc, addLayers(0.5),
                             addSketch(addSketchPlane(plane), {{0, 0, 0}, {20, 0, 2}, {20, 20, 2}, {0, 20, 0}}));
    });
    // The ramp is turned before it is grouped, and its low corner is noted after that, so the
    // check concerns the move alone.
    must([&] { rotateElements(&doc, {ramp->getId()}, GLine({0, 0, 0}, {0, 0, 1}), 0.6); });
    const XYZ before = lowOf(ramp);
    must([&] { first = ElementGroup::create(&doc, {ramp->getId()}, "Ramp"); });
    must([&] { EXPECT_EQ(transformElements(&doc, {first->getId()}, Trf::translation({40, 25, 0})), Err_Success); });
    // The move is horizontal, so the height must not change. If the outline had merely been
    // shifted within its old sloping plane, the ramp would be about 40 x 0.083 + 25 x 0.056 = 4.7
    // higher.
    EXPECT_LT(vecDist(lowOf(ramp), before + XYZ(40, 25, 0)), 1e-6);
}

// Walls of a group and of an array meet walls outside at their corners.
TEST_F(RepeatedFlatsTest, CornersWithWallsOutsideTheGroupStayClosed) {
    FamilyInstance* bench = place(addBench(), {3, 3, 0});
    VWall *wall = drawWall({0, 0, 0}, {10, 0, 0}), *lone = drawWall({40, 0, 0}, {50, 0, 0});
    BaseArray* row = nullptr;
    must([&] {
        first = ElementGroup::create(&doc, {wall->getId(), bench->getId()}, "Wall and bench");
        second = first->place(Trf::translation({0, 20, 0}));
        row = BaseArray::create(&doc, {lone->getId()}, Trf::translation({0, 20, 0}), 2);
        // Four walls of 8 are drawn outside, one at the right end of each repeated wall: at x = 10
        // for the group and at x = 50 for the row, for y = 0 and y = 20.
        for (const double x : {10, 50})
            for (const double y : {0, 20})
                addWall({x, y, 0}, {x, y + 8, 0}, lone->getTypeId());
    });
    must([&] { autoJoin(&doc, true, {}); });
    modify([&] { move(bench, {0.5, 0, 0}); });
    must([&] { lone->setHeight(4); });
    for (const Element* each : {static_cast<Element*>(twinOf(wall)), doc.getElement(row->getMember(1)[0])}) {
        EXPECT_TRUE(each->getCurveDriver()->isJoinedAtControl(1));
        // At a closed corner, a wall of 10 reaches as far as the outer face of the other wall,
        // which is 0.15 beyond its line. With an open corner, it would end at 10.
        EXPECT_NEAR(boxOf(each).getMax().x, lowOf(each).x + 10.15, 1e-6) << "its outer corner";
    }
}

// A partition ends at a long wall, where another one continues, and between a thick and a thin wall.
TEST_F(RepeatedFlatsTest, MirroredCornersWithWallsOfAnInnerGroupStayAlike) {
    const std::pair<XYZ, XYZ> lines[] = {{{0, 8, 0}, {20, 8, 0}},
                                         {{0, 0, 0}, {10, 0, 0}},
                                         {{10, 0, 0}, {20, 0, 0}},
                                         {{10, 0, 0}, {10, 8, 0}},
                                         {{10, 8, 0}, {10, 16, 0}}};
    Trf mirror;
    mirror.setMirrorTrf({0, 20, 0}, {0, 1, 0});
    for (const int other : {0, 1, 2, 4}) {
        Arr<ElementId> walls, members;
        ElementGroup* inner = nullptr;
        must([&] {
            const ElementId thin = addLayers(0.3), thick = addLayers(0.6);
            // The passes are 100 or more apart, so walls drawn in different passes don't meet when
            // they are joined.
            const XYZ place(100.0 * other, 0, 0);
            for (const auto& [from, to] : lines)
                walls.push_back(addWall(place + from, place + to, walls.size() == 2 ? thick : thin)->getId());
            autoJoin(&doc, true, {});
        });
        must([&] {
            inner = ElementGroup::create(&doc, {walls[3], walls[other]}, AString::format("Inner %d", other));
            members = {inner->getId()};
            for (const ElementId id : walls)
                if (id != walls[3] && id != walls[other])
                    members.push_back(id);
            first = ElementGroup::create(&doc, members, AString::format("Storey %d", other));
            second = first->place(mirror);
        });
        const auto expectAlike = [&](const char* when) {
            // Members of the inner group have an index there, so their twins are found in the twin
            // of the inner group. For the others the index is negative, and `twinOf` finds them in
            // the outer group.
            for (const ElementId id : walls) {
                const int index = inner->getGroupHelper()->getMemberIndex(id);
                const Element* twin =
                    index < 0 ? twinOf(doc.getElement(id))
                              : doc.getElement(twinOf(inner)->getGroupHelper()->getMemberIdFromIndex(index));
                EXPECT_NEAR(volumeOf(twin), volumeOf(doc.getElement(id)), 1e-6)
                    << other << ' ' << when << ' ' << walls.find(id);
            }
        };
        expectAlike("placed");
        modify([&] {
            // Wall 1 is moved, or wall 2 if wall 1 is in the inner group, so the wall that moves
            // is a direct member of the group being edited. It goes 2 away from the partition,
            // whose end must follow in both storeys.
            EXPECT_EQ(transformElements(&doc, {walls[other == 1 ? 2 : 1]}, Trf::translation({0, -2, 0})), Err_Success);
        });
        expectAlike("moved");
    }
}

// The copy of the wall is at y = 20, where the single wall ends from one side and the copied
// partition begins on the other. The three of them share one join, which must still be complete
// after the row is updated.
TEST_F(RepeatedFlatsTest, PartitionCanContinueBehindARepeatedWall) {
    VWall *wall = drawWall({0, 0, 0}, {10, 0, 0}), *partition = drawWall({4, 0, 0}, {4, 5, 0}),
          *behind = drawWall({4, 15, 0}, {4, 20, 0});
    must([&] { autoJoin(&doc, true, {}); });
    must([&] { BaseArray::create(&doc, {wall->getId(), partition->getId()}, Trf::translation({0, 20, 0}), 2); });
    // The first call could not join the single wall, as nothing was at its end then. The copies
    // exist now, so it is attached here.
    must([&] { autoJoin(&doc, true, {}); });
    must([&] { wall->setHeight(4); });
    EXPECT_TRUE(behind->getCurveDriver()->isJoinedAtControl(1));
    // `repairJoins` reports whether it had anything to repair. False means that the joins stored
    // in the walls agree with each other.
    must([&] { EXPECT_FALSE(repairJoins(&doc)) << "all three know the same join"; });
}

// The corner of the first flat isn't joined.
TEST_F(RepeatedFlatsTest, RepeatedCornerStaysJoinedToAPartyWall) {
    VWall* front = drawWall({0, 0, 0}, {10, 0, 0});
    const VWall *side = drawWall({0, 0, 0}, {6, 6, 0}), *party = drawWall({0, 15, 0}, {0, 30, 0});
    BaseArray* row = nullptr;
    must([&] { row = BaseArray::create(&doc, {front->getId(), side->getId()}, Trf::translation({0, 20, 0}), 2); });
    // Only the copies are passed, so the two original walls stay unjoined.
    must([&] { autoJoin(&doc, false, row->getMember(1)); });
    must([&] { front->setHeight(4); });
    for (const ElementId id : row->getMember(1))
        EXPECT_TRUE(doc.getElement(id)->getCurveDriver()->isAttachedAtEndToOther(0, party->getId()));
    must([&] { EXPECT_FALSE(repairJoins(&doc)) << "the party wall has the same join"; });
}

// Any difference would be lost with the next change to another flat.
TEST_F(RepeatedFlatsTest, RepeatedPartitionsKeepTheSameLength) {
    drawWall({0, 0, 0}, {10, 0, 0});
    drawWall({0, 20, 0}, {10, 20, 0});
    VWall* partition = drawWall({5, 0, 0}, {5, 8, 0});
    must([&] { autoJoin(&doc, true, {}); });
    must([&] {
        first = ElementGroup::create(&doc, {partition->getId()}, "Partition");
        second = first->place(Trf::translation({0, 20, 0}));
        autoJoin(&doc, true, {});
    });
    modify([&] { partition->setHeight(7); });
    EXPECT_EQ(lowOf(twinOf(partition)).y, lowOf(partition).y + 20) << "as long as before";
    // The start is pulled from the long wall to y = 3, away from the join. The twin must leave its
    // own wall in the same way and start at 23.
    modify([&] { partition->getCurveDriverForWrite()->setLineEnd(partition, 0, {5, 3, 0}); });
    EXPECT_NEAR(lowOf(partition).y, 3, 1e-6);
    EXPECT_NEAR(lowOf(twinOf(partition)).y, 23, 1e-6);
}

// The group holds the buttress alone, so the walls it is joined to are outside. The twin must be
// cut by the wall next to it after both have moved along their walls.
TEST_F(RepeatedFlatsTest, RepeatedButtressesStayJoinedToTheirWalls) {
    const FamilySymbol* type = addFamily("Buttress", OST_Columns, [&](Family*) {
        addBlock({-0.5, 0, 0}, {0.5, 1.15, 2});
    });
    drawWall({0, 0, 0}, {10, 0, 0});
    drawWall({0, 20, 0}, {10, 20, 0});
    FamilyInstance* buttress = place(type, {5, 0, 0});
    must([&] { first = ElementGroup::create(&doc, {buttress->getId()}, "Buttress"); });
    must([&] { second = first->place(Trf::translation({0, 20, 0})); });
    modify([&] { move(buttress, {1, 0, 0}); });
    // The whole block is 1 x 1.15 x 2 = 2.3. The wall takes the 0.15 between its line and its
    // face, which leaves 1 x 1 x 2 = 2.
    EXPECT_NEAR(volumeOfAll(buttress), 2, 1e-6) << "without what the wall fills";
    EXPECT_NEAR(volumeOfAll(twinOf(buttress)), 2, 1e-6);
}

// Copies in an array may have their own values, such as height, profile or use, but their lines
// and outlines come from the first one. The refused edits are tried one by one, then the allowed
// ones are made in the copies, and finally the originals change to show which values each copy has
// kept.
TEST_F(RepeatedFlatsTest, CopiesInARowCanHaveTheirOwnSizesButNotTheirOwnOutlines) {
    VWall *wall = drawWall({0, 0, 0}, {8, 0, 0}), *front = nullptr;
    MEPCurve* pipe = nullptr;
    RoomElem* room = nullptr;
    BeamSystem* joists = nullptr;
    Floor* slab = nullptr;
    BaseArray* row = nullptr;
    FamilyInstance* column = nullptr;
    const FamilySymbol *beams = BeamFamily().load(&doc), *posts = ColumnFamily().load(&doc);
    must([&] {
        column = ColumnFamily::place(this, posts, {60, 0, 0}, floor, addLevel(10));
        joists = addJoists(beams, floor, {20, 0, 0}, {29, 6, 0}, {0, 1, 0}, 3);
        slab = addSlab({40, 0, 0}, {50, 5, 0}, wall->getTypeId(), floor);
        pipe = draw(new MEPCurve(&doc, ConnectorDomainType::Piping, {0, 3, 1}, {8, 3, 1}));
        room = RoomElem::create(&doc, makePolygon({{0, 5, 0}, {8, 5, 0}, {8, 9, 0}, {0, 9, 0}}), 8);
        const ElementId glass = draw(new CurtainHostAttr(&doc, OST_Walls))->getId();
        front = makeNewWall(WallClass::Basic, &doc, GLine({0, 12, 0}, {8, 12, 0}), glass, floor->getId(), 9);
        row = BaseArray::create(&doc,
                                {wall->getId(), pipe->getId(), room->getId(), front->getId(), joists->getId(),
                                 slab->getId(), column->getId()},
                                Trf::translation({0, 20, 0}), 2);
    });
    // The row has one copy, and its map leads from the id of an original to its counterpart. The
    // order of the members in the row thus doesn't matter here.
    const auto getCopy = [&]<class T>(const T* first) {
        return doc.getElementAs<T>(row->getCopies()[0].m_twins.at(first->getId()));
    };
    const std::pair<const char*, std::function<void()>> edits[] = {
        {"wall",
         [&] {
             getCopy(wall)->getCurveDriverForWrite()->setLineEnd(getCopy(wall), 1, {9, 20, 0});
         }},
        {"wall of another height",
         [&] {
             getCopy(wall)->setHeight(5);
             getCopy(wall)->getCurveDriverForWrite()->setLineEnd(getCopy(wall), 1, {9, 20, 0});
         }},
        {"column",
         [&] {
             // The column first becomes one that is driven by its end points. This is settled
             // before its upper end is moved, because the line it is to be given is that of a
             // slanted column.
             const IntegerParameterValue slanted(SlantedOrVericalColumnType::CT_EndPointDriven);
             getCopy(column)->setParameterValue(SLANTED_COLUMN_TYPE_PARAM, &slanted);
             EarlierCalls::settle(&doc);
             getCopy(column)->getCurveDriverForWrite()->setLineEnd(getCopy(column), 1, {63, 20, 10});
         }},
        {"joists", [&] { getCopy(joists)->setSpacing(2); }},
        {"slab",
         [&] {
             getCopy(slab)->getSketch()->addCurve(Owner<GCurve>(new GLine({42, 20, 0}, {40, 22, 0})));
         }},
        {"pipe",
         [&] {
             getCopy(pipe)->setEnds({0, 23, 1}, {9, 23, 1});
         }},
        {"room",
         [&] {
             getCopy(room)->setOutline(makePolygon({{0, 25, 0}, {7, 25, 0}, {7, 29, 0}, {0, 29, 0}}));
         }},
        {"grid", [&] { CurtainGridLine::create(getCopy(front), GridDirection::Upright, 4); }},
    };
    // Each edit has its own transaction, which must fail with the same explanation, so an edit is
    // tried on a row that the others have left as it was.
    for (const auto& [name, work] : edits) {
        EXPECT_NE(change(work), Err_Success) << name;
        EXPECT_TRUE(doc.getFailures()->getRefusal().contains("follow the first one")) << name;
    }
    // Invalid input is reported by the call itself and changes nothing, so the transaction
    // succeeds, unlike with a valid spacing of 2 above.
    must([&] { EXPECT_EQ(getCopy(joists)->setSpacing(0), Err_InvalidInput); });
    must([&] {
        // The joist is unlocked first, so that the lock can't be the reason why deleting it is
        // declined. The text must be the one about following the first member.
        Element* joist = doc.getElement(getCopy(joists)->getMembers().at(1));
        joist->setLocked_(false);
        AString reason;
        EXPECT_NE(deletePicks(&doc, {Pick(joist->getId())}, &reason), Err_Success) << "it would return";
        EXPECT_TRUE(reason.contains("follow the first one"));
    });
    must([&] {
        getCopy(wall)->setHeightAboveLevel(1);
        getCopy(slab)->setStructural(!slab->isStructuralFloor());
        getCopy(pipe)->setProfile(ConnectorProfileType::Round, 0.5, 0.5);
        getCopy(room)->setHeight(6);
    });
    // The originals change now. The copies take over the lines and outlines, 7 long for the pipe
    // and 7 x 4 = 28 for the room, but keep what was set on them: the height above the level, the
    // structural use, the pipe size of 0.5 and the room height of 6.
    must([&] {
        pipe->setEnds({0, 3, 1}, {7, 3, 1});
        room->setOutline(makePolygon({{0, 5, 0}, {7, 5, 0}, {7, 9, 0}, {0, 9, 0}}));
        wall->setHeight(4);
        slab->setHeightAboveLevel(1);
    });
    EXPECT_NEAR(lowOf(getCopy(wall)).z, 1, 1e-9);
    EXPECT_NE(getCopy(slab)->isStructuralFloor(), slab->isStructuralFloor());
    EXPECT_NEAR(getCopy(pipe)->getLength(), 7, 1e-9);
    EXPECT_EQ(getCopy(pipe)->getSize(0), 0.5);
    EXPECT_NEAR(getCopy(room)->getOutlineArea(), 28, 1e-9);
    EXPECT_EQ(getCopy(room)->getHeight(), 6);
}

// The same edit is made to all members of a row within one transaction. It must be accepted,
// though for a while one copy differs from the first member, because they agree again at the end.
TEST_F(RepeatedFlatsTest, AWholeRowCanGetNewLinesAndOutlinesAtOnce) {
    const VWall* wall = drawWall({0, 0, 0}, {8, 0, 0});
    BaseArray* row = nullptr;
    const FamilySymbol *beams = BeamFamily().load(&doc), *post = addFamily("Post", OST_RailingSupport, [&](Family*) {
        addBlock({0, 0, 0}, {0.1, 0.1, 1});
    });
    must([&] {
        const Element* pipe = draw(new MEPCurve(&doc, ConnectorDomainType::Piping, {0, 3, 1}, {8, 3, 1}));
        const Element* room = RoomElem::create(&doc, makePolygon({{0, 5, 0}, {8, 5, 0}, {8, 9, 0}, {0, 9, 0}}), 8);
        const Element* joists = addJoists(beams, floor, {20, 0, 0}, {29, 6, 0}, {0, 1, 0}, 3);
        const Element* rail =
            addRailing(BaseRailingSym::create(&doc, "Rail", post->getId(), 3), floor, {40, 0, 0}, {48, 0, 0});
        row = BaseArray::create(&doc, {wall->getId(), pipe->getId(), room->getId(), joists->getId(), rail->getId()},
                                Trf::translation({0, 20, 0}), 3);
    });
    const std::function<void(int)> edits[] = {
        [&](int i) {
            // The copies are 20 apart along y, so the same line for member `i` is found by adding
            // 20 * i. For the original, `i` is 0.
            Element* each = doc.getElement(row->getMember(i)[0]);
            each->getCurveDriverForWrite()->setLineEnd(each, 1, {9, 20.0 * i, 0});
        },
        [&](int i) {
            doc.getElementAs<MEPCurve>(row->getMember(i)[1])->setEnds({0, 20.0 * i + 3, 1}, {9, 20.0 * i + 3, 1});
        },
        [&](int i) {
            const double low = 20.0 * i + 5, high = low + 4;
            doc.getElementAs<RoomElem>(row->getMember(i)[2])
                ->setOutline(makePolygon({{0, low, 0}, {9, low, 0}, {9, high, 0}, {0, high, 0}}));
        },
        [&](int i) {
            EXPECT_EQ(doc.getElementAs<BeamSystem>(row->getMember(i)[3])->setSpacing(2.9), Err_Success);
            EarlierCalls::settle(&doc);  // the copies already have the new spacing
        },
        [&](int i) {
            auto* rail = doc.getElementAs<Railing>(row->getMember(i)[4]);
            EXPECT_EQ(rail->setEnds({40, 20.0 * i, 0}, {48.5, 20.0 * i, 0}), Err_Success);
            EarlierCalls::settle(&doc);
        },
    };
    for (const auto& edit : edits)
        must([&] {
            // A copy is changed first, then the original and then the other copy. So the edits
            // meet a copy that is ahead of the original as well as one that may already have
            // followed it.
            for (const int i : {1, 0, 2})
                edit(i);
        });
    for (int i = 0; i < 3; ++i) {
        // Lines go from 8 to 9, and the room becomes 9 x 4 = 36. The values are read from all
        // three members, including the one that was changed last.
        EXPECT_NEAR(widthOf(doc.getElement(row->getMember(i)[0])), 9, 1e-6) << i;
        EXPECT_NEAR(doc.getElementAs<MEPCurve>(row->getMember(i)[1])->getLength(), 9, 1e-6) << i;
        EXPECT_NEAR(doc.getElementAs<RoomElem>(row->getMember(i)[2])->getOutlineArea(), 36, 1e-6) << i;
    }
}

// The transaction changes the first wall, which is allowed, and then the line of a copy of the
// other wall, which isn't. The permitted change to one member must not serve as an excuse for the
// other.
TEST_F(RepeatedFlatsTest, ASingleCopyCannotGetAnotherLineAfterAnotherPartOfTheFirstMemberHasChanged) {
    VWall *wall = drawWall({0, 0, 0}, {8, 0, 0}), *other = drawWall({0, 3, 0}, {8, 3, 0});
    Element* copy = nullptr;
    must([&] {
        const BaseArray* row =
            BaseArray::create(&doc, {wall->getId(), other->getId()}, Trf::translation({0, 20, 0}), 3);
        copy = doc.getElement(row->getMember(1)[1]);
    });
    EXPECT_NE(change([&] {
                  wall->setHeight(4);
                  EarlierCalls::settle(&doc);  // the row has followed
                  copy->getCurveDriverForWrite()->setLineEnd(copy, 1, {9, 23, 0});
              }),
              Err_Success);
    EXPECT_TRUE(doc.getFailures()->getRefusal().contains("follow the first one"));
}

// The copy was lengthened by a neighbour that no longer exists, so nothing justifies its length
// now. The next update of the row must bring it back to the 8 of the original.
TEST_F(RepeatedFlatsTest, ACopyThatFollowedADeletedWallIsUpdatedWithTheRow) {
    VWall *wall = drawWall({0, 0, 0}, {8, 0, 0}), *other = drawWall({0, 3, 0}, {8, 3, 0});
    const Element* copy = nullptr;
    must([&] {
        const BaseArray* row =
            BaseArray::create(&doc, {wall->getId(), other->getId()}, Trf::translation({0, 20, 0}), 3);
        copy = doc.getElement(row->getMember(1)[1]);
    });
    VWall* corner = drawWall({8, 23, 0}, {8, 30, 0});
    must([&] { autoJoin(&doc, true, {}); });
    // The neighbour moves by 1 and takes the end of the copy with it, from 8 to 9. After it has
    // been deleted, the copy still has this length, which the assertion below confirms before the
    // row is changed.
    must([&] { transformElements(&doc, {corner->getId()}, Trf::translation({1, 0, 0})); });
    must([&] { doc.deleteElementAndChildren(corner->getId()); });
    ASSERT_NEAR(widthOf(copy), 9, 1e-6);
    must([&] {
        // The height goes to 4 and back to 3, so the first wall ends as it began. The row is
        // settled after each step, so it has followed in between although the transaction as a
        // whole changes nothing in that wall.
        for (const double height : {4.0, 3.0}) {  // as before
            wall->setHeight(height);
            EarlierCalls::settle(&doc);
        }
    });
    EXPECT_NEAR(widthOf(copy), 8, 1e-6);
}

// Every edit in the table is tried twice: alone with the group closed, where the transaction must
// be refused, and then within a modification, where it must be accepted and repeated in the second
// flat. A kind of edit that isn't covered by the check would make twins differ until the next
// change overwrites it.
TEST_F(RepeatedFlatsTest, MembersCanOnlyChangeDuringAGroupModification) {
    const FamilySymbol *desks = addDesk(), *benches = addBench(),
                       *doors = addInsertFamily("Door", OST_Doors, {-0.5, 0, 0}, {0.7, 0, 2});
    FamilyInstance* desk = place(desks, {1, 2, 0});
    VWall *wall = drawWall({0, 0, 0}, {10, 0, 0}), *other = drawWall({0, 5, 0}, {10, 5, 0});
    VWall *corner = drawWall({0, 9, 0}, {10, 9, 0}), *side = drawWall({10, 9, 0}, {10, 14, 0});
    FamilyInstance *door = placeIn(doors, {3, 0, 0}, wall), *bench = place(benches, {12, 0, 0});
    Ceiling* ceiling = nullptr;
    BaseArray* row = nullptr;
    MEPCurve* pipe = nullptr;
    RoomElem* room = nullptr;
    VWall* front = nullptr;
    CurtainGridLine* line = nullptr;
    BeamSystem* joists = nullptr;
    const FamilySymbol* beams = BeamFamily().load(&doc);
    const Level* upper = nullptr;
    must([&] {
        joists = addJoists(beams, floor, {40, 0, 0}, {49, 6, 0}, {0, 1, 0}, 3);
        pipe = draw(new MEPCurve(&doc, ConnectorDomainType::Piping, {1, 1, 1}, {9, 1, 1}));
        room = RoomElem::create(&doc, makePolygon({{1, 1, 0}, {9, 1, 0}, {9, 4, 0}, {1, 4, 0}}), 8);
        const ElementId glass = draw(new CurtainHostAttr(&doc, OST_Walls))->getId();
        front = makeNewWall(WallClass::Basic, &doc, GLine({20, 0, 0}, {32, 0, 0}), glass, floor->getId(), 9);
        line = CurtainGridLine::create(front, GridDirection::Upright, 4);
        upper = addLevel(10);
        autoJoin(&doc, true, {});
        row = BaseArray::create(&doc, {bench->getId()}, Trf::translation({0, 2, 0}), 2);
        ceiling = Ceiling::create(&doc, wall->getTypeId(),
                                  addSketch(addSketchPlane(floor), {{0, 0, 0}, {9, 0, 0}, {9, 5, 0}, {0, 5, 0}}));
        // The row is a member by its own id, without its benches being listed. The group otherwise
        // holds one or more elements for each kind of edit in the table.
        first = ElementGroup::create(
            &doc,
            {desk->getId(), wall->getId(), other->getId(), corner->getId(), side->getId(), pipe->getId(), room->getId(),
             front->getId(), joists->getId(), door->getId(), ceiling->getId(), row->getId()},
            "Flat");
        second = first->place(Trf::translation({0, 20, 0}));
    });
    const std::pair<const char*, std::function<void()>> edits[] = {
        {"value",
         [&] {
             const DoubleParameterValue wide(3.5);
             desk->setParameterValue(FURNITURE_WIDTH, &wide);
         }},
        {"height of a sill",
         [&] {
             const DoubleParameterValue high(0.5);
             door->setParameterValue(INSTANCE_SILL_HEIGHT_PARAM, &high);
         }},
        {"level",
         [&] {
             const ElementIdParameterValue above(upper->getId());
             desk->setParameterValue(FAMILY_LEVEL_PARAM, &above);
         }},
        {"distance from grids", [&] { desk->setUseOffsetPos(!desk->useOffsetPos()); }},
        {"hand", [&] { desk->flipX(); }},
        {"facing", [&] { door->flipY(); }},
        {"height of a wall", [&] { wall->setHeight(7); }},
        {"sides of a wall", [&] { wall->flip_(&doc); }},
        {"end of a wall",
         [&] {
             other->getCurveDriverForWrite()->setLineEnd(other, 1, {12, 5, 0});
         }},
        {"end of a wall at a corner",
         [&] {
             // This wall meets another member at its end, unlike the one before, which has a free
             // end there. A check that lets joined ends change must still refuse this one.
             corner->getCurveDriverForWrite()->setLineEnd(corner, 1, {12, 9, 0});
         }},
        {"end of a pipe",
         [&] {
             pipe->setEnds({1, 1, 1}, {7, 1, 1});
         }},
        {"size of a pipe", [&] { pipe->setProfile(ConnectorProfileType::Round, 0.2, 0.2); }},
        {"outline of a room",
         [&] {
             room->setOutline(makePolygon({{1, 1, 0}, {6, 1, 0}, {6, 4, 0}, {1, 4, 0}}));
         }},
        {"height of a room", [&] { room->setHeight(7); }},
        {"grid line of a front", [&] { line->setDistance(6); }},
        {"another grid line", [&] { CurtainGridLine::create(front, GridDirection::Upright, 9); }},
        {"solid wall instead of a front", [&] { Drawing::changeType(front, wall->getTypeId()); }},
        {"spacing of joists", [&] { joists->setSpacing(2); }},
        {"height of a wall above its level", [&] { side->setHeightAboveLevel(1); }},
        {"height of a ceiling", [&] { ceiling->setHeightAboveLevel(3); }},
        {"type", [&] { Drawing::changeType(desk, benches->getId()); }},
        {"host", [&] { door->changeHost(other->getId(), 5); }},
        {"way", [&] { desk->move(XYZ(1, 0, 0).data(), nullptr); }},
        {"place",
         [&] {
             desk->setInstanceOrigin({3, 2, 0});
         }},
        {"place in its wall", [&] { door->move(XYZ(1, 0, 0).data(), nullptr); }},
        {"number in a row", [&] { row->setCount(3); }},
        {"distance in a row",
         [&] {
             const DoubleParameterValue far(2.5);
             row->setParameterValue(ARRAY_DISTANCE, &far);
         }},
    };
    for (const auto& [name, work] : edits) {
        EXPECT_NE(change(work), Err_Success) << name;
        EXPECT_TRUE(doc.getFailures()->getRefusal().contains("Edit the group")) << name;
    }
    // The profile is set to the values it already has. A call that changes nothing must not be
    // refused, even with the group closed.
    must([&] { pipe->setProfile(pipe->getProfile(), pipe->getSize(0), pipe->getSize(1)); });  // changes nothing
    // The edits are now applied one after the other, so each begins with the result of those
    // before. The desk, for example, gets its width before its type is changed to that of the
    // bench, which is the type checked below.
    for (const auto& [name, work] : edits)
        modify(work);
    EXPECT_EQ(twinOf(desk)->getTypeId(), benches->getId());
    EXPECT_EQ(twinOf(door)->getHostId(), twinOf(other)->getId());
    EXPECT_EQ(twinOf(wall)->getHeight(), 7);
    EXPECT_NEAR(twinOf(pipe)->getLength(), 6, 1e-9);
    EXPECT_EQ(twinOf(room)->getHeight(), 7);
    // The first twin bench of the row is at y = 20. With a distance of 2.5, the third one is 2 x
    // 2.5 = 5 further, at 25, so both the number and the distance must have reached the copy.
    EXPECT_NEAR(lowOf(doc.getElement(twinOf(row)->getMember(2)[0])).y, 25, 1e-6);

    // If it were removed, there would be two desks after the next change. A new one would be deleted with it.
    must([&] { EXPECT_FALSE(second->removeMember(twinOf(desk)->getId())); });
    must([&] { EXPECT_FALSE(first->addMember(Drawing::place(benches, {6, 2, 0})->getId())); });
    const size_t before = countPlaced();
    modify([&] { move(desk, {0, 1, 0}); });
    EXPECT_EQ(countPlaced(), before);
}

// Between two calls of a transaction, so that the commit finds changed members.
TEST_F(RepeatedFlatsTest, MembersFollowOthersBeforeTheNextCall) {
    const VWall *outside = drawWall({0, 0, 0}, {0, 8, 0}), *front = drawWall({0, 8, 0}, {9, 8, 0}),
                *side = drawWall({9, 8, 0}, {9, 2, 0});
    const VWall *opened = drawWall({20, 0, 0}, {20, 8, 0}), *joined = drawWall({20, 8, 0}, {29, 8, 0});
    const VWall* distant = drawWall({50, 0, 0}, {50, 8, 0});
    const Floor* slab = nullptr;
    ElementGroup* inner = nullptr;
    must([&] {
        autoJoin(&doc, true, {});
        slab = addSlab({40, 0, 0}, {49, 8, 0}, front->getTypeId(), floor);
        // The right edge of the slab at x = 49 is locked to a face of the distant wall. When that
        // wall moves by 1, the edge goes to 50, and with the second move to 51.
        const GeomRef face(distant->getId(), distant->getSideFaceId(0, true));
        LinearConstraint::create(&doc, {face, refTo(slab->getSketch()->getCurveElem(1))}, {1, 0, 0}, {0, 0, 1},
                                 slab->getSketchId())
            ->setSegLocked(evaluator, 0, true);
    });
    must([&] {
        inner = ElementGroup::create(&doc, {opened->getId()}, "Wall");
        first = ElementGroup::create(
            &doc, {front->getId(), side->getId(), inner->getId(), joined->getId(), slab->getId()}, "Flat");
        first->place(Trf::translation({0, 20, 0}));
    });
    // Settling right after the move makes the followers change now, while the wall still exists.
    // If it were left to the commit, a deletion in the next call would come first and there would
    // be nothing left to follow.
    const auto moveWall = [&](const VWall* wall) {
        EXPECT_EQ(transformElements(&doc, {wall->getId()}, Trf::translation({1, 0, 0})), Err_Success);
        EarlierCalls::settle(&doc);
    };
    must([&] { moveWall(distant); });
    EXPECT_NEAR(boxOf(slab).getMax().x, 50, 1e-6) << "locked to a wall outside";
    must([&] {
        moveWall(distant);
        doc.deleteElementAndChildren(distant->getId());
    });
    EXPECT_NEAR(boxOf(slab).getMax().x, 51, 1e-6) << "locked to a wall outside that is then deleted";
    must([&] {
        moveWall(outside);
        doc.deleteElementAndChildren(outside->getId());
    });
    EXPECT_NEAR(lowOf(front).x, 1, 1e-6) << "joined to a wall outside that is then deleted";
    // The inner group is opened while the outer one stays closed. So the wall in the inner group
    // may move, and the wall joined to it, a direct member of the closed group, has to follow.
    must([&] { EXPECT_EQ(inner->beginModification(), Err_Success); });
    must([&] { moveWall(opened); });
    // The opened wall has moved from x = 20 to 21. The corner reaches its outer face, 0.15 before
    // that line, at 20.85.
    EXPECT_NEAR(lowOf(joined).x, 20.85, 1e-6) << "joined to a wall in an open group";

    const Err result = change([&] {
        Element* alone = doc.getElement(front->getId());
        alone->getCurveDriverForWrite()->setLineEnd(alone, 1, {12, 8, 0});
        // A wall is added in the same transaction to see whether any change outside would do as an
        // explanation. This one is far away and meets no member, so the new end of the front wall
        // must be refused.
        addWall({80, 0, 0}, {80, 8, 0}, side->getTypeId());
        EarlierCalls::settle(&doc);
    });
    EXPECT_NE(result, Err_Success) << "the new wall is elsewhere";
    EXPECT_TRUE(doc.getFailures()->getRefusal().contains("Edit the group"));
}

// The ducts in the closed group cut a beam outside it. Splitting the beam adds a second part that
// the ducts must refer to as well, and the check uses the copy of the duct, which got its host
// through the group.
TEST_F(RepeatedFlatsTest, ABeamOutsideTheGroupCanBeSplitWhereAMemberCutsIt) {
    const FamilySymbol *beams = BeamFamily().load(&doc),
                       *ducts = addFamily("Duct", OST_GenericModel, [&](Family*family) {
                           family->setCanCutWithUnattachedVoids(true);
                           addBlock({0, -1, 0}, {1, 1, 1}, true);
                       });
    FamilyInstance *duct = place(ducts, {4, 0, 3}), *beam = nullptr;
    must([&] { beam = static_cast<FamilyInstance*>(placeAlong(beams, {0, 0, 3}, {20, 0, 3})); });
    must([&] {
        duct->addExplicitHostId(beam->getId());
        first = ElementGroup::create(&doc, {duct->getId()}, "Ducts");
        second = first->place(Trf::translation({3, 0, 0}));
    });
    ElementId rest;
    must([&] { EXPECT_EQ(beam->split(&doc, 0.5, &rest), Err_Success); });
    EXPECT_TRUE(twinOf(duct)->getExplicitHostIds().contains(rest));
}

// The wall isn't in the group, so only one window is deleted with it.
TEST_F(RepeatedFlatsTest, AWindowLostWithItsWallStaysInTheOtherFlats) {
    const VWall *wall = drawWall({0, 0, 0}, {10, 0, 0}), *other = drawWall({0, 20, 0}, {10, 20, 0});
    FamilyInstance *desk = place(addDesk(), {1, 2, 0}),
                   *window = placeIn(addInsertFamily("Window", OST_Windows, {0, 0, 1}, {1, 0, 2}), {3, 0, 0}, wall);
    must([&] {
        first = ElementGroup::create(&doc, {desk->getId(), window->getId()}, "Flat");
        second = first->place(Trf::translation({0, 20, 0}));
    });
    must([&] { doc.deleteElementAndChildren(other->getId()); });
    // The helpers edit `first`, so swapping the pointers makes the flat with the missing window
    // the one that is changed. Its desk moves by 1, and the desk of the original must follow from
    // x = 1 to 2 without its window being deleted.
    std::swap(first, second);
    modify([&] { transformElements(&doc, {first->getMembers().begin()->second}, Trf::translation({1, 0, 0})); });
    EXPECT_TRUE(doc.getElement(window->getId()));
    EXPECT_NEAR(lowOf(desk).x, 2, 1e-6);
}

// The second flat has lost its socket, and then deletes the wall.
TEST_F(RepeatedFlatsTest, ASocketLostInOneFlatStaysInPlaceInTheOther) {
    const VWall* wall = drawWall({0, 0, 0}, {10, 0, 0});
    const FamilyInstance* socket =
        placeOn(addSocketFamily(), wall, wall->getSideFaceId(0, true), {4, 0.15, 1}, {1, 0, 0});
    must([&] {
        first = ElementGroup::create(&doc, {wall->getId(), socket->getId()}, "Flat");
        second = first->place(Trf::translation({0, 20, 0}));
    });
    const XYZ place = lowOf(socket);
    must([&] { doc.deleteElementAndChildren(twinOf(socket)->getId()); });
    must([&] {
        second->beginModification();
        doc.deleteElementAndChildren(twinOf(wall)->getId());
        EXPECT_EQ(second->finishModification(), Err_Success);
    });
    EXPECT_LT(vecDist(lowOf(socket), place), 1e-6);
}

// The socket is in a group with a bench. The second flat has lost the wall, which then moves in the first one.
TEST_F(RepeatedFlatsTest, ANestedSocketWithoutItsWallStaysInPlace) {
    const VWall* wall = drawWall({0, 0, 0}, {10, 0, 0});
    const ElementId bench = place(addBench(), {4, 5, 0})->getId();
    const FamilyInstance* socket =
        placeOn(addSocketFamily(), wall, wall->getSideFaceId(0, true), {4, 0.15, 1}, {1, 0, 0});
    ElementGroup* room = nullptr;
    must([&] {
        room = ElementGroup::create(&doc, {socket->getId(), bench}, "Room");
        first = ElementGroup::create(&doc, {wall->getId(), room->getId()}, "Flat");
        second = first->place(Trf::translation({0, 20, 0}));
    });
    // The twin is found in two steps: first the inner group of the second flat, then the socket in
    // it, by its index in the original inner group.
    const Element* twin = doc.getElement(
        twinOf(room)->getGroupHelper()->getMemberIdFromIndex(room->getGroupHelper()->getMemberIndex(socket->getId())));
    const XYZ place = lowOf(twin);
    must([&] { doc.deleteElementAndChildren(twinOf(wall)->getId()); });
    modify([&] { EXPECT_EQ(transformElements(&doc, {wall->getId()}, Trf::translation({0, 1, 0})), Err_Success); });
    EXPECT_LT(vecDist(lowOf(twin), place), 1e-6);

    const size_t before = countPlaced();
    modify([&] {
        // The wall was moved by 1 before, so its face is now at y = 1 + 0.15 = 1.15, where the new
        // socket is placed. The second flat has no such wall, so it gets no counterpart and the
        // total rises by one.
        const Element* added = Drawing::place(socket->getComputedSymbol(), {7, 1.15, 1}, wall);
        first->addMember(ElementGroup::create(&doc, {added->getId()}, "Socket")->getId());
    });
    EXPECT_EQ(countPlaced(), before + 1) << "a nested socket on this wall is left out, too";
}

// The second flat is rotated, so its socket doesn't keep the plane of the first one.
TEST_F(RepeatedFlatsTest, SocketsWithoutAWallDontDependOnOtherFlats) {
    const VWall *wall = drawWall({0, 0, 0}, {10, 0, 0}), *back = drawWall({0, 9, 0}, {10, 9, 0});
    const ElementId socket =
        placeOn(addSocketFamily(), wall, wall->getSideFaceId(0, true), {4, 0.15, 1}, {1, 0, 0})->getId();
    must([&] {
        first = ElementGroup::create(&doc, {wall->getId(), back->getId(), socket}, "Flat");
        // The x and y axes are reversed, which is a half turn about the vertical, and the origin
        // goes to y = -20. The plane of the socket there faces the other way, so it can't be the
        // one of the first flat.
        second = first->place(Trf({-1, 0, 0}, {0, -1, 0}, {0, 0, 1}, {0, -20, 0}));
    });
    // Deleting the wall in the open group removes it from both flats, and the two sockets remain
    // without a host. Then the second flat is changed, which updates the first one, too.
    modify([&] { doc.deleteElementAndChildren(wall->getId()); });
    must([&] {
        second->beginModification();
        move(twinOf(back), {0, 1, 0});
        EXPECT_EQ(second->finishModification(), Err_Success);
    });
    must([&] {
        // The second flat is deleted with all its members. If the socket of the first flat had
        // come to depend on anything in it, such as the plane of its twin, it would be deleted as
        // well.
        kvo::Set<ElementId> all{second->getId()};
        second->getGroupHelper()->insertMemberIds(&all);
        doc.deleteElementsAndChildren(all);
    });
    EXPECT_TRUE(doc.getElement(socket));
}

// The socket has left its plane behind when the first flat loses the wall.
TEST_F(RepeatedFlatsTest, PlanesWithoutAWallDontDependOnOtherFlats) {
    const VWall* wall = drawWall({0, 0, 0}, {10, 0, 0});
    const ElementId bench = place(addBench(), {4, 5, 0})->getId(),
                    socket = placeOn(addSocketFamily(), wall, wall->getSideFaceId(0, true), {4, 0.15, 1}, {1, 0, 0})
                                 ->getId();
    must([&] {
        first = ElementGroup::create(&doc, {wall->getId(), bench, socket}, "Flat");
        second = first->place(Trf::translation({0, 20, 0}));
    });
    const ElementId other = twinOf(wall)->getId();
    // The socket is deleted in both flats. The wall is then deleted with the group closed, so it
    // is missing in the first flat alone, where a plane without a wall remains.
    modify([&] { doc.deleteElementAndChildren(socket); });
    must([&] { doc.deleteElementAndChildren(wall->getId()); });
    // After the swap, `modify` edits the flat that still has its wall, and `second` is the one
    // that has lost it.
    std::swap(first, second);
    modify([&] { EXPECT_EQ(transformElements(&doc, {other}, Trf::translation({0, 1, 0})), Err_Success); });
    int numPlanes = 0;
    for (const auto& [index, id] : second->getMembers())
        if (const auto* plane = doc.getElementAs<SketchPlane>(id)) {
            ++numPlanes;
            // The plane in the flat without a wall must not refer to the wall of the other flat.
            // The count below makes sure that there was a plane to check at all.
            EXPECT_NE(plane->getRefElemId_(), other);
        }
    EXPECT_EQ(numPlanes, 1);
}

// Sockets outside the group are attached to the same wall as a member, some from before the group
// was made and some added later, one of them to the wall of the copy. When the walls are deleted,
// they must stay in place.
TEST_F(RepeatedFlatsTest, SocketsOutsideTheGroupDontDependOnIt) {
    FamilySymbol* type = addSocketFamily();
    const VWall* wall = drawWall({0, 0, 0}, {10, 0, 0});
    const auto add = [&](const VWall* on, double x) {
        return placeOn(type, on, on->getSideFaceId(0, true), {x, 0.15, 1}, {1, 0, 0})->getId();
    };
    const ElementId member = add(wall, 4);
    // The values are the positions along x at which the sockets were placed. Two of them are added
    // before the wall is grouped, and the two below after that.
    std::map<ElementId, double> others{{add(wall, 5), 5}, {add(wall, 6), 6}};
    must([&] {
        first = ElementGroup::create(&doc, {wall->getId(), member}, "Flat");
        second = first->place(Trf::translation({20, 0, 0}));
    });
    others[add(wall, 8)] = 8;
    others[add(twinOf(wall), 26)] = 26;
    // The box of a socket begins at a fixed distance from the point where it was placed. This
    // distance is taken from the member, so the others can be compared with their own position
    // along x.
    const double offset = lowOf(doc.getElement(member)).x - 4;
    const auto expectOthers = [&](const ADocument& shown) {
        for (const auto& [id, x] : others)
            EXPECT_NEAR(lowOf(shown.getElement(id)).x, x + offset, 1e-6);
    };
    modify([&] { doc.deleteElementAndChildren(wall->getId()); });
    expectOthers(doc);

    // In older releases, they shared the planes of members.
    ElementId plane;
    // One outside socket is put on the plane of the member, as a file from an older release could
    // have it. After this document is opened, the group and its members are deleted, and the
    // socket must not go with the shared plane.
    WorkPlaneInterface::hasWorkPlaneParam(doc.getElement(member), &plane);
    must([&] { WorkPlaneInterface::setWorkPlaneParam(doc.getElement(others.begin()->first), &doc, plane); });
    OldDocument old(doc, OldDocument::kLastNumber);
    ADocument* opened = old.open();
    ASSERT_TRUE(opened);
    World::changeIn(opened, [&] {
        // The members are added to the set, so the planes in the group are deleted too, and not
        // just the group itself.
        kvo::Set<ElementId> all{first->getId()};
        opened->getElement(first->getId())->getGroupHelper()->insertMemberIds(&all);
        opened->deleteElementsAndChildren(all);
    });
    EXPECT_FALSE(opened->getElement(member));
    expectOthers(*opened);
}

// This includes everything that would need them.
TEST_F(RepeatedFlatsTest, MembersLostInOneFlatStayMissingThere) {
    const FamilySymbol* windows = addInsertFamily("Window", OST_Windows, {0, 0, 1}, {1, 0, 2});
    FamilyInstance* bench = place(addBench(), {1, 2, 0});
    VWall *lost = drawWall({0, 0, 0}, {10, 0, 0}), *wall = drawWall({0, 9, 0}, {10, 9, 0});
    FamilyInstance *window = placeIn(windows, {3, 9, 0}, wall), *added = nullptr;
    must([&] {
        first = ElementGroup::create(&doc, {bench->getId(), lost->getId(), wall->getId(), window->getId()}, "Flat");
        second = first->place(Trf::translation({0, 20, 0}));
    });
    must([&] { doc.deleteElementAndChildren(twinOf(lost)->getId()); });
    // This flat is placed after the loss, so it begins without the wall. It shows that a group
    // copied from an incomplete one stays incomplete as well.
    const ElementId third = addCopy(second, {0, 40, 0});
    const auto expectMembers = [&](const Element* member, bool isThere) {
        // Both flats with the gap are looked at by index, as there is no id to compare when a
        // member is missing. An invalid id means that the flat has no such member.
        for (const ElementId id : {second->getId(), third}) {
            const GroupHelper* copy = doc.getElement(id)->getGroupHelper();
            const int index = first->getGroupHelper()->getMemberIndex(member->getId());
            EXPECT_EQ(copy->getMemberIdFromIndex(index).isValid(), isThere) << index;
        }
    };
    modify([&] {
        move(bench, {1, 0, 0});
        // The new window is in the wall that the other two flats have lost. It belongs to the
        // first flat but can have no counterpart there.
        added = asKindOf<FamilyInstance>(Drawing::place(windows, {7, 0, 0}, lost));
        EXPECT_TRUE(first->addMember(added->getId()));
    });
    expectMembers(bench, true);
    expectMembers(lost, false);
    expectMembers(added, false);
    const XYZ before = lowOf(twinOf(window));
    // The window changes to the lost wall, which the second flat can't repeat, so the twin stays
    // in its place. When the window returns to a wall that exists in both, the twin must follow
    // again.
    modify([&] { window->changeHost(lost->getId(), 5); });
    EXPECT_LT(vecDist(lowOf(twinOf(window)), before), 1e-6) << "it stays where it is";
    modify([&] { window->changeHost(wall->getId(), 5); });
    EXPECT_NEAR(lowOf(twinOf(window)).x, lowOf(window).x, 1e-6);
    must([&] {  // they stay here, too
        // Now the incomplete flat is the one that is edited. The bench of the first flat must
        // follow, from 1 over 2 to 3, but the wall and the window that the second one doesn't have
        // must not be deleted from the first.
        second->beginModification();
        move(twinOf(bench), {1, 0, 0});
        EXPECT_EQ(second->finishModification(), Err_Success);
    });
    EXPECT_NEAR(lowOf(bench).x, 3, 1e-6);
    EXPECT_EQ(added->getHostId(), lost->getId());
}

TEST_F(RepeatedFlatsTest, OldFlatsKeepWhatTheyHaveLost) {
    const FamilySymbol* benches = addBench();
    const ElementId bench = place(benches, {1, 2, 0})->getId(), other = place(benches, {5, 2, 0})->getId();
    must([&] {
        first = ElementGroup::create(&doc, {bench, other}, "Flat");
        second = first->place(Trf::translation({0, 20, 0}));
    });
    must([&] { doc.deleteElementAndChildren(twinOf(doc.getElement(bench))->getId()); });
    OldDocument old(doc, OldDocument::kLastNumber);
    // Emptying the record of lost members gives a file in which the second flat simply has one
    // member fewer. When the first flat is changed, the missing bench must be recognised as lost
    // and not be created again.
    old.rewrite(second->getId(), "\"m_lost\":[1]", "\"m_lost\":[]");
    ADocument* opened = old.open();
    ASSERT_TRUE(opened);
    EXPECT_EQ(World::changeIn(opened,
                              [&] {
                                  auto* group = opened->getElementAs<ElementGroup>(first->getId());
                                  group->beginModification();
                                  transformElements(opened, {other}, Trf::translation({1, 0, 0}));
                                  EXPECT_EQ(group->finishModification(), Err_Success);
                              }),
              Err_Success);
    EXPECT_EQ(opened->getElementAs<ElementGroup>(second->getId())->getMembers().size(), 1u);
}

// Pipes and trusses find their level when they have been placed, so older versions didn't know it then.
TEST_F(RepeatedFlatsTest, PipesInGroupsOfOlderFilesStayOnTheirStorey) {
    TrussFamily shapes;
    shapes.draw(3);
    const FamilySymbol *shape = loadFamily(&doc, shapes.path), *beam = BeamFamily().load(&doc);
    const MEPCurve* pipe = nullptr;
    Level* upper = nullptr;
    must([&] {
        upper = addLevel(10);
        const ElementId truss = addTruss(shape, beam, {0, 20, 3}, {12, 20, 3})->getId();
        pipe = draw(new MEPCurve(&doc, ConnectorDomainType::Piping, {0, 0, 3}, {9, 0, 3}));
        first = ElementGroup::create(&doc, {truss, pipe->getId()}, "Flat");
        second = first->place(Trf::translation({0, 0, 10}));
    });
    must([&] { upper->setElevation_(11); });
    const ElementId twin = twinOf(pipe)->getId();
    OldDocument old(doc, OldDocument::kLastNumber);
    old.rewrite(second->getId(), "\"m_levelId\":" + std::to_string(upper->getId().getInt()),
                "\"m_trf\":[1,0,0,0,1,0,0,0,1,0,0,10],\"m_aboveLevels\":10");
    ADocument* opened = old.open();
    ASSERT_TRUE(opened);
    World::changeIn(opened, [&] {
        auto* group = opened->getElementAs<ElementGroup>(first->getId());
        group->beginModification();
        transformElements(opened, {pipe->getId()}, Trf::translation({0, 1, 0}));
        EXPECT_EQ(group->finishModification(), Err_Success);
    });
    // The pipe is at 3 above its level, so its twin belongs at 11 + 3 = 14. Had the old transform
    // been used when the change was repeated, it would be at 13.
    EXPECT_NEAR(lowOf(opened->getElement(twin)).z, 14, 1e-9);
}

// Panels of glass fronts kept the level of the original there.
TEST_F(RepeatedFlatsTest, GroupsOfOlderFilesAreOnTheLevelOfTheirWalls) {
    const Level* upper = nullptr;
    const VWall* wall = drawWall({0, 0, 0}, {10, 0, 0});
    const FamilyInstance* window =
        placeIn(addInsertFamily("Window", OST_Windows, {-0.5, 0, 0}, {0.5, 0, 1}), {5, 0, 1}, wall);
    must([&] {
        upper = addLevel(10);
        first = ElementGroup::create(&doc, {wall->getId(), window->getId()}, "Flat");
        second = first->place(Trf::translation({0, 0, 10}));
    });
    OldDocument old(doc, OldDocument::kLastNumber);
    old.rewrite(second->getId(), "\"m_levelId\":" + std::to_string(upper->getId().getInt()),
                "\"m_trf\":[1,0,0,0,1,0,0,0,1,0,0,10]");
    old.rewrite(twinOf(window)->getId(), "\"m_assocLevelId\":" + std::to_string(upper->getId().getInt()),
                "\"m_assocLevelId\":" + std::to_string(floor->getId().getInt()));
    const ADocument* opened = old.open();
    ASSERT_TRUE(opened);
    EXPECT_EQ(opened->getElementAs<ElementGroup>(second->getId())->getLevelId(), upper->getId());
}

// The upper bench stayed on its level, because there was none at its height above the copy.
TEST_F(RepeatedFlatsTest, GroupsOfOlderFilesAreOnTheirOwnStorey) {
    const FamilySymbol* benches = addBench();
    const FamilyInstance* bench = place(benches, {1, 2, 0});
    const Level *upper = nullptr, *third = nullptr;
    must([&] {
        upper = addLevel(10), third = addLevel(20);
        XYZ at(1, 5, 0);
        const FamilyInstance* next =
            draw(FamilyInstance::create(&doc, at.data(), benches->getId(), nullptr, ElementId(), upper->getId()));
        first = ElementGroup::create(&doc, {bench->getId(), next->getId()}, "Flat");
        second = first->place(Trf::translation({0, 0, 20}));
    });
    OldDocument old(doc, OldDocument::kLastNumber);
    old.rewrite(second->getId(), "\"m_levelId\":" + std::to_string(third->getId().getInt()),
                "\"m_trf\":[1,0,0,0,1,0,0,0,1,0,0,20]");
    const ADocument* opened = old.open();
    ASSERT_TRUE(opened);
    EXPECT_EQ(opened->getElementAs<ElementGroup>(second->getId())->getLevelId(), third->getId());
}

// Two open groups of one type could be changed in different ways, and finishing one would
// overwrite the other. So the second one can't be opened until the first is finished, and the
// attempt makes its transaction fail.
TEST_F(RepeatedFlatsTest, OnlyOneFlatOfATypeCanBeOpen) {
    const FamilyInstance* bench = place(addBench(), {1, 2, 0});
    must([&] {
        first = ElementGroup::create(&doc, {bench->getId()}, "Flat");
        second = first->place(Trf::translation({0, 20, 0}));
    });
    must([&] { EXPECT_EQ(first->beginModification(), Err_Success); });
    EXPECT_NE(change([&] { EXPECT_NE(second->beginModification(), Err_Success); }), Err_Success);
    EXPECT_TRUE(doc.getFailures()->getRefusal().contains("Finish editing"));
    must([&] { EXPECT_EQ(first->finishModification(), Err_Success); });
    must([&] { EXPECT_EQ(second->beginModification(), Err_Success); });
}

// The row is deleted while the group is open, and its three benches remain as plain members. They
// must still be repeated and move with the second flat, which is 20 + 5 = 25 away from the first
// one at the end.
TEST_F(RepeatedFlatsTest, BenchesOfADeletedRowStayWithTheirFlat) {
    const BaseArray* row = repeatFlatWithRow();
    const ElementId bench = row->getMember(0)[0];
    modify([&] {
        doc.deleteElementAndChildren(row->getId());
        move(doc.getElement(bench), {0, 1, 0});
    });
    must([&] { EXPECT_EQ(transformElements(&doc, {second->getId()}, Trf::translation({0, 5, 0})), Err_Success); });
    for (const auto& [index, id] : first->getMembers())
        EXPECT_LT(
            vecDist(lowOf(doc.getElement(second->getMembers().at(index))), lowOf(doc.getElement(id)) + XYZ(0, 25, 0)),
            1e-6);
}

// The first bench is deleted with the group closed, so the row of the first flat now begins with
// the former second bench. The change to the second flat then moves a complete row, and the
// shorter one must follow it without leaving its flat.
TEST_F(RepeatedFlatsTest, RowsThatHaveLostTheirFirstBenchStayInTheirFlat) {
    const BaseArray* row = repeatFlatWithRow();
    const ElementId bench = row->getMember(0)[0];
    const ElementId twin = twinOf(doc.getElement(bench))->getId();
    must([&] { doc.deleteElementAndChildren(bench); });
    must([&] {
        second->beginModification();
        move(doc.getElement(twin), {0, 1, 0});
        EXPECT_EQ(second->finishModification(), Err_Success);
    });
    ASSERT_EQ(row->getCount(), 2);
    for (const int i : {0, 1}) {
        const Element* member = doc.getElement(row->getMember(i)[0]);
        EXPECT_EQ(member->getGroupId(), first->getId());
        // The benches were at x = 1, 4 and 7, so the two that are left stand at 4 and 7. The move
        // by 1 along y, made to a bench that has no counterpart here, has brought them from y = 2
        // to 3.
        EXPECT_LT(vecDist(lowOf(member), {4.0 + 3 * i, 3, 0}), 1e-6);
    }
}

// One of the repeated sockets is already in another group, so it isn't taken in with the row of its walls.
TEST_F(RepeatedFlatsTest, SocketsOfAnotherGroupStayWhenTheRowOfTheirWallsIsDeleted) {
    const VWall* wall = drawWall({0, 0, 0}, {10, 0, 0});
    const FamilyInstance* socket =
        placeOn(addSocketFamily(), wall, wall->getSideFaceId(0, true), {4, 0.15, 1}, {1, 0, 0});
    const BaseArray* row = nullptr;
    must([&] { row = BaseArray::create(&doc, {wall->getId(), socket->getId()}, Trf::translation({0, 5, 0}), 2); });
    const Arr<ElementId> copies = row->getMember(1);
    // Whether the wall or the socket comes first in a member of the row is not assumed. The copy
    // that is a family instance is the socket.
    const ElementId other = doc.getElementAs<FamilyInstance>(copies[0]) ? copies[0] : copies[1];
    must([&] { ElementGroup::create(&doc, {other}, "Socket"); });
    // The group is made of the row alone and so takes in what the row repeats, except the socket
    // that is already in a group. Deleting the group with its members must leave that socket
    // alone, even though its wall is deleted.
    must([&] { first = ElementGroup::create(&doc, {row->getId()}, "Flat"); });
    must([&] { doc.deleteElementsAndChildren(withMembersOfGroups(&doc, {first->getId()})); });
    EXPECT_FALSE(doc.getElement(socket->getId()));
    EXPECT_TRUE(doc.getElement(other));
}

// Older versions could begin such a row with the first bench of another flat.
TEST_F(RepeatedFlatsTest, RowsOfOlderFilesLeaveTheBenchesOfOtherFlats) {
    const BaseArray* row = repeatFlatWithRow();
    const ElementId bench = row->getMember(0)[0];
    const Arr<ElementId> own{row->getMember(1)[0], row->getMember(2)[0]};
    const std::string original = std::to_string(bench.getInt()),
                      twin = std::to_string(twinOf(doc.getElement(bench))->getId().getInt());
    OldDocument old(doc, OldDocument::kLastNumber);
    // The saved row is rewritten so that it begins with the bench of the other flat, both in its
    // list of first members and in the maps of its copies.
    old.rewrite(row->getId(), "\"m_first\":[" + original, "\"m_first\":[" + twin);
    // Each of the two copies has its own map that begins with the original, so the replacement is
    // made once for each of them.
    for (int copy = 0; copy < own.size(); ++copy)
        old.rewrite(row->getId(), "\"m_twins\":[[" + original, "\"m_twins\":[[" + twin);
    const ADocument* opened = old.open();
    ASSERT_TRUE(opened);
    const auto* repaired = opened->getElementAs<BaseArray>(row->getId());
    // On opening, the row must drop the bench of the other flat and go on with its own two, in the
    // same order as before.
    ASSERT_EQ(repaired->getCount(), 2);
    EXPECT_EQ(repaired->getMember(0)[0], own[0]);
    EXPECT_EQ(repaired->getMember(1)[0], own[1]);
}

// The roof is 20 x 10 x 1 = 200, and the skylight takes 4 x 2 x 1 = 8 of it, which leaves 192.
// This must hold for the copy, after the group has moved, and after the roof has been taken out of
// the group.
TEST_F(RepeatedFlatsTest, RepeatedRoofsKeepTheirSkylights) {
    const ElementId bench = place(addBench(), {1, 12, 0})->getId();
    Roof* roof = nullptr;
    must([&] {
        const SketchPlane* plane = addSketchPlane(floor);
        roof = Roof::create(&doc, addLayers(1), addSketch(plane, {{0, 0, 0}, {20, 0, 0}, {20, 10, 0}, {0, 10, 0}}));
        Opening::create(&doc, roof->getId(), addSketch(plane, {{2, 2, 0}, {6, 2, 0}, {6, 4, 0}, {2, 4, 0}}));
    });
    must([&] {
        first = ElementGroup::create(&doc, {roof->getId(), bench}, "Roof");
        second = first->place(Trf::translation({0, 30, 0}));
    });
    EXPECT_NEAR(volumeOfAll(twinOf(roof)), 192, 1e-6);
    must([&] { transformElements(&doc, {first->getId()}, Trf::translation({0, -30, 0})); });
    EXPECT_NEAR(volumeOfAll(roof), 192, 1e-6);
    modify([&] { EXPECT_TRUE(first->removeMember(roof->getId())); });
    EXPECT_NEAR(volumeOfAll(roof), 192, 1e-6);
    // The bench is the one member left. The outline and the skylight came into the group with the
    // roof, so they must leave with it, in both flats.
    EXPECT_EQ(first->getMembers().size(), 1u) << "and neither its outline nor its skylight";
    EXPECT_EQ(second->getMembers().size(), 1u);
}

// The roof rises by 0.2 for each unit along x. The array shifts it horizontally, so a copy 30
// further along must be at the same height and not 30 x 0.2 = 6 higher, on the same sloping plane.
TEST_F(RepeatedFlatsTest, ArrayedSlopingRoofsStayAtOneHeight) {
    Roof* roof = nullptr;
    BaseArray* row = nullptr;
    must([&] {
        const RefPlane* slope = draw(new RefPlane(&doc, ElementId(), Plane(XYZ(-0.2, 0, 1).unit(), {0, 0, 9})));
        roof = Roof::create(&doc, addLayers(1),
                            addSketch(addSketchPlane(slope), {{0, 0, 9}, {20, 0, 13}, {20, 10, 13}, {0, 10, 9}}));
        row = BaseArray::create(&doc, {roof->getId()}, Trf::translation({30, 0, 0}), 2);
    });
    const ElementId copy = row->getMember(1)[0];
    // The first roof is moved alone and then together with its copy. In both cases the distance
    // must stay (30, 0, 0), so the copy must neither stay behind nor be moved twice.
    for (const kvo::Set<ElementId>& moved : {kvo::Set<ElementId>{roof->getId()}, {roof->getId(), copy}}) {
        must([&] { transformElements(&doc, moved, Trf::translation({5, 0, 0})); });
        Outline first, second;
        ASSERT_TRUE(roof->getBBox(&first) && doc.getElement(copy)->getBBox(&second));
        EXPECT_TRUE(vecAlmostEqual(second.getMin() - first.getMin(), {30, 0, 0}, 1e-6)) << second.getMin().z;
    }
    // A roof that is higher keeps its height, even if the first one is lowered by the same amount along the slope.
    auto* other = doc.getElementAs<Roof>(copy);
    double height = 0;
    Outline before, now;
    ASSERT_TRUE(other->getHeightAboveLevel(&height));
    // The copy is raised by 1, which is also what a move by 5 along this slope would amount to: 5
    // x 0.2 = 1. The two must not be mistaken for each other, so the copy has to shift by (5, 0,
    // 0) and keep its own height.
    must([&] { other->setHeightAboveLevel(height + 1); });
    ASSERT_TRUE(other->getBBox(&before));
    must([&] { transformElements(&doc, {roof->getId()}, Trf::translation({5, 0, 0})); });
    ASSERT_TRUE(doc.getElement(copy)->getBBox(&now));
    EXPECT_TRUE(vecAlmostEqual(now.getMin() - before.getMin(), {5, 0, 0}, 1e-6)) << now.getMin().z;
}

// The two moves and the creation of the array are in one transaction, without settling in between.
// The array is thus made from a roof that has just moved and moves again before the copy has been
// updated.
TEST_F(RepeatedFlatsTest, SlopingRoofCanBeMovedBeforeAndAfterItIsArrayed) {
    Roof* roof = nullptr;
    must([&] {
        const RefPlane* slope = draw(new RefPlane(&doc, ElementId(), Plane(XYZ(-0.2, 0, 1).unit(), {0, 0, 9})));
        roof = Roof::create(&doc, addLayers(1),
                            addSketch(addSketchPlane(slope), {{0, 0, 9}, {20, 0, 13}, {20, 10, 13}, {0, 10, 9}}));
    });
    const BaseArray* row = nullptr;
    must([&] {
        transformElements(&doc, {roof->getId()}, Trf::translation({5, 0, 0}));
        row = BaseArray::create(&doc, {roof->getId()}, Trf::translation({30, 0, 0}), 2);
        transformElements(&doc, {roof->getId()}, Trf::translation({3, 0, 0}));
    });
    Outline first, second;
    ASSERT_TRUE(roof->getBBox(&first) && doc.getElement(row->getMember(1)[0])->getBBox(&second));
    EXPECT_TRUE(vecAlmostEqual(second.getMin() - first.getMin(), {30, 0, 0}, 1e-6)) << second.getMin().z;
}

TEST_F(RepeatedFlatsTest, ArrayedLandingsRiseWithTheFirstOne) {
    Floor* landing = nullptr;
    BaseArray* row = nullptr;
    must([&] {
        landing = addSlab({0, 0, 0}, {4, 4, 0}, addLayers(0.5), floor);
        // The step includes 1 upwards, so the third landing is 2 above the first. When the first
        // one is raised by 0.5, this distance must stay the same.
        row = BaseArray::create(&doc, {landing->getId()}, Trf::translation({5, 0, 1}), 3);
    });
    must([&] { landing->setHeightAboveLevel(0.5); });
    EXPECT_NEAR(lowOf(doc.getElement(row->getMember(2)[0])).z, lowOf(landing).z + 2, 1e-6);
}

// The group is given the wall alone, and the window is taken in with it, as the lookup of its twin
// shows. Neither the window nor its twin may lose the design option in the process.
TEST_F(RepeatedFlatsTest, GroupingAWallKeepsItsWindowsInTheirOption) {
    const VWall* wall = drawWall({0, 0, 0}, {10, 0, 0});
    FamilyInstance* window = placeIn(addInsertFamily("Window", OST_Windows, {0, 0, 1}, {1, 0, 2}), {3, 0, 0}, wall);
    ElementId option;
    must([&] {
        option = draw(new DesignOptionSet(&doc, "Front"))->addOption("Small windows")->getId();
        window->setDesignOptionId(option);
    });
    must([&] {
        first = ElementGroup::create(&doc, {wall->getId()}, "Front");
        second = first->place(Trf::translation({0, 20, 0}));
    });
    EXPECT_EQ(window->getDesignOptionId(), option);
    EXPECT_EQ(twinOf(window)->getDesignOptionId(), option);
}

// The outline of the roof is on its own plane since the group was rotated.
TEST_F(RepeatedFlatsTest, RotatedRoofSurvivesEditingItsOuterGroup) {
    ElementGroup* inner = nullptr;
    must([&] {
        const RefPlane* slope = draw(new RefPlane(&doc, ElementId(), Plane(XYZ(-0.2, 0, 1).unit(), {0, 0, 9})));
        const Roof* roof = Roof::create(
            &doc, addLayers(1), addSketch(addSketchPlane(slope), {{0, 0, 9}, {20, 0, 13}, {20, 10, 13}, {0, 10, 9}}));
        inner = ElementGroup::create(&doc, {roof->getId()}, "Roof");
    });
    must([&] { rotateElements(&doc, {inner->getId()}, GLine({0, 0, 0}, {0, 0, 1}), 0.6); });
    must([&] {
        first = ElementGroup::create(&doc, {inner->getId()}, "House");
        second = first->place(Trf::translation({100, 0, 0}));
    });
    // The shift by 5 along y isn't along the level lines of the turned slope, so the outline has
    // to leave the plane it was on.
    modify([&] { transformElements(&doc, {inner->getId()}, Trf::translation({0, 5, 0})); });
    EXPECT_EQ(doc.getElementTable().getIds(Roof::s_GetARunTimeClass()).size(), 2u);
}

TEST_F(RepeatedFlatsTest, RepeatedRoomTriggersOnlyOneWarning) {
    Arr<ElementId> members;
    must([&] {
        for (const auto& [from, to] : {std::pair(XYZ(0, 0, 0), XYZ(10, 0, 0)),
                                       {{10, 0, 0}, {10, 8, 0}},
                                       {{10, 8, 0}, {0, 8, 0}},
                                       {{0, 8, 0}, {0, 0, 0}}})
            members.push_back(addWall(from, to, addLayers(0.3))->getId());
        members.push_back(
            RoomElem::create(&doc, makePolygon({{0, 0, 0}, {10, 0, 0}, {10, 8, 0}, {0, 8, 0}}), 3)->getId());
        first = ElementGroup::create(&doc, members, "Flat");
        first->place(Trf::translation({0, 20, 0}));
    });
    // Messages from drawing the flats are dropped. Deleting the second wall then opens the room in
    // both flats, and this must be reported once and not for each copy.
    doc.getFailures()->clearShown();
    modify([&] { doc.deleteElementAndChildren(members[1]); });
    EXPECT_EQ(doc.getFailures()->getShown().size(), 1u);
}

// In an array, unlike in a group, a copy may have its own width, direction, type or height. Values
// that a copy has changed stay when the first member changes, while those it hasn't touched go on
// following.
TEST_F(RepeatedFlatsTest, ArrayMembersKeepIndividualChanges) {
    const FamilySymbol *desks = addDesk(), *benches = addBench();
    FamilyInstance* first = place(desks, {1, 1, 0});
    VWall* wall = drawWall({0, 20, 0}, {10, 20, 0});
    BaseArray *row = nullptr, *walls = nullptr;
    must([&] {
        row = BaseArray::create(&doc, {first->getId()}, Trf::translation({6, 0, 0}), 4);
        walls = BaseArray::create(&doc, {wall->getId()}, Trf::translation({0, 6, 0}), 2);
    });
    const auto copy = [&](int index) { return doc.getElementAs<FamilyInstance>(row->getMember(index)[0]); };
    const auto set = [&](FamilyInstance* desk, double width) {
        const DoubleParameterValue value(width);
        EXPECT_EQ(desk->setParameterValue(FURNITURE_WIDTH, &value), Err_Success);
    };
    EXPECT_EQ(change([&] {
                  set(copy(1), 4);
                  copy(2)->flipX();
                  Drawing::changeType(copy(3), benches->getId());
                  doc.getElementAs<VWall>(walls->getMember(1)[0])->setHeight(7);
              }),
              Err_Success);
    const XYZ flipped = lowOf(copy(2));
    // The first desk gets another place and width, and the first wall is flipped. The copies must
    // combine this with their own changes: the second desk keeps its width of 4 but moves, and the
    // second wall keeps its height of 7 but is flipped.
    must([&] {
        transformElements(&doc, {first->getId()}, Trf::translation({0, 1, 0}));
        set(first, 3);
        wall->setFlipped(true);
    });
    must([&] { markAllAtomsTouched(&doc); });
    EXPECT_NEAR(widthOf(copy(1)), 4, 1e-6);
    EXPECT_NEAR(widthOf(copy(2)), 3, 1e-6) << "all others follow";
    // The flipped desk extends towards smaller x, so the width it gains from 2 to 3 moves its low
    // corner by -1. The shift by 1 along y comes from the first desk.
    EXPECT_LT(vecDist(lowOf(copy(2)), flipped + XYZ(-1, 1, 0)), 1e-6);
    EXPECT_EQ(copy(3)->getTypeId(), benches->getId());
    const auto* second = doc.getElementAs<VWall>(walls->getMember(1)[0]);
    EXPECT_EQ(second->getHeight(), 7);
    EXPECT_TRUE(second->isFlipped_());
    // A new member is made from the first one, with its width of 3, and not from its neighbour.
    // Adding it must also leave the width of the second desk as it was.
    EXPECT_EQ(change([&] { EXPECT_EQ(row->setCount(5), Err_Success); }), Err_Success);
    EXPECT_NEAR(widthOf(copy(1)), 4, 1e-6);
    EXPECT_NEAR(widthOf(copy(4)), 3, 1e-6);
}

// Six benches round a tree.
struct RingTest : RepeatedFlatsTest {
    const FamilyInstance* bench = place(addBench(), {5, 0, 0});
    BaseArray* ring = nullptr;
    RingTest() {
        must([&] { ring = BaseArray::create(&doc, {bench->getId()}, turn(std::numbers::pi / 3), 6); });
    }
    // The tests paste, so the clipboard is emptied here. A destructor also runs when an ASSERT has
    // ended the test early.
    ~RingTest() override { clearClipboards(); }
    static Trf turn(double angle) {
        Trf trf;
        trf.setToRotationAtPoint({0, 0, 0}, {0, 0, 1}, angle);
        return trf;
    }
    // Member `i` is expected at `i` times 60 degrees round the given centre. The origin is
    // compared and not the box, since the box of a turned bench doesn't begin at its insertion
    // point.
    void expectRing(const BaseArray* of, const XYZ& centre) {
        for (int i = 0; i < 6; ++i)
            expectAt(doc.getElementAs<FamilyInstance>(of->getMember(i)[0]),
                     centre + turn(i * std::numbers::pi / 3).mapPoint({5, 0, 0}));
    }
    // Pastes the elements 30 further along x and returns the array among them, or null if none was
    // pasted. This tells whether the row was duplicated or its members became single elements.
    const BaseArray* paste(const Arr<ElementId>& ids) {
        EXPECT_EQ(copyToClipboard(&doc, nullptr, ids), Err_Success);
        PasteOptions options;
        options.trf = Trf::translation({30, 0, 0});
        Arr<ElementId> pasted;
        EXPECT_EQ(change([&] { EXPECT_EQ(pasteFromClipboard(&doc, nullptr, options, &pasted), Err_Success); }),
                  Err_Success);
        const BaseArray* found = nullptr;
        for (const ElementId id : pasted)
            if (const auto* array = doc.getElementAs<BaseArray>(id))
                found = array;
        return found;
    }
};

// A single bench is pasted without an array, and the ring must not gain or lose a member by this.
// When all six are copied, although the array itself isn't selected, a second ring must appear
// round (30, 0, 0).
TEST_F(RingTest, RingIsOnlyDuplicatedWhenPastedAsAWhole) {
    EXPECT_FALSE(paste({bench->getId()}));
    expectRing(ring, {0, 0, 0});
    Arr<ElementId> all;
    for (int i = 0; i < 6; ++i)
        all.push_back(ring->getMember(i)[0]);
    const BaseArray* copy = paste(all);
    ASSERT_TRUE(copy);
    expectRing(ring, {0, 0, 0});
    expectRing(copy, {30, 0, 0});
}

TEST_F(RingTest, RingsOfWallsStayClosedWhenTheFirstOneMovesOutwards) {
    // This is the distance from the centre to the sides of a hexagon with sides of 10, so the six
    // turned walls meet at their ends.
    const double middle = 10 * std::cos(std::numbers::pi / 6);
    VWall* first = drawWall({middle, -5, 0}, {middle, 5, 0});
    must([&] { ring = BaseArray::create(&doc, {first->getId()}, turn(std::numbers::pi / 3), 6); });
    must([&] { autoJoin(&doc, true, {}); });
    // Moving the wall outwards by a tenth of that distance enlarges the whole hexagon by a tenth.
    // Its corners stay closed only if all sides grow from 10 to 11, which gives the volume 0.3 x 3
    // x 11 for each.
    must([&] { move(first, {middle / 10, 0, 0}); });
    for (int i = 0; i < 6; ++i)
        EXPECT_NEAR(volumeOf(doc.getElement(ring->getMember(i)[0])), 0.3 * 3 * 11, 1e-6) << i;
}

// One window is in a group while its wall is selected directly, and the other is selected directly
// while its wall is in a group. Each would be moved twice if it went with its host and also by
// itself or with its group.
TEST_F(RepeatedFlatsTest, PartlyGroupedWallsAndWindowsMoveOnce) {
    const VWall *front = drawWall({0, 0, 0}, {10, 0, 0}), *back = drawWall({0, 9, 0}, {10, 9, 0});
    const FamilySymbol* type = addInsertFamily("Window", OST_Windows, {-0.5, 0, 0}, {0.5, 0, 1});
    const FamilyInstance* windows[] = {placeIn(type, {4, 0, 1}, front), placeIn(type, {4, 9, 1}, back)};
    kvo::Set<ElementId> all{front->getId(), windows[1]->getId()};
    must([&] {
        all.insert(ElementGroup::create(&doc, {windows[0]->getId()}, "Window")->getId());
        all.insert(ElementGroup::create(&doc, {back->getId()}, "Wall")->getId());
    });
    const GLine axis({2, 1, 0}, {2, 1, 1});
    // A plane is given by its normal and then a point, while `setMirrorTrf` below takes the point
    // first. Both describe the mirror at x = -1.
    const Plane mirror({1, 0, 0}, {-1, 0, 0});
    Trf turn, mirrored;
    turn.setToRotationAtPoint({2, 1, 0}, {0, 0, 1}, std::numbers::pi / 2);
    mirrored.setMirrorTrf({-1, 0, 0}, {1, 0, 0});
    const Trf shift = Trf::translation({7, 3, 0});
    const std::pair<Trf, std::function<Err()>> ways[] = {
        {shift, [&] { return transformElements(&doc, all, shift); }},
        {turn, [&] { return rotateElements(&doc, all, axis, std::numbers::pi / 2); }},
        {mirrored, [&] { return mirrorElements(&doc, all, mirror); }},
    };
    // The window at (4, 0, 1) should go to (11, 3, 1) with the shift, to (3, 3, 1) with the
    // quarter turn about (2, 1), and to x = -2 - 4 = -6 with the mirror. Each step is undone, so
    // the next one starts from the same places.
    for (const auto& [way, work] : ways) {
        must([&] { EXPECT_EQ(work(), Err_Success); });
        expectAt(windows[0], way.mapPoint({4, 0, 1}));
        expectAt(windows[1], way.mapPoint({4, 9, 1}));
        ASSERT_TRUE(doc.getTransactions().undo());
    }
}

// The wall is moved, not the rows in it, and the rows must turn with it. It isn't enough that the
// first member follows: the step between members has to be turned as well, or the others would
// leave the wall.
TEST_F(RepeatedFlatsTest, ArraysMoveWithTheirHostWall) {
    const FamilySymbol *windows = addInsertFamily("Window", OST_Windows, {-0.5, 0, 0}, {0.5, 0, 1}),
                       *sockets = addSocketFamily();
    Trf way;
    way.setToRotationAtPoint({0, 5, 0}, {0, 0, 1}, 0.35);
    for (const int count : {2, 4}) {
        const VWall* wall = drawWall({0, 0, 0}, {12, 0, 0});
        const FamilyInstance* members[] = {
            placeIn(windows, {1, 0, 1}, wall),
            placeOn(sockets, wall, wall->getSideFaceId(0, true), {2, 0.15, 0.5}, {1, 0, 0})};
        BaseArray* rows[2] = {};
        must([&] {
            for (int i : {0, 1})
                rows[i] = BaseArray::create(&doc, {members[i]->getId()}, Trf::translation({3, 0, 0}), count);
        });
        // The places are noted before the wall moves. Member `k` was then 3 * k further along x,
        // and this point is put through the rotation for comparison.
        const XYZ starts[] = {members[0]->getTrf().getOrigin(), members[1]->getTrf().getOrigin()};
        must([&] { EXPECT_EQ(transformElements(&doc, {wall->getId()}, way), Err_Success); });
        for (int i : {0, 1})
            for (int k = 0; k < count; ++k) {
                const XYZ at = doc.getElementAs<FamilyInstance>(rows[i]->getMember(k)[0])->getTrf().getOrigin();
                EXPECT_LT(vecDist(at, way.mapPoint(starts[i] + XYZ(3.0 * k, 0, 0))), 1e-6)
                    << count << ", row " << i << ", member " << k;
            }
        must([&] { doc.deleteElementAndChildren(wall->getId()); });
    }
}

// Each beam rests on its own post and on the next one.
TEST_F(RepeatedFlatsTest, RepeatedPergolaKeepsBeamsOnTheirPosts) {
    const ElementId posts = ColumnFamily{.width = 0.5}.load(&doc)->getId(), beams = BeamFamily().load(&doc)->getId();
    BaseArray* row = nullptr;
    must([&] {
        const Element* post =
            ColumnFamily::place(this, doc.getElementAs<FamilySymbol>(posts), {0, 0, 0}, floor, addLevel(8));
        const Element* beam =
            draw(FamilyInstance::create(&doc, new GLine({0, 0, 8}, {6, 0, 8}), beams, StructuralType::Beam));
        row = BaseArray::create(&doc, {post->getId(), beam->getId()}, Trf::translation({6, 0, 0}), 4);
    });
    const auto expectLengths = [&](const char* when) {
        const int last = row->getCount() - 1;
        for (int i = 0; i <= last; ++i)
            EXPECT_NEAR(volumeOfAll(doc.getElement(row->getMember(i)[1])), 0.5 * (6 - (i < last ? 0.5 : 0.25)), 1e-6)
                << when << ", beam " << i;
    };
    must([&] { autoJoin(&doc, true, {}); });
    expectLengths("joined");
    // With the fifth member, the beam that used to be the last gets a post at its end and has to
    // be shortened to 5.5. The free end passes to the new one.
    must([&] { EXPECT_EQ(row->setCount(5), Err_Success); });
    expectLengths("one more bay");
    // A shift by zero involves the first post in a move without changing its place. Nothing may
    // come loose through this or through the recomputation that follows.
    must([&] { transformElements(&doc, {row->getMember(0)[0]}, Trf::translation({0, 0, 0})); });
    must([&] { markAllAtomsTouched(&doc); });
    expectLengths("computed anew");
}

// Beginning, changing and finishing are three separate transactions, so the open state has to
// outlast each commit. The bench is moved to the level at 10 in the second one, and its twin must
// be there after the third.
TEST_F(RepeatedFlatsTest, GroupModificationCanSpanSeveralTransactions) {
    FamilyInstance* bench = place(addBench(), {1, 2, 0});
    const Level* upper = nullptr;
    must([&] { upper = addLevel(10); });
    must([&] { first = ElementGroup::create(&doc, {bench->getId()}, "Flat"); });
    must([&] { second = first->place(Trf::translation({0, 50, 0})); });
    must([&] { first->beginModification(); });
    must([&] {
        const ElementIdParameterValue level(upper->getId());
        EXPECT_EQ(bench->setParameterValue(FAMILY_LEVEL_PARAM, &level), Err_Success);
    });
    must([&] { EXPECT_EQ(first->finishModification(), Err_Success); });
    EXPECT_NEAR(lowOf(bench).z, 10, 1e-6);
    EXPECT_NEAR(lowOf(twinOf(bench)).z, 10, 1e-6);
}

// The members are initialised in the order in which they are declared, so the beam type is loaded
// before `drawBeam` needs it. The twin is 50 away along y, far from the beams that the tests draw
// next to the original.
struct RepeatedBeamTest : RepeatedFlatsTest {
    const ElementId beams = BeamFamily().load(&doc)->getId();
    FamilyInstance* member = drawBeam({0, 0, 8}, {10, 0, 8});

    RepeatedBeamTest() {
        must([&] { first = ElementGroup::create(&doc, {member->getId()}, "Bay"); });
        must([&] { second = first->place(Trf::translation({0, 50, 0})); });
    }
    FamilyInstance* drawBeam(const XYZ& from, const XYZ& to) {
        FamilyInstance* beam = nullptr;
        must([&] {
            beam = draw(FamilyInstance::create(&doc, new GLine(from, to), beams, StructuralType::Beam));
            // Just the new beam is passed, but a join concerns both sides, so the end of an
            // existing beam that it meets can change as well.
            autoJoin(&doc, false, {beam->getId()});
        });
        return beam;
    }
};

// Both parts belong to the same group or array as the original.
TEST_F(RepeatedBeamTest, SplittingAGroupedBeamSplitsItsTwin) {
    ElementId rest;
    const auto split = [&] {
        return SplitHelper::createHelper(member)->splitElem(&doc, {4, 0, 8}, {0, 0, -1}, 0.1, nullptr, &rest);
    };
    must([&] { EXPECT_NE(split(), Err_Success) << "it would differ from its twin"; });
    modify([&] { EXPECT_EQ(split(), Err_Success); });
    EXPECT_NEAR(widthOf(twinOf(member)), 4, 1e-6);
    EXPECT_NEAR(widthOf(twinOf(doc.getElement(rest))), 6, 1e-6);

    // From here on, `member` is another beam that belongs to no group, so it can be split
    // directly. The assembly around it must then contain both parts.
    member = drawBeam({0, 20, 8}, {10, 20, 8});
    const Assembly* assembly = nullptr;
    must([&] { assembly = Assembly::create(&doc, {member->getId()}); });
    must([&] {
        EXPECT_EQ(SplitHelper::createHelper(member)->splitElem(&doc, {4, 20, 8}, {0, 0, -1}, 0.1, nullptr, &rest),
                  Err_Success);
    });
    EXPECT_EQ(assembly->getMemberIds(), (kvo::Set<ElementId>{member->getId(), rest}));
}

// Only the elements that it meets outside may differ between twins.
TEST_F(RepeatedBeamTest, JoiningAGroupedBeamLeavesItsTwinUnjoined) {
    // Asks the member's own rules whether a given kind of data may be changed at the moment,
    // without changing anything. The joins at its ends may change with the group closed, but its
    // transform may not until the group is opened.
    const auto mayTouch = [&](int atom) {
        return member->getRegenHelper()->allowAtomToBeTouched(&doc, Atom(atom, member->getId()), CollectedAtoms());
    };
    drawBeam({10, 0, 8}, {10, 10, 8});
    EXPECT_TRUE(mayTouch(AtomType::StructEndJoins));
    EXPECT_FALSE(mayTouch(AtomType::InstanceTransform));
    modify([&] { EXPECT_TRUE(mayTouch(AtomType::InstanceTransform)); });
    // The beam that was drawn meets the end of the original, which grows into the corner. The twin
    // has no neighbour there, so its volume has to stay smaller, even after the group has been
    // opened and finished.
    EXPECT_GT(volumeOfAll(member), volumeOfAll(twinOf(member)) + 0.1);
}

}  // namespace
