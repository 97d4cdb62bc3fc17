#define A_SOURCE "Elem\\FamInstStructAttachment"
#include "CurveDrivers/FamInstStructuralAttachment.h"

#include "Instances/FamilyInstance.h"
#include "Ostrel/ADDTable.h"
#include "Ostrel/DbgWarn.h"
#include "TovelDB/Document/AtomType.h"
#include "TovelDB/Document/BuiltInIds.h"

A_CLASS_DEF(FamInstStructuralAttachment, CellInterface, A_CREATE)
A_FIELDS(FamInstStructuralAttachment, 1, A_F(m_attachmentRatio), A_F(m_attachmentDistance),
         A_F(m_endOfReferencedElement), A_F(m_attachmentType), A_F(m_levelReferenceId))
A_CLASS_DEF(ColumnStructuralAttachment, FamInstStructuralAttachment, A_CREATE)
A_FIELDS(ColumnStructuralAttachment, 2, A_F(m_attachOffset), A_F(m_justification), A_F(m_columnCutStyle),
         A_F(m_geometryAlignment))

int FamInstStructuralAttachment::checkEnd(int end) { return A_ASSERT(end == 0 || end == 1) ? end : 0; }

// ---- Changes ---------------------------------------------------------------------------------------------------------

Err FamInstStructuralAttachment::setAttachmentDistance(FamilyInstance* instance, int end, double distance, bool mark) {
    if (!A_ASSERT(end == 0 || end == 1) || !std::isfinite(distance))
        return Err_InvalidInput;
    if (almostEqual(m_attachmentDistance[end], distance))
        return Err_Success;
    instance->preTouch();
    if (mark)
        instance->markAtomTouched(AtomType::Param, getAttachmentDistanceParam(instance, end));
    m_attachmentDistance[end] = distance;
    return Err_Success;
}

Err FamInstStructuralAttachment::setEndOfReferencedElement(FamilyInstance* instance, int end, int referencedEnd,
                                                           bool mark) {
    if (!A_ASSERT(end == 0 || end == 1) || referencedEnd < -1 || referencedEnd > 1)
        return Err_InvalidInput;
    if (m_endOfReferencedElement[end] == referencedEnd)
        return Err_Success;
    instance->preTouch();
    if (mark)
        instance->markAtomTouched(AtomType::Param, getAttachmentEndParam(instance, end));
    m_endOfReferencedElement[end] = referencedEnd;
    return Err_Success;
}

Err FamInstStructuralAttachment::setLevelReference(FamilyInstance* instance, int end, ElementId level, bool mark) {
    if (!A_ASSERT(end == 0 || end == 1))
        return Err_InvalidInput;
    if (m_levelReferenceId[end] == level)
        return Err_Success;
    instance->preTouch();
    if (mark)
        instance->markAtomTouched(AtomType::Param, getAttachmentLevelParam(instance, end));
    m_levelReferenceId[end] = level;
    return Err_Success;
}

// ---- Parameters ------------------------------------------------------------------------------------------------------

namespace {

// For columns, beams and all others, each at both ends.
enum Kind { Column, Beam, Other };
using Params = ElementId[3][2];

constexpr Params s_types = {{STRUCTURAL_ATTACHMENT_BASE_TYPE, STRUCTURAL_ATTACHMENT_TOP_TYPE},
                            {STRUCTURAL_BEAM_START_ATTACHMENT_TYPE, STRUCTURAL_BEAM_END_ATTACHMENT_TYPE},
                            {STRUCTURAL_ATTACHMENT_START_TYPE, STRUCTURAL_ATTACHMENT_END_TYPE}};
constexpr Params s_distances = {{STRUCTURAL_ATTACHMENT_BASE_DISTANCE, STRUCTURAL_ATTACHMENT_TOP_DISTANCE},
                                {STRUCTURAL_BEAM_START_ATTACHMENT_DISTANCE, STRUCTURAL_BEAM_END_ATTACHMENT_DISTANCE},
                                {STRUCTURAL_ATTACHMENT_START_VALUE_DISTANCE, STRUCTURAL_ATTACHMENT_END_VALUE_DISTANCE}};
constexpr Params s_ratios = {{STRUCTURAL_ATTACHMENT_BASE_RATIO, STRUCTURAL_ATTACHMENT_TOP_RATIO},
                             {STRUCTURAL_ATTACHMENT_START_VALUE_RATIO, STRUCTURAL_ATTACHMENT_END_VALUE_RATIO},
                             {STRUCTURAL_ATTACHMENT_START_VALUE_RATIO, STRUCTURAL_ATTACHMENT_END_VALUE_RATIO}};
constexpr Params s_ends = {
    {STRUCTURAL_ATTACHMENT_BASE_REFERENCEDEND, STRUCTURAL_ATTACHMENT_TOP_REFERENCEDEND},
    {STRUCTURAL_BEAM_START_ATTACHMENT_REFCOLUMN_END, STRUCTURAL_BEAM_END_ATTACHMENT_REFCOLUMN_END},
    {STRUCTURAL_ATTACHMENT_START_REFELEMENT_END, STRUCTURAL_ATTACHMENT_END_REFELEMENT_END}};

ElementId choose(const Params& params, const FamilyInstance* instance, int end) {
    if (!A_ASSERT(instance))
        return ElementId();
    const Kind kind = instance->isCurveDrivenColumn()                        ? Column
                      : instance->getStructType() == StructuralType::Beam ? Beam
                                                                             : Other;
    return params[kind][end != 0];
}

}  // namespace

ElementId FamInstStructuralAttachment::getAttachmentTypeParam(const FamilyInstance* instance, int end) {
    return choose(s_types, instance, end);
}
ElementId FamInstStructuralAttachment::getAttachmentDistanceParam(const FamilyInstance* instance, int end) {
    return choose(s_distances, instance, end);
}
ElementId FamInstStructuralAttachment::getAttachmentRatioParam(const FamilyInstance* instance, int end) {
    return choose(s_ratios, instance, end);
}
ElementId FamInstStructuralAttachment::getAttachmentEndParam(const FamilyInstance* instance, int end) {
    return choose(s_ends, instance, end);
}
ElementId FamInstStructuralAttachment::getAttachmentLevelParam(const FamilyInstance*, int end) {
    return end == 0 ? STRUCTURAL_ATTACHMENT_START_LEVEL_REFERENCE : STRUCTURAL_ATTACHMENT_END_LEVEL_REFERENCE;
}

void FamInstStructuralAttachment::getAttachmentParamsMappedToAtomStructuralAttachment(const FamilyInstance* instance,
                                                                                      int end,
                                                                                      Arr<ElementId>& params) {
    for (auto getParam : {&getAttachmentTypeParam, &getAttachmentDistanceParam, &getAttachmentRatioParam,
                          &getAttachmentEndParam, &getAttachmentLevelParam})
        params.append(getParam(instance, end));
}

void FamInstStructuralAttachment::getAllAtoms(const Element* element, Arr<Atom>* atoms) const {
    for (const int type : {AtomType::StructEndAttachment, AtomType::StructEndAttachmentType})
        for (int end = 0; end < 2; ++end)
            atoms->append(Atom(type, element->getId(), end));
}
