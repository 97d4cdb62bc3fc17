/*
 * Moves an instance back to its recorded distance from a referenced element and makes other
 * regeneration steps wait for that move. The step finds its record by index when it runs, measures
 * the present distance along the recorded direction and passes the difference to movePick. The
 * propagation calls movePick for the same pick with a null movement, to learn which atoms a real
 * move would change, and adds placeholder steps for them.
 */
#include "Kernova/Instances/OffsetPositions.h"

#include "Formex/Plane.h"
#include "Kernova/Instances/OffsetPosInfo.h"
#include "Ostrel/VecOps.h"
#include "Pictal/GLine.h"
#include "Pictal/Pick.h"
#include "Replico/DLLAccess_Replico.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/AtomType.h"
#include "TovelDB/Document/Element.h"
#include "TovelDB/Regeneration/RegenHelper.h"
#include "TovelDB/Regeneration/RegenStep.h"
#include "TovelDB/Regeneration/RegenStepRepository.h"

#include <cmath>

namespace {

// Returns a record only if the index is in range and both references exist, so callers can
// dereference them unchecked.
const OffsetPosInfo* findRecord(const Element* instance, int index) {
    const RegenHelper* helper = instance ? instance->getRegenHelper() : nullptr;
    const OffsetPosInfo* record =
        helper && index >= 0 && index < helper->getNumOffsetPos() ? helper->getOffsetPosInfo(index) : nullptr;
    return record && record->getChildRef() && record->getParentRef() ? record : nullptr;
}

bool findChildPick(const Element& instance, const OffsetPosInfo& record, Pick* pick) {
    const GeomRef* ref = record.getChildRef()->getDefiningGeomRef();
    return ref && instance.convertGeomRefToPick(*ref, pick);
}

class ConstraintKickerStep : public RegenStep {
public:
    ConstraintKickerStep(ElementId instance, int index)
        : RegenStep(AtomType::OffsetPositionStep, instance, index), m_index(index) {}

    Err executeOrGetParents(const ControlledDocAccess& doc, Arr<Atom>* parents) override {
        Element* instance = doc->getElement(getElementId());
        const OffsetPosInfo* record = findRecord(instance, m_index);
        if (!record)
            return Err_Success;
        // With `parents`, the call only lists dependencies and moves nothing.
        if (parents) {
            parents->push_back(Atom(AtomType::OffsetPosition, getElementId(), m_index));
            addPositionParents(doc, *record->getParentRef(), parents);
            return Err_Success;
        }
        double distance = 0.0;
        Pick pick;
        // measure must come before the comparison because it fills `distance`. An instance that is
        // already within tolerance isn't moved.
        if (DLLAccess_Replico::getInstance().isCopyInArray(instance) ||  // it only follows the first one
            !measure(doc, *instance, *record, &distance) ||
            std::fabs(record->getDistance() - distance) <= kVecTolerance || !findChildPick(*instance, *record, &pick))
            return Err_Success;
        // The sign gives the way: with a recorded distance of 5, a measured one of 3 and the
        // direction (1, 0, 0), the instance moves by (2, 0, 0); measured as 7, it moves by (-2, 0,
        // 0).
        const XYZ way = (record->getDistance() - distance) * record->getOffsetDir();
        return instance->movePick(way.data(), pick, nullptr);
    }

private:
    static void addPositionParents(const ControlledDocAccess& doc, const SegInPlaneRef& ref, Arr<Atom>* parents) {
        ref.addPositionAtoms(parents, doc);
        const Element* element = doc->getElement(ref.getElementId());
        Plane plane;
        // Called for the atoms it adds to `parents`; the plane itself isn't used.
        if (element && ref.getDefiningGeomRef())
            element->getPlaneFromGeomRef(*ref.getDefiningGeomRef(), &plane, parents);
    }

    // From the reference to the instance, along the direction stored in the record.
    static bool measure(const ControlledDocAccess& doc, const Element& instance, const OffsetPosInfo& record,
                        double* distance) {
        Plane plane, child;
        record.getPlane(&plane);
        const XYZ dir = record.getOffsetDir();
        GLine parent;
        if (record.getParentRef()->getSegGivenDimDir(plane, dir, doc, &parent, ElementId()) != Err_Success)
            return false;
        // A plane under the child reference is preferred to a segment. Projecting onto `dir` drops
        // sideways offsets: from (0, 0, 0) to (3, 4, 0) along (1, 0, 0), the distance is 3.
        if (instance.getUnderlyingRefPlane(*record.getChildRef(), dir.data(), &plane, &child, nullptr) == Err_Success) {
            *distance = vecDot(child.getOrigin() - parent.getEnd(0), dir);
            // False ends the step without a move, although a distance was computed.
            return vecsAreParallel(child.getNorm(), dir);  // otherwise the instance has been rotated or tilted
        }
        GLine line;
        if (record.getChildRef()->getSegGivenDimDir(plane, dir, doc, &line, ElementId()) != Err_Success)
            return false;
        *distance = vecDot(line.getEnd(0) - parent.getEnd(0), dir);
        return true;
    }

    int m_index;
};

}  // namespace

RegenStep* createConstraintKickerStep(const Element* instance, int index) {
    return findRecord(instance, index) ? new ConstraintKickerStep(instance->getId(), index) : nullptr;
}

// Returns false for atoms of other types, for missing records and if the child reference can't be
// turned into a pick.
bool propagateOffsetPosSteps(const Element* instance, const Atom& atom, RegenStepRepository* repository) {
    const OffsetPosInfo* record =
        atom.getType() == AtomType::OffsetPositionStep ? findRecord(instance, atom.getOtherData()) : nullptr;
    Pick pick;
    if (!record || !findChildPick(*instance, *record, &pick))
        return false;
    const double still[3] = {0.0, 0.0, 0.0};
    Arr<Atom> moved;
    const_cast<Element*>(instance)->movePick(still, pick, &moved);
    bool added = false;
    for (const Atom& position : moved) {
        // An atom that already has a step keeps it and doesn't get the new parent.
        if (repository->hasStep(position))
            continue;
        Owner<DoNothingStep> step(
            new DoNothingStep(position.getType(), position.getElementId(), position.getOtherData()));
        // The parent has to be added while the step is still owned here; release() hands it to the
        // repository.
        step->addParent(atom);
        // The operator |= doesn't short-circuit, so addStep also runs after an earlier success.
        added |= repository->addStep(step.release(), instance->getDocument()) == Err_Success;
    }
    return added;
}
