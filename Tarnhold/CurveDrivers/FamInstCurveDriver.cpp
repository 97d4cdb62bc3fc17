// The stored data of beams and braces. Every setter touches the atoms that depend on the value.
#define A_SOURCE "Elem\\FamInstDrvr"
#include "CurveDrivers/FamInstCurveDriver.h"

#include "CurveDrivers/OldEndReferences.h"
#include "Instances/FamilyInstance.h"
#include "Ostrel/ADDTable.h"
#include "Ostrel/DbgWarn.h"
#include "Ostrel/ObjectText.h"
#include "Pictal/GCurve.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/AtomType.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Files/Upgrade.h"

namespace {

// Receives a field that the driver no longer stores. Its references are put aside in the
// document's upgrade notes, by member id, for later use.
struct OldFields {
    GeomRef m_endRefs[2];

    // The references can't be resolved before the document is open.
    static void keepEndRefs(FamInstCurveDriver&, const GeomRef (&refs)[2], const ClassUpgradeContext& context) {
        // One valid reference is enough to keep both, so the index in the array still tells the
        // end. try_emplace leaves an entry that the member already has unchanged.
        const Element* member = context.getTopLevelObjectAsElement();
        if (context.getDocument() && member && (refs[0].getElementId().isValid() || refs[1].getElementId().isValid()))
            getUpgradeNotes<OldEndReferences>(context.getDocument())
                .ofMembers.try_emplace(member->getId(), std::to_array(refs));
    }
};

}  // namespace

A_CLASS_DEF(FamInstCurveDriver, StructCurveDriverBase, A_CREATE)
A_FIELDS(FamInstCurveDriver, 7, A_F(m_attachmentData), A_F(m_setbacks), A_F(m_stickSetbacks), A_F(m_insertionZ),
         A_F(m_insertionS), A_F(m_insertElevAdjZ), A_F(m_refLevelElev), A_F(m_support), A_F(m_structRefs),
         A_F(m_refLevelId), A_F(m_version), A_F(m_vJustification), A_F(m_hJustification), A_F(m_orientation),
         A_F(m_bAddCutback), A_F(m_noJoinAtEnd), A_F(m_endRefPicks), A_F(m_endRefTypeId),
         A_RETIRED(OldFields, m_endRefs, OldFields::keepEndRefs), A_OBSOLETE("m_endRefFamId"))

namespace {
bool isEndOrWarn(int end) {
    if (isEnd(end))
        return true;
    A_WARN("Unexpected argument value");
    return false;
}

void markParamTouched(Element* element, ElementId param) { element->markAtomTouched(AtomType::Param, param.getInt()); }
}  // namespace

// The fallback to 0 keeps getters such as getSetBack within their arrays: end 5 reads the value of
// end 0.
int FamInstCurveDriver::checkEnd(int end) { return A_ASSERT(end == 0 || end == 1) ? end : 0; }

void FamInstCurveDriver::setStructRef(FamilyInstance* instance, ElementId id, int slot) {
    // An invalid id passes this test, since that is how a slot is cleared.
    if (!A_ASSERT(slot >= 0 && slot < 4) ||
        (id.isValid() && (id == instance->getSuperInstanceId() || instance->getSubInstTable().count(id) > 0)))
        return;
    instance->preTouch();
    m_structRefs[slot] = id;
    // Both slots of an end affect the same set-back. Slots 0 and 2 belong to end 0, slots 1 and 3
    // to end 1.
    const ElementId setback = slot % 2 == 0 ? INSTANCE_STRUCT_SETBACK0_PARAM : INSTANCE_STRUCT_SETBACK1_PARAM;
    instance->markAtomTouched(AtomType::Param, setback.getInt());
}

Err FamInstCurveDriver::structRefContains(ElementId id, int* end) const {
    for (int i = 0; i < 2; ++i) {
        if (m_structRefs[i] != id)
            continue;
        if (end)
            *end = i;
        return Err_Success;
    }
    return Err_NotFound;
}

// Accepts a slot or an end, and clears both slots of that end: 3 clears 1 and 3, just as 1 does.
// It marks no atoms, but tells through `changed` whether there was anything to remove.
Err FamInstCurveDriver::structDetachEnd(int slotOrEnd, bool* changed) {
    *changed = false;
    if (!A_ASSERT(slotOrEnd >= 0 && slotOrEnd < 4))
        return Err_InvalidInput;
    for (const int slot : {slotOrEnd % 2, slotOrEnd % 2 + 2})
        if (m_structRefs[slot].isValid()) {
            *changed = true;
            preTouchElement();
            m_structRefs[slot] = ElementId();
        }
    return Err_Success;
}

// An invalid end gives two invalid ids, so hasCarrier returns false for it without a check of its
// own.
std::array<ElementId, 2> FamInstCurveDriver::getCarriers(int end) const {
    if (!isEnd(end))
        return {};
    const auto [first, second] = getCarrierSlots(end);
    return {m_structRefs[first], m_structRefs[second]};
}

bool FamInstCurveDriver::hasCarrier(int end) const {
    const auto [first, second] = getCarriers(end);
    return first.isValid() || second.isValid();
}

bool FamInstCurveDriver::isCarriedBy(ElementId id, int end) const {
    const auto [first, second] = getCarriers(end);
    return first == id || second == id;
}

// Appends to the list without clearing it: first the carriers, then what the base class finds. An
// invalid end leaves the list as it was.
Err FamInstCurveDriver::getReferencedElements(int end, Arr<ElementId>& ids) const {
    if (end != 0 && end != 1)
        return Err_InvalidInput;
    for (const ElementId carrier : getCarriers(end))
        if (carrier.isValid())
            ids.append(carrier);
    return StructCurveDriverBase::getReferencedElements(end, ids);
}

// A carrier counts as a join whatever `structRefsOnly` says; the flag only matters to the base
// class.
bool FamInstCurveDriver::isStructJoinedAtEnd(const FamilyInstance* inst, int end, bool structRefsOnly) const {
    return isEnd(end) && (hasCarrier(end) || StructCurveDriverBase::isStructJoinedAtEnd(inst, end, structRefsOnly));
}

void FamInstCurveDriver::clearAttachmentData(FamilyInstance* inst, int end) {
    m_attachmentData.setLevelReference(inst, end, ElementId(), true);
    m_attachmentData.setAttachmentDistance(inst, end, 0.0, true);
}

// ---- The face that cuts off an end

const Pick* FamInstCurveDriver::getEndRef(int end) const { return isEndOrWarn(end) ? &m_endRefPicks[end] : nullptr; }

// The type of the picked instance is stored next to the pick. If the pick is null or its element
// isn't a family instance, the former type id stays; removeEndRef is what clears both.
void FamInstCurveDriver::setEndRef(FamilyInstance* instance, int end, const Pick& pick) {
    if (!instance || !isEndOrWarn(end))
        return;
    instance->preTouch();
    m_endRefPicks[end] = pick;
    const ADocument* doc = instance->getDocument();
    if (const auto* other = doc && !pick.isNull() ? doc->getElementAs<FamilyInstance>(pick.getElemId()) : nullptr)
        m_endRefTypeId[end] = other->getTypeId();
    instance->markAtomTouched(AtomType::EndReference, end);
}

// Changes the type id without touching the pick. An equal id returns early, so the atom of the end
// reference isn't marked without need.
void FamInstCurveDriver::setEndRefTypeId(int end, ElementId typeId) {
    if (!isEndOrWarn(end) || m_endRefTypeId[end] == typeId)
        return;
    preTouchElement();
    m_endRefTypeId[end] = typeId;
    if (Element* element = getElement_())
        element->markAtomTouched(AtomType::EndReference, end);
}

// The pick decides whether there is something to remove. The element may be missing when the atom
// is to be marked, hence the test.
void FamInstCurveDriver::removeEndRef(int end) {
    if (!isEndOrWarn(end) || m_endRefPicks[end].isNull())
        return;
    preTouchElement();
    m_endRefPicks[end].clear();
    m_endRefTypeId[end] = ElementId();
    if (Element* element = getElement_())
        element->markAtomTouched(AtomType::EndReference, end);
}

// Ignores an invalid end, whereas getAddCutback reads end 0 in that case.
void FamInstCurveDriver::initAddCutback(int end, bool addsCutback) {
    if (end != 0 && end != 1) {
        A_WARN("Invalid parameter value");
        return;
    }
    if (m_bAddCutback[end] == addsCutback)
        return;
    preTouchElement();
    m_bAddCutback[end] = addsCutback;
}

// ---- Position of the member relative to the curve

Err FamInstCurveDriver::setBeamHJustification(FamilyInstance* instance, BeamHJustification::Enum justification) {
    // Setting the same value must not mark atoms, as that would make the member look changed.
    if (m_hJustification == justification)
        return Err_Success;
    instance->preTouch();
    // The insertion offsets follow from the justification, so their parameter is marked along with
    // that of the justification itself.
    markParamTouched(instance, INSTANCE_STRUCT_INSERTION_PARAM);
    markParamTouched(instance, BEAM_H_JUSTIFICATION);
    touchWholeCurveAtoms(instance);
    m_hJustification = justification;
    return Err_Success;
}

// Works like the horizontal setter, but marks the vertical parameter. Both mark the atoms of the
// whole curve, since the member shifts along its full length.
Err FamInstCurveDriver::setBeamVJustification(FamilyInstance* instance, BeamVJustification::Enum justification) {
    if (m_vJustification == justification)
        return Err_Success;
    instance->preTouch();
    markParamTouched(instance, INSTANCE_STRUCT_INSERTION_PARAM);
    markParamTouched(instance, BEAM_V_JUSTIFICATION);
    touchWholeCurveAtoms(instance);
    m_vJustification = justification;
    return Err_Success;
}

Err FamInstCurveDriver::setBeamOrientation(FamilyInstance* instance, BeamOrientation::Enum orientation) {
    // This comes before the comparison, so a curved beam gets Err_NotApplicable even for the value
    // it already has.
    if (isCurvedBeam(instance))
        return Err_NotApplicable;
    if (m_orientation == orientation)
        return Err_Success;
    instance->preTouch();
    markParamTouched(instance, STRUCTURAL_BEAM_ORIENTATION);
    m_orientation = orientation;
    touchWholeCurveAtoms(instance);
    return Err_Success;
}

// Marks no atoms and doesn't compare with the old value, so the instance is pre-touched on every
// call.
void FamInstCurveDriver::setVersion(FamilyInstance* instance, int version) {
    instance->preTouch();
    m_version = version;
}

// Each end has a parameter of its own, and only that of the changed end is marked. The curve atoms
// stay unmarked, unlike in the justification setters.
Err FamInstCurveDriver::setSupport(FamilyInstance* instance, int end, int support) {
    if (!A_ASSERT(end == 0 || end == 1))
        return Err_InvalidInput;
    if (m_support[end] == support)
        return Err_Success;
    instance->preTouch();
    m_support[end] = support;
    markParamTouched(instance, end == 0 ? STRUCTURAL_BEAM_START_SUPPORT : STRUCTURAL_BEAM_END_SUPPORT);
    return Err_Success;
}
