/*
 * Builds solid letters on a work plane from a text, a height and a depth. The position is stored
 * relative to the plane, so the letters follow it when the step runs again. Setters that affect
 * the shape mark the step as touched, which leads through regen to createGeometry and
 * setFormSolid; material and visibility don't touch it. In families, TextFamilyHelper adjusts a
 * copy of the finished letters for mirrored or arched types.
 */
#include "Kernova/Forms/Text3dElem.h"

#include "Formex/CurveLoop.h"
#include "Formex/Geometry.h"
#include "Formex/GeometryBender.h"
#include "Formex/Solids.h"
#include "Kernova/Forms/BlockLetters.h"
#include "Kernova/Forms/FormProperties.h"
#include "Kernova/Forms/FormSolid.h"
#include "Kernova/Sketches/WorkPlaneUser.h"
#include "Ostrel/ADDTable.h"
#include "Ostrel/MakeOnce.h"
#include "Ostrel/Outline.h"
#include "Ostrel/Validation.h"
#include "Pictal/GRep.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Regeneration/GStepType.h"
#include "TovelDB/Regeneration/GeomStep.h"
#include "TovelDB/Regeneration/GeomStepList.h"

A_CLASS_DEF(Text3dElem, Element, A_CREATE)
A_FIELDS(Text3dElem, 1, A_F(m_workPlaneId), A_F(m_place), A_F(m_text), A_F(m_height), A_F(m_depth), A_F(m_materialId),
         A_F(m_visibility), A_F(m_visible))

class Text3dGStep : public GeomStep {
    A_CLASS(Text3dGStep)
public:
    explicit Text3dGStep(Element* element) : GeomStep(element) {}
    int getGStepType() const override { return GStepType::Element; }
    void getParents(Arr<Atom>* parents) const override {
        // The plane is the one outside input. Text, height and depth belong to the element, and
        // their setters touch this step directly.
        parents->push_back(SketchPlane::atom_(static_cast<const Text3dElem*>(getElement())->getWorkPlaneId()));
    }
    Err regen(Element* element) override {
        Owner<Geometry> solid;
        // Success can come with a null solid, if the text has no outlines.
        const Err made = static_cast<Text3dElem*>(element)->createGeometry(this, &solid);
        return setFormSolid(element, made, std::move(solid));
    }

private:
    Text3dGStep() = default;
};
A_CLASS_DEF(Text3dGStep, GeomStep, A_CREATE)
A_FIELDS(Text3dGStep, 1)

namespace {

constexpr double kMinSize = 1e-3;
// The limit itself is allowed: 0.001 passes, 0.0009 doesn't.
bool isSize(double value) { return DoubleValidation::isLength_(value) && value >= kMinSize; }
constexpr size_t kMaxLetters = 1000;  // more would take minutes
// Limits the length alone, so an empty text passes. In create() the check for outlines comes on
// top.
bool isText(const AString& text) { return text.size() <= kMaxLetters; }

class TextMoveHelper : public WorkPlaneUserMoveHelper {
public:
    using WorkPlaneUserMoveHelper::WorkPlaneUserMoveHelper;
    Err transform(const Trf& trf, Arr<Atom>* atoms) override {
        return static_cast<Text3dElem*>(getElement())->transformText(trf, atoms);
    }
};

class TextFamilyHelper : public FormFamilyHelper<Text3dElem, FamilyHelper::BendBehavior::Bendable> {
public:
    explicit TextFamilyHelper(Text3dElem* text) : FormFamilyHelper(text), m_text(text) {}
    // For a mirrored type, everything is mirrored together later. The letters are mirrored here first, so that they
    // stay readable.
    Err generateModelGNodes4FamSym(FamSymRegenArgs* args) override {
        // Without mirroring or a bender the letters can be used as they are, and the base class
        // does the work. It also takes over if they are invisible or not built yet.
        const bool changes = args->m_mirrored || args->m_bender;
        const Geometry* letters = changes && !args->m_invisible ? m_text->getGeometry() : nullptr;
        if (!letters)
            return FormFamilyHelper::generateModelGNodes4FamSym(args);
        // A copy, because the element's own geometry must stay as it was built.
        Geometry changed(*letters);
        // This must come before the move along the arch: reverse() relies on the letters still
        // being at the element's own place.
        if (const Err err = args->m_mirrored ? m_text->reverse(&changed) : Err_Success)
            return err;
        return args->m_bender ? addToArch(args, &changed) : add(args, changed);
    }

private:
    Err add(FamSymRegenArgs* args, const Geometry& letters) const {
        return addSolidToFamSym(args, letters, m_text->getVisibility(), m_text->getMaterialId(),
                                isNeverCutInPlanOrRCPViews());
    }
    // Letters have faces in all directions, so they aren't bent. They move with the section at their centre.
    Err addToArch(FamSymRegenArgs* args, Geometry* letters) const {
        Outline box;
        letters->addToBBox(&box);
        Trf section;
        // Both calls return something other than zero if they fail.
        if (args->m_bender->getSectionTrfAtPnt(box.getCenter(), &section) || letters->transform(section))
            return Err_Failure;
        // The bender is taken out of the arguments while the letters are added, so that they
        // aren't bent after all. It is put back even if adding fails, since the caller still owns
        // it through the arguments.
        Owner<GeometryBender> bender = std::move(args->m_bender);
        const Err err = add(args, *letters);
        args->m_bender = std::move(bender);
        return err;
    }

    const Text3dElem* m_text;
};

}  // namespace

Text3dElem::Text3dElem() = default;
Text3dElem::~Text3dElem() = default;

Text3dElem::Text3dElem(ADocument* doc, ElementId workPlane, const Trf& place, const AString& text, double height,
                       double depth)
    : Element(doc), m_workPlaneId(workPlane), m_place(place), m_text(text), m_height(height), m_depth(depth) {
    setCategoryId(OST_GenericModel);
    getGeomStepsForWrite().addGStep(new Text3dGStep(this));
}

Text3dElem* Text3dElem::create(ADocument* doc, const SketchPlane* plane, const XYZ& point, const AString& text,
                               double height, double depth) {
    // A new text must have at least one outline. A later setText may still remove them all; the
    // element then stays, without a solid.
    if (!plane || !DoubleValidation::isPoint_(point) || !isSize(height) || !isSize(depth) || !isText(text) ||
        makeLetterOutlines(text, height).empty())
        return nullptr;
    // The point is converted to the plane's coordinates. If the plane's origin is (5, 0, 0) and
    // its axes aren't turned, the point (7, 1, 0) gives a shift by (2, 1, 0).
    const Trf place = Trf::translation(plane->getFrame().invert().mapPoint(point));
    auto* element = new Text3dElem(doc, plane->getId(), place, text, height, depth);
    doc->addElement(element);
    return element;
}

template <class T>
Err Text3dElem::change(T Text3dElem::*member, const T& value, bool isValid) {
    // An invalid value is refused before anything is touched, and an equal one succeeds without
    // causing regeneration. For a real change, preTouch must come before the member is written.
    if (!isValid)
        return Err_InvalidInput;
    if (this->*member == value)
        return Err_Success;
    preTouch();
    this->*member = value;
    markAtomTouched(AtomType::GeomStep, getGeomSteps().firstBRepGStep());
    return Err_Success;
}
Err Text3dElem::setText(const AString& text) { return change(&Text3dElem::m_text, text, isText(text)); }
Err Text3dElem::setTextHeight(double height) { return change(&Text3dElem::m_height, height, isSize(height)); }
Err Text3dElem::setDepth(double depth) { return change(&Text3dElem::m_depth, depth, isSize(depth)); }
Err Text3dElem::setWorkPlaneId(ElementId plane) {
    const auto *from = getDocument()->getElementAs<SketchPlane>(m_workPlaneId),
               *to = getDocument()->getElementAs<SketchPlane>(plane);
    preTouch();
    m_place = getPlaceInPlane(m_place, from, to);
    return change(&Text3dElem::m_workPlaneId, plane, to != nullptr);
}

void Text3dElem::setVisibility(const FamElemVisibility& visibility) {
    preTouch();
    m_visibility = visibility;
    // Marks the appearance instead of the step, since the shape of the letters stays the same.
    markAtomTouched(AtomType::Appearance);
}

void Text3dElem::setVisible(bool isVisible) {
    if (isVisible == m_visible)
        return;
    preTouch();
    m_visible = isVisible;
    // Marked as a parameter, because the value can also be read and set through IS_VISIBLE_PARAM.
    markAtomTouched(AtomType::Param, IS_VISIBLE_PARAM);
}

// An invalid id means no material.
void Text3dElem::setMaterialId(ElementId material) {
    preTouch();
    m_materialId = material;
    markAtomTouched(AtomType::Appearance);
}

Err Text3dElem::createGeometry(GeomGenerator* generator, Owner<Geometry>* solid) const {
    const auto* plane = getDocument()->getElementAs<SketchPlane>(m_workPlaneId);
    if (!plane)
        return Err_Failure;
    const OwnerArr<CurveLoop> outlines = makeLetterOutlines(m_text, m_height);
    // Not an error: the solid stays null and the element remains, so that the text can be changed
    // again.
    if (outlines.empty())
        return Err_Success;
    Owner<Geometry> letters(new Geometry);
    letters->setGenerator(generator);
    // The letters are built in their own axes, from z = 0 to the depth.
    Err err = extrudeLoops(letters.get(), outlines, {0, 0, 1}, 0, m_depth);
    // Read from right to left: first to the place in the plane, then to the model. With a shift by
    // (2, 1, 0) in a plane at (5, 0, 0), the letters' origin comes to (7, 1, 0).
    if (!err)
        err = letters->transform(plane->getFrame() * m_place);
    if (!err)
        *solid = std::move(letters);
    return err;
}

Err Text3dElem::reverse(Geometry* letters) const {
    const auto* plane = getDocument()->getElementAs<SketchPlane>(m_workPlaneId);
    if (!plane)
        return Err_Failure;
    const Trf place = plane->getFrame() * m_place;
    Outline box;
    // The box is measured in the letters' own axes. In model axes, the box of a turned text would
    // have a different direction and the mirror would not follow the line of writing.
    if (const Err err = letters->transform(place.invert()))
        return err;
    letters->addToBBox(&box);
    Trf mirror;
    // Mirroring about the centre keeps the letters within the same extent. If they reach from x =
    // 0 to 4, the centre is 2 and a point at 1 goes to 3.
    mirror.setMirrorTrf(box.getCenter(), {1, 0, 0});
    // The mirror applies first, then the letters return to their place in the model.
    return letters->transform(place * mirror);
}

// ---- Element --------------------------------------------------------------------------------------------------------

Err Text3dElem::transformText(const Trf& trf, Arr<Atom>* atoms) {
    const Atom shape(AtomType::GeomStep, getId(), getGeomSteps().firstBRepGStep());
    // With a list, the call only tells what would change and leaves the element alone. The
    // transformation isn't checked in this case.
    if (atoms) {
        atoms->push_back(shape);
        return Err_Success;
    }
    const auto* plane = getDocument()->getElementAs<SketchPlane>(m_workPlaneId);
    // The new origin is checked before anything is written, so a refused transformation leaves the
    // text where it was.
    if (!plane || !trf.isConformal() || !DoubleValidation::isPoint_((trf * plane->getFrame() * m_place).getOrigin()))
        return Err_InvalidInput;
    preTouch();
    // The new place must satisfy frame * new place = trf * frame * old place, which is solved for
    // the new place here. If the plane's x axis points along the model's y axis, a move by (0, 3,
    // 0) becomes (3, 0, 0) in the plane. The plane itself doesn't move.
    m_place = plane->getFrame().invert() * trf * plane->getFrame() * m_place;
    getDocument()->markAtomTouched(shape);
    return Err_Success;
}

Err Text3dElem::move(const double* vector, Arr<Atom>* atoms) {
    // The part of the vector that leads off the plane is kept too, as an offset in m_place.
    return transformText(Trf::translation(XYZ(vector)), atoms);
}

// This helper and those below are made on first use and then kept by the element. The const
// versions cast because they may have to create them.
MoveHelper* Text3dElem::getMoveHelper() { return makeOnce<TextMoveHelper>(m_oMoveHelper, this); }
const MoveHelper* Text3dElem::getMoveHelper() const { return const_cast<Text3dElem*>(this)->getMoveHelper(); }

FamilyHelper* Text3dElem::getFamilyHelper() { return makeOnce<TextFamilyHelper>(m_oFamilyHelper, this); }
const FamilyHelper* Text3dElem::getFamilyHelper() const { return const_cast<Text3dElem*>(this)->getFamilyHelper(); }

SketchHelper* Text3dElem::getSketchHelper() { return makeOnce<WorkPlaneOf<Text3dElem>>(m_oSketchHelper, this); }
const SketchHelper* Text3dElem::getSketchHelper() const { return const_cast<Text3dElem*>(this)->getSketchHelper(); }

PasteHelper* Text3dElem::getPasteHelper() { return makeOnce<WorkPlaneUserPasteHelper>(m_oPasteHelper, this); }
const PasteHelper* Text3dElem::getPasteHelper() const { return const_cast<Text3dElem*>(this)->getPasteHelper(); }

void Text3dElem::addDeletionParents(DeletionParentsArgs* args, kvo::Set<ElementId>* parents,
                                    DependencySets* dependencies, kvo::Set<ElementId>* referenced) const {
    parents->insert(m_workPlaneId);
    // A text can do without its material, so it is only referenced, not a parent. The set of
    // references may be null.
    if (referenced && m_materialId.isValid())
        referenced->insert(m_materialId);
    Element::addDeletionParents(args, parents, dependencies, referenced);
}

void Text3dElem::updateForDeletion(UpdateForDeletionArgs* args, const kvo::Closure1<ElementId, bool>& isDeleted,
                                   ADocument* doc) {
    // Uses the setter, so that the appearance is marked as touched as well.
    if (m_materialId.isValid() && isDeleted(m_materialId))
        setMaterialId(ElementId());
    Element::updateForDeletion(args, isDeleted, doc);
}

void Text3dElem::addCopyChildren(DeletionParentsArgs* args, kvo::Set<ElementId>* children,
                                 const kvo::Set<ElementId>& copied) const {
    addCopiedPlane(getDocument()->getElementAs<SketchPlane>(m_workPlaneId), copied, children);
    Element::addCopyChildren(args, children, copied);
}

Err Text3dElem::listParams(Arr<ElementId>* ids) const {
    // The depth goes by FORM_END_OFFSET. The height of the text isn't listed.
    ids->append({FORM_END_OFFSET, IS_VISIBLE_PARAM, FORM_TEXT, FORM_MATERIAL});
    return Element::listParams(ids);
}

Owner<ParameterValue> Text3dElem::getParameterValueImpl(ElementId paramId) const {
    // Depth and text are handled here, because they are this element's own; the properties shared
    // by forms and then the base class follow.
    if (paramId == FORM_END_OFFSET)
        return Owner<ParameterValue>(new DoubleParameterValue(m_depth));
    if (paramId == FORM_TEXT)
        return Owner<ParameterValue>(new StringParameterValue(m_text));
    return isFormProperty(paramId) ? getFormProperty(*this, paramId) : Element::getParameterValueImpl(paramId);
}

Err Text3dElem::setParameterValueImpl(ElementId paramId, const ParameterValue* value) {
    // A null value or one of the wrong type is refused here, and the setter checks the range: a
    // depth of 0.0005 gives Err_InvalidInput.
    if (paramId == FORM_END_OFFSET)
        return value && value->isDouble() ? setDepth(value->asDouble()) : Err_InvalidInput;
    if (paramId == FORM_TEXT)
        return value && value->isString() ? setText(value->asString()) : Err_InvalidInput;
    return isFormProperty(paramId) ? setFormProperty(this, paramId, value)
                                   : Element::setParameterValueImpl(paramId, value);
}
