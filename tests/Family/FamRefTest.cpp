/*
 * Checks how the references of a family to walls, levels and lines are compared, sorted, copied
 * and written into the family's placeholder elements. A reference is made for an element or a
 * curve, and updateRef() then transfers its height, layers or length to the placeholder at a given
 * index. The placeholders must therefore be registered with updateDummyRefIds() before that call,
 * in the order the indexes expect. Where a call is meant to complain, the test claims the report
 * by its text.
 */
#include "CurveDrivers/FamilyCurveRef.h"
#include "Family/FamRefCore.h"
#include "Family/FamilyElemIPFRef.h"
#include "Family/SubInstFamRefData.h"
#include "FamilyWorld.h"
#include "Kernova/Datums/Level.h"
#include "Ostrel/ADDTable.h"
#include "Ostrel/ReportSinks.h"
#include "Pictal/GLine.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Parameters/FamilyParams.h"
#include "Wallix/HostObj.h"
#include "Wallix/HostObjAttr.h"

#include <gtest/gtest.h>

// Adds nothing to HostObj but its constructors: the tests need an element with a type, not the
// shape of a wall.
class StandInWall : public HostObj {
    A_CLASS(StandInWall)
public:
    StandInWall(ADocument* doc, ElementId typeId) : HostObj(doc, typeId) {}

private:
    StandInWall() = default;
};
A_CLASS_DEF(StandInWall, HostObj, A_CREATE)
A_FIELDS(StandInWall, 1)

namespace {

using Ref = std::unique_ptr<FamilyRef>;

struct FamRefTest : testing::Test, FamilyWorld {
    ElementId addWallType(double width) {
        HostObjAttr* type = add(new HostObjAttr(&doc));
        CompoundStructure structure;
        // With a single layer, the total width of the type equals the given width.
        structure.getLayersForWrite().append(CompoundLayer{});
        structure.getLayersForWrite()[0].m_width = width;
        type->setCompoundStructure(structure);
        return type->getId();
    }
    ElementId addWall(ElementId typeId) { return add(new StandInWall(&doc, typeId))->getId(); }
    Level* addLevel(double elevation) {
        return Level::create(&doc, ElementId(), ElementId(), XYZ(0, 1, 0), XYZ(0, 0, elevation), XYZ(1, 0, elevation),
                             "Level", 1.0, false);
    }
    static Owner<GCurve> lineOfLength(double length) {
        // Starts at x = 2, so a length of 3 ends at 5 and can't be confused with a coordinate.
        Owner<GLine> line(new GLine);
        line->setEnds(XYZ(2, 0, 0), XYZ(2 + length, 0, 0));
        return line;
    }
};

// Walls count by their type: two walls of one type match, and neither sorts before the other.
TEST_F(FamRefTest, ReferencesToWallsOfTheSameTypeAreInterchangeable) {
    const ElementId thin = addWallType(0.3), thick = addWallType(0.5);
    const ElementId wall1 = addWall(thin), wall2 = addWall(thin), other = addWall(thick);
    const FamilyElemRef ref1(wall1), ref2(wall2), ref3(other);
    EXPECT_TRUE(ref1.isAppropriate(&ref2, family, false));
    EXPECT_FALSE(ref1.isLessForSorting(&ref2, family) || ref2.isLessForSorting(&ref1, family));
    EXPECT_FALSE(ref1.isAppropriate(&ref3, family, false));
    EXPECT_TRUE(ref1.isLessForSorting(&ref3, family));
    // The cooked reference names the type in place of the wall, whereas the FamilyElemIPFRef below
    // keeps the wall itself.
    EXPECT_EQ(Ref(ref1.getCookedRef(family, ElementId()))->getRefId(), thin);
    EXPECT_EQ(Ref(FamilyElemIPFRef(wall1, other).getCookedRef(family, ElementId()))->getRefId(), wall1);
    // Without an element there is no type to look up, so the id comes back as it was.
    EXPECT_EQ(FamilyElemRef(ElementId(99999)).getCookedRefId(&doc), ElementId(99999)) << "an element that is gone";
}

TEST_F(FamRefTest, LevelsAreComparedWithTheirOffsets) {
    // This second reference differs by 1e-12 in its offset and by its last id; neither may count
    // as a difference.
    const ElementId level = addLevel(0)->getId();
    const FamilyLevelRef at1(level, 1.0, ElementId()), nearly(level, 1.0 + 1e-12, ElementId(7)),
        at2(level, 2.0, ElementId());
    EXPECT_TRUE(at1.isAppropriate(&nearly, family, false));
    EXPECT_FALSE(at1.isAppropriate(&at2, family, false));
    // Offsets don't take part in sorting, so two references can be equal in order and still not
    // match. Both calls are needed to tell them apart.
    EXPECT_FALSE(at1.isLessForSorting(&at2, family) || at2.isLessForSorting(&at1, family));
    const FamilyElemRef plain(level);
    // Matching isn't symmetric: a plain reference accepts one with an offset, but not the other
    // way round.
    EXPECT_TRUE(plain.isAppropriate(&at1, family, false));
    EXPECT_FALSE(at1.isAppropriate(&plain, family, false));
}

TEST_F(FamRefTest, SnapshotsCarryHeightAndLayersIntoTheFamily) {
    const FamilyLevelRef base(addLevel(3.0)->getId(), 0.5, ElementId());
    const FamilyElemRef host(addWall(addWallType(0.5)));
    // The copies carry values instead of elements, which is why the id of the height copy is
    // invalid.
    const Owner<FamilyRef> height = base.copy4UpdateRef(&doc), layers = host.copy4UpdateRef(&doc);
    // Without a level there is no height to copy, just the offset of 0.5.
    const Owner<FamilyRef> lost = FamilyLevelRef(ElementId(), 0.5, ElementId()).copy4UpdateRef(&doc);
    EXPECT_EQ(height->getRefId(), ElementId());

    Level* dummyLevel = addLevel(0);
    const ElementId dummyType = addWallType(0.1);
    // Index 0 is the level and index 1 the wall, matching the second arguments of the updateRef()
    // calls.
    family->updateDummyRefIds({dummyLevel->getId(), addWall(dummyType)});
    height->updateRef(family, 0);
    layers->updateRef(family, 1);
    // Elevation 3.0 plus offset 0.5.
    EXPECT_DOUBLE_EQ(dummyLevel->getElevation(), 3.5);
    // The layers go to the type of the placeholder wall, which grows from 0.1 to 0.5.
    EXPECT_DOUBLE_EQ(doc.getElementAs<HostObjAttr>(dummyType)->getTotalLayersWidth(), 0.5);
    // A copy without a height must leave the level alone and not reset it to 0 or 0.5.
    lost->updateRef(family, 0);
    EXPECT_DOUBLE_EQ(dummyLevel->getElevation(), 3.5);
}

TEST_F(FamRefTest, ALevelReferenceSurvivesDeletionOfItsAttachment) {
    const ElementId level = addLevel(0)->getId(), roof = addWall(ElementId());
    FamilyLevelRef ref(level, 0.0, roof);
    // Plays the deletion of a single element by answering true for its id alone.
    const auto isLostWith = [&](ElementId id) {
        return ref.updateForDeletion(
            nullptr, ElementId(), [&](ElementId deleted) { return deleted == id; }, &doc);
    };
    EXPECT_TRUE(isLostWith(level));
    EXPECT_FALSE(isLostWith(roof));
}

TEST_F(FamRefTest, OnlyTheFirstReferenceCreatesSubInstanceReferences) {
    OwnerArr<FamilyRef> refs, made;
    refs.append(new FamilyElemRef(ElementId(1)));
    refs.append(new FamilyElemRef(ElementId(2)));
    // Holds plain pointers; refs keeps the ownership and has to outlive this list and the data
    // that points to it.
    const Arr<const FamilyRef*> given{refs[0], refs[1]};
    SubInstFamRefData data;
    data.m_refs = &given;
    refs[0]->cookupSubInstRefs(data, &made);
    EXPECT_EQ(made.size(), 0);
    refs[1]->cookupSubInstRefs(data, &made);
    EXPECT_TRUE(claimReport("Bad input data"));
}

// ---- Lines -----------------------------------------------------------------------------------------------------

TEST_F(FamRefTest, LineTypesAreOrderedByLengthThenSetbacks) {
    struct Line {
        double length, start, end;
    };
    // Expected results of comparing a with b and b with a; both false means that the two count as
    // equal.
    struct Case {
        Line a, b;
        bool less, greater;
    };
    // The curve is a temporary that dies with this statement, so the reference has to take what it
    // needs during creation.
    const auto make = [](const Line& l) {
        return Ref(FamilySymCurveRef::create(lineOfLength(l.length).get(), l.start, l.end));
    };
    // In order: a difference of 1e-12 is none; length 3 beats 4 despite setbacks of 9; at equal
    // length the start decides, 0.5 after 0.2, although the ends say the opposite; at equal starts
    // the end decides.
    for (const Case& c : {Case{{3, 0, 0}, {3 + 1e-12, 0, 0}, false, false}, Case{{3, 9, 9}, {4, 0, 0}, true, false},
                          Case{{3, 0.5, 0}, {3, 0.2, 1}, false, true}, Case{{3, 0, 1}, {3, 0, 2}, true, false}}) {
        const Ref a = make(c.a), b = make(c.b);
        EXPECT_EQ(a->isLessForSorting(b.get(), family), c.less) << c.a.length << " " << c.b.length;
        EXPECT_EQ(b->isLessForSorting(a.get(), family), c.greater) << c.a.length << " " << c.b.length;
        EXPECT_EQ(a->isAppropriate(b.get(), family, false), !c.less && !c.greater);
    }
}

// The start setback gives the lower level, 1, and the length minus the end setback the upper one,
// 10 - 2 = 8.
TEST_F(FamRefTest, ALineStretchesTheFamilyBetweenItsTwoLevels) {
    Level* base = addLevel(0);
    Level* top = addLevel(5);
    family->updateDummyRefIds({base->getId(), top->getId()});
    const Ref line(FamilySymCurveRef::create(lineOfLength(10).get(), 1, 2));
    line->updateRef(family, 0);
    EXPECT_DOUBLE_EQ(base->getElevation(), 1.0);
    EXPECT_DOUBLE_EQ(top->getElevation(), 8.0);

    // With one level there is nothing to stretch to, which is reported unless the family is based
    // on a curve.
    family->updateDummyRefIds({base->getId()});
    line->updateRef(family, 0);
    EXPECT_TRUE(claimReport("FamilySymLineRef in a symbol of inappropriate family"));
    family->setCurveBased(true);
    line->updateRef(family, 0);
    EXPECT_DOUBLE_EQ(base->getElevation(), 1.0);
}

TEST_F(FamRefTest, TheLengthParameterDefinesTheDefaultStretchLine) {
    const FamilyCurveRef ref{ElementId()};
    GLine line;
    // Without the length parameter the call returns 7 and reports; with it, 0 and a line as long
    // as the parameter's value.
    EXPECT_EQ(ref.getDefaultStretchLine(family, &line), 7);
    EXPECT_TRUE(claimReport("No FAMILY_LINE_LENGTH_PARAM"));
    family->addUserParam(FAMILY_LINE_LENGTH_PARAM, 4.0);
    EXPECT_EQ(ref.getDefaultStretchLine(family, &line), 0);
    EXPECT_DOUBLE_EQ(line.exactLengthSlowlyComputed(), 4.0);
}

}  // namespace
