// Keeps the cutout steps of hosts in line with the instances that cut them.
// makeHosts2CutConsistent first removes steps that no longer apply from the given elements, then
// lets a CutAdder walk through the instance and its parts and add what is missing.
// followNewCutsOfType does the same walk as a trial and, if a step is missing, schedules the real
// one for later. Steps for hosts that follow from the type and steps for hosts chosen by the user
// are kept apart throughout. The last functions look up the walls paired with an architectural
// column.
#define A_SOURCE "Elem\\FamInstUtil"
#include "Hosting/InstanceCuts.h"

#include "Family/Family.h"
#include "Instances/FamilyInstance.h"
#include "Instances/InstanceKinds.h"
#include "Kernova/Instances/CopyGeomToInstGStep.h"
#include "Ostrel/DbgWarn.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/AtomType.h"
#include "TovelDB/Helpers/HostHelper.h"
#include "TovelDB/Regeneration/GeomStepList.h"
#include "TovelDB/Transactions/CallLater.h"
#include "Types/FamilySymbol.h"
#include "Wallix/CutPairGStep.h"
#include "Wallix/HostObjAttr.h"
#include "Wallix/VWall.h"
#include "Wallix/WallCutoutGStep.h"

#include <set>

namespace {

// Returns whether the step was missing. `isTrial`: don't add it.
bool addWallCutoutStepIfNeeded(Element* host, const FamilyInstance* instance, bool chosenByUser, bool isTrial) {
    // canBeCutBy may replace `targetId`, so the step is looked up and added on the target, which
    // needn't be `host`.
    const Owner<HostHelper> helper = HostHelper::createHelper(host);
    ElementId targetId = host->getId();
    bool allLevels = false;
    if (!helper || !helper->canBeCutBy(false, false, false, instance, &targetId, &allLevels))
        return false;
    Element* target = host->getDocument()->getElement(targetId);
    if (!target ||
        WallCutoutGStepBase::findWallCutoutGStepBase(target, instance->getId(), nullptr, !chosenByUser, chosenByUser))
        return false;
    // Has to stay after all tests and before the first change, so that a trial gives the same
    // answer as a real run but leaves the document alone.
    if (isTrial)
        return true;
    if (allLevels)
        addCopyStepWithAllDetailLevelsOrPromoteExistingCopyStep(host, true);
    target->preTouch();
    target->getGeomStepsForWrite().addGStep(new WallCutoutGStep(target, instance->getId(), chosenByUser));
    if (instance->getDemolishedPhaseId().isValid())  // the opening is filled in when the insert is demolished
        target->markAtomTouched(AtomType::HostInfills);
    return true;
}

void removeStaleSteps(ADocument* doc, FamilyInstance* instance, ElementId id) {
    Element* element = doc->getElement(id);
    const Owner<HostHelper> helper = element ? HostHelper::createHelper(element) : Owner<HostHelper>();
    ElementId targetId;
    if (!helper || !helper->canBeCutBy(false, false, true, instance, &targetId))
        return;
    Element* target = doc->getElement(targetId);
    if (!target)
        return;
    // An element known only through a reference of the instance loses its step here as well.
    // Removal must therefore come before CutAdder, which puts the step back if a cut still uses
    // that reference.
    if (targetId != instance->getHostId2Cut() && !instance->getExtraHostIds().contains(targetId))
        WallCutoutGStepBase::remove(target, instance->getId(), true, false);
    // Judged separately, because an element can have both kinds of step for the same instance.
    if (!instance->getExplicitHostIds().contains(targetId))
        WallCutoutGStepBase::remove(target, instance->getId(), false, true);
}

// The reference numbers of the instance that are used by the cuts of its type, in descending order. -1 stands for a
// void that only cuts elements selected by the user.
std::set<int, std::greater<>> getCutReferences(const FamilySymbol& type) {
    // A set, so that several cuts with the same reference are handled once. The descending order
    // puts -1 last.
    std::set<int, std::greater<>> references;
    int reference = -1;
    for (int i = type.getNumComplexCuts() - 1; i >= 0; --i) {
        const Geometry* geometry = nullptr;
        type.getComplexCutInfo(i, &reference, &geometry, nullptr, nullptr, nullptr);
        if (geometry)
            references.insert(reference);
        else
            A_WARN("No geometry for complex cut");
    }
    for (int i = 0; i < type.getNumCuts(); ++i)
        if (type.getCut(i, nullptr, nullptr, &reference))
            references.insert(reference);
    return references;
}

// Adds the steps for all cuts of an instance. They all refer to the outermost instance.
class CutAdder {
public:
    // Meant for a single addForAll: neither the handled hosts nor the result is reset between
    // calls.
    CutAdder(ADocument* doc, const FamilyInstance* top, bool isTrial) : m_doc(doc), m_top(top), m_isTrial(isTrial) {}

    // Includes the parts of the instance. Returns whether a step was missing.
    bool addForAll() {
        Arr<const FamilyInstance*> parts;
        m_top->addAllInstances(nullptr, &parts);
        for (int i = parts.size() - 1; i >= 0; --i)
            addFor(*parts[i]);
        return m_wasMissing;
    }

private:
    void addFor(const FamilyInstance& part) {
        const FamilySymbol* type = part.getComputedSymbol();
        if (!type) {
            A_WARN("Where is the Family Symbol?");
            return;
        }
        // The first reference without an element falls back to the host to cut, once per part.
        // With references 3 and 1 that both lack an element, 3 takes the host and 1 only causes a
        // warning.
        bool hasUserChosenHost = false, hostTried = false;
        const std::set<int, std::greater<>> references = getCutReferences(*type);
        for (int reference : references) {
            if (reference == -1) {
                hasUserChosenHost = true;
                continue;
            }
            Element* element = m_doc->getElement(part.getRefId(reference));
            if (!element && !hostTried) {  // the family's host isn't a reference of the instance
                hostTried = true;
                element = m_doc->getElement(part.getHostId2Cut());
                // A work-plane-based part may sit on something that it can't cut, or on nothing,
                // so this is passed over without a warning.
                if (part.isWorkPlaneBasedInst() && !canInstanceCutHost(&part, element))
                    continue;
            }
            addImplicit(element);
        }
        // Extra hosts are taken from the outermost instance only; those of its parts are not read.
        if (&part == m_top)
            for (ElementId id : part.getExtraHostIds())
                addImplicit(m_doc->getElement(id));
        if (!hasUserChosenHost)
            return;
        // Doesn't consult `m_handled`, so an element that already has an implicit step can still
        // get one chosen by the user.
        for (ElementId id : part.getExplicitHostIds())
            if (Element* element = m_doc->getElement(id))
                m_wasMissing |= addWallCutoutStepIfNeeded(element, m_top, true, m_isTrial);
            else
                A_WARN_SEVERITY(5, "No host for cut");
    }
    // Parts often share a host, so each element is tried once. The result is combined with |=,
    // which still makes the call when an earlier step was missing; a short-circuiting || would
    // skip it.
    void addImplicit(Element* element) {
        if (!element)
            A_WARN_SEVERITY(5, "No host for cut");
        else if (m_handled.insert(element->getId()).second)
            m_wasMissing |= addWallCutoutStepIfNeeded(element, m_top, false, m_isTrial);
    }

    ADocument* m_doc;
    const FamilyInstance* m_top;
    bool m_isTrial;
    bool m_wasMissing = false;
    kvo::Set<ElementId> m_handled;
};

}  // namespace

// A nested instance is left to its outermost one, in whose name the steps are made. `elements`
// matters only for removal, which is skipped for in-place and ad hoc families and if there is no
// family.
Err makeHosts2CutConsistent(ADocument* doc, FamilyInstance* instance, const kvo::Set<ElementId>& elements,
                            bool removalOnly) {
    if (instance->getSuperInstanceId().isValid())
        return Err_Success;
    const FamilyBase* family = instance->getFamInstFamilyBase();
    if (family && !family->isInPlace() && !family->isAdHoc())
        for (ElementId id : elements)
            removeStaleSteps(doc, instance, id);
    if (removalOnly)
        return Err_Success;
    CutAdder(doc, instance, false).addForAll();
    return Err_Success;
}

namespace {

// Passes no elements, so this only adds steps.
Err addNewCuts(FamilyInstance* instance) { return makeHosts2CutConsistent(instance->getDocument(), instance, {}); }

}  // namespace

// Only schedules the change, and only if the trial finds a missing step, so an instance that is
// already consistent causes no later call.
void followNewCutsOfType(const FamilyInstance* instance) {
    ADocument* doc = instance->getDocument();
    if (!instance->getSuperInstanceId().isValid() && instance->getComputedSymbol() &&
        CutAdder(doc, instance, true).addForAll())
        callBeforeNextCall<addNewCuts>(*instance);
}

// False for a null host, which CutAdder relies on.
bool canInstanceCutHost(const FamilyInstance* instance, const Element* host) {
    const Owner<const HostHelper> helper = host ? HostHelper::createHelper(host) : Owner<const HostHelper>();
    return helper && helper->canBeCutBy(false, false, false, instance);
}

// ---- Columns in walls -------------------------------------------------------------------------------------------

void getWallIdsCutByColumn(const FamilyInstance* column, Arr<ElementId>* ids) {
    // Appends to `ids` without clearing it. Paired elements that aren't walls of this class are
    // left out.
    if (!isArchColumn(column))
        return;
    for (const CutPairGStep* step : CutPairGStep::getAllCutPairSteps(column))
        if (column->getDocument()->getElementAs<VWall>(step->getWithId()))
            ids->append(step->getWithId());
}

// Walls of the same type give the same pattern repeatedly, and a wall whose type isn't a
// HostObjAttr gives none, so the result can't be matched to the walls by index.
void getCutWallCoarseFillPatternIds(const FamilyInstance* column, Arr<ElementId>* ids) {
    Arr<ElementId> walls;
    getWallIdsCutByColumn(column, &walls);
    for (const ElementId id : walls) {
        const ADocument* doc = column->getDocument();
        // The wall can be used without a null check, because getWallIdsCutByColumn has just found
        // it in the same document.
        if (const auto* type = doc->getElementAs<HostObjAttr>(doc->getElement(id)->getTypeId()))
            ids->append(type->getCompoundStructure().getCoarseScaleFillPatternId_());
    }
}
