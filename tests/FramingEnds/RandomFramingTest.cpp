// Draws, joins and changes beams, braces, columns and walls at random. Afterwards, members must be as long as if
// everything had been regenerated from scratch. To add kinds of edits, add rows to `edits`; to find more, add seeds.
// The last seeds also draw and change beam systems and trusses, and their members.
#include "CurveDrivers/FamInstCurveDriver.h"
#include "Formex/Plane.h"
#include "Kernova/Curves/AutoJoin.h"
#include "Loadwise/AnalyticalModel.h"
#include "Ostrel/ReportSinks.h"
#include "Pictal/GArc.h"
#include "Pictal/GLine.h"
#include "Structure/ColumnAttachment.h"
#include "TovelDB/Copying/CopyElementsInPlace.h"
#include "TovelDB/Helpers/MoveHelper.h"
#include "TovelDB/Helpers/SplitHelper.h"
#include "TovelDB/Helpers/UserMoves.h"
#include "TovelDB/Regeneration/RegenStepRepository.h"
#include "Trussel/BeamSystem.h"
#include "Trussel/DLLAccess_Trussel.h"
#include "Trussel/Truss.h"
#include "Wallix/BasicWallType.h"
#include "Wallix/SketchedHost.h"
#include "Wallix/VWall.h"
#include "tests/Positioning/FramingWorld.h"
#include "tests/support/ColumnFamily.h"
#include "tests/support/RandomEdits.h"
#include "tests/support/TrussFamily.h"

namespace {

// An edit picks its elements, places and options with any<>() and roll(), so the parameter handed
// to RandomEdits as seed decides what a run does. An edit that draws nothing suitable leaves the
// project as it is, and the helpers test for null instead of failing. The edits pile up in one
// project, and checkFile() compares that project, element by element, with a reopened copy in
// which everything has been touched. The rows in `edits` hold lambdas that read the fields when
// called, so the fields may be filled after the rows are built.
struct RandomFramingTest : FramingWorld, testing::WithParamInterface<int>, RandomEdits {
    Drawing building{&project};
    Level *ground = nullptr, *roof = nullptr;
    const FamilySymbol *thin = nullptr, *thick = nullptr, *deep = nullptr;
    Arr<ElementId> types;
    ElementId wallType;
    // Stays null for seeds below kFirstWithOwners. Only a row of editsOfOwners reads it, and those
    // rows are added in the same branch that loads it.
    const FamilySymbol* truss = nullptr;

    RandomFramingTest() : RandomEdits(&project, GetParam()) {
        // The levels come first because walls, floors, columns and joists refer to them. Their
        // elevations, 0 and 8, match the heights that the drawing edits pass to anyPlace().
        change([&] {
            ground = building.addLevel(0);
            roof = building.addLevel(8);
            wallType = building.draw(new BasicWallType(&project, 0.5, WallFunction::Exterior))->getId();
        });
        thin = ColumnFamily{0.5}.load(&project);
        thick = ColumnFamily{1.0}.load(&project);
        deep = BeamFamily{.width = 1.0}.load(&project);
        constexpr auto concrete = StructuralMaterialType::Concrete;
        // The choices of anyType(): the inherited type, a rectangular concrete one and a round
        // concrete one. `deep` is left out, so a member gets it only through the "type" row.
        types = {
            type->getId(),
            BeamFamily{.width = 1.0, .height = 2.0, .material = concrete, .name = "square"}.load(&project)->getId(),
            BeamFamily{.width = 1.0, .material = concrete, .isRound = true, .name = "round"}.load(&project)->getId()};
        // The family must be drawn before it can be loaded from its path. Member initializers have
        // run by now, so both lists exist, and appending at the end keeps the shared rows at the
        // same indexes for all seeds.
        if (GetParam() >= kFirstWithOwners) {
            const TrussFamily family;
            family.draw(2);
            truss = loadFamily(&project, family.path);
            edits.insert(edits.end(), editsOfOwners.begin(), editsOfOwners.end());
        }
        // Failures raised while the project changes are passed to a World::Agree made anew for
        // each call, so no answering object has to outlive the constructor.
        answer = [](FailuresAccessor& failures) { return World::Agree().preprocessFailures_(&failures); };
    }

    // ---- Edits
    ElementId anyType() { return types[roll(types.size())]; }
    // Gives one of 16 grid points, with x and y each 0, 5, 10 or 15. The coarse grid makes
    // separately drawn elements often share an end or cross. A finer one would make joints rarer
    // and the test weaker.
    XYZ anyPlace(double z) { return {5.0 * roll(4), 5.0 * roll(4), z}; }
    // Two draws at the same height coincide once in 16 times, and a line needs two different ends,
    // so such a pair is skipped.
    void draw(const XYZ& start, const XYZ& end, StructuralType::Enum use) {
        if (!vecAlmostEqual(start, end))
            project.addElement(FamilyInstance::create(&project, new GLine(start, end), anyType(), use));
    }
    // The arc lies flat at height 8 and spans 1, 2 or 3 radians. Its radius equals the grid step,
    // so it starts level with a neighbouring grid point, while its other end falls off the grid.
    void drawArch() {
        project.addElement(FamilyInstance::create(&project,
                                                  new GArc(anyPlace(8), {1, 0, 0}, {0, 1, 0}, 5, 0, 1.0 + roll(3)),
                                                  anyType(), StructuralType::Beam));
    }
    // The wall is one grid step long, so both ends can meet members drawn elsewhere. roll(4) is
    // zero once in four times, which leaves about a quarter of the walls structurally
    // insignificant.
    void drawWall() {
        const XYZ start = anyPlace(0);
        makeNewWall(WallClass::Basic, &project, GLine(start, start + XYZ(5, 0, 0)), wallType, ground->getId(), 8)
            ->setStructurallySignificant_(roll(4));
    }
    // A side of 7 is longer than one grid step but shorter than two. From corner (5, 5) the slab
    // reaches (12, 12), so it covers the grid point (10, 10) and its far edges run between grid
    // lines.
    void drawFloor() {
        const XYZ corner = anyPlace(8);
        const std::vector<XYZ> outline{corner, corner + XYZ(7, 0, 0), corner + XYZ(7, 7, 0), corner + XYZ(0, 7, 0)};
        Floor::create(&project, wallType, building.addSketch(building.addSketchPlane(roof), outline));
    }
    // Attaches a column to any valid target, wherever that is.
    void attach() {
        auto* column = any<FamilyInstance>();
        // Many family instances are not columns, so up to five more draws are made. The last one
        // may still be unsuitable, which is why validity is tested again below.
        for (int i = 0; i < 5 && column && !ColumnAttachment::isValidColumn(column); ++i)
            column = any<FamilyInstance>();
        // The cast gives both branches a common type, since Floor* and FamilyInstance* do not
        // convert to each other.
        Element* target = roll(2) ? any<Floor>() : static_cast<Element*>(any<FamilyInstance>());
        const int end = roll(4) ? 1 : 0;
        // An end takes one attachment, and a column is attached to a given target once, so both
        // lookups must come back empty before another is added.
        if (column && target && ColumnAttachment::isValidColumn(column) &&
            ColumnAttachment::isValidTarget(column, target) && !ColumnAttachment::getColumnAttachment(column, end) &&
            !ColumnAttachment::getColumnAttachment(column, target->getId()))
            ColumnAttachment::addColumnAttachment(&project, column, target, end,
                                                  ColumnAttachmentCutStyle::Enum(roll(3)),
                                                  ColumnAttachmentJustification::Enum(roll(4)), 0.5 * roll(2));
    }
    void detach() {
        if (auto* column = any<FamilyInstance>())
            ColumnAttachment::removeColumnAttachment(column, roll(2));
    }
    // Null if there is none, or if it has no line.
    FamilyInstance* anyMember() {
        auto* member = any<FamilyInstance>();
        return member && member->getCurveDriver() ? member : nullptr;
    }
    void transform(const Trf& trf) {
        if (const auto* member = any<FamilyInstance>())
            transformElements(&project, {member->getId()}, trf);
    }
    // Turns in steps of 30 degrees about a vertical axis through a grid point. A point 5 along x
    // from the axis lands at about (4.33, 2.5) from it after one step, so joints at odd angles
    // arise.
    void turn() {
        Trf trf;
        trf.setToRotationAtPoint(anyPlace(0), {0, 0, 1}, M_PI / 6 * roll(12));
        transform(trf);
    }
    // Rotates about a horizontal axis: beams become sloping or vertical, and braces horizontal.
    void tilt() {
        Trf trf;
        // The angle runs from -90 to 75 degrees in steps of 15: roll 0 gives -90, which can stand
        // a beam upright, and roll 6 gives no rotation.
        trf.setToRotationAtPoint(anyPlace(8), roll(2) ? XYZ(1, 0, 0) : XYZ(0, 1, 0), M_PI / 12 * (roll(12) - 6));
        if (const FamilyInstance* member = anyMember())
            transformElements(&project, {member->getId()}, trf);
    }
    void drawUpright() {
        const XYZ foot = anyPlace(0);
        draw(foot, foot + XYZ(0, 0, 8), roll(2) ? StructuralType::Beam : StructuralType::Brace);
    }
    void mitre() {
        FamilyInstance* member = anyMember();
        const int end = roll(2);
        Arr<EndInfo> joint;
        if (member)
            member->getCurveDriver()->getElemsAtControlJoin(end, &joint);
        // Takes the first other element that meets this end with an end of its own, because a
        // mitre needs two ends, and skips those joined along their side. Without a member the
        // joint stays empty, so the loop does not run with a null member.
        for (const EndInfo& info : joint)
            if (Element* other = project.getElement(info.getElementId()); other != member && !info.isSide()) {
                DLLAccess_Trussel::getInstance().makeMiter(member, end, other, info.getEnd());
                return;
            }
    }
    void split() {
        FamilyInstance* member = anyMember();
        ElementId rest;
        // The helper is null both when no member was found and when createHelper() offers none for
        // it, so one test covers both cases. The cut is made at the middle of the curve.
        if (const Owner<SplitHelper> helper = member ? SplitHelper::createHelper(member) : nullptr)
            helper->splitElem(&project, member->getCurveDriver()->getCurve()->getPoint(0.5), {0, 0, -1}, 0.5, nullptr,
                              &rest);
    }
    // Copies a member to a nearby position, often onto other members.
    void copy() {
        kvo::Map<ElementId, ElementId> copies;
        const auto* member = any<FamilyInstance>();
        // The copy is moved only if copying returned zero, since otherwise the map may lack the id
        // and at() would fail. Offsets are 0, 5 or 10 each way, so one copy in nine stays exactly
        // on its original.
        if (member && !copyElementsInPlace(&project, nullptr, {member->getId()}, &copies))
            transformElements(&project, {copies.at(member->getId())},
                              Trf::translation({5.0 * roll(3), 5.0 * roll(3), 0}));
    }
    // The plane is upright and passes through a grid point, so mirrored grid points stay on
    // multiples of 5, though perhaps outside the drawn area: x = 0 mirrored at x = 15 becomes 30.
    void mirror() {
        const XYZ normal = roll(2) ? XYZ(1, 0, 0) : XYZ(0, 1, 0);
        if (const auto* member = any<FamilyInstance>())
            mirrorElements(&project, {member->getId()}, Plane(normal, anyPlace(0)));
    }
    void remove() {
        if (const auto* member = any<FamilyInstance>())
            project.deleteElementAndChildren(member->getId());
    }
    void moveEnd(double height) {
        const int end = roll(2);
        const XYZ place = anyPlace(height);
        FamilyInstance* member = anyMember();
        // Locked members are left alone, and the new place must differ from the opposite end, or
        // the line would shrink to nothing.
        if (member && !member->isLocked() &&
            !vecAlmostEqual(member->getCurveDriver()->getCurve()->getEnd(1 - end), place))
            member->getFamInstCurveDriverForWrite()->setCurveEnd(member, end, place, false);
    }
    void justify() {
        const IntegerParameterValue value(roll(4));
        if (FamilyInstance* member = anyMember())
            member->setParameterValue(roll(2) ? Y_JUSTIFICATION : Z_JUSTIFICATION, &value);
    }
    void resize() {
        constexpr ElementId params[] = {START_EXTENSION, END_EXTENSION, Y_OFFSET_VALUE, Z_OFFSET_VALUE,
                                        STRUCTURAL_BEND_DIR_ANGLE};
        const ElementId param = params[roll(std::size(params))];
        const DoubleParameterValue value(0.5 * roll(3));
        // Not all members carry all of these parameters, so one that is missing is skipped. The
        // value is 0, 0.5 or 1, and 0 can undo an earlier change.
        if (FamilyInstance* member = anyMember(); member && member->getParameterValue(param))
            member->setParameterValue(param, &value);
    }
    // ---- Trusses and beam systems
    void stretch() {
        // Changes a beam system in about half of the calls. The rest, and calls that find no beam
        // system, fall through to a truss, so a project with only trusses still gets its share of
        // edits.
        if (auto* floor = roll(2) ? any<BeamSystem>() : nullptr)
            roll(2) ? floor->setSpacing(1.5 + roll(3)) : floor->setCorners(anyPlace(0), anyPlace(0));
        else if (auto* drawn = any<Truss>())
            drawn->setEnds(anyPlace(8), anyPlace(8));
    }
    void lock(bool lock) {
        const auto* owner = any<MemberOwner>();
        // An owner without members is passed over, because there would be no valid index to roll
        // for and begin() could not be dereferenced.
        if (!owner || owner->getMembers().empty())
            return;
        auto member = owner->getMembers().begin();
        std::advance(member, roll(static_cast<int>(owner->getMembers().size())));
        lockElement(&project, member->second, lock);
    }
    // Seeds run from 1 to 6, since testing::Range leaves out its upper bound. So 1 to 4 use only
    // `edits`, while 5, 6 and any seed added after them use the owners' rows too.
    static constexpr int kFirstWithOwners = 5;
    const std::vector<Kind> editsOfOwners = {
        {"joists",
         [&] { building.addJoists(type, roof, anyPlace(0), anyPlace(0), roll(2) ? XYZ(1, 0, 0) : XYZ(0, 1, 0), 2.5); }},
        {"truss", [&] { building.addTruss(truss, type, anyPlace(8), anyPlace(8)); }},
        {"stretch", [&] { stretch(); }},
        {"lock", [&] { lock(true); }},
        {"unlock", [&] { lock(false); }},
        {"move owner",
         [&] {
             if (const auto* owner = any<MemberOwner>())
                 transformElements(&project, {owner->getId()}, Trf::translation({roll(3) - 1.0, roll(3) - 1.0, 0}));
         }},
        {"delete owner",
         [&] {
             if (const auto* owner = any<MemberOwner>())
                 project.deleteElementAndChildren(owner->getId());
         }},
    };
    // Kinds with two rows have two places in the list. "level" sets the roof to 7, 8 or 9 while
    // new beams are still drawn at 8, so members may then lie one unit above or below the level.
    std::vector<Kind> edits = {
        {"beam", [&] { draw(anyPlace(8), anyPlace(8), StructuralType::Beam); }},
        {"beam", [&] { draw(anyPlace(8), anyPlace(8), StructuralType::Beam); }},
        {"arch", [&] { drawArch(); }},
        {"brace", [&] { draw(anyPlace(0), anyPlace(8), StructuralType::Brace); }},
        {"column", [&] { ColumnFamily::place(&building, roll(2) ? thin : thick, anyPlace(0), ground, roof); }},
        {"column", [&] { ColumnFamily::place(&building, roll(2) ? thin : thick, anyPlace(0), ground, roof); }},
        {"wall", [&] { drawWall(); }},
        {"floor", [&] { drawFloor(); }},
        {"attach", [&] { attach(); }},
        {"attach", [&] { attach(); }},
        {"detach", [&] { detach(); }},
        {"join", [&] { autoJoin(&project, true, {}); }},
        {"join", [&] { autoJoin(&project, true, {}); }},
        {"move",
         [&] {
             // Shifts by -1, 0 or 1 each way, less than a grid step: an end at (5, 5) may go to
             // (4, 6), near its old joint but no longer on it.
             transform(Trf::translation({roll(3) - 1.0, roll(3) - 1.0, 0}));
         }},
        {"turn", [&] { turn(); }},
        {"tilt", [&] { tilt(); }},
        {"upright", [&] { drawUpright(); }},
        {"split", [&] { split(); }},
        {"copy", [&] { copy(); }},
        {"mirror", [&] { mirror(); }},
        {"end", [&] { moveEnd(8); }},
        {"slope", [&] { moveEnd(7 + 0.5 * roll(5)); }},
        {"lead",
         [&] {
             if (FamilyInstance* member = anyMember())
                 DLLAccess_Trussel::getInstance().makePrimaryAtEnd(member, roll(2));
         }},
        {"mitre", [&] { mitre(); }},
        {"justify", [&] { justify(); }},
        {"size", [&] { resize(); }},
        {"type",
         [&] {
             // Columns have another category and must not be given a beam type. A member that has
             // `deep` goes back to `type`, and one of any other type becomes `deep`.
             if (FamilyInstance* member = anyMember(); member && member->getCategoryId() == OST_StructuralFraming)
                 Drawing::changeType(member, (member->getTypeId() == deep->getId() ? type : deep)->getId());
         }},
        {"retype",
         [&] {
             if (FamilyInstance* member = anyMember(); member && member->getCategoryId() == OST_StructuralFraming)
                 Drawing::changeType(member, anyType());
         }},
        {"level", [&] { roof->setElevation_(7 + roll(3)); }},
        {"delete", [&] { remove(); }},
    };

    // A member without an analytical model yields an empty list, so a model present in only one of
    // the two documents shows up as a difference in size if it has lines.
    static OwnerArr<GCurve> linesOf(const FamilyInstance* member) {
        const AnalyticalModel* model = member->getAnalyticalModel();
        return model ? model->getCurvesImpl({}) : OwnerArr<GCurve>();
    }
    void checkFile() {
        const Owner<ADocument> opened = reopen();
        ASSERT_TRUE(opened);
        // Touching all atoms makes the reopened copy compute its members again instead of keeping
        // stored results, which would merely repeat what is being checked.
        World::changeIn(
            opened.get(), [&] { markAllAtomsTouched(opened.get()); }, true);
        for (const ElementId id : project.getAllElementIds())
            if (const auto* member = project.getElementAs<FamilyInstance>(id); member && !member->isInvisible()) {
                const auto* anew = opened->getElementAs<FamilyInstance>(id);
                ASSERT_TRUE(anew) << id.getInt();
                // Needed beside the comparison below: if the solid were missing in both documents,
                // the volumes would agree at 0.
                EXPECT_GT(volumeOf(member), 0) << id.getInt() << " has lost its solid";
                // Volume stands in for length. A member of 1 by 2 that is 0.01 too long differs by
                // 0.02, far more than the tolerance.
                EXPECT_NEAR(volumeOf(anew), volumeOf(member), 1e-6) << id.getInt();
                const OwnerArr<GCurve> lines = linesOf(member), linesAnew = linesOf(anew);
                // Must stop here on a mismatch, because the loop indexes both lists by the size of
                // the first. It leaves only checkFile(), not the test.
                ASSERT_EQ(linesAnew.size(), lines.size()) << id.getInt();
                for (int i = 0; i < lines.size(); ++i)
                    for (const int end : {0, 1})
                        EXPECT_LT(vecDist(lines[i]->getEnd(end), linesAnew[i]->getEnd(end)), 1e-6)
                            << "the analytical line of " << id.getInt() << " at " << end;
            }
    }
};

TEST_P(RandomFramingTest, MembersHaveTheRightLengthAfterRandomEdits) {
    // A check reopens the whole project, so it is made in about one callback in ten. This roll
    // comes from the same source as those of the edits, so changing it also changes what a seed
    // does afterwards.
    run(40, edits, [&] {
        if (roll(10) == 0)
            checkFile();
    });
    // Adds the steps to failures reported from here to the end of the test, which includes the
    // final check.
    SCOPED_TRACE(steps);
    checkFile();
    while (claimReport("Bending wrong ref plane"))  // expected: planes along an arch are no longer flat
        continue;
}
INSTANTIATE_TEST_SUITE_P(Seeds, RandomFramingTest, testing::Range(1, 7));

}  // namespace
