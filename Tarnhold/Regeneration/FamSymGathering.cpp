// Walks through a family's members and stores what each gives to one type in the arguments held by
// the result. run() first prepares what the members need: parameters, host face, cut planes and
// draw order. Each member then passes through gather(), which drops strangers and mere dummies,
// takes lights apart, asks whether the member bends, reads its visibility and lets its helper
// generate graphics. The members share m_args, where per-member values are overwritten each time
// while extents, lights and regeneration data build up. The first failure stops the gathering, and
// the closing steps are then skipped.
#define A_SOURCE "Elem\\FamSymRegen"
#include "Regeneration/FamSymGathering.h"

#include "Family/Family.h"
#include "Family/FamilyUtil.h"
#include "Family/FamilyVersionKey.h"
#include "Formex/Face.h"
#include "Instances/FamilyInstance.h"
#include "Instances/SubInstances.h"
#include "Kernova/Datums/RefPlane.h"
#include "Kernova/FamilyContent/DrawOrderMgr.h"
#include "Kernova/Sketches/CurveElem.h"
#include "Ostrel/ADDTable.h"
#include "Ostrel/DbgWarn.h"
#include "Ostrel/DebugMode.h"
#include "Regeneration/FamSymParExecDataImpl.h"
#include "Regeneration/FamSymParExecResultImpl.h"
#include "Regeneration/FamSymProxy.h"
#include "Regeneration/FamSymRegenArgsHiData.h"
#include "Regeneration/FamSymRegenFailures.h"
#include "Regeneration/HostLayerClosures.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Document/ElementType.h"
#include "TovelDB/Families/FamSymRegenData.h"
#include "TovelDB/Helpers/FamilyHelper.h"
#include "TovelDB/Parameters/LightParams.h"
#include "TovelDB/Parameters/ParameterValue.h"
#include "TovelDB/Views/DBView.h"
#include "TovelDB/Views/StyleSettings.h"
#include "Wallix/VWall.h"

#include <algorithm>

namespace {

// Gives false and leaves the value untouched if the parameter is missing or isn't stored as an
// integer, so callers must test the result before reading it.
bool readInt(const Element& element, ElementId paramId, int* value) {
    const Owner<ParameterValue> found = element.getParameterValue(paramId);
    const ParamStorage stored = found ? found->asStorage() : ParamStorage();
    if (stored.getStorageType() != StorageTypeEnum::STU_INT)
        return false;
    *value = stored.getInt();
    return true;
}

// Ignores built-in categories, which describe the member but not its appearance in the family. The exception is lines
// whose style is set by the instance.
ElementId getStyleOfSubcategory(const Element& member) {
    // Built-in categories have negative ids. They give an invalid style id, except for the one
    // whose lines are styled by the instance.
    const ElementId id = member.getCategoryId();
    return id.getInt() < 0 && id != OST_InstanceDrivenLineStyle
               ? ElementId()
               : member.getDocument()->getStyleSettings()->getCategoryTable()->getGStyleId(id, GStyleType::Projection);
}
}  // namespace

// The result must already have its m_oHiData, because m_args is a reference into it. The history
// maker gets pointers to tables of the result as well, so what it records there outlives this
// object.
FamSymGathering::FamSymGathering(Family& family, const FamSymParExecDataImpl& request, FamSymParExecResultImpl& result)
    : m_family(family),
      m_doc(family.getDocument()),
      m_request(request),
      m_result(result),
      m_args(*result.m_oHiData),
      m_histories(m_doc, &family, request.m_bUseArrMembHist, &result.m_arrMembHistTable, &result.m_idx2EffIdxMap) {
    for (int i = 0; i < family.getNumDummyRefs(); ++i)
        m_dummyIds.insert(family.getDummyRefId(i));
}

Err FamSymGathering::run() {
    takeParams();
    findHostFace();
    findCutPlanes();
    const DrawOrderMgr* drawOrder = findDrawOrder();
    // The maker is a member of this object while m_args belongs to the result, so the pointer is
    // set just for the loop and cleared after it, on failure too.
    m_args.m_histMaker = &m_histories;
    Err result = Err_Success;
    for (ElementId id : m_family.getContents().getIds()) {
        Element* element = m_doc->getElement(id);
        // Once a member has failed, the loop runs on but gathers nothing more, so the first error
        // is the one returned.
        if (element && !element->isMoribund() && !result)  // in a trial run, nothing is deleted
            result = gather(*element);
    }
    m_args.m_histMaker = nullptr;
    if (!result && drawOrder && !m_orderable.empty()) {
        constexpr int fromAbove = 2;
        // Sorts the collected ids in place. The loop after it then translates them, in their new
        // order, to effective member indices, which is how the rest of the result refers to
        // members.
        drawOrder->sortDetailElements(&m_orderable, &m_result.m_drawOrderedFGIdx[fromAbove]);
        for (ElementId id : m_orderable)
            m_result.m_drawOrderedIndices[fromAbove].append(m_histories.getEffectiveIdx(id));
    }
    if (!result)
        computeHostLayerClosures(m_family, *m_request.m_oFamSymProxy, &m_args);
    // These views belong to the family and were lent for the gathering, so they are dropped
    // whether it succeeded or not.
    m_args.m_planView = m_args.m_ceilingPlanView = nullptr;
    return result;
}

// ---- Preparation ---------------------------------------------------------------------------------------------------

void FamSymGathering::takeParams() {
    // The handles are renewed before the default parameters are copied, so that both m_params and
    // m_defaultParams get the new ones.
    if (m_request.m_bResetGeomRefHandles) {
        m_family.setFamGeomRefHandles();
        m_args.m_params->assignGeomRefHandles(*m_family.getDefaultParams());
    }
    m_args.m_defaultParams->assign(*m_family.getDefaultParams());
}

// A family without a host face reference is left as it is, silently. If there is a reference but
// no host, or no plane behind it, a warning is given and the orientation isn't set.
void FamSymGathering::findHostFace() {
    const GeomRef* ref = m_family.getHostFaceGeomRef();
    if (!ref)
        return;
    const Element* host = m_doc->getElement(ref->getElementId());
    if (!host) {
        A_WARN("No host");
        return;
    }
    Trf trf;
    const auto* face = asKindOf<Face>(getGNodeFromGeomRef(host, *ref, &trf));
    const auto* plane = face ? asKindOf<Plane>(face->getSurface()) : nullptr;
    if (!plane) {
        A_WARN("No host face");
        return;
    }
    // A reversed face looks against its plane's normal, so the normal is turned round before it is
    // mapped by the transformation that came with the reference.
    const XYZ normal = trf.mapVector(face->isReversed() ? -plane->getNorm() : plane->getNorm());
    constexpr XYZ kDirections[] = {{0, 0, 1}, {0, 0, -1}, {0, 1, 0}, {0, -1, 0}};
    // The orientation is the index in the table plus 1: 1 for up, 2 for down, 3 and 4 for +Y and
    // -Y. The parallel test also accepts opposite vectors, so the sign of the dot product decides.
    // A normal of (0, 0, -1) passes the first test at i = 0 but has the product -1 there, and
    // matches at i = 1, giving 2. Normals along X or at a slant match nothing.
    for (int i = 0; i < 4; ++i)
        if (vecsAreParallel(normal, kDirections[i]) && vecDot(normal, kDirections[i]) > 0)
            m_args.m_hostFaceOrientation = i + 1;
    if (m_args.m_hostFaceOrientation)
        m_args.m_hostFacePlane = plane->copy();
    else
        A_WARN("Bad host face orientation");
}

// The type's pieces for plans are cut at the heights of the family's plan views.
void FamSymGathering::findCutPlanes() {
    if (!m_request.m_bFamIsCuttableInSymbol)
        return;
    DBViewPlan *floorPlan = nullptr, *ceilingPlan = nullptr;
    // Plans that aren't ceiling plans all count as floor plans. If there are several of a sort,
    // the last one wins.
    for (ElementId id : m_family.getContents().getIds())
        if (auto* plan = m_doc->getElementAs<DBViewPlan>(id))
            (plan->getViewType() == ViewType::CeilingPlan ? ceilingPlan : floorPlan) = plan;
    if ((!floorPlan || !ceilingPlan) && !m_family.isRebarShape())
        A_WARN_SEVERITY(5, "Can't find Plan and RCP views in a cuttable family");
    // One plan stands in for the other if just one exists, so both heights below are set. With
    // neither, the type isn't marked as cuttable.
    if (!floorPlan)
        floorPlan = ceilingPlan;
    if (!floorPlan)
        return;
    if (!ceilingPlan)
        ceilingPlan = floorPlan;
    m_args.m_cuttable = true;
    // Index 0 is the height for floor plans, index 1 that for ceiling plans.
    m_args.m_cutPlaneHeights[0] = floorPlan->getCutPlaneElev_();
    m_args.m_cutPlaneHeights[1] = ceilingPlan->getCutPlaneElev_();
    floorPlan->setViewDetailLevel(ViewDetailLevel::Middle);
    m_args.m_planView = floorPlan;
    m_args.m_ceilingPlanView = ceilingPlan;
}

// The detail of a flat family is drawn in the order that its plan defines. Families that were loaded before version
// 1402 have none: their detail is drawn in the order in which it was added.
DrawOrderMgr* FamSymGathering::findDrawOrder() const {
    if (!m_family.is2d() || !m_family.isModel() || !m_family.hasBeenLoadedAfter(FamilyVersionKey::DrawOrderByView))
        return nullptr;
    // The first floor plan among the contents decides. Its manager is fetched for writing,
    // although run() just sorts with it.
    for (ElementId id : m_family.getContents().getIds()) {
        auto* view = m_doc->getElementAs<DBView>(id);
        if (view && view->getViewType() == ViewType::FloorPlan)
            return view->getDetailDrawOrderMgrForWrite();
    }
    A_WARN("Failed to extract all DBViews for DrawOrder");
    return nullptr;
}

// ---- One member ----------------------------------------------------------------------------------------------------

Err FamSymGathering::gather(Element& element) {
    // Ownership is tested first because contributes() also changes m_args: it can set the host
    // centre and widen the extents, which a member of another owner must not do.
    if (!belongsToType(element) || !contributes(element))
        return Err_Success;
    keepInFamily(element);
    if (takeLight(element))
        return Err_Success;
    switch (checkBending(element)) {
        case Answer::Leave:
            return Err_Success;
        case Answer::Fail:
            return Err_Failure;
        case Answer::Take:
            break;
    }
    readVisibility(element);
    return generate(element);
}

// If the owner's id isn't comparable, no member belongs, and the type gathers nothing.
bool FamSymGathering::belongsToType(const Element& element) const {
    const FullElementId& owner = m_request.m_oFamSymProxy->m_unplacedOwnerFullId;
    return owner.m_bIdIsComparable && element.getUnplacedOwnerId_() == owner.m_elemId;
}

// Dummies are only there to be referred to, but planes and curves among them are still visible in the type.
bool FamSymGathering::contributes(const Element& element) {
    if (!m_dummyIds.contains(element.getId()))
        return true;
    const auto* wall = asKindOf<const VWall>(&element);
    // A dummy wall lends the surface of its centre face to a hosted family. It isn't taken as a
    // member for that: it goes on through the tests below like other dummies.
    if (const Face* centre = wall && !m_family.isStandAlone() ? wall->getCenterFace_() : nullptr)
        m_args.m_hostCentre = centre->getSurface()->copy();
    const auto* curve = asKindOf<const CurveElem>(&element);
    if (DebugModes::MakeRefLinesVisibleInFamilyInstance && curve && curve->isReferenceLine())
        return true;
    const auto* plane = asKindOf<const RefPlane>(&element);
    // A dummy that isn't a plane counts just if something refers to it as a curve.
    if (!plane)
        return m_args.m_dummyCurveRefs.contains(element.getId());
    // The extents grow even if the plane itself is then left out because the family is too old.
    if (plane->isReference())
        extend(*plane);
    return m_family.hasBeenLoadedAfter(FamilyVersionKey::UseAllPlanes);
}

// Widens the extents along the plane's normal and leaves the other two axes alone. With X from 0
// to 5, a plane across X at 8 gives 0 to 8, and one at 3 changes nothing. A plane that isn't
// square to an axis is ignored.
void FamSymGathering::extend(const RefPlane& plane) {
    const int axis = vecGetBaseIndex(plane.getNrmVec());
    if (axis < 0)
        return;
    XYZ low = m_args.m_extents.getMin(), high = m_args.m_extents.getMax();
    const double position = plane.getOrigin().data()[axis];
    low.data()[axis] = std::min(low.data()[axis], position);
    high.data()[axis] = std::max(high.data()[axis], position);
    m_args.m_extents.setOutline_(low, high);
}

void FamSymGathering::keepInFamily(Element& element) const {
    if (element.getFamilyId() == m_family.getId())
        return;
    A_WARN_SEVERITY(5, AString::format("Family contents inconsistency in %d [%s] : %d [%s] claims to belong to fam %d. "
                                       "Temp-fixing it ...",
                                       m_family.getId().getInt(), m_family.getName().c_str(), element.getId().getInt(),
                                       element.getRuntimeClass()->getName(), element.getFamilyId().getInt()));
    element.setFamilyId(m_family.getId());
}

// True means that the member is a light and is finished: gather() then neither bends it nor
// generates graphics for it.
bool FamSymGathering::takeLight(const Element& element) {
    if (asKindOf<const FamilyInstance>(&element) || asKindOf<const ElementType>(&element))
        return false;  // a nested lamp contributes more than its light, and its type nothing
    Arr<ElementId> params;
    element.publicListParams(&params);
    bool isLight = false;
    for (int i = params.size() - 1; i >= 0; --i) {
        if (!LightSrcParamIds::getParamIdSet().contains(params[i]))
            continue;
        // Set before the value is checked, so an element whose light parameter has lost its value
        // still counts as a light.
        isLight = true;
        const Owner<ParameterValue> value = element.getParameterValue(params[i]);
        if (!value || value->asStorage().getStorageType() == StorageTypeEnum::STU_NONE) {
            A_WARN("Parameter is gone");
            continue;
        }
        const GRep* graphics = element.getGRep();
        // Each parameter gets its own copy of the graphics, or null if the element has none.
        m_args.appendLight(params[i], graphics ? copyObject(graphics) : nullptr, value->asStorage());
    }
    return isLight;
}

// Without a bender each member is taken. With one, Leave means that the member adds no graphics
// but the type goes on, and Fail ends the whole gathering.
FamSymGathering::Answer FamSymGathering::checkBending(const Element& element) {
    using Behavior = FamilyHelper::BendBehavior;
    if (!m_args.m_bender)
        return Answer::Take;
    const FamilyHelper* helper = element.getFamilyHelper();
    if (!helper)
        return Answer::Leave;
    FailureDefinitionId failure;
    const Behavior::Enum behavior = helper->shouldBendInFamSym(m_args.m_bender.get(), &failure);
    const bool isOfAView = FamilyHelper::isNonBendableViewSpecific(&element);
    if (behavior == Behavior::Unknown)
        return Answer::Leave;
    if (behavior == Behavior::NotBent || (behavior == Behavior::ViewSpecific && isOfAView)) {
        // The member is left out, but noted with the reason the helper gave, under its effective
        // index.
        m_args.m_unbent.emplace(m_histories.getEffectiveIdx(element.getId()), failure);
        return Answer::Leave;
    }
    // A bendable element that belongs to a view can't be bent after all, so it counts as failing.
    // Failing is an error just if the helper named a reason: without one the member is taken as
    // usual.
    const bool fails = behavior == Behavior::FailsToBend || (behavior == Behavior::Bendable && isOfAView);
    if (!fails || failure == FailureDefinitionId())
        return Answer::Take;
    m_result.m_errStatus.m_errorMsgId = failure;
    return Answer::Fail;
}

void FamSymGathering::readVisibility(const Element& element) {
    // Both flags describe one member and must be reset before generate(), which warns if the
    // visibility wasn't processed.
    m_args.m_visProcessed = m_args.m_invisible = false;
    const FamilyHelper* helper = element.getFamilyHelper();
    if (helper && helper->getVisType() != FamElemVisType::None) {
        const FamElemVisibility visibility = helper->getFamElemVisibility();
        const bool isOld = !visibility.isUndefined() && visibility.has(FamElemVisibility::Bit::Extrusion);
        // The first member with a visibility type sets the expectation, and a later one that
        // differs gives a warning. One old member is enough to mark the whole result as old.
        if (m_isVisibilityKnown && isOld != m_result.m_visibilityIsOld)
            A_WARN("Mixed old and new visibilities");
        m_result.m_visibilityIsOld = m_result.m_visibilityIsOld || isOld;
        m_isVisibilityKnown = true;
    }
    int value = 0;
    if (readInt(element, IS_VISIBLE_PARAM, &value)) {
        m_args.m_invisible = !value;
        m_args.m_visProcessed = true;
    }
    if (const auto* part = asKindOf<const FamilyInstance>(&element); part && isHiddenPart(*part))
        m_args.m_invisible = true;  // a knob is hidden with its drawer
    // Not reset between members: a single one that stores 0 for the placement method sets it for
    // the type.
    if (readInt(element, HEAD_ON_PLACEMENT_METHOD, &value) && !value)
        m_args.m_headOn = true;
    if (m_family.is2d() && DrawOrderMgr::isElemOrderable(&element))
        m_orderable.append(element.getId());
}

// Success and Err_Skipped both let the helper add regeneration data, but Err_Skipped leaves out
// the checks at the end. Err_NotApplicable isn't an error: it marks the member as not made by the
// user. Other results are passed up and stop run().
Err FamSymGathering::generate(Element& element) {
    FamilyHelper* helper = element.getFamilyHelper();
    if (!helper)
        return Err_Success;
    // The helper reads the current member from the shared arguments, so these are set anew before
    // each call.
    m_args.m_memberIdx = m_histories.getEffectiveIdx(element.getId());
    m_args.m_memberStyleId = getStyleOfSubcategory(element);
    m_args.m_userCreated = true;
    const Err result = helper->generateModelGNodes4FamSym(&m_args);
    if (result == Err_Success || result == Err_Skipped) {
        if (Owner<FamSymRegenData> data = helper->createFamSymRegenData(&m_args))
            m_args.m_regenData.append(std::move(data));
        if (result == Err_Skipped)
            return Err_Success;
    } else if (result == Err_NotApplicable) {
        m_args.m_userCreated = false;
    } else {
        // While bending, the failure is put down to the bender, so that the result has a message
        // for it.
        if (m_args.m_bender)
            m_result.m_errStatus.m_errorMsgId = FamSymRegenFailures::CantBendGeometry;
        return result;
    }
    if (m_args.m_userCreated != isFamilyElemUserCreated(&element))
        A_WARN("Inconsistent isFamilyElementUserCreated()!");
    if (!m_args.m_visProcessed && result != Err_NotApplicable)  // nested families and types aren't visible themselves
        A_WARN("An element's 'Visible' property was not processed.");
    return Err_Success;
}
