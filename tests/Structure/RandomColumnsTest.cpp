// Moves, changes and deletes roofs, floors, beams and planes with attached columns at random. Afterwards, columns must
// be as high as if everything had been regenerated from scratch. To add kinds of edits, add rows to `edits`; to find
// more, add seeds.
#include "CurveDrivers/StructColumnCurveDriver.h"
#include "Kernova/Curves/AutoJoin.h"
#include "Kernova/Curves/CurveDriver.h"
#include "Kernova/Datums/Grid.h"
#include "Kernova/Datums/RefPlane.h"
#include "Kernova/Forms/Opening.h"
#include "Ostrel/ReportSinks.h"
#include "Pictal/GLine.h"
#include "Structure/ColumnAttachment.h"
#include "TovelDB/Copying/CopyElementsInPlace.h"
#include "TovelDB/Helpers/MoveHelper.h"
#include "TovelDB/Helpers/SplitHelper.h"
#include "TovelDB/Regeneration/RegenStepRepository.h"
#include "Wallix/BasicWallType.h"
#include "Wallix/CleanPairGStep.h"
#include "Wallix/ProfileRoof.h"
#include "tests/support/BeamFamily.h"
#include "tests/support/ColumnFamily.h"
#include "tests/support/RandomEdits.h"

namespace {

// Makes random edits to a project with attached columns and compares the result with a copy that
// is regenerated in full. The constructor sets up types and a first set of elements; run then
// takes its edits from the table, whose rows call the helpers below, and checkFile does the
// comparison. Random choices come from roll, seeded by the test parameter, so any added, removed
// or reordered roll changes what a seed produces. ColumnProject has to stay the first base,
// because RandomEdits is given its project.
struct RandomColumnsTest : ColumnProject, testing::WithParamInterface<int>, RandomEdits {
    const FamilySymbol *thin, *beamType;
    // Id of one wall type that gives both the roofs and the floors their layers.
    ElementId layers;

    RandomColumnsTest() : ColumnProject(ColumnFamily(), 0, 10), RandomEdits(&project, GetParam()) {
        thin = ColumnFamily{0.5}.load(&project);
        beamType = BeamFamily().load(&project);
        change([&] { layers = building.draw(new BasicWallType(&project, 0.5, WallFunction::Exterior))->getId(); });
        // Needs layers from the change before. Starting with columns, a roof and a floor gives the
        // first edits something to work on.
        change([&] {
            for (int i = 0; i < 4; ++i)
                drawColumn();
            drawRoof();
            drawFloor();
        });
        // Ignores warnings, and applies the first resolution of each error.
        answer = [](FailuresAccessor& failures) {
            return failures.getSeverity() <= FailureSeverity::Warning ? FailureProcessingResult::Continue
                                                                      : World::Agree().preprocessFailures_(&failures);
        };
    }

    // Gives 8 to 12, so that heights fall on both sides of the columns' usual top at 10.
    double anyHeight() { return 8 + roll(5); }
    // Collects the columns anew on each call, since edits add and delete them between calls.
    // Returns null when none is left, which callers have to check.
    FamilyInstance* anyColumn() {
        std::vector<FamilyInstance*> columns;
        for (const ElementId id : project.getAllElementIds())
            if (auto* one = project.getElementAs<FamilyInstance>(id); one && ColumnAttachment::isValidColumn(one))
                columns.push_back(one);
        return columns.empty() ? nullptr : columns[roll(int(columns.size()))];
    }
    // Picks a column and one of its ends, 0 or 1. The result is null when there is no column or
    // that end isn't attached.
    ColumnAttachment* anyAttachment() {
        FamilyInstance* column = anyColumn();
        return column ? ColumnAttachment::getColumnAttachment(column, roll(2)) : nullptr;
    }
    // The last case can return a column as well as a beam, so a caller that needs a valid target
    // must check it, as attach does.
    Element* anyTarget() {
        switch (roll(4)) {
            case 0:
                return any<RoofBase>();
            case 1:
                return any<Floor>();
            case 2:
                return any<RefPlane>();
            default:
                return any<FamilyInstance>();
        }
    }
    // Places columns on a small raster, x 0, 2, 4 or 6 and y 0 to 2, so that they often meet the
    // same roofs, floors, beams and grid lines. Three in four are upright, the rest are drawn
    // along a line.
    void drawColumn() {
        const XYZ at(2.0 * roll(4), roll(3), 0);
        if (roll(4))
            return void(ColumnFamily::place(&building, roll(2) ? thin : type, at, base, top));
        // The top is offset by 0 to 2 in x and 0 or 1 in y over a height of 10. Both can be 0,
        // which gives a column that is driven by a line and still stands upright.
        auto* leaning = building.draw(FamilyInstance::create(&project, new GLine(at, at + XYZ(roll(3), roll(2), 10)),
                                                             type->getId(), StructuralType::Column));
        // Ties the ends of the line to the levels, 0 to the base and 1 to the top.
        leaning->setRefId(0, base->getId());
        leaning->setRefId(1, top->getId());
    }
    // Draws two slopes that meet at x = 4 and extrudes them from y = -5 to 5, over the whole
    // raster of columns. The ridge is at 10 to 14 and the eaves at 8 to 12, each rolled
    // separately, so a slope can also be level or fall towards the ridge.
    void drawRoof() {
        auto* profile = building.draw(new Sketch(&project, building.addSketchPlane(building.addPlane(1, 0))->getId()));
        const double ridge = anyHeight() + 2;
        profile->addCurve(Owner<GCurve>(new GLine({-4, 0, anyHeight()}, {4, 0, ridge})));
        profile->addCurve(Owner<GCurve>(new GLine({4, 0, ridge}, {12, 0, anyHeight()})));
        ProfileRoof::create(&project, layers, profile, -5, 5);
    }
    // Half of the floors lie near the column tops, at 8 to 12, and half near their feet, at 0 to
    // 2. They end at x = 4, so columns at x = 6 are beside them and those at x = 4 on their edge.
    void drawFloor() {
        const std::vector<XYZ> corners{{-4, -5, 0}, {4, -5, 0}, {4, 5, 0}, {-4, 5, 0}};
        Floor::create(&project, layers, building.addSketch(building.addSketchPlane(base), corners))
            ->setHeightAboveLevel(roll(2) ? anyHeight() : roll(3));
    }
    // Runs along one of the column rows in y and rises by 0 to 2 over its length, so that columns
    // can meet level and sloping undersides.
    void drawBeam() {
        const double y = roll(3), z = anyHeight();
        building.draw(FamilyInstance::create(&project, new GLine({-3, y, z}, {9, y, z + roll(3)}), beamType->getId(),
                                             StructuralType::Beam));
    }
    void attach() {
        FamilyInstance* column = anyColumn();
        Element* target = anyTarget();
        // Three in four attachments are at the top.
        const int end = roll(4) ? 1 : 0;
        // An end takes one attachment, and a column is attached to the same target only once, so
        // both are checked before adding. When a check fails, the edit does nothing.
        if (column && target && ColumnAttachment::isValidTarget(column, target) &&
            !ColumnAttachment::getColumnAttachment(column, end) &&
            !ColumnAttachment::getColumnAttachment(column, target->getId()))
            ColumnAttachment::addColumnAttachment(&project, column, target, end,
                                                  ColumnAttachmentCutStyle::Enum(roll(3)),
                                                  ColumnAttachmentJustification::Enum(roll(4)), 0.5 * roll(2));
    }
    // A column that follows a line is split at the middle of that line. Another is split above its
    // origin at a height of 3 to 7, within its usual extent from 0 to 10.
    void split() {
        FamilyInstance* column = anyColumn();
        const Owner<SplitHelper> helper = column ? SplitHelper::createHelper(column) : nullptr;
        if (!helper)
            return;
        const GCurve* axis = column->getCurveDriver() ? column->getCurveDriver()->getCurve() : nullptr;
        const XYZ foot = column->getTrf().getOrigin();
        ElementId rest;
        helper->splitElem(&project, axis ? axis->getPoint(0.5) : XYZ(foot.x, foot.y, 3 + roll(5)), {0, 1, 0}, 0.2,
                          nullptr, &rest);
    }
    void copy(const Element* element) {
        kvo::Map<ElementId, ElementId> copies;
        // The map is read only if copying returned zero, as at would fail without an entry. The
        // copy is then moved 2 along y, so that it doesn't coincide with its original.
        if (element && !copyElementsInPlace(&project, nullptr, {element->getId()}, &copies))
            shift(project.getElement(copies.at(element->getId())), {roll(3) - 1.0, 2.0, 0});
    }
    void shift(const Element* element, const XYZ& way) {
        if (element)
            transformElements(&project, {element->getId()}, Trf::translation(way));
    }
    // The opening of 2 x 2 is centred on a raster point of the columns: a roll of 2 gives x from 3
    // to 5, around the columns at x = 4. It can reach beyond the floor's edge.
    void openFloor() {
        const XYZ from(2.0 * roll(4) - 1, roll(3) - 1, 0), to = from + XYZ(2, 2, 0);
        const std::vector<XYZ> corners{from, {to.x, from.y, 0}, to, {from.x, to.y, 0}};
        if (const auto* floor = any<Floor>())
            Opening::create(&project, floor->getId(),
                            building.addSketch(building.addSketchPlane(building.addPlane(2, 0)), corners));
    }
    void joinFloorToBeam() {
        Floor* floor = any<Floor>();
        auto* beam = any<FamilyInstance>();
        // The instance picked may be a column, in which case nothing is joined.
        if (floor && beam && beam->getStructType() == StructuralType::Beam)
            CleanPairGStep::addCleanPair(floor, beam);
    }
    // The lines pass through raster points, x 0, 2 or 4, or y 0, 1 or 2, so columns can stand on
    // them when they are moved later.
    void drawGrid() {
        const double at = roll(3);
        building.draw(roll(2) ? new Grid(&project, {2 * at, -9, 0}, {2 * at, 9, 0}, "")
                              : new Grid(&project, {-9, at, 0}, {9, at, 0}, ""));
    }
    // Each row has a name and an action that rolls its own values on every call. The table is
    // built before the constructor's body runs, but the actions read thin, beamType and layers
    // through this only when called, and by then they are set.
    const std::vector<Kind> edits = {
        {"column", [&] { drawColumn(); }},
        {"roof", [&] { drawRoof(); }},
        {"floor", [&] { drawFloor(); }},
        {"beam", [&] { drawBeam(); }},
        {"plane",
         [&] {
             // The normal leans by 0 to 0.4 in x before it is scaled to unit length, so one plane
             // in five is level.
             building.draw(
                 new RefPlane(&project, ElementId(), Plane(XYZ(0.1 * roll(5), 0, 1).unit(), {0, 0, anyHeight()})));
         }},
        {"attach", [&] { attach(); }},
        {"attach", [&] { attach(); }},
        {"attach", [&] { attach(); }},
        {"attach", [&] { attach(); }},
        {"detach",
         [&] {
             if (FamilyInstance* column = anyColumn())
                 ColumnAttachment::removeColumnAttachment(column, roll(2));
         }},
        {"justify",
         [&] {
             if (ColumnAttachment* one = anyAttachment())
                 one->setJustification(ColumnAttachmentJustification::Enum(roll(4)));
         }},
        {"offset",
         [&] {
             if (ColumnAttachment* one = anyAttachment())
                 one->setAttachOffset(0.5 * roll(3));
         }},
        {"move",
         [&] {
             shift(anyColumn(), {roll(3) - 1.0, roll(3) - 1.0, 0});
         }},
        {"move",
         [&] {
             shift(anyTarget(), {roll(3) - 1.0, 0, 0});
         }},
        {"raise",
         [&] {
             // Goes from 0 to 11, which can carry a roof or floor from the feet of the columns to
             // above their tops.
             if (auto* host = any<SketchedHost>())
                 host->setHeightAboveLevel(roll(12));
         }},
        {"raise",
         [&] {
             shift(anyTarget(), {0, 0, roll(3) - 1.0});
         }},
        {"turn",
         [&] {
             Trf turn;
             // Turns about a vertical axis through (2, 0) in steps of 30 degrees; a roll of 0
             // leaves the column where it is.
             turn.setToRotationAtPoint({2, 0, 0}, {0, 0, 1}, M_PI / 6 * roll(12));
             if (const Element* column = anyColumn())
                 transformElements(&project, {column->getId()}, turn);
         }},
        {"type",
         [&] {
             if (FamilyInstance* column = anyColumn())
                 column->changeTypeIdInternal((roll(2) ? thin : type)->getId(), nullptr, true);
         }},
        {"opening", [&] { openFloor(); }},
        {"join", [&] { autoJoin(&project, true, {}); }},
        {"join", [&] { joinFloorToBeam(); }},
        {"grid", [&] { drawGrid(); }},
        {"grid",
         [&] {
             shift(any<Grid>(), {roll(3) - 1.0, roll(3) - 1.0, 0});
         }},
        {"lean",
         [&] {
             // The first condition also fails when there is no column, so the else branch has to
             // test for null again.
             if (FamilyInstance* column = anyColumn(); column && !column->isCurveDrivenColumn())
                 StructColumnCurveDriver::convertVerticalColumnToSlanted(column);
             else if (column)
                 StructColumnCurveDriver::convertSlantedColumnToVertical(column);
         }},
        {"split", [&] { split(); }},
        {"copy", [&] { copy(roll(2) ? static_cast<Element*>(anyColumn()) : any<RoofBase>()); }},
        {"level", [&] { (roll(3) ? top : base)->setElevation_((roll(3) ? 10 : 0) + roll(3)); }},
        {"delete",
         [&] {
             // The target can be something that columns are attached to, or a column itself.
             if (const Element* target = anyTarget())
                 project.deleteElementAndChildren(target->getId());
         }},
    };

    // Saves the project, opens the file as a second document, regenerates that one in full and
    // compares the two element by element. The project under test isn't changed, so edits can go
    // on afterwards.
    void checkFile() {
        const TempFile file;
        ASSERT_EQ(DocumentFile::saveAs(&project, file.path), Err_Success);
        const Owner<ADocument> opened = DocumentFile::open(file.path).document;
        ASSERT_TRUE(opened);
        // Marking everything as touched forces a full recalculation. Without it, the opened
        // document could simply show the saved shapes, and the comparison would prove nothing.
        World::changeIn(
            opened.get(), [&] { markAllAtomsTouched(opened.get()); }, true);
        for (const ElementId id : project.getAllElementIds()) {
            const Element *element = project.getElement(id), *anew = opened->getElement(id);
            // Only instances and hosts such as roofs and floors are compared; elements are matched
            // by id, which is kept in the file.
            if (!asKindOf<FamilyInstance>(element) && !asKindOf<HostObj>(element))
                continue;
            ASSERT_TRUE(anew) << id.getInt();
            EXPECT_NEAR(Drawing::volumeOfAll(anew), Drawing::volumeOfAll(element), 1e-6) << id.getInt();
            // Volume alone would miss a column at the wrong height: 0 to 10 and 1 to 11 have the
            // same volume. Elements with an empty reach have no ends to compare.
            const Reach reach = reachOf(element), reachAnew = reachOf(anew);
            EXPECT_TRUE(reach.isEmpty() ||
                        (std::fabs(reach.low - reachAnew.low) < 1e-6 && std::fabs(reach.high - reachAnew.high) < 1e-6))
                << id.getInt() << ": " << reach.low << " to " << reach.high << ", anew " << reachAnew.low << " to "
                << reachAnew.high;
        }
    }
};

TEST_P(RandomColumnsTest, ColumnsHaveTheExpectedHeight) {
    // A check saves and recalculates the whole project, so it is made in about one of ten calls.
    run(40, edits, [&] {
        if (roll(10) == 0)
            checkFile();
    });
    // Adds the steps taken so far to the messages of the final check, which is needed because the
    // random ones may have skipped the last edits.
    SCOPED_TRACE(steps);
    checkFile();
    // Each call claims one report, so the loop goes on until none with this text is left. Reports
    // with other texts remain unclaimed.
    while (claimReport(
        "SCU::getRefCenterCurveAndOffsets returned an error"))  // a leaning column was refused because it had no length
        continue;
}
// The upper bound is excluded, so the seeds are 1 to 4.
INSTANTIATE_TEST_SUITE_P(Seeds, RandomColumnsTest, testing::Range(1, 5));

}  // namespace
