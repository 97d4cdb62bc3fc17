// A pasted instance looks for what it stood on: its placeholders give way to elements of the target.
#define A_SOURCE "Elem\\FamInstHelpers\\FamInstPasteHelper"
#include "Copying/FamInstPasteHelper.h"
#include "Copying/SiteHosts.h"
#include "Family/Family.h"
#include "Hosting/HostCheckSteps.h"
#include "Hosting/HostRay.h"
#include "Hosting/InstanceCuts.h"
#include "Instances/FamilyInstance.h"
#include "Instances/InstanceKinds.h"
#include "Kernova/Datums/SketchPlane.h"
#include "Kernova/Instances/FamInstUserData.h"
#include "Ostrel/DbgWarn.h"
#include "Ostrel/Outline.h"
#include "Pictal/GLine.h"
#include "Terrane/DLLAccess_Terrane.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/AtomType.h"
#include "TovelDB/Document/ElementTable.h"
#include "TovelDB/Pasting/FindNewHostArgs.h"
#include "TovelDB/Transactions/FailureIds.h"
#include "TovelDB/Transactions/FailureMessage.h"
#include "TovelDB/Transactions/FailureResolution.h"
#include "Types/FamilySymbol.h"
#include "Wallix/InsertHosts.h"
#include "Wallix/SketchedHost.h"
#include "Wallix/VWall.h"

#include <cmath>

const FamilyInstance* FamilyInstancePasteHelper::getSource(const ADocument* doc, const FindNewHostArgs& args) const {
    const FindNewHostArgs::IdMap* originals = args.getPastedToOriginalMap(doc);
    const ElementId* id = originals ? kvo::find(*originals, m_instance->getId()) : nullptr;
    return id ? doc->getElementAs<FamilyInstance>(*id) : nullptr;
}

Err FamilyInstancePasteHelper::replaceDummyParents(ADocument* doc, const kvo::Set<ElementId>& dummies,
                                                   FindNewHostArgs* args) {
    if (FamInstUserData* data = m_instance->getFamInstUserData())
        data->findNewHostForElementForPasteHelper(doc, dummies, args, {m_instance, data});
    if (m_instance->shouldHaveAssocSketchPlane() && !m_instance->getCurveDriver()) {
        const ElementId plane = m_instance->getAssocSketchPlaneId();
        if (!plane.isValid())
            A_WARN("Invalid instance sketch plane id");
        else if (const ElementId mapped = args->getMappedId(plane); mapped.isValid())
            setSketchPlaneParentId(mapped);
        return Err_Success;
    }
    const FamilyInstance* source = getSource(doc, *args);
    if (source && m_instance->getScheduleOnlyLevelId().isValid() &&
        !doc->getElement(m_instance->getScheduleOnlyLevelId()))
        m_instance->setScheduleOnlyLevelId(source->getScheduleOnlyLevelId());

    if (m_instance->getHostElem()) {
        if (dummies.count(m_instance->getHostId()))
            findHost(doc, args);
        return Err_Success;
    }
    const ElementId freeHost = m_instance->getFreeFamilyHostId();
    if (isFreeFamilySymbolElement(m_instance->getComputedSymbol()) && freeHost.isValid() && dummies.count(freeHost)) {
        if (m_instance->isWorkPlaneBasedInst())
            findWorkPlane(doc, args);
        else
            findFreeHost(doc, args);
    } else if (m_instance->isWorkPlaneBasedInst() && source) {
        findFace(doc, *source);
    }
    return Err_Success;
}

void FamilyInstancePasteHelper::reportLost(ADocument* doc, FindNewHostArgs* args) {
    const bool isError = m_instance->getGroupId().isValid() && args->modifyElementsIfNoHostFound();
    Owner<FailureMessage> message(
        new FailureMessage(isError ? FamilyFailures::CantPlaceInsertsError : FamilyFailures::CantPlaceInsertsWarning));
    message->setRefsToShow(m_instance->getId());
    if (isError)
        message->addResolution(FailureResolutionType::DeleteElements, new DeleteElements(m_instance->getId()));
    if (isError)
        doc->postError(std::move(message));
    else
        doc->postFailure(std::move(message));
    args->setFailedToFindNewHost();
}

// ---- What stands freely ---------------------------------------------------------------------------------------------

void FamilyInstancePasteHelper::findFreeHost(ADocument* doc, FindNewHostArgs* args) {
    Outline box;
    if (!m_instance->getGRep() || !m_instance->getBBox(&box)) {
        A_WARN(m_instance->getGRep() ? "No BBox" : "No GRep");
        return;
    }
    const GLine upright = GLine::unbounded(box.getCenter(), {0, 0, 1});
    const ElementId old = m_instance->getFreeFamilyHostId();
    const Element* dummy = doc->getElement(old);
    if (!dummy) {
        A_WARN("Dummy gone!");
        return;
    }
    const RefIterTest* mayRefer = args->getRefIterTest(true);
    const auto findHeight = [&](const Element* host, double* height) {
        XYZ hit, normal;
        if (!host || !mayRefer->testId(doc, host->getId()) || !intersectHostWithRay(host, upright, &hit, &normal))
            return false;
        *height = hit.z;
        return true;
    };
    const auto take = [&](ElementId host) {
        m_instance->setFreeFamilyHostId(host);
        updateElevationAfterPaste(doc, m_instance, host, args);
        m_instance->markAtomTouched(AtomType::InstanceTransform);
    };
    double height = 0.0;
    if (const Element* mapped = doc->getElement(args->getMappedId(old)); findHeight(mapped, &height))
        return take(mapped->getId());
    const DLLAccess_Terrane* site = DLLAccess_Terrane::getInstance();
    if (site && site->isSurface(dummy)) {
        ElementId found;
        if (findSiteHostUnderPoint(doc, m_instance->getId(), box.getCenter().x, box.getCenter().y, &found) ==
            Err_Success)
            updateElevationAfterPaste(doc, m_instance, found, args);
        return;
    }
    ElementId nearest;
    double distance = 1e30;
    for (ElementId id : doc->getElementTable().getIds(Floor::s_GetARunTimeClass())) {
        const Element* floor = doc->getElement(id);
        if (m_instance->getAssocLevelId().isValid() && floor->getAssocLevelId() != m_instance->getAssocLevelId())
            continue;
        if (findHeight(floor, &height) && std::fabs(height - box.getCenter().z) < distance) {
            nearest = id;
            distance = std::fabs(height - box.getCenter().z);
        }
    }
    if (nearest.isValid())
        take(nearest);
}

// ---- What stands on planes and faces --------------------------------------------------------------------------------

namespace {
// The instance stays where it is while its work plane changes.
void changeWorkPlane(ADocument* doc, FamilyInstance* instance, ElementId plane) {
    XYZ origin, direction;
    instance->getInstanceOrigin(&origin);
    instance->getRefDir(&direction);
    instance->setWorkPlaneId(doc, plane);
    instance->setInstanceOrigin(origin);
    instance->setRefDir(direction);
}
}  // namespace

void FamilyInstancePasteHelper::findWorkPlane(ADocument* doc, FindNewHostArgs* args) {
    const ElementId plane = args->getMappedId(m_instance->getFreeFamilyHostId());
    if (doc->getElement(plane))
        changeWorkPlane(doc, m_instance, plane);
    else
        reportLost(doc, args);
}

void FamilyInstancePasteHelper::findFace(ADocument* doc, const FamilyInstance& source) {
    const auto* own = doc->getElementAs<SketchPlane>(m_instance->getFreeFamilyHostId());
    const auto* old = doc->getElementAs<SketchPlane>(source.getFreeFamilyHostId());
    const Element* face = old ? old->getRefElem_() : nullptr;
    if (!own || !face)
        return;
    const bool isOff = own->getRefElem_() == face && isInstOriginOffHostFace(m_instance);
    const bool isChecked = canInstanceCutHost(m_instance, face) && needsPositionCheckWRTHost(m_instance, true);
    if (own->getRefElem_() && !isChecked && !isOff)
        return;
    GeomRef found;
    const bool hasFace = findNewHostForFaceBasedInst(doc, m_instance, canInstanceCutHost(m_instance, face), &found);
    if (hasFace || isOff) {
        Owner<SketchPlane> candidate(new SketchPlane(
            doc, hasFace ? newGeomOnPlaneRef(found) : Owner<PlaneRef>(new DummyPlaneRef(own->getFrame())),
            ElementId()));
        const ElementId plane = chooseSketchPlane(doc, 1, ElementId(), candidate);
        if (!plane.isValid()) {
            A_WARN("No SketchPlane");
            return;
        }
        const ElementId cut = m_instance->getHostId2Cut();
        changeWorkPlane(doc, m_instance, plane);
        makeHosts2CutConsistent(doc, m_instance, {cut});
    }
    if (!hasFace) {
        Owner<FailureMessage> message(new FailureMessage(FamilyFailures::InstOutsideFaceBoundary));
        message->setRefsToShow(m_instance->getId());
        doc->postFailure(std::move(message));
    }
}

// ---- What stands in a host ------------------------------------------------------------------------------------------

// Where the old host stands too, the copy goes into that one, unless another passes through it.
void FamilyInstancePasteHelper::findHost(ADocument* doc, FindNewHostArgs* args) {
    const ElementId dummyId = m_instance->getHostId();
    const Element* dummy = doc->getElement(dummyId);
    const XYZ origin = m_instance->getComputedInstOrigin();
    m_instance->clearPosRelToGrid(true, nullptr);
    const RefIterTest* mayRefer = args->getRefIterTest(!instanceNeedsTwoWayRef(doc, m_instance));
    ElementId found = args->getMappedId(dummyId);
    double nearest = 1e30;
    if (!doc->getElement(found) && asKindOf<VWall>(dummy)) {
        for (ElementId id : doc->getElementTable().getIds(VWall::s_GetARunTimeClass())) {
            const auto* wall = doc->getElementAs<VWall>(id);
            XYZ foot;
            double param = 0.0, distance = 0.0, span[2];
            bool isOnWall = false;
            if (id == dummyId || wall->isDummy() || !mayRefer->testId(doc, id) || !wall->getCurve() ||
                wall->getZSpan(span) || origin.z < span[0] - 1e-6 || origin.z > span[1] + 1e-6 ||
                wall->getCurve()->projectPoint({origin.x, origin.y, wall->getCurve()->getEnd(0).z}, &foot, &param,
                                               false, &isOnWall, &distance) ||
                !isOnWall || distance > 0.5 * wall->getWidth() + 1.0 || distance >= nearest)
                continue;
            nearest = distance;
            found = id;
        }
    }
    if (const auto* wall = doc->getElementAs<VWall>(found)) {
        double param = 0.0;
        wall->getCurve()->projectPoint({origin.x, origin.y, wall->getCurve()->getEnd(0).z}, nullptr, &param);
        m_instance->changeHost(found, param);
    } else if (doc->getElement(found)) {
        m_instance->setHostId(found);
    } else if (args->canKeepDummyHost()) {
        args->bringAllNecessaryDummyParentsToLife(doc, {dummyId});
    } else {
        reportLost(doc, args);
    }
}
