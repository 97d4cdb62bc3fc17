// Family validation: findings are correct, refer to their elements, and leave the family unchanged.
#include "Checks/FamilyChangeParamValueRule.h"
#include "Checks/FamilyContentRules.h"
#include "Checks/FamilyDimensionRules.h"
#include "Gathra/ElementGroup.h"
#include "Kernova/Datums/Ref.h"
#include "Kernova/Dimensions/AngularDim.h"
#include "Ostrel/DebugMode.h"
#include "Pictal/GArc.h"
#include "Pictal/GLine.h"
#include "Replico/BaseArray.h"
#include "TovelDB/Parameters/ParamDef.h"
#include "TovelDB/Parameters/ParamElem.h"
#include "TovelDB/Transactions/ADocWarnings.h"
#include "tests/Loading/Shop.h"

#include <numbers>

namespace {

// Draws families in memory, runs the validation rules over them and compares the texts, elements
// and number of the findings. The manager holds the findings of the latest run, so a test must
// read them before its next call of check. Rules and their options are shared by all tests as
// well, and whoever switches one has to switch it back. Edits are made inside change, which turns
// them into undo steps that some tests take back or count.
struct FamilyValidationTest : Shop {
    FamilyValidationRulesMgr& manager = getFamilyValidationRulesMgr();

    // The texts of all warnings, concatenated.
    std::string check(ADocument& doc, bool post = false) {
        // With post set, the findings are also stored in the document as warnings, where
        // countPosted sees them.
        const bool isGood = manager.validate(&doc, post);
        std::string texts;
        for (int i = 0; i < manager.numWarnings(); ++i)
            texts += manager.getWarningText(i).c_str();
        // The result and the texts must agree: true exactly when there is no text.
        EXPECT_EQ(isGood, texts.empty()) << texts;
        return texts;
    }
    // Reads the warnings of the document and not those of the manager, so it also works for a
    // document that has just been opened.
    static int countPosted(const ADocument& doc) {
        return static_cast<int>(doc.getDocWarnings()->getWarnings().size());
    }
};

// A block on the floor, 3 high, at a distance of 1 from a plane.
struct Block : FamilyDraft {
    RefPlane* beside = nullptr;
    Level* ground = nullptr;
    ExtrusionElem* block = nullptr;
    Block() {
        change([&] {
            ground = author.addLevel(0);
            beside = author.addPlane(0, 0);
            const SketchPlane* plane = author.addSketchPlane(ground);
            // The block reaches from x = 1 to x = 2, and the plane beside it is at x = 0, which
            // gives the distance of 1.
            block = ExtrusionElem::create(&doc, author.addSketch(plane, {{1, 0, 0}, {2, 0, 0}, {2, 1, 0}, {1, 1, 0}}),
                                          0, 3);
        });
    }
    // Returns the tag of the face at x = 1 that looks along the x axis, or -1 if there is none.
    int getLeftSide() const {
        const Geometry* solid = block->getGeometry();
        for (int i = 0; i < solid->getNumFaces(); ++i) {
            XYZ point, normal;
            solid->getFace(i)->getSurface()->evaluate({0, 0}, &point, &normal);
            // The position alone would not do: the point at {0, 0} of another face, such as the
            // front, may also have x = 1. The normal rules those out.
            if (std::abs(point.x - 1) < 1e-9 && std::abs(normal.x) > 0.5)
                return solid->getFace(i)->getTag();
        }
        return -1;
    }
    // Ties a face of the block to an element and locks the distance. Each call is one change, so a
    // single undo removes the last lock and keeps the earlier ones.
    LinearConstraint* lock(const Element* from, int tag, const XYZ& along) {
        LinearConstraint* distance = nullptr;
        change([&] {
            distance =
                LinearConstraint::create(&doc, {Drawing::refTo(from), GeomRef(block->getId(), tag)}, along, {0, 1, 0});
            distance->setSegLocked(author.evaluator, 0, true);
        });
        return distance;
    }
};

// Its height is the rise of an arch with radius 2 over the width.
struct Arch : Desk {
    explicit Arch(const char* rise) : Desk(3) {
        // The formula drives the depth parameter, so the rise of each type follows from its width
        // alone.
        change([&] { EXPECT_EQ(family->setFormula(depth, rise), Err_Success); });
        addSize("Narrow", 3);
        addSize("Wide", 3.8);
    }
    // Reads the value stored in the row of that type, without making the type current.
    double getRise(int row) const {
        ParamStorage value;
        (*family->getFamilyTypeTable())[row].m_params.getParam_(depth, &value);
        return value.getDbl();
    }
};

// Only the cell changes the size of a panel. Its other values are still checked.
TEST_F(FamilyValidationTest, SizesOfCurtainPanelsAreNotChanged) {
    FamilyDraft panel;
    panel.change([&] {
        Drawing& author = panel.author;
        const RefPlane *left = author.addPlane(0, -1), *right = author.addPlane(0, 1), *bottom = author.addPlane(2, 0),
                       *top = author.addPlane(2, 3);
        EXPECT_EQ(author.makePanel(left, right, bottom, top), Err_Success);
        const ElementId height = author.addParameter("Height", 3), frame = author.addParameter("Frame", 0.2);
        // The planes are 3 apart and the glass starts at 0.2, so both parameters agree with the
        // drawing from the start.
        author.addDimension(bottom, top, {0, 0, 1})->setSegParamId(author.evaluator, 0, height);
        const RefPlane* glass = author.addPlane(2, 0.2);
        author.addDimension(bottom, glass, {0, 0, 1})->setSegParamId(author.evaluator, 0, frame);
        ExtrusionElem::create(&panel.doc,
                              author.addSketch(author.addSketchPlane(author.addPlane(1, 0)),
                                               {{-1, 0, 0.2}, {1, 0, 0.2}, {1, 0, 3}, {-1, 0, 3}}),
                              0, 0.1);
    });
    EXPECT_EQ(check(panel.doc), "");
}

}  // namespace

TEST_F(FamilyValidationTest, DimensionsToTheSideOfABlockAreReported) {
    Block draft;
    // A lock to the end face is accepted. It stays in place throughout the test, so the finding
    // below can only come from the side face.
    draft.lock(draft.ground, draft.block->getEndFaceId(1), {0, 0, 1});
    EXPECT_EQ(check(draft.doc), "");
    const LinearConstraint* distance = draft.lock(draft.beside, draft.getLeftSide(), {1, 0, 0});
    EXPECT_NE(check(draft.doc), "");
    ASSERT_EQ(manager.numWarnings(), 1);
    const kvo::Set<ElementId> found{distance->getId()};
    EXPECT_EQ(manager.getWarningIds(0), found);
    const TempFile file;
    ASSERT_EQ(DocumentFile::saveAs(&draft.doc, file.path), Err_Success);
    // The opened document lasts only for this statement. The next line needs just the ids, which
    // are the same as before saving.
    EXPECT_NE(check(*DocumentFile::open(file.path).document), "");
    EXPECT_EQ(manager.getWarningIds(0), found);
    // Takes back the lock to the side, the last change.
    ASSERT_TRUE(draft.doc.getTransactions().undo());
    EXPECT_EQ(check(draft.doc), "");
}

// This applies to every kind of line, such as a door swing or the edge of a detail.
TEST_F(FamilyValidationTest, LinesLockedToPlanesAreAccepted) {
    for (const ElementId category : {OST_Furniture, OST_DetailComponents}) {
        FamilyDraft draft(category);
        draft.change([&] {
            const RefPlane* plane = draft.author.addPlane(0, 2);
            // The line at x = 1 is parallel to the plane at x = 2, and each of the three types
            // gets its own line and dimension.
            for (const auto type : {CurveElem::Type::Model, CurveElem::Type::Symbolic, CurveElem::Type::Detail})
                draft.author.addDimension(plane,
                                          CurveElem::create(&draft.doc, Owner<GCurve>(new GLine({1, 0, 0}, {1, 3, 0})),
                                                            draft.floor->getId(), type),
                                          {1, 0, 0}, nullptr, true);
        });
        EXPECT_EQ(check(draft.doc), "");
    }
}

// The length of a reference line, and the distance between corners of two blocks.
TEST_F(FamilyValidationTest, DimensionsBetweenEndsOfLinesAreAccepted) {
    FamilyDraft draft;
    draft.change([&] {
        const CurveElem* axis = CurveElem::create(&draft.doc, Owner<GCurve>(new GLine({0, 0, 0}, {2, 0, 0})),
                                                  draft.floor->getId(), CurveElem::Type::Reference);
        const CurveElem* edges[2];
        for (const int i : {0, 1}) {
            // The corners of the first block are at x = 0 and 1, those of the second at x = 3 and
            // 4.
            const double x = 3.0 * i;
            VarSketch* outline = draft.author.addSketch(draft.floor, {{x, 2, 0}, {x + 1, 2, 0}, {x, 3, 0}});
            ExtrusionElem::create(&draft.doc, outline, 0, 1);
            edges[i] = outline->getCurveElem(0);
        }
        // Goes from the start of the first curve to the end of the second. For the axis with
        // itself this is its length, 2; for the two edges it is the distance from x = 0 to x = 4.
        for (const auto& [from, to] : {std::pair(axis, axis), {edges[0], edges[1]}})
            LinearConstraint::create(&draft.doc, {GeomRef(from->getId(), -1, 0), GeomRef(to->getId(), -1, 1)},
                                     {1, 0, 0}, {0, 0, 1})
                ->setSegLocked(draft.author.evaluator, 0, true);
    });
    EXPECT_EQ(check(draft.doc), "");
}

// A half-round board between planes, a wedge, a plane at an angle, the area as a value for schedules, and a knob that
// only the second type has.
TEST_F(FamilyValidationTest, WhatHoldsAndIsUsedIsNotComplainedOf) {
    FamilyDraft knobs[2], draft;
    for (const int i : {0, 1}) {
        knobs[i].change([&] {
            ExtrusionElem::create(&knobs[i].doc,
                                  knobs[i].author.addSketch(knobs[i].floor, {{0, 0, 0}, {1, 0, 0}, {0, 1, 0}}), 0, 1);
        });
        knobs[i].addType("K");
        ASSERT_EQ(load(&draft.doc, knobs[i].doc, i ? "Other" : "Knob"), Err_Success);
    }
    const ElementId types[] = {findType(draft.doc, "Knob:K")->getId(), findType(draft.doc, "Other:K")->getId()};
    // Only Knob is placed. Other can appear solely through the parameter that is bound to this
    // part below.
    FamilyInstance* part = draft.nest(findType(draft.doc, "Knob:K"));
    ElementId choice;
    draft.change([&] {
        Drawing& author = draft.author;
        const ElementId width = draft.addLength("Width", 2), area = draft.addLength("Half", 1);
        // Half drives no geometry. It has a formula, and the check must not call it unused.
        EXPECT_EQ(draft.family->setFormula(area, "Width / 2"), Err_Success);
        const RefPlane *left = author.addPlane(0, -1), *right = author.addPlane(0, 1);
        author.addDimension(left, right, {1, 0, 0})->setSegParamId(author.evaluator, 0, width);
        auto* outline = author.draw(new VarSketch(&draft.doc, draft.floor->getId()));
        // The arc starts at (1, 0) and ends at (-1, 0), and the straight line closes the outline.
        CurveElem* arc =
            outline->addCurve(Owner<GCurve>(new GArc({0, 0, 0}, {1, 0, 0}, {0, 1, 0}, 1, 0, std::numbers::pi)));
        outline->addCurve(Owner<GCurve>(new GLine({-1, 0, 0}, {1, 0, 0})));
        ExtrusionElem::create(&draft.doc, outline, 0, 1);
        VarSketch* wedge = author.addSketch(draft.floor, {{-1, 2, 0}, {1, 3, 0}, {1, 5, 0}, {-1, 5, 0}});
        ExtrusionElem::create(&draft.doc, wedge, 0, 1);
        // End 0 is the start of a curve and end 1 its end. Each of these ends already lies on its
        // plane: the arc starts at x = 1 and ends at x = -1, where the wedge also begins.
        for (const auto& [plane, curve, end] :
             {std::tuple(right, arc, 0), {left, arc, 1}, {left, wedge->getCurveElem(0), 0}})
            LinearConstraint::create(&draft.doc, {Drawing::refTo(plane), GeomRef(curve->getId(), -1, end)}, {1, 0, 0},
                                     {0, 0, 1})
                ->setSegLocked(author.evaluator, 0, true);
        const ElementId slope = author.addParameter(
            "Slope", Owner<ParamDef>(new ParamDefValue(ElementId(), UnitType::Angle)), std::numbers::pi / 4);
        // The points (1, 0, 0) and (2, 1, 0) give a direction of 45 degrees to the plane at x = 1,
        // which is the pi / 4 of the parameter.
        const auto* aslant =
            author.draw(new RefPlane(&draft.doc, ElementId(), ElementId(), {0, 0, 1}, {1, 0, 0}, {2, 1, 0}));
        OwnerArr<SegInPlaneRef> refs;
        for (const RefPlane* plane : {right, aslant})
            refs.append(new GeomSegInPlaneRef(Drawing::refTo(plane)));
        author.draw(new AngularDim(&draft.doc, std::move(refs), {1, 0, 0}, 1, {0, 0, 1}, {1, 0, 0}))
            ->setSegParamId(author.evaluator, 0, slope);
        choice = author.addParameter(
            "Knob", Owner<ParamDef>(new ParamDefFamType(ElementId(), draft.doc.getElement(types[0])->getCategoryId())),
            types[0]);
        // From here on the type of the part follows the parameter.
        EXPECT_EQ(PEP::bindSymbol(part, choice), Err_Success);
    });
    draft.addType("A", {{choice, types[0]}});
    draft.addType("B", {{choice, types[1]}});
    // Starts the check from the type that shows Knob. Other is then in use only if the check looks
    // at the values of the remaining types too.
    draft.change([&] { draft.family->setCurrentType(0); });
    const std::string found = check(draft.doc);
    // Just these complaints are ruled out. Findings of another kind would not fail the test.
    for (const char* complaint : {"may not hold", "not used", "nothing uses"})
        EXPECT_EQ(found.find(complaint), std::string::npos) << found;
}

TEST_F(FamilyValidationTest, RingsOfUprightFormsAreAccepted) {
    FamilyDraft draft;
    draft.change([&] {
        const SketchPlane* upright = draft.author.addSketchPlane(draft.author.addPlane(1, 0));
        const auto* spoke = ExtrusionElem::create(
            &draft.doc, draft.author.addSketch(upright, {{1, 0, 0}, {2, 0, 0}, {2, 0, 1}}), 0, 0.1);
        // Four members, each a quarter turn from the last, close the ring: 4 * 90 = 360 degrees.
        Trf quarterTurn;
        quarterTurn.setToRotation({0, 0, 1}, std::numbers::pi / 2);
        ASSERT_TRUE(BaseArray::create(&draft.doc, {spoke->getId()}, quarterTurn, 4));
    });
    EXPECT_EQ(check(draft.doc), "");
}

TEST_F(FamilyValidationTest, TypesAreTestedWithOtherValues) {
    // The root exists only up to a width of 4. At 3 the rise is 2 - sqrt(4 - 2.25), about 0.68; at
    // 3.8 it is 2 - sqrt(4 - 3.61), about 1.38, with little left before the formula fails. So only
    // Wide is reported.
    Arch arch("2 ft - sqrt(4 ft * 1 ft - Width * Width / 4)");
    // Kept for comparison, because the check tries other values and has to put the old ones back.
    const double rises[] = {arch.getRise(0), arch.getRise(1)};
    const int numSteps = arch.doc.getTransactions().getNumUndoSteps();
    EXPECT_NE(check(arch.doc).find("Wide:  Width/Height"), std::string::npos) << manager.getWarningText(0);
    EXPECT_EQ(manager.numWarnings(), 1);
    {
        const DebugModes::ScopedDebugMode oneByOne("FamilyValidation_CheckParamsOneByOne");
        // The blanks and the line break after Width make sure that no second parameter follows: in
        // this mode each one is varied alone.
        EXPECT_NE(check(arch.doc).find("Wide:  Width   \n"), std::string::npos) << manager.getWarningText(0);
    }
    for (int row : {0, 1})
        EXPECT_EQ(arch.getRise(row), rises[row]);
    // Trying out the values must not leave an undo step either.
    EXPECT_EQ(arch.doc.getTransactions().getNumUndoSteps(), numSteps);
    // With a radius of 2.1 the root exists up to a width of 4.2. At 3.8 there is 4.41 - 3.61 = 0.8
    // left under it, twice as much as before, and Wide passes.
    Arch higher("2.1 ft - sqrt(4.41 ft * 1 ft - Width * Width / 4)");
    EXPECT_EQ(check(higher.doc), "");
}

// Without the option, the desk would have a negative depth.
TEST_F(FamilyValidationTest, SwitchesAreTestedInBothStates) {
    Desk desk;
    desk.change([&] {
        // The switch is on by default, so the family as drawn has a depth of 1 ft and looks sound.
        desk.author.addParameter("Fitted", Owner<ParamDef>(new ParamDefYesNo), ParamStorage(1));
        EXPECT_EQ(desk.family->setFormula(desk.depth, "if(Fitted, 1 ft, Width - 3 ft)"), Err_Success);
    });
    // With the switch off, the depth would be 2 - 3 = -1 ft.
    desk.addType("A", {{desk.width, 2.0}});
    EXPECT_NE(check(desk.doc).find("Fitted"), std::string::npos);
}

TEST_F(FamilyValidationTest, FindingsStayPostedUntilTheNextCheck) {
    Desk desk;
    desk.change([&] {
        desk.author.addParameter("Colour", 1);
        desk.author.addParameter("Weight", 1);
        desk.author.addDimension(desk.author.addPlane(0, 5), desk.author.addPlane(0, 7), {1, 0, 0});
    });
    // The title is there for the name rule, which is switched off further down.
    desk.doc.setTitle("Desk & Chair");
    check(desk.doc, true);
    // Both unused parameters share one finding.
    EXPECT_NE(manager.getWarningText(0).find("Colour/Weight"), AString::npos);
    EXPECT_EQ(manager.numWarnings(), 3);
    EXPECT_EQ(countPosted(desk.doc), 3);
    const TempFile file;
    ASSERT_EQ(DocumentFile::saveAs(&desk.doc, file.path), Err_Success);
    EXPECT_EQ(countPosted(*DocumentFile::open(file.path).document), 3);
    // The second check replaces the posted findings instead of adding to them: without the name
    // rule there are 2, not 3 + 2. The rule is switched on again at once, since later tests use
    // the same object.
    getFamilyNameRule().setIsExecute(false);
    check(desk.doc, true);
    getFamilyNameRule().setIsExecute(true);
    EXPECT_EQ(countPosted(desk.doc), 2);
    // Removing the old findings and posting the new ones is a single step, so one undo brings all
    // 3 back.
    ASSERT_TRUE(desk.doc.getTransactions().undo());
    EXPECT_EQ(countPosted(desk.doc), 3) << "one step";
}

TEST_F(FamilyValidationTest, UnusedNestedFamiliesAreFound) {
    Desk outer, knob(1);
    knob.addType("K");
    ASSERT_EQ(load(&outer.doc, knob.doc, "Knob"), Err_Success);
    const FamilySymbol* type = findType(outer.doc, "Knob:K");
    EXPECT_NE(check(outer.doc), "");
    ASSERT_EQ(manager.numWarnings(), 1);
    // The finding refers to the nested family, not to its type.
    EXPECT_EQ(manager.getWarningIds(0), kvo::Set<ElementId>{type->getSymbolFamilyId()});
    outer.nest(type);
    EXPECT_EQ(check(outer.doc), "");
}

// The user chooses one of them when placing the family.
TEST_F(FamilyValidationTest, SelectableFamiliesCanBeExcludedFromTheCheck) {
    Desk outer, knob(1);
    knob.addType("K");
    ASSERT_EQ(load(&outer.doc, knob.doc, "Knob"), Err_Success);
    const ElementId type = findType(outer.doc, "Knob:K")->getId();
    outer.change([&] {
        auto* param = new ParamElemFamily(&outer.doc, outer.family->getId(), true);
        // The element must be in the document first, because the definition needs its id.
        const ElementId id = outer.doc.addElement(param);
        auto* choice = new ParamDefFamType(id, outer.doc.getElement(type)->getCategoryId());
        choice->setName_("Knob");
        param->acquireParamDef(choice);
        outer.family->getDefaultParamsForWrite()->addParam(&outer.doc, id, ParamStorage(type));
        outer.family->getDefaultParamsForWrite()->setInstanceParam(id, true);
        // The empty id stands beside the type as a value: the user may also choose none.
        EXPECT_EQ(outer.family->getFamilyTypeParameterValues(id), (kvo::Set<ElementId>{ElementId(), type}));
    });
    FamilyUnplaceRule& rule = getFamilyUnplaceRule();
    for (const bool exclude : {false, true}) {
        rule.setExcludeFamTypeParamCategories(exclude);
        const std::string found = check(outer.doc);
        // The complaint must be missing exactly when the option is set.
        EXPECT_EQ(found.find("Nested families") == std::string::npos, exclude) << found;
    }
    // Restores the shared rule for the tests that follow.
    rule.setExcludeFamTypeParamCategories(false);
}

TEST_F(FamilyValidationTest, UnusedGroupsAreFound) {
    Block draft;
    ElementGroup* group = nullptr;
    draft.change([&] { group = ElementGroup::create(&draft.doc, {draft.block->getId()}, "Feet"); });
    // Read now, as the group is deleted before the type is looked for.
    const ElementId type = group->getTypeId();
    EXPECT_EQ(check(draft.doc), "");
    // Deletes the only group of this type. The type itself stays behind and is reported.
    draft.change([&] { draft.doc.deleteElementAndChildren(group->getId()); });
    EXPECT_NE(check(draft.doc), "");
    EXPECT_EQ(manager.getWarningIds(0), kvo::Set<ElementId>{type});
}
