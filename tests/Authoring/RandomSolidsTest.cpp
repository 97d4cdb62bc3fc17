// Draws and changes a family at random, as authors do: outlines before and after the first label, labels on their
// sides, planes that are dragged or turned, another category. After every step, the size of each solid is checked
// against plain arithmetic. More seeds find more.
#include "Kernova/Datums/Ref.h"
#include "Kernova/Dimensions/AngularDim.h"
#include "TovelDB/Parameters/ParamDef.h"
#include "tests/Loading/Shop.h"

#include <cmath>
#include <numbers>
#include <random>

namespace {

// The planes form a row from the origin; a parameter gives the distance of each from the previous one.
struct Board {
    // The extrusion and the sketch it is made from. The sketch is kept because labelSides needs
    // its curves and dimensions.
    ElementId id, outline;
    // from is always less than to, as addBoard picks it below to.
    int from, to;       // planes
    double inset[2];    // distance of its sides from these planes
    ElementId widthId;  // its own width; then one side is no longer tied to its plane
    double width;
};
struct Lectern {  // between two planes; its top slopes up from a height of 3
    ElementId id, slopeId;
    double slope;
};
// The expected family in plain numbers. Edits change it along with the document, and it is copied
// whole so that undo can put it back. gaps and gapIds have one entry fewer than planes: entry i
// lies between planes i and i + 1, and an invalid id means that no parameter drives this gap.
struct State {
    std::vector<ElementId> planes, gapIds;
    std::vector<double> gaps;  // before each plane except the first
    std::vector<Board> boards;
    std::vector<Lectern> lecterns;

    // Adds up the gaps before the plane, so plane 0 is at 0. With gaps of 1.5, 2 and 1, plane 2 is
    // at 3.5.
    double placeOf(int plane) const {
        double place = 0;
        for (int i = 0; i < plane; ++i)
            place += gaps[i];
        return place;
    }
};

// Each editing step changes the document and now together, and expectSolids then compares the two.
// A step whose conditions are not met does nothing, which is fine in a random sequence.
struct RandomSolidsTest : FamilyDraft, testing::Test, testing::WithParamInterface<int> {
    State now;
    // One state for each undo step made through edit, the latest at the back.
    std::vector<State> former;
    std::mt19937 dice{static_cast<unsigned>(GetParam())};
    // The names of all steps so far. It is shown with failures, and its length also gives each new
    // solid a row of its own.
    std::string steps;
    int numNames = 0;

    RandomSolidsTest() {
        change([&] { now.planes = {author.addPlane(0, 0)->getId()}; });
        // Leaves three planes and two gaps without labels, so the steps that pick a plane or gap
        // always find one.
        for (int i = 0; i < 2; ++i)
            addPlane(false);
    }
    int roll(int sides) { return static_cast<int>(dice() % sides); }
    // From 1 to 3.75 in quarters. Since no gap goes below 1 and the two insets take at most 0.5,
    // an unlabeled board is never narrower than 0.5.
    double rollLength() { return 1 + 0.25 * roll(12); }
    // The counter is not part of State, so undo does not turn it back and no name is given twice.
    AString newName() { return AString::format("Value %d", ++numNames); }
    // Runs the work as one change. The old state is copied first, because the work alters now, and
    // it is stored only if the document gained an undo step. Otherwise undo would restore a state
    // that doesn't match the document.
    template <class Work>
    void edit(Work work) {
        const State before = now;
        const int numSteps = doc.getTransactions().getNumUndoSteps();
        EXPECT_EQ(World::changeIn(&doc, work), Err_Success) << Shop::takeMessages(doc);
        if (doc.getTransactions().getNumUndoSteps() > numSteps)
            former.push_back(before);
    }
    // Ties the distance along X to a new parameter. The value must be the present distance, so
    // that labeling alone moves nothing.
    ElementId label(const Element* first, const Element* second, double value) {
        const ElementId id = author.addParameter(newName(), value);
        EXPECT_EQ(author.addDimension(first, second, {1, 0, 0})->setSegParamId(author.evaluator, 0, id), Err_Success);
        return id;
    }

    // ---- Editing steps
    void labelPlane(int plane) {
        now.gapIds[plane - 1] =
            label(doc.getElement(now.planes[plane - 1]), doc.getElement(now.planes[plane]), now.gaps[plane - 1]);
    }
    void addPlane(bool isLabeled) {
        edit([&] {
            now.gaps.push_back(rollLength());
            now.gapIds.push_back(ElementId());
            // The new gap must already be in gaps, because placeOf sums up to it: with three
            // planes, the fourth is placed at the sum of gaps 0 to 2.
            now.planes.push_back(author.addPlane(0, now.placeOf(int(now.planes.size())))->getId());
            if (isLabeled)
                labelPlane(int(now.planes.size()) - 1);
        });
    }
    // Stops at six planes. The table of edits takes this overload, as its pointers are to methods
    // without parameters.
    void addPlane() {
        if (now.planes.size() < 6)
            addPlane(roll(2));
    }
    void labelAnyPlane() {
        // Plane 0 is left out, as no gap lies before it.
        const int plane = 1 + roll(int(now.planes.size()) - 1);
        if (!now.gapIds[plane - 1].isValid())
            edit([&] { labelPlane(plane); });
    }
    void addBoard() {
        edit([&] {
            // to must be declared first, since from is rolled below it. With three planes, a to of
            // 2 allows 0 or 1.
            const int to = 1 + roll(int(now.planes.size()) - 1), from = roll(to);
            Board board{{}, {}, from, to, {0.25 * roll(2), 0.25 * roll(2)}, {}, 0};
            // The row comes from the length of steps, which grows before each edit, so solids do
            // not share a row even after an undo.
            const double left = now.placeOf(from) + board.inset[0], right = now.placeOf(to) - board.inset[1],
                         y = 10.0 * steps.size();
            VarSketch* outline =
                author.addSketch(floor, {{left, y, 0}, {right, y, 0}, {right, y + 1, 0}, {left, y + 1, 0}});
            // Each side gets a dimension to its plane with a chance of one in three. The curves
            // follow the order of the points, so 1 is the right side and 3 the left.
            for (const int end : {0, 1})
                if (roll(3) == 0)
                    author.addDimension(doc.getElement(now.planes[end ? to : from]), outline->getCurveElem(end ? 1 : 3),
                                        {1, 0, 0}, outline, true);
            board.outline = outline->getId();
            board.id = ExtrusionElem::create(&doc, outline, 0, 1)->getId();
            now.boards.push_back(board);
        });
    }
    void labelSides() {
        if (now.boards.empty())
            return;
        // The reference stays valid during edit, which copies now but does not replace it.
        Board& board = now.boards[roll(int(now.boards.size()))];
        const auto* outline = doc.getElementAs<VarSketch>(board.outline);
        const std::vector<ElementId> dimensions = outline->getDimIds();
        const bool isHeld = std::any_of(dimensions.begin(), dimensions.end(), [&](ElementId id) {
            return doc.getElementAs<Dimension>(id)->isSegLocked(author.evaluator, 0);
        });
        // A board with a locked side or with a width of its own gets no further label.
        if (isHeld || board.widthId.isValid())
            return;
        edit([&] {
            board.width = widthOf(board);
            // The label runs from the left side to the right one and starts with the present
            // width.
            board.widthId = label(outline->getCurveElem(3), outline->getCurveElem(1), board.width);
        });
    }
    void addLectern() {
        edit([&] {
            // The slope is 10 to 39 degrees, and rise is the height gained per unit of width. The
            // lectern fills the first gap, from plane 0 to plane 1.
            const double slope = 10 + roll(30), rise = std::tan(slope * kDegree), width = now.gaps[0],
                         y = 10.0 * steps.size();
            const XYZ hinge(0, 0, 3);
            // Both planes pass through the hinge at a height of 3, one level and one sloping. They
            // are not part of the row, so they don't go into now.planes.
            const RefPlane *base = author.addPlane(2, 3),
                           *top = author.draw(
                               new RefPlane(&doc, ElementId(), ElementId(), {0, 1, 0}, hinge, {5, 0, 3 + 5 * rise}));
            OwnerArr<SegInPlaneRef> refs;
            for (const RefPlane* plane : {base, top})
                refs.append(new GeomSegInPlaneRef(Drawing::refTo(plane)));
            auto* angle = author.draw(new AngularDim(&doc, std::move(refs), hinge, 1, {0, -1, 0}, {1, 0, 0}));
            const ElementId slopeId = author.addParameter(
                newName(), Owner<ParamDef>(new ParamDefValue(ElementId(), UnitType::Angle)), slope * kDegree);
            // The parameter holds radians, while now keeps degrees.
            angle->setSegParamId(author.evaluator, 0, slopeId);
            VarSketch* side = author.addSketch(author.addSketchPlane(author.addPlane(1, y)),
                                               {{0, y, 0}, {width, y, 0}, {width, y, 3 + width * rise}, {0, y, 3}});
            // Ties the sloping edge, curve 2, to the top plane, so that it follows when the angle
            // changes. The direction of the dimension is perpendicular to the slope.
            author.addDimension(top, side->getCurveElem(2), {-std::sin(slope * kDegree), 0, std::cos(slope * kDegree)},
                                side, true);
            now.lecterns.push_back({ExtrusionElem::create(&doc, side, 0, 1)->getId(), slopeId, slope});
        });
    }
    // The planes behind move along as far as parameters connect them.
    void giveValue() {
        const int gap = roll(int(now.gaps.size()));
        const double value = rollLength();
        // Finds the first later gap without a parameter, which takes up the change. With gaps of
        // 2, 1.5 and 3, the first two labeled, setting the first to 2.5 makes the third 2.5.
        size_t loose = gap + 1;
        while (loose < now.gaps.size() && now.gapIds[loose].isValid())
            ++loose;
        const double way = value - now.gaps[gap];
        // Gives up if the gap has no parameter, or if the loose gap would fall below 1. If all
        // later gaps are labeled, the whole rest of the row moves and nothing shrinks.
        if (!now.gapIds[gap].isValid() || (loose < now.gaps.size() && now.gaps[loose] - way < 1))
            return;
        edit([&] {
            set(now.gapIds[gap], now.gaps[gap] = value);
            if (loose < now.gaps.size())
                now.gaps[loose] -= way;
        });
    }
    void giveWidth() {
        // At most one board changes: the first with a width parameter that also wins its toss.
        for (Board& board : now.boards)
            if (board.widthId.isValid() && roll(2))
                return edit([&] { set(board.widthId, board.width = rollLength()); });
    }
    void turn() {
        if (now.lecterns.empty())
            return;
        Lectern& lectern = now.lecterns[roll(int(now.lecterns.size()))];
        edit([&] {
            // From 0 to 35 degrees in steps of 5; at 0 the top is level.
            lectern.slope = 5 * roll(8);
            set(lectern.slopeId, lectern.slope * kDegree);
        });
    }
    void set(ElementId param, double value) { EXPECT_EQ(family->setValue(param, value), Err_Success); }
    // The parameters on both sides are updated. Outlines follow as soon as there is a label.
    void drag() {
        if (!family->isParametric())
            return;
        const int plane = 1 + roll(int(now.planes.size()) - 1);
        const double way = roll(2) ? 0.25 : -0.25;
        const bool isLast = plane == int(now.gaps.size());
        // Neither neighbouring gap may fall below 1. The last plane has no gap behind it.
        if (now.gaps[plane - 1] + way < 1 || (!isLast && now.gaps[plane] - way < 1))
            return;
        edit([&] {
            Drawing::move(doc.getElement(now.planes[plane]), {way, 0, 0});
            // What one gap gains the other loses, so later planes stay: gaps of 2 and 1.5 become
            // 2.25 and 1.25. Dragging the last plane changes the length of the row.
            now.gaps[plane - 1] += way;
            if (!isLast)
                now.gaps[plane] -= way;
        });
    }
    void changeCategory() {
        constexpr ElementId categories[] = {OST_Furniture, OST_Casework, OST_GenericModel, OST_LightingFixtures};
        // now stays as it is, because another category must not change any size.
        edit([&] { family->setFamilyCategoryIdForAPI_(categories[roll(4)]); });
    }
    void undo() {
        // Keeps the two planes from the constructor and at least one later edit.
        if (former.size() <= 3)
            return;
        ASSERT_TRUE(doc.getTransactions().undo());
        now = former.back();
        former.pop_back();
    }

    // ---- Expected results
    double widthOf(const Board& board) const {
        // With gaps of 2 and 1.5, a board from plane 0 to 2 with insets of 0.25 and 0 is 3.25
        // wide.
        return now.placeOf(board.to) - now.placeOf(board.from) - board.inset[0] - board.inset[1];
    }
    void expectSolids() const {
        for (const Board& board : now.boards) {
            Outline box;
            ASSERT_TRUE(doc.getElement(board.id)->getBBox(&box));
            const double left = now.placeOf(board.from) + board.inset[0],
                         right = now.placeOf(board.to) - board.inset[1];
            const bool isLeft = std::fabs(box.getMin().x - left) < 1e-6,
                       isRight = std::fabs(box.getMax().x - right) < 1e-6;
            EXPECT_NEAR(box.getSize().x, board.widthId.isValid() ? board.width : right - left, 1e-6);
            // A width of its own can hold only one side in place, and either may be the one.
            // Without it, both sides must keep their distance from their planes.
            EXPECT_TRUE(board.widthId.isValid() ? isLeft || isRight : isLeft && isRight)
                << box.getMin().x << " to " << box.getMax().x << ", not " << left << " to " << right;
        }
        for (const Lectern& lectern : now.lecterns) {
            const double width = now.gaps[0];
            // The extrusion is 1 deep, so the volume equals the side's area: a rectangle 3 high
            // and a triangle above it. A width of 2 at 20 degrees gives 6 + 0.728.
            EXPECT_NEAR(Drawing::volumeOf(doc.getElement(lectern.id)),
                        3 * width + width * width * std::tan(lectern.slope * kDegree) / 2, 1e-6);
        }
    }

    static constexpr double kDegree = std::numbers::pi / 180;
};

}  // namespace

TEST_P(RandomSolidsTest, RandomSolidsMatchTheirPlanesAndValues) {
    // Boards and values are listed twice, so each comes up in 2 of 13 rolls.
    const std::pair<const char*, void (RandomSolidsTest::*)()> edits[] = {
        {"plane", &RandomSolidsTest::addPlane},   {"label", &RandomSolidsTest::labelAnyPlane},
        {"board", &RandomSolidsTest::addBoard},   {"board", &RandomSolidsTest::addBoard},
        {"sides", &RandomSolidsTest::labelSides}, {"lectern", &RandomSolidsTest::addLectern},
        {"value", &RandomSolidsTest::giveValue},  {"value", &RandomSolidsTest::giveValue},
        {"width", &RandomSolidsTest::giveWidth},  {"turn", &RandomSolidsTest::turn},
        {"drag", &RandomSolidsTest::drag},        {"category", &RandomSolidsTest::changeCategory},
        {"undo", &RandomSolidsTest::undo},
    };
    // Ends at the first failure, since later steps would only build on a state that no longer
    // matches.
    for (int step = 0; step < 25 && !HasFailure(); ++step) {
        const auto& [name, work] = edits[roll(std::size(edits))];
        // Must come before the work, so that the trace names the current step and new solids get a
        // fresh row.
        steps.append(" ").append(name);
        SCOPED_TRACE(steps);
        (this->*work)();
        expectSolids();
    }
    Shop::expectSound(doc, "in the end");
}
// Seeds 0 to 99, each starting its own dice.
INSTANTIATE_TEST_SUITE_P(Seeds, RandomSolidsTest, testing::Range(0, 100));
