// The graphics of an instance in a view: nothing, its stored representation, or graphics created for the view.
#define A_SOURCE "Elem\\FamInstGRepUtil"
#include "Family/Family.h"
#include "Family/GridFamRef.h"
#include "Formex/Edge.h"
#include "Formex/Face.h"
#include "Formex/Geometry.h"
#include "Graphics/CommonFamInstGRepUtil.h"
#include "Graphics/FittingGraphics.h"
#include "Graphics/MassInstDisplayGRep.h"
#include "Instances/FamilyInstance.h"
#include "Instances/InstanceKinds.h"
#include "Kernova/Instances/FamInstUserData.h"
#include "Mullara/DLLAccess_Mullara.h"
#include "Ostrel/DbgWarn.h"
#include "Pictal/GCopyTrfVisitor.h"
#include "Pictal/GFilterTestData.h"
#include "Pictal/GInstance.h"
#include "Pictal/GNodeSearch.h"
#include "Selvo/GenericCutterBase.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Project/InEditModeInfoMgr.h"
#include "TovelDB/Views/DBView.h"
#include "TovelDB/Views/StyleSettings.h"
#include "Types/FamilySymbol.h"
#include "Wallix/CleanPairGStep.h"
#include "Wallix/HostInView.h"

using CommonFamInstGRepUtil::generateInstanceGRepBase;

// Embeds the current graphics of the type, so that later changes have no effect.
static void embedTypeGraphics(GNode* graphics, const GRep& ofType) {
    // The match is by address, not by content: only a GInstance that points at this very ofType
    // object gets a copy, and references to other representations stay as they are. Each match
    // owns a separate deep copy.
    if (auto* instance = asKindOf<GInstance>(graphics); instance && instance->getSymbolGRep() == &ofType)
        instance->embedViewSpecificSymbolGRep(Owner<GRep>(static_cast<GRep*>(ofType.deepCopy().release())));
    // Instances may sit inside groups at any depth, so the walk goes on into the subnodes of each
    // node.
    for (int i = 0; i < graphics->numSubNodes(); ++i)
        embedTypeGraphics(graphics->getSubNode(i), ofType);
}

// Returns graphics that the caller owns, or null. If the view has neither its own version of the
// instance nor one of the type, the answer of generateGRepImpl is passed on as it is. Otherwise
// the result is built from objects that live only until this method returns, so whatever it needs
// from them is copied into it first.
GRep* FamilyInstance::generateGRep(const DBView* view, bool* visible) {
    if (!view)
        return generateGRepImpl(view, visible, false);
    const Owner<Element> inView = makeHostInView(*this, *view);
    const TypeInView type(*this, *view);
    if (!inView && !type.getType())
        return generateGRepImpl(view, visible, false);
    // The cast relies on makeHostInView returning an element of the same class as the instance it
    // was given.
    auto* shown = inView ? static_cast<FamilyInstance*>(inView.get()) : this;
    // A missing visible counts as true, so that the fallback to the stored representation below
    // also works for callers who don't ask about visibility.
    bool isVisible = !visible || *visible;
    Owner<GRep> graphics(shown->generateGRepImpl(view, &isVisible, false));
    if (visible)
        *visible = isVisible;
    // Null together with isVisible stands for the stored representation. Here that can belong to
    // the temporary inView, which the caller can't reach, so a copy is handed out. For a hidden
    // instance the null is passed on.
    if (!graphics && isVisible && shown->getGRep())
        graphics.reset(static_cast<GRep*>(shown->getGRep()->deepCopy().release()));
    // The graphics can still point at the type's representation as it is for this view, so it has
    // to be embedded while type is in scope.
    if (graphics && type.getType())
        embedTypeGraphics(graphics.get(), *type.getType()->getGRep());
    return graphics.release();
}

// ---- Visibility of the instance --------------------------------------------------------------------------------

namespace {

// Whether every reference is missing or belongs to a hidden element.
bool areAllRefsHidden(const FamilyInstance& instance) {
    const DLLAccess_Mullara& grids = DLLAccess_Mullara::getInstance();
    const ADocument* doc = instance.getDocument();
    // One reference that exists, isn't hidden and wasn't suspended on failure is enough to keep
    // the instance. With a hidden, a null and a shown reference, the third one ends the loop with
    // false.
    for (int i = 0; i < instance.getNumRefs(); ++i) {
        const FamilyRef* ref = instance.getFamilyRef(i);
        if (ref && !grids.isHidden(doc, getGridPlace(ref)) && !ref->wasSuspendedOnFail())
            return false;
    }
    // Without references the loop finds nothing to keep the instance either, but then nothing
    // hides it: a count of 0 gives false.
    return instance.getNumRefs() > 0;
}

bool isBeingEdited(const FamilyInstance& instance) {
    const auto* edited =
        static_cast<const InEditModeInfoMgr*>(AppInfo::getAppInfo(instance.getDocument(), AppInfoType::InEditMode));
    // Without edit mode info no instance counts as edited.
    return edited && edited->getEditedInstanceId() == instance.getId();
}

bool canShowType(const FamilyInstance& instance, const FamilySymbol& type) {
    const Family* family = type.getSymbolFamily();
    if (family && family->isSelfOrienting())
        return A_WARNED(false, "Can't generate Family instance GRep for self orienting families");
    // An instance of an in-place family is hidden while it is edited, and isActive() isn't asked.
    // For other families, and if there is no family, only isActive() counts.
    return family && family->isInPlace() ? !isBeingEdited(instance) : type.isActive();
}

// Gathers the checks that apply to all kinds of views. Those about references, railing supports
// and subinstances need a view and are skipped without one. A true result also guarantees a
// computed symbol, which isPlainIn3d and belongsInPlan dereference without a test.
bool canShow(const FamilyInstance& instance, const DBView* view) {
    if (!instance.familyInstanceIsVisible(view) || (view && areAllRefsHidden(instance)))
        return false;
    const FamilySymbol* type = instance.getComputedSymbol();
    // Without a type the instance stays hidden in any case, but only for a non-transient one is
    // this worth a warning.
    if (!type) {
        if (!instance.isTransient())
            A_WARN(AString::format("Non-transient instance id=%d member of family id=%d without slave symbol id= %d",
                                   instance.getId().getInt(), instance.getFamilyId().getInt(),
                                   instance.getComputedSymbolId().getInt()));
        return false;
    }
    if (!canShowType(instance, *type))
        return false;
    // A railing support follows the element that owns it: if the view hides the owner, the support
    // goes too.
    if (view && FamilyUtil::isRailingSupport(&instance) && instance.getOwnerElemId().isValid() &&
        !view->isElementVisible(instance.getDocument()->getElement(instance.getOwnerElemId())))
        return false;
    if (view && !isSubInstanceVisibleInView(&instance, view))
        return false;
    // A transient instance based on a work plane, with no point on a face to drive it, is shown
    // only once it has a free family host.
    const bool isLoose = instance.isWorkPlaneBasedInst() && !instance.getPointOnFaceDriver() && instance.isTransient();
    return !isLoose || instance.getFreeFamilyHostId().isValid();
}

}  // namespace

// Chooses the method for the kind of view after canShow has passed, so those methods can rely on a
// computed symbol. Where they return null with visible set to true, the stored representation will
// do, which saves building graphics for the view.
GRep* FamilyInstance::generateGRepImpl(const DBView* view, bool* visible, bool skipFabricationShape) {
    if (!canShow(*this, view)) {
        setVisible(visible, false);
        return nullptr;
    }
    // Without a view the type is None, which has no case of its own and ends in the default.
    switch (view ? view->getViewType() : ViewType::None) {
        case ViewType::FloorPlan:
        case ViewType::CeilingPlan:
            return generatePlanGRep(view, visible, skipFabricationShape);
        case ViewType::Section:
            return generateSectionGRep(view, visible, skipFabricationShape);
        case ViewType::ThreeD:
            return generate3dGRep(view, visible, skipFabricationShape);
        case ViewType::GraphicalColumnSchedule:
            return generateGraphSchedGRep(view, visible, skipFabricationShape);
        case ViewType::Sheet:
        case ViewType::Drafting:
        case ViewType::Legend: {
            if (!isElementViewSpecificToDBView(view))
                return nullptr;
            setVisible(visible, true);
            Owner<GRep> graphics = generateInstanceGRepBase(this, view, skipFabricationShape);
            pretagGRep(view, graphics.get());
            return graphics.release();
        }
        default:
            // Other views use the stored representation unless the instance is fabricated in them.
            setVisible(visible, true);
            return isFabricatedIn(*this, view) ? generateInstanceGRepBase(this, view, skipFabricationShape).release()
                                               : nullptr;
    }
}

// ---- 3D views --------------------------------------------------------------------------------------------------

GRep* FamilyInstance::generate3dGRep(const DBView* view, bool* visible, bool skipFabricationShape) {
    Owner<GRep> graphics(generate3dGRepInternal(view, visible, skipFabricationShape));
    // This runs on the finished result and gets the address of the owner, so it can replace the
    // graphics or supply some where there were none.
    if (getCategoryId() == OST_Mass)
        MassInstDisplayGRep::processMassInst(this, view, &graphics);
    return graphics.release();
}

namespace {

// Whether the view can use the stored representation.
bool isPlainIn3d(const FamilyInstance& instance, const DBView* view) {
    const FamilySymbol& type = *instance.getComputedSymbol();
    // The type is stand-alone but owned by another instance, while this instance has a clean pair
    // step. Its stored representation is then usable only if it has geometry of its own.
    const bool isCleaned = type.isStandAlone() && type.getOwnerInstanceId() != instance.getId() &&
                           CleanPairGStep::getCleanPairStep(&instance, ElementId());
    return (!isCleaned || instanceHasOwnGeometry(&instance)) && !isFabricatedIn(instance, view) &&
           !fittingDrawsOwn3dGraphics(view, &instance);
}

// Builds graphics from copies of the type's solids. visible turns true with the first solid that
// can be placed and is left alone otherwise, so the caller has to initialize it.
Owner<GRep> makeSolidsFor3dView(const FamilyInstance& instance, const DBView* view, bool* visible) {
    Owner<GRep> graphics(instance.createBaseGRep());
    Arr<const Geometry*> solids;
    Arr<Trf> trfs;
    // The two arrays run in parallel: trfs[i] places solids[i].
    if (const GRep* ofType = instance.getGRepFromSymbol())
        parseForGeometry(ofType, view->initGFilterTestData(&instance), &solids, &trfs, instance.getTrf());
    for (int i = 0; i < solids.size(); ++i) {
        // The solids belong to the type's representation, so the transform and the adjustment to
        // connectors are applied to a copy.
        Owner<Geometry> solid = solids[i]->copy();
        // A solid that can't be transformed is left out, and the others are still drawn.
        if (solid->transform(trfs[i]) != Err_Success)
            continue;
        setVisible(visible, true);
        solid->setGStyleId(solids[i]->getGStyleId());
        adjustFittingGeometryByConnectors(view, &instance, solid.get());
        graphics->attachSubNode(std::move(solid));
    }
    if (instance.isCurveDrivenColumn())
        addColumnEndDragControlLines(&instance, graphics.get());
    return graphics;
}

}  // namespace

GRep* FamilyInstance::generate3dGRepInternal(const DBView* givenView, bool* visible, bool skipFabricationShape) {
    // Hidden is the starting point, which is already right for the early return when the view
    // isn't 3D. The paths below set the flag again where they have something to show.
    setVisible(visible, false);
    const auto* view = asKindOf<DBView3d>(givenView);
    if (!view)
        return nullptr;
    // A cutter takes precedence over everything below, because the stored representation is whole
    // and can't serve a view that cuts.
    if (const Owner<GenericCutterBase> cutter = view->getConstCutter())
        return generateCutGRep(view, cutter.get(), visible, skipFabricationShape);
    const bool isCoarse = view->getViewDetailLevel(getCategoryId()) == ViewDetailLevel::Coarse;
    // The user data is asked only at coarse detail. If it returns a group, the stored
    // representation is no longer enough, even where isPlainIn3d is true.
    Owner<GGroup> ofCategory(m_oFamInstUserData && isCoarse ? m_oFamInstUserData->generate3dGRep(this, view, visible)
                                                            : nullptr);
    if (isPlainIn3d(*this, view) && !ofCategory) {
        setVisible(visible, true);
        return nullptr;
    }
    Owner<GRep> graphics;
    if (isFabricatedIn(*this, view)) {
        graphics = generateInstanceGRepBase(this, view, skipFabricationShape);
        setVisible(visible, bool(graphics));
    } else {
        graphics = makeSolidsFor3dView(*this, view, visible);
    }
    // The group is an addition to the instance's graphics, not a substitute, so without graphics
    // it is dropped.
    if (ofCategory && graphics)
        graphics->attachSubNode(std::move(ofCategory));
    return graphics.release();
}

// ---- Graphical column schedules --------------------------------------------------------------------------------

namespace {
// Draws lines that are hidden in the model in the style for invisible lines.
void restyleHiddenEdges(const ADocument& doc, GRep* graphics) {
    const ElementId invisible =
        doc.getStyleSettings()->getCategoryTable()->getGStyleId(OST_InvisibleLines, GStyleType::Projection);
    for (int i = 0; i < graphics->numSubNodes(); ++i) {
        auto* solid = asKindOf<Geometry>(graphics->getSubNode(i));
        if (!solid) {
            A_WARN("Not a Geom");
            continue;
        }
        Arr<Edge*> edges;
        solid->getEdges(&edges);
        for (Edge* edge : edges)
            if (edge->isHidden()) {
                // Both changes are needed: the display code makes the edge draw like others, and
                // the style sets it apart from the visible ones.
                edge->setDisplayCode(DisplayCode::Normal);
                edge->setGStyleId(invisible);
            }
    }
}
}  // namespace

GRep* FamilyInstance::generateGraphSchedGRep(const DBView* view, bool* visible, bool skipFabricationShape) {
    setVisible(visible, false);
    Trf toView;
    // The view places each instance by a transform of its own. Without one, or without user data,
    // nothing is drawn and visible stays false.
    if (!m_oFamInstUserData || view->getElementTrf(getId(), &toView) != Err_Success)
        return nullptr;
    Owner<GRep> graphics = generateInstanceGRepBase(this, view, skipFabricationShape);
    if (graphics && m_oFamInstUserData->fromProjectSettings(this))
        if (Owner<GGroup> cut{m_oFamInstUserData->generateCutGRep(this, view, nullptr, visible)})
            graphics->attachSubNode(std::move(cut));
    // The move comes after the cut has been attached, so that one pass carries both into the view.
    if (!graphics || GCopyTrfVisitor(toView).modify(graphics.get()) != Err_Success)
        return A_WARNED(nullptr, "Failed to create GraphSchedColumn GRep");
    if (instanceHasOwnGeometry(this))
        restyleHiddenEdges(*getDocument(), graphics.get());
    setVisible(visible, true);
    return pretagOrCreateGRep(view, true, skipFabricationShape, std::move(graphics));
}

// ---- The stored representation ---------------------------------------------------------------------------------

GRep* FamilyInstance::generateInstanceModelGRep() {
    // View-specific instances have no model graphics; generateGRepImpl builds theirs for the view
    // instead.
    return isElementViewSpecific() ? nullptr : CommonFamInstGRepUtil::generateStoredGRepBase(this);
}

bool FamilyInstance::cutPlanGrepAtViewBottom() const {
    return m_oFamInstUserData && m_oFamInstUserData->cutPlanGrepAtViewBottom();
}

bool FamilyInstance::hasViewDependentGeometry_(ElementId viewId) const {
    const auto* view = getDocument()->getElementAs<DBView>(viewId);
    // For a known view, only fabrication makes the geometry depend on it. If the id names no view,
    // the base class decides.
    return view ? isFabricatedIn(*this, view) : InsertableInst::hasViewDependentGeometry_(viewId);
}

bool FamilyInstance::hasLazyGeneratedGeometryOld_(ElementId viewId) const { return hasViewDependentGeometry_(viewId); }
