#define A_SOURCE "Trussel\\ColumnEndGStep"
#include "Trussel/ColumnEndGStep.h"

#include "Formex/Geometry.h"
#include "Formex/Plane.h"
#include "Formex/Solids.h"
#include "Kernova/Curves/CurveDriver.h"
#include "Ostrel/ADDTable.h"
#include "Pictal/GRep.h"
#include "TovelDB/Document/AtomType.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Document/Element.h"
#include "TovelDB/Parameters/ParameterValue.h"
#include "TovelDB/Regeneration/GeomStepList.h"
#include "Wallix/HostSolids.h"

#include <cmath>

A_CLASS_DEF(ColumnEndGStep, GeomStep, A_CREATE)
A_FIELDS(ColumnEndGStep, 1, A_F(m_end))

namespace {

ElementId getStyleParam(int end) { return end == 0 ? SLANTED_COLUMN_BASE_CUT_STYLE : SLANTED_COLUMN_TOP_CUT_STYLE; }

}  // namespace

ColumnEndGStep::ColumnEndGStep(Element* column, int end) : GeomStep(column), m_end(end) {}

const ColumnEndGStep* ColumnEndGStep::find(const Element* column, int end) {
    for (const GeomStep* step : column->getGeomSteps().getGList(GStepType::Join))
        if (const auto* cut = asKindOf<ColumnEndGStep>(step); cut && cut->m_end == end)
            return cut;
    return nullptr;
}

bool ColumnEndGStep::isSquare(const Element* column, int end) {
    const Owner<ParameterValue> style = column->getParameterValue(getStyleParam(end));
    return style && style->isInteger() && style->asInteger() == Square;
}

Err ColumnEndGStep::getPlane(const Element* column, int end, XYZ* normal, XYZ* origin) {
    const CurveDriver* driver = column->getCurveDriver();
    XYZ intoColumn;
    if (!driver || driver->getPntAndTangAtControl(end, origin, nullptr, false) != Err_Success ||
        driver->getTangAtControl(end, &intoColumn, true, false) != Err_Success)
        return Err_Failure;
    *normal = -intoColumn;
    if (isSquare(column, end))
        return Err_Success;
    if (std::fabs(intoColumn.z) <= c_vecTolerance)
        return Err_Failure;  // a level plane never ends it
    *normal = XYZ(0.0, 0.0, intoColumn.z > 0.0 ? -1.0 : 1.0);
    return Err_Success;
}

void ColumnEndGStep::getParents(Arr<Atom>* parents) const {
    const ElementId id = getElement()->getId();
    parents->push_back(Atom(AtomType::Curve, id));
    for (int type : {AtomType::CurveEnd, AtomType::CurveEndPoint})
        for (int end = 0; end < 2; ++end)
            parents->push_back(Atom(type, id, end));
    parents->push_back(Atom(AtomType::Param, id, getStyleParam(m_end)));
}

// A column that lies beyond its plane as a whole, or along it, stays as it is.
Err ColumnEndGStep::regen(Element* column) {
    XYZ normal, origin;
    if (!column->getGRep() || getPlane(column, m_end, &normal, &origin) != Err_Success)
        return Err_Success;
    const Arr<Geometry*> solids = findSolids(column);
    for (int i = 0; i < solids.size(); ++i) {
        Owner<Geometry> uncut(new Geometry(*solids[i]));
        solids[i]->setGenerator(this);
        const FaceHist history(FaceHistoryKind::CopiedFace, m_end, i);
        if (trimByPlane(solids[i], Plane(normal, origin), &history) != Err_Success || !solids[i]->hasFaces())
            solids[i]->acquireGeometry(std::move(uncut));
    }
    return Err_Success;
}
