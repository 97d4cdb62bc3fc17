/*
 * Gives the default answers of an element to a regeneration, and the variant that families use.
 * Checks and appearance parents are forwarded to the element's cells, and the parents also to its
 * connectors. Geometry is taken from the finished graphics, from the type or from the state after
 * a step, depending on how far the caller wants to look. The family helper updates the driven
 * dimensions first and then calls the base class, both before and after a run. The filter lookup
 * goes by class, not by element.
 */
#include "TovelDB/Regeneration/RegenHelper.h"

#include "TovelDB/Connectors/ConnectorManager.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/CellWalk.h"
#include "TovelDB/Document/Element.h"
#include "TovelDB/Families/FamilyBase.h"
#include "TovelDB/Helpers/GroupHelper.h"
#include "TovelDB/Regeneration/ElemGeometry.h"
#include "TovelDB/Regeneration/ElementPropagationFilter.h"
#include "TovelDB/Regeneration/GeomRebuild.h"
#include "TovelDB/Regeneration/GeomStepList.h"
#include "TovelDB/Transactions/FailureMessage.h"

RegenHelper::~RegenHelper() = default;

// The atom plays no part by default: either all steps of an element are skipped or none, and a
// helper without an element skips nothing.
bool RegenHelper::shouldNotExecuteStep(const Atom&) const { return m_element && m_element->isDummy(); }

// An element held by a group refuses for all of its atoms; without an element, touching is
// allowed.
bool RegenHelper::allowAtomToBeTouched(const ADocument*, const Atom&, const CollectedAtoms&) const {
    return !m_element || !isHeldByGroup(*m_element);
}

void RegenHelper::addAppearanceParents(Arr<Atom>* parents) const {
    if (!m_element)
        return;
    visitCells(m_element->getCells(),
               [&](const CellInterface& cell) { cell.addAppearanceParents(m_element, parents); });
    if (const ConnectorManager* connectors = m_element->getConnectorManager())
        connectors->addAppearanceParents(m_element, parents);
}

Err RegenHelper::postRegenCheck(ADocument* doc, const kvo::Set<ElementId>& regenerated) {
    Err result = Err_Success;
    if (m_element)
        visitCells(m_element->getCells(), [&](CellInterface& cell) {
            // Keeps the first error but still checks the remaining cells. If three cells return
            // success, error A and error B, the result is A.
            if (Err err = cell.postRegenCheck_(doc, regenerated); err && !result)
                result = err;
        });
    return result;
}

Owner<FailureMessage> RegenHelper::getFailureMessageForCircularChain(const ControlledConstDocAccess&,
                                                                     const kvo::Set<ElementId>&, bool) const {
    return nullptr;
}

// The tolerance is set even though the result is an error, so a caller that ignores the result
// doesn't read an uninitialized value.
Err RegenHelper::getControlParamTolerance(double* tolerance) const {
    *tolerance = 0.0;
    return Err_NotApplicable;
}

bool RegenHelper::canTakeSnapshot() const { return m_element && m_element->hasGeomSteps(); }

Err RegenHelper::getElemGeometryData(GStepType::Enum stepType, OwnerArr<ElemGeometry>& geometries,
                                     Arr<const Face*>& faces, ElementId& typeId) const {
    // Both lists are emptied before anything can fail. On Err_NotFound they are empty and typeId
    // is unchanged; on success, faces is still empty, since nothing here fills it.
    geometries.clear();
    faces.clear();
    ElemGeometry::makeElemGeometries(m_element, &geometries, stepType);
    if (geometries.empty())
        return Err_NotFound;
    typeId = m_element->getTypeId();
    return Err_Success;
}

// The element's graphics are only updated by its finish. Until then, the results of its geometry steps are available
// from the snapshots; an instance without its own solids uses those of its type at the current position.
bool RegenHelper::getGRepAndTrfFromElementForElemGeometryData(const GRep** grep, Trf* trf,
                                                              GStepType::Enum stepType) const {
    if (!grep || !m_element)
        return false;
    *grep = m_element->getGRep();
    // A step type of zero asks for the finished graphics, which are already set.
    if (stepType) {
        const ADocument* doc = m_element->getDocument();
        const bool hasOwnSolids =
            m_element->hasGeomSteps() && m_element->getGeomSteps().getGList(GStepType::Element).size() > 0;
        const Element* type = !hasOwnSolids && doc ? doc->getElement(m_element->getGeomRefSymbolId()) : nullptr;
        // The transform is requested only here, together with the type's graphics. On the other
        // paths, the caller's value of trf stays as it was.
        if (type && m_element->getInstanceTrf(trf))
            *grep = type->getGRep();
        else if (const GRep* state = GeomRebuild::getStateAfter(*m_element, stepType))
            *grep = state;
    }
    return *grep != nullptr;
}

// ---- Families ----------------------------------------------------------------------------------------------------

FamilyBaseRegenHelper::FamilyBaseRegenHelper(FamilyBase* family) : RegenHelper(family), m_family(family) {}

Err FamilyBaseRegenHelper::preRegenUpdate(ADocument* doc) {
    // The dimensions come first, so the base class update already finds them up to date. The
    // result is that of the base class alone.
    m_family->preRegenUpdateDrivenDims();
    return RegenHelper::preRegenUpdate(doc);
}

void FamilyBaseRegenHelper::postRegenUpdate(ADocument* doc, const kvo::Set<ElementId>& regenerated) {
    m_family->postRegenUpdateDrivenDims();
    RegenHelper::postRegenUpdate(doc, regenerated);
}

// ---- Filters -----------------------------------------------------------------------------------------------------

ElementPropagationFilter::ElementPropagationFilter(const ARuntimeClass* elementClass)
    : PropagationFilter(elementClass) {}
ElementPropagationFilter::~ElementPropagationFilter() = default;

// The result can be null for a class without a filter, so getFollowers tests it before use.
const ElementPropagationFilter* ElementPropagationFilter::find(const ARuntimeClass* elementClass) {
    return DetachedVirtualSlot::find<ElementPropagationFilter>(elementClass);
}
