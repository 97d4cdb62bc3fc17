// Holds the computed analytical geometry of a model element: its curve, the rigid links, a
// tessellated loop and three segment curves. The step computes none of it itself. For dependencies
// and regeneration it builds a helper from the physical element behind the model, and the helper
// receives this step to work on. The setters announce a change to the owning element before making
// it, and most skip the announcement when nothing would change. The last part serves older
// documents by dropping, upgrading or copying stored data.
#define A_SOURCE "Elem\\StructAnalyticalModel"
#include "Structure/AnalyticalStep.h"

#include "Instances/FamilyInstance.h"
#include "Loadwise/AnalyticalHelper.h"
#include "Loadwise/AnalyticalModel.h"
#include "Ostrel/ADDTable.h"
#include "Ostrel/DbgWarn.h"
#include "Pictal/GLine.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Regeneration/GStepType.h"
#include "TovelDB/Regeneration/GeomStepList.h"

using Step = AnalyticalIsolatedFoundationGStep;

// The name given to A_STORED_AS differs from the class name. It identifies the class in stored
// data, so it must stay as it is even if the class is renamed.
A_CLASS_DEF(AnalyticalIsolatedFoundationGStep, GeomStep, A_CREATE, A_STORED_AS("StructuralFramingAnalyticalModelGStep"))
A_FIELDS(AnalyticalIsolatedFoundationGStep, 25, A_F(m_oTessLoop), A_F(m_analyticalCurve), A_F(m_rigidLinkHead),
         A_F(m_rigidLinkTail), A_F(m_rigidLinkMiddles), A_F(m_analyticalPick), A_F(m_analyticalOffset),
         A_F(m_analyticalShapeTag), A_F(m_hasAnalyticalCurve), A_F(m_bNoLongerTransient), A_F(m_segmentedCurveStart),
         A_F(m_segmentedCurveMid), A_F(m_segmentedCurveEnd), A_UPGRADER(6, dropLinks), A_UPGRADER(23, dropSegments))

Step::AnalyticalIsolatedFoundationGStep() = default;

// The base class is initialized with the model first, because makeHelper finds the physical
// element through it. Without a helper the step keeps its default version and flag.
Step::AnalyticalIsolatedFoundationGStep(Element* model) : GeomStep(model) {
    const Owner<AnalyticalHelper> helper = makeHelper();
    if (!A_ASSERT(helper.get()))
        return;
    setVersion(helper->getGStepCurrentVersion());
    m_hasAnalyticalCurve = helper->isAnalytical();
}

const Step* Step::find(const Element* element) {
    // Returns the first matching step; a null element or one without geometry steps gives null.
    if (element && element->hasGeomSteps())
        for (const GeomStep* step : element->getGeomSteps().getGList(GStepType::NonSolid))
            if (const auto* analytical = asKindOf<Step>(step))
                return analytical;
    return nullptr;
}

// Null if the physical element no longer exists.
Owner<AnalyticalHelper> Step::makeHelper() const {
    const auto* model = asKindOf<const AnalyticalModel>(getElement());
    const Element* physical = model ? model->getAnalyticalModelParent_() : nullptr;
    return physical ? AnalyticalHelper::newAnalyticalHelper(physical) : Owner<AnalyticalHelper>();
}

// ---- GeomStep ------------------------------------------------------------------------------------------------------

int Step::getGStepType() const { return GStepType::NonSolid; }

void Step::getParents(Arr<Atom>* parents) const {
    // With a null array no helper is built, so the whole call does nothing. The same holds if the
    // physical element is gone, and the step then reports no parents.
    if (const Owner<AnalyticalHelper> helper = parents ? makeHelper() : nullptr)
        helper->getGStepParents(parents);
}

void Step::getOrderOnlyParents(Arr<Atom>* parents) const {
    if (const Owner<AnalyticalHelper> helper = parents ? makeHelper() : nullptr)
        helper->getGStepOrderOnlyParents(parents);
}

// Neither a wrong element nor a lost physical element fails the regeneration: both return success.
// The first is warned about, while the second is passed over silently and leaves the stored curves
// as they were.
Err Step::regen(Element* element) {
    if (!asKindOf<AnalyticalModel>(element))
        return A_WARNED(Err_Success, "Analytical Isolated Foundation regenerating while it does not exist");
    const Owner<AnalyticalHelper> helper = makeHelper();
    if (!helper)
        return Err_Success;
    // The helper makes the watcher for this step and then gets both back; the watcher is owned
    // here and lives until regeneration is done.
    const Owner<AnalyticalRegenHelper> watcher = helper->getAnalyticalRegenHelper(this);
    if (A_ASSERT(watcher.get()))
        helper->regen(watcher.get(), this);
    return Err_Success;
}

void Step::getNonBRepGeomPtrs(Arr<const GNode*>* nodes) const {
    nodes->clear();
    const auto add = [nodes](const GNode* node) {
        if (node)
            nodes->append(node);
    };
    // Links are listed only together with the analytical curve that they start from. The
    // tessellated loop and the segments don't depend on it and are added either way.
    if (m_analyticalCurve) {
        add(m_analyticalCurve.get());
        add(m_rigidLinkHead.get());
        add(m_rigidLinkTail.get());
        for (const GCurve* link : m_rigidLinkMiddles)
            add(link);
    }
    for (int i = 0; m_oTessLoop && i < m_oTessLoop->getNumCurves(); ++i)
        add(m_oTessLoop->getCurve(i));
    add(m_segmentedCurveStart.get());
    add(m_segmentedCurveMid.get());
    add(m_segmentedCurveEnd.get());
}

void Step::dump(ADumpContext& out) const {
    GeomStep::dump(out);
    out.printf(" AnalyticalIsolatedFoundationGStep \n");
    if (!m_analyticalCurve)
        return;
    out.printf("\tAnalyticalCurve:\n");
    m_analyticalCurve->dump(out);
}

// ---- Storing -------------------------------------------------------------------------------------------------------

void Step::preTouchElement() const {
    // A step that isn't attached to an element in a document has nobody to tell, so its members
    // can be set freely.
    if (getElement() && getDocument())
        getElement()->preTouch();
}

// Takes ownership of value and destroys the curve stored before, so pointers handed out by the
// getters are invalid afterwards. The element is touched first, while it still has its old state.
template <class T>
void Step::replace(Owner<T>& stored, T* value) {
    preTouchElement();
    stored.reset(value);
}

const GLine* Step::getAnalyticalLine() const { return asKindOf<const GLine>(m_analyticalCurve.get()); }

void Step::setAnalyticalCurve(GCurve* curve) {
    // Null over null is skipped, so clearing an empty curve doesn't touch the element.
    if (curve || m_analyticalCurve)
        replace(m_analyticalCurve, curve);
}

void Step::setHasAnalyticalCurve(bool has) {
    if (has == m_hasAnalyticalCurve)
        return;
    preTouchElement();
    m_hasAnalyticalCurve = has;
}

// Removes the geometry and clears the flag, but leaves the shape tag, the picks and the offsets.
// The loop and the segments are replaced without a test, so the element is touched even if
// everything was empty already.
void Step::makeNonAnalytical() {
    setAnalyticalCurve(nullptr);
    setHasAnalyticalCurve(false);
    setTessellatedLoop(nullptr);
    for (Owner<GCurve>* link : {&m_rigidLinkHead, &m_rigidLinkTail})
        if (*link)
            replace<GCurve>(*link, nullptr);
    clearRigidLinkMiddleCurves();
    setSegmentedCurves(nullptr, nullptr, nullptr);
}

const GCurve* Step::getRigidLinkEnd(RigidLinksOptions::Enum end) const {
    if (end == RigidLinksOptions::Head)
        return m_rigidLinkHead.get();
    if (end == RigidLinksOptions::Tail)
        return m_rigidLinkTail.get();
    A_WARN("Unexpected input into getRigidLinkEnd");
    return nullptr;
}

// On success the curve moves into the step and the caller's owner is left empty. With an
// unexpected end the caller keeps it. An empty owner clears a link that exists.
void Step::setRigidLinkEnd(RigidLinksOptions::Enum end, Owner<GCurve>* curve) {
    if (!curve)
        return;
    if (end != RigidLinksOptions::Head && end != RigidLinksOptions::Tail) {
        A_WARN("Unexpected input into getRigidLinkEnd");
        return;
    }
    Owner<GCurve>& link = end == RigidLinksOptions::Head ? m_rigidLinkHead : m_rigidLinkTail;
    if (*curve || link)
        replace(link, curve->release());
}

// A null curve isn't filtered out: it takes up an index, and getNonBRepGeomPtrs skips it when
// listing.
void Step::addRigidLinkMiddleCurve(GCurve* curve) {
    preTouchElement();
    m_rigidLinkMiddles.append(curve);
}

void Step::clearRigidLinkMiddleCurves() {
    if (m_rigidLinkMiddles.empty())
        return;
    preTouchElement();
    m_rigidLinkMiddles.clear();
}

// An index out of range gives null, so a caller can't tell it from an empty entry.
const GCurve* Step::getRigidLinkMiddleCurve(int index) const {
    return index >= 0 && index < m_rigidLinkMiddles.size() ? m_rigidLinkMiddles[index] : nullptr;
}

void Step::setSegmentedCurves(GCurve* start, GCurve* mid, GCurve* end) {
    replace(m_segmentedCurveStart, start);
    replace(m_segmentedCurveMid, mid);
    replace(m_segmentedCurveEnd, end);
}

void Step::setTessellatedLoop(CurveLoop* loop) { replace(m_oTessLoop, loop); }

Err Step::extractTessellatedCurves(OwnerArr<GCurve>* curves) const {
    if (!curves)
        return Err_InvalidInput;
    // Earlier contents are discarded, and the result holds copies that don't depend on the loop's
    // lifetime. No loop and a loop without curves both return Err_NotFound.
    curves->clear();
    for (int i = 0; m_oTessLoop && i < m_oTessLoop->getNumCurves(); ++i)
        curves->append(AnalyticalModel::copyCurve(*m_oTessLoop->getCurve(i)));
    return curves->empty() ? Err_NotFound : Err_Success;
}

void Step::getAnalyticalCurvesForAPI(OwnerArr<GCurve>* curves) const {
    const AnalyticalModel* model = curves && getElement() ? getElement()->getAnalyticalModel() : nullptr;
    if (!model)
        return;
    // The curves come from the model and not from this step's members. They are appended to what
    // the caller already has, unlike in extractTessellatedCurves, which clears first.
    OwnerArr<GCurve> found = model->getCurvesImpl({AnalyticalModelOptions::AllCurves});
    for (int i = 0; i < found.size(); ++i)
        curves->append(found.release(i));
}

void Step::setAnalyticalShapeTag(int tag) {
    if (tag == m_analyticalShapeTag)
        return;
    preTouchElement();
    m_analyticalShapeTag = tag;
}

void Step::setNoLongerTransient(bool set) {
    if (set == m_bNoLongerTransient)
        return;
    preTouchElement();
    m_bNoLongerTransient = set;
    // The other setters only touch the element; this one also marks the step's atom as touched
    // when the flag really changes.
    markMyAtomTouched();
}

// ---- Older documents -----------------------------------------------------------------------------------------------

// They are recomputed.
void Step::dropLinks(Step& step, const ClassUpgradeContext&) {
    // The members are reset directly, without preTouchElement, unlike in the setters. The middle
    // links aren't dropped here.
    for (Owner<GCurve>* link : {&step.m_rigidLinkHead, &step.m_rigidLinkTail})
        link->reset();
}
void Step::dropSegments(Step& step, const ClassUpgradeContext&) {
    for (Owner<GCurve>* part : {&step.m_segmentedCurveStart, &step.m_segmentedCurveMid, &step.m_segmentedCurveEnd})
        part->reset();
}

// There are picks for the ends 0 and 1 only; any other index gives null and doesn't reach past the
// array.
const Pick* Step::getTargetPickForUpgrade(int end) const {
    return end == 0 || end == 1 ? m_analyticalPick[end].get() : nullptr;
}

// For any other end, offset keeps the value that the caller put in.
void Step::getOffsetForUpgrade(int end, XYZOut offset) const {
    if (end == 0 || end == 1)
        offset = m_analyticalOffset[end];
}

void Step::upgradeVersion(const FamilyInstance* instance) {
    const Owner<AnalyticalHelper> helper = AnalyticalHelper::newAnalyticalHelper(instance);
    // The version is only ever raised. A stored 3 becomes 5 if the helper answers 5, but stays 3
    // if it answers 2 or if there is no helper, which counts as 0.
    if (const int version = helper ? helper->getGStepUpgradeVersion(this) : 0; version > int(getVersion()))
        setVersion(version);
}

void Step::getAnalyticalModelGStepAndCells(AnalyticalModel* model, Owner<GeomStep>& step, OwnerArr<Cell>&) const {
    if (!model)
        return;
    Owner<Step> made(new Step(model));
    // The constructor has just set the helper's current version. This puts back the version of the
    // copied step, so that data taken over from it isn't mistaken for newer data.
    made->setVersion(getVersion());
    for (int end = 0; end < 2; ++end) {
        made->m_analyticalOffset[end] = m_analyticalOffset[end];
        // Each step owns its picks, so they are duplicated and not shared. The curves, links and
        // segments aren't carried over.
        if (m_analyticalPick[end])
            made->m_analyticalPick[end].reset(new Pick(*m_analyticalPick[end]));
    }
    made->m_analyticalShapeTag = m_analyticalShapeTag;
    made->m_hasAnalyticalCurve = m_hasAnalyticalCurve;
    made->m_bNoLongerTransient = m_bNoLongerTransient;
    // Ownership passes to the caller only here, and a step that was there before is replaced. With
    // a null model, step is left untouched.
    step = Owner<GeomStep>(made.release());
}
