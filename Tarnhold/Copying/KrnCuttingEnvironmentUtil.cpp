#include "Copying/KrnCuttingEnvironmentUtil.h"

#include "Annora/IndependentTag.h"
#include "Copying/InsertCuttingHelperData.h"
#include "Formex/Plane.h"
#include "Gathra/DLLAccess_Gathra.h"
#include "Instances/FamilyInstance.h"
#include "Kernova/DLLAccess_Kernova.h"
#include "Kernova/Datums/ElementEvaluator.h"
#include "Kernova/Datums/Level.h"
#include "Kernova/Datums/Ref.h"
#include "Kernova/Datums/SketchPlane.h"
#include "Kernova/Datums/WorkPlaneInterface.h"
#include "Kernova/Dimensions/ArcLengthDim.h"
#include "Module/DLLAccess_TarnholdImpl.h"
#include "Ostrel/ADumpContext.h"
#include "Pictal/GCurve.h"
#include "Replico/DLLAccess_Replico.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Helpers/GroupHelper.h"
#include "TovelDB/Helpers/PlaneValidator.h"
#include "TovelDB/Helpers/SketchHelper.h"
#include "TovelDB/Search/DebugTexts.h"
#include "Types/FamilySymbol.h"
#include "Wallix/VWall.h"

#include <algorithm>
#include <cmath>

namespace {

using IdSet = kvo::Set<ElementId>;

bool isGroup(const Element* element) {
    const DLLAccess_Gathra& groups = DLLAccess_Gathra::getInstance();
    return groups.isGroupElement(element);
}
bool isArray(const Element* element) {
    const DLLAccess_Replico& arrays = DLLAccess_Replico::getInstance();
    return arrays.isArray(element);
}

// ---- Inserts -----------------------------------------------------------------------------------------------------

// The only host among the parents of the inserts. There may also be one level.
const Element* findOnlyHost(const InsertDataAccessToElemsInADocOrCutting& access, IdSet* notCopied) {
    const Element* host = nullptr;
    const Element* level = nullptr;
    for (const ElementId id : access.getTotalParentIds()) {
        if (!access.haveCopyOfElement(id)) {
            notCopied->insert(id);
            continue;
        }
        const Element* parent = access.getElement(id);
        const bool isLevel = asKindOf<const Level>(parent);
        const Element*& only = isLevel ? level : host;
        if (!parent || only || (!isLevel && !access.isHosting(parent)))
            return nullptr;
        only = parent;
    }
    return host;
}

bool measuresOneOf(const DimWithSegRefs& dimension, const IdSet& ids) {
    ElementEvaluator evaluator(&dimension);
    const Arr<WitnessRefInfo> refs = dimension.getWitnessRefs(evaluator);
    return std::any_of(refs.begin(), refs.end(), [&](const WitnessRefInfo& ref) {
        return ref.getRefPtr() && ids.count(ref.getRefPtr()->getElementId());
    });
}

// Whether the element may be copied together with inserts.
bool isCompanion(const Element* element, const IdSet& parents) {
    if (isGroup(element) || isArray(element))
        return true;
    if (const auto* dimension = asKindOf<const DimWithSegRefs>(element))
        return !asKindOf<const ArcLengthDim>(element) && !measuresOneOf(*dimension, parents);
    return asKindOf<const IndependentTag>(element) != nullptr;
}

}  // namespace

bool KrnCuttingEnvironmentUtil::cutAsInsert(const InsertDataAccessToElemsInADocOrCutting& access,
                                            CuttingEnvOptionsOut*) {
    IdSet notCopied;
    const Element* host = findOnlyHost(access, &notCopied);
    if (!host)
        return false;
    int kind = -1;
    for (const ElementId id : access.getElementIds()) {
        if (access.getCutParentIds().count(id))
            continue;
        const Element* element = access.getElement(id);
        const auto* insert = asKindOf<const FamilyInstance>(element);
        if (!insert) {
            if (!isCompanion(element, access.getCutParentIds()))
                return false;
            continue;
        }
        const auto* type = asKindOf<const FamilySymbol>(access.getElement(insert->getComputedSymbolId()));
        const int own = type ? type->getFamilyHostType(0) : -1;
        if (insert->getHostId() != host->getId() || own == FamHost::None || own == FamHost::WorkPlane ||
            (kind != -1 && own != kind))
            return false;
        kind = own;
    }
    if (kind == -1)
        return false;
    if (dbgPaste(false) && !notCopied.empty()) {
        dbgOut(dbgPasteOutputCode()).printf("*** CP: cutAsInsert: unCOPIED parents ");
        dumpElementIds(dbgOut(dbgPasteOutputCode()), ControlledConstDocAccess(access.getADocument()), notCopied);
    }
    return true;
}

bool KrnCuttingEnvironmentUtil::cutAsInsert(const ADocument* doc, const ElementCutting* cutting,
                                            CuttingEnvOptionsOut* messages) {
    return cutAsInsert(InsertDataAccessToElemsInADocOrCutting(doc, cutting), messages);
}

// ---- Work planes -------------------------------------------------------------------------------------------------

namespace {

// Expands groups, each of them once, even if they contain each other.
void expandGroups(const ADocument& doc, const Arr<ElementId>& selection, Arr<ElementId>* groups,
                  Arr<ElementId>* candidates, IdSet* members) {
    IdSet seen(selection.begin(), selection.end());
    for (IdSet toAsk = seen; !toAsk.empty();) {
        IdSet inside;
        for (const ElementId id : toAsk) {
            const Element* element = doc.getElement(id);
            const GroupHelper* helper = isGroup(element) ? element->getGroupHelper() : nullptr;
            (isGroup(element) ? groups : candidates)->push_back(id);
            if (helper)
                helper->insertMemberIds(&inside);
        }
        members->insert(inside.begin(), inside.end());
        std::erase_if(inside, [&](ElementId id) { return !seen.insert(id).second; });
        toAsk = inside;
    }
}

// Whether all elements are in the plane of the first one. Sketch planes, and planes without an element, never match.
class SamePlaneTest {
public:
    explicit SamePlaneTest(const ADocument* doc) : m_doc(doc) {}
    bool operator()(ElementId id) {
        const Element* element = m_doc->getElement(id);
        const SketchHelper* helper = element ? element->getSketchHelper() : nullptr;
        ElementId planeId;
        Owner<Plane> plane;
        if (!helper || !helper->hasOrCanHaveWorkPlaneParam(&planeId, &plane, true))
            return false;
        const DLLAccess_Kernova& essentials = DLLAccess_Kernova::getInstance();
        if (essentials.isBoundToView(element, true, 0))
            return false;
        if (!planeId.isValid())
            return plane && isSame(std::move(plane));
        const auto* sketchPlane = m_doc->getElementAs<SketchPlane>(planeId);
        if (!sketchPlane || m_plane)
            return false;
        if (!m_sketchPlane)
            m_sketchPlane = sketchPlane;
        return sketchPlanesAreSame(sketchPlane, m_sketchPlane, 1);
    }

private:
    bool isSame(Owner<Plane> plane) {
        if (m_sketchPlane)
            return false;
        if (!m_plane) {
            m_plane = std::move(plane);
            return true;
        }
        return vecsAreParallelExact(plane->getNorm(), m_plane->getNorm()) == 1 &&
               std::fabs(vecDot(m_plane->getOrigin() - plane->getOrigin(), plane->getNorm())) <= kVecTolerance;
    }

    const ADocument* m_doc;
    const SketchPlane* m_sketchPlane = nullptr;
    Owner<Plane> m_plane;
};

}  // namespace

bool KrnCuttingEnvironmentUtil::canRehostWorkPlaneBasedElements(ADocument* doc, const Arr<ElementId>& ids,
                                                                Arr<ElementId>* selection, Arr<ElementId>* groups,
                                                                Arr<ElementId>* candidates, IdSet* members) {
    Arr<ElementId> ownSelection, ownGroups, ownCandidates;
    IdSet ownMembers;
    selection = selection ? selection : &ownSelection;
    candidates = candidates ? candidates : &ownCandidates;
    *selection = filterSelectionForDependentElems(doc, ids);
    if (selection->empty() || allowSketchPlaneChange(doc, *selection, nullptr))
        return false;
    expandGroups(*doc, *selection, groups ? groups : &ownGroups, candidates, members ? members : &ownMembers);
    *candidates = filterSelectionForDependentElems(doc, *candidates);
    SamePlaneTest liesInPlane(doc);
    return std::all_of(candidates->begin(), candidates->end(), [&](ElementId id) { return liesInPlane(id); });
}

bool DLLAccess_TarnholdImpl::canRehostWorkPlaneBasedElements(ADocument* doc, const Arr<ElementId>& ids) {
    return KrnCuttingEnvironmentUtil::canRehostWorkPlaneBasedElements(doc, ids);
}

Err KrnCuttingEnvironmentUtil::allowSketchPlaneChange(ADocument* doc, const Arr<ElementId>& ids,
                                                      Owner<PlaneValidator>* validator) {
    Owner<PlaneValidator> own;
    validator = validator ? validator : &own;
    bool all = false, allowed = false;
    const Err err = WorkPlaneInterface::getAllowSketchPlaneChangeInfo(doc, nullptr, IdSet(ids.begin(), ids.end()), &all,
                                                                      &allowed, true, validator, false);
    const bool isAnswered = !err || err == Err_WorkPlaneAllowed;
    return isAnswered && allowed && *validator && (*validator)->validForRehost() ? Err_Success : Err_Failure;
}

Arr<ElementId> KrnCuttingEnvironmentUtil::filterSelectionForDependentElems(const ControlledDocAccess& doc,
                                                                           const Arr<ElementId>& ids) {
    IdSet models;
    for (const ElementId id : ids)
        if (const Element* element = doc->getElement(id))
            models.insert(element->getAnalyticalModelId());
    models.erase(ElementId());
    Arr<ElementId> others;
    std::copy_if(ids.begin(), ids.end(), std::back_inserter(others), [&](ElementId id) { return !models.count(id); });
    return others;
}

void KrnCuttingEnvironmentUtil::getTrfAtParam(Trf& trf, const Element* host, double param, const double* origin) {
    XYZ along(1, 0, 0);
    const XYZ up(0, 0, 1);
    const auto* wall = asKindOf<const VWall>(host);
    if (wall && wall->getCurve_())
        along = wall->getCurve_()->getTangent(param, false);
    trf = Trf(along, vecCross(up, along), up, origin ? XYZ(origin) : XYZ());
}
