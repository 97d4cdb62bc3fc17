// The last step of an instance: completes its graphics and clears temporary data.
#include "Adaptive/CutBorderTileGStep.h"
#include "Adaptive/FlexGeomFamRef.h"
#include "Annora/Leader.h"
#include "Annora/NoteGraphics.h"
#include "CurveDrivers/CurvedBeamGStep.h"
#include "CurveDrivers/FamInstCurveDriver.h"
#include "CurveDrivers/StructColumnCurveDriver.h"
#include "Family/Family.h"
#include "Formex/Edge.h"
#include "Formex/Face.h"
#include "Formex/Geometry.h"
#include "Hosting/InstanceCuts.h"
#include "Instances/FamInstSpec.h"
#include "Instances/FamilyInstance.h"
#include "Instances/InstanceKinds.h"
#include "Kernova/Instances/FamInstUserData.h"
#include "Loadwise/DLLAccess_Loadwise.h"
#include "Parameters/FamInstValueSteps.h"
#include "Pictal/GOutliner.h"
#include "Pictal/GRep.h"
#include "Structure/AnalyticalStep.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/AtomType.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Parameters/FamilyParams.h"
#include "TovelDB/Project/GeoLocation.h"
#include "TovelDB/Project/ProjectInfo.h"
#include "TovelDB/Regeneration/GeomStepList.h"
#include "Types/FamilySymbol.h"
#include "Wallix/HostObj.h"
#include "Wallix/WallCutoutGStep.h"

namespace {

// ---- Voids that only cut elements chosen by the user -------------------------------------------------------------

const FamilyInstance& getOutermost(const FamilyInstance& instance) {
    // Walks up the chain of super instances and ends at the one that has none, so an instance that
    // isn't a component is returned itself. The ids already met are kept in a set. If the chain
    // leads back to one of them, insert reports a duplicate, the loop stops, and it can't run
    // forever.
    const FamilyInstance* top = &instance;
    kvo::Set<ElementId> seen;
    while (const FamilyInstance* super = seen.insert(top->getId()).second ? top->getSuperInstance() : nullptr)
        top = super;
    return *top;
}

// The step that cuts an element chosen by the user. The cuts of a component may be in its type.
struct ChosenCut {
    // Null means that no explicit cut was found. The atom has a meaning only when this is set, so
    // callers test the step first.
    const WallCutoutGStepBase* step = nullptr;
    Atom atom;
};
// Searches the host first and then, if the host is itself a family instance, its type. The first
// holder that has a step for this instance decides: if that step isn't explicit, the result is
// empty and the type isn't searched any more.
ChosenCut findChosenCut(const FamilyInstance& top, ElementId hostId) {
    const Element* host = top.getDocument()->getElement(hostId);
    const auto* component = asKindOf<FamilyInstance>(host);
    const Element* holders[] = {host, component ? component->getSymbol() : nullptr};
    for (const Element* holder : holders) {
        int stepId = -1;
        const WallCutoutGStepBase* step =
            holder ? WallCutoutGStepBase::findWallCutoutGStepBase(holder, top.getId(), &stepId, true, true) : nullptr;
        // The atom names the holder and not the host, so a cut stored in a type gives a dependency
        // on the step of that type.
        if (step)
            return step->isExplicit() ? ChosenCut{step, Atom(AtomType::GeomStep, holder->getId(), stepId)}
                                      : ChosenCut();
    }
    return ChosenCut();
}

// An instance without a computed type counts as visible, so its voids aren't shown as normal
// graphics.
bool isVisibleOnlyInCuts(const FamilyInstance& instance) {
    const FamilySymbol* type = instance.getComputedSymbol();
    return type && type->hasNothingVisible();
}

// Shows voids that cut nothing yet, so that an instance without other graphics can be found and selected.
void addVoidGraphics(const FamilyInstance& instance, GRep* graphics) {
    OwnerArr<Geometry> voids;
    instance.getUnattachedCuttingVoids(&voids, false);
    // Without this return, an empty group would be attached to the graphics.
    if (voids.empty())
        return;
    const FamilyInstance& top = getOutermost(instance);
    bool isShown = isVisibleOnlyInCuts(instance);
    // One chosen cut that has really removed something is enough to stop showing the voids. The
    // hosts are read from the outermost instance, because components are cut through the whole
    // they belong to.
    for (ElementId id : top.getExplicitHostIds())
        if (const ChosenCut cut = findChosenCut(top, id); cut.step && cut.step->didCutSomething())
            isShown = false;
    Owner<GGroup> group(new GGroup);
    // The voids are attached in both cases, and only the display code tells whether they appear as
    // normal graphics.
    group->setDisplayCode(isShown ? DisplayCode::Normal : DisplayCode::Mass);
    for (int i = voids.size() - 1; i >= 0; --i) {
        Owner<Geometry> solid = voids.release(i);
        // Removes the tags: nothing may refer to these faces and edges, because they are only shown temporarily.
        for (int face = 0; face < solid->getNumFaces(); ++face)
            solid->getFace(face)->setTag(-1);
        for (int edge = 0; edge < solid->getNumEdges(); ++edge)
            solid->getEdge(edge)->setTag(-1);
        group->attachSubNode(Owner<GNode>(solid.release()));
    }
    graphics->attachSubNode(Owner<GNode>(group.release()));
}

// In the frame of its type, a panel has reference planes around it. If the panel is tilted, they extend beyond it.
void setBoxOfAdaptiveComponent(const FamilyInstance& instance, GRep* graphics) {
    // Leaves hidden nodes and reference faces out of the outline, so that planes reaching beyond a
    // tilted panel don't enlarge its box.
    const kvo::Closure1<const GNode*, bool> isExcluded = [](const GNode* node) {
        return node->isHidden() || node->hasFlag(NodeFlag::ReferenceFace);
    };
    Outline box;
    // If the first reference isn't of this kind, or no outline can be computed, the box that the
    // graphics already have is kept.
    if (!asKindOf<FlexGeomInstFamRef>(instance.getFamilyRef(0)) ||
        GOutliner::computeOutline(graphics, &box, &isExcluded) != Err_Success)
        return;
    graphics->setBBox(box);
}

// ---- Dependencies of the finish ----------------------------------------------------------------------------------

void addLevelNameParents(const FamilyInstance& instance, const Family& family, Arr<Atom>* parents) {
    if (!hasLevelRefs(&instance, true) || family.isInPlace())
        return;
    const StructColumnCurveDriver* column = instance.getStructColumnCurveDriver();
    const FamilyRef* top = instance.getFamilyRef(1);
    // A column takes the level from its driver, even if it also has a second reference. Other
    // instances take it from reference 1. With neither, the id stays invalid and no dependency is
    // added.
    const ElementId level = column ? column->getRefLevelId(0) : top ? top->getRefId() : ElementId();
    if (level.isValid())
        parents->append(Atom(AtomType::Param, level, DATUM_TEXT));
}

// Title blocks show values of their sheet and the project; annotation shows values of its type.
void addLabelParents(const FamilyInstance& instance, const FamilySymbol& type, Arr<Atom>* parents) {
    const ElementId category = instance.getCategoryId();
    if (category != OST_TitleBlocks && category != OST_GenericAnnotation)
        return;
    const ADocument* doc = instance.getDocument();
    addTagLabelParents(doc, type.getTagNotes(), instance.getId(), parents);
    if (category != OST_TitleBlocks)
        return;
    // The sheet comes from the owner view of the title block. Either id may be invalid, and is
    // then left out.
    for (ElementId id : {instance.getOwnerDBViewId(), ProjectInfo::getProjectInfoId(doc)})
        if (id.isValid())
            parents->append(Atom(AtomType::Finish, id));
}

// Lists what must be up to date before the finish does its work. Whatever the finish newly reads
// from other elements needs an atom here, or the instance could be finished with old values.
void addFinishParents(const FamilyInstance& instance, Arr<Atom>* parents) {
    const ADocument* doc = instance.getDocument();
    parents->append(GeoLocation::getProjectCoordinatesAtom(doc));
    parents->append(GeoLocation::getSharedCoordinatesAtom(doc));
    if (const FamilySymbol* type = instance.getComputedSymbol()) {
        parents->append(Atom(AtomType::ElemName, type->getSymbolFamilyId()));
        if (const Family* family = type->getSymbolFamily())
            addLevelNameParents(instance, *family, parents);
        addLabelParents(instance, *type, parents);
    }
    if (const FamInstUserData* data = instance.getFamInstUserData())
        data->getParents(&instance, parents);
    // Components are finished before the instance that contains them.
    for (const auto& [id, index] : instance.getSubInstTable())
        parents->append(Atom(AtomType::Finish, id));
    Arr<ElementId> points;
    ElementId csysId;
    if (hasFlexGeomPointElems(&instance, &points, &csysId)) {
        // The coordinate system is treated like one more point, so the validity test in the loop
        // covers it as well.
        points.push_back(csysId);
        for (ElementId id : points)
            if (id.isValid())
                parents->append(Atom(AtomType::Finish, id));
    }
    if (instance.instHasUnattachedCuttingVoids()) {
        // The choice of hosts can change without any cut changing, so it's a dependency of its
        // own, beside the atoms of the cuts found below.
        parents->append(Atom(AtomType::ExplicitHosts, instance.getId()));
        const FamilyInstance& top = getOutermost(instance);
        if (isVisibleOnlyInCuts(top))
            for (ElementId id : top.getExplicitHostIds())
                if (const ChosenCut cut = findChosenCut(top, id); cut.step)
                    parents->append(cut.atom);
    }
    const ElementId category = instance.getCategoryId();
    const DLLAccess_Loadwise& analysis = DLLAccess_Loadwise::getInstance();
    if ((category == OST_StructuralFraming || category == OST_StructuralColumns) &&
        instance.getAnalyticalModelId().isValid())
        analysis.addAnalyticalParents(&instance, parents);
}

}  // namespace

// Has two modes. With a list, it only collects dependencies and returns; with null, it does the
// work. The specification comes first in both modes, and its error ends the call before anything
// else happens.
Err FamilyInstance::finishOrGetParents(Arr<Atom>* parents) {
    if (const Err err = m_oFamInstSpec ? m_oFamInstSpec->finishOrGetParents(parents) : Err_Success)
        return err;
    if (parents) {
        // Dropped before the helpers ask for the category.
        m_cachedCategoryId = ElementId();
        addFinishParents(*this, parents);
        return InsertableInst::finishOrGetParents(parents);
    }
    if (!isInputWaiting(*this)) {  // everything requested has been applied or rejected
        dropHandlePositions();
        // The input is compared with an empty set first, so write access is requested only if
        // there is something to clear.
        if (const FamilyParams nothing; !m_pInputInstParams->areParamsEqual(getDocument(), nothing, false))
            getInputInstanceParamsForWrite()->assign(nothing);
    }
    XYZ direction;
    getRefDir(&direction, true);
    // The comparison has a tolerance, so rounding differences don't touch the placement and set
    // off further regeneration.
    if (!vecAlmostEqual(direction, m_RefDir)) {
        preTouch();
        m_RefDir = direction;
        touchPlacement();
    }
    regenLeaders();
    // In arrays and groups, a component can be recreated on another level and keep its parts, so their level is updated
    // here. The same applies to the panels and mullions of a glass front.
    const Element* whole = getSuperInstance();
    if (isCurtainPanel(this) || isMullion(this))
        whole = getHost();
    // The level is adjusted before the base class finishes the instance. An instance that belongs
    // to no whole keeps its own level.
    if (whole && whole->getAssocLevelId() != getAssocLevelId())
        setAssocLevelId(whole->getAssocLevelId());
    // Ends here on an error, before the graphics are changed below.
    if (InsertableInst::finishOrGetParents(nullptr))
        return Err_Failure;
    // An instance without graphics skips this block, but the requests after it are still made.
    if (GRep* graphics = getGRepForWrite()) {
        if (isHiddenByGrid(*this))
            graphics->setDisplayCode(DisplayCode::Hidden);
        if (m_oFamInstUserData) {
            OwnerArr<GGroup> groups;
            m_oFamInstUserData->onFinish(this, groups, {this, m_oFamInstUserData});
            for (int i = 0; i < groups.size(); ++i)
                graphics->attachSubNode(std::move(groups.ownerAt(i)));
        }
        if (const FamInstCurveDriver* driver = getFamInstCurveDriver())
            if (Owner<GGroup> steering = driver->generateGraphicsForControlData(this))
                graphics->attachSubNode(Owner<GNode>(steering.release()));
        addVoidGraphics(*this, graphics);
        // The box is computed after the groups of user data, the curve driver and the voids have
        // been attached, because an outline taken earlier would miss them.
        setBoxOfAdaptiveComponent(*this, graphics);
        setBoxOfTrimmedPanel(this);
    }
    setHideAnalyticalCurvesInInPlaceFamilies();
    requestAnalyticalModel(*this);
    requestCurvedBeamStep(*this);
    followNewCutsOfType(this);
    return Err_Success;
}

void FamilyInstance::regenLeaders() {
    // Returns before preTouch, so an instance without leaders isn't marked as changed here.
    if (m_leaders.empty())
        return;
    preTouch();
    for (Leader* leader : m_leaders)
        leader->regen(getOwnerDBView(), this, this);
}
