// Implements the behaviour shared by dimensions: stored segments with value, lock, label and
// equality, a frame that places the dimension, and an optional owning sketch. Setters call
// preTouch before they write, then mark atoms, and constraintChanged also asks the family to redo
// its constraints. User edits enter through editSegValue, which hands the value to the family's
// parameter, leaves it to regeneration, or moves the measured elements at once. DimWithSegRefs
// adds the owned references, keeps them one more than the segments, and shrinks both when
// referenced elements are deleted.
#define A_SOURCE "Kernova\\Dimension"
#include "Kernova/Dimensions/Dimension.h"

#include "Formex/Plane.h"
#include "Kernova/Datums/DatumPlane.h"
#include "Kernova/Datums/ElementEvaluator.h"
#include "Kernova/Datums/Ref.h"
#include "Kernova/Dimensions/DimensionSteps.h"
#include "Kernova/Dimensions/HeldSegments.h"
#include "Kernova/FamilyContent/SilentFamilyHelper.h"
#include "Kernova/Instances/TvlLinkInstance.h"
#include "Kernova/KernovaFailures.h"
#include "Kernova/Sketches/VarSketch.h"
#include "Ostrel/ADDTable.h"
#include "Ostrel/DbgWarn.h"
#include "Ostrel/Exceptions.h"
#include "Ostrel/MakeOnce.h"
#include "Ostrel/Validation.h"
#include "Ostrel/VecOps.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/AtomType.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Document/DeletionParentsArgs.h"
#include "TovelDB/Document/DependencySets.h"
#include "TovelDB/Families/FamilyBase.h"
#include "TovelDB/Helpers/EarlierCalls.h"
#include "TovelDB/Helpers/MoveHelper.h"
#include "TovelDB/Parameters/ParamDef.h"
#include "TovelDB/Transactions/FailureMessage.h"

// The field lists below name the recorded members. The move helper of Dimension is left out
// because getMoveHelper creates it on demand.
A_RECORD_DEF(DimSegInfo)
A_FIELDS(DimSegInfo, 1, A_F(m_value), A_F(m_lockedValue), A_F(m_paramId), A_F(m_locked), A_F(m_amongEquals))
A_CLASS_DEF(Dimension, Element, A_ABSTRACT)
A_FIELDS(Dimension, 1, A_F(m_frame), A_F(m_segs), A_F(m_sketchId), A_F(m_controlledElemId), A_F(m_weak), A_F(m_refDim),
         A_F(m_displayEq), A_F(m_constraintElem))
A_CLASS_DEF(DimWithSegRefs, Dimension, A_ABSTRACT)
A_FIELDS(DimWithSegRefs, 1, A_F_OPT(m_refs, 1, 0, 0))

namespace {
// Routes moves from the generic move code to the virtual transformDimension, so a subclass that
// overrides it is moved correctly too. The static casts rely on the element being a Dimension,
// which holds because Dimension::getMoveHelper passes itself.
class DimensionMoveHelper : public MoveHelper {
public:
    using MoveHelper::MoveHelper;
    Err transform(const Trf& trf, Arr<Atom>* atoms) override {
        return static_cast<Dimension*>(getElement())->transformDimension(trf, atoms);
    }

protected:
    bool shouldSuppressGenTrfImpl(const Pick*, const MovePickPredicate& moved,
                                  SuppressGenTrfArgs* args) const override {
        // A dimension without a sketch is never suppressed here. With one, the sketch decides,
        // from the elements being moved, whether it is moved indirectly.
        const Sketch* sketch = static_cast<const Dimension*>(getElement())->getSketchAny();
        return sketch && sketch->isMovedIndirectly(moved, *args);
    }
};
}  // namespace

Dimension::Dimension() = default;

Dimension::Dimension(ADocument* doc, const Trf& frame, int numSegs) : Element(doc), m_frame(frame) {
    setCategoryId(OST_Dimensions);
    setNumSegs(numSegs);
}

Dimension::~Dimension() = default;

Atom Dimension::valueAtom(ElementId dimension) { return Atom(AtomType::DimensionValue, dimension); }
Atom Dimension::refsAtom(ElementId dimension) { return Atom(AtomType::DimensionRefs, dimension); }

// ---- Segments -------------------------------------------------------------------------------------------------------

void Dimension::setNumSegs(int count) { m_segs.resize(count); }

// The common guard for segment access. The getters below return 0, false or an empty id after it
// fails, and the setters return without writing.
bool Dimension::isSegIndex(int seg) const {
    if (seg >= 0 && seg < m_segs.size())
        return true;
    A_WARN("A dimension has no segment of that index");
    return false;
}

const Arr<DimSegInfo>& Dimension::getDimInfo(ElementEvaluator& evaluator) const {
    // Registers the dimension with the evaluator before its segments are read, so isLabeled and
    // getNumSegs register it too.
    evaluator.addElementToTrack(this);
    return m_segs;
}

int Dimension::getNumSegs(ElementEvaluator& evaluator) const { return getDimInfo(evaluator).size(); }
double Dimension::getSegValue(ElementEvaluator&, int seg) const { return isSegIndex(seg) ? m_segs[seg].m_value : 0.0; }
double Dimension::getSegLockedValue(ElementEvaluator&, int seg) const {
    return isSegIndex(seg) ? m_segs[seg].m_lockedValue : 0.0;
}
bool Dimension::isSegLocked(ElementEvaluator&, int seg) const { return isSegIndex(seg) && m_segs[seg].m_locked; }
bool Dimension::isSegLabeled(ElementEvaluator&, int seg) const {
    return isSegIndex(seg) && m_segs[seg].m_paramId != ElementId();
}
bool Dimension::isSegAmongEquals(ElementEvaluator&, int seg) const {
    return isSegIndex(seg) && m_segs[seg].m_amongEquals;
}
ElementId Dimension::getSegParamId(ElementEvaluator&, int seg) const {
    return isSegIndex(seg) ? m_segs[seg].m_paramId : ElementId();
}

// Empty both for a segment without a label and for a parameter whose definition isn't found.
AString Dimension::getSegLabel(ElementEvaluator& evaluator, int seg) const {
    const ParamDef* definition = getParamDef(getDocument(), getSegParamId(evaluator, seg));
    return definition ? definition->getName() : AString();
}

bool Dimension::isLabeled(ElementEvaluator& evaluator) const {
    for (const DimSegInfo& seg : getDimInfo(evaluator))
        if (seg.m_paramId != ElementId())
            return true;
    return false;
}

// One constrained segment is enough. This reads the segments directly, so unlike isLabeled it
// needs no evaluator and registers nothing.
bool Dimension::isConstraint() const {
    for (const DimSegInfo& seg : m_segs)
        if (seg.m_locked || seg.m_amongEquals || seg.m_paramId != ElementId())
            return true;
    return false;
}

// The single way in which the setters for one segment get write access: preTouch comes before the
// caller can change anything. The pointer goes into m_segs, so don't keep it across setNumSegs.
DimSegInfo* Dimension::segForWrite(int seg) {
    if (!isSegIndex(seg))
        return nullptr;
    preTouch();
    return &m_segs[seg];
}

void Dimension::valueChanged() { markAtomTouched(AtomType::DimensionValue); }

// Call this when something changes that constrains other elements: the family's constraints are rebuilt.
void Dimension::constraintChanged() {
    // The value atom is marked even outside a family; the request to redo the constraints needs a
    // family to receive it.
    valueChanged();
    if (const FamilyBase* family = getFamilyOf(this))
        family->markAtomTouched(AtomType::DrivenDimsRedo);
}

void Dimension::setSegValue(ElementEvaluator&, int seg, double value) {
    // Invalid lengths, bad indices and unchanged values end here, before preTouch, so that writing
    // the same value again causes no regeneration. The index is tested before m_segs is read, and
    // it makes the dereference below valid.
    if (!DoubleValidation::isLength_(value) || !isSegIndex(seg) || m_segs[seg].m_value == value)
        return;
    DimSegInfo& info = *segForWrite(seg);
    info.m_value = value;
    // The value of a plain lock is a constant in the constraint system; other values are read on demand.
    if (info.m_locked && info.m_paramId == ElementId())
        constraintChanged();
    else
        valueChanged();
}

void Dimension::setSegLockedValue(ElementEvaluator&, int seg, double value) {
    // The same rules as in setSegValue. The two values are written separately, so a caller that
    // wants both to change must call both setters, as editSegValue does.
    if (!DoubleValidation::isLength_(value) || !isSegIndex(seg) || m_segs[seg].m_lockedValue == value)
        return;
    DimSegInfo& info = *segForWrite(seg);
    info.m_lockedValue = value;
    if (info.m_locked && info.m_paramId == ElementId())
        constraintChanged();
    else
        valueChanged();
}

// Whether the segment connects a plane or level with drawn content. The sample host counts as a plane, and so do the
// surroundings of an in-place family.
bool Dimension::tiesContentToDatum(ElementEvaluator& evaluator, int seg) const {
    const FamilyBase* family = getFamilyOf(this);
    int numDatums = 0;
    // Segment 1 lies between references 1 and 2, so at most two references are looked at. The
    // second bound stops the loop if the dimension has fewer.
    for (int i = seg; i <= seg + 1 && i < getNumWitnessRefs(evaluator); ++i) {
        const Ref* ref = getWitnessRef(evaluator, i);
        const GeomRef* gref = ref ? ref->getDefiningGeomRef() : nullptr;
        if (!gref || !getDocument())
            continue;
        const Element* element = getDocument()->getElement(gref->getElementId());
        // In an in-place family, an element that belongs to another family or to none is part of
        // the surroundings.
        const bool isAround = element && family && family->isInPlace() && element->getFamilyId() != family->getId();
        numDatums +=
            isAround || asKindOf<DatumPlane>(element) || (family && family->isDummyRefId(gref->getElementId()));
    }
    // Exactly one: with 0 the segment joins content to content, with 2 it joins datum to datum,
    // and in neither case does content have to follow a plane.
    return numDatums == 1;
}

void Dimension::setSegLocked(ElementEvaluator& evaluator, int seg, bool locked) {
    if (!isSegIndex(seg) || m_segs[seg].m_locked == locked)
        return;
    DimSegInfo& info = *segForWrite(seg);
    info.m_locked = locked;
    // Locking takes over the current value. A segment with value 3.0 and an old locked value of
    // 2.5 is locked at 3.0; unlocking leaves the locked value as it is.
    if (locked)
        info.m_lockedValue = info.m_value;
    constraintChanged();
    // Content only follows the plane in a parametric family. Within a sketch, the sketch's own solver handles this.
    FamilyBase* family = locked && !m_sketchId.isValid() ? getFamilyOf(this) : nullptr;
    // The family is null when unlocking and for a dimension in a sketch, so this step is left to
    // locks outside sketches.
    if (family && tiesContentToDatum(evaluator, seg)) {
        family->setShouldStayParametric(true);
        makeFamilyParametric(this);
    }
}

// Equality applies to the whole dimension, so the flag is written to all segments together with
// the display flag.
void Dimension::setSegsEqual(bool equal) {
    preTouch();
    for (DimSegInfo& seg : m_segs)
        seg.m_amongEquals = equal;
    m_displayEq = equal;
    constraintChanged();
    const FamilyBase* family = getFamilyOf(this);
    if (equal && !m_sketchId.isValid())
        makeFamilyParametric(this);
    else if (!equal && family)
        family->markAtomTouched(AtomType::FamilyParametricity);  // it may not need parameters any more
}

Err Dimension::setSegParamId(ElementEvaluator&, int seg, ElementId param) {
    // Only ids from 0 up must have a definition. Negative ids are accepted without a lookup.
    if (!isSegIndex(seg) || (param.getInt() >= 0 && !getParamDef(getDocument(), param)))
        return Err_InvalidInput;
    // Assigning the same parameter again succeeds without touching the document.
    if (m_segs[seg].m_paramId == param)
        return Err_Success;
    EarlierCalls::settleMoves(getDocument());
    DimSegInfo& info = *segForWrite(seg);
    info.m_paramId = param;
    if (param == ElementId())
        info.m_locked = false;  // the parameter's values had locked it
    markAtomTouched(AtomType::Param, DIM_LABEL);
    markAtomTouched(AtomType::DimensionLabel);
    constraintChanged();
    // By now the label is stored and its atoms are marked, so the result tells how the family's
    // update went.
    return updateFamilyForLabel(this, seg, param);
}

Err Dimension::editSegValue(int seg, double value) {
    if (!DoubleValidation::isLength_(value) || !isSegIndex(seg))
        return Err_InvalidInput;
    FamilyBase* family = getFamilyOf(this);
    // A label counts only inside a family, because the family is what holds the parameter's value.
    const bool isLabelled = family && m_segs[seg].m_paramId != ElementId();
    // Direct manipulation doesn't change locked segments.
    const bool isManipulated =
        isLabelled && !m_segs[seg].m_locked && allowDirectManipulationOfFamilyParamsForFamily(family);
    // The value goes to the parameter and not to this segment, so other dimensions with the same
    // label can follow it as well.
    if (isLabelled && !isManipulated)
        return family->setValue(m_segs[seg].m_paramId, value);
    ElementEvaluator evaluator(this);
    const double before = m_segs[seg].m_value;
    setSegValue(evaluator, seg, value);
    setSegLockedValue(evaluator, seg, value);
    if (isManipulated)
        return family->updateFamilyForDirectManipulation(getDocument(), {getId()});
    // In families and sketches, everything follows in the next regeneration.
    if (m_sketchId.isValid() || family || moveToSegValue(*this, seg, {}))
        return Err_Success;
    setSegValue(evaluator, seg, before);
    setSegLockedValue(evaluator, seg, before);
    return Err_NotApplicable;
}

// The answer is for the whole dimension: a single segment with a reporting parameter makes it
// false. Outside a family it is true; otherwise a label locks if the family says so or if direct
// manipulation isn't allowed for this dimension.
bool Dimension::quilletProtoLockedWhenLabeled() const {
    const FamilyBase* family = getFamilyOf(this);
    if (!family)
        return true;
    for (const DimSegInfo& seg : m_segs)
        if (seg.m_paramId.isValid() && family->isReportingParam(seg.m_paramId))
            return false;  // a reporting parameter shows the measured value
    return family->areLabeledDimsAlwaysConstraints() || !allowDirectManipulationOfFamilyParamsForElement(this);
}

// ---- Place and kind -------------------------------------------------------------------------------------------------

void Dimension::getDimPlane(Plane* plane) const { *plane = Plane(m_frame); }
XYZ Dimension::getDimPlaneNormal() const { return m_frame.getZ(); }
XYZ Dimension::getDimDir() const { return m_frame.getX(); }

Err Dimension::transformDimension(const Trf& trf, Arr<Atom>* atoms) {
    // With a list given, this is a dry run: it names the atom that a real move would touch and
    // changes nothing.
    if (atoms) {
        atoms->append(refsAtom(getId()));
        return Err_Success;
    }
    const Trf moved = trf * m_frame;
    // Tested before preTouch, so a move to an invalid position leaves the dimension untouched.
    if (!DoubleValidation::isPoint_(moved.getOrigin()))
        return Err_InvalidInput;
    preTouch();  // the frame stays right-handed when mirrored, so angles are then measured the other way round
    // Z is computed from X and Y instead of being transformed. Mirroring at the plane x = 0 turns
    // X into (-1, 0, 0) and leaves Y at (0, 1, 0), so Z becomes (0, 0, -1), whereas a transformed
    // Z would stay (0, 0, 1) and make the frame left-handed.
    m_frame = Trf(moved.getX(), moved.getY(), vecCross(moved.getX(), moved.getY()), moved.getOrigin());
    getDocument()->markAtomTouched(refsAtom(getId()));
    return Err_Success;
}

int Dimension::countVisibleWitnessRefsForElem(ElementEvaluator& evaluator, const HostOrLinkElementId& element) const {
    int count = 0;
    for (int i = 0; i < getNumWitnessRefs(evaluator); ++i) {
        const Ref* ref = getWitnessRef(evaluator, i);
        const GeomRef* gref = ref ? ref->getDefiningGeomRef() : nullptr;
        // An element is counted once for each reference to it, so both ends of a segment on the
        // same element give 2.
        count += gref && getReferencedElement(*gref) == element;
    }
    return count;
}

Sketch* Dimension::getSketchAny() const {
    return getDocument() ? getDocument()->getElementAs<Sketch>(m_sketchId) : nullptr;
}
// Null also when the dimension is in a sketch that isn't a VarSketch.
VarSketch* Dimension::getSketchSolver() const { return asKindOf<VarSketch>(getSketchAny()); }

void Dimension::setSketchId(ElementId sketch) {
    if (sketch == m_sketchId)
        return;
    preTouch();
    // getSketchAny resolves m_sketchId, so the old sketch must be told before the id changes and
    // the new one after it. Swapping these steps would leave the dimension listed in the old
    // sketch.
    if (Sketch* old = getSketchAny())
        old->removeDimension(getId());
    m_sketchId = sketch;
    if (Sketch* now = getSketchAny())
        now->addDimension(getId());
    constraintChanged();
}

void Dimension::setWeak(bool weak) {
    if (weak == m_weak)
        return;
    preTouch();
    m_weak = weak;
    constraintChanged();
}

void Dimension::setRefDim(bool refDim) {
    if (refDim == m_refDim)
        return;
    preTouch();
    m_refDim = refDim;
    // Labels are kept. Turning the flag off later doesn't bring back the cleared locks and
    // equality.
    for (DimSegInfo& seg : m_segs)
        if (refDim)
            seg.m_locked = seg.m_amongEquals = false;  // a reference dimension constrains nothing
    constraintChanged();
}

void Dimension::setDisplayEq(bool display) {
    preTouch();
    m_displayEq = display;
}

void Dimension::setConstraintElem(bool value) {
    preTouch();
    m_constraintElem = value;
}

void Dimension::setControlledElemId(ElementId element) {
    preTouch();
    m_controlledElemId = element;
}

// ---- Element --------------------------------------------------------------------------------------------------------

void Dimension::getAllAtoms(Arr<Atom>* atoms) const {
    atoms->push_back(refsAtom(getId()));
    atoms->push_back(valueAtom(getId()));
    atoms->push_back(Atom(AtomType::DimensionLabel, getId()));
    Element::getAllAtoms(atoms);
}

void Dimension::getDetermRegenSteps(Arr<RegenStep*>* steps) const {
    const FamilyBase* family = getFamilyOf(this);
    // Added for every dimension of a solved sketch, because the set of driven ones changes without touching them.
    if (getSketchSolver() && family && family->areDrivenDimsEnabled())
        steps->push_back(new DrivenDimensionStep(getId()));
    steps->push_back(new RefreshDimensionStep(getId()));
    Element::getDetermRegenSteps(steps);
}

Err Dimension::move(const double* vector, Arr<Atom>* atoms) {
    // A plain translation through the virtual call, so overrides of transformDimension also handle
    // moves, including the dry run with a list of atoms.
    return transformDimension(Trf::translation(XYZ(vector)), atoms);
}

MoveHelper* Dimension::getMoveHelper() { return makeOnce<DimensionMoveHelper>(m_oMoveHelper, this); }
// Casts away const to share the creation on first use; only the mutable helper member is written.
const MoveHelper* Dimension::getMoveHelper() const { return const_cast<Dimension*>(this)->getMoveHelper(); }

FamilyHelper* Dimension::getFamilyHelper() { return SilentFamilyHelper::get(); }
const FamilyHelper* Dimension::getFamilyHelper() const { return SilentFamilyHelper::get(); }

// The index isn't checked, so the caller must pass a valid one. The locked value follows the
// measured one, which keeps the two equal for a locked segment. No atom is marked, unlike in
// setSegValue, so storing a result doesn't ask for the constraints to be rebuilt.
void Dimension::writeMeasuredValue(int seg, double value) {
    preTouch();
    m_segs[seg].m_value = value;
    if (m_segs[seg].m_locked)
        m_segs[seg].m_lockedValue = value;
}

// ---- References -----------------------------------------------------------------------------------------------------

DimWithSegRefs::DimWithSegRefs(ADocument* doc, const Trf& frame, OwnerArr<SegInPlaneRef> refs)
    : Dimension(doc, frame, refs.size() - 1), m_refs(std::move(refs)) {}

void DimWithSegRefs::fieldsReplaced_() {
    // Three references need two segments. Code that goes from a segment to the references at seg
    // and seg + 1 depends on this.
    if (m_refs.size() != getNumSegs() + 1)
        throw CorruptDataException("DimWithSegRefs.m_refs", "The references do not match the segments.");
    Dimension::fieldsReplaced_();
}

int DimWithSegRefs::getNumWitnessRefs(ElementEvaluator&) const { return m_refs.size(); }

const SegInPlaneRef* DimWithSegRefs::getRef(int index) const {
    return index >= 0 && index < m_refs.size() ? m_refs[index] : nullptr;
}
const Ref* DimWithSegRefs::getWitnessRef(ElementEvaluator&, int index) const { return getRef(index); }

// The change is announced when the reference is handed out, because a later edit through the
// pointer can't be noticed here. Use getWitnessRef for reading, or the family's constraints are
// rebuilt for nothing.
Ref* DimWithSegRefs::getWitnessRefForWrite(ElementEvaluator&, int index) {
    if (!getRef(index))
        return nullptr;
    preTouch();
    markAtomTouched(AtomType::DimensionRefs);
    constraintChanged();
    return m_refs[index];
}

// The entries point to references owned by this dimension, so they must not be used after
// setWitnessRefs or a deletion has replaced them.
Arr<WitnessRefInfo> DimWithSegRefs::getWitnessRefs(ElementEvaluator&) const {
    Arr<WitnessRefInfo> infos;
    for (const SegInPlaneRef* ref : m_refs)
        infos.append(WitnessRefInfo(ref));
    return infos;
}

void DimWithSegRefs::setWitnessRefs(OwnerArr<SegInPlaneRef> refs) {
    preTouch();
    m_refs = std::move(refs);
    setNumSegs(m_refs.size() - 1);
    markAtomTouched(AtomType::DimensionRefs);
    constraintChanged();
}

void DimWithSegRefs::addDeletionParents(DeletionParentsArgs* args, kvo::Set<ElementId>* parents,
                                        DependencySets* dependencies, kvo::Set<ElementId>* referenced) const {
    // The sketch is a direct parent: the dimension goes when its sketch does.
    if (getSketchAnyId().isValid())
        parents->insert(getSketchAnyId());
    // Each lost reference costs the dimension a segment; without segments it is deleted.
    DependencySets::DependencySet losses{m_refs.size() - 1, {}};
    for (const SegInPlaneRef* ref : m_refs)
        if (ref->getElementId().isValid())
            losses.weights.push_back({ref->getElementId(), 1});
    // With three references the threshold is 2: losing one leaves a segment, losing two leaves
    // none. With two references it is 1, so each referenced element is simply a parent. They also
    // become parents if the caller passes no dependency sets or wants the required elements
    // included.
    if (losses.threshold > 1 && dependencies && !(args && args->includesRequiredElements()))
        dependencies->addSet(std::move(losses));
    else
        for (const auto& [id, weight] : losses.weights)
            parents->insert(id);
    ElementEvaluator evaluator;
    // Parameters are reported as referenced, not as parents, because a dimension outlives its
    // label: updateForDeletion just clears it.
    for (const DimSegInfo& seg : getDimInfo(evaluator))
        if (referenced && seg.getParamId().isValid())
            referenced->insert(seg.getParamId());
    Element::addDeletionParents(args, parents, dependencies, referenced);
}

void DimWithSegRefs::updateForDeletion(UpdateForDeletionArgs* args, const kvo::Closure1<ElementId, bool>& isDeleted,
                                       ADocument* doc) {
    const int count = m_refs.size();
    // Runs backwards because removeRef closes the gap, which would shift references that a forward
    // loop hasn't visited yet.
    for (int i = count - 1; i >= 0; --i)
        if (isDeleted(m_refs[i]->getElementId()))
            removeRef(i);
    // Posts one message for the dimension, however many references it lost.
    if (m_refs.size() < count) {
        Owner<FailureMessage> message(new FailureMessage(KernovaFailures::DimensionLostReference));
        message->setRefsToShow(getId());
        doc->postFailure(std::move(message));
    }
    ElementEvaluator evaluator;
    // Runs after the references are removed, so only the remaining segments are visited. Clearing
    // a label through setSegParamId also unlocks the segment and updates the family.
    for (int seg = 0; seg < getNumSegs(evaluator); ++seg)
        if (const ElementId label = getSegParamId(evaluator, seg); label.isValid() && isDeleted(label))
            setSegParamId(evaluator, seg, ElementId());
    Element::updateForDeletion(args, isDeleted, doc);
}

void DimWithSegRefs::removeRef(int index) {
    preTouch();  // so that undo restores the references to their positions
    OwnerArr<SegInPlaneRef> left;
    // Ownership of the kept references moves to the new array. The one at the given index stays
    // behind in m_refs and is destroyed when setWitnessRefs replaces that array, which also
    // adjusts the segments and marks the change.
    for (int i = 0; i < m_refs.size(); ++i)
        if (i != index)
            left.append(m_refs.release(i));
    setWitnessRefs(std::move(left));
}
