// Draws, divides and changes curtain walls at random. Each cell with room must contain exactly one panel that fills it,
// and a saved file must look the same after regeneration. To add a kind of edit, add a row to `edits`. More seeds find
// more.
#include "Formex/Plane.h"
#include "Kernova/Curves/CurveDriver.h"
#include "Pictal/Pick.h"
#include "TovelDB/Copying/CopyElementsInPlace.h"
#include "TovelDB/Helpers/DeletePicks.h"
#include "TovelDB/Helpers/MoveHelper.h"
#include "TovelDB/Regeneration/RegenStepRepository.h"
#include "TovelDB/Regeneration/RegenerateOptions.h"
#include "tests/Mullara/CurtainProject.h"
#include "tests/support/RandomEdits.h"

namespace {

// Applies random edits to curtain walls and checks the grids between them. The constructor
// prepares types and two walls, the rows of edits pick elements with any and values with roll, and
// run gets these rows together with check. Edits ignore refusals, because an impossible request is
// a legitimate random step; what counts is the state afterwards. At the end the test compares the
// volumes of walls and members in doc, in the reopened file and after computing that file anew.
struct RandomCurtainsTest : CurtainProject, testing::WithParamInterface<int>, RandomEdits {
    FamilySymbol* door = loadPanelFamily("Door", OST_Doors, 0.2);
    FamilySymbol* bars[2] = {loadMullionFamily("Bar", 0.2, 0.2),
                             CurtainFamilies::loadMullion(&doc, "Post", {-0.1, 0.3}, 0.3)};
    // Created in the constructor, since adding it to the document needs a change.
    BasicWallType* brick = nullptr;

    // RandomEdits gets doc from CurtainProject, which therefore has to stay the earlier base. The
    // test parameter is the seed.
    RandomCurtainsTest() : RandomEdits(&doc, GetParam()) {
        change([&] {
            brick = Drawing::draw(new BasicWallType(&doc, 0.3, WallFunction::Exterior));
            for (const double distance : {4.0, 8.0})
                addLine(front, GridDirection::Upright, distance);
            addLine(front, GridDirection::Level, 3);
            drawWall();
        });
    }

    // ---- Edits
    template <class Work>
    void onWall(Work work) {
        // Does nothing if there is no wall or getEnds returns a nonzero status, so work can rely
        // on both ends.
        auto* wall = any<VWall>();
        XYZ from, to;
        if (wall && !wall->getCurveDriver()->getEnds(&from, &to))
            work(wall, from, to);
    }
    void drawWall() {
        // roll(n) gives 0 to n - 1, as the index in bars[roll(2)] requires. Walls start at y = 30
        // to 50, away from front, and are 6 to 14 long in the direction of x or y.
        const XYZ from(3.0 * roll(8), 30.0 + 5 * roll(5), 0),
            way = roll(2) ? XYZ(6.0 + roll(9), 0, 0) : XYZ(0, 6.0 + roll(9), 0);
        makeNewWall(WallClass::Basic, &doc, GLine(from, from + way), curtain->getId(), floor->getId(), 4 + roll(5));
    }
    FamilyInstance* anyMember() {
        auto* member = any<FamilyInstance>();
        // Half of the time the lock is set too, and two out of three of these unlock the member.
        // Later edits so meet both locked and unlocked ones.
        if (member && roll(2))
            lockElement(&doc, member->getId(), roll(3) == 0);
        return member;
    }
    void retype() {
        FamilyInstance* member = anyMember();
        if (!member)
            return;
        const bool isMullion = member->getCategoryId() == OST_CurtainWallMullions;
        // Mullions get a mullion type. One in three panels gets the brick wall type, which puts a
        // wall in the cell; the cast gives both branches a common pointer type.
        const Element* type = isMullion ? bars[roll(2)]
                              : roll(3) ? (roll(2) ? door : glass)
                                        : static_cast<Element*>(brick);
        member->changeTypeIdInternal(type->getId(), nullptr, true);
    }
    void copy(const VWall* wall) {
        kvo::Map<ElementId, ElementId> copies;
        copyElementsInPlace(&doc, nullptr, {wall->getId()}, &copies);
        kvo::Set<ElementId> moved;
        // Moves everything that was copied, not just the wall, so that the copy does not lie on
        // its original.
        for (const auto& [original, id] : copies)
            moved.insert(id);
        transformElements(&doc, moved, Trf::translation({0, 9, 0}));
    }

    std::vector<Kind> edits = {
        {"draw", [&] { drawWall(); }},
        {"upright",
         [&] {
             // Distances go up to 9, though a wall may be just 6 long, so lines beyond the end are
             // tried too.
             onWall([&](VWall* wall, XYZ, XYZ) { CurtainGridLine::create(wall, GridDirection::Upright, 1 + roll(9)); });
         }},
        {"level",
         [&] {
             onWall([&](VWall* wall, XYZ, XYZ) { CurtainGridLine::create(wall, GridDirection::Level, 1 + roll(5)); });
         }},
        {"move line",
         [&] {
             if (auto* line = any<CurtainGridLine>())
                 line->setDistance(line->getDistance() + 0.5 * (roll(5) - 2));
         }},
        {"delete line",
         [&] {
             if (auto* line = any<CurtainGridLine>())
                 deletePicks(&doc, {Pick(line->getId())});
         }},
        {"retype", [&] { retype(); }},
        {"retype again", [&] { retype(); }},
        {"lock", [&] { anyMember(); }},
        {"delete member",
         [&] {
             if (auto* member = any<FamilyInstance>())
                 deletePicks(&doc, {Pick(member->getId())});
         }},
        {"move member",
         [&] {
             if (const auto* member = any<FamilyInstance>())
                 transformElements(&doc, {member->getId()}, Trf::translation({0.5 * roll(5) - 1, 0, 0.5 * roll(3)}));
         }},
        {"flip member",
         [&] {
             if (auto* member = any<FamilyInstance>())
                 roll(2) ? member->flipX() : member->flipY();
         }},
        {"border",
         [&] { curtain->setMemberTypeId(AUTO_MULLION_BORDER, roll(3) ? bars[roll(2)]->getId() : ElementId()); }},
        {"mullions",
         [&] { curtain->setMemberTypeId(AUTO_MULLION_LINE, roll(3) ? bars[roll(2)]->getId() : ElementId()); }},
        {"panels", [&] { curtain->setMemberTypeId(AUTO_PANEL_WALL, (roll(2) ? glass : door)->getId()); }},
        {"through", [&] { curtain->setThroughDirection(roll(2) ? GridDirection::Upright : GridDirection::Level); }},
        {"drag end",
         [&] {
             onWall([&](VWall* wall, XYZ from, XYZ to) {
                 // The end and the point it is dragged from are rolled separately. An end can thus
                 // pass the other one or, with an offset of 0, land on it.
                 wall->getCurveDriverForWrite()->setLineEnd(
                     wall, roll(2), (roll(2) ? from : to) + (roll(9) - 4.0) * (to - from).unit());
             });
         }},
        {"reverse",
         [&] {
             onWall(
                 [&](VWall* wall, XYZ from, XYZ to) { wall->getCurveDriverForWrite()->setLineEnds(wall, to, from); });
         }},
        {"height", [&] { onWall([&](VWall* wall, XYZ, XYZ) { wall->setHeight(2 + roll(7)); }); }},
        {"flip", [&] { onWall([&](VWall* wall, XYZ, XYZ) { wall->flip_(&doc); }); }},
        {"wall type",
         [&] {
             onWall([&](VWall* wall, XYZ, XYZ) {
                 // One time in four the wall becomes a brick wall, which has no grid, and a later
                 // step may turn it back.
                 Drawing::changeType(wall, roll(4) ? curtain->getId() : brick->getId());
             });
         }},
        {"move",
         [&] {
             onWall([&](VWall* wall, XYZ, XYZ) {
                 transformElements(&doc, {wall->getId()}, Trf::translation({1.0 * roll(3), 1.0 * roll(3), 0}));
             });
         }},
        {"turn",
         [&] {
             onWall([&](VWall* wall, XYZ from, XYZ) {
                 // Turns about a vertical axis through the start, in steps of 45 degrees.
                 rotateElements(&doc, {wall->getId()}, GLine(from, from + XYZ(0, 0, 1)), M_PI / 4 * roll(8));
             });
         }},
        {"mirror",
         [&] {
             onWall(
                 [&](VWall* wall, XYZ from, XYZ) { mirrorElements(&doc, {wall->getId()}, Plane(XYZ(1, 0, 0), from)); });
         }},
        {"copy",
         [&] {
             if (const auto* wall = any<VWall>())
                 copy(wall);
         }},
        {"delete",
         [&] {
             // Deletes one time in four, so that walls do not run out.
             if (const auto* wall = any<VWall>(); wall && roll(4) == 0)
                 deletePicks(&doc, {Pick(wall->getId())});
         }},
    };

    // ---- Checks
    static void expectFilled(const VWall* wall) {
        const CGDriver* grid = wall->getCGDriverByTag_(0);
        // A grid must exist exactly when the wall should have one, also after its type was
        // changed.
        ASSERT_EQ(grid != nullptr, wall->shouldHaveCGDriver());
        if (!grid)
            return;
        const ADocument* doc = wall->getDocument();
        const CurtainGrid& layout = grid->getCurtainGrid();
        for (const GridPlace& place : layout.getPlaces(wall->getId(), false)) {
            const auto* member = doc->getElementAs<FamilyInstance>(grid->getMemberId(place));
            // A place for a mullion may be empty, for instance without a mullion type or after a
            // deletion. A cell may not.
            if (!member && !place.isCell())
                continue;
            ASSERT_TRUE(member) << "an empty cell";
            EXPECT_EQ(member->getHostId(), wall->getId());
            double width = 0, height = 0;
            ASSERT_TRUE(layout.getSize(place, &width, &height));
            const AString name = member->getFamInstFamily()->getName();
            // Multiplied by width this gives the volume. Bar has 0.2 * 0.2 = 0.04 and Post 0.4 *
            // 0.3 = 0.12; for panels it is thickness times height, so glass of 2 by 3 has 2 * 0.1
            // * 3 = 0.6. Any other family counts as 0.1 thick, so a new one needs its own case
            // here.
            const double section = name == "Bar" ? 0.04 : name == "Post" ? 0.12 : (name == "Door" ? 0.2 : 0.1) * height;
            const auto* filling = doc->getElementAs<VWall>(grid->getWallInCell(member->getId()));
            // With a wall in the cell the member must show no volume of its own, or the cell would
            // be filled twice.
            EXPECT_NEAR(getVisibleVolume(member), filling ? 0 : width * section, 1e-6);
            if (filling) {
                EXPECT_NEAR(filling->getHeight(), height, 1e-9);
            }
        }
    }
    static std::map<ElementId, double> measure(const ADocument& in) {
        std::map<ElementId, double> volumes;
        for (ElementId id : in.getAllElementIds())
            if (const Element* element = in.getElement(id);
                asKindOf<VWall>(element) || asKindOf<FamilyInstance>(element))
                volumes[id] = std::round(1e6 * getVisibleVolume(element)) / 1e6;
        return volumes;
    }
    void check() {
        for (const ElementId id : doc.getElementTable().getIds(VWall::s_GetARunTimeClass()))
            expectFilled(doc.getElementAs<VWall>(id));
    }
};

TEST_P(RandomCurtainsTest, EachCellHasOnePanelThatFillsIt) {
    run(15, edits, [&] { check(); });
    // Adds the steps taken to each failure message below, so that a failure can be traced to its
    // edits.
    SCOPED_TRACE(steps);
    const Owner<ADocument> opened = reopen();
    const auto before = measure(*opened);
    EXPECT_EQ(before, measure(doc));
    // Without touching everything the volumes would just be those that were loaded.
    World::changeIn(opened.get(), [&] { markAllAtomsTouched(opened.get()); });
    EXPECT_EQ(measure(*opened), before) << "computed anew";
}

// Range excludes its end, so the seeds are 1, 2 and 3.
INSTANTIATE_TEST_SUITE_P(Seeds, RandomCurtainsTest, testing::Range(1, 4));

}  // namespace
