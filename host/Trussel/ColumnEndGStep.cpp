/*
 * Finds the plane at an end of a column and trims the column's solids with it. A step handles one
 * end, while the parameters are added and removed for both. regen asks the family module for a
 * plane with the extension or set-back applied, and otherwise uses getPlane, which starts from the
 * driving curve and then considers a beam, the cut style and an attached target in that order.
 * getParents lists what the plane depends on, so it must keep up with whatever these read.
 */
#include "Trussel/ColumnEndGStep.h"

#include "Formex/Geometry.h"
#include "Formex/Plane.h"
#include "Formex/Solids.h"
#include "Kernova/Curves/CurveDriver.h"
#include "Ostrel/ADDTable.h"
#include "Pictal/GRep.h"
#include "TovelDB/DLLAccess_Tarnhold.h"
#include "TovelDB/Document/AtomType.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Document/Element.h"
#include "TovelDB/Parameters/ParamValueSet.h"
#include "TovelDB/Parameters/ParameterValue.h"
#include "TovelDB/Regeneration/GeomStepList.h"
#include "Wallix/HostSolids.h"

#include <cmath>

A_CLASS_DEF(ColumnEndGStep, GeomStep, A_CREATE)
A_FIELDS(ColumnEndGStep, 1, A_F(m_end))

namespace {

ElementId getStyleParam(int end) { return end == 0 ? SLANTED_COLUMN_BASE_CUT_STYLE : SLANTED_COLUMN_TOP_CUT_STYLE; }
ElementId getExtensionParam(int end) { return end == 0 ? SLANTED_COLUMN_BASE_EXTENSION : SLANTED_COLUMN_TOP_EXTENSION; }

// The family module determines the extension or set-back relative to the end plane. The normal points outwards.
bool findCutPlane(const Element* column, int end, Plane* plane) {
    // These calls return an error code, so `!` means success. The module's plane faces into the
    // column, so its normal is turned round to match getPlane.
    Owner<Plane> inwards;
    DLLAccess_Tarnhold* families = DLLAccess_Tarnhold::getInstance();
    if (families && !families->getOffsetEndCutPlane(column, end, inwards)) {
        *plane = Plane(-inwards->getNorm(), inwards->getOrigin());
        return true;
    }
    XYZ normal, origin;
    if (ColumnEndGStep::getPlane(column, end, &normal, &origin))
        return false;
    *plane = Plane(normal, origin);
    return true;
}

}  // namespace

ColumnEndGStep::ColumnEndGStep(Element* column, int end) : GeomStep(column), m_end(end) {}

const ColumnEndGStep* ColumnEndGStep::find(const Element* column, int end) {
    for (const GeomStep* step : column->getGeomSteps().getGList(GStepType::Join))
        if (const auto* cut = asKindOf<ColumnEndGStep>(step); cut && cut->m_end == end)
            return cut;
    return nullptr;
}

void ColumnEndGStep::addParams(Element* column) {
    for (int end = 0; end < 2; ++end) {
        // A parameter that is there already keeps its value, so adding them again doesn't reset
        // what the user has set.
        if (!column->getIntParams().getParam(getStyleParam(end)))
            column->getIntParamsForWrite().addParam(getStyleParam(end), Level);
        if (!column->getDoubleParams().getParam(getExtensionParam(end)))
            column->getDoubleParamsForWrite().addParam(getExtensionParam(end), 0.0);
    }
}

void ColumnEndGStep::removeParams(Element* column) {
    for (int end = 0; end < 2; ++end) {
        column->getIntParamsForWrite().removeParam(getStyleParam(end));
        column->getDoubleParamsForWrite().removeParam(getExtensionParam(end));
    }
}

bool ColumnEndGStep::isSquare(const Element* column, int end) {
    // A missing parameter, or one that isn't an integer, counts as level.
    const Owner<ParameterValue> style = column->getParameterValue(getStyleParam(end));
    return style && style->isInteger() && style->asInteger() == Square;
}

Err ColumnEndGStep::getPlane(const Element* column, int end, XYZ* normal, XYZ* origin) {
    const CurveDriver* driver = column->getCurveDriver();
    XYZ intoColumn;
    // Both outputs are written along the way, also if the function fails later, so they are only
    // meaningful on success.
    if (!driver || driver->getPntAndTangAtControl(end, origin, nullptr, false) != Err_Success ||
        driver->getTangAtControl(end, &intoColumn, true, false) != Err_Success)
        return Err_Failure;
    *normal = -intoColumn;
    DLLAccess_Tarnhold* families = DLLAccess_Tarnhold::getInstance();
    XYZ onBeam, upward;
    // A beam's point replaces the origin before the style is tested, so even a square cut goes
    // through the beam.
    const bool isOnBeam = families && !families->getColumnEndOnBeam(column, end, &onBeam, &upward);
    if (isOnBeam)
        *origin = onBeam;
    if (isSquare(column, end))
        return Err_Success;
    // A target whose plane runs parallel to the column could not cut it. It is passed over, and
    // the end gets the horizontal plane below.
    const bool isOnTarget = !isOnBeam && families && !families->getColumnTargetNormal(column, end, &upward) &&
                            std::fabs(vecDot(upward, intoColumn)) > kVecTolerance;
    // The sign is chosen so that the normal leaves the column. At the base of an upright column
    // `intoColumn` is (0, 0, 1), so an upward normal of (0, 0, 1) becomes (0, 0, -1). At the top,
    // where `intoColumn` is (0, 0, -1), it stays.
    if (isOnBeam || isOnTarget) {
        *normal = vecDot(upward, intoColumn) > 0.0 ? -upward : upward;
        return Err_Success;
    }
    if (std::fabs(intoColumn.z) <= kVecTolerance)
        return Err_Failure;  // a horizontal plane can't cut it
    *normal = XYZ(0.0, 0.0, intoColumn.z > 0.0 ? -1.0 : 1.0);
    return Err_Success;
}

void ColumnEndGStep::getParents(Arr<Atom>* parents) const {
    const ElementId id = getElement()->getId();
    parents->push_back(Atom(AtomType::Curve, id));
    // Both ends are parents, although the step cuts only one, whereas the parameters below are
    // those of its own end.
    for (int type : {AtomType::CurveEnd, AtomType::CurveEndPoint})
        for (int end = 0; end < 2; ++end)
            parents->push_back(Atom(type, id, end));
    for (int end = 0; end < 2; ++end)
        parents->push_back(Atom(AtomType::ColumnEndPlane, id, end));
    parents->push_back(Atom(AtomType::CurveControl, id, m_end));  // on a beam, the set-back uses the same plane
    for (const ElementId param :
         {getStyleParam(m_end), getExtensionParam(m_end),
          m_end == 0 ? COLUMN_BASE_ATTACHMENT_OFFSET_PARAM : COLUMN_TOP_ATTACHMENT_OFFSET_PARAM})
        parents->push_back(Atom(AtomType::Param, id, param));
}

// A column that is parallel to its plane, or entirely beyond it, isn't changed.
Err ColumnEndGStep::regen(Element* column) {
    Plane plane;
    // A column without geometry or without a plane is left as it is, which isn't an error.
    if (!column->getGRep() || !findCutPlane(column, m_end, &plane))
        return Err_Success;
    const Arr<Geometry*> solids = findSolids(column);
    for (int i = 0; i < solids.size(); ++i) {
        // Trimming changes the solid in place, so a copy is kept and put back if the trim fails or
        // leaves no faces.
        Owner<Geometry> uncut(new Geometry(*solids[i]));
        solids[i]->setGenerator(this);
        // The end and the index of the solid go into the history, so that faces from different
        // ends or solids can be told apart.
        const FaceHist history(FaceHistoryKind::CopiedFace, m_end, i);
        if (trimByPlane(solids[i], plane, &history) != Err_Success || !solids[i]->hasFaces())
            solids[i]->acquireGeometry(std::move(uncut));
    }
    return Err_Success;
}
