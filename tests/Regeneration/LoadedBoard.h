// A project with a loaded family: a board 20 mm thick, its depth a third of its width. Small is 600 mm wide, Large 1200.
#pragma once
#include "Family/FamilyMgr.h"
#include "Regeneration/BaseFamilySymbolGStep.h"
#include "TovelDB/Parameters/AUnits.h"
#include "TovelDB/Parameters/Expression.h"
#include "TovelDB/Parameters/FormulaHelper.h"
#include "TovelDB/Parameters/ParamDef.h"
#include "TovelDB/Parameters/ParamElem.h"
#include "TovelDB/Parameters/ParameterValue.h"
#include "TovelDB/Parameters/UnitsElem.h"
#include "TovelDB/Regeneration/GeomStepList.h"
#include "Types/FamilySymbol.h"
#include "tests/Family/FurnitureFamily.h"

struct LoadedBoard : FurnitureFamily {
    static constexpr double mm = 1 / 304.8;
    ElementId depth;
    ElementId boardId;
    FamilySymbol* small = nullptr;
    FamilySymbol* large = nullptr;

    LoadedBoard() {
        change([&] { draw(new UnitsElem(&doc, AUnits(UnitSystem::Metric))); });
        change([&] { drawBoard(); });
        change([&] { load(); });
    }
    static Err setWidth(FamilySymbol* type, double width) {
        const DoubleParameterValue value(width);
        return type->setParameterValue(FURNITURE_WIDTH, &value);
    }
    FamilySymbol* addType(const char* name, double width, ElementId masterId = ElementId()) {
        auto* type = new FamilySymbol(table, masterId, false, false);
        if (!type->getFamSymBaseGStep())
            type->getGeomStepsForWrite().addGStep(new BaseFamilySymbolGStep(type));
        draw(type);
        type->setName(name);
        EXPECT_EQ(setWidth(type, width), Err_Success);
        return type;
    }

private:
    void drawBoard() {
        table->addUserParam(FURNITURE_WIDTH, 600 * mm);
        table->addUserParam(FURNITURE_HEIGHT, 0.0);  // moves nothing
        auto* param = draw(new ParamElemFamily(&doc, table->getId(), false));
        depth = param->getId();
        auto* definition = new ParamDefValue(depth);
        definition->setName_("Depth");
        param->acquireParamDef(definition);
        table->addUserParam(depth, 200 * mm);
        Owner<Expression> formula;
        const FamilyFormulaParseHelper names(&doc, *table->getDefaultParams());
        EXPECT_TRUE(parseExpression(names, getAUnits(&doc), "Width / 3", FormulaUnits::length(), &formula));
        EXPECT_EQ(table->setExpression(depth, formula.get()), Err_Success);

        const double width = 600 * mm, back = 200 * mm;
        RefPlane* sides[] = {addPlane(0, 0), addPlane(0, width), addPlane(1, 0), addPlane(1, back)};
        VarSketch* outline = addSketch(addSketchPlane(addLevel(0)),
                                       {{0, 0, 0}, {width, 0, 0}, {width, back, 0}, {0, back, 0}});
        const int lines[] = {3, 1, 0, 2};
        for (int side = 0; side < 4; ++side)
            addDimension(sides[side], outline->getCurveElem(lines[side]), vecGetBasis(side / 2), outline, true);
        boardId = ExtrusionElem::create(&doc, outline, 0, 20 * mm)->getId();
        for (int axis = 0; axis < 2; ++axis) {
            LinearConstraint* size = LinearConstraint::create(&doc, {refTo(sides[2 * axis]), refTo(sides[2 * axis + 1])},
                                                              vecGetBasis(axis), {0, 0, 1}, ElementId());
            size->setSegParamId(evaluator, 0, axis ? depth : FURNITURE_WIDTH);
        }
    }
    void load() {
        doc.setOwnerFamilyId(ElementId());
        doc.setFamilyOwned(false);
        family->releaseIntoHostADoc(table->getId());
        doc.deleteElementAndChildren(family->getId());
        getOrCreateFamilyMgr(&doc)->addLoadedFamily(table->getId());
        table->setName("Board");
        table->setFamDocGUID(GUIDvalue::createNew());
        small = addType("Small", 600 * mm);
        large = addType("Large", 1200 * mm);
    }
};
