/*
 * Implements what all sketch-based forms share: their link to the sketch, their appearance, the
 * movement of the whole form or of one face, and their part in regeneration, copying and deletion.
 * Setters call preTouch, store the value and mark an atom, which tells regeneration what has
 * become outdated. Movement and plane queries work in two modes: given a list of atoms, they only
 * collect dependencies, otherwise they do the work. Faces are identified by numbers: 0 and 1 are
 * the ends, and side faces are traced to their sketch curve through the geometry step's history.
 */
#include "Kernova/Forms/GenSweep.h"

#include "Formex/Geometry.h"
#include "Formex/Plane.h"
#include "Kernova/Datums/Ref.h"
#include "Kernova/Dimensions/DimensionSteps.h"
#include "Kernova/FamilyContent/FamGeomCommon.h"
#include "Kernova/Forms/FormProperties.h"
#include "Kernova/Forms/GenSweepFamilyHelper.h"
#include "Kernova/Forms/GeomCombination.h"
#include "Kernova/Forms/SweepGStep.h"
#include "Kernova/Sketches/CurveElem.h"
#include "Kernova/Sketches/Sketch.h"
#include "Kernova/Sketches/SketchUser.h"
#include "Kernova/Sketches/WorkPlaneUser.h"
#include "Ostrel/ADDTable.h"
#include "Ostrel/MakeOnce.h"
#include "Ostrel/VecOps.h"
#include "Pictal/GLine.h"
#include "Pictal/Pick.h"
#include "TovelDB/Copying/RegisterCopyRepair.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Families/FamilyBase.h"
#include "TovelDB/Parameters/ParameterValue.h"
#include "TovelDB/Regeneration/GeomStep.h"
#include "TovelDB/Regeneration/GeomStepList.h"
#include "TovelDB/Regeneration/RegenStep.h"

#include <algorithm>

A_CLASS_DEF(GenSweep, Element, A_ABSTRACT)
A_FIELDS(GenSweep, 1, A_F(m_sketchId), A_F(m_materialId), A_F(m_combinationId), A_F(m_visibility), A_F(m_void),
         A_F(m_visible))

namespace {
// Lets the family set the parameters that its dimensions drive. The solid is created after this step.
class DrivenElemParamsStep : public RegenStep {
public:
    // The step is known by the DrivenElemParams atom of its form, which getAllAtoms lists.
    explicit DrivenElemParamsStep(ElementId form) : RegenStep(AtomType::DrivenElemParams, form) {}

    Err executeOrGetParents(const ControlledDocAccess& doc, Arr<Atom>* parents) override {
        const Element* form = doc->getElement(getElementId());
        const FamilyBase* family = form ? getFamilyOf(form) : nullptr;
        if (!family)
            return Err_Success;
        // In this mode the step only names what it depends on, which is the family's driven
        // dimensions and whatever decides whether this form's parameters are driven. Nothing may
        // change here.
        if (parents) {
            parents->push_back(Atom(AtomType::DrivenDims, family->getId()));
            family->areElemParamsDriven(getElementId(), nullptr, nullptr, parents);
            return Err_Success;
        }
        bool changed = false;
        const Err err = family->updateDrivenElemParams(getElementId(), getRegeneratingAtoms(), &changed);
        // If no parameter got a new value, the step reports that it did nothing.
        setStepDidNothing(!changed);
        return err;
    }
};

class GenSweepSketchHelper : public WorkPlaneOf<GenSweep> {
public:
    using WorkPlaneOf::WorkPlaneOf;
    Sketch* getSketch() const override { return static_cast<const GenSweep*>(getElement())->getSketch(); }
};

class GenSweepMoveHelper : public SketchUserMoveHelper {
public:
    using SketchUserMoveHelper::SketchUserMoveHelper;

protected:
    // A form has no position of its own, so it moves by transforming its sketch.
    Err transformSketches(const Trf& trf, Arr<Atom>* atoms) override {
        return static_cast<GenSweep*>(getElement())->transformForm(trf, atoms);
    }
};
}  // namespace

GenSweep::GenSweep() = default;
GenSweep::~GenSweep() = default;

// The sketch is only referenced by its id here; the create function of the derived class must also
// make the form the sketch's user. The geometry step is added at once, since the setters and face
// lookups search for it later.
GenSweep::GenSweep(ADocument* doc, ElementId sketch, bool isVoid)
    : Element(doc), m_sketchId(sketch), m_visibility(true), m_void(isVoid) {
    setCategoryId(OST_GenericModel);
    getGeomStepsForWrite().addGStep(new SweepGStep(this));
}

// Null if the form isn't in a document or the sketch no longer exists. Callers must allow for
// both.
Sketch* GenSweep::getSketch() const {
    return getDocument() ? getDocument()->getElementAs<Sketch>(m_sketchId) : nullptr;
}

ElementId GenSweep::getWorkPlaneId() const {
    const Sketch* sketch = getSketch();
    return sketch ? sketch->getSketchPlaneId() : ElementId();
}

// The plane belongs to the sketch, so the form stores nothing itself. An id that isn't a sketch
// plane is refused before the sketch is changed.
Err GenSweep::setWorkPlaneId(ElementId sketchPlane) {
    Sketch* sketch = getSketch();
    if (!sketch || !getDocument()->getElementAs<SketchPlane>(sketchPlane))
        return Err_InvalidInput;
    sketch->setSketchPlaneId(sketchPlane);
    if (const FamilyBase* family = getFamilyOf(this))
        family->markAtomTouched(AtomType::DrivenDimsRedo);  // its ends are now measured from another plane
    return Err_Success;
}

void GenSweep::setVoid(bool isVoid) {
    if (isVoid == m_void)
        return;
    preTouch();
    m_void = isVoid;
    // Solid and void differ in the geometry itself, so the step that creates it must run again.
    // The setters for visibility, material and combination mark only the appearance.
    markAtomTouched(AtomType::GeomStep, getGeomSteps().firstBRepGStep());
}

void GenSweep::setCombinationId(ElementId combination) {
    if (combination == m_combinationId)
        return;
    preTouch();
    m_combinationId = combination;
    markAtomTouched(AtomType::Appearance);
}

void GenSweep::setVisibility(const FamElemVisibility& visibility) {
    preTouch();
    m_visibility = visibility;
    markAtomTouched(AtomType::Appearance);
}

void GenSweep::setVisible(bool isVisible) {
    if (isVisible == m_visible)
        return;
    preTouch();
    m_visible = isVisible;
    // Marks the parameter's atom, because a family parameter can drive this property.
    markAtomTouched(AtomType::Param, IS_VISIBLE_PARAM);
}

// Unlike setVoid and setVisible, this touches the form even if the value is the same;
// setFormProperty compares beforehand.
void GenSweep::setMaterialId(ElementId material) {
    preTouch();
    m_materialId = material;
    markAtomTouched(AtomType::Appearance);
}

// The number of an end is also the id of its face, which works because createGeometry makes the
// end faces first. Other numbers give -1, which is no face.
int GenSweep::getEndFaceId(int end) const { return end == 0 || end == 1 ? end : -1; }

// Looks up the curve tag that getSideFaceId put second in the history. End faces and unknown ids
// give -1.
int GenSweep::getCurveTagOfSideFace(int faceId) const {
    FaceHist history;
    const GeomStep* step = getGeomSteps().findGStep(getGeomSteps().firstBRepGStep());
    return step && step->getFaceHistForIdAndType(faceId, kSideFaceKind, &history) ? history[1] : -1;
}

// A copy leaves the combination or opening of its original, unless that was copied as well or has added the copy.
static void removeForeignCombinations(ADocument* doc, const kvo::Set<ElementId>& copies) {
    // If form 10 of combination 20 is copied alone as 11, the copy still names 20. As 20 isn't
    // among the copies and doesn't list 11 as a member, the reference is cleared.
    for (ElementId id : copies)
        if (auto* form = doc->getElementAs<GenSweep>(id); form && form->getCombinationId().isValid() &&
                                                          !copies.count(form->getCombinationId()) &&
                                                          !isInItsCombination(*form))
            form->setCombinationId(ElementId());
}
// The function is never called directly; this object registers it when the library is loaded.
static const RegisterCopyRepair kRemoveForeignCombinations(removeForeignCombinations);

// ---- Moving: side faces move their sketch curve, end faces their parameter, whole forms the sketch -----------------

namespace {
// The tag of the picked face; false if the whole form was picked.
bool getPickedFace(const GenSweep* form, const Pick& pick, int* face) {
    GeomRef ref;
    // A pick that can't be converted to a reference is treated like one of the whole form, and
    // `face` keeps its value.
    if (!form->convertPickToGeomRef(pick, &ref) || ref.getGeomTag() < 0)
        return false;
    *face = ref.getGeomTag();
    return true;
}
}  // namespace

Err GenSweep::transformForm(const Trf& trf, Arr<Atom>* atoms) {
    Sketch* sketch = getSketch();
    return sketch ? sketch->transformSketch(trf, atoms) : Err_Failure;
}

Err GenSweep::move(const double* vector, Arr<Atom>* atoms) {
    const Sketch* sketch = getSketch();
    if (!sketch)
        return Err_Failure;
    // Movement along the normal changes the ends; movement in the plane changes the sketch.
    const XYZ normal = sketch->getNorm(), way(vector);
    // Splits the vector with the sketch's normal, which must have length 1. With an upright
    // normal, (3, 0, 2) gives a rise of 2 and leaves (3, 0, 0) for the sketch; ends at 0 and 5 go
    // to 2 and 7.
    const double rise = vecDot(way, normal);
    // Passing this list makes moveEnd check without moving, and its contents are not used. Without
    // the check, a locked parameter at the second end would be noticed only after the sketch and
    // the first end had moved.
    Arr<Atom> ends;
    Err err = Err_Success;
    for (int end = 0; end < 2 && err == Err_Success; ++end)
        err = moveEnd(end, rise, &ends);  // first checks that both can move
    if (err == Err_Success)
        err = transformForm(Trf::translation(way - rise * normal), atoms);
    // This time the caller's list is passed on, so the ends really move if it is null.
    for (int end = 0; end < 2 && err == Err_Success; ++end)
        err = moveEnd(end, rise, atoms);
    return err;
}

Err GenSweep::movePick(const double* vector, const Pick& pick, Arr<Atom>* atoms) {
    int face = -1;
    const Sketch* sketch = getSketch();
    if (!sketch || !getPickedFace(this, pick, &face))
        return move(vector, atoms);
    // An end face can only move along the normal; the part of the vector that lies in the sketch
    // plane is ignored.
    for (int end = 0; end < 2; ++end)
        if (face == getEndFaceId(end))
            return moveEnd(end, vecDot(XYZ(vector), sketch->getNorm()), atoms);
    // Side faces lead to their curve in two steps: from face id to curve tag, then from tag to
    // curve element. The curve gets the whole vector.
    auto* curve = getDocument()->getElementAs<CurveElem>(sketch->getCurveElementIdFromTag(getCurveTagOfSideFace(face)));
    return curve ? curve->move(vector, atoms) : Err_Failure;
}

MoveHelper* GenSweep::getMoveHelper() { return makeOnce<GenSweepMoveHelper>(m_oMoveHelper, this); }
// The const version returns the same object, so a form has one move helper at most. The family and
// sketch helpers below follow the same pattern.
const MoveHelper* GenSweep::getMoveHelper() const { return const_cast<GenSweep*>(this)->getMoveHelper(); }

// ---- Planes of faces: from sketch and parameters, because the solid may not exist yet ---------------------------

Err GenSweep::getPlaneFromGeomRef(const GeomRef& ref, Plane* plane, Arr<Atom>* parents) const {
    // A reference to the whole form has a negative tag and no plane, so it fails.
    const Sketch* sketch = getSketch();
    const int face = ref.getGeomTag();
    if (!sketch || face < 0)
        return Err_Failure;
    for (int end = 0; end < 2; ++end)
        if (face == getEndFaceId(end)) {
            // If `parents` is given, the plane isn't written, even if the caller passes one.
            if (parents)
                addEndAtoms(end, parents);
            else if (plane)
                getEndPlane(end, plane);
            return Err_Success;
        }
    const auto* curve =
        getDocument()->getElementAs<CurveElem>(sketch->getCurveElementIdFromTag(getCurveTagOfSideFace(face)));
    // Only a straight curve produces a flat side face, so arcs and other curves end in an error.
    const auto* line = curve ? asKindOf<GLine>(curve->getCurve()) : nullptr;
    if (!line)
        return Err_Failure;
    const XYZ up = sketch->getCurveFrame().getZ();  // the plane may have rotated before its curves follow
    // The normal is the line's direction crossed with the sketch normal. A bottom edge running
    // along (1, 0, 0) with an upright normal gives (0, -1, 0), which points out of a loop that
    // runs counterclockwise. In a mirrored sketch the determinant is negative and the sign is
    // reversed.
    if (parents)
        Ref::addRefAtoms(curve->getWholeElementGeomRef(), parents, getDocument());
    else if (plane)  // facing outwards even if the sketch was mirrored
        *plane =
            Plane(line->getDirection(), up,
                  (sketch->getPlaceFrame().det() < 0 ? -1 : 1) * vecCross(line->getDirection(), up), line->getOrigin());
    return Err_Success;
}

Err GenSweep::getUnderlyingRefPlane(const SegInPlaneRef& ref, const double*, const Plane*, Plane* plane,
                                    Arr<Atom>* parents) const {
    // The face alone determines the plane; the other arguments are ignored. The defining reference
    // is used without a test, so it must exist.
    return getPlaneFromGeomRef(*ref.getDefiningGeomRef(), plane, parents);
}

// ---- Element --------------------------------------------------------------------------------------------------------

GRep* GenSweep::generateGRep(const DBView* view, bool* visible) {
    return FamGeomCommon::generateSolidGRep(this, view, visible);
}

FamilyHelper* GenSweep::getFamilyHelper() { return makeOnce<GenSweepFamilyHelper>(m_oFamilyHelper, this); }
const FamilyHelper* GenSweep::getFamilyHelper() const { return const_cast<GenSweep*>(this)->getFamilyHelper(); }

SketchHelper* GenSweep::getSketchHelper() { return makeOnce<GenSweepSketchHelper>(m_oSketchHelper, this); }
const SketchHelper* GenSweep::getSketchHelper() const { return const_cast<GenSweep*>(this)->getSketchHelper(); }

// The atom is listed even for a form without a family, whereas the step for it is added only under
// the conditions below.
void GenSweep::getAllAtoms(Arr<Atom>* atoms) const {
    atoms->push_back(Atom(AtomType::DrivenElemParams, getId()));
    Element::getAllAtoms(atoms);
}

// Without a family, or while its driven dimensions are disabled, no step may set the form's
// parameters.
void GenSweep::getDetermRegenSteps(Arr<RegenStep*>* steps) const {
    const FamilyBase* family = getFamilyOf(this);
    if (family && family->areDrivenDimsEnabled())
        steps->push_back(new DrivenElemParamsStep(getId()));
    Element::getDetermRegenSteps(steps);
}

// The sketch is a parent, so the form is deleted along with it. Material and combination are
// merely referenced: the form survives their deletion, and updateForDeletion clears the ids.
void GenSweep::addDeletionParents(DeletionParentsArgs* args, kvo::Set<ElementId>* parents, DependencySets* dependencies,
                                  kvo::Set<ElementId>* referenced) const {
    parents->insert(m_sketchId);
    if (referenced)
        for (ElementId id : {m_materialId, m_combinationId})
            if (id.isValid())
                referenced->insert(id);
    Element::addDeletionParents(args, parents, dependencies, referenced);
}

// Uses the setters rather than the fields, so that the form is touched and its appearance is
// updated.
void GenSweep::updateForDeletion(UpdateForDeletionArgs* args, const kvo::Closure1<ElementId, bool>& isDeleted,
                                 ADocument* doc) {
    if (m_combinationId.isValid() && isDeleted(m_combinationId))
        setCombinationId(ElementId());
    if (m_materialId.isValid() && isDeleted(m_materialId))
        setMaterialId(ElementId());
    Element::updateForDeletion(args, isDeleted, doc);
}

void GenSweep::addCopyChildren(DeletionParentsArgs* args, kvo::Set<ElementId>* children,
                               const kvo::Set<ElementId>& copied) const {
    // A form can't be built without its sketch, so the sketch is always copied with it.
    children->insert(m_sketchId);
    // With members 4 and 5, copying both includes the combination, but copying only 4 doesn't. The
    // copy of 4 then loses its reference in removeForeignCombinations.
    if (const GeomCombination* combination = GeomCombination::getContainingGeomCombination(this);
        combination && std::ranges::all_of(combination->getMembers(),
                                           [&](const auto& member) { return copied.count(member.second) != 0; }))
        children->insert(m_combinationId);  // its other members must be copied, too
    Element::addCopyChildren(args, children, copied);
}

// Derived classes put their own parameters in front and then call this.
Err GenSweep::listParams(Arr<ElementId>* ids) const {
    ids->append({IS_VISIBLE_PARAM, FORM_MATERIAL});
    return Element::listParams(ids);
}

// Reached for every id that a derived class doesn't handle itself; what isn't a form property
// either goes on to Element.
Owner<ParameterValue> GenSweep::getParameterValueImpl(ElementId paramId) const {
    return isFormProperty(paramId) ? getFormProperty(*this, paramId) : Element::getParameterValueImpl(paramId);
}

Err GenSweep::setParameterValueImpl(ElementId paramId, const ParameterValue* value) {
    return isFormProperty(paramId) ? setFormProperty(this, paramId, value)
                                   : Element::setParameterValueImpl(paramId, value);
}
