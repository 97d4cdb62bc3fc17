// Places, bends, moves, turns, mirrors, copies, retypes and deletes panels at random, on free points and on a terrace,
// with and without the floor below. They must always fit their points, also after undo and reopening. Damaged files
// must be refused or remain usable.
#include "Formex/Plane.h"
#include "Gathra/ElementGroup.h"
#include "Pictal/Pick.h"
#include "Replico/BaseArray.h"
#include "TovelDB/Copying/CopyElementsInPlace.h"
#include "TovelDB/Document/ElemRecAccess.h"
#include "TovelDB/Helpers/DeletePicks.h"
#include "TovelDB/Helpers/MoveHelper.h"
#include "tests/Adaptive/TerraceProject.h"
#include "tests/support/FileDamage.h"
#include "tests/support/RandomEdits.h"

namespace {

// Runs random edits on a terrace project and checks that adaptive panels still reach their
// corners. The test parameter seeds RandomEdits, whose roll and any supply numbers and elements to
// the edits, so a failing seed can be run again. The table of edits names the actions, run works
// through them, and checkPanels is the condition they have to keep. The types hold two adaptive
// panels first and an ordinary block last, an order that roll(2) and roll(3) depend on.
struct RandomPanelsTest : TerraceProject, testing::WithParamInterface<int>, RandomEdits {
    const FamilySymbol* types[3] = {square, loadPanel("Triangle", {{0, 0, 0}, {3, 0, 0}, {0, 3, 0}}, 0.2), nullptr};

    RandomPanelsTest() : RandomEdits(&doc, GetParam()) {
        // The last slot starts as null and has to be filled before an edit can pick it.
        types[2] = loadDrawnFamily(&doc, "Block", OST_GenericModel, [](ADocument* drawn) {
            Drawing drawing(drawn);
            const SketchPlane* plane = drawing.addSketchPlane(drawing.addLevel(0));
            ExtrusionElem::create(drawn, drawing.addSketch(plane, {{0, 0, 0}, {1, 0, 0}, {1, 1, 0}, {0, 1, 0}}), 0, 1);
        });
        place(square);
    }

    // x and y are whole numbers from 0 to 8, and z is 0, 0.5 or 1. The braces fix the order of the
    // three rolls from left to right, so a seed gives the same place with different compilers.
    XYZ rollPlace() { return {double(roll(9)), double(roll(9)), 0.5 * roll(3)}; }
    kvo::Set<ElementId> choose() {
        kvo::Set<ElementId> ids;
        // Makes one to three tries, since roll(3) gives 0 to 2 and the loop includes 0. An
        // instance picked twice is kept once, and without instances the set may stay empty.
        for (int i = roll(3); i >= 0; --i)
            if (const auto* instance = any<FamilyInstance>())
                ids.insert(instance->getId());
        if (const auto* floor = any<Floor>(); floor && roll(3) == 0)
            ids.insert(floor->getId());
        return ids;
    }
    void placeOne() {
        FamilyInstance* panel = nullptr;
        const XYZ way = rollPlace();
        // roll(2) reaches the two adaptive types but not the block. The panel is moved before it
        // has been regenerated, a case that place followed by a move would not cover.
        EXPECT_EQ(Utils::createAdaptiveComponentInstance_noRegen(&doc, types[roll(2)], &panel), Err_Success);
        transformElements(&doc, {panel->getId()}, Trf::translation(way));
    }
    void copySome() {
        kvo::Map<ElementId, ElementId> copies;
        const kvo::Set<ElementId> ids = choose();
        copyElementsInPlace(&doc, nullptr, Arr<ElementId>(ids.begin(), ids.end()), &copies);
        kvo::Set<ElementId> copied;
        // The map leads from originals to copies. Moving the copies alone leaves the originals
        // where they are.
        for (const auto& [id, copy] : copies)
            copied.insert(copy);
        transformElements(&doc, copied, Trf::translation(rollPlace()));
    }
    // With or without the floor that hosts them.
    void repeat() {
        const kvo::Set<ElementId> ids = choose();
        const Arr<ElementId> all(ids.begin(), ids.end());
        // The extra 10 makes the step 10 to 18 along x, so a repeated element doesn't land on its
        // original.
        const Trf way = Trf::translation(rollPlace() + XYZ(10, 0, 0));
        if (roll(2))
            BaseArray::create(&doc, all, way, 2 + roll(2));
        else if (auto* group = ElementGroup::create(&doc, all, "Group"))
            group->place(way);
    }
    void editGroup() {
        auto* group = any<ElementGroup>();
        if (!group || group->getMembers().empty())
            return;
        // The move belongs between begin and finish; outside of them a grouped panel refuses to be
        // moved alone.
        group->beginModification();
        transformElements(&doc, {group->getMembers().begin()->second}, Trf::translation(rollPlace()));
        group->finishModification();
    }
    void retype() {
        auto* instance = any<FamilyInstance>();
        // Here the block can be picked as well, so panels turn into ordinary instances and back.
        const FamilySymbol* type = types[roll(3)];
        if (instance && instance->isValidType(ElemRecAccess(&doc, type->getId())))
            Drawing::changeType(instance, type->getId());
    }
    void changeTerrace() {
        auto* surface = any<DividedSurface>();
        // Without a surface the value is -1, which matches no case, and no roll is used up.
        switch (surface ? roll(6) : -1) {
            case 0:
                surface->setFlipped(roll(2), roll(2));
                break;
            case 1:
                surface->setTileSize(1.5 * (1 + roll(3)));
                break;
            case 2:
                surface->setBorderTileMode(static_cast<BorderTileMode::Enum>(roll(3)));
                break;
            case 3:
                surface->setShouldDisplayComponents(roll(2));
                break;
            case 4:
                surface->setTilePatternId(TilePatternType::find(&doc, 1 + roll(4))->getId());
                break;
            case 5:
                surface->setPanelTypeId(types[roll(2)]->getId());
                break;
        }
    }
    void deleteOne() {
        // Picks an instance three times in four, otherwise a point. In one of six cases an opening
        // takes its place, and if there is none, nothing is deleted.
        const Element* one = roll(4) ? static_cast<Element*>(any<FamilyInstance>()) : any<PointElement>();
        if (roll(6) == 0)
            one = any<Opening>();
        if (one)
            deletePicks(&doc, {Pick(one->getId())});
    }
    const std::vector<Kind> edits = {
        {"place", [&] { placeOne(); }},
        {"corner",
         [&] {
             // A quarter of a rolled place is at most (2, 2, 0.25), so a corner is bent a little
             // at a time.
             if (auto* point = any<PointElement>())
                 point->setPosition(point->getPosition() + 0.25 * rollPlace());
         }},
        {"move", [&] { transformElements(&doc, choose(), Trf::translation(rollPlace())); }},
        {"turn",
         [&] {
             // Turns by 45 to 315 degrees in steps of 45, which leaves out a full turn that would
             // change nothing.
             rotateElements(&doc, choose(), GLine({3, 3, 0}, {3, 3, 1}), M_PI / 4 * (1 + roll(7)));
         }},
        {"mirror", [&] { mirrorElements(&doc, choose(), Plane(roll(2) ? XYZ(1, 0, 0) : XYZ(0, 1, 0), rollPlace())); }},
        {"copy", [&] { copySome(); }},
        {"repeat", [&] { repeat(); }},
        {"edit group", [&] { editGroup(); }},
        {"retype", [&] { retype(); }},
        {"terrace", [&] { changeTerrace(); }},
        {"delete", [&] { deleteOne(); }},
    };

    // The bounding box of a panel with four corners touches each of them.
    void checkPanels() {
        for (ElementId id : doc.getElementTable().getIds(FamilyInstance::s_GetARunTimeClass())) {
            const auto* panel = doc.getElementAs<FamilyInstance>(id);
            Arr<ElementId> points;
            Outline box;
            // Ordinary blocks have no corners to compare, and a panel without a box has nothing to
            // compare them with.
            if (!Utils::isAdaptiveComponentInstance(panel) || !panel->getBBox(&box))
                continue;
            Utils::getInstancePlacementPointElementRefIds(panel, &points);
            for (ElementId point : points)
                EXPECT_TRUE(box.contains(doc.getElementAs<PointElement>(point)->getPosition(), 0.01)) << id.getInt();
        }
    }
};

TEST_P(RandomPanelsTest, PanelsFitTheirPointsAfterRandomEdits) {
    run(40, edits, [&] { checkPanels(); });
}
// The end of the range is left out, so these are the seeds 1 to 6.
INSTANTIATE_TEST_SUITE_P(Seeds, RandomPanelsTest, testing::Range(1, 7));
// An array member gets an ordinary type from the first member in the middle of a regeneration.
INSTANTIATE_TEST_SUITE_P(RepeatedRetyped, RandomPanelsTest, testing::Values(311));

struct DamagedPanelsTest : TerraceProject, FileDamage {};

TEST_F(DamagedPanelsTest, DamagedPanelsAreRefusedOrUsable) {
    place(square);
    expectSound(&doc, 150, [](ADocument*) {});
}

}  // namespace
