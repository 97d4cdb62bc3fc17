/*
 * Cuts hosts with the loops of a sketch. An Opening names the host and the sketch, but the cut is
 * made by a CutoutSketchGStep among the host's own geometry steps, which knows only the sketch.
 * Opening and step must therefore agree: create and setHostId go through setCut, and the repairs
 * after copying drop steps of foreign cutters and add missing ones. Helpers find a new host after
 * pasting, keep the height relative to the level and pass the loops to the instances of a family.
 */
#include "Kernova/Forms/Opening.h"

#include "Formex/CurveLoop.h"
#include "Formex/Geometry.h"
#include "Formex/Solids.h"
#include "Kernova/Datums/LevelTie.h"
#include "Kernova/Datums/RefPlane.h"
#include "Kernova/Datums/SketchPlane.h"
#include "Kernova/Datums/Storeys.h"
#include "Kernova/FamilyContent/FamSymRegenArgs.h"
#include "Kernova/Forms/ComplexOpening.h"
#include "Kernova/Forms/FormSolid.h"
#include "Kernova/KernovaFailures.h"
#include "Kernova/Sketches/CurveElem.h"
#include "Kernova/Sketches/Sketch.h"
#include "Kernova/Sketches/SketchUser.h"
#include "Ostrel/ADDTable.h"
#include "Ostrel/MakeOnce.h"
#include "Ostrel/Outline.h"
#include "Ostrel/VecOps.h"
#include "Pictal/GRep.h"
#include "Pictal/Pick.h"
#include "TovelDB/Copying/ElementIdRemap.h"
#include "TovelDB/Copying/RegisterCopyRepair.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/AtomType.h"
#include "TovelDB/Document/ElementTable.h"
#include "TovelDB/Families/FamilyBase.h"
#include "TovelDB/Files/Upgrade.h"
#include "TovelDB/Helpers/FamilyHelper.h"
#include "TovelDB/Helpers/OpeningAccessHelper.h"
#include "TovelDB/Helpers/PartitionHelper.h"
#include "TovelDB/Helpers/PasteHelper.h"
#include "TovelDB/Pasting/FindNewHostArgs.h"
#include "TovelDB/Project/ElemsCoexist.h"
#include "TovelDB/Regeneration/GStepType.h"
#include "TovelDB/Regeneration/GeomStepList.h"
#include "TovelDB/Transactions/DocFailures.h"
#include "TovelDB/Transactions/FailureIds.h"
#include "TovelDB/Transactions/FailureMessage.h"
#include "Wallix/DLLAccess_Wallix.h"
#include "Wallix/HostObj.h"

#include <algorithm>
#include <cmath>
#include <optional>

A_CLASS_DEF(OpeningBase, Element, A_ABSTRACT)
A_FIELDS(OpeningBase, 1, A_F(m_hostId))
A_CLASS_DEF(Opening, OpeningBase, A_CREATE)
A_FIELDS(Opening, 1, A_F(m_sketchId))
A_CLASS_DEF(CutoutSketchGStep, GeomStep, A_CREATE)
A_FIELDS(CutoutSketchGStep, 1, A_F(m_sketchId))

namespace {
// The loops cut the hosts of the family's instances.
class OpeningFamilyHelper : public FamilyHelper {
public:
    explicit OpeningFamilyHelper(const Opening* opening) : m_opening(opening) {}
    bool isUserCreated() const override { return true; }
    Err generateModelGNodes4FamSym(FamSymRegenArgs* args) override {
        args->m_visProcessed = true;
        const Sketch* sketch = m_opening->getSketch();
        const auto* family = m_opening->getDocument()->getElementAs<FamilyBase>(m_opening->getFamilyId());
        // Instances have other hosts than the sample in the family, so the cut names its host by
        // the index that the family assigns to it. Each cut gets its own copy of the loop.
        if (sketch && family)
            for (const CurveLoop* loop : sketch->getCurveLoops())
                args->appendCut(loop->copy(), sketch->getResultNorm(), family->getDummyRefIdx(m_opening->getHostId()),
                                false, false);  // open on both sides
        return Err_Success;
    }

private:
    const Opening* m_opening;
};

// Built from the ends of the curves, so an arc can reach beyond the box. The caller only needs the
// centre.
Outline getHole(const Sketch& sketch) {
    Outline hole;
    for (int i = 0; i < sketch.getNumCurveElems(); ++i)
        for (const int end : {0, 1})
            hole.addPoint(sketch.getCurveElem(i)->getCurve()->getEnd(end));
    return hole;
}

// The distance from the sketch to the host along the normal, negative on the other side. No value if the opening misses
// the host.
std::optional<double> getDistanceToHost(const Sketch& sketch, const Element* host) {
    Outline box;
    // A host without a box is treated like one that is missed.
    if (!host || !host->getBBox(&box))
        return std::nullopt;
    const XYZ place = getHole(sketch).getCenter(), normal = sketch.getNorm();
    double way = 0.0;
    // At most one of the two terms differs from 0, and both are 0 if the place is within the box.
    // For a box from 0 to 1, a place at 3 gives -2 and a place at -2 gives 2. The sign follows the
    // axis, whichever way the normal points.
    for (const int axis : {0, 1, 2}) {
        const double gap =
            std::max(box.getMin()[axis] - place[axis], 0.0) + std::min(box.getMax()[axis] - place[axis], 0.0);
        // A gap is only allowed along the normal. With the normal (0, 0, 1), a gap in x means that
        // the host lies beside the opening and can't be reached by the cut.
        if (std::fabs(gap) > kVecTolerance && std::fabs(normal[axis]) < 0.5)
            return std::nullopt;
        // For a slanted normal, the largest gap counts.
        if (std::fabs(gap) > std::fabs(way))
            way = gap;
    }
    return way;
}

// Finds a new host for a pasted opening: a stairwell cuts the floor of the other storey, and a wall opening the other
// wall. Chooses the host whose position relative to the sketch is closest to that of the original.
ElementId findHostAfterPaste(const Opening& opening, const Opening* original, const Element& placeholder,
                             ElementId formerId) {
    const ADocument* doc = opening.getDocument();
    const Sketch *sketch = opening.getSketch(), *formerSketch = original ? original->getSketch() : nullptr;
    // Without a sketch there is no position to compare, so the given host stays.
    if (!sketch)
        return formerId;
    // If the original is unknown or misses its host, the new host is expected right at the sketch.
    const double wanted =
        formerSketch ? getDistanceToHost(*formerSketch, original->getHostElement()).value_or(0.0) : 0.0;
    const auto getMismatch = [&](const Element* host) {
        const std::optional<double> way = getDistanceToHost(*sketch, host);
        // A host that is missed gets a value far above the reach, so it is never chosen. If the
        // original's host was at -0.5, a candidate at -0.5 has the mismatch 0 and one at 9.5 has
        // 10.
        return way ? std::fabs(*way - wanted) : 1e30;
    };
    constexpr double kReach = 3.0;  // in feet, less than a storey
    ElementId found = formerId;
    // The reach is the upper limit for a replacement. If the former host is off by 10, a candidate
    // must be closer than 3; if it is off by 0.2, a candidate must be closer than that.
    double least = std::min(getMismatch(doc->getElement(formerId)), kReach);
    // Only elements of the placeholder's class are considered, so a floor is replaced by a floor
    // and a wall by a wall.
    for (const ElementId id : doc->getElementTable().getIds(placeholder.getRuntimeClass())) {
        const Element* host = doc->getElement(id);
        // Leaves out placeholders, elements that belong to another family than the opening, and
        // elements that can't coexist with it.
        if (host->isPlaceholder() || host->getFamilyId() != opening.getFamilyId() || !elemsCoexist(&opening, host))
            continue;
        // Must be better by more than the tolerance, so the former host or the one found first
        // wins if others are equally close.
        if (const double mismatch = getMismatch(host); mismatch < least - kVecTolerance) {
            found = id;
            least = mismatch;
        }
    }
    return found;
}

// An opening that is pasted without its host cuts another one at that position.
class OpeningPasteHelper : public PasteHelper {
public:
    explicit OpeningPasteHelper(Opening* opening) : PasteHelper(opening), m_opening(opening) {}
    // Names the host as the element that may be missing from a paste. replaceDummyParents then
    // deals with what took its place.
    void addDummyParents(kvo::Set<ElementId>* ids, const AddDummyParentsArgs&) const override {
        ids->insert(m_opening->getHostId());
    }
    Err replaceDummyParents(ADocument* doc, const kvo::Set<ElementId>& dummies, FindNewHostArgs* args) override {
        const Element* placeholder = m_opening->getHostElement();
        // The host was pasted along or is a real element, so the opening keeps it.
        if (!placeholder || !dummies.count(placeholder->getId()))
            return Err_Success;
        // Hosts with their own access helper choose the replacement themselves.
        if (const OpeningAccessHelper* access = placeholder->getOpeningAccessHelper()) {
            const kvo::Set<ElementId>* replaced = &dummies;
            return access->replaceDummyHostOfOpening(doc, m_opening, &replaced, args, nullptr);
        }
        // A first proposal, either the element to which the placeholder was mapped or the original
        // host in the same document. findHostAfterPaste keeps it unless another one fits better.
        ElementId host = args->getMappedId(placeholder->getId());
        if (!host.isValid())
            host = args->getSameDocOriginalParentId(placeholder->getId(), true);
        // The original is needed for its distance to its own host. It may be unknown, in which
        // case null is passed on.
        const FindNewHostArgs::IdMap* originals = args->getPastedToOriginalMap(doc);
        const ElementId* original = originals ? kvo::find(*originals, m_opening->getId()) : nullptr;
        host = findHostAfterPaste(*m_opening, original ? doc->getElementAs<Opening>(*original) : nullptr, *placeholder,
                                  host);
        // setHostId also moves the cut from the placeholder to the new host. A failure is recorded
        // in args, while the method itself still succeeds.
        if (host.isValid())
            m_opening->setHostId(host);
        else
            args->setFailedToFindNewHost();
        return Err_Success;
    }

private:
    Opening* m_opening;
};

class OpeningPartitionHelper : public PartitionHelper {
public:
    using PartitionHelper::PartitionHelper;
    // The opening goes with its host into a design option.
    ElementId getOwnerForOption() const override { return static_cast<Opening*>(getElement())->getHostId(); }
};

// Openings drawn in a vertical plane, such as the slopes of a gable, keep their height in the wall by following the
// wall's level.
class OpeningLevelTie : public LevelTie {
    A_CLASS(OpeningLevelTie)
public:
    static void addTo(Opening* opening) {
        const Element* host = opening->getHostElement();
        const Sketch* sketch = opening->getSketch();
        const SketchPlane* plane = sketch ? sketch->getSketchPlane() : nullptr;
        const Element* datum = plane ? plane->getRefElem_() : nullptr;  // a wall's own face rises with it anyway
        // A tie needs a host in a project and a vertical sketch plane. The normal of a vertical
        // plane has z = 0; that of a floor opening has z = 1 or -1, so it gets no tie.
        if (host && !host->isInAFamily() && plane && (!datum || asKindOf<RefPlane>(datum)) &&
            std::fabs(plane->getZVector().z) <= kVecTolerance)
            opening->addCell(new OpeningLevelTie);
    }

protected:
    // The start of the first curve gives the height for the whole sketch. Without a curve, there
    // is no height to tie.
    bool findFoot(const Element& element, double* height) const override {
        const Sketch* sketch = static_cast<const Opening&>(element).getSketch();
        const CurveElem* line = sketch ? sketch->getCurveElem(0) : nullptr;
        if (!line)
            return false;
        *height = line->getCurve()->getEnd(0).z;
        return true;
    }
    // Asks the current host each time, so the level is right after a change of host, too.
    ElementId findLevel(const Element& element, double) const override {
        const Element* host = static_cast<const Opening&>(element).getHostElement();
        return host ? host->getAssocLevelId() : ElementId();
    }
};
A_CLASS_DEF(OpeningLevelTie, LevelTie, A_CREATE)
A_FIELDS(OpeningLevelTie, 1)

const Upgrade kLevels("tieOpeningsToLevels", ReleaseVersion::Release11, "0d9c7f52-61be-4b0f-a3b5-2e8f4c17a9d6",
                      [](Opening& opening) {
                          // Gives existing openings the tie that create adds to new ones.
                          OpeningLevelTie::addTo(&opening);
                          opening.markAtomTouched(AtomType::Finish);
                      });

class OpeningMoveHelper : public SketchUserMoveHelper {
public:
    using SketchUserMoveHelper::SketchUserMoveHelper;

protected:
    // A moved wall stays on its level, so its openings must, too.
    bool shouldSuppressGenTrfImpl(const Pick* pick, const MovePickPredicate& moved,
                                  SuppressGenTrfArgs* args) const override {
        const Element* host = static_cast<const Opening*>(getElement())->getHostElement();
        const ElementId level = LevelTie::getLevelId(getElement());
        // The rise is only dropped if the host moves, its level doesn't, and the host is bound to
        // a level. A move by (5, 0, 2) then becomes (5, 0, 0). The vector is changed in place, so
        // the caller must build its transformation from it afterwards.
        if (args && args->moveVector && host && level.isValid() && moved.isMoved(host->getId()) &&
            !moved.isMoved(level) && DLLAccess_Wallix::getInstance().isBoundToLevel(host))
            args->moveVector[2] = 0.0;
        return SketchUserMoveHelper::shouldSuppressGenTrfImpl(pick, moved, args);
    }
    // Moves that arrive as a whole transformation lose their rise here, before the sketch is
    // transformed.
    Err genericTrfImpl(const Trf& trf, const MovePickPredicate& moved, Arr<Atom>* atoms) override {
        return transform(withoutRiseOfLevel(*getElement(), moved, trf), atoms);
    }
};

// Elements without their own helper use the default one.
void setCut(Element* host, ElementId sketchId, bool isCut) {
    OpeningAccessHelper ofAll(host);
    OpeningAccessHelper* own = host->getOpeningAccessHelper();
    if (isCut)
        (own ? *own : ofAll).addCutoutSketchGStep(sketchId);
    else
        (own ? *own : ofAll).removeSketchCutoutGStep(sketchId);
}
}  // namespace

Element* OpeningBase::getHostElement() const { return getDocument() ? getDocument()->getElement(m_hostId) : nullptr; }

Opening::Opening() = default;
Opening::~Opening() = default;
Opening::Opening(ADocument* doc, ElementId host, ElementId sketch) : OpeningBase(doc, host), m_sketchId(sketch) {}

Opening* Opening::create(ADocument* doc, ElementId host, Sketch* sketch) {
    Element* element = doc->getElement(host);
    // A host must either be of a kind that a complex opening accepts or bring its own access
    // helper. A sketch has one user, so one that is in use is refused.
    if (!element || (!ComplexOpening::isHost(element) && !element->getOpeningAccessHelper()) || !sketch ||
        sketch->isUsed())
        return nullptr;
    if (refusesToBeCut(*element))
        return nullptr;
    // All checks are done by now, so a refusal leaves the document unchanged.
    auto* opening = new Opening(doc, host, sketch->getId());
    // Comes first, because the sketch is then given the opening's id as its user. The cut is added
    // last, when opening and sketch refer to each other.
    doc->addElement(opening);
    sketch->setUser(opening->getId());
    OpeningLevelTie::addTo(opening);
    setCut(element, sketch->getId(), true);
    return opening;
}

Sketch* Opening::getSketch() const { return getDocument() ? getDocument()->getElementAs<Sketch>(m_sketchId) : nullptr; }

void Opening::setHostId(ElementId host) {
    if (host == m_hostId)
        return;
    preTouch();
    // Must happen before m_hostId is changed, because getHostElement reads it. Otherwise the old
    // host would keep its hole.
    if (Element* old = getHostElement())
        setCut(old, m_sketchId, false);
    m_hostId = host;
    // The new host may be missing; the id is stored nevertheless.
    if (Element* now = getHostElement())
        setCut(now, m_sketchId, true);
}

void OpeningBase::postOpeningPasteError() const {
    Owner<FailureMessage> message(new FailureMessage(KernovaFailures::OpeningFoundNoHost));
    message->setRefsToShow(getId());
    getDocument()->postFailure(std::move(message));
}

// ---- Element --------------------------------------------------------------------------------------------------------

FamilyHelper* Opening::getFamilyHelper() { return makeOnce<OpeningFamilyHelper>(m_oFamilyHelper, this); }
const FamilyHelper* Opening::getFamilyHelper() const { return const_cast<Opening*>(this)->getFamilyHelper(); }

// The opening follows its sketch.
Err Opening::move(const double* vector, Arr<Atom>* atoms) {
    // Only the sketch is moved. The host's step depends on the sketch's result, so the hole is cut
    // again at the new place.
    return getSketch() ? getSketch()->transformSketch(Trf::translation(vector), atoms) : Err_Failure;
}
SketchHelper* Opening::getSketchHelper() {
    if (!m_oSketchHelper)
        m_oSketchHelper = Owner<SketchHelper>(new SketchOf<Opening>(this));
    return m_oSketchHelper.get();
}
const SketchHelper* Opening::getSketchHelper() const { return const_cast<Opening*>(this)->getSketchHelper(); }
PasteHelper* Opening::getPasteHelper() { return makeOnce<OpeningPasteHelper>(m_oPasteHelper, this); }
const PasteHelper* Opening::getPasteHelper() const { return const_cast<Opening*>(this)->getPasteHelper(); }
PartitionHelper* Opening::getPartitionHelper() { return makeOnce<OpeningPartitionHelper>(m_oPartitionHelper, this); }
const PartitionHelper* Opening::getPartitionHelper() const { return const_cast<Opening*>(this)->getPartitionHelper(); }
MoveHelper* Opening::getMoveHelper() { return makeOnce<OpeningMoveHelper>(m_oMoveHelper, this); }
const MoveHelper* Opening::getMoveHelper() const { return const_cast<Opening*>(this)->getMoveHelper(); }

void Opening::addDeletionParents(DeletionParentsArgs* args, kvo::Set<ElementId>* parents, DependencySets* dependencies,
                                 kvo::Set<ElementId>* referenced) const {
    // The opening can't exist without its host or without its sketch, so losing either deletes it.
    parents->insert(m_hostId);
    parents->insert(m_sketchId);
    Element::addDeletionParents(args, parents, dependencies, referenced);
}

void Opening::addCopyChildren(DeletionParentsArgs* args, kvo::Set<ElementId>* children,
                              const kvo::Set<ElementId>& copied) const {
    // The sketch is copied along, but not the host. The paste helper or cutHostsOfCopiedSketches
    // takes care of the host.
    children->insert(m_sketchId);
    Element::addCopyChildren(args, children, copied);
}

namespace {

// Steps may report their cutters as parents or as referenced elements. CutoutSketchGStep uses the
// second set, so both are merged.
kvo::Set<ElementId> getCutters(const GeomStep& step) {
    kvo::Set<ElementId> parents, cutters;
    step.addDeletionParentsGStep(nullptr, &parents, &cutters);
    cutters.insert(parents.begin(), parents.end());
    return cutters;
}

// Doors or openings placed in the copy itself name the copy as their host.
bool belongsTo(const ADocument& doc, ElementId cutterId, ElementId hostId) {
    const Element* cutter = doc.getElement(cutterId);
    // A sketch doesn't count by itself: its user, such as an opening, is the element that names
    // the host.
    if (const auto* sketch = asKindOf<const Sketch>(cutter))
        cutter = sketch->getUser();
    kvo::Set<ElementId> named;
    // Looks at all ids that the cutter holds, whatever their role. A cutter that no longer exists
    // names nothing and so belongs to no host.
    if (cutter)
        collectElementIds(*cutter, &named);
    return named.count(hostId);
}

}  // namespace

// A copied host is only cut by elements that were copied with it or placed in it later.
static void removeForeignCuts(ADocument* doc, const kvo::Set<ElementId>& copies) {
    for (ElementId id : copies) {
        Element* host = doc->getElement(id);
        // The numbers are collected first, because steps can't be removed from the list while the
        // loop runs over it.
        Arr<int> others;
        if (host && host->hasGeomSteps())
            for (const GeomStep* step : host->getGeomSteps().getGList(GStepType::Cut)) {
                const kvo::Set<ElementId> cutters = getCutters(*step);
                // One foreign cutter is enough. If wall 1 with door 2 is copied to wall 11 without
                // the door, the copied step still names door 2, which isn't among the copies and
                // has wall 1 as its host. So the step is removed.
                if (std::any_of(cutters.begin(), cutters.end(), [&](ElementId cutter) {
                        return !copies.count(cutter) && !belongsTo(*doc, cutter, id);
                    }))
                    others.push_back(step->getId());
            }
        for (int step : others) {
            host->preTouch();
            host->getGeomStepsForWrite().removeGStep(step);
        }
    }
}

// A copy that is recreated from its original keeps its own holes.
static void keepOwnCuts(const Element& former, Element* copy, const kvo::Set<ElementId>&) {
    if (!former.hasGeomSteps() || !copy->hasGeomSteps())
        return;
    // Cutters that the recreated copy already has. They prevent a second step for the same cutter.
    kvo::Set<ElementId> known;
    for (const GeomStep* step : copy->getGeomSteps().getGList(GStepType::Cut))
        for (const ElementId cutter : getCutters(*step))
            known.insert(cutter);
    for (const GeomStep* step : former.getGeomSteps().getGList(GStepType::Cut)) {
        const kvo::Set<ElementId> cutters = getCutters(*step);
        // Takes over only steps with a cutter that the copy lacks and that names the former
        // element as its host, such as a door placed in the copy itself.
        if (std::any_of(cutters.begin(), cutters.end(), [&](ElementId cutter) {
                return !known.count(cutter) && belongsTo(*former.getDocument(), cutter, former.getId());
            }))
            copy->getGeomStepsForWrite().addGStep(copyObject(step));
    }
}
static const RegisterCopyRepair kRemoveForeignCuts(removeForeignCuts, nullptr, keepOwnCuts);

// A copied opening must cut its host, too.
static void cutHostsOfCopiedSketches(ADocument* doc, const kvo::Set<ElementId>& copies) {
    for (ElementId id : copies) {
        const auto* opening = doc->getElementAs<Opening>(id);
        Element* host = opening ? opening->getHostElement() : nullptr;
        // If the host already has a step for this sketch, nothing is added. The step is missing,
        // for example, if only the opening was copied within the same host.
        if (host && !CutoutSketchGStep::find(host, opening->getSketchId()))
            setCut(host, opening->getSketchId(), true);
    }
}
static const RegisterCopyRepair kCutHostsOfCopiedSketches(cutHostsOfCopiedSketches);

// ---- Access to the openings of a host -------------------------------------------------------------------------------

bool OpeningAccessHelper::containsSketch(ElementId sketchId) const {
    return m_element && CutoutSketchGStep::find(m_element, sketchId);
}

void OpeningAccessHelper::addCutoutSketchGStep(ElementId sketchId) {
    // One step per sketch. A second one would find nothing left to remove, and its regen would
    // warn that the opening misses the host.
    if (!containsSketch(sketchId))
        m_element->getGeomStepsForWrite().addGStep(new CutoutSketchGStep(m_element, sketchId));
}

void OpeningAccessHelper::removeSketchCutoutGStep(ElementId sketchId) {
    // The id should be valid, because find takes an invalid one to mean any sketch. If there is no
    // such step, nothing happens.
    if (const CutoutSketchGStep* step = CutoutSketchGStep::find(m_element, sketchId))
        m_element->getGeomStepsForWrite().removeGStep(step->getId());
}

const CutoutSketchGStep* getCutoutSketchGStep(const Element* host, ElementId sketch, bool) {
    return CutoutSketchGStep::find(host, sketch);
}

void addOpeningsOfHost(const Element& host, OwnerArr<Pick>* picks) {
    // Nothing is offered for hosts within a family.
    if (host.isInAFamily() || !host.hasGeomSteps())
        return;
    // The list also contains cuts of other kinds, which are skipped. The pick refers to the user
    // of the sketch, so the opening is selected and not its sketch.
    for (const GeomStep* step : host.getGeomSteps().getGList(GStepType::Cut))
        if (const auto* cut = asKindOf<CutoutSketchGStep>(step))
            if (const auto* sketch = host.getDocument()->getElementAs<Sketch>(cut->getSketchId()))
                picks->append(new Pick(sketch->getUserId()));
}

// ---- The host's geometry step ---------------------------------------------------------------------------------------

CutoutSketchGStep::CutoutSketchGStep(Element* host, ElementId sketch) : GeomStep(host), m_sketchId(sketch) {}

// Returns the first step for the sketch, or the first cut by any sketch if the id is invalid.
const CutoutSketchGStep* CutoutSketchGStep::find(const Element* host, ElementId sketch) {
    for (GeomStepListIter it(host->getGeomSteps()); !it.isDone(); it.increment())
        if (const auto* step = asKindOf<CutoutSketchGStep>(it.getGStep()))
            if (!sketch.isValid() || step->getSketchId() == sketch)
                return step;
    return nullptr;
}

// The type puts the step into the list that the repairs after copying and addOpeningsOfHost go
// through.
int CutoutSketchGStep::getGStepType() const { return GStepType::Cut; }

// Depends on the finished loops of the sketch, so a change of the sketch cuts the host again
// without involving the opening.
void CutoutSketchGStep::getParents(Arr<Atom>* parents) const { parents->push_back(Sketch::getResultAtom(m_sketchId)); }

// Succeeds in every case, so a bad opening doesn't stop the host's regeneration. Problems are
// posted as failures that refer to the opening.
Err CutoutSketchGStep::regen(Element* host) {
    const auto* sketch = asKindOf<Sketch>(getOtherElement(m_sketchId));
    GRep* graphics = host->getGRepForWrite();
    Geometry* solid = graphics ? graphics->getGeometry() : nullptr;
    // Without a sketch or a solid, there is nothing to cut, and the host stays as it is.
    if (!sketch || !solid)
        return Err_Success;
    solid->setGenerator(this);
    BooleanOptions options;
    options.keepFormerLoops = true;
    // While host and sketch are moved one after the other, they may temporarily miss each other. Only the last result
    // counts.
    const DocFailures::StepScope judgement(*getDocument()->getFailures(),
                                           Atom(AtomType::GeomStep, m_sketchId, host->getId().getInt()));
    // Kept to restore the host if the loops remove all of it.
    const Geometry uncut(*solid);
    bool hasCut = false;
    for (const CurveLoop* loop : sketch->getCurveLoops()) {
        // Raised for each loop, even if it cuts nothing, so the index depends only on the loop's
        // place in the sketch and not on whether earlier loops hit the host.
        ++options.index;
        // A loop is a miss only if both values stay the same. A rectangular hole in a box raises
        // its 6 faces to 10. Cutting off one end leaves 6 faces, but reduces the volume. A tiny
        // hole may change the volume by less than the tolerance, but adds faces.
        const int numFaces = solid->getNumFaces();
        const double volume = solid->computeVolume();
        if (cutThrough(solid, *loop, sketch->getResultNorm(), options) != Err_Success)
            reportFormFailure(getDocument(), sketch->getUserId());
        else if (solid->getNumFaces() == numFaces && std::fabs(solid->computeVolume() - volume) < kVecTolerance)
            continue;
        // Also reached after a failed cut. That one has been reported, so the warning below would
        // be a second message for the same loop.
        hasCut = true;
    }
    if (!solid->hasFaces()) {  // don't cut away the whole host
        // Since the cut is undone, it counts as none and leads to the warning below.
        solid->acquireGeometry(Owner<Geometry>(new Geometry(uncut)));
        hasCut = false;
    }
    // A sketch without loops isn't reported here. One loop that cuts is enough to avoid the
    // warning, even if others miss.
    if (!hasCut && !sketch->getCurveLoops().empty()) {
        const FamilyBase* family = getDocument()->getOwnerFamilyBase();
        // In a family, the host may be the sample, for which there is a message of its own.
        const bool isSample = family && family->isDummyRefId(host->getId());
        Owner<FailureMessage> warning(new FailureMessage(isSample ? KernovaFailures::OpeningMissesSample
                                                                  : CutFailures::InstanceNotCuttingAnything));
        warning->setRefsToShow(sketch->getUserId());
        getDocument()->postFailure(std::move(warning));  // the host isn't there any more
    }
    return Err_Success;
}

void CutoutSketchGStep::addDeletionParentsGStep(DeletionParentsArgs*, kvo::Set<ElementId>*,
                                                kvo::Set<ElementId>* referenced) const {
    // The sketch is reported as referenced and not as a parent, because the host must survive when
    // the sketch is deleted.
    if (referenced)
        referenced->insert(m_sketchId);
}

bool CutoutSketchGStep::updateForDeletionGStep(UpdateForDeletionArgs*, const kvo::Closure1<ElementId, bool>& isDeleted,
                                               ADocument*) {
    // True once the sketch is deleted, since the step has no loops to cut without it.
    return isDeleted(m_sketchId);
}
