// Components with voids cut the elements selected by the user.
#include "Annora/DBViewSchedule.h"
#include "FamilyProject.h"
#include "Formex/Face.h"
#include "Formex/Geometry.h"
#include "Kernova/Forms/Opening.h"
#include "Pictal/GFilterTestData.h"
#include "Pictal/GNodeSearch.h"
#include "Pictal/GRep.h"
#include "TovelDB/DLLAccess_Tarnhold.h"
#include "TovelDB/Views/DBView.h"
#include "Wallix/BasicWallType.h"
#include "Wallix/CleanPairGStep.h"
#include "Wallix/SketchedHost.h"
#include "tests/support/Phases.h"
#include "tests/support/StretchedBlock.h"

namespace {

// Places components that contain a void block and measures what is left of the elements they cut.
// Most tests assign the target with addExplicitHostId, while the hatch finds the second floor
// through the join with its host. The results are read in a 3D view, where see adds up volumes and
// locates the hole, or directly with volumeOfAll. The view is made first because the checks look
// it up by its id, and its phase decides whether a cut shows.
struct CutOthersTest : FamilyProject {
    DBView3d* view = nullptr;
    CutOthersTest() {
        change([&] { view = draw(new DBView3d(&doc, ElementId())); });
    }
    // The visible solids, and the centre of their hole: there are faces with a normal along X at both ends and around
    // the hole.
    struct Seen {
        // An element that the view does not show leaves both at zero.
        double volume = 0, hole = 0;
    };
    // The view and the element are looked up by id in the given document, so pointers from the
    // first document also serve for a reopened copy.
    Seen see(const ADocument& in, const Element* element) const {
        const auto* seenIn = in.getElementAs<DBView>(view->getId());
        const Element* seen = in.getElement(element->getId());
        const Owner<GRep> shown = seenIn->getGRep(seen);
        Arr<const Geometry*> solids;
        Arr<Trf> trfs;
        if (shown)
            parseForGeometry(shown.get(), seenIn->initGFilterTestData(seen), &solids, &trfs);
        Seen all;
        for (int i = 0; i < solids.size(); ++i) {
            all.volume += solids[i]->computeVolume();
            for (int k = 0; k < solids[i]->getNumFaces(); ++k) {
                XYZ centre, normal;
                solids[i]->getFace(k)->evaluateAtCenterOfEnvelope(&centre, &normal);
                // Both directions along X count. Ends at -3 and 3 cancel out, and a hole from 0 to
                // 2 gives (0 + 2) / 2 = 1. If the ends are not centred on 0, their own centre is
                // added. Points are mapped first because the solids have their own coordinates.
                if (vecsAreParallel(normal, {1, 0, 0}))
                    all.hole += trfs[i].mapPoint(centre).x / 2;
            }
        }
        return all;
    }
    void expectSeen(const ADocument& in, const Element* element, double volume, double hole = 0) const {
        const Seen seen = see(in, element);
        EXPECT_NEAR(seen.volume, volume, 1e-9);
        EXPECT_NEAR(seen.hole, hole, 1e-9);
    }
};

TEST_F(CutOthersTest, SinkCutsOnlyTheAssignedWorktop) {
    // The board has a volume of 6 x 2 x 0.125 = 1.5. Both types use it, so only their categories
    // differ.
    const auto drawBoard = [&](Family*) { addBlock({-3, -1, 0}, {3, 1, 0.125}); };
    const FamilySymbol *worktop = addFamily("Worktop", OST_Casework, drawBoard),
                       *lamp = addFamily("Lamp", OST_LightingFixtures, drawBoard);
    const FamilySymbol* sink = addFamily("Sink", OST_PlumbingFixtures, [&](Family* family) {
        family->setCanCutWithUnattachedVoids(true);
        // The last argument makes the block a void. It is higher than the board is thick, so it
        // takes 2 x 1.5 x 0.125 = 0.375.
        addBlock({-1, -0.75, -1}, {1, 0.75, 1}, true);
    });
    // The strip lies exactly where the worktop lies, so the void passes through both. The other
    // worktop shares its type with the first and must not change along with it.
    FamilyInstance *top = place(worktop, {0, 0, 3}), *other = place(worktop, {0, 5, 3}),
                   *strip = place(lamp, {0, 0, 3});
    expectSeen(doc, top, 1.5);
    FamilyInstance* basin = place(sink, {0, 0, 3});
    change([&] {
        EXPECT_EQ(basin->addExplicitHostId(top->getId()), Err_Success);
        // The strip is assigned too, but the volume below shows that a lighting fixture is not
        // cut.
        basin->addExplicitHostId(strip->getId());
    });
    expectSeen(doc, top, 1.125);
    EXPECT_NEAR(volumeOfAll(top), 1.125, 1e-9);
    EXPECT_EQ(volumeOfAll(basin), 0) << "what it cuts out is no part of it";
    expectSeen(doc, other, 1.5);
    expectSeen(doc, strip, 1.5);

    const XYZ step(1, 0, 0);
    // The void now spans x from 0 to 2. The volume stays the same, so the centre of the hole shows
    // that the cut has followed.
    change([&] { basin->move(step.data(), nullptr); });
    expectSeen(doc, top, 1.125, 1);
    ASSERT_TRUE(doc.getTransactions().undo());
    expectSeen(doc, top, 1.125);
    ASSERT_TRUE(doc.getTransactions().redo());
    expectSeen(*reopen(), top, 1.125, 1);
    // The cut must go with the sink and come back with it on undo, at the moved position.
    change([&] { doc.deleteElementAndChildren(basin->getId()); });
    expectSeen(doc, top, 1.5);
    ASSERT_TRUE(doc.getTransactions().undo());
    expectSeen(doc, top, 1.125, 1);

    ElementId before, now;
    change([&] {
        before = addPhase(&doc);
        now = addPhase(&doc);
        // The worktop exists in both phases and the sink only in the later one, so the phase of
        // the view decides between 1.5 and 1.125.
        doc.getElement(basin->getId())->setPhaseCreated_(now);
        view->setViewPhaseId(before);
    });
    expectSeen(doc, top, 1.5);
    change([&] { view->setViewPhaseId(now); });
    expectSeen(doc, top, 1.125, 1);
}

// The cut is made in the type, also after both were moved.
TEST_F(CutOthersTest, SinkCutsAnInPlaceWorktop) {
    const FamilySymbol* sink = addFamily("Sink", OST_PlumbingFixtures, [&](Family* family) {
        family->setCanCutWithUnattachedVoids(true);
        addBlock({-1, -0.75, -1}, {1, 0.75, 1}, true);
    });
    DLLAccess_Tarnhold* module = DLLAccess_Tarnhold::getInstance();
    ElementId topId;
    change([&] {
        EXPECT_EQ(module->beginNewInPlaceFamily(&doc, OST_Casework, "Top"), Err_Success);
        // The block is drawn at its final height in the model, since an in-place family is not
        // placed afterwards.
        addBlock({-3, -1, 3}, {3, 1, 3.125});
    });
    // The id of the worktop is known only from here on, so the sink can be assigned no earlier.
    EXPECT_EQ(module->finishInPlaceFamily(&doc, &topId), Err_Success);
    Element* top = doc.getElement(topId);
    FamilyInstance* basin = place(sink, {0, 0, 3});
    change([&] { EXPECT_EQ(basin->addExplicitHostId(topId), Err_Success); });
    expectSeen(doc, top, 1.125);
    change([&] { move(basin, {1, 0, 0}); });
    expectSeen(doc, top, 1.125, 1);
    // The ends are now at -2.5 and 3.5, which adds 0.5 to the hole at 1.
    change([&] { move(top, {0.5, 0, 0}); });
    expectSeen(doc, top, 1.125, 1.5);  // the ends have moved, but not the hole
    expectSeen(*reopen(), top, 1.125, 1.5);

    ElementId before, now;
    const DBViewSchedule* list = nullptr;
    change([&] {
        before = addPhase(&doc);
        now = addPhase(&doc);
        basin->setPhaseCreated_(now);
        ScheduleSchema schema("Tops");
        schema.setCategoryId(OST_Casework);
        schema.addField(&doc, HOST_VOLUME_COMPUTED);
        list = addSchedule(schema);
    });
    // The return to the first phase shows that nothing of the cut is left over from the second.
    for (const bool isThere : {false, true, false}) {
        change([&] {
            view->setViewPhaseId(isThere ? now : before);
            // The schedule has a phase of its own. It must be set along with that of the view, or
            // the two would report different volumes.
            doc.getElementAs<DBViewSchedule>(list->getId())->setViewPhaseId(isThere ? now : before);
        });
        expectSeen(doc, top, isThere ? 1.125 : 1.5, isThere ? 1.5 : 0.5);
        EXPECT_EQ(list->getScheduleData().getRows()[0][0],
                  doc.getAUnits_()->format(UnitType::Volume, isThere ? 1.125 : 1.5));
    }
    // What is left is 0.5 from the moved ends, with no hole.
    change([&] { doc.deleteElementAndChildren(basin->getId()); });
    expectSeen(doc, top, 1.5, 0.5);
}

TEST_F(CutOthersTest, SinkCutsBothPartsOfASplitWorktop) {
    const FamilySymbol* worktop = addFamily("Worktop", OST_Casework, [&](Family* family) {
        family->setCurveBased(true);
        family->addUserParam(FAMILY_LINE_LENGTH_PARAM, 2.0);
        // The length belongs to the instance, so two parts of a split worktop can have different
        // lengths with the same type.
        family->getDefaultParamsForWrite()->setInstanceParam(FAMILY_LINE_LENGTH_PARAM, true);
        drawStretched(this, FAMILY_LINE_LENGTH_PARAM, {2, 1, 0.125});
    });
    const FamilySymbol* sink = addFamily("Sink", OST_PlumbingFixtures, [&](Family* family) {
        family->setCanCutWithUnattachedVoids(true);
        addBlock({-1, -0.25, -1}, {1, 0.25, 1}, true);
    });
    FamilyInstance* top = nullptr;
    change([&] { top = static_cast<FamilyInstance*>(placeAlong(worktop, {0, 0, 3}, {10, 0, 3})); });
    ASSERT_TRUE(top);
    // The void spans x from 3.5 to 5.5 and y from 0.25 to 0.75. The split at half of 10 goes
    // through it.
    FamilyInstance* basin = place(sink, {4.5, 0.5, 3});
    change([&] { EXPECT_EQ(basin->addExplicitHostId(top->getId()), Err_Success); });
    ElementId restId;
    // The sink was assigned to the whole worktop and not to the new part. Still, the first part
    // must lose 1.5 x 0.5 in plan and the rest 0.5 x 0.5.
    change([&] { EXPECT_EQ(top->split(&doc, 0.5, &restId), Err_Success); });
    EXPECT_NEAR(volumeOfAll(top), (5 - 1.5 * 0.5) * 0.125, 1e-9);
    EXPECT_NEAR(volumeOfAll(doc.getElement(restId)), (5 - 0.5 * 0.5) * 0.125, 1e-9);
}

// One floor surrounds two sides of the other.
TEST_F(CutOthersTest, HatchCutsJoinedFloorsOnlyWhereItReachesThem) {
    const auto square = [](double half) {
        return std::vector<XYZ>{{-half, -half, 0}, {half, -half, 0}, {half, half, 0}, {-half, half, 0}};
    };
    const auto addFloor = [&](const std::vector<XYZ>& outline) {
        const ElementId layers = draw(new BasicWallType(&doc, 0.5, WallFunction::Exterior))->getId();
        return Floor::create(&doc, layers, addSketch(addSketchPlane(floor), outline));
    };
    const FamilySymbol* hatches = addFamily("Hatch", OST_SpecialityEquipment, [&](Family* family) {
        // A sample floor inside the family stands for the host. It comes first because the opening
        // and the reference to the host need its id.
        const ElementId around = addFloor(square(4))->getId();
        Opening::create(&doc, around, addSketch(addSketchPlane(floor), square(0.25)));
        family->updateDummyRefIds({around});
        family->addDummyRefTypeId(FamHost::Floor);
        family->setCanCutWithUnattachedVoids(true);
        family->setHasAnyCuts(true, true);
        // The void is 1 x 1 in plan, wider than the opening of 0.5 x 0.5, and passes through the
        // full thickness of a floor.
        addBlock({-0.5, -0.5, -1}, {0.5, 0.5, 1}, true);
    });
    Floor *inner = nullptr, *outer = nullptr;
    change([&] {
        inner = addFloor({{0, 0, 0}, {10, 0, 0}, {10, 10, 0}, {0, 10, 0}});
        // An L of 20 x 20 less 10 x 10, so 300 x 0.5 = 150. It touches the inner floor along x =
        // 10 and y = 10.
        outer = addFloor({{10, 0, 0}, {20, 0, 0}, {20, 20, 0}, {0, 20, 0}, {0, 10, 0}, {10, 10, 0}});
        EXPECT_EQ(CleanPairGStep::addCleanPair(inner, outer), Err_Success);
    });
    // At x = 5 the void ends at 5.5, far from the outer floor. At 9.75 it reaches 10.25 and takes
    // 0.25 x 1 x 0.5 = 0.125 from it.
    for (const auto& [x, taken] : {std::pair(5.0, 0.0), {9.75, 0.125}}) {
        const FamilyInstance* hatch = nullptr;
        change([&] { hatch = asKindOf<FamilyInstance>(Drawing::place(hatches, {x, 5, 0}, inner)); });
        ASSERT_TRUE(hatch) << x;
        EXPECT_NEAR(volumeOfAll(outer), 150 - taken, 1e-9) << x;
        // The outer floor may become a further host only if the void reaches it; being joined to
        // the host is not enough.
        EXPECT_EQ(hatch->getExtraHostIds().size(), taken > 0 ? 1 : 0) << x;
    }
}

}  // namespace
