// Gives family instances and sketch curves one interface for positions that are kept as offsets.
// The constructor finds out which of the two an element is, and the methods pass the call on to it
// or do nothing. After elements have changed, the static `updateOffsetPosition` wraps each one in
// turn and renews the stored distances of those that use them.
#define A_SOURCE "Elem\\FamInstUtil"
#include "Placement/FamilyInstanceCurveElemOffsetHelper.h"

#include "Instances/FamilyInstance.h"
#include "Kernova/Sketches/CurveElem.h"
#include "Module/DLLAccess_TarnholdImpl.h"
#include "Ostrel/DbgWarn.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Parameters/ParameterValue.h"

// At most one pointer is expected to be set. For null or any other kind of element both are null,
// and `ptr` returns null.
FamilyInstanceCurveElemOffsetHelper::FamilyInstanceCurveElemOffsetHelper(Element* element)
    : m_instance(asKindOf<FamilyInstance>(element)), m_curve(asKindOf<CurveElem>(element)) {}

Element* FamilyInstanceCurveElemOffsetHelper::ptr() const {
    return m_curve ? static_cast<Element*>(m_curve) : m_instance;
}

bool FamilyInstanceCurveElemOffsetHelper::isSlantedColumn() const {
    return m_instance && m_instance->isCurveDrivenColumn();
}

bool FamilyInstanceCurveElemOffsetHelper::getUseOffsetPos() const {
    if (!ptr())
        A_WARN("No element");
    return m_instance ? m_instance->useOffsetPos() : m_curve && m_curve->usesOffsetPos();
}

void FamilyInstanceCurveElemOffsetHelper::setUseOffsetPos(bool use) {
    if (m_instance)
        m_instance->setUseOffsetPos(use);
    else if (m_curve)
        m_curve->setUseOffsetPos(use);
}

// Lines don't store distances; they stay where they were drawn.
void FamilyInstanceCurveElemOffsetHelper::clearOffsetPos() {
    if (m_instance)
        m_instance->clearOffsetPos();
}
void FamilyInstanceCurveElemOffsetHelper::updateOffsetPos(ADocument* doc) {
    if (m_instance)
        m_instance->updateOffsetPos(doc, false, nullptr);
}

static ElementId getGridParam(bool top) { return top ? INSTANCE_MOVE_TOP_WITH_GRIDS : INSTANCE_MOVE_BASE_WITH_GRIDS; }

bool FamilyInstanceCurveElemOffsetHelper::getMoveWithGrids(bool top) const {
    if (!m_instance || !m_instance->isSlantedColumn())
        return false;
    const Owner<ParameterValue> value = m_instance->getParameterValue(getGridParam(top));
    // A missing parameter or one that isn't an integer counts as not moving with the grids.
    return value && value->isInteger() && value->asInteger() != 0;
}

void FamilyInstanceCurveElemOffsetHelper::setMoveWithGrids(bool top, bool moves) {
    const IntegerParameterValue value(moves);
    if (m_instance)
        m_instance->setParameterValue(getGridParam(top), &value);
}

void FamilyInstanceCurveElemOffsetHelper::updateOffsetPosition(ADocument* doc, const kvo::Set<ElementId>* ids) {
    for (ElementId id : *ids) {
        FamilyInstanceCurveElemOffsetHelper helper(doc->getElement(id));
        // `ptr` is tested first, because `getUseOffsetPos` warns if there is no element.
        if (!helper.ptr() || !helper.getUseOffsetPos())
            continue;
        // The old distances are dropped first, so that the new ones are taken from the current
        // position.
        helper.clearOffsetPos();
        helper.updateOffsetPos(doc);
    }
}

void DLLAccess_TarnholdImpl::updateOffsetPosition(ADocument* doc, const kvo::Set<ElementId>* ids) {
    FamilyInstanceCurveElemOffsetHelper::updateOffsetPosition(doc, ids);
}
