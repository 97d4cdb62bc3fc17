// Shared families nested in a component are separate elements, and follow the component.
#include "Family/FamilyVersionKey.h"
#include "Formex/Plane.h"
#include "Gathra/ElementGroup.h"
#include "Instances/FamilyInstance.h"
#include "Kernova/Curves/CurveDriver.h"
#include "Kernova/Datums/Level.h"
#include "Kernova/Instances/SubInstDescriptorInterface.h"
#include "Ostrel/DebugMode.h"
#include "Pictal/GLine.h"
#include "Pictal/Pick.h"
#include "Replico/BaseArray.h"
#include "TovelDB/Copying/CopyElementsInPlace.h"
#include "TovelDB/DLLAccess_Tarnhold.h"
#include "TovelDB/Document/ElemRecAccess.h"
#include "TovelDB/Document/ElementTable.h"
#include "TovelDB/Helpers/DeletePicks.h"
#include "TovelDB/Helpers/MoveHelper.h"
#include "TovelDB/Parameters/ParameterValue.h"
#include "TovelDB/Pasting/PasteClipboard.h"
#include "TovelDB/Project/DesignOptionMgr.h"
#include "TovelDB/Transactions/DocFailures.h"
#include "TovelDB/Views/DBView.h"
#include "TovelDB/Views/ViewGraphics.h"
#include "tests/Instances/FurnishedProject.h"
#include "tests/Regeneration/LoadedBoard.h"
#include "tests/support/Phases.h"

#include <algorithm>
#include <functional>
#include <utility>

namespace {

// A kitchen unit with a tap at (5.5, 1, 3), and a handle that is only visible in fine views.
struct SubInstanceTest : ProjectWithFamily {
    // These two are the types nested in the family. The placed parts have the same types, which is
    // how findPart tells them apart.
    FamilySymbol* tap = nullptr;
    FamilySymbol* handle = nullptr;
    FamilySymbol* type = nullptr;
    Level* floor = nullptr;

    // The order of the changes matters: the lock needs a reference of the tap, so the tap is
    // nested first, and the family is loaded when its content is complete.
    SubInstanceTest() {
        RefPlane* right = nullptr;
        FamilyInstance* tapInFamily = nullptr;
        change([&] {
            table->addUserParam(FURNITURE_WIDTH, 6.0);
            RefPlane* left = addPlane(0, 0);
            right = addPlane(0, 6);
            left->setDefinesOrigin(true);
            label(left, right, FURNITURE_WIDTH);
            tap = addShared("Tap");
            handle = addShared("Handle");
        });
        change([&] {
            tapInFamily = nest(tap, {5.5, 1, 3});
            // With coarse and medium switched off, only the fine level remains for the handle.
            FamElemVisibility fine(true);
            fine.setCoarse(false);
            fine.setMedium(false);
            nest(handle, {3, 0, 2})->setVisibility(fine);
        });
        change([&] {
            GeomRef middle;
            EXPECT_TRUE(tapInFamily->convertPickToGeomRef(
                *tapInFamily->getReferences(FamilyInstanceReferenceType::CenterLeftRight)[0], &middle));
            // The lock keeps the tap 0.5 to the left of the right plane. At width 6 it is at 5.5,
            // and at width 8 it is at 7.5.
            LinearConstraint::create(&doc, {refTo(right), middle}, {1, 0, 0}, {0, 0, 1}, ElementId())
                ->setSegLocked(evaluator, 0, true);
        });
        change([&] {
            load("Kitchen unit");
            type = addType("Six", 6.0);
            floor = addLevel(0);
        });
    }
    // Makes a shared family with nothing but a named centre plane, which is the reference that the
    // constructor locks for the tap.
    FamilySymbol* addShared(const char* name) {
        Family* nested = addSharedFamily(name);
        {
            // The setter lives only in this block, so it is gone again before the symbol is
            // created and drawn.
            const FamIdSetter content(&doc, nested->getId());
            addPlane(0, 0)->setReferenceName(FamilyPredefRef::CenterLeftRight);
        }
        nested->computeAndSetFamilyReferenceIdxMgr(nested);
        FamilySymbol* symbol = draw(nested->createSymbol());
        symbol->setName(name);
        return symbol;
    }
    FamilyInstance* nest(const FamilySymbol* symbol, XYZ at) {
        return draw(FamilyInstance::create(&doc, at.data(), symbol->getId()));
    }
    FamilyInstance* place(XYZ at) {
        FamilyInstance* unit = nullptr;
        change([&] {
            unit = draw(FamilyInstance::create(&doc, at.data(), type->getId(), nullptr, ElementId(), floor->getId()));
        });
        return unit;
    }
    // Goes through the ids in the unit's table and returns the first instance of the given type,
    // or null if there is none. Callers get a pointer into the document, so it must not be used
    // after the part is deleted.
    FamilyInstance* findPart(const FamilyInstance* unit, const FamilySymbol* symbol) {
        for (const auto& [id, index] : unit->getSubInstTable())
            if (auto* part = doc.getElementAs<FamilyInstance>(id); part && part->getTypeId() == symbol->getId())
                return part;
        return nullptr;
    }
};

TEST_F(SubInstanceTest, NestedTapsAreSeparateElementsThatFollowTheirUnit) {
    FamilyInstance* unit = place({10, 0, 0});
    ASSERT_EQ(unit->getSubInstTable().size(), 2u);
    FamilyInstance* part = findPart(unit, tap);
    ASSERT_TRUE(part);
    EXPECT_EQ(part->getSuperInstance(), unit);
    // Looks the part up again each time, so a tap that was replaced by a new element fails even if
    // it is in the right place. The transform and the reported origin must also agree.
    const auto expectTap = [&](const XYZ& at) {
        EXPECT_EQ(findPart(unit, tap), part);
        XYZ origin;
        part->getInstanceOrigin(&origin);
        for (const XYZ& place : {part->getTrf().getOrigin(), origin})
            EXPECT_TRUE(vecAlmostEqual(place, at)) << place.x << ' ' << place.y << ' ' << place.z;
    };
    expectTap({15.5, 1, 3});
    // The right plane moves to 8, so the tap goes to 10 + 8 - 0.5 = 17.5.
    EXPECT_EQ(change([&] { EXPECT_EQ(setWidth(type, 8), Err_Success); }), Err_Success);
    expectTap({17.5, 1, 3});
    ASSERT_TRUE(doc.getTransactions().undo());
    expectTap({15.5, 1, 3});
    ASSERT_TRUE(doc.getTransactions().redo());
    // The unit's origin is at y = 0, so the flip takes the tap from y = 1 to y = -1 and leaves x
    // alone.
    change([&] { unit->flipY(); });
    expectTap({17.5, -1, 3});
    EXPECT_TRUE(part->isMirrored());
    const XYZ step(0, 2, 0);
    // The step is added in project directions although the unit is flipped: -1 + 2 = 1.
    change([&] { unit->move(step.data(), nullptr); });
    expectTap({17.5, 1, 3});

    // The ids are collected before the deletion, because the parts can no longer be looked up
    // through the unit afterwards.
    const ElementId ids[] = {unit->getId(), part->getId(), findPart(unit, handle)->getId()};
    change([&] { doc.deleteElementAndChildren(unit->getId()); });
    for (ElementId id : ids)
        EXPECT_FALSE(doc.getElement(id));
    ASSERT_TRUE(doc.getTransactions().undo());
    for (ElementId id : ids)
        EXPECT_TRUE(doc.getElement(id));

    // The link between unit and part has to survive saving as well. A width of 7 in the reopened
    // document moves the tap to 10 + 7 - 0.5 = 16.5, and the element fetched before the change
    // must show it.
    const Owner<ADocument> again = reopen();
    const auto* reopened = again->getElementAs<FamilyInstance>(ids[1]);
    ASSERT_TRUE(reopened);
    EXPECT_TRUE(vecAlmostEqual(reopened->getTrf().getOrigin(), XYZ(17.5, 1, 3)));
    changeIn(again.get(), [&] { setWidth(again->getElementAs<FamilySymbol>(type->getId()), 7); });
    EXPECT_TRUE(vecAlmostEqual(reopened->getTrf().getOrigin(), XYZ(16.5, 1, 3)));
}

TEST_F(SubInstanceTest, PartsFollowATypeWithASeparateFamilyDocument) {
    separate();
    // Both messages are expected twice, once for each of the two nested families, and each call
    // claims one report.
    for (int i = 0; i < 2; ++i)  // the families of the parts are incomplete
        for (const char* report : {"No UnitsElem in family!", "Uugh - could not find a preview-worthy view"})
            EXPECT_TRUE(claimReport(report));
    FamilyInstance* unit = place({10, 0, 0});
    const FamilyInstance* part = findPart(unit, tap);
    ASSERT_TRUE(part);
    EXPECT_TRUE(vecAlmostEqual(part->getTrf().getOrigin(), XYZ(15.5, 1, 3)));
    EXPECT_EQ(change([&] { EXPECT_EQ(setWidth(type, 8), Err_Success); }), Err_Success);
    EXPECT_EQ(findPart(unit, tap), part);
    EXPECT_TRUE(vecAlmostEqual(part->getTrf().getOrigin(), XYZ(17.5, 1, 3))) << part->getTrf().getOrigin().x;
}

TEST_F(SubInstanceTest, PartsTakeTheirTypeFromTheirUnit) {
    FamilyInstance* part = findPart(place({10, 0, 0}), tap);
    FamilySymbol* other = nullptr;
    change([&] {
        // The other type comes from the tap's own family, so a refusal can only be due to the tap
        // being a part, not to a foreign family.
        other = draw(tap->getSymbolFamily()->createSymbol());
        other->setName("Other tap");
    });
    EXPECT_FALSE(part->isValidType(ElemRecAccess(other)));
    // The refused call returns an error inside the change, and the type is compared afterwards to
    // show that nothing was altered.
    change([&] { EXPECT_EQ(Drawing::changeType(part, other->getId()), Err_Forbidden); });
    EXPECT_EQ(part->getTypeId(), tap->getId());
}

// The part exists in every view, but is only drawn in fine ones.
TEST_F(SubInstanceTest, APartIsDrawnOnlyAtItsDetailLevels) {
    const FamilyInstance* part = findPart(place({10, 0, 0}), handle);
    DBView3d* view = nullptr;
    change([&] { view = draw(new DBView3d(&doc, ElementId())); });
    for (const auto level : {ViewDetailLevel::Coarse, ViewDetailLevel::Middle, ViewDetailLevel::Detailed}) {
        change([&] { view->setViewDetailLevel(level); });
        const std::vector<ViewGraphics> drawn = collectViewGraphics(view);
        // Compares two truth values, so the test fails both when the handle is drawn at a coarser
        // level and when it is absent at the finest.
        EXPECT_EQ(std::any_of(drawn.begin(), drawn.end(),
                              [&](const ViewGraphics& graphics) { return graphics.m_elementId == part->getId(); }),
                  level == ViewDetailLevel::Detailed);
    }
}

// The host's access to parts, without using the module's classes.
TEST_F(SubInstanceTest, OtherModulesCanListATypesNestedParts) {
    DLLAccess_Tarnhold* module = DLLAccess_Tarnhold::getInstance();
    place({10, 0, 0});
    const Arr<int> indices = module->getFamSubInstDescriptors(type);
    ASSERT_EQ(indices.size(), 2);
    // The caller owns the returned descriptor. Its transform is relative to the type, so the tap
    // is at 5.5 here and not at 15.5 as in the placed unit.
    const Owner<SubInstDescriptorInterface> first = module->getFamSubInstDescriptor(type, indices[0]);
    EXPECT_EQ(first->getMasterSymId(), tap->getId());
    EXPECT_TRUE(vecAlmostEqual(first->getRelTrf()->getOrigin(), XYZ(5.5, 1, 3)));
    EXPECT_FALSE(first->isFlippedX() || first->isFlippedY());
    // An index beyond the last one gives null, and a type without nested parts gives an empty
    // list.
    EXPECT_FALSE(module->getFamSubInstDescriptor(type, indices[1] + 1));
    EXPECT_TRUE(module->getFamSubInstDescriptors(tap).empty());
}

// A planter with a kerb along a line from (1, 1) to (4, 1).
TEST_F(ProjectWithFamily, TheLineOfANestedKerbMatchesItsSolid) {
    FamilySymbol* kerbs = nullptr;
    const FamilySymbol* planters = nullptr;
    FamilyInstance *drawn = nullptr, *planter = nullptr;
    change([&] {
        Family* nested = addSharedFamily("Kerb");
        {
            const FamIdSetter content(&doc, nested->getId());
            drawKerbFamily(nested);
        }
        kerbs = draw(nested->createSymbol());
        kerbs->setName("Kerb");
    });
    change([&] {
        const Level* level = addLevel(0);
        // This kerb is drawn in the family along a line of length 3. The planter's own kerb is a
        // separate element that must copy the line, moved to where the planter is.
        drawn =
            draw(FamilyInstance::create(&doc, new GLine({1, 1, 0}, {4, 1, 0}), kerbs->getId(),
                                        StructuralType::NonStructural, addSketchPlane(level)->getId(), level->getId()));
    });
    change([&] {
        table->setAppVersionAtLoadFam(FamilyVersionKey::Current);
        table->setAppVersionAtInitialLoadFam(FamilyVersionKey::Current);
        table->addUserParam(FURNITURE_WIDTH, 6.0);
        load("Planter");
        planters = addType("Six", 6.0);
    });
    change([&] {
        XYZ at(10, 0, 0);
        planter = draw(
            FamilyInstance::create(&doc, at.data(), planters->getId(), nullptr, ElementId(), addLevel(0)->getId()));
    });
    // The size has to be asserted before the first entry is used below, since an empty table has
    // no first entry.
    ASSERT_EQ(planter->getSubInstTable().size(), 1u);
    const auto* kerb = doc.getElementAs<FamilyInstance>(planter->getSubInstTable().begin()->first);
    // Fetches the curve anew on each call, as a change may replace it. The length parameter is
    // compared with the distance between the expected ends, so it cannot lag behind the line.
    const auto expectLine = [&](const XYZ& start, const XYZ& end, const char* what) {
        const GCurve* line = kerb->getCurveDriver()->getCurve();
        EXPECT_TRUE(vecAlmostEqual(line->getEnd(0), start, 1e-6) && vecAlmostEqual(line->getEnd(1), end, 1e-6)) << what;
        EXPECT_NEAR(kerb->getParameterValue(FAMILY_LINE_LENGTH_PARAM)->asDouble(), vecDist(start, end), 1e-6) << what;
    };
    expectLine({11, 1, 0}, {14, 1, 0}, "placed");
    change([&] { move(planter, {0, 2, 0}); });
    expectLine({11, 3, 0}, {14, 3, 0}, "moved");
    change([&] {
        drawn->getCurveDriverForWrite()->setLineEnd(drawn, 1, {5, 1, 0});
        doc.getElementAs<FamilySymbol>(planters->getId())->markTouchedAfterParamChange();
    });
    expectLine({11, 3, 0}, {15, 3, 0}, "longer in the family");
}

TEST_F(FurnishedProject, DraggingAChairMovesItsWholeTable) {
    // Checks the table's position, its four chairs and their link to it. Chairs are matched by
    // corner, so their order in the table does not matter. The document is an argument because
    // changeAndBack passes in the one to check.
    const auto expectSet = [](const ADocument& document, ElementId id, const XYZ& at) {
        const auto* table = document.getElementAs<FamilyInstance>(id);
        ASSERT_TRUE(table);
        expectAt(table, at);
        ASSERT_EQ(table->getSubInstTable().size(), 4u);
        for (const XYZ& corner : corners)
            EXPECT_TRUE(std::any_of(table->getSubInstTable().begin(), table->getSubInstTable().end(),
                                    [&](const auto& part) {
                                        const auto* chair = document.getElementAs<FamilyInstance>(part.first);
                                        return chair && chair->getSuperInstanceId() == id &&
                                               vecAlmostEqual(chair->getTrf().getOrigin(), at + corner);
                                    }))
                << corner.x << ' ' << corner.y;
    };
    const FamilyInstance* table = place(addTableWithChairs(), {3, 3, 0});
    const ElementId id = table->getId(), chair = table->getSubInstTable().begin()->first;
    AString reason;
    // Deleting by pick is refused with a reason for the user, and the table must still be complete
    // for the steps below.
    change([&] { EXPECT_EQ(deletePicks(&doc, {Pick(chair)}, &reason), Err_Forbidden); });
    EXPECT_EQ(reason, "It is part of another component and can only be deleted with it.");
    const XYZ step(1, 2, 0);
    // The chair passes the step on to its table: (3, 3) becomes (4, 5) for the whole set. The
    // change is still in force after changeAndBack, so later checks start from (4, 5).
    changeAndBack([&] { doc.getElementAs<FamilyInstance>(chair)->move(step.data(), nullptr); },
                  [&](const ADocument& document, bool isMoved) {
                      expectSet(document, id, isMoved ? XYZ(4, 5, 0) : XYZ(3, 3, 0));
                  });
    kvo::Map<ElementId, ElementId> copies;
    // The map leads from each original id to that of its copy. The copy starts in the same place
    // as the original, at (4, 5).
    change([&] { EXPECT_EQ(copyElementsInPlace(&doc, nullptr, {id}, &copies), Err_Success); });
    const ElementId copy = copies[id];
    // Moving the copy must leave the first table at (4, 5). If the copied chairs were still tied
    // to the original, one of the two sets would fail.
    changeAndBack([&] { doc.getElementAs<FamilyInstance>(copy)->move(step.data(), nullptr); },
                  [&](const ADocument& document, bool isMoved) {
                      expectSet(document, id, {4, 5, 0});
                      expectSet(document, copy, isMoved ? XYZ(5, 7, 0) : XYZ(4, 5, 0));
                  });
}

TEST_F(FurnishedProject, DoorsAndTheirKnobsAreCopiedWithTheWall) {
    const FamilySymbol* knob = addFamily("Knob", OST_GenericModel, [&](Family* family) {
        family->setShared(true);
        addBlock({0, 0, 0}, {0.1, 0.1, 0.1});
    });
    const FamilySymbol* type = addInsertFamily("Door", OST_Doors, {0, 0, 0}, {0.9, 0, 2.1}, [&] {
        XYZ at(0.8, -0.15, 1);
        draw(FamilyInstance::create(&doc, at.data(), knob->getId()));
    });
    VWall* wall = nullptr;
    change([&] { wall = addWall({0, 0, 0}, {8, 0, 0}, addLayers(0.3)); });
    const FamilyInstance* door = placeIn(type, {3, 0, 0}, wall);
    ASSERT_EQ(door->getSubInstTable().size(), 1u);
    const ElementId part = door->getSubInstTable().begin()->first;
    // Only the door was placed, so the knob must have got its schedule level without being given
    // one.
    EXPECT_EQ(doc.getElement(part)->getParameterValue(SCHEDULE_LEVEL_PARAM)->asElementId(), floor->getId());
    kvo::Map<ElementId, ElementId> copies;
    // Just the wall's id is passed in. The door and, one step further, its knob have to be brought
    // along by the copy.
    change([&] { EXPECT_EQ(copyElementsInPlace(&doc, nullptr, {wall->getId()}, &copies), Err_Success); });
    EXPECT_TRUE(copies.count(door->getId()));
    EXPECT_TRUE(copies.count(part));
}

// Each call is refused for a chair and works for the table, whether or not chairs are selected as well.
TEST_F(FurnishedProject, ANestedChairCannotBeEditedAlone) {
    FamilySymbol* tables = addTableWithChairs();
    // A shared table becomes an element of its own inside the set. This gives three levels, set,
    // table and chair, so that parts of parts are covered too.
    change([&] { tables->getSymbolFamily()->setShared(true); });
    const ElementId set = place(addFamily("Set", OST_Furniture,
                                          [&](Family*) {
                                              XYZ at;
                                              draw(FamilyInstance::create(&doc, at.data(), tables->getId()));
                                          }),
                                {3, 3, 0})
                              ->getId();
    // Returns the first part of a component. It needs a component with at least one part, because
    // the table is not checked for being empty.
    const auto partOf = [&](ElementId whole) {
        return doc.getElementAs<FamilyInstance>(whole)->getSubInstTable().begin()->first;
    };
    const ElementId table = partOf(set), chair = partOf(table);
    const auto numInstances = [&] { return doc.getElementTable().getIds(FamilyInstance::s_GetARunTimeClass()).size(); };
    const Trf aside = Trf::translation({0, 5, 0});
    using Ids = Arr<ElementId>;
    // Some of the calls below take a set of ids and others a list, so the ids are kept as a list
    // and converted where needed.
    const auto asSet = [](const Ids& ids) { return kvo::Set<ElementId>(ids.begin(), ids.end()); };
    struct Call {
        const char* name;
        std::function<bool(const Ids&)> isDone;
    };
    // Each entry returns true if the call worked. Most functions return an error code that is zero
    // on success, hence the negation, while the array returns a pointer that is null when refused.
    const Call calls[] = {
        {"move", [&](const Ids& ids) { return !transformElements(&doc, asSet(ids), aside); }},
        {"turn",
         [&](const Ids& ids) {
             return !rotateElements(&doc, asSet(ids), GLine({0, 0, 0}, {0, 0, 1}), 1);
         }},
        {"mirror",
         [&](const Ids& ids) {
             return !mirrorElements(&doc, asSet(ids), Plane({1, 0, 0}, {9, 0, 0}));
         }},
        {"copy", [&](const Ids& ids) { return !copyElementsInPlace(&doc, nullptr, ids, nullptr); }},
        {"paste",
         [&](const Ids& ids) { return !copyToClipboard(&doc, nullptr, ids) && !pasteFromClipboard(&doc, nullptr); }},
        {"repeat", [&](const Ids& ids) { return BaseArray::create(&doc, ids, aside, 2); }},
    };
    const auto before = numInstances();
    for (const Call& call : calls)
        for (const Ids& ids : {Ids{chair}, Ids{table}, Ids{table, chair}, Ids{set}, Ids{set, chair}}) {
            SCOPED_TRACE(AString::format("%s %d of them, first %d", call.name, ids.size(), ids[0].getInt()));
            // The first id decides what is expected: lists that start with the set must work, even
            // with a chair in them, and those with only the table or chair must be refused.
            const bool isWhole = ids[0] == set;
            // Starts with the opposite of the expected result, so the test also fails if the call
            // is never reached.
            bool isDone = !isWhole;
            doc.getFailures()->clearShown();
            // The surrounding change must succeed even when the call in it is refused: a refusal
            // is not allowed to make the whole transaction fail.
            EXPECT_EQ(change([&] { isDone = call.isDone(ids); }), Err_Success);
            EXPECT_EQ(isDone, isWhole);
            const auto* placed = doc.getElementAs<FamilyInstance>(set);
            if (!isWhole) {
                expectAt(placed, {3, 3, 0});
                EXPECT_EQ(numInstances(), before);
            } else {
                EXPECT_TRUE(doc.getFailures()->getShown().empty());
                // Successful calls are undone so that the next one starts again with a single set
                // at (3, 3). Refused ones have nothing to undo.
                ASSERT_TRUE(doc.getTransactions().undo());
            }
        }
}

// A table that follows the first one of an array or group is recreated, and keeps its chairs.
TEST_F(FurnishedProject, ChairsBelongToTheStoreyOfTheirTable) {
    const FamilySymbol* tables = addTableWithChairs();
    FamilyInstance *first = place(tables, {2, 2, 0}), *grouped = place(tables, {2, 9, 0});
    ElementGroup* group = nullptr;
    const Level* upper = nullptr;
    change([&] {
        upper = addLevel(10);
        // The array makes three tables in a row, and the group's second placement makes two more
        // tables of the other kind.
        BaseArray::create(&doc, {first->getId()}, Trf::translation({3, 0, 0}), 3);
        group = ElementGroup::create(&doc, {grouped->getId()}, "Meal");
        group->place(Trf::translation({3, 0, 0}));
    });
    changeAndBack(
        [&] {
            const ElementIdParameterValue level(upper->getId());
            // The level of a grouped table is changed between beginModification and
            // finishModification, which carries the edit over to the other placement of the group.
            group->beginModification();
            for (const ElementId id : {first->getId(), grouped->getId()})
                EXPECT_EQ(doc.getElement(id)->setParameterValue(FAMILY_LEVEL_PARAM, &level), Err_Success);
            EXPECT_EQ(group->finishModification(), Err_Success);
        },
        [&](const ADocument& in, bool isRaised) {
            int numChairs = 0;
            for (const ElementId id : in.getElementTable().getIds(FamilyInstance::s_GetARunTimeClass()))
                if (const auto* chair = in.getElementAs<FamilyInstance>(id);
                    !chair->isInAFamily() && chair->getSuperInstanceId().isValid()) {
                    EXPECT_EQ(chair->getAssocLevelId(), (isRaised ? upper : floor)->getId());
                    ++numChairs;
                }
            // Five tables with four chairs each give 20. The count also catches chairs that were
            // lost or doubled when their tables were recreated, which the level check alone would
            // not.
            EXPECT_EQ(numChairs, 20);
        });
}

// The chair remains the same element with the same id, and there is a single warning.
TEST_F(FurnishedProject, ANestedChairCannotBeFlippedRaisedOrDeleted) {
    const FamilySymbol* tables = addTableWithChairs();
    FamilySymbol* other = nullptr;
    const FamilyInstance* table = place(tables, {3, 3, 0});
    auto* chair = doc.getElementAs<FamilyInstance>(table->getSubInstTable().begin()->first);
    // Another type of the chair's own family, so that the change of type is refused only because
    // the chair is nested.
    change([&] { other = draw(chair->getComputedSymbol()->getSymbolFamily()->createSymbol()); });
    const ElementId id = chair->getId();
    const std::function<void()> calls[] = {
        [&] { chair->flipX(); },
        [&] { chair->flipY(); },
        [&] { chair->flipHost(); },
        [&] { chair->setHeightAboveLevel(2); },
        [&] {
            EXPECT_EQ(Drawing::move(chair, {1, 0, 0}), Err_NotApplicable);
        },
        [&] { EXPECT_EQ(Drawing::changeType(chair, other->getId()), Err_Forbidden); },
        [&] { EXPECT_EQ(doc.deleteElementAndChildren(id), Err_Forbidden); },
    };
    // The warnings are cleared before each call, so exactly one must come from the call itself.
    // The change around it still has to succeed.
    for (size_t i = 0; i < std::size(calls); ++i) {
        SCOPED_TRACE(i);
        doc.getFailures()->clearShown();
        EXPECT_EQ(change(calls[i]), Err_Success);
        EXPECT_EQ(doc.getFailures()->getShown().size(), 1u);
        // The same pointer is expected, not just the same id. This is an assertion because the
        // checks below, and the next calls, go on using the chair.
        ASSERT_EQ(doc.getElement(id), chair);
        expectAt(chair, {3, 3, 0});
        EXPECT_FALSE(chair->flippedX() || chair->flippedY());
    }
    doc.getFailures()->clearShown();
    // Together with its table the chair may be deleted, and then without a warning, although its
    // id comes first in the list.
    change([&] { EXPECT_EQ(doc.deleteElementsAndChildren(Arr<ElementId>{id, table->getId()}), Err_Success); });
    EXPECT_FALSE(doc.getElement(id));
    EXPECT_TRUE(doc.getFailures()->getShown().empty());
}

// The part's notes are its own, and are kept when the component changes.
TEST_F(FurnishedProject, PartsTakeTheirValuesFromTheirComponent) {
    // The mode is held by this local variable, so it covers all the changes up to the end of the
    // test.
    const DebugModes::ScopedDebugMode check("CheckKeptData");
    FamilySymbol* leaves = addStretchedFamily("Leaf", OST_Doors);
    change([&] { leaves->getSymbolFamily()->setShared(true); });
    FamilyInstance* cupboard =
        place(addFamily("Cupboard", OST_Furniture,
                        [&](Family* family) {
                            family->addUserParam(FURNITURE_WIDTH, 2.0);
                            // The width belongs to the single cupboard, so it can be set on the
                            // placed instance at the end of the test.
                            family->getDefaultParamsForWrite()->setInstanceParam(FURNITURE_WIDTH, true);
                            drawStretched(this, FURNITURE_WIDTH, {2, 1, 1});
                            XYZ at(0, 3, 0);
                            draw(FamilyInstance::create(&doc, at.data(), leaves->getId()));
                        }),
              {3, 3, 0});
    auto* leaf = doc.getElementAs<FamilyInstance>(cupboard->getSubInstTable().begin()->first);
    const StringParameterValue number("12");
    const DoubleParameterValue wider(5);
    ElementId phase;
    change([&] {
        phase = addPhase(&doc);
        // The number is accepted on the leaf itself, unlike the width and the phase below, which
        // have to come from the cupboard.
        EXPECT_EQ(leaf->setParameterValue(DOOR_NUMBER, &number), Err_Success);
    });
    // Can only be made after the change above, which gives the phase its id.
    const ElementIdParameterValue later(phase);
    const std::pair<ElementId, const ParameterValue*> refused[] = {{FURNITURE_WIDTH, &wider},
                                                                   {PHASE_DEMOLISHED, &later}};
    for (const auto& [param, value] : refused) {
        // The value is stored before the attempt, so it can be compared with what the leaf has
        // after the refusal.
        const ParamStorage own = leaf->getParameterValue(param)->asStorage();
        doc.getFailures()->clearShown();
        EXPECT_EQ(
            change([&, id = param, asked = value] { EXPECT_EQ(leaf->setParameterValue(id, asked), Err_Failure); }),
            Err_Success);
        EXPECT_TRUE(leaf->getParameterValue(param)->asStorage() == own) << param.getInt();
        ASSERT_EQ(doc.getFailures()->getShown().size(), 1u);
        EXPECT_TRUE(doc.getFailures()->getShown()[0].text.contains("gets its type"));
    }
    // Widening the cupboard updates its leaf, and the number entered on the leaf must not be lost
    // in the process.
    change([&] { EXPECT_EQ(cupboard->setParameterValue(FURNITURE_WIDTH, &wider), Err_Success); });
    EXPECT_EQ(leaf->getParameterValue(DOOR_NUMBER)->asString(), "12");
}

TEST_F(FurnishedProject, NestedChairsTakeTheirSetsPhasesAndOption) {
    FamilySymbol* table = addTableWithChairs();
    change([&] { table->getSymbolFamily()->setShared(true); });
    const FamilySymbol* set = addFamily("Set", OST_Furniture, [&](Family*) {
        XYZ at;
        draw(FamilyInstance::create(&doc, at.data(), table->getId()));
    });
    FamilyInstance* placed = place(set, {10, 10, 0});
    ElementId built, gone, option;
    change([&] {
        built = addPhase(&doc), gone = addPhase(&doc);
        option = draw(new DesignOptionSet(&doc, "Meals"))->addOption("Indoors")->getId();
    });
    // The values are set on the outermost component only. They have to pass through the table to
    // reach the chairs, two levels down.
    change([&] {
        placed->setPhaseCreated_(built);
        placed->setPhaseDemolished_(gone);
        placed->setDesignOptionId(option);
    });
    const auto* part = doc.getElementAs<FamilyInstance>(placed->getSubInstTable().begin()->first);
    ASSERT_EQ(part->getSubInstTable().size(), 4u);
    for (const auto& [id, index] : part->getSubInstTable()) {
        EXPECT_EQ(doc.getElement(id)->getCreatedPhaseId(), built);
        EXPECT_EQ(doc.getElement(id)->getDemolishedPhaseId(), gone);
        // An attempt to take one chair out of the option has no effect, and the chair still
        // reports the option of its set.
        change([&, chair = doc.getElement(id)] { chair->setDesignOptionId(ElementId()); });
        EXPECT_EQ(doc.getElement(id)->getDesignOptionId(), option);
    }
}

// References to faces of a part are mirrored along with it.
TEST_F(FurnishedProject, FlippedComponentsHaveATightBoundingBox) {
    const FamilySymbol* drawer = addFamily("Drawer", OST_Furniture, [&](Family*) { addBlock({0, 0, 0}, {1, 1, 1}); });
    // The drawer spans 1 to 2 in x and lies within the chest's 0 to 4, so it must not add to the
    // box. After the flip the chest reaches from -4 to 0. A drawer face left at 2 would make the
    // box 6 wide instead of 4.
    FamilyInstance* chest = place(addFamily("Chest", OST_Furniture,
                                            [&](Family*) {
                                                addBlock({0, 0, 0}, {4, 4, 1});
                                                XYZ at(1, 2, 0);
                                                draw(FamilyInstance::create(&doc, at.data(), drawer->getId()));
                                            }),
                                  {0, 0, 0});
    EXPECT_EQ(change([&] { chest->flipX(); }), Err_Success);
    Outline box;
    ASSERT_TRUE(chest->getBBox(&box));
    EXPECT_TRUE(vecAlmostEqual(box.getSize(), {4, 4, 1}, 1e-6)) << box.getSize().x << ' ' << box.getSize().y;
}

}  // namespace
