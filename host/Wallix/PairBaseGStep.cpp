/*
 * Lets one element lose the volume that it shares with another. A step sits among the join steps
 * of the element that is cut and holds the id of the cutter, not its shape. First getParents names
 * what the result depends on; then regen fetches the solids of the cutter, subtracts them from
 * each solid of the element and tidies up the bodies that remain. Both halves ask getStateOfOther,
 * because the state named as a parent has to be the state that is read. Steps are added through
 * addPairStep, which keeps a pair from being listed twice with the same class.
 */
#include "Wallix/PairBaseGStep.h"

#include "Formex/Geometry.h"
#include "Formex/SolidQueries.h"
#include "Formex/Solids.h"
#include "Kernova/Curves/CurveDriver.h"
#include "Kernova/Instances/CopyGeomToInstGStep.h"
#include "Kernova/Instances/Instance.h"
#include "Ostrel/ADDTable.h"
#include "Ostrel/Outline.h"
#include "Pictal/GCurve.h"
#include "Pictal/GRep.h"
#include "Pictal/Pick.h"
#include "TovelDB/DLLAccess_Tarnhold.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Document/ElementType.h"
#include "TovelDB/Document/GeomRef.h"
#include "TovelDB/Project/ElemsCoexist.h"
#include "TovelDB/Regeneration/ElemGeometry.h"
#include "TovelDB/Regeneration/GeomStepList.h"
#include "TovelDB/Regeneration/RegenTempDataEntry.h"
#include "TovelDB/Transactions/FailureDefinition.h"
#include "TovelDB/Transactions/FailureMessage.h"
#include "Wallix/CleanPairGStep.h"
#include "Wallix/CutPairGStep.h"
#include "Wallix/HostObj.h"
#include "Wallix/HostSolids.h"

#include <algorithm>
#include <limits>
#include <utility>
#include <vector>

A_CLASS_DEF(PairBaseGStep, GeomStep, A_ABSTRACT)
A_FIELDS(PairBaseGStep, 1, A_F(m_withId))
A_CLASS_DEF(CutPairGStep, PairBaseGStep, A_CREATE)
A_FIELDS(CutPairGStep, 1, A_F(m_isCoping), A_F(m_isUserSet), A_F(m_rest))

// ---- All pairs ----------------------------------------------------------------------------------------------------

void PairBaseGStep::getParents(Arr<Atom>* parents) const {
    addParentsOfSolids(getOtherElement(m_withId), parents, getStateOfOther());
}

// Finds the step after which the element's solids have the wanted state, and depends on that one.
// For JoinedEnds, the last join step that doesn't run after others replaces the last solid step of
// type Element. Without such an Element step, an instance depends on its type, its transform and
// the solids of the type instead; any other element adds no parent.
void PairBaseGStep::addParentsOfSolids(const Element* element, Arr<Atom>* parents, GStepType::Enum state) {
    if (element && state == GStepType::Cut)
        return parents->push_back(Atom(AtomType::Finish, element->getId()));
    int last =
        element && element->hasGeomSteps() ? element->getGeomSteps().lastBRepGStepFromType(GStepType::Element) : -1;
    if (last >= 0 && state == GStepType::JoinedEnds)
        for (const GeomStep* step : element->getGeomSteps().getGList(GStepType::Join))
            if (!step->runsAfterOthers())
                last = step->getId();
    if (last >= 0) {
        parents->push_back(Atom(AtomType::GeomStep, element->getId(), last));
    } else if (const auto* instance = asKindOf<Instance>(element)) {
        for (const int type : {AtomType::TypeInUse, AtomType::SettledType, AtomType::InstanceTransform})
            parents->push_back(Atom(type, element->getId()));
        if (const ElementType* type = instance->getSymbol())
            parents->push_back(CopyGeomToInstGStep::getSolidsAtom(*type));
    }
}

// Returns copies that the caller owns. Geometry that has no faces or is open encloses no volume to
// subtract, so it is left out, and the result may be empty.
OwnerArr<Geometry> PairBaseGStep::makeSolidsOfOther() const {
    OwnerArr<Geometry> copies;
    OwnerArr<ElemGeometry> solids;
    ElemGeometry::makeElemGeometries(getOtherElement(m_withId), &solids, getStateOfOther());
    for (const ElemGeometry* solid : solids)
        if (solid->getGeometry()->hasFaces() && !solid->getGeometry()->isGeometryOpen())
            if (Owner<Geometry> copy = solid->makeModelGeometry())
                copies.append(std::move(copy));
    return copies;
}

constexpr FailureDefinitionId kNotCut{"7C1D4E92-3A58-4F06-B9E4-61D8A2C7F035"};
const RegisterFailureDefinition kDefinition =
    defineFailure(kNotCut, FailureSeverity::Warning, {"String_Wallix_NotCut", 60512});

// A failed cut isn't returned as an error: the element keeps a usable solid, the user gets a
// warning, and the answer is Err_Success. The change callback runs for each solid that still has
// faces after the cut, even if the operation reported an error.
Err PairBaseGStep::subtractOther(Element* element, const kvo::Closure1<Geometry*, void>* change) {
    const OwnerArr<Geometry> tools = makeSolidsOfOther();
    if (tools.empty() || !element->getGRep())
        return Err_Success;
    bool failed = false;
    for (Geometry* solid : findSolids(element)) {
        // The copy has to be made before the operation, which changes the solid in place. It is
        // put back if nothing is left of the solid, and a warning follows unless mayBeSwallowed
        // allows that outcome.
        Owner<Geometry> uncut(new Geometry(*solid));
        solid->setGenerator(this);
        std::vector<SecondOperand> others;
        for (int i = 0; i < tools.size(); ++i)
            others.push_back({.solid = tools[i], .index = i - 1});
        failed |= booleanSolidsCopySecondOperands(solid, &others, BooleanOperation::Difference) != Err_Success;
        if (!solid->hasFaces()) {
            solid->acquireGeometry(std::move(uncut));
            failed |= !mayBeSwallowed();
        } else if (change) {
            (*change)(solid);
        }
    }
    // Posted after the loop, so an element with several uncut solids gives one warning per step
    // and not one per solid.
    if (failed)
        reportNotCut();
    return Err_Success;
}

void PairBaseGStep::reportNotCut() const {
    getDocument()->postFailure(Owner<FailureMessage>(new FailureMessage(kNotCut, {getElement()->getId(), m_withId})));
}

// Returns the first match, or null. An invalid withId matches any step of the class, so callers
// that mean a particular element have to check the id first, as cuttingWith does.
const PairBaseGStep* PairBaseGStep::findPairStep(const Element* element, ElementId withId,
                                                 const ARuntimeClass* stepClass) {
    if (!element || !element->hasGeomSteps())
        return nullptr;
    // The class has to be exactly the same one, not a derived one, which also makes the cast below
    // valid.
    for (const GeomStep* step : element->getGeomSteps().getGList(GStepType::Join))
        if (step->getRuntimeClass() == stepClass) {
            const auto* pair = static_cast<const PairBaseGStep*>(step);
            if (!withId.isValid() || pair->m_withId == withId)
                return pair;
        }
    return nullptr;
}

// Takes ownership of the step. It is refused if its other element isn't in the document or is the
// element itself. If the pair is already there, the answer is success, but the new step is
// discarded together with any settings that differ from the present one.
Err PairBaseGStep::addPairStep(Element* element, Owner<PairBaseGStep> step) {
    if (!element->getDocument()->getElement(step->m_withId) || step->m_withId == element->getId())
        return Err_InvalidInput;
    if (findPairStep(element, step->m_withId, step->getRuntimeClass()))
        return Err_Success;
    element->preTouch();
    element->getGeomStepsForWrite().addGStep(step.release());
    return Err_Success;
}

// Accepts null, so that callers can pass on the result of a search directly. The answer is then
// false and the element isn't touched.
bool PairBaseGStep::removePairStep(Element* element, const PairBaseGStep* step) {
    if (!step)
        return false;
    element->preTouch();
    return element->getGeomStepsForWrite().removeGStep(step->getId());
}

void PairBaseGStep::addDeletionParentsGStep(DeletionParentsArgs*, kvo::Set<ElementId>*,
                                            kvo::Set<ElementId>* referenced) const {
    if (referenced)
        referenced->insert(m_withId);
}

bool PairBaseGStep::updateForDeletionGStep(UpdateForDeletionArgs*, const kvo::Closure1<ElementId, bool>& isDeleted,
                                           ADocument*) {
    return isDeleted(m_withId);
}

void PairBaseGStep::getGeneratingElementIds(kvo::Set<ElementId>* ids) const { ids->insert(m_withId); }

// ---- Cuts ---------------------------------------------------------------------------------------------------------

const CutPairGStep* CutPairGStep::getCutPairStep(const Element* element, ElementId cutterId, bool) {
    return findPairStep<CutPairGStep>(element, cutterId);
}
bool CutPairGStep::cuttingWith(const Element* element, ElementId cutterId) {
    // The id is checked first because the search takes an invalid one as a wildcard: an element
    // with any cut at all would otherwise count as cut by it.
    return cutterId.isValid() && getCutPairStep(element, cutterId);
}
bool CutPairGStep::cuttingWith(const Element* element, const Element* cutter) {
    return cutter && cuttingWith(element, cutter->getId());
}

Arr<const CutPairGStep*> CutPairGStep::getAllCutPairSteps(const Element* element) {
    Arr<const CutPairGStep*> found;
    if (element && element->hasGeomSteps())
        for (const GeomStep* step : element->getGeomSteps().getGList(GStepType::Join))
            if (const auto* cut = asKindOf<CutPairGStep>(step))
                found.push_back(cut);
    return found;
}

namespace {

// If one of two elements cuts the other, they aren't joined as well.
void touchCleaning(const Element* element, ElementId cutterId) {
    const Element* cutter = element->getDocument()->getElement(cutterId);
    for (const CleanPairGStep* cleaning : {CleanPairGStep::getCleanPairStep(element, cutterId),
                                           CleanPairGStep::getCleanPairStep(cutter, element->getId())})
        if (cleaning)
            cleaning->markMyAtomTouched();
}

}  // namespace

// Two elements can't cut each other, or neither would keep the shared volume.
Err CutPairGStep::addCutPairStep(Element* element, ElementId cutterId) {
    return addCutPairStep(element, element->getDocument()->getElement(cutterId));
}
Err CutPairGStep::addCutPairStep(Element* element, const Element* cutter, Rest rest, bool isCoping) {
    if (!cutter || cuttingWith(cutter, element))
        return Err_InvalidInput;
    const CutPairGStep* present = getCutPairStep(element, cutter->getId());
    if (!present) {
        touchCleaning(element, cutter->getId());
        return addPairStep(element, Owner<PairBaseGStep>(new CutPairGStep(element, cutter->getId(), rest, isCoping)));
    }
    // The present step stays, with its id and its place in the list, and takes over the new rest.
    // Replacing it through addPairStep wouldn't work, since that leaves an existing pair as it is.
    if (present->m_rest != rest) {
        element->preTouch();
        static_cast<CutPairGStep*>(element->getGeomStepsForWrite().findGStepForWrite(present->getId()))->m_rest = rest;
        present->markMyAtomTouched();
    }
    return Err_Success;
}
bool CutPairGStep::removeCutPairStep(Element* element, ElementId cutterId, bool, bool) {
    const bool wasThere = removePairStep(element, getCutPairStep(element, cutterId));
    if (wasThere)
        touchCleaning(element, cutterId);
    return wasThere;
}
// Null means that the element doesn't exist. Otherwise the answer is a copy of the pick, moved to
// the original face if the element has a copy step that knows the history of the picked one. A
// pick without such a history comes back unchanged.
Owner<Pick> CutPairGStep::getOriginalPickBeforeCut(const ADocument* doc, const Pick& pick) {
    const Element* element = doc->getElement(pick.getElemId());
    if (!element)
        return nullptr;
    const CopyGeomToInstGStep* copy = pick.isInstance() ? nullptr : CopyGeomToInstGStep::getCopyStep(element);
    FaceHist history;
    GeomRef ref;
    Owner<Pick> original(new Pick(pick));
    if (copy && element->convertPickToGeomRef(pick, &ref) &&
        copy->getFaceHistForIdAndType(ref.getGeomTag(), FaceHistoryKind::CopiedFace, &history))
        element->convertGeomRefToPick(GeomRef(element->getId(), history[1], true), original.get());
    return original;
}

// If several members meet, a piece of one may remain behind the others. Such pieces are removed and don't cut later
// members, which fill their space.
namespace {

// A body counts as behind a joined end if even its innermost point lies less than one width inside
// that end. With a width of 0.5 and an end at 0, a body that reaches 0.4 inwards is behind it, and
// one that reaches 0.6 isn't. Bodies smaller than 0.01 * 0.5 * 0.5 * 0.5 = 0.00125 are crumbs, for
// which the limit is 5 * 0.5 = 2.5. Ends without a join are skipped, as no other member fills the
// space there.
bool isBeyondMemberEnd(const Element& member, const Geometry& body) {
    const CurveDriver& driver = *member.getCurveDriver();
    const GCurve* curve = driver.getCurve();
    const double width = driver.getJoinWidth(&member);
    const bool isCrumb = body.computeVolume() < 0.01 * width * width * width;  // of an acute corner
    for (const int end : {0, 1}) {
        const XYZ inwards = end == 0 ? curve->getTangent(0) : -curve->getTangent(1);
        if (driver.isJoinedAtEnd(end) &&
            body.getReach(inwards).high < vecDot(curve->getEnd(end), inwards) + (isCrumb ? 5 : 1) * width)
            return true;
    }
    return false;
}

// Returns whether there were any. The largest body is always kept.
bool dropPiecesBehindEnds(const Element& member, Geometry* solid) {
    OwnerArr<Geometry> bodies;
    if (!member.getCurveDriver() || !member.getCurveDriver()->getCurve() || findGeomComponents(*solid, &bodies) ||
        bodies.size() < 2)
        return false;
    int largest = 0;
    for (int i = 1; i < bodies.size(); ++i)
        if (bodies[i]->computeVolume() > bodies[largest]->computeVolume())
            largest = i;
    Arr<int> kept;
    for (int i = 0; i < bodies.size(); ++i)
        if (i == largest || !isBeyondMemberEnd(member, *bodies[i]))
            kept.push_back(i);
    if (kept.size() == bodies.size())
        return false;
    solid->removeAll();
    for (int i = kept.size() - 1; i >= 0; --i)
        solid->acquireGeometry(bodies.release(kept[i]));
    return true;
}

// The joint at which the element meets the member and others. With fewer than four members, no gaps remain behind them,
// and searching would only take time.
int findCommonJoint(const Element& element, const Element* member, Arr<EndInfo>* joined) {
    const CurveDriver* driver = member ? member->getCurveDriver() : nullptr;
    for (int end = 0; driver && end < 2; ++end) {
        joined->clear();
        driver->getElemsAtControlJoin(end, joined);
        const auto isElement = [&](const EndInfo& info) { return info.getElementId() == element.getId(); };
        if (joined->size() > 3 && std::any_of(joined->begin(), joined->end(), isElement))
            return end;
    }
    return -1;
}

// The other cuts of the member at this end, excluding elements that it only meets at its other end.
Arr<const CutPairGStep*> findCutsAtEnd(const Element& member, int end) {
    Arr<EndInfo> here, beyond;
    member.getCurveDriver()->getElemsAtControlJoin(end, &here);
    member.getCurveDriver()->getElemsAtControlJoin(1 - end, &beyond);
    const auto isAmong = [](const Arr<EndInfo>& joined, ElementId id) {
        return std::any_of(joined.begin(), joined.end(), [id](const auto& info) { return info.getElementId() == id; });
    };
    Arr<const CutPairGStep*> cuts;
    for (const CutPairGStep* cut : CutPairGStep::getAllCutPairSteps(&member))
        if (isAmong(here, cut->getWithId()) || !isAmong(beyond, cut->getWithId()))
            cuts.push_back(cut);
    return cuts;
}

// Caches what remains of a member at a joint for all elements cut by it, until an end there is regenerated.
class KeptAtJoint : public RegenTempDataEntry {
    A_CLASS(KeptAtJoint)
public:
    using States = std::vector<SharedConst<GRep>>;
    KeptAtJoint(States states, const OwnerArr<Geometry>& solids)
        : RegenTempDataEntry(true), m_states(std::move(states)), m_solids(copyAll(solids)) {}

    // Compares the snapshots by identity and in order, not by their content. A regenerated
    // snapshot is a different object, so the entry no longer fits even if the shape came out the
    // same.
    bool isOf(const States& states) const {
        return std::equal(states.begin(), states.end(), m_states.begin(), m_states.end(),
                          [](const auto& a, const auto& b) { return a.get() == b.get(); });
    }
    // Hands out copies, because the caller takes the solids over and may change them while the
    // entry has to serve further elements.
    OwnerArr<Geometry> getSolids() const { return copyAll(m_solids); }

private:
    static OwnerArr<Geometry> copyAll(const OwnerArr<Geometry>& solids) {
        OwnerArr<Geometry> copies;
        for (const Geometry* solid : solids)
            copies.append(solid->copy());
        return copies;
    }
    States m_states;  // of the ends of the member and its cutters
    OwnerArr<Geometry> m_solids;
};

}  // namespace
A_CLASS_DEF(KeptAtJoint, RegenTempDataEntry, A_KIND_ONLY)

OwnerArr<Geometry> CutPairGStep::makeSolidsOfOther() const {
    // Each request from outside begins with an empty set, which the recursion below fills.
    kvo::Set<ElementId> asked;
    return makeSolidsOfOther(&asked);
}
// The set holds the elements whose solids are being worked out further up in the recursion. Say A
// is cut by B, B by C, C by A, and all meet at one joint: starting at A, the set grows to B, C, A;
// then B is asked for again, can't be inserted, and gives its plain solids, which ends the circle.
OwnerArr<Geometry> CutPairGStep::makeSolidsOfOther(kvo::Set<ElementId>* asked) const {
    Arr<EndInfo> joined;
    const Element* other = getOtherElement(getWithId());
    const int end = m_rest == Everything ? findCommonJoint(*getElement(), other, &joined) : -1;
    if (end < 0 || !asked->insert(other->getId()).second)
        return PairBaseGStep::makeSolidsOfOther();
    OwnerArr<Geometry> solids = makeSolidsKeptAtJoint(*other, end, asked);
    // Taken out again, so that the set describes the current path and not everything visited.
    // Another branch that reaches the same element can still have its pieces removed.
    asked->erase(other->getId());
    return solids;
}

// The complete solids, unless pieces are removed.
OwnerArr<Geometry> CutPairGStep::makeSolidsKeptAtJoint(const Element& other, int end,
                                                       kvo::Set<ElementId>* asked) const {
    const Arr<const CutPairGStep*> cuts = findCutsAtEnd(other, end);
    OwnerArr<Geometry> solids = PairBaseGStep::makeSolidsOfOther(), tools, kept;
    if (cuts.empty())
        return solids;
    KeptAtJoint::States states;
    const auto addState = [&](const Element* element) {
        if (const auto* state = element ? element->getGeomSnapshots().get(GStepType::JoinedEnds) : nullptr)
            states.push_back(*state);
    };
    addState(&other);
    for (const CutPairGStep* cut : cuts)
        addState(getOtherElement(cut->getWithId()));
    // An element without a snapshot adds no state. With three cutters, four states are needed; if
    // just three are found, the entry can't be compared reliably, so it is neither used nor
    // stored.
    const bool isKnown = int(states.size()) == cuts.size() + 1;
    // End 0 gives -2 and end 1 gives -3, so each end has its own entry. Both stay below -1, which
    // stands for a step that wasn't found.
    const Atom key(AtomType::GeomStep, other.getId(), -2 - end);
    if (const auto* before = asKindOf<KeptAtJoint>(getDocument()->getRegenTempDataEntry(key));
        before && isKnown && before->isOf(states))
        return before->getSolids();
    for (const CutPairGStep* cut : cuts) {
        OwnerArr<Geometry> all = cut->makeSolidsOfOther(asked);
        for (int i = 0; i < all.size(); ++i)
            tools.append(all.release(i));
    }
    for (int i = 0; i < solids.size(); ++i) {
        Owner<Geometry> whole = solids.release(i), rest(new Geometry(*whole));
        rest->setGenerator(nullptr);
        // Turns false at the first operation that fails or leaves nothing, and the remaining tools
        // are then skipped. In that case the whole solid is used, as it is when the trial removes
        // no piece.
        bool isCut = true;
        for (const Geometry* tool : tools)
            isCut = isCut && !booleanSolidsCopySecondOperand(rest.get(), *tool, BooleanOperation::Difference) &&
                    rest->hasFaces();
        kept.append(isCut && dropPiecesBehindEnds(other, rest.get()) ? std::move(rest) : std::move(whole));
    }
    if (isKnown)
        getDocument()->setRegenTempDataEntry(key, new KeptAtJoint(std::move(states), kept));
    return kept;
}

// Where ends meet, both contain the shared volume until one is cut. Elements at which a column ends are used in their
// state before joins, because a floor may be joined to beams that rest on this very column.
GStepType::Enum CutPairGStep::getStateOfOther() const {
    return m_rest != Everything && asKindOf<HostObj>(getOtherElement(getWithId())) ? GStepType::Element
                                                                                   : GStepType::JoinedEnds;
}

// A column attached to the cutter follows it first, and may then end there without a cut.
void CutPairGStep::getParents(Arr<Atom>* parents) const {
    PairBaseGStep::getParents(parents);
    Arr<EndInfo> joined;
    const Element* other = getOtherElement(getWithId());
    // The solids of the other member depend on its own cutters at the joint, even on those that
    // never meet this element. Without them as parents, a moved cutter would leave this cut out of
    // date.
    if (const int end = findCommonJoint(*getElement(), other, &joined); end >= 0)
        for (const CutPairGStep* cut : findCutsAtEnd(*other, end))
            addParentsOfSolids(getOtherElement(cut->getWithId()), parents, GStepType::JoinedEnds);
    // Lower gives 1 and any other rest gives 0.
    if (m_rest != Everything)
        parents->push_back(Atom(AtomType::ColumnAttachment, getElement()->getId(), m_rest == Lower));
    // The phases are parents of their own, since a changed phase needn't change any solid but
    // still has to run this step again.
    for (const ElementId id : {getElement()->getId(), getWithId()})
        for (const ElementId phase : {PHASE_CREATED, PHASE_DEMOLISHED})
            parents->push_back(Atom(AtomType::Param, id, phase.getInt()));
}

// Views show hosts without the effects of elements that don't exist in them. All other elements look the same in every
// view.
Err CutPairGStep::regen(Element* element) {
    if (!asKindOf<HostObj>(element) && !mayRelyOn(element, getOtherElement(getWithId())))
        return Err_Success;
    if (m_rest == Everything) {
        const kvo::Closure1<Geometry*, void> dropPieces = [&](Geometry* solid) {
            // Here the element drops its own leftovers by the rule that makeSolidsKeptAtJoint
            // applies when the element cuts others. Both have to agree, or a gap or a doubled
            // volume would remain at the joint.
            dropPiecesBehindEnds(*element, solid);
        };
        return subtractOther(element, &dropPieces);
    }
    // Without an instance, nobody can object to the cut, and it takes place.
    DLLAccess_Tarnhold* families = DLLAccess_Tarnhold::getInstance();
    if (families && families->suppressColumnJoinCut(element, getOtherElement(getWithId())))
        return Err_Success;
    // A cut through a column leaves pieces on both sides, and the one that reaches furthest to the
    // wanted side is kept. With bodies from 0 to 8 and from 10 to 12, Lower compares 0 with -10
    // and keeps the first; otherwise 8 is compared with 12 and the second stays. Pieces in between
    // go as well, and a single body is left alone.
    const kvo::Closure1<Geometry*, void> keepOneEnd = [this](Geometry* solid) {
        OwnerArr<Geometry> bodies;
        if (findGeomComponents(*solid, &bodies) || bodies.size() < 2)
            return;
        int kept = 0;
        // Has to be the most negative number, not zero, because the reach is negative for Lower
        // above elevation zero and for the upper side below it.
        double furthest = -std::numeric_limits<double>::max();
        for (int i = 0; i < bodies.size(); ++i) {
            Outline box;
            bodies[i]->addToBBox(&box);
            const double reach = m_rest == Lower ? -box.getMin().z : box.getMax().z;
            if (reach > furthest) {
                furthest = reach;
                kept = i;
            }
        }
        solid->removeAll();
        solid->acquireGeometry(bodies.release(kept));
    };
    return subtractOther(element, &keepOneEnd);
}

// ---- Replaced elements ----------------------------------------------------------------------------------------------

void PairBaseGStep::preserveDataOnReplaceHelper(Element* element, const Element* replaced) {
    for (const GeomStep* step : replaced->getGeomSteps().getGList(GStepType::Join))
        if (const auto* pair = asKindOf<PairBaseGStep>(step))
            addPairStep(element, pair->makeSame(element, pair->m_withId));
}

Err PairBaseGStep::updateJoinGeometryForSubstitution(ADocument* doc, Element* element, ElementId oldId,
                                                     const Arr<ElementId>& newIds) {
    // Collected first, because adding and removing steps below changes the list that is walked
    // here.
    Arr<const PairBaseGStep*> pairs;
    for (const GeomStep* step : element->getGeomSteps().getGList(GStepType::Join))
        if (const auto* pair = asKindOf<PairBaseGStep>(step); pair && pair->m_withId == oldId)
            pairs.push_back(pair);
    Outline own;
    element->getBBox(&own);
    for (const PairBaseGStep* pair : pairs) {
        for (const ElementId id : newIds) {
            const Element* substitute = doc->getElement(id);
            Outline box;
            // If a cutter was split in two, a pair is made just with the parts whose boxes meet
            // that of this element; the others couldn't cut it.
            if (substitute && substitute->getBBox(&box) && box.intersects(own))
                addPairStep(element, pair->makeSame(element, id));
        }
        // The old step goes last, since makeSame reads it for each substitute. If the old element
        // is itself among the new ones, its step stays, whether or not the boxes still meet.
        if (!newIds.contains(oldId))
            removePairStep(element, pair);
    }
    return Err_Success;
}
