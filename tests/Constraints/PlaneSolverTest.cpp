// Reference planes are positioned by the dimensions between them, and dimensions know whether they are constrained.
#include "Constraints/FamilyDocumentSteps.h"
#include "Kernova/Datums/Ref.h"
#include "Kernova/Dimensions/AngularDim.h"
#include "TovelDB/Files/DocumentFile.h"
#include "TovelDB/Regeneration/ElementPropagationFilter.h"
#include "TovelDB/Transactions/DocTransactions.h"
#include "tests/Family/FurnitureFamily.h"
#include "tests/support/TempFile.h"

#include <cmath>
#include <numbers>

namespace {

// Three planes perpendicular to X, 2 apart.
struct PlaneSolverTest : FurnitureFamily {
    RefPlane* planes[3] = {};

    // The planes lie at x = 0, 2 and 4, and the parameter starts at 4, the distance from the first
    // to the last. Labelling that distance moves nothing.
    PlaneSolverTest() {
        change([&] {
            table->addUserParam(FURNITURE_WIDTH, 4.0);
            for (int i = 0; i < 3; ++i)
                planes[i] = addPlane(0, 2 * i);
        });
    }
    // A dimension over n planes has n - 1 segments, in the order of the indices. {0, 2} gives the
    // whole width as one segment, and {0, 1, 2} a chain of two.
    LinearConstraint* dimensionOver(const std::vector<int>& indices) {
        Arr<GeomRef> refs;
        for (int i : indices)
            refs.append(refTo(planes[i]));
        return LinearConstraint::create(&doc, refs, {1, 0, 0}, {0, 0, 1});
    }
    // Labels the whole width, and keeps the middle plane midway.
    void halve() {
        // Both dimensions are true for the planes as drawn: the width is 4, and each half is 2. An
        // assertion in a helper leaves just the helper, so the calling test goes on.
        ASSERT_EQ(change([&] {
                      dimensionOver({0, 2})->setSegParamId(evaluator, 0, FURNITURE_WIDTH);
                      dimensionOver({0, 1, 2})->setSegsEqual(true);
                  }),
                  Err_Success);
    }
    // An edit by the user, after which the family is updated.
    template <class Work>
    Err edit(Work work, bool agree = false) {
        // Runs the work and the family update in the same change, so one undo takes back both. An
        // error of the update is kept in result and returned before that of the commit, since a
        // successful commit would otherwise hide it.
        Err result = Err_Success;
        const auto all = [&] {
            work();
            result = Family::doFamilyRegen(&doc, table->getId(), table->getDefaultParams(), nullptr, nullptr);
        };
        const Err commit = change(all, agree);
        return result ? result : commit;
    }
    // Static, with the document as an argument, because it is also used on a document opened from
    // a file. The width is set in a copy of the parameters, and applyParams brings it into the
    // family. The transaction is committed even if that fails, and the first error is returned.
    static Err setWidth(ADocument* paper, ElementId familyId, double width) {
        Transaction transaction({}, paper, AString("Width"));
        FamilyParams params(*paper->getElementAs<Family>(familyId)->getDefaultParams());
        params.setParam(FURNITURE_WIDTH, width);
        const Err result = Family::applyParams(paper, familyId, params, nullptr, nullptr);
        const Err commit = transaction.commit();
        return result ? result : commit;
    }
    // Looks the planes up by id in the given document. The pointers from the original document are
    // used for nothing but their ids, so a reopened copy can be checked as well.
    static void expectAt(const ADocument& paper, const RefPlane* const (&drawn)[3], double x0, double x1, double x2) {
        const double expected[3] = {x0, x1, x2};
        for (int i = 0; i < 3; ++i)
            EXPECT_NEAR(paper.getElementAs<RefPlane>(drawn[i]->getId())->getOrigin().x, expected[i], 1e-9) << i;
    }
    void expectAt(double x0, double x1, double x2) {
        const RefPlane* const drawn[3] = {planes[0], planes[1], planes[2]};
        expectAt(doc, drawn, x0, x1, x2);
    }
};

TEST_F(PlaneSolverTest, EqualSpacingFollowsTheTotalWidth) {
    halve();
    // The first plane stays, the last goes to 10, and the equal segments put the middle one at 5.
    // Undo and redo have to move all of them together.
    EXPECT_EQ(setWidth(&doc, table->getId(), 10), Err_Success);
    expectAt(0, 5, 10);
    ASSERT_TRUE(doc.getTransactions().undo());
    expectAt(0, 2, 4);
    ASSERT_TRUE(doc.getTransactions().redo());
    expectAt(0, 5, 10);

    const TempFile file;
    const AString path(file.path.c_str());
    ASSERT_EQ(DocumentFile::saveAs(&doc, path), Err_Success);
    const DocumentFile::OpenResult opened = DocumentFile::open(path);
    ASSERT_TRUE(opened.document);
    // The file was saved with a width of 10. That 6 yields 0, 3 and 6 shows that the label and the
    // equality were stored as well as the positions.
    EXPECT_EQ(setWidth(opened.document.get(), table->getId(), 6), Err_Success);
    const RefPlane* const drawn[3] = {planes[0], planes[1], planes[2]};
    expectAt(*opened.document, drawn, 0, 3, 6);
}

// A plane moved by the user stays where it was put, and so does a pinned one.
TEST_F(PlaneSolverTest, OtherPlanesFollowAMovedOrPinnedPlane) {
    halve();
    // The moved plane is the fixed end, and the width of 4 carries the others along: from 1 to 3
    // and 5. Then the last plane goes to 3, and the first follows to -1.
    edit([&] { move(planes[0], {1, 0, 0}); });
    expectAt(1, 3, 5);
    edit([&] { move(planes[2], {-2, 0, 0}); });
    expectAt(-1, 1, 3);
    // With the last plane pinned at 3, a width of 8 has to extend the other way: 3 - 8 = -5, and
    // the middle is -1.
    change([&] { planes[2]->setLocked_(true); });
    EXPECT_EQ(setWidth(&doc, table->getId(), 8), Err_Success);
    expectAt(-5, -1, 3);
}

// Regardless of the order in which they were drawn.
TEST_F(PlaneSolverTest, ThePlaneThatDefinesTheOriginStaysPut) {
    change([&] {
        dimensionOver({0, 2})->setSegParamId(evaluator, 0, FURNITURE_WIDTH);
        planes[2]->setDefinesOrigin(true);
    });
    // The last plane defines the origin and remains at 4, so the first one goes to 4 - 7 = -3.
    // Nothing holds the middle plane, which stays at 2.
    EXPECT_EQ(setWidth(&doc, table->getId(), 7), Err_Success);
    expectAt(-3, 2, 4);
}

// The other planes are moved by the same change, without an explicit update.
TEST_F(PlaneSolverTest, ConstrainedPlanesMoveTogether) {
    LinearConstraint* gap = nullptr;
    ASSERT_EQ(change([&] {
                  gap = dimensionOver({0, 1});
                  gap->setSegLocked(evaluator, 0, true);
              }),
              Err_Success);
    // The lock of 2 takes plane 0 along to 0.5. Plane 2 isn't connected yet and stays at 4.
    EXPECT_EQ(change([&] { move(planes[1], {0.5, 0, 0}); }), Err_Success);
    expectAt(0.5, 2.5, 4);
    // Editing a locked dimension gives the lock a new length instead of being refused. Plane 0
    // stays at 0.5 and plane 1 goes to 1.5.
    EXPECT_EQ(change([&] { gap->editSegValue(0, 1); }), Err_Success);
    expectAt(0.5, 1.5, 4);

    LinearConstraint* rest = nullptr;
    // The planes are 2.5 apart here, while the parameter is 4. Labelling them is enough to move
    // plane 2 to 1.5 + 4 = 5.5.
    change([&] {
        rest = dimensionOver({1, 2});
        rest->setSegParamId(evaluator, 0, FURNITURE_WIDTH);
    });
    expectAt(0.5, 1.5, 5.5);
    // The two neighbours react differently. The lock pulls plane 0 along, but plane 2 stays, and
    // the labelled length shrinks to 5.5 - 2.5 = 3.
    EXPECT_EQ(change([&] { move(planes[1], {1, 0, 0}); }), Err_Success);
    expectAt(1.5, 2.5, 5.5);
    EXPECT_NEAR(valueOf(rest), 3, 1e-9);

    change([&] { doc.deleteElementsAndChildren(kvo::Set<ElementId>{gap->getId(), rest->getId()}); });
    // The segments are 1 and 3 long when they are made equal. The first one sets the length, so
    // plane 2 comes back to 3.5. When it is then moved to 4.5, plane 0 stays and the middle plane
    // goes to 3.
    EXPECT_EQ(change([&] { dimensionOver({0, 1, 2})->setSegsEqual(true); }), Err_Success);
    expectAt(1.5, 2.5, 3.5);
    EXPECT_EQ(change([&] { move(planes[2], {1, 0, 0}); }), Err_Success);
    expectAt(1.5, 3, 4.5);
}

// Regardless of which label was drawn first.
TEST_F(PlaneSolverTest, ParametersOnBothSidesFollowADraggedPlane) {
    change([&] {
        // The label on the right is drawn before the one on the left. Width is 4 while these
        // planes are 2 apart, so plane 2 moves to 6.
        dimensionOver({1, 2})->setSegParamId(evaluator, 0, FURNITURE_WIDTH);
        table->addUserParam(FURNITURE_HEIGHT, 2.0);
        dimensionOver({0, 1})->setSegParamId(evaluator, 0, FURNITURE_HEIGHT);
    });
    expectAt(0, 2, 6);
    // The dragged plane is shared by both lengths and its neighbours stay. What one side gains the
    // other loses: 0 to 2.5 is the new height, and 2.5 to 6 leaves a width of 3.5.
    EXPECT_EQ(change([&] { move(planes[1], {0.5, 0, 0}); }), Err_Success);
    expectAt(0, 2.5, 6);
    ParamStorage width, height;
    table->getDefaultParams()->getParam_(FURNITURE_WIDTH, &width);
    table->getDefaultParams()->getParam_(FURNITURE_HEIGHT, &height);
    EXPECT_NEAR(width.getDbl(), 3.5, 1e-9);
    EXPECT_NEAR(height.getDbl(), 2.5, 1e-9);
}

TEST_F(PlaneSolverTest, EditingAnAngleRotatesTheFreePlane) {
    AngularDim* angle = nullptr;
    RefPlane* aslant = nullptr;
    change([&] {
        aslant = draw(new RefPlane(&doc, ElementId(), ElementId(), {0, 0, 1}, {0, 0, 0}, {5, 5, 0}));
        OwnerArr<SegInPlaneRef> refs;
        refs.append(new GeomSegInPlaneRef(refTo(planes[0])));
        refs.append(new GeomSegInPlaneRef(refTo(aslant)));
        angle = draw(new AngularDim(&doc, std::move(refs), {0, 0, 0}, 1, {0, 0, 1}, {1, 0, 0}));
    });
    // The new angle is given relative to the current one, so the test doesn't depend on which of
    // the angles between the planes is measured. The normal is copied now, because the edit
    // changes that of the plane.
    const double before = valueOf(angle), turn = std::numbers::pi / 12;
    const XYZ normal = aslant->getNrmVec();
    EXPECT_EQ(edit([&] { angle->editSegValue(0, before + turn); }), Err_Success);
    expectAt(0, 2, 4);
    // The dot product of the old and the new normal is the cosine of the rotation, here 15
    // degrees. It is the same for either direction of turning, so the angle is also measured
    // again.
    EXPECT_NEAR(vecDot(aslant->getNrmVec(), normal), std::cos(turn), 1e-9);
    double measured = 0;
    EXPECT_EQ(angle->measureSeg(0, &measured), Err_Success);
    EXPECT_NEAR(measured, before + turn, 1e-9);
    ASSERT_TRUE(doc.getTransactions().undo());
    EXPECT_NEAR(vecDot(aslant->getNrmVec(), normal), 1, 1e-9);
}

// An angle keeps its value whichever way each plane was drawn.
TEST_F(PlaneSolverTest, AnAngleKeepsItsValueHoweverPlanesWereDrawn) {
    constexpr double drawn = std::numbers::pi / 6;
    const XYZ out(5 * std::cos(drawn), 5 * std::sin(drawn), 0), along(5, 0, 0);
    // Each row draws the same pair of lines at 30 degrees. The base runs one way or the other, and
    // the slanted plane starts at the vertex, ends there, or passes through it.
    const XYZ ends[][4] = {{-along, along, XYZ(), out}, {along, -along, XYZ(), out}, {-along, along, out, XYZ()},
                           {along, -along, out, XYZ()}, {-along, along, -out, out},  {along, -along, out, -out}};
    for (const auto& [from, to, start, end] : ends) {
        AngularDim* angle = nullptr;
        change([&] {
            auto* base = draw(new RefPlane(&doc, ElementId(), ElementId(), {0, 0, 1}, from, to));
            auto* aslant = draw(new RefPlane(&doc, ElementId(), ElementId(), {0, 0, 1}, start, end));
            // With the base pinned, the slanted plane has to do all the turning.
            base->setLocked_(true);
            OwnerArr<SegInPlaneRef> refs;
            for (const RefPlane* plane : {base, aslant})
                refs.append(new GeomSegInPlaneRef(refTo(plane)));
            angle = draw(new AngularDim(&doc, std::move(refs), {0, 0, 0}, 1, {0, 0, 1}, {1, 0, 0}));
        });
        // The first value is measured as drawn, without an edit. The last one, 3.5, is more than
        // half a turn, where confusing the two directions of a plane would show.
        for (const double value : {drawn, 0.9, 3.5}) {
            if (value != drawn) {
                EXPECT_EQ(edit([&] { angle->editSegValue(0, value); }), Err_Success);
            }
            double measured = 0;
            EXPECT_EQ(angle->measureSeg(0, &measured), Err_Success);
            EXPECT_NEAR(measured, value, 1e-9);
            EXPECT_NEAR(valueOf(angle), value, 1e-9);
        }
    }
}

// Each angle is measured from the previous plane, and they may be drawn in any order.
TEST_F(PlaneSolverTest, ChainedAnglesAreSolvedTogether) {
    constexpr double step = std::numbers::pi / 9;
    // The first spoke is an existing plane along Y. The others leave the same vertex at 20, 40 and
    // 60 degrees from it.
    const RefPlane* spokes[4] = {planes[0]};
    AngularDim* angles[3] = {};
    change([&] {
        planes[0]->setLocked_(true);
        for (int i = 1; i < 4; ++i)
            spokes[i] = draw(new RefPlane(&doc, ElementId(), ElementId(), {0, 0, 1}, {0, 0, 0},
                                          {5 * std::sin(i * step), 5 * std::cos(i * step), 0}));
        // The angles are created from the last to the first, so the order of creation is the
        // reverse of the order in which the spokes depend on each other.
        for (int i : {2, 1, 0}) {
            OwnerArr<SegInPlaneRef> refs;
            for (int k : {0, 1})
                refs.append(new GeomSegInPlaneRef(refTo(spokes[i + k])));
            angles[i] = draw(new AngularDim(&doc, std::move(refs), {0, 0, 0}, 1, {0, 0, 1}, {1, 0, 0}));
            angles[i]->setSegLocked(evaluator, 0, true);
        }
    });
    // The outer angles get new values and the middle one must keep its own. For that, spoke 2 has
    // to turn by the same 0.1 as spoke 1, and spoke 3 by 0.1 - 0.05 = 0.05.
    const double values[] = {valueOf(angles[0]) + 0.1, valueOf(angles[1]), valueOf(angles[2]) - 0.05};
    EXPECT_EQ(edit([&] {
                  for (int i : {0, 2})
                      angles[i]->editSegValue(0, values[i]);
              }),
              Err_Success);
    for (int i = 0; i < 3; ++i) {
        double measured = 0;
        EXPECT_EQ(angles[i]->measureSeg(0, &measured), Err_Success);
        EXPECT_NEAR(measured, values[i], 1e-9) << i;
    }
}

// The angle is measured at the intersection of the planes, and moves with it. One plane perpendicular to an axis is
// enough.
TEST_F(PlaneSolverTest, ASlantedPlaneFollowsTheVertexOfItsAngle) {
    RefPlane* aslant = nullptr;
    AngularDim* angle = nullptr;
    change([&] {
        dimensionOver({0, 2})->setSegParamId(evaluator, 0, FURNITURE_WIDTH);
        planes[0]->setLocked_(true);
        aslant = draw(new RefPlane(&doc, ElementId(), ElementId(), {0, 0, 1}, {4, 0, 0}, {9, 5, 0}));
        OwnerArr<SegInPlaneRef> refs;
        refs.append(new GeomSegInPlaneRef(refTo(planes[2])));
        refs.append(new GeomSegInPlaneRef(refTo(aslant)));
        angle = draw(new AngularDim(&doc, std::move(refs), {4, 0, 0}, 1, {0, 0, 1}, {1, 0, 0}));
        angle->setSegLocked(evaluator, 0, true);
    });
    // Changes the angle first and the width afterwards, so the vertex has to be right for a slope
    // that differs from the drawn one. For a width of 9 the angle is 1 radian, for 3 it is a third
    // of that.
    const auto expectThrough = [&] {
        for (double width : {6.0, 9.0, 3.0}) {
            EXPECT_EQ(edit([&] { angle->editSegValue(0, width / 9); }), Err_Success);
            ASSERT_EQ(setWidth(&doc, table->getId(), width), Err_Success);
            // The dot product is the distance of the point (width, 0, 0) from the slanted plane.
            // Zero means that the plane still passes through the vertex, wherever its own origin
            // has ended up.
            EXPECT_NEAR(vecDot(XYZ(width, 0, 0) - aslant->getOrigin(), aslant->getNrmVec()), 0, 1e-9) << width;
        }
    };
    expectThrough();
    // A plane along the X axis now passes through the vertex as well. The same steps must give the
    // same result with this second plane present.
    change([&] { addPlane(1, 0); });
    expectThrough();
}

TEST_F(PlaneSolverTest, AContradictoryDimensionIsRefusedOrUnlocked) {
    halve();
    LinearConstraint* extra = nullptr;
    // The label and the equality already fix this distance at 2, so the dimension is recognized as
    // one too many before it is locked. The lock then asks for 3.
    const auto contradict = [&] {
        extra = dimensionOver({0, 1});
        EXPECT_TRUE(table->dimOverconstrainsFamRefPlanes(extra->getId()));
        extra->setSegLocked(evaluator, 0, true);
        extra->setSegValue(evaluator, 0, 3);
        extra->setSegLockedValue(evaluator, 0, 3);
    };
    EXPECT_NE(edit(contradict), Err_Success);
    expectAt(0, 2, 4);
    // The dimension is drawn anew in this attempt, so extra refers to the one that was accepted.
    // It loses its lock but continues to measure: with a width of 8 it shows 4.
    ASSERT_EQ(edit(contradict, true), Err_Success);
    EXPECT_FALSE(extra->isSegLocked(evaluator, 0));
    EXPECT_EQ(setWidth(&doc, table->getId(), 8), Err_Success);
    expectAt(0, 4, 8);
    EXPECT_NEAR(valueOf(extra), 4, 1e-9);
}

TEST_F(PlaneSolverTest, RedundantConstraintsAreAccepted) {
    change([&] {
        for (int time = 0; time < 2; ++time)  // the width has two dimensions
            dimensionOver({0, 2})->setSegParamId(evaluator, 0, FURNITURE_WIDTH);
    });
    EXPECT_EQ(setWidth(&doc, table->getId(), 6), Err_Success);
    expectAt(0, 2, 6);
    // Pinning both ends is accepted as long as the width stays 6. A width of 7 would have to move
    // one of them, so it is refused, and no plane changes its place.
    change([&] { planes[0]->setLocked_(true), planes[2]->setLocked_(true); });
    EXPECT_NE(setWidth(&doc, table->getId(), 7), Err_Success) << "both ends are pinned";
    expectAt(0, 2, 6);
}

// The lock would leave only one possible width.
TEST_F(PlaneSolverTest, LocksFixingALabelledLengthAreRefusedOrRemoved) {
    LinearConstraint* rest = nullptr;
    change([&] {
        dimensionOver({0, 2})->setSegParamId(evaluator, 0, FURNITURE_WIDTH);
        // Two locks on the same length agree with each other and are accepted. Together with a
        // lock on the rest they would fix the width at 2 + 2 = 4, whatever the parameter says.
        for (int time = 0; time < 2; ++time)
            dimensionOver({0, 1})->setSegLocked(evaluator, 0, true);
        rest = dimensionOver({1, 2});
    });
    EXPECT_NE(change([&] { rest->setSegLocked(evaluator, 0, true); }), Err_Success);
    // The lock that was added last is the one that is removed. The earlier ones still hold plane 1
    // at 2, and plane 2 goes to 9.
    EXPECT_EQ(change([&] { rest->setSegLocked(evaluator, 0, true); }, true), Err_Success);
    EXPECT_FALSE(rest->isSegLocked(evaluator, 0));
    EXPECT_EQ(setWidth(&doc, table->getId(), 9), Err_Success);
    expectAt(0, 2, 9);
}

// The planes are free until the parameter gets another value.
TEST_F(PlaneSolverTest, MassesRefuseLocksThatFixALabelledLength) {
    LinearConstraint* rest = nullptr;
    change([&] {
        table->setNew2010(true);
        dimensionOver({0, 2})->setSegParamId(evaluator, 0, FURNITURE_WIDTH);
        dimensionOver({0, 1})->setSegLocked(evaluator, 0, true);
        rest = dimensionOver({1, 2});
    });
    // The dimension is recognized before it is locked, as in other families. The refused lock
    // leaves the planes free to take a width of 9.
    EXPECT_TRUE(table->dimOverconstrainsFamRefPlanes(rest->getId()));
    EXPECT_NE(change([&] { rest->setSegLocked(evaluator, 0, true); }), Err_Success);
    EXPECT_EQ(setWidth(&doc, table->getId(), 9), Err_Success);
    expectAt(0, 2, 9);
}

// Two lengths add up to a third. Whichever constraint is added last would leave a parameter no freedom, unless a
// formula already expresses the same relation.
TEST_F(PlaneSolverTest, EqualSegmentsAndLabelsAreCheckedLikeLocks) {
    change([&] { table->addUserParam(FURNITURE_HEIGHT, 2.0); });
    // Draws a new dimension with each call, so the row that labels Height twice gets two separate
    // dimensions.
    const auto label = [&](const std::vector<int>& over, ElementId param) {
        dimensionOver(over)->setSegParamId(evaluator, 0, param);
    };
    const auto labelHeight = [&] { label({0, 1}, FURNITURE_HEIGHT); };
    const auto lock = [&] { dimensionOver({1, 2})->setSegLocked(evaluator, 0, true); };
    const auto lockHeight = [&] { dimensionOver({0, 1})->setSegLocked(evaluator, 0, true); };
    // Hides the method of the same name, which would also label the width.
    const auto halve = [&] { dimensionOver({0, 1, 2})->setSegsEqual(true); };
    struct Row {
        const char* name;
        std::function<void()> first, last;
        const char* formula;
        bool isWelcome;
    };
    // Width is 4 and Height 2, so Width / 2 and Width - 2 both agree with the planes as drawn.
    // Equal halves force the first relation, and a locked remainder of 2 the second. In the last
    // row the lock would hold Height at 2, although its formula must follow Width.
    const Row rows[] = {
        {"equal", labelHeight, halve, "", false},
        {"equal, with a formula", labelHeight, halve, "Width / 2", true},
        {"label", lock, labelHeight, "", false},
        {"same label", labelHeight, labelHeight, "", true},
        {"lock", labelHeight, lock, "", false},
        {"lock, with a formula", labelHeight, lock, "Width - 2", true},
        {"lock of a length that follows", labelHeight, lockHeight, "Width / 2", false},
    };
    for (const Row& row : rows) {
        SCOPED_TRACE(row.name);
        const int before = doc.getTransactions().getNumUndoSteps();
        // Formula, total width and first constraint go in together and must be accepted. The last
        // constraint is a change of its own, so its result shows whether it alone is refused.
        EXPECT_EQ(change([&] {
                      EXPECT_EQ(table->setFormula(FURNITURE_HEIGHT, row.formula), Err_Success);
                      label({0, 2}, FURNITURE_WIDTH);
                      row.first();
                  }),
                  Err_Success);
        EXPECT_EQ(change(row.last) == Err_Success, row.isWelcome);
        // Whether the last constraint was accepted or refused, the width must still be free to
        // change.
        EXPECT_EQ(change([&] { EXPECT_EQ(table->setValue(FURNITURE_WIDTH, 4.5), Err_Success); }), Err_Success);
        // A row adds a varying number of undo steps, depending on what was accepted. Going back to
        // the number at its start gives the next row the same drawing.
        while (doc.getTransactions().getNumUndoSteps() > before)
            doc.getTransactions().undo();
    }
}

// Pinned planes are unpinned before the parameter gets another value.
TEST_F(PlaneSolverTest, PinnedPlanesCanBeLabelled) {
    const auto pin = [&](bool isPinned) {
        for (const int i : {0, 2})
            planes[i]->setLocked_(isPinned);
    };
    change([&] { pin(true); });
    // The label asks for the 4 that the pinned planes already have, so nothing needs to move and
    // it is accepted. A width of 5 needs one of them to be free.
    EXPECT_EQ(change([&] { dimensionOver({0, 2})->setSegParamId(evaluator, 0, FURNITURE_WIDTH); }), Err_Success);
    change([&] { pin(false); });
    EXPECT_EQ(setWidth(&doc, table->getId(), 5), Err_Success);
    expectAt(0, 2, 5);
}

TEST_F(PlaneSolverTest, UnlockedSegmentsDoNotConstrainPlanes) {
    change([&] {
        dimensionOver({0, 2})->setSegParamId(evaluator, 0, FURNITURE_WIDTH);
        LinearConstraint* chain = dimensionOver({0, 1, 2});
        // The lock applies to the first of two segments. It keeps plane 1 at 2, while the second
        // segment stretches from 2 to 7 when the width becomes 9.
        chain->setSegLocked(evaluator, 0, true);
        chain->setSegLockedValue(evaluator, 0, 2);
    });
    EXPECT_EQ(setWidth(&doc, table->getId(), 9), Err_Success);
    expectAt(0, 2, 9);
}

TEST_F(PlaneSolverTest, PlanesBeyondALabelledSegmentKeepTheirSpacing) {
    RefPlane* row[4];
    change([&] {
        Arr<GeomRef> refs;
        for (const int i : {0, 1, 2, 3})
            refs.append(refTo(row[i] = addPlane(1, i * (i + 1) / 2)));  // 0, 1, 3, 6
        LinearConstraint::create(&doc, refs, {0, 1, 0}, {0, 0, 1})->setSegParamId(evaluator, 0, FURNITURE_WIDTH);
    });
    // The label belongs to the first segment of the chain. It becomes 2 long, and the planes
    // behind it shift by 1 from where they were drawn, to 2, 4 and 7. Their spacings of 2 and 3
    // are kept although nothing locks them.
    EXPECT_EQ(setWidth(&doc, table->getId(), 2), Err_Success);
    for (const int i : {0, 1, 2, 3})
        EXPECT_NEAR(row[i]->getOrigin().y, i * (i + 1) / 2 + (i > 0), 1e-9) << i;
}

TEST_F(PlaneSolverTest, AReferenceDimensionConstrainsNothing) {
    LinearConstraint* width = nullptr;
    change([&] {
        width = dimensionOver({0, 2});
        width->setSegLocked(evaluator, 0, true);
    });
    // The lock is set first and loses its effect here. Otherwise moving plane 2 by 3 would take
    // plane 0 along, but now the dimension merely shows the new distance of 7.
    change([&] { width->setRefDim(true); });
    EXPECT_EQ(edit([&] { move(planes[2], {3, 0, 0}); }), Err_Success);
    expectAt(0, 2, 7);
    EXPECT_NEAR(valueOf(width), 7, 1e-9);
}

TEST_F(PlaneSolverTest, AReportingParameterFollowsMovedPlanes) {
    LinearConstraint* width = nullptr;
    change([&] {
        width = dimensionOver({0, 2});
        // The parameter is made a reporting one before it labels the dimension, so the label never
        // drives the planes. The value flows from the drawing to the parameter.
        EXPECT_EQ(table->getDefaultParamsForWrite()->setReportingParam(FURNITURE_WIDTH, true), Err_Success);
        width->setSegParamId(evaluator, 0, FURNITURE_WIDTH);
    });
    change([&] { move(planes[2], {3, 0, 0}); });
    EXPECT_NEAR(valueOf(width), 7, 1e-9);
    // An edit without any work still updates the family. The planes must not be pulled back to the
    // former width of 4, and the parameter takes over the 7.
    EXPECT_EQ(edit([] {}), Err_Success);
    expectAt(0, 2, 7);
    ParamStorage value;
    table->getDefaultParams()->getParam_(FURNITURE_WIDTH, &value);
    EXPECT_NEAR(value.getDbl(), 7, 1e-9);
}

TEST_F(PlaneSolverTest, FamilyStepsWaitForTheirPredecessors) {
    halve();
    const ElementId id = table->getId();
    const Atom redo(190, id), update(232, id), solve(39, id);
    RefPlaneSolveInput input;
    // The solver's input names plane 0 as fixed, which is why its atom is expected among the
    // predecessors of the solving step below.
    input.fixedRefPlanes.insert(planes[0]->getId());
    RedoFamDrivenDimsStep redoStep(id);
    UpdateFamDimDriverStep updateStep(id);
    UpdateFamDrivenDimsStep valuesStep(id);
    FamilyRefPlanesStep solveStep(id, input);
    UpdateRefPlaneFromFamilyStep planeStep(planes[1]->getId(), id);
    struct Row {
        RegenStep* step;
        Arr<Atom> parents;
    };
    // The values wait for the redo and the update, and the update waits for the redo. A single
    // plane waits for the solver. Further predecessors are allowed, since the test looks just for
    // the ones listed.
    for (const Row& row : {Row{&updateStep, {redo}}, Row{&valuesStep, {redo, update, Atom(234, id), Atom(1097, id)}},
                           Row{&solveStep, {Atom(38, id), planes[0]->atom()}}, Row{&planeStep, {solve}}}) {
        Arr<Atom> parents;
        EXPECT_EQ(row.step->executeOrGetParents(&doc, &parents), Err_Success);
        for (const Atom& atom : row.parents)
            EXPECT_TRUE(parents.contains(atom)) << row.step->getAtom().asString().c_str();
    }
    EXPECT_EQ(redoStep.getAtom(), redo);
}

TEST_F(PlaneSolverTest, FamilyChangesReachOnlyAffectedElements) {
    const ElementPropagationFilter* filter = ElementPropagationFilter::find(Family::s_GetARunTimeClass());
    ASSERT_TRUE(filter);
    struct Row {
        int atomType;
        const ARuntimeClass* follower;
        bool hears;
    };
    const ARuntimeClass* plane = RefPlane::s_GetARunTimeClass();
    const ARuntimeClass* dimension = LinearConstraint::s_GetARunTimeClass();
    // What matters is the pair of atom and follower: atom 39 reaches planes but not dimensions,
    // and atom 1 reaches the family but not its planes.
    for (const Row& row :
         {Row{1, Family::s_GetARunTimeClass(), true}, Row{1, plane, false}, Row{2, plane, false}, Row{4, plane, true},
          Row{39, plane, true}, Row{39, dimension, false}, Row{191, dimension, true}, Row{3, dimension, false}})
        EXPECT_EQ(filter->allowsPropagation(Atom(row.atomType, table->getId()), row.follower), row.hears)
            << row.atomType << ' ' << row.follower->getName();
}

}  // namespace
