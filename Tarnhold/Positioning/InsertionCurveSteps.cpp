// Recomputes a framing member's location curve and then its insertion curve, and posts callbacks
// that request a new insertion curve after its section has changed. Both steps use
// executeOrGetParents in two roles: given an array they append the atoms they depend on, given
// null they compute. The insertion step names the LocationCurve atom as a parent, which puts it
// after the location step. GeomPosUtil::computeInsertionCurve runs the same two calculations
// directly, in the same order. The results are stored in the member's curve driver.
#define A_SOURCE "Elem\\Positioning\\GeomPositioningRegenSteps"
#include "Positioning/InsertionCurveSteps.h"

#include "CurveDrivers/CurvedBeamGStep.h"
#include "CurveDrivers/FamInstCurveDriver.h"
#include "Instances/FamilyInstance.h"
#include "Kernova/Instances/FamInstUserData.h"
#include "Ostrel/DbgWarn.h"
#include "Ostrel/EntryPoint.h"
#include "Ostrel/Journal.h"
#include "Ostrel/Outline.h"
#include "Pictal/GCurve.h"
#include "Positioning/GeomPosTools.h"
#include "Positioning/GeomPosUtil.h"
#include "Positioning/GeomPositioningCell.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/AtomType.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Transactions/AfterExecutionCallback.h"

#include <cmath>

namespace {

void addParams(ElementId member, std::initializer_list<ElementId> params, Arr<Atom>* atoms) {
    for (const ElementId param : params)
        atoms->append(Atom(AtomType::Param, member, param.getInt()));
}

// The atoms that move the driving curve.
void addCurveAtoms(ElementId member, Arr<Atom>* atoms) {
    atoms->append(Atom(AtomType::Curve, member));
    atoms->append(Atom(AtomType::RefLevelHeight, member));
    // Three atom types at two ends give six atoms, so with the two above a member contributes
    // eight.
    for (const int type : {AtomType::CurveEnd, AtomType::CurveEndPoint, AtomType::CurveControl})
        for (int end = 0; end < 2; ++end)
            atoms->append(Atom(type, member, end));
}

// How far the section of a type extends from its origin.
struct SectionReach {
    XYZ origin;
    double left = 0, right = 0, down = 0, up = 0;

    Err read(const FamilyInstance* member) {
        Outline box;
        const Err err = FamInstCurveDriver::getFamDefinitionBBoxAndOrigin(member, &box, &origin);
        // Distances are measured from the origin, not from zero: a box from -0.25 to 0.75 in y
        // with the origin at 0.25 gives left 0.5 and right 0.5. The fields are written even when
        // the call fails, so check the returned error before using them.
        left = origin.y - box.getMin().y;
        right = box.getMax().y - origin.y;
        down = origin.z - box.getMin().z;
        up = box.getMax().z - origin.z;
        return err;
    }
    // Ignores the position along the member.
    bool isSame(const SectionReach& other) const {
        return std::hypot(origin.y - other.origin.y, origin.z - other.origin.z) <= kVecTolerance &&
               almostEqual(left, other.left) && almostEqual(right, other.right) && almostEqual(down, other.down) &&
               almostEqual(up, other.up);
    }
};

// Holds the section from before a change and compares it with the one found after execution. It
// keeps the id instead of a pointer because the member may be gone by the time it runs.
class GeomPosFramingCrossSectionDimsChanged_CB : public AfterExecutionCallback {
public:
    GeomPosFramingCrossSectionDimsChanged_CB(ElementId member, const SectionReach& before)
        : m_memberId(member), m_before(before) {}

    Err operator()(ADocument* doc) const override {
        if (!doc->getElement(m_memberId))
            return Err_Success;  // deleted in the same change
        auto* member = doc->getElementAs<FamilyInstance>(m_memberId);
        if (!member)
            return A_WARNED(Err_Success, "Family instance expected.");
        SectionReach now;
        // A failed read ends the condition before isSame can compare unusable values. Nothing is
        // touched then, just as for an unchanged section.
        if (now.read(member) || now.isSame(m_before))
            return Err_Success;
        FYI::fyiComment(
            AString::format("Cross-section dimensions changed for structural framing (id = %d).", m_memberId.getInt()));
        member->preTouch();
        member->markAtomTouched(AtomType::InsertionCurve);
        // The parameter keeps its value. It is one of the atoms from getJustificationParamsAtoms,
        // so steps that list those as parents are reached too.
        member->markAtomTouched(AtomType::Param, START_Y_JUSTIFICATION);
        return Err_Success;
    }
    bool replaces(const AfterExecutionCallback&) const override {
        return false;
    }  // the first one contains the old section

private:
    ElementId m_memberId;
    SectionReach m_before;
};

}  // namespace

// ---- The location curve --------------------------------------------------------------------------------------------

ComputeLocationCurveRegenStep::ComputeLocationCurveRegenStep(ElementId member)
    : RegenStep(AtomType::LocationCurve, member) {}

// The checks precede the split into the two roles, so a member without location offsetting neither
// lists parents nor computes a curve. Its insertion step then depends on the driving curve
// directly, see getJustificationParents.
Err ComputeLocationCurveRegenStep::executeOrGetParents(const ControlledDocAccess& doc, Arr<Atom>* parents) {
    auto* member = doc->getElementAs<FamilyInstance>(getElementId());
    if (!member)
        return Err_Failure;
    if (!GeomPosUtil::isLocationCurveOffsettingEnabledForElement(member))
        return Err_Success;
    if (!parents)
        return computeLocationCurve(member);
    getParents(doc, getElementId(), parents);
    return Err_Success;
}

void ComputeLocationCurveRegenStep::getParents(const ControlledConstDocAccess& doc, ElementId id, Arr<Atom>* parents) {
    addCurveAtoms(id, parents);
    for (int end = 0; end < 2; ++end)
        parents->append(Atom(AtomType::LocationLineOffset, id, end));
    const auto* member = doc->getElementAs<FamilyInstance>(id);
    if (!member)
        return;
    const FamInstCurveDriver* driver = member->getFamInstCurveDriver();
    // The driver is tested in the loop condition, so a member without one skips the columns but
    // still gets the reference elements below.
    for (int end = 0; driver && end < 2; ++end) {
        ElementId column;
        if (driver->isAttachedToColumn(member, end, &column) && column.isValid())
            parents->append(Atom(AtomType::RefDirection, column));
    }
    const auto* cell = member->getCells().getUniqueCell<GeomPositioningCell>();
    for (int end = 0; cell && end < 2; ++end) {
        const auto* other = doc->getElementAs<FamilyInstance>(cell->getOffsettingData().getRefElemIdAtEnd(end));
        if (!other)
            continue;
        parents->append(Atom(AtomType::TypeInUse, other->getId()));
        // An element without a curve driver is followed through its transform. For other members
        // the insertion curve is the parent, unless that member is measured from this one. Then it
        // would close a loop: its insertion curve needs its location curve, which needs this
        // member's insertion curve, which needs the location curve computed here. The atoms of its
        // driving curve avoid that.
        if (!other->getFamInstCurveDriver())
            parents->append(Atom(AtomType::InstanceTransform, other->getId()));
        else if (GeomPosTools::isMeasuredFrom(*other, *member))
            addCurveAtoms(other->getId(), parents);
        else
            parents->append(Atom(AtomType::InsertionCurve, other->getId()));
    }
}

Err ComputeLocationCurveRegenStep::computeLocationCurve(FamilyInstance* member) {
    if (!member)
        return A_WARNED(Err_InvalidInput, "Null pointer argument");
    if (!GeomPosUtil::isLocationCurveOffsettingEnabledForElement(member))
        return Err_Success;
    Owner<GCurve> curve;
    if (const Err err = GeomPosUtil::computeLocationCurve(member, curve))
        return err;
    // Write access is requested only after the calculation has succeeded, so an error leaves the
    // current location curve in place.
    FamInstCurveDriver* driver = member->getFamInstCurveDriverForWrite();
    if (!driver)
        return Err_Failure;
    driver->setLocationCurve(std::move(curve));
    return Err_Success;
}

// ---- The insertion curve -------------------------------------------------------------------------------------------

ComputeInsertionCurveRegenStep::ComputeInsertionCurveRegenStep(ElementId member)
    : RegenStep(AtomType::InsertionCurve, member) {}

// A missing member counts as success here, whereas the location step returns Err_Failure for it.
Err ComputeInsertionCurveRegenStep::executeOrGetParents(const ControlledDocAccess& doc, Arr<Atom>* parents) {
    auto* member = doc->getElementAs<FamilyInstance>(getElementId());
    if (!member || !GeomPosUtil::isGeomJustificationEnabledForElement(member))
        return Err_Success;
    if (!parents)
        return computeInsertionCurve(member);
    const ElementId id = getElementId();
    getJustificationParents(doc, id, parents);
    parents->append(Atom(AtomType::LocationCurve, id));
    parents->append(Atom(AtomType::MemberShape, id));
    addCurvedBeamStepAtom(*member, parents);
    parents->append(Atom(AtomType::TypeInUse, id));
    if (member->getComputedSymbolId().isValid())
        parents->append(Atom(AtomType::TypeParams, member->getComputedSymbolId()));
    if (member->isJoistSystemBeam()) {
        // The elevation parameter belongs to the host, so this atom carries the host's id and not
        // the member's.
        addParams(member->getHostId(), {INSTANCE_ELEVATION_PARAM}, parents);
        parents->append(Atom(AtomType::BeamSystemMember, id));
    }
    return Err_Success;
}

// Lists the trusses that contain the member. They are kept out of executeOrGetParents, so they
// affect the order of the steps without being inputs of the curve.
void ComputeInsertionCurveRegenStep::getOrderOnlyParents(const ControlledConstDocAccess& doc,
                                                         Arr<Atom>* parents) const {
    const auto* member = doc->getElementAs<FamilyInstance>(getElementId());
    if (!member || !member->isTrussMember() || !member->getFamInstUserData())
        return;
    kvo::Set<ElementId> trusses;
    member->getFamInstUserData()->getTrussMemberIds(member, trusses);
    for (const ElementId truss : trusses)
        parents->append(Atom(AtomType::TrussMember, truss));
}

Err ComputeInsertionCurveRegenStep::computeInsertionCurve(FamilyInstance* member) {
    if (!member)
        return A_WARNED(Err_InvalidInput, "Null pointer argument");
    Owner<GCurve> curve;
    // An error from computeJustifiedCurve is turned into success, so callers cannot tell from the
    // result whether a new curve was stored.
    if (!GeomPosUtil::isGeomJustificationEnabledForElement(member) ||
        GeomPosUtil::computeJustifiedCurve(member, curve, false))
        return Err_Success;
    if (FamInstCurveDriver* driver = member->getFamInstCurveDriverForWrite())
        driver->setInsertionCurve(std::move(curve));
    return Err_Success;
}

// Adds 13 atoms: the uniform or independent choice, and six each for y and z. The uniform and the
// per-end parameters are listed together whichever choice is in force, so the list stays right
// when the choice changes.
void ComputeInsertionCurveRegenStep::getJustificationParamsAtoms(ElementId member, Arr<Atom>* atoms) {
    if (atoms)
        addParams(member,
                  {YZ_JUSTIFICATION, START_Y_JUSTIFICATION, Y_JUSTIFICATION, END_Y_JUSTIFICATION, START_Y_OFFSET_VALUE,
                   Y_OFFSET_VALUE, END_Y_OFFSET_VALUE, START_Z_JUSTIFICATION, Z_JUSTIFICATION, END_Z_JUSTIFICATION,
                   START_Z_OFFSET_VALUE, Z_OFFSET_VALUE, END_Z_OFFSET_VALUE},
                  atoms);
}

void ComputeInsertionCurveRegenStep::getExtensionParamsAtoms(ElementId member, Arr<Atom>* atoms, bool start, bool end) {
    if (atoms && start)
        addParams(member, {START_EXTENSION, START_JOIN_CUTBACK}, atoms);
    if (atoms && end)
        addParams(member, {END_EXTENSION, END_JOIN_CUTBACK}, atoms);
}

void ComputeInsertionCurveRegenStep::getJustificationParents(const ControlledConstDocAccess& doc, ElementId member,
                                                             Arr<Atom>* parents) {
    getJustificationParamsAtoms(member, parents);
    // With offsetting enabled, a moved driving curve arrives through the LocationCurve atom.
    // Without it the location step has no parents, so the curve atoms must be listed here or the
    // insertion curve would not follow the move.
    const Element* element = doc->getElement(member);
    if (element && !GeomPosUtil::isLocationCurveOffsettingEnabledForElement(element))
        addCurveAtoms(member, parents);
}

// ---- Called from outside -------------------------------------------------------------------------------------------

Err GeomPosUtil::computeInsertionCurve(FamilyInstance* instance) {
    static constexpr EntryPoint ep{"gensrc\\GeomPositioningUtil.gen",
                                   "enum Err __cdecl GeomPosUtil::computeInsertionCurve(class FamilyInstance *)"};
    ep.notNull(__LINE__, instance, "pFamInst");
    // An error in the location curve is returned at once, and the insertion curve is then not
    // attempted.
    const Err err = ComputeLocationCurveRegenStep::computeLocationCurve(instance);
    return err ? err : ComputeInsertionCurveRegenStep::computeInsertionCurve(instance);
}

// Compares nothing itself. The values passed in must describe the section before the change, as
// the callback reads the new section later. The result is true whether or not a callback was
// posted.
bool GeomPosUtil::checkInsertionLineCalculationNecessity(FamilyInstance* instance, const XYZ& origin, const double dy[],
                                                         const double dz[]) {
    static constexpr EntryPoint ep{"gensrc\\GeomPositioningUtil.gen",
                                   "bool __cdecl GeomPosUtil::checkInsertionLineCalculationNecessity("
                                   "class FamilyInstance *,class XYZ,const double [],const double [])"};
    ep.notNull(__LINE__, instance, "pFamInst");
    ep.notNull(__LINE__, dy, "dy");
    ep.notNull(__LINE__, dz, "dz");
    ADocument* doc = instance->getDocument();
    // The values fill SectionReach in the order of its fields: dy[0] is left, dy[1] right, dz[0]
    // down and dz[1] up.
    if (doc && isGeomJustificationEnabledForElement(instance))
        doc->postAfterExecutionCallback(
            new GeomPosFramingCrossSectionDimsChanged_CB(instance->getId(), {origin, dy[0], dy[1], dz[0], dz[1]}),
            nullptr);
    return true;
}

// Computes the justified curve only for comparison. The stored curve stays as it is until the
// posted callback has touched the atom and the insertion step runs.
void GeomPosUtil::keepInsertionLineToSection(FamilyInstance* instance) {
    const FamInstCurveDriver* driver = instance->getFamInstCurveDriver();
    const GCurve* line = driver ? driver->getInsertionCurve() : nullptr;
    Owner<GCurve> justified;
    const ADocument* doc = instance->getDocument();
    // The order of the tests matters: the line must exist and the justified curve must have been
    // computed before their ends are compared. The two end distances are added, so ends that are
    // each off by 0.6 of the tolerance make 1.2 and count as a move.
    if (!line || doc->isLoading() || doc->isBeforeDocUpgrade() || !isGeomJustificationEnabledForElement(instance) ||
        computeJustifiedCurve(instance, justified, false) ||
        vecDist(line->getEnd(0), justified->getEnd(0)) + vecDist(line->getEnd(1), justified->getEnd(1)) < kVecTolerance)
        return;
    instance->getDocument()->postAfterExecutionCallback(
        new TouchAtomCallback(Atom(AtomType::InsertionCurve, instance->getId())), nullptr);
}
