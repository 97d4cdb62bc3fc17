// Cuts the solids of border panels and their parts down to the visible piece of the tile during
// regeneration. The base class's regen asks the virtual getCutter for the cutter and the element's
// solids, then intersects each solid with the cutter or empties the solids if nothing of the tile
// remains. The step classes differ in where the cutter comes from: the panel's step builds it, a
// replica asks the step of the containing instance, and a standalone step places a copy of the one
// it owns. The bounding box is set separately, from the solids that the trimming step leaves.
#define A_SOURCE "Elem\\CutBorderTileGStep"
#include "Adaptive/CutBorderTileGStep.h"

#include "Adaptive/CutBorderTileCutter.h"
#include "Adaptive/TilePatternTileFamRef.h"
#include "Formex/Geometry.h"
#include "Formex/Solids.h"
#include "Instances/FamilyInstance.h"
#include "Instances/SubInstances.h"
#include "Ostrel/ADDTable.h"
#include "Ostrel/ADumpContext.h"
#include "Ostrel/DbgWarn.h"
#include "Ostrel/Outline.h"
#include "Pictal/GRep.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/AtomType.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Parameters/ParameterValue.h"
#include "TovelDB/Regeneration/GeomStepList.h"
#include "TovelDB/Transactions/FailureIds.h"
#include "TovelDB/Transactions/FailureMessage.h"
#include "Types/FamilySymbol.h"

A_CLASS_DEF(CutBorderTileGStepBase, GeomStep, A_ABSTRACT)
A_FIELDS(CutBorderTileGStepBase, 2, A_F(m_cutterType), A_F(m_failedLastTime))
A_CLASS_DEF(CutBorderTileGStep, CutBorderTileGStepBase, A_CREATE)
A_FIELDS(CutBorderTileGStep, 1)
A_CLASS_DEF(CutBorderTileReplicaGStep, CutBorderTileGStepBase, A_CREATE)
A_FIELDS(CutBorderTileReplicaGStep, 1, A_F(m_superGStepId))
A_CLASS_DEF(CutBorderTileGStepStandalone, CutBorderTileGStepBase, A_CREATE)
A_FIELDS(CutBorderTileGStepStandalone, 1, A_F(m_oGeom))

// ---- Cutting -------------------------------------------------------------------------------------------------------

bool isBorderTileToTrim(const Element* panel) {
    // A missing parameter, or one that isn't an integer, counts as not to be trimmed; any integer
    // other than 0 asks for trimming.
    const Owner<ParameterValue> extents = panel->getParameterValue(TILE_PATTERN_FAMREF_COMPONENT_EXTENTS);
    return extents && extents->isInteger() && extents->asInteger() != 0;
}

// The face may change while panel and type stay the same.
void addTileAtoms(const FamilyInstance* panel, Arr<Atom>* parents) {
    const Family* family = panel->getFamInstFamily();
    if (const FamilyRef* tile = panel->getFamilyRef(0); family && isTilePatternFamRef(tile, nullptr))
        tile->addFamInstParentAtoms(family, parents);
}

void CutBorderTileGStepBase::getParents(Arr<Atom>* parents) const {
    const auto* instance = asKindOf<FamilyInstance>(getElement());
    if (!instance)
        return;
    parents->push_back(Atom(AtomType::Finish, instance->getComputedSymbolId()));
    // AddRemoveCutBorderTileGStep runs under this same atom, so the decision whether to trim comes
    // before the cut.
    parents->push_back(Atom(AtomType::BorderTileCut, instance->getId()));
    addTileAtoms(instance, parents);
}

// A panel that can't be cut stays whole, with a warning.
Err CutBorderTileGStepBase::regen(Element* element) {
    const auto* instance = asKindOf<FamilyInstance>(element);
    // Parts skip the test of the extents, which is made on the panel: a replica step does it in
    // its own regen, and a standalone step checks for its adder instead.
    const bool isPart = instance && instance->getSuperInstanceId().isValid();
    if (!isPart && !isBorderTileToTrim(element)) {
        reportTrimmingProblem(*this, "Regenerating CutBorderTileGStep for non-border tile. Ignoring request.");
        return Err_Success;
    }
    Owner<Geometry> cutter;
    Arr<Geometry*> solids;
    bool trimAway = false;
    getCutter(&cutter, element, &trimAway, &solids);
    // No cutter is a failure only if something was there to cut. An element without solids passes
    // quietly, and so does a tile that is gone, where an empty cutter is the expected result.
    bool hasFailed = !cutter && !trimAway && !solids.empty();
    if (hasFailed)
        reportTrimmingProblem(*this, "Failed to create cutter for panel.");
    // If getCutter gave neither a cutter nor trimAway, the loop doesn't start and the solids stay
    // as they are.
    for (int i = 0; i < solids.size() && (cutter || trimAway); ++i) {
        if (trimAway) {
            solids[i]->removeAll();
            continue;
        }
        BooleanOptionsCopy options;
        options.index = i;
        solids[i]->setGenerator(this);
        // The solid is changed in place, while the cutter is needed again for the next one, so
        // only a copy of the cutter may be used up.
        if (booleanSolidsCopySecondOperand(solids[i], *cutter, BooleanOperation::Intersection, options) == Err_Success)
            continue;
        // The remaining solids are still cut after a failure. With three solids of which the
        // second fails, the first and third are trimmed, the second stays whole, and one message
        // is posted for the element.
        hasFailed = true;
        reportTrimmingProblem(*this, "Boolean failed to intersect the panel with the cutter.");
    }
    if (hasFailed) {
        Owner<FailureMessage> message(new FailureMessage(CreationFailures::CannotCreateCutoutWarn));
        message->setFailingElement(element->getId());
        element->getDocument()->postFailure(std::move(message));
    }
    // regen reports success even when a cut failed, so this field is where the step remembers the
    // failure.
    m_failedLastTime = hasFailed;
    return Err_Success;
}

// Besides its solids, the type contains untrimmed faces, which would make the box too large.
void setBoxOfTrimmedPanel(FamilyInstance* panel) {
    // The first trimming step in the list decides, and the search ends there. The list also holds
    // Join steps of other kinds, which are passed over.
    for (const GeomStep* step : panel->getGeomSteps().getGList(GStepType::Join)) {
        Outline box;
        if (!asKindOf<CutBorderTileGStepBase>(step))
            continue;
        getPanelGeometries(*step, panel, &box);
        // An empty box means that no solid is left. The graphics then aren't opened for writing
        // and keep the box they have.
        if (GRep* graphics = box.isEmpty() ? nullptr : panel->getGRepForWrite())
            graphics->setBBox(box);
        return;
    }
}

// ---- Panels --------------------------------------------------------------------------------------------------------

namespace {

void addBoxesOfParts(const FamilyInstance& panel, Outline* box) {
    Arr<const FamilyInstance*> instances;
    panel.addAllInstances(nullptr, &instances);
    for (const FamilyInstance* part : instances) {
        Outline own;
        // The panel itself may be in the list, but the box that the caller passes in already
        // covers its solids.
        if (part != &panel && part->getBBox(&own))
            box->addOutline(own);
    }
}

}  // namespace

// A panel without solids returns with trimAway still set and no cutter. The size of the cutter
// depends on `solids`: regen passes a list and gets a cutter for the panel's own box, while
// callers that cut parts pass null and get one that also spans the parts, which may reach beyond
// the panel.
void CutBorderTileGStep::getCutter(Owner<Geometry>* cutter, Element* element, bool* trimAway,
                                   Arr<Geometry*>* solids) const {
    *trimAway = true;
    cutter->reset();
    Outline box;
    const Arr<Geometry*> found = getPanelGeometries(*this, element, &box);
    if (found.empty())
        return;
    if (solids)
        *solids = found;
    else if (const auto* panel = asKindOf<FamilyInstance>(element))
        addBoxesOfParts(*panel, &box);  // the cutter is also used for the parts
    // The tolerances come from the first solid, which exists because an empty list has returned
    // above.
    BorderTileCutter made = makeBorderTileCutter(*this, box, found[0]->getEpsCntrl());
    *trimAway = made.isTileGone;
    *cutter = std::move(made.solid);
}

// ---- Parts that use their panel's step -----------------------------------------------------------------------------

void CutBorderTileReplicaGStep::dump(ADumpContext& out) const {
    CutBorderTileGStepBase::dump(out);
    out.printf(" [m_superGStepId = %d]", m_superGStepId);
}

// Null if the element is no part, has lost its containing instance, or that instance no longer has
// the step. regen takes null as the sign to remove this step.
const GeomStep* CutBorderTileReplicaGStep::findSuperGStep() const {
    const auto* part = asKindOf<FamilyInstance>(getElement());
    const FamilyInstance* super = part ? part->getSuperInstance() : nullptr;
    return super ? super->getGeomSteps().findGStep(m_superGStepId) : nullptr;
}

void CutBorderTileReplicaGStep::getParents(Arr<Atom>* parents) const {
    const auto* part = asKindOf<FamilyInstance>(getElement());
    if (part && part->getSuperInstance())
        parents->push_back(Atom(AtomType::GeomStep, part->getSuperInstanceId(), m_superGStepId));
    CutBorderTileGStepBase::getParents(parents);
}

Err CutBorderTileReplicaGStep::regen(Element* element) {
    const auto* panel = asKindOf<FamilyInstance>(element);
    // Climbs from the part itself to the nearest instance with a tile pattern reference; `panel`
    // ends as null if there is none, and the part is then cut without the test of the extents.
    while (panel && !isTilePatternFamRef(panel->getFamilyRef(0), nullptr))
        panel = panel->getSuperInstance();
    if (findSuperGStep())  // the panel's step may be about to be deleted
        return panel && !isBorderTileToTrim(panel) ? Err_Success : CutBorderTileGStepBase::regen(element);
    element->getGeomStepsForWrite().removeGeomStepDeferred(getId());  // the panel is no longer trimmed
    return Err_Success;
}

void CutBorderTileReplicaGStep::getCutter(Owner<Geometry>* cutter, Element* element, bool* trimAway,
                                          Arr<Geometry*>* solids) const {
    *trimAway = true;
    cutter->reset();
    const auto* part = asKindOf<FamilyInstance>(getElement());
    if (!part || !part->getSuperInstance()) {
        A_WARN("My super FamInst is gone.");
        return;
    }
    const auto* step = asKindOf<CutBorderTileGStepBase>(findSuperGStep());
    if (!step)
        return;
    if (solids)
        *solids = getPanelGeometries(*this, element, nullptr);
    // Null `solids` makes the panel's step size its box for the parts, too. For a part within a
    // part, the request climbs one level at a time: the inner replica asks the outer replica,
    // which asks the panel's step. If the part has no solids, the cutter isn't built at all.
    if (!solids || !solids->empty())
        step->getCutter(cutter, element, trimAway, nullptr);
}

// ---- Parts with their own cutter -----------------------------------------------------------------------------------

CutBorderTileGStepStandalone::CutBorderTileGStepStandalone() = default;
// Defined here because the header only declares Geometry, and destroying the owned cutter needs
// the complete type.
CutBorderTileGStepStandalone::~CutBorderTileGStepStandalone() = default;
CutBorderTileGStepStandalone::CutBorderTileGStepStandalone(Element* part, int cutterType, Owner<Geometry> cutter)
    : CutBorderTileGStepBase(part, cutterType), m_oGeom(std::move(cutter)) {}

void CutBorderTileGStepStandalone::setOwnCutter(Owner<Geometry> cutter) { m_oGeom = std::move(cutter); }

void CutBorderTileGStepStandalone::getParents(Arr<Atom>* parents) const {
    parents->push_back(Atom(AtomType::SubInstanceGeomStep, getElement()->getId(), getId()));
    CutBorderTileGStepBase::getParents(parents);
}

Err CutBorderTileGStepStandalone::regen(Element* element) {
    // The step lives only as long as its part has an adder for it. Otherwise it removes itself and
    // reports that it did nothing.
    if (subInstHasGStepAdder(asKindOf<FamilyInstance>(element)))
        return CutBorderTileGStepBase::regen(element);
    element->getGeomStepsForWrite().removeGeomStepDeferred(getId());
    setStepDidNothing(true);
    return Err_Success;
}

void CutBorderTileGStepStandalone::getCutter(Owner<Geometry>* cutter, Element* element, bool* trimAway,
                                             Arr<Geometry*>* solids) const {
    *trimAway = true;
    cutter->reset();
    if (!m_oGeom || !m_oGeom->hasFaces())
        return;
    *trimAway = false;
    if (solids) {
        *solids = getPanelGeometries(*this, element, nullptr);
        if (solids->empty())
            return;
    }
    // The stored cutter must stay in the coordinates of the family for the next regeneration, so a
    // copy is moved to the place of the containing instance.
    Owner<Geometry> copy = m_oGeom->copy();
    const auto* part = asKindOf<FamilyInstance>(getElement());
    if (const FamilyInstance* super = part ? part->getSuperInstance() : nullptr) {
        Trf place = super->getTrf(), mirrored;
        if (super->isMirrored()) {
            FamilySymbol::getMirrorTrf(&mirrored);
            // The right-hand factor acts first: the cutter is mirrored within the family and then
            // placed.
            place = place * mirrored;
        }
        // Returning here leaves the cutter null and trimAway false, which regen treats as a
        // failure if there are solids: the part stays whole and the user is warned.
        if (copy->transform(place) != Err_Success) {
            A_WARN("Geom transformation failed");
            return;
        }
    }
    *cutter = std::move(copy);
}
