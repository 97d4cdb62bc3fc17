/*
 * Builds small trees of nodes and checks what comes back from filtering, outlining, copying,
 * traversing and retagging them. Instances hold just an element id and a transform; their graphics
 * come from a finder function registered globally on GInstance, so the tests that place types keep
 * a PlacedType alive while such trees are read. Handlers and finders are lambdas without captures,
 * which is why the state they share is static or at namespace scope. Tests that provoke a
 * diagnostic claim it afterwards with claimReport.
 */
#include "../Formex/Samples.h"

#include "Ostrel/ReportSinks.h"
#include "Pictal/FamElemVisibility.h"
#include "Pictal/GCopyTrfVisitor.h"
#include "Pictal/GFilterTable.h"
#include "Pictal/GInstance.h"
#include "Pictal/GNodeSearch.h"
#include "Pictal/GNurbSpline.h"
#include "Pictal/GOutliner.h"
#include "Pictal/GTagomizer.h"
#include "Pictal/GText.h"
#include "Pictal/GVisitor.h"
#include "Pictal/TypeGraphics.h"

namespace {
// Read by the finder at each lookup, so it must point to a living GRep for as long as that finder
// is registered.
const GRep* kTypeGRep = nullptr;

// A type with one solid, available to instances for the lifetime of this object.
struct PlacedType {
    GRep grep;
    PlacedType() {
        grep.attachSubNode(box({0, 0, 0}, {2, 1, 1}));
        kTypeGRep = &grep;
        // The finder ignores the element id, so an instance placed inside the type's own GRep
        // leads back to that GRep.
        GInstance::setFindGRep([](const ADocument*, ElementId, const DBView*) { return kTypeGRep; });
    }
    // Unregisters whichever finder is current, including one a test put in place of the
    // constructor's, before the GRep goes away.
    ~PlacedType() { GInstance::setFindGRep(nullptr); }
    static Owner<GNode> place(const Trf& trf) {
        return Owner<GNode>(new GInstance(InstanceInfo(nullptr, ElementId(5), trf)));
    }
};
}  // namespace

TEST(Node, MembersShowOnlyAtTheirDetailLevels) {
    FamElemVisibility coarseOnly(true);
    coarseOnly.setMedium(false);
    coarseOnly.setFine(false);
    GRep grep;
    for (const FamElemVisibility& visibility : {coarseOnly, FamElemVisibility(-1)}) {
        Owner<GFilter> filter = visibility.createProjGFilterForGeom(false);
        filter->attachSubNode(box({0, 0, 0}, {1, 1, 1}));
        grep.attachSubNode(std::move(filter));
    }
    // Level 1 passes both filters. Levels 2 and 3 pass just the one made from -1, because
    // coarseOnly has medium and fine switched off.
    const int expected[] = {2, 1, 1};
    for (int level = 1; level <= 3; ++level) {
        Arr<const Geometry*> solids;
        parseForGeometry(&grep, GFilterTestData(ViewType::ThreeD, nullptr, nullptr, false, level), &solids);
        EXPECT_EQ(solids.size(), expected[level - 1]);
    }
}

TEST(Node, HandlerAlsoHandlesDerivedNodeKinds) {
    static int s_called;
    GVisitorActionMap actions([](GVisitorActionMap& map) {
        // The assignment is also the handler's return value. No handler is set for the exact kinds
        // run below: GRep has to fall back to GGroup, and GText to Kind27.
        map.set(GNodeType::GGroup, [](GVisitor&, const GNode*) { return s_called = 19; });
        map.set(GNodeType::Kind27, [](GVisitor&, const GNode*) { return s_called = 27; });
    });
    struct Visitor : GVisitor {
        int visitNested(const GNode*) override { return 0; }
        int visitNode(const GNode*) override { return 0; }
    } visitor;
    GRep grep;
    GText text;
    actions.run(visitor, &grep);
    EXPECT_EQ(s_called, 19);
    actions.run(visitor, &text);
    EXPECT_EQ(s_called, 27);
}

TEST(Node, InstancesShowTheCurrentTypeGraphics) {
    PlacedType type;
    GRep grep;
    Trf turn;
    turn.setToRotation({0, 0, 1}, pi / 2);
    // The right-hand factor applies first: the quarter turn takes (x, y) to (-y, x), so the 2 by 1
    // box spans x -1 to 0 and y 0 to 2, and the shift then gives x 9 to 10.
    grep.attachSubNode(PlacedType::place(Trf::translation({10, 0, 0}) * turn));
    Outline extent;
    ASSERT_TRUE(grep.getBBox(&extent));
    EXPECT_TRUE(vecAlmostEqual(extent.getMin(), {9, 0, 0}));
    EXPECT_TRUE(vecAlmostEqual(extent.getMax(), {10, 2, 1}));

    // Added after the instance was placed and its box was read, so the second solid appears below
    // only if the type's graphics are looked up afresh.
    type.grep.attachSubNode(box({5, 0, 0}, {6, 1, 1}));
    Arr<const Geometry*> solids;
    Arr<Trf> trfs;
    parseForGeometry(&grep, GFilterTestData(), &solids, &trfs);
    ASSERT_EQ(solids.size(), 2);
    // Each solid comes with the transform from its type to the model: (5, 0, 0) turns to (0, 5, 0)
    // and shifts to (10, 5, 0).
    EXPECT_TRUE(vecAlmostEqual(trfs[1].mapPoint({5, 0, 0}), {10, 5, 0}));

    Owner<GNode> flat = GCopyTrfVisitor(Trf::translation({0, 0, 3}), true).copy(&grep);
    GOutliner::computeOutline(flat.get(), &extent);
    // The added box reaches y 6 after the turn, and its top at z 1 is raised by 3 to 4.
    EXPECT_TRUE(vecAlmostEqual(extent.getMax(), {10, 6, 4}));

    // A type that contains itself is visited once and reported once.
    type.grep.attachSubNode(PlacedType::place(Trf()));
    // Two self-references, so that a report for each of them would differ from a single report.
    // The count of solids stays at 2 because neither adds any.
    type.grep.attachSubNode(PlacedType::place(Trf()));
    solids.clear();
    parseForGeometry(&grep, GFilterTestData(), &solids);
    EXPECT_EQ(solids.size(), 2);
    EXPECT_TRUE(claimReport("A type contains itself"));
}

TEST(Node, OutlineOfARotatedTypeIsExact) {
    PlacedType type;
    type.grep.clear();
    type.grep.attachSubNode(GArc::circle({0, 0, 0}, {0, 0, 1}, 1).copy());
    Trf turn;
    turn.setToRotation({0, 0, 1}, pi / 4);
    Outline extent;
    ASSERT_EQ(GOutliner::computeOutline(PlacedType::place(turn).get(), &extent), 0);
    // Turning the circle's bounding square by 45 degrees instead of the circle itself would give
    // about 1.414 here.
    EXPECT_TRUE(vecAlmostEqual(extent.getMax(), {1, 1, 0}));
    const kvo::Closure1<const GNode*, bool> isArc = [](const GNode* node) { return asKindOf<GArc>(node) != nullptr; };
    // The arc is all the type contains, so with a closure that matches it the call returns
    // nonzero, unlike the 0 above.
    EXPECT_NE(GOutliner::computeOutline(PlacedType::place(turn).get(), &extent, &isArc), 0);

    // Nested in a type that isn't rotated
    static GRep s_whole;
    s_whole.attachSubNode(PlacedType::place(turn));
    // Must run while the finder from PlacedType is still registered, since that resolves the inner
    // instance to the circle.
    GOutliner::computeAndSetBBox(&s_whole);
    // Id 6 now gives the outer type, and id 5, used by place(), still gives the circle. Without
    // the distinction the outer type would contain itself.
    GInstance::setFindGRep([](const ADocument*, ElementId id, const DBView*) -> const GRep* {
        return id == ElementId(6) ? &s_whole : kTypeGRep;
    });
    const GInstance placed(InstanceInfo(nullptr, ElementId(6), Trf()));
    ASSERT_EQ(GOutliner::computeOutline(&placed, &extent), 0);
    EXPECT_TRUE(vecAlmostEqual(extent.getMax(), {1, 1, 0}));
}

TEST(Node, TraversalReachesFacesAndTheirPaintedRegions) {
    static int s_faces;
    static const GVisitorActionMap kActions([](GVisitorActionMap& map) {
        map.set(GNodeType::Face, [](GVisitor& visitor, const GNode* node) {
            ++s_faces;
            // Continues below the face. A painted region is a face held by another face, so
            // stopping here would leave it uncounted.
            return node->traverseSubnodes(visitor);
        });
    });
    struct Visitor : GVisitor {
        // Both overrides go back through the same map, so the handler for faces applies at
        // whatever depth a face is found.
        int visitNested(const GNode* node) override { return kActions.run(*this, node); }
        int visitNode(const GNode* node) override { return kActions.run(*this, node); }
    } visitor;
    GRep grep;
    Owner<Geometry> solid = box({0, 0, 0}, {1, 1, 1});
    solid->getFace(1)->acquireOneFaceRegion(solid->getFace(1)->copy());
    solid->getFace(2)->setRenderStyleId(ElementId(7));
    // Face 1 has no style of its own and takes 7 from its neighbor. Face 2 gets none in the next
    // check, as its own style doesn't count and its neighbors have none.
    EXPECT_EQ(getFaceRenderStyleIdFromNeighborFaces(*solid->getFace(1), false), ElementId(7));
    EXPECT_FALSE(getFaceRenderStyleIdFromNeighborFaces(*solid->getFace(2), false).isValid());
    // Taken before the solid is moved into the group; the move hands over ownership and leaves the
    // face where it is.
    Face* painted = solid->getFace(1);
    grep.attachSubNode(std::move(solid));
    visitor.visitNode(&grep);
    // Six sides of the box plus the one region on face 1.
    EXPECT_EQ(s_faces, 7);
    // The last argument is the face that holds the region. Just the region goes, so the box keeps
    // its six sides.
    grep.getGeometry()->removeFace(painted->getRegion(0), false, nullptr, painted);
    EXPECT_EQ(painted->getNumRegions(), 0);
    EXPECT_EQ(grep.getGeometry()->getNumFaces(), 6);
}

TEST(Node, CurvesReportWhetherTheyAreLinearOrPlanar) {
    // The first two points span a line, the first three a plane, and all four span space, so the
    // count passed to spline decides the expected dimension.
    const XYZ aside[] = {{0, 0, 0}, {1, 0, 0}, {1, 1, 0}, {1, 1, 1}};
    const auto spline = [&](int count) {
        Arr<double> knots;
        // A spline of degree 1 needs two more knots than points, with the end knots doubled. For
        // three points the clamp gives 0, 0, 1, 2, 2.
        for (int i = 0; i < count + 2; ++i)
            knots.push_back(std::clamp(i - 1, 0, count - 1));
        return Owner<GCurve>(new GNurbSpline(1, Arr<XYZ>(aside, aside + count), {}, knots));
    };
    const std::pair<Owner<GCurve>, int> cases[] = {{GLine({1, 2, 3}, {1, 2, 3}).copy(), 0},
                                                   {GLine({0, 0, 0}, {1, 2, 3}).copy(), 1},
                                                   {GArc({0, 0, 0}, {0, 1, 0}, {0, 0, 1}, 2, 0, 1).copy(), 2},
                                                   {spline(2), 1},
                                                   {spline(3), 2},
                                                   {spline(4), 3}};
    for (const auto& [curve, expected] : cases) {
        // Starts at a value that no case expects, so a call that leaves it unset fails the
        // comparison.
        int dimension = -1;
        XYZ point, first, second;
        ASSERT_EQ(curve->findAffineSpan(&dimension, &point, &first, &second), 0);
        EXPECT_EQ(dimension, expected);
        // The loop runs for planar curves alone. The cross product is normal to the reported
        // plane, so its dot product with the offset from the reported point must vanish along the
        // curve.
        for (double at = 0; dimension == 2 && at <= 1; at += 0.1)
            EXPECT_NEAR(vecDot(vecCross(first, second), curve->getPoint(at) - point), 0, 1e-12);
    }
}

TEST(Node, FilterConditionsAreTransformedWithTheirRange) {
    GFilter filter;
    filter.addCondition(GConditionDir(FilterConditionType::SameSense, {0, 0, 1}).cloneWithRange(2, 4));
    Trf turn;
    turn.setToRotation({0, 1, 0}, pi / 2);
    // The turn takes z to x. The shift of 10 lies along the new direction, so the range 2 to 4
    // becomes 12 to 14.
    filter.transformConditions(Trf::translation({10, 0, 0}) * turn);
    XYZ direction;
    double min = 0, max = 0;
    ASSERT_TRUE(filter.getCondition(0)->getDirAndRange(&direction, &min, &max));
    EXPECT_TRUE(vecAlmostEqual(direction, {1, 0, 0}));
    EXPECT_NEAR(min, 12, 1e-9);
    EXPECT_NEAR(max, 14, 1e-9);
    const XYZ viewer(1, 0, 0), inside(13, 5, 5), behind(9, 5, 5);
    EXPECT_TRUE(filter.isGoodView(GFilterTestData(ViewType::Section, &viewer, &inside, false, 3)));
    // Without a point there is nothing to hold against the range, and the direction alone decides.
    EXPECT_TRUE(filter.isGoodView(GFilterTestData(ViewType::Section, &viewer, nullptr, false, 3)));
    EXPECT_FALSE(filter.isGoodView(GFilterTestData(ViewType::Section, &viewer, &behind, false, 3)));
    filter.getCondition(0)->setRange(8, 10);
    // The point at 9 was rejected by 12 to 14 and passes with 8 to 10, which shows that the range,
    // not the direction, had ruled it out.
    EXPECT_TRUE(filter.isGoodView(GFilterTestData(ViewType::Section, &viewer, &behind, false, 3)));
}

TEST(Node, NodeCannotHaveTwoParents) {
    GGroup first, second;
    GNode* node = new GText;
    first.attachSubNode(node);
    // The failed attach must leave both groups as they were, with the node still belonging to the
    // first.
    EXPECT_ANY_THROW(second.attachSubNode(node));
    EXPECT_EQ(first.numSubNodes(), 1);
    EXPECT_EQ(second.numSubNodes(), 0);
    // Detaching returns the owner and ends the tie to the first group, so the node may now be
    // attached elsewhere.
    second.attachSubNode(first.detachSubNode(0));
    EXPECT_EQ(second.numSubNodes(), 1);
    EXPECT_FALSE(second.detachSubNode(3));
    EXPECT_TRUE(claimReport("A group has no such node"));
    EXPECT_EQ(second.numSubNodes(), 1);
}

TEST(Node, EqualFiltersAreMerged) {
    GFilterTable table;
    // The third filter has the same condition as the first, so its text moves under the first and
    // the table ends with two filters.
    for (int viewType : {3, 4, 3}) {
        Owner<GFilter> filter(new GFilter);
        filter->addCondition(FilterConditionType::ViewType, FilterComparison::Equal, viewType);
        filter->attachSubNode(Owner<GNode>(new GText));
        table.acquireFilter(std::move(filter));
    }
    ASSERT_EQ(table.size(), 2);
    EXPECT_EQ(table.getFilter(0)->numSubNodes(), 2);
}

TEST(Node, SymbolsCoverTheModelFromBothSides) {
    Arr<SymbolicNode> nodes;
    nodes.push_back({GLine({0, 0, 2}, {1, 0, 2}).copy(), FamElemVisibility(false), 2, 0});
    GGroup target;
    // The line at z 2 lies between the outline's bottom and top, and is expected at z 9 for the
    // view direction up and at z -1 for down.
    shiftGCurves(nodes, Outline({0, 0, -1}, {5, 5, 9}), &target);
    const XYZ up(0, 0, 1), down(0, 0, -1);
    for (const XYZ& viewer : {up, down}) {
        int shown = 0;
        for (int i = 0; i < target.numSubNodes(); ++i) {
            const auto& filter = static_cast<const GFilter&>(*target.getSubNode(i));
            if (!filter.isGoodView(GFilterTestData(ViewType::FloorPlan, &viewer, nullptr, false, 2)))
                continue;
            ++shown;
            EXPECT_NEAR(static_cast<const GCurve*>(filter.getSubNode(0))->getEnd(0).z, viewer.z > 0 ? 9 : -1, 1e-12);
        }
        // Exactly one filter may pass for each direction; two would draw the symbol twice.
        EXPECT_EQ(shown, 1);
    }
}

TEST(Node, SolidsOfNestedTypesGetUniqueIds) {
    LocalGeomGenerator nested, outer;
    GGroup group;
    for (int i = 0; i < 2; ++i) {
        Owner<Geometry> solid = box({0, 0, 0}, {1, 1, 1}, &nested);
        // The tags are the base later given to GTagomizer plus 40 and 41. Key 41 in materials
        // therefore stands for the second solid.
        solid->setTag(0x20000000 + 40 + i);
        group.attachSubNode(std::move(solid));
    }
    kvo::Map<int, ElementId> materials{{41, ElementId(9)}}, newMaterials;
    GTagomizer(&outer, 3, 0x20000000, &materials, &newMaterials).tagomize(&group);
    const auto& second = static_cast<const Geometry&>(*group.getSubNode(1));
    FaceHist history;
    ASSERT_TRUE(outer.getFaceHistForId(second.getFace(0)->getTag(), &history));
    // The 3 given to GTagomizer turns up in the history of the new face id, which is looked up in
    // the outer generator.
    EXPECT_EQ(history.getKey(2), 3);
    std::set<int> ids;
    int count = 0;
    for (int i = 0; i < 2; ++i)
        for (const int id : idsOf(static_cast<const Geometry&>(*group.getSubNode(i)))) {
            ids.insert(id);
            ++count;
        }
    EXPECT_EQ(int(ids.size()), count);  // although both had the same ids before
    // The material follows the second solid to its new tag. The first, numbered 40, had none and
    // adds no entry.
    EXPECT_EQ(newMaterials, (kvo::Map<int, ElementId>{{second.getGeometryTag(), ElementId(9)}}));
}
