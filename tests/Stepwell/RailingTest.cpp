// Handrails with equally spaced supports.
#include "Gathra/ElementGroup.h"
#include "Replico/BaseArray.h"
#include "Stepwell/BaseRailingSym.h"
#include "Stepwell/Railing.h"
#include "TovelDB/Copying/CopyElementsInPlace.h"
#include "TovelDB/DLLAccess_Tarnhold.h"
#include "TovelDB/Document/ElemRecAccess.h"
#include "TovelDB/Document/ElementTable.h"
#include "TovelDB/Helpers/DeletePicks.h"
#include "TovelDB/Helpers/GroupHelper.h"
#include "TovelDB/Helpers/MoveHelper.h"
#include "TovelDB/Helpers/UserMoves.h"
#include "TovelDB/Parameters/ParameterValue.h"
#include "TovelDB/Pasting/PasteClipboard.h"
#include "TovelDB/Project/DesignOptionMgr.h"
#include "Wallix/ProfileRoof.h"
#include "tests/Instances/FurnishedProject.h"
#include "tests/support/Phases.h"

namespace {

// Along X from (1, 2, 0), with supports at 1, 4 and 7.
struct RailingTest : FurnishedProject {
    // The document owns both elements. After an undo or redo, the tests fetch them again by id
    // instead of relying on these pointers.
    BaseRailingSym* type = nullptr;
    Railing* railing = nullptr;

    RailingTest() {
        // The block starts at the support's origin instead of surrounding it, so it lies on one
        // side of the line. The mirroring and rail height tests depend on these sizes.
        const FamilySymbol* support = addFamily("Support", OST_RailingSupport, [&](Family*) {
            addBlock({0, 0, 0}, {0.1, 0.1, 3});
        });
        change([&] {
            type = BaseRailingSym::create(&doc, "Handrail", support->getId(), 3);
            // The line is 7 long. With a spacing of 3 there are supports at 0, 3 and 6 along it,
            // and the remaining 1 stays empty.
            railing = addRailing(type, floor, {1, 2, 0}, {8, 2, 0});
        });
    }
    // Looks the railing up in the given document, since changeAndBack passes one to its checks.
    // Number, order and places must all match; member 0 is at the start of the line. A failed
    // ASSERT leaves this method but not the test.
    void expectSupports(const ADocument& document, const std::vector<XYZ>& places) const {
        const auto* there = in(document, railing);
        ASSERT_TRUE(there);
        ASSERT_EQ(there->getMembers().size(), places.size());
        for (std::size_t i = 0; i < places.size(); ++i)
            expectAt(document.getElementAs<FamilyInstance>(there->getMembers().at(int(i))), places[i]);
    }
    template <class Work>
    void expectChange(const std::vector<XYZ>& places, const std::vector<XYZ>& later, Work work) {
        // The flag tells whether the change is in force: `places` must hold without it and `later`
        // with it. The change is in force at the end, so the next call can start from this call's
        // `later`.
        changeAndBack(work, [&](const ADocument& document, bool isChanged) {
            expectSupports(document, isChanged ? later : places);
        });
        railing = doc.getElementAs<Railing>(railing->getId());
    }
};

TEST_F(RailingTest, SupportsFollowTheirRailingTypeAndLevel) {
    ASSERT_TRUE(railing);
    const std::vector<XYZ> drawn = {{1, 2, 0}, {4, 2, 0}, {7, 2, 0}}, moved = {{1, 3, 0}, {4, 3, 0}, {7, 3, 0}},
                           closer = {{1, 3, 0}, {3, 3, 0}, {5, 3, 0}, {7, 3, 0}},
                           raised = {{1, 3, 2}, {3, 3, 2}, {5, 3, 2}, {7, 3, 2}};
    expectChange(drawn, moved, [&] {
        EXPECT_EQ(transformElements(&doc, {railing->getId()}, Trf::translation({0, 1, 0})), Err_Success);
    });
    GLine upright({1, 3, 0}, {1, 3, 1});
    change([&] { rotateElements(&doc, {railing->getId()}, upright, M_PI / 2); });
    // The axis goes through the first support, which stays at (1, 3). The offsets of 3 and 6 along
    // X become offsets along Y.
    expectSupports(doc, {{1, 3, 0}, {1, 6, 0}, {1, 9, 0}});
    const Railing* across = nullptr;
    change([&] { across = addRailing(type, floor, {20, 0, 0}, {20, 5, 0}); });
    for (const Railing* each : {static_cast<const Railing*>(railing), across}) {
        // One railing was turned into this direction and the other was drawn in it. The supports
        // must be turned too, not just placed correctly.
        const XYZ along = doc.getElementAs<FamilyInstance>(each->getMembers().at(0))->getTrf().getX();
        EXPECT_TRUE(vecAlmostEqual(along, {0, 1, 0})) << "supports look along their railing";
    }
    // The first undo removes the second railing, so `across` can't be used any more. The second
    // takes back the rotation, which returns the supports to `moved`.
    ASSERT_TRUE(doc.getTransactions().undo() && doc.getTransactions().undo());
    railing = doc.getElementAs<Railing>(railing->getId());
    // The work below runs between undo and redo, so it gets the type by id.
    const ElementId typeId = type->getId();
    // The fourth support is at 7; a fifth would be at 9, beyond the end of the line at 8.
    expectChange(moved, closer, [&] { doc.getElementAs<BaseRailingSym>(typeId)->setSpacing(2); });
    expectChange(closer, raised, [&] { floor->setElevation_(2); });
}

TEST_F(RailingTest, RailingFollowsItsFloor) {
    ElementId slab;
    change([&] {
        Floor* drawn = addSlab({0, 0, 0}, {9, 5, 0}, addLayers(0.5), floor);
        EXPECT_EQ(drawn->setHeightAboveLevel(1), Err_Success);
        slab = drawn->getId();
        // The ends are given at height 0. It is the slab, 1 above its level, that puts the
        // supports at 1.
        railing = addRailing(type, drawn, {1, 2, 0}, {8, 2, 0});
    });
    const auto along = [](double x, double y, double z) {
        return std::vector<XYZ>{{x, y, z}, {x + 3, y, z}, {x + 6, y, z}};
    };
    // Returns the move as work for expectChange. The ids and the way are captured by value, so
    // that the work doesn't depend on how long the arguments live.
    const auto shift = [&](const kvo::Set<ElementId>& ids, const XYZ& way) {
        return [this, ids, way] { EXPECT_EQ(transformElements(&doc, ids, Trf::translation(way)), Err_Success); };
    };
    const ElementId rail = railing->getId();
    expectChange(along(1, 2, 1), along(1, 2, 2), [&] { doc.getElementAs<Floor>(slab)->setHeightAboveLevel(2); });
    expectChange(along(1, 2, 2), along(1, 3, 2), shift({slab}, {0, 1, 0}));
    // With both selected, the railing must move by (1, 0, 1) once, and not a second time because
    // of its slab.
    expectChange(along(1, 3, 2), along(2, 3, 3), shift({slab, rail}, {1, 0, 1}));
    // Moved by itself, the railing is now 0.5 above its slab. It keeps this distance when the
    // level rises by 1, from 3.5 to 4.5.
    expectChange(along(2, 3, 3), along(2, 4, 3.5), shift({rail}, {0, 1, 0.5}));
    expectChange(along(2, 4, 3.5), along(2, 4, 4.5), [&] { floor->setElevation_(1); });
    // Without its slab the railing stays at 4.5, but a failure that names it must be shown.
    expectChange(along(2, 4, 4.5), along(2, 4, 4.5), [&] { deletePicks(&doc, {Pick(slab)}); });
    const std::vector<ShownFailure>& told = doc.getFailures()->getShown();
    ASSERT_FALSE(told.empty()) << "it hangs in the air";
    EXPECT_TRUE(told.back().elements.contains(rail));
}

TEST_F(RailingTest, ACopyHasNoSupportsLeftOver) {
    // Counts every family instance in the document, so it also finds supports that no railing
    // lists any more.
    const auto countSupports = [&] {
        return doc.getElementTable().getIds(FamilyInstance::s_GetARunTimeClass()).size();
    };
    const BaseArray* row = nullptr;
    change([&] { row = BaseArray::create(&doc, {railing->getId()}, Trf::translation({0, 5, 0}), 2); });
    change([&] { type->setSpacing(2); });
    EXPECT_EQ(countSupports(), 4u + 4u);
    const ElementId copy = row->getMember(1)[0];
    change([&] {
        const ElementId denser = BaseRailingSym::create(&doc, "Denser", type->getSupportTypeId(), 1)->getId();
        Drawing::changeType(doc.getElement(copy), denser);
    });
    // The original gets a new end, and the array passes the length of 8 on to the copy. The copy
    // keeps its own type: with a spacing of 2 the original has 5 supports, and with a spacing of 1
    // the copy has 9.
    change([&] { railing->setEnds({1, 2, 0}, {9, 2, 0}); });
    EXPECT_EQ(doc.getElementAs<Railing>(copy)->getMembers().size(), 9u);
    EXPECT_EQ(countSupports(), 5u + 9u);
}

// The supports are on the left of the line, above the floor.
TEST_F(RailingTest, SupportsStayOnTheirSideWhenMirrored) {
    ElementId slab;
    change([&] {
        // The railing runs along the edge of the slab at y = 2, so there is floor under the
        // supports on only one side of the line.
        slab = addSlab({0, 2, 0}, {9, 5, 0}, addLayers(0.5), floor)->getId();
        railing = addRailing(type, doc.getElement(slab), {1, 2, 0}, {8, 2, 0});
    });
    const ElementId rail = railing->getId();
    const auto mirror = [&](const kvo::Set<ElementId>& ids, const XYZ& normal) {
        return [this, ids, normal] { EXPECT_EQ(mirrorElements(&doc, ids, Plane(normal, {0, 0, 0})), Err_Success); };
    };
    // The origin of a support is on the line and can't tell the sides apart, but the centre of its
    // box can. The first block reaches from (1, 2, 0) to (1.1, 2.1, 3), so its centre is at (1.05,
    // 2.05, 1.5).
    const auto expectFirst = [&](const ADocument& in, const XYZ& center) {
        Outline box;
        ASSERT_TRUE(in.getElement(in.getElementAs<Railing>(rail)->getMembers().at(0))->getBBox(&box));
        EXPECT_TRUE(vecAlmostEqual(box.getCenter(), center)) << box.getCenter().x << " " << box.getCenter().y;
    };
    // The railing must follow when only the slab is mirrored, manage without it when mirrored
    // alone, and be mirrored just once when both are selected.
    for (const kvo::Set<ElementId>& ids : {kvo::Set<ElementId>{slab}, {rail}, {slab, rail}}) {
        changeAndBack(mirror(ids, {1, 0, 0}), [&](const ADocument& in, bool isMirrored) {
            expectFirst(in, {isMirrored ? -1.05 : 1.05, 2.05, 1.5});
        });
        // The first mirroring is still in force, so x is negative in both states.
        changeAndBack(mirror(ids, {0, 1, 0}), [&](const ADocument& in, bool isMirrored) {
            expectFirst(in, {-1.05, isMirrored ? -2.05 : 2.05, 1.5});
        });
        // Repeating both mirrorings brings everything back to where the next round expects it.
        change(mirror(ids, {1, 0, 0}));
        change(mirror(ids, {0, 1, 0}));
    }
}

// This includes a pitched roof, which belongs to the closest level, and a parapet.
TEST_F(RailingTest, RailingCanStandOnRoofsAndWalls) {
    Roof* flat = nullptr;
    ProfileRoof* pitched = nullptr;
    VWall* parapet = nullptr;
    change([&] {
        const ElementId layers = addLayers(0.5);
        flat =
            Roof::create(&doc, layers, addSketch(addSketchPlane(floor), {{0, 0, 0}, {9, 0, 0}, {9, 5, 0}, {0, 5, 0}}));
        auto* profile = draw(new VarSketch(&doc, addSketchPlane(addPlane(1, 0))->getId()));
        // Rises from 3 to 5 over a length of 10, so it is at 4 where x = 5. The railing on this
        // roof runs along Y, where the height doesn't change.
        profile->addCurve(Owner<GCurve>(new GLine({0, 0, 3}, {10, 0, 5})));
        pitched = ProfileRoof::create(&doc, layers, profile, -20, 20);
        parapet = addWall({0, 2, 0}, {12, 2, 0}, layers);
    });
    // The thickness of 0.5 is at right angles to the roof. Measured vertically, with a slope of
    // 0.2, it is 0.5 x sqrt(1.04), or about 0.51.
    const double slanting = 0.5 * std::hypot(1, 0.2);
    const struct {
        HostObj* host;
        XYZ from, along;
        double top;
    } rows[] = {{flat, {1, 2, 0}, {3, 0, 0}, 0.5},
                {pitched, {5, -2, 0}, {0, 3, 0}, 4 + slanting},
                {parapet, {1, 2, 0}, {3, 0, 0}, 3}};
    for (const auto& row : rows) {
        SCOPED_TRACE(row.host->getRuntimeClass()->getName());
        const auto standing = [&](const XYZ& way) {
            const XYZ first = XYZ(row.from.x, row.from.y, row.top) + way;
            return std::vector<XYZ>{first, first + row.along, first + 2 * row.along};
        };
        // `along` is one spacing, so a line of 2.2 spacings has room for three supports. Its ends
        // are at height 0, and the host must raise them to `top`.
        change([&] { railing = addRailing(type, row.host, row.from, row.from + 2.2 * row.along); });
        const ElementId host = row.host->getId();
        expectChange(standing({0, 0, 0}), standing({1, 2, 0}), [&] {
            EXPECT_EQ(transformElements(&doc, {host}, Trf::translation({1, 2, 0})), Err_Success);
        });
        expectChange(standing({1, 2, 0}), standing({1, 2, 1}), [&] { floor->setElevation_(1); });
        // Takes back the raised level, as the next row's `top` is meant for a level at 0. The host
        // stays moved, but the other rows don't use it.
        ASSERT_TRUE(doc.getTransactions().undo());
    }
}

// The floor is below its level, with another level in between.
TEST_F(RailingTest, SupportsBelongToTheirRailingsStorey) {
    Level *below = nullptr, *upper = nullptr;
    change([&] {
        // At -0.05, the slab is midway between this level and the one at 0. The height of a
        // support therefore can't tell which storey it belongs to.
        below = addLevel(-0.1);
        upper = addLevel(10);
        Floor* drawn = addSlab({0, 0, 0}, {9, 5, 0}, addLayers(0.5), floor);
        EXPECT_EQ(drawn->setHeightAboveLevel(-0.05), Err_Success);
        railing = addRailing(type, drawn, {1, 2, 0}, {8, 2, 0});
    });
    const auto expectStorey = [&](const Level* level, double height) {
        expectSupports(doc, {{1, 2, height}, {4, 2, height}, {7, 2, height}});
        for (const auto& [number, id] : railing->getMembers())
            EXPECT_EQ(doc.getElement(id)->getAssocLevelId(), level->getId()) << number;
    };
    expectStorey(floor, -0.05);
    // This changes the storey of the railing and its supports but not their height. From then on,
    // raising the level of the slab must not move them either.
    change([&] { EXPECT_EQ(railing->setLevelId(upper->getId()), Err_Success); });
    expectStorey(upper, -0.05);
    change([&] { EXPECT_EQ(floor->setElevation_(1), Err_Success); });
    expectStorey(upper, -0.05);
    change([&] { deletePicks(&doc, {Pick(below->getId())}); });
    expectStorey(upper, -0.05);
}

// This includes supports that are added later, and railings in a design option that isn't being edited.
TEST_F(RailingTest, SupportsAreBuiltAndDemolishedWithTheirRailing) {
    // The supports must also share their railing's design option. An ElementId() as the demolished
    // phase stands for none.
    const auto expectPhases = [&](ElementId created, ElementId demolished) {
        for (const auto& [number, id] : railing->getMembers()) {
            EXPECT_EQ(doc.getElement(id)->getCreatedPhaseId(), created) << number;
            EXPECT_EQ(doc.getElement(id)->getDemolishedPhaseId(), demolished) << number;
            EXPECT_EQ(doc.getElement(id)->getDesignOptionId(), railing->getDesignOptionId()) << number;
        }
    };
    ElementId phases[3];
    change([&] {
        for (ElementId& phase : phases)
            phase = addPhase(&doc);
        railing = addRailing(type, floor, {1, 5, 0}, {8, 5, 0});
    });
    change([&] { railing->setDesignOptionId(draw(new DesignOptionSet(&doc, "Rails"))->addOption("First")->getId()); });
    change([&] { railing->setPhaseCreated_(phases[0]); });
    expectPhases(phases[0], ElementId());
    change([&] { railing->setPhaseDemolished_(phases[1]); });
    expectPhases(phases[0], phases[1]);
    // The line is now 13 long, with supports at 1, 4, 7, 10 and 13. The last two are new and must
    // get both phases from the railing.
    change([&] { EXPECT_EQ(railing->setEnds({1, 5, 0}, {14, 5, 0}), Err_Success); });
    expectPhases(phases[0], phases[1]);
    change([&] { railing->setPhaseDemolished_(ElementId()); });
    expectPhases(phases[0], ElementId());
}

TEST_F(RailingTest, ArrayedRailingsRotateWithTheirFloor) {
    const BaseArray* row = nullptr;
    ElementId slab;
    change([&] {
        const Floor* drawn = addSlab({0, 0, 0}, {9, 5, 0}, addLayers(0.5), floor);
        slab = drawn->getId();
        railing = addRailing(type, drawn, {1, 2, 0}, {8, 2, 0});
        row = BaseArray::create(&doc, {railing->getId()}, Trf::translation({0, 1, 0}), 2);
    });
    ASSERT_TRUE(row);
    // Only the slab is selected. Both railings must turn with it exactly once, although the array
    // connects them as well.
    change([&] { EXPECT_EQ(rotateElements(&doc, {slab}, GLine({0, 0, 0}, {0, 0, 1}), M_PI / 2), Err_Success); });
    // A quarter turn takes (x, y) to (-y, x), so (1, 2) goes to (-2, 1). The second railing starts
    // at (1, 3), which goes to (-3, 1).
    expectSupports(doc, {{-2, 1, 0}, {-2, 4, 0}, {-2, 7, 0}});
    railing = doc.getElementAs<Railing>(row->getMember(1)[0]);
    expectSupports(doc, {{-3, 1, 0}, {-3, 4, 0}, {-3, 7, 0}});
}

// This remains so when it returns.
TEST_F(RailingTest, MovingARailingToAnotherStoreyDetachesIt) {
    const Level* upper = nullptr;
    ElementId slab;
    change([&] {
        upper = addLevel(10);
        const Floor* drawn = addSlab({0, 0, 0}, {9, 5, 0}, addLayers(0.5), floor);
        slab = drawn->getId();
        railing = addRailing(type, drawn, {1, 2, 0}, {8, 2, 0});
    });
    change([&] { railing->setLevelId(upper->getId()); });
    // A railing that was still attached would follow the slab to x = 2. Returning to the old level
    // must not make up for this move either.
    change([&] { EXPECT_EQ(transformElements(&doc, {slab}, Trf::translation({1, 0, 0})), Err_Success); });
    change([&] { railing->setLevelId(floor->getId()); });
    expectSupports(doc, {{1, 2, 0}, {4, 2, 0}, {7, 2, 0}});
}

TEST_F(RailingTest, RailingIsPastedWithOtherThingsOnItsFloor) {
    const FamilySymbol* desk = addFamily("Desk", OST_Furniture, [&](Family*) { addBlock({0, 0, 0}, {2, 1, 1}); });
    Arr<ElementId> ids;
    change([&] {
        const Floor* slab = addSlab({0, 0, 0}, {9, 5, 0}, addLayers(0.5), floor);
        ids = {addRailing(type, slab, {1, 4, 0}, {8, 4, 0})->getId(), Drawing::place(desk, {3, 2, 0}, slab)->getId()};
    });
    ASSERT_EQ(change([&] { EXPECT_EQ(copyToClipboard(&doc, nullptr, ids), Err_Success); }), Err_Success);
    PasteOptions beside;
    beside.trf = Trf::translation({20, 0, 0});
    Arr<ElementId> pasted;
    ASSERT_EQ(change([&] { EXPECT_EQ(pasteFromClipboard(&doc, nullptr, beside, &pasted), Err_Success); }), Err_Success);
    // The pasted ids can belong to other kinds of elements, for which getElementAs gives null and
    // the pointer stays as it is.
    for (const ElementId id : pasted)
        railing = doc.getElementAs<Railing>(id) ? doc.getElementAs<Railing>(id) : railing;
    // The slab wasn't copied and ends at x = 9, so nothing is under the pasted railing. It must
    // still keep its height, without a failure being shown.
    expectSupports(doc, {{21, 4, 0}, {24, 4, 0}, {27, 4, 0}});
    EXPECT_TRUE(doc.getFailures()->getShown().empty());
}

TEST_F(RailingTest, RailIsOnTopOfItsSupports) {
    // The lowest and highest points are the same because the rail has no thickness. It must be
    // exactly as high as the block of its supports.
    const auto expectHeight = [&](double height) {
        Outline box;
        ASSERT_TRUE(railing->getBBox(&box));
        EXPECT_NEAR(box.getMin().z, height, 1e-9);
        EXPECT_NEAR(box.getMax().z, height, 1e-9);
    };
    expectHeight(3);
    const FamilySymbol* low = addFamily("Low", OST_RailingSupport, [&](Family*) {
        addBlock({0, 0, 0}, {0.1, 0.1, 2});
    });
    change([&] { EXPECT_EQ(type->setSupportTypeId(low->getId()), Err_Success); });
    expectHeight(2);
}

TEST_F(RailingTest, LockedSupportMovesOnlyWithItsRailing) {
    ASSERT_TRUE(railing);
    const ElementId support = railing->getMembers().at(1);
    // The support must name the floor as its host, as the railing does, and not the railing in
    // between.
    for (const ElementId part : {support, railing->getId()}) {
        Arr<ElementId> hosts;
        const ElemRecAccess record(&doc, part);
        DLLAccess_Tarnhold::getInstance()->getHostChainIds(&doc, &record, &hosts);
        EXPECT_EQ(hosts, Arr<ElementId>{floor->getId()});
    }
    change([&] { EXPECT_NE(deletePicks(&doc, {Pick(support)}), Err_Success); });
    ASSERT_TRUE(doc.getElement(support));
    const Level* upper = nullptr;
    // Neither the move nor the new level may take effect while the support is locked. Its place is
    // checked once for both.
    change([&] { Drawing::move(doc.getElement(support), {0.5, 1, 0}); });
    change([&] { upper = addLevel(5); });
    const ElementIdParameterValue level(upper->getId());
    change([&] { doc.getElement(support)->setParameterValue(FAMILY_LEVEL_PARAM, &level); });
    expectAt(doc.getElementAs<FamilyInstance>(support), {4, 2, 0});
    change([&] {
        lockElement(&doc, support, false);
        EXPECT_EQ(deletePicks(&doc, {Pick(support)}), Err_Success);
    });
    EXPECT_FALSE(doc.getElement(support));
    // The numbers don't close up: 1 remains with an invalid id, and 2 still leads to the last
    // support.
    EXPECT_FALSE(railing->getMembers().at(1).isValid()) << "its place stays empty";
    const ElementId left = railing->getMembers().at(2);
    // The supports that are left must go with their railing.
    change([&] { EXPECT_EQ(deletePicks(&doc, {Pick(railing->getId())}), Err_Success); });
    EXPECT_FALSE(doc.getElement(left));
}

TEST_F(RailingTest, CopiedSupportIsIndependentOfItsRailing) {
    const ElementId support = railing->getMembers().at(1);
    kvo::Map<ElementId, ElementId> copies;
    change([&] { EXPECT_EQ(copyElementsInPlace(&doc, nullptr, {support}, &copies), Err_Success); });
    const auto* copy = doc.getElementAs<FamilyInstance>(copies.at(support));
    // Both are selected, and the copy must move by 5 once, from (4, 2, 0) to (4, 7, 0). Deleting
    // the railing would remove its own supports, so the copy survives only if it isn't one of
    // them.
    change([&] { transformElements(&doc, {copy->getId(), railing->getId()}, Trf::translation({0, 5, 0})); });
    expectAt(copy, {4, 7, 0});
    change([&] { EXPECT_EQ(deletePicks(&doc, {Pick(railing->getId())}), Err_Success); });
    EXPECT_TRUE(doc.getElement(copies.at(support)));
}

TEST_F(RailingTest, LockedSupportKeepsTheRailingsSupportType) {
    const ElementId support = railing->getMembers().at(1);
    const FamilySymbol* thick = addFamily("Thick", OST_RailingSupport, [&](Family*) {
        addBlock({0, 0, 0}, {0.5, 0.5, 3});
    });
    // Returns the error instead of checking it, as the same change is forbidden at first and
    // succeeds once the support is unlocked.
    const auto changeType = [&] {
        Err err = Err_Success;
        change([&] { err = Drawing::changeType(doc.getElement(support), thick->getId()); });
        return err;
    };
    EXPECT_FALSE(doc.getElement(support)->isValidType(ElemRecAccess(thick)));
    EXPECT_EQ(changeType(), Err_Forbidden);
    EXPECT_NE(doc.getElement(support)->getTypeId(), thick->getId());
    change([&] { lockElement(&doc, support, false); });
    EXPECT_EQ(changeType(), Err_Success);
    // The type of the railing can still change its locked supports. The unlocked one has the new
    // type already.
    change([&] { EXPECT_EQ(type->setSupportTypeId(thick->getId()), Err_Success); });
    for (const auto& [number, id] : railing->getMembers())
        EXPECT_EQ(doc.getElement(id)->getTypeId(), thick->getId()) << number;
}

// In every group, supports added by a longer rail or another spacing must be members like the first ones.
TEST_F(RailingTest, GroupedRailingsDoNotDuplicateSupports) {
    ElementGroup *first = nullptr, *second = nullptr;
    const Trf way = Trf::translation({0, 20, 0});
    change([&] { first = ElementGroup::create(&doc, {railing->getId()}, "Platform"); });
    change([&] { second = first->place(way); });
    // The railing is changed between beginModification and finishModification, so that the second
    // group gets the change as well.
    const auto modify = [&](double end) {
        change([&] {
            EXPECT_EQ(first->beginModification(), Err_Success);
            EXPECT_EQ(railing->setEnds({1, 2, 0}, {end, 2, 0}), Err_Success);
            EXPECT_EQ(first->finishModification(), Err_Success);
        });
    };
    const auto expectBoth = [&](int count, const char* when) {
        SCOPED_TRACE(when);
        // A member has the same index in every group, which leads from the railing to its
        // counterpart.
        const int index = first->getGroupHelper()->getMemberIndex(railing->getId());
        const auto* other = doc.getElementAs<Railing>(second->getGroupHelper()->getMemberIdFromIndex(index));
        ASSERT_TRUE(other);
        // Both railings can list the right supports while duplicates stand beside them, so all
        // instances in the document are counted.
        EXPECT_EQ(doc.getElementTable().getIds(FamilyInstance::s_GetARunTimeClass()).size(), 2u * count);
        std::vector<XYZ> here, there;
        for (int i = 0; i < count; ++i) {
            here.push_back({1 + i * type->getSpacing(), 2, 0});
            there.push_back(way.mapPoint(here.back()));
        }
        expectSupports(doc, here);
        // expectSupports reads `railing`, which is therefore set to the counterpart for one check.
        // It has to be set back afterwards, because modify changes the railing of the first group.
        railing = doc.getElementAs<Railing>(other->getId());
        expectSupports(doc, there);
        railing = doc.getElementAs<Railing>(first->getGroupHelper()->getMemberIdFromIndex(index));
    };
    // Lengths of 7, 10 and 13 have room for 3, 4 and 5 supports at a spacing of 3. At a spacing of
    // 2, a length of 13 has room for 7 and one of 11 for 6.
    expectBoth(3, "placed");
    modify(11);
    expectBoth(4, "longer");
    modify(14);
    expectBoth(5, "longer again");
    change([&] { EXPECT_EQ(type->setSpacing(2), Err_Success); });
    expectBoth(7, "closer");
    modify(12);
    expectBoth(6, "closer and shorter");
}

TEST_F(RailingTest, RailingIsBuiltAndDemolishedWithItsFloor) {
    ElementId phases[3], slab;
    change([&] {
        for (ElementId& phase : phases)
            phase = addPhase(&doc);
        slab = addSlab({0, 0, 0}, {9, 5, 0}, addLayers(0.5), floor)->getId();
        railing = addRailing(type, doc.getElement(slab), {1, 2, 0}, {8, 2, 0});
        for (Element* built : {doc.getElement(slab), static_cast<Element*>(railing)})
            built->setPhaseCreated_(phases[0]);
    });
    const struct {
        ElementId created, demolished;
    } rows[] = {{phases[1], ElementId()}, {phases[1], phases[2]}, {phases[1], ElementId()}};
    // The slab is built later, then demolished, then no longer demolished. Only the slab is set,
    // so the railing and its supports must follow by themselves.
    for (const auto& row : rows)
        changeAndBack(
            [&] {
                doc.getElement(slab)->setPhaseCreated_(row.created);
                doc.getElement(slab)->setPhaseDemolished_(row.demolished);
            },
            [&](const ADocument& document, bool) {
                // The flag isn't needed: everything is compared with the slab in the same
                // document, so the state without the change is checked too.
                const Railing* there = in(document, railing);
                Arr<ElementId> all{there->getId()};
                for (const auto& [number, id] : there->getMembers())
                    all.push_back(id);
                for (const ElementId id : all) {
                    EXPECT_EQ(document.getElement(id)->getCreatedPhaseId(),
                              document.getElement(slab)->getCreatedPhaseId());
                    EXPECT_EQ(document.getElement(id)->getDemolishedPhaseId(),
                              document.getElement(slab)->getDemolishedPhaseId());
                }
            });
}

}  // namespace
