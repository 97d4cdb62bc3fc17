/*
 * Builds the solid of a bar by sweeping a circle along the line of its shape, and offers its
 * measurements and the values of the shape as parameters. The stored state is the diameter and the
 * placement, while the line is read from the type. setDiameter() and transformBar() change that
 * state and mark the Finish atom, and finishOrGetParents() rebuilds the solid from it. Static
 * objects register the warning, the diameter parameter and the copying of the diameter.
 */
#include "Ferrox/Rebar.h"

#include "Ferrox/RebarShape.h"
#include "Formex/Geometry.h"
#include "Formex/Solids.h"
#include "Kernova/FamilyContent/SilentFamilyHelper.h"
#include "Ostrel/ADDTable.h"
#include "Ostrel/MakeOnce.h"
#include "Ostrel/Validation.h"
#include "Pictal/GArc.h"
#include "Pictal/GRep.h"
#include "TovelDB/Copying/RegisterSettings.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/AtomType.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Document/ElemRecAccess.h"
#include "TovelDB/Helpers/MoveHelper.h"
#include "TovelDB/Helpers/Placement.h"
#include "TovelDB/Parameters/ParamDef.h"
#include "TovelDB/Parameters/ParamTable.h"
#include "TovelDB/Parameters/ParameterValue.h"
#include "TovelDB/Transactions/FailureMessage.h"
#include "TovelDB/Views/ViewGraphics.h"

A_CLASS_DEF(Rebar, Element, A_CREATE)
A_FIELDS(Rebar, 1, A_F(m_diameter), A_F(m_place))

namespace {

constexpr FailureDefinitionId kCannotBend{"5E0C9A47-3B1D-4C8E-8E62-7F2D90B6A113"};
const RegisterFailureDefinition kCannotBendDefinition =
    defineFailure(kCannotBend, FailureSeverity::Warning, {"String_Ferrox_CannotBend", 60402});

const ParamTableInit kParams(
    [](ParamTable* table) {
        auto* diameter = new ParamDefValue(REBAR_DIAMETER, UnitType::Length, AllowedValues::Offset);
        diameter->setName_("Bar Diameter");
        table->addParam(diameter);
    },
    false);

// The section is a circle at the start of the line, perpendicular to its tangent there; a diameter
// of 0.05 gives a radius of 0.025. The line must have at least one curve, which the caller checks.
Err bend(const CurveLoop& line, double diameter, Geometry* solid) {
    const GCurve* first = line.getCurve(0);
    const double start = first->getEndParam(0);
    OwnerArr<CurveLoop> section;
    Owner<CurveLoop> circle(new CurveLoop);
    circle->append(GArc::circle(first->getPoint(start, false), first->getTangent(start, false), diameter / 2).copy());
    section.append(std::move(circle));
    return createSweptSolid(solid, line, 0, start, section);
}

}  // namespace

// ---- The bar --------------------------------------------------------------------------------------------------------

Rebar::Rebar() = default;
Rebar::Rebar(ADocument* doc, ElementId shapeId, double diameter, const Trf& place)
    : Element(doc), m_diameter(diameter), m_place(place) {
    setCategoryId(OST_Rebar);
    // The shape is kept only as the type id, so getShape() looks it up again on each call.
    changeTypeIdInternal(shapeId, nullptr, false);
}
Rebar::~Rebar() = default;

FamilyHelper* Rebar::getFamilyHelper() { return SilentFamilyHelper::get(); }
const FamilyHelper* Rebar::getFamilyHelper() const { return SilentFamilyHelper::get(); }

// Null without a document or a matching type; callers have to handle this.
const RebarShape* Rebar::getShape() const {
    return getDocument() ? getDocument()->getElementAs<RebarShape>(getTypeId()) : nullptr;
}

bool Rebar::isValidTypeImpl(const ElemRecAccess& candidate) const {
    return candidate.isElementKindOf(RebarShape::s_GetARunTimeClass());
}

// Measured on the line of the shape without m_place, which is right as long as the placement
// doesn't scale. Without a shape, the length is 0.
double Rebar::getLength() const {
    double length = 0.0;
    if (const RebarShape* shape = getShape())
        for (const GCurve* curve : shape->getLine())
            length += curve->exactLengthSlowlyComputed();
    return length;
}

Err Rebar::setDiameter(double diameter) {
    if (!DoubleValidation::isLength_(diameter) || diameter <= kVecTolerance)
        return Err_InvalidInput;
    // An equal diameter succeeds without touching the bar, which avoids a needless rebuild.
    if (almostEqual(diameter, m_diameter))
        return Err_Success;
    preTouch();
    m_diameter = diameter;
    markAtomTouched(AtomType::Finish);
    return Err_Success;
}

// A bar that can't be bent keeps its current geometry.
Err Rebar::finishOrGetParents(Arr<Atom>* parents) {
    // Works in two modes: with a list it only names what the bar depends on, and with null it
    // builds the graphics.
    const RebarShape* shape = getShape();
    // Depending on the Finish atom of the shape makes the bar follow changes to its line.
    if (parents && shape)
        parents->append(Atom(AtomType::Finish, shape->getId()));
    if (parents || !shape)
        return Element::finishOrGetParents(parents);
    Owner<GRep> graphics(createBaseGRep());
    // The line is moved to the building before the sweep, so the solid needs no further
    // transformation.
    Owner<CurveLoop> line = shape->getLine().transformLoop(m_place);
    // A shape without curves gives graphics without a solid, not a failure.
    if (line && line->getNumCurves() > 0) {
        Owner<Geometry> solid(new Geometry);
        if (bend(*line, m_diameter, solid.get()) != Err_Success) {
            Owner<FailureMessage> message(new FailureMessage(kCannotBend));
            message->setRefsToShow(getId());
            getDocument()->postError(std::move(message));
            // Returns before addGRep(), so the new, empty graphics are dropped and the previous
            // ones stay.
            return Element::finishOrGetParents(nullptr);
        }
        graphics->attachSubNode(std::move(solid));
    }
    addGRep(std::move(graphics));
    return Element::finishOrGetParents(nullptr);
}

GRep* Rebar::generateGRep(const DBView* view, bool* visible) {
    return makeGraphicsCutByView(this, view, visible).release();
}

// Reports the diameter as differing only between two bars; copyDiameter() then applies it if its
// name is among the chosen settings.
static void compareDiameters(const RegisterSettings::Comparison& comparison, SettingNames* differing) {
    const auto *other = asKindOf<const Rebar>(&comparison.other), *own = asKindOf<const Rebar>(&comparison.own);
    if (own && other && !almostEqual(own->getDiameter(), other->getDiameter()))
        differing->insert(REBAR_DIAMETER);
}
static void copyDiameter(const Element& from, Element* to, SettingNames* names) {
    const auto* own = asKindOf<const Rebar>(&from);
    auto* bar = asKindOf<Rebar>(to);
    if (own && bar && names->count(REBAR_DIAMETER))
        bar->setDiameter(own->getDiameter());
}
static const RegisterSettings kDiameter(compareDiameters, copyDiameter);

// ---- Moving ---------------------------------------------------------------------------------------------------------

class RebarMoveHelper : public MoveHelper {
public:
    using MoveHelper::MoveHelper;
    // Leads to the same function as move(), so both follow the same rules.
    Err transform(const Trf& trf, Arr<Atom>* atoms) override {
        return static_cast<Rebar*>(getElement())->transformBar(trf, atoms);
    }
};

MoveHelper* Rebar::getMoveHelper() { return makeOnce<RebarMoveHelper>(m_oMoveHelper, this); }
// The cast is needed because the helper is created on first use, even for a const bar.
const MoveHelper* Rebar::getMoveHelper() const { return const_cast<Rebar*>(this)->getMoveHelper(); }

Err Rebar::move(const double* vector, Arr<Atom>* atoms) {
    // A null vector stands for no movement.
    return transformBar(vector ? Trf::translation(XYZ(vector)) : Trf(), atoms);
}

Err Rebar::transformBar(const Trf& trf, Arr<Atom>* atoms) {
    // Checks the resulting placement before either mode, so an unusable one is refused even when
    // only atoms are asked for.
    if (!isUsablePlacement(trf * m_place))
        return Err_InvalidInput;
    // With a list, this only reports what a move would affect, and the bar stays in place.
    if (atoms) {
        atoms->append(Atom(AtomType::Finish, getId()));
        return Err_Success;
    }
    preTouch();
    // Multiplying from the left applies the movement in building coordinates, after the existing
    // placement. A bar placed at x = 8 and moved by 2 ends at x = 10.
    m_place = trf * m_place;
    markAtomTouched(AtomType::Finish);
    return Err_Success;
}

// ---- Parameters -----------------------------------------------------------------------------------------------------

// A rebar shape family has a single shape with the same name.
static bool isNameOfShape(ElementId paramId) {
    return paramId == SYMBOL_FAMILY_NAME_PARAM || paramId == SYMBOL_FAMILY_AND_TYPE_NAMES_PARAM;
}

Err Rebar::listParams(Arr<ElementId>* ids) const {
    Element::listParams(ids);
    for (ElementId id : {REBAR_DIAMETER, INSTANCE_LENGTH_PARAM, HOST_VOLUME_COMPUTED})
        ids->append(id);
    const FamilyParams* values = getShape() ? getShape()->getValues() : nullptr;
    for (int i = 0; values && i < values->getNumNamedParams(); ++i)
        if (!ids->contains(values->getNamedParam(i)))
            ids->append(values->getNamedParam(i));
    return Err_Success;
}

// The bar's own values come first, then the name and values of its shape, and the base class
// answers the rest.
Owner<ParameterValue> Rebar::getParameterValueImpl(ElementId paramId) const {
    if (paramId == REBAR_DIAMETER)
        return ParameterValue::create(ParamStorage(m_diameter));
    if (paramId == INSTANCE_LENGTH_PARAM)
        return ParameterValue::create(ParamStorage(getLength()));
    // Taken from the built solid, so it is 0 as long as there is no geometry.
    if (paramId == HOST_VOLUME_COMPUTED)
        return ParameterValue::create(ParamStorage(getGeometry() ? getGeometry()->computeVolume() : 0.0));
    if (isNameOfShape(paramId)) {
        AString name;
        return Owner<ParameterValue>(new StringParameterValue(getShape() ? getShape()->getName(&name) : name));
    }
    const FamilyParams* values = getShape() ? getShape()->getValues() : nullptr;
    // getParam() returns an error code, so a value that can't be read falls through to the base
    // class.
    if (ParamStorage value; values && values->lookup(paramId) && !values->getParam(getDocument(), paramId, &value))
        return ParameterValue::create(value);
    return Element::getParameterValueImpl(paramId);
}

Err Rebar::setParameterValueImpl(ElementId paramId, const ParameterValue* value) {
    return paramId == REBAR_DIAMETER ? setDiameter(value->asDouble()) : Element::setParameterValueImpl(paramId, value);
}

bool Rebar::isParameterModifiableImpl(ElementId paramId) const {
    return paramId == REBAR_DIAMETER || Element::isParameterModifiableImpl(paramId);
}

Err Rebar::getParameterValueAtoms_(ElementId paramId, Arr<Atom>* atoms) const {
    const FamilyParams* values = getShape() ? getShape()->getValues() : nullptr;
    // Must cover the same parameters as getParameterValueImpl(). They depend on the Finish atom of
    // the bar, because length and shape values change with the shape and the volume needs the
    // rebuilt solid.
    const bool isOwn = isNameOfShape(paramId) || paramId == REBAR_DIAMETER || paramId == INSTANCE_LENGTH_PARAM ||
                       paramId == HOST_VOLUME_COMPUTED;
    if (!isOwn && !(values && values->lookup(paramId)))
        return Element::getParameterValueAtoms_(paramId, atoms);
    atoms->append(Atom(AtomType::Finish, getId()));
    return Err_Success;
}
