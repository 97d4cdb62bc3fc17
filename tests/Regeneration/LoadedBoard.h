// Projects with a loaded family.
#pragma once
#include "CurveDrivers/FamilyCurveRef.h"
#include "Family/FamilyMgr.h"
#include "Ostrel/Millimetres.h"
#include "Ostrel/ReportSinks.h"
#include "TovelDB/DLLAccess_SeparateAllLoadedFamilies.h"
#include "TovelDB/Parameters/AUnits.h"
#include "TovelDB/Parameters/Expression.h"
#include "TovelDB/Parameters/FormulaHelper.h"
#include "TovelDB/Parameters/ParamDef.h"
#include "TovelDB/Parameters/ParamElem.h"
#include "TovelDB/Parameters/ParameterValue.h"
#include "TovelDB/Parameters/UnitsElem.h"
#include "Types/FamilySymbol.h"
#include "tests/Family/FurnitureFamily.h"

// Draws a family in the test's document and then turns that document into a project with types of
// the family. LoadedBoard shows the order: the geometry is drawn in one change, and load and
// addType follow in a second. Both families drawn here work alike: reference planes carry the
// dimensions, the outline is dimensioned to the planes, and label ties the distance between two
// planes to a parameter, so a new value moves the planes and the outline with them. separate is a
// later step for tests that need the family in a document of its own.
struct ProjectWithFamily : FurnitureFamily {
    void load(const char* name) {
        draw(new UnitsElem(&doc, AUnits(UnitSystem::Metric)));
        turnIntoProject(name);
        table->setFamDocGUID(GUIDvalue::createNew());
    }
    // Adds a shared family for nesting, so that components get a separate element for it.
    Family* addSharedFamily(const char* name) {
        auto* nested = draw(new Family(&doc));
        nested->setFamilyCategoryId(OST_Furniture);
        nested->setName(name);
        nested->setShared(true);
        getOrCreateFamilyMgr(&doc)->addLoadedFamily(nested->getId());
        return nested;
    }
    void separate() {
        DLLAccess_SeparateAllLoadedFamilies* separation = DLLAccess_SeparateAllLoadedFamilies::getInstance();
        // A failed ASSERT leaves only this method, so the calling test carries on.
        ASSERT_EQ(separation->separateAllLoadedFamilies(&doc, false), Err_Success);
        ASSERT_TRUE(table->getFamilyDocument());
        // The report is expected here, and claiming it takes it off the list. A test that expects
        // it for a further family has to claim it again.
        EXPECT_TRUE(claimReport("Uugh - could not find a preview-worthy view"));
    }
    FamilySymbol* addType(const char* name, double width, ElementId masterId = ElementId()) {
        auto* type = new FamilySymbol(table, masterId, false, false);
        draw(type);
        type->setName(name);
        EXPECT_EQ(setWidth(type, width), Err_Success);
        return type;
    }
    // Returns the error instead of checking it, which leaves it to the caller whether a width is
    // meant to be accepted.
    static Err setWidth(FamilySymbol* type, double width) {
        const DoubleParameterValue value(width);
        return type->setParameterValue(FURNITURE_WIDTH, &value);
    }
    // A kerb 0.15 wide and 0.3 high along a line, drawn with a length of 2. The width is an instance parameter.
    void drawKerbFamily(Family* kerbs) {
        kerbs->setCurveBased(true);
        kerbs->setIsModel(true);
        // The default has to agree with the drawing: the axis, the outline and the planes at 0 and
        // 2 all have this length.
        kerbs->addUserParam(FAMILY_LINE_LENGTH_PARAM, 2.0);
        // As an instance parameter, the length can differ between kerbs of one type.
        kerbs->getDefaultParamsForWrite()->setInstanceParam(FAMILY_LINE_LENGTH_PARAM, true);
        const SketchPlane* plane = addSketchPlane(addLevel(0));
        const CurveElem* axis = CurveElem::create(&doc, Owner<GCurve>(new GLine({0, 0, 0}, {2, 0, 0})), plane->getId(),
                                                  CurveElem::Type::Reference);
        kerbs->updateDummyRefId(axis->getId());
        kerbs->setDummyRef(0, new FamilyCurveRef(axis->getId()));
        RefPlane* ends[] = {addPlane(0, 0), addPlane(0, 2)};
        ends[0]->setReferenceName(FamilyPredefRef::Left);
        ends[1]->setReferenceName(FamilyPredefRef::Right);
        // Curve i runs from corner i to the next one, so 0 is the front at -0.075, 1 the end at 2,
        // 2 the back at 0.075 and 3 the start at 0.
        VarSketch* outline = addSketch(plane, {{0, -0.075, 0}, {2, -0.075, 0}, {2, 0.075, 0}, {0, 0.075, 0}});
        kerbs->addUserParam(FURNITURE_WIDTH, 0.15);
        kerbs->getDefaultParamsForWrite()->setInstanceParam(FURNITURE_WIDTH, true);
        RefPlane* sides[] = {addPlane(1, -0.075), addPlane(1, 0.075)};
        sides[0]->setReferenceName(FamilyPredefRef::Front);
        sides[1]->setReferenceName(FamilyPredefRef::Back);
        for (int end : {0, 1}) {
            // Each plane is paired with the curve that lies on it: ends[0] with curve 3 and
            // ends[1] with curve 1, then sides[0] with curve 0 and sides[1] with curve 2.
            addDimension(ends[end], outline->getCurveElem(end ? 1 : 3), {1, 0, 0}, outline, true);
            addDimension(sides[end], outline->getCurveElem(end ? 2 : 0), {0, 1, 0}, outline, true);
        }
        ExtrusionElem::create(&doc, outline, 0, 0.3);
        label(ends[0], ends[1], FAMILY_LINE_LENGTH_PARAM);
        label(sides[0], sides[1], FURNITURE_WIDTH);
    }
    // Adds a dimension between two planes that is labelled with the parameter.
    void label(const RefPlane* first, const RefPlane* second, ElementId param) {
        // The dimension runs along the normal of the first plane, so the planes should be
        // parallel. Two references give one segment, hence index 0.
        LinearConstraint::create(&doc, {refTo(first), refTo(second)}, first->getNrmVec(), {0, 0, 1}, ElementId())
            ->setSegParamId(evaluator, 0, param);
    }
};

// A board 20 mm thick whose depth is a third of its width. The type Small is 600 mm wide, Large 1200 mm.
struct LoadedBoard : ProjectWithFamily {
    // Set by drawBoard, because this parameter isn't built in and gets its id only when it is
    // drawn.
    ElementId depth;
    ElementId boardId;
    FamilySymbol* small = nullptr;
    FamilySymbol* large = nullptr;

    LoadedBoard() {
        change([&] { drawBoard(); });
        change([&] {
            load("Board");
            small = addType("Small", 600 * kMm);
            large = addType("Large", 1200 * kMm);
        });
    }

private:
    void drawBoard() {
        table->addUserParam(FURNITURE_WIDTH, 600 * kMm);
        table->addUserParam(FURNITURE_HEIGHT, 0.0);  // doesn't affect the geometry
        auto* param = draw(new ParamElemFamily(&doc, table->getId(), false));
        depth = param->getId();
        auto* definition = new ParamDefValue(depth);
        definition->setName_("Depth");
        param->acquireParamDef(definition);
        // Equal to 600 / 3, so the default already agrees with the formula set below and with the
        // drawn outline.
        table->addUserParam(depth, 200 * kMm);
        Owner<Expression> formula;
        // Made after Width and Depth have been added, since it looks up the names in the formula
        // among the family's parameters.
        const FamilyFormulaParseHelper names(&doc, *table->getDefaultParams());
        EXPECT_TRUE(parseExpression(names, getAUnits(&doc), "Width / 3", FormulaUnits::length(), &formula));
        // Small thus becomes 200 mm deep and Large 400 mm.
        EXPECT_EQ(table->setExpression(depth, formula.get()), Err_Success);

        const double width = 600 * kMm, back = 200 * kMm;
        RefPlane* sides[] = {addPlane(0, 0), addPlane(0, width), addPlane(1, 0), addPlane(1, back)};
        VarSketch* outline =
            addSketch(addSketchPlane(addLevel(0)), {{0, 0, 0}, {width, 0, 0}, {width, back, 0}, {0, back, 0}});
        // The curve of the outline that lies on each plane, in the order of sides: left, right,
        // front, back.
        const int lines[] = {3, 1, 0, 2};
        // side / 2 is 0 for the first two planes and 1 for the others, which gives the x axis for
        // the width and the y axis for the depth.
        for (int side = 0; side < 4; ++side)
            addDimension(sides[side], outline->getCurveElem(lines[side]), vecGetBasis(side / 2), outline, true);
        boardId = ExtrusionElem::create(&doc, outline, 0, 20 * kMm)->getId();
        label(sides[0], sides[1], FURNITURE_WIDTH);
        label(sides[2], sides[3], depth);
    }
};
