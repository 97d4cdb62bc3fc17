#define A_SOURCE "Elem\\StructFamRegenSteps"
#include "FramingEnds/FramingEndSteps.h"

#include "CurveDrivers/FamInstCurveDriver.h"
#include "Instances/FamilyInstance.h"
#include "Positioning/GeomPosUtil.h"
#include "Positioning/InsertionCurveSteps.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/AtomType.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "Types/FamilySymbol.h"

StructSetBackStep::StructSetBackStep(ElementId member, int end)
    : RegenStep(AtomType::Param, member,
                ElementId(end == 0 ? INSTANCE_STRUCT_SETBACK0_PARAM : INSTANCE_STRUCT_SETBACK1_PARAM).getInt()) {}

int StructSetBackStep::getEnd() const {
    return getAtom().getOtherData() == ElementId(INSTANCE_STRUCT_SETBACK0_PARAM).getInt() ? 0 : 1;
}

Err StructSetBackStep::executeOrGetParents(const ControlledDocAccess& doc, Arr<Atom>* parents) {
    const auto* member = doc->getElementAs<FamilyInstance>(getElementId());
    const FamInstCurveDriver* driver = member ? member->getFamInstCurveDriver() : nullptr;
    if (!driver || !parents)
        return Err_Success;
    const ElementId id = member->getId();
    parents->append(Atom(AtomType::EndReference, id, getEnd()));
    for (int end = 0; end < 2; ++end)
        parents->append(Atom(AtomType::CurveEnd, id, end));
    parents->append(Atom(AtomType::TypeInUse, id));
    for (const ElementId param : {STRUCTURAL_BEAM_START_SUPPORT, STRUCTURAL_BEAM_END_SUPPORT})
        parents->append(Atom(AtomType::Param, id, param.getInt()));
    parents->append(Atom(AtomType::CurveControl, id, getEnd()));
    if (GeomPosUtil::isGeomJustificationEnabledForElement(member) &&
        GeomPosUtil::getInsertionCurve(driver) != driver->getGeomCurve()) {
        ComputeInsertionCurveRegenStep::getJustificationParamsAtoms(id, parents);
        ComputeInsertionCurveRegenStep::getExtensionParamsAtoms(id, parents, true, true);
    }
    if (GeomPosUtil::isLocationCurveOffsettingEnabledForElement(member))
        parents->append(Atom(AtomType::LocationCurve, id));
    return Err_Success;
}

void StructSetBackStep::getOrderOnlyParents(const ControlledConstDocAccess& doc, Arr<Atom>* parents) const {
    const auto* member = doc->getElementAs<FamilyInstance>(getElementId());
    if (!member)
        return;
    if (const FamilySymbol* master = member->getMasterFamilySymbol())
        parents->append(master->getLastGStepAtom());
    if (GeomPosUtil::isGeomJustificationEnabledForElement(member))
        parents->append(Atom(AtomType::InsertionCurve, member->getId()));
}
