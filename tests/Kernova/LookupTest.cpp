// Levels, views and free names are found without searching all elements, and a single rule defines which elements may
// refer to each other.
#include "Formex/CurveTools.h"
#include "Formex/PlaneTools.h"
#include "Kernova/Curves/ElementPlaces.h"
#include "Kernova/Datums/DatumTracking.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Document/NameEquivalenceClass.h"
#include "TovelDB/Project/EditModeMgr.h"
#include "TovelDB/Project/RefIterTest.h"
#include "TovelDB/Views/FindViews.h"
#include "tests/Kernova/World.h"

#include <cmath>
#include <new>
#include <utility>

namespace {

struct LookupTest : World {
    static kvo::Set<ElementId> datums(const ADocument& in) {
        // Without tracking data the result is an empty set, the same as for a document that tracks
        // no datums.
        const auto* tracking = static_cast<const DatumTracking*>(AppInfo::getAppInfo(&in, AppInfoType::DatumTracking));
        return tracking ? tracking->getElemIdSet() : kvo::Set<ElementId>();
    }
};

TEST_F(LookupTest, DatumPlaneIndexFollowsEveryChange) {
    EXPECT_TRUE(datums(doc).empty());
    ElementId level, plane;
    change([&] {
        level = addLevel(0)->getId();
        plane = addPlane(0, 3)->getId();
        // The sketch plane is not expected in the set: the level and the reference plane are
        // tracked, the plane that lies on one is not.
        addSketchPlane(doc.getElementAs<RefPlane>(plane));
    });
    const kvo::Set<ElementId> both{level, plane};
    EXPECT_EQ(datums(doc), both);
    change([&] { doc.deleteElementAndChildren(plane); });
    EXPECT_EQ(datums(doc), kvo::Set<ElementId>{level});
    ASSERT_TRUE(doc.getTransactions().undo());
    EXPECT_EQ(datums(doc), both);
    EXPECT_EQ(datums(*reopen()), both);
    ASSERT_TRUE(doc.getTransactions().undo());
    EXPECT_TRUE(datums(doc).empty());
}

TEST_F(LookupTest, NewNamesContinueFromTheLastOne) {
    const NameEquivalenceClass levels(OST_Levels, 1);
    change([&] {
        EXPECT_EQ(getNewItemNumber(&doc, levels, "Level 1"), "Level 1");
        for (const char* name : {"Level 1", "Level 2", "Level 9"})
            addLevel(0)->setDatumName(name);
        // Level 9 does not push the count past the gap, so Level 3 is the first free name. After
        // Level 8, the next number 9 is taken and 10 follows.
        EXPECT_EQ(getNewItemNumber(&doc, levels, "Level 1"), "Level 3");
        setLastItemNumber(&doc, levels, ElementId(), "Level 8");
        EXPECT_EQ(getNewItemNumber(&doc, levels, "Level 1"), "Level 10");
        setLastItemNumber(&doc, levels, ElementId(), "A");
        EditModeMgr::pushOrPopAll(&doc, true);
        EXPECT_EQ(EditModeMgr::getDepth(&doc), 1) << "the document remembers both";
    });
    // The stored last name A wins over the suggested Level 1. The temporary owner keeps the
    // reopened document alive until the end of the statement.
    EXPECT_EQ(getNewItemNumber(reopen().get(), levels, "Level 1"), "B");
}

TEST_F(LookupTest, ElementsCannotReferToOtherDesignOptions) {
    Level* elements[4];
    change([&] {
        for (Level*& element : elements)
            element = addLevel(0);
        elements[1]->setDesignOptionId(ElementId(77));
        elements[2]->setDesignOptionId(ElementId(78));
        elements[3]->setUnplacedOwnerId_(elements[0]->getId());
    });
    // Element 0 stays as it was created, 1 and 2 are in different options, and 3 is an unplaced
    // element owned by 0. An option's element may refer to element 0 but not the other way round,
    // so row 1 passes the one-way test and fails the two-way one.
    const struct {
        int from, to;
        bool oneWay, twoWay;
    } rows[] = {{0, 0, true, true},   {1, 0, true, false},  {0, 1, false, false}, {1, 1, true, true},
                {1, 2, false, false}, {0, 3, false, false}, {3, 3, true, true}};
    for (const auto& row : rows) {
        const ElementId to = elements[row.to]->getId();
        EXPECT_EQ(OneWayRefIterTest(elements[row.from]).testId(&doc, to), row.oneWay) << "row " << &row - rows;
        EXPECT_EQ(TwoWayRefIterTest(elements[row.from]).testId(&doc, to), row.twoWay) << "row " << &row - rows;
    }
    EXPECT_FALSE(OneWayRefIterTest(&doc).testId(&doc, elements[3]->getId()));
}

// Memory runs out at the first of two changed elements, and the second one is gone.
TEST_F(LookupTest, PlacesAreCompleteAfterAnErrorWhileTheyAreUpdated) {
    // A static can be used in the lambda without a capture. The exchange clears it before the
    // throw, so exactly one call fails and the next search can succeed.
    static bool s_fails = false;
    ElementPlaces places([](const Element& element) {
        if (std::exchange(s_fails, false))
            throw std::bad_alloc();
        return asKindOf<RefPlane>(&element) ? Outline({0, 0, 0}, {1, 1, 1}) : Outline();
    });
    ElementId ids[2];
    change([&] {
        for (ElementId& id : ids)
            id = addPlane(0, 3)->getId();
    });
    const auto find = [&] {
        kvo::Set<ElementId> found;
        places.findAll(&doc, &found);
        return found;
    };
    EXPECT_EQ(find(), (kvo::Set<ElementId>{ids[0], ids[1]}));
    change([&] { doc.deleteElementAndChildren(ids[1]); });
    for (const ElementId id : ids)
        places.onElementChanged(id);
    s_fails = true;
    EXPECT_THROW(find(), std::bad_alloc);
    // The failed search must not lose the pending changes: this one still has to measure the first
    // plane and drop the deleted one.
    EXPECT_EQ(find(), kvo::Set<ElementId>{ids[0]});
}

TEST_F(LookupTest, ViewsAreFoundByDirection) {
    DBViewSection* south = nullptr;
    change([&] {
        draw(new DBViewPlan(&doc, ElementId(), addLevel(0)->getId()));
        south = draw(new DBViewSection(ElementId(), &doc, ElementId(), DBViewSection::SectionOrElevation::Elevation));
        south->setCompassDir(DBViewSection::CompassDirs::South);
    });
    XYZ towardsEye;
    south->getViewDirections(nullptr, nullptr, &towardsEye);
    EXPECT_TRUE(isVerticalModelView(south));
    EXPECT_EQ(findDBViewByDir(&doc, ViewType::Section, towardsEye, {}), south->getId());
    EXPECT_FALSE(findDBViewByDir(&doc, ViewType::Section, towardsEye, {south->getId()}).isValid());
    // The floor plan exists but does not look in this direction, and type and direction must both
    // match.
    EXPECT_FALSE(findDBViewByDir(&doc, ViewType::FloorPlan, towardsEye, {}).isValid());
}

TEST_F(LookupTest, GeometryHelpersMeasureCurvesAndPlanes) {
    // The offset from the axis, (1, 0), turns to (0, -1): a positive angle runs clockwise when
    // seen from the tip of the axis. The axis need not have unit length, and z is kept.
    EXPECT_TRUE(vecAlmostEqual(rotatePtAboutAxis({2, 0, 5}, {1, 0, 0}, {0, 0, 3}, M_PI / 2), {1, -1, 5}));
    EXPECT_NEAR(planePlaneDist(Plane({0, 0, 1}, {0, 0, 3}), Plane({0, 0, -1}, {9, 9, 1})), 2, 1e-9);
    // z is ignored, so these point opposite ways and give -1. The next pair has no length in 2D
    // and gives 0.
    EXPECT_EQ(vecsAreParallel2d({1, 1, 0}, {-2, -2, 5}), -1);
    EXPECT_EQ(vecsAreParallel2d({0, 0, 1}, {0, 0, 1}), 0);
    double start = 0, end = 0;
    const GLine along({1, 0, 0}, {2, 0, 0});
    // Distances count from the start of the line at x = 1. The ends at x = 5 and x = 3 give 4 and
    // 2, which come back in rising order and may lie beyond the line's own end.
    ASSERT_EQ(projectCurveOnLine(GLine({5, 0, 0}, {3, 4, 0}), along, &start, &end), Err_Success);
    EXPECT_NEAR(start, 2, 1e-9);
    EXPECT_NEAR(end, 4, 1e-9);
    GLine line({0, 0, 0}, {1, 0, 0});
    line.unBoundCurve();
    EXPECT_FALSE(line.isBounded());
}

}  // namespace
