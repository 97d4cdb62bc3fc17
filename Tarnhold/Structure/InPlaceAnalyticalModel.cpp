// Keeps the analytical lines of an in-place component up to date and answers questions about its
// analytical settings. The model owns a step that copies the lines drawn with the component, moves
// them to the instance's position and stores them; getCurvesImpl_ hands out copies of those stored
// curves. Projection planes and rigid links aren't held by the model: the getters read them from
// the instance, and the setters write them back to it through getElementForWrite_. A projection
// plane is stored as one id, which is either a real datum plane or a code for a projection type.
#define A_SOURCE "Elem\\AnalyticalModelFamilyInstanceNonStructural"
#include "Structure/InPlaceAnalyticalModel.h"

#include "Instances/FamilyInstance.h"
#include "Instances/InstanceCategories.h"
#include "Instances/InstanceKinds.h"
#include "Loadwise/AnalyticalParamDefs.h"
#include "Loadwise/DLLAccess_Loadwise.h"
#include "Ostrel/ADDTable.h"
#include "Ostrel/ADumpContext.h"
#include "Ostrel/DbgWarn.h"
#include "Ostrel/Exceptions.h"
#include "Ostrel/IsOneOf.h"
#include "Structure/AnalyticalChoices.h"
#include "Structure/AnalyticalStep.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/AtomType.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Parameters/ParamTable.h"
#include "TovelDB/Regeneration/GStepType.h"
#include "TovelDB/Regeneration/GeomStepList.h"
#include "TovelDB/Views/CategoryTableInterface.h"
#include "TovelDB/Views/StyleSettings.h"

using Model = AnalyticalModelFamilyInstanceNonStructural;
using Step = AnalyticalModelFamilyInstanceNonStructuralGStep;

A_CLASS_DEF(AnalyticalModelFamilyInstanceNonStructural, AnalyticalModel, A_CREATE)
A_FIELDS(AnalyticalModelFamilyInstanceNonStructural, 2)
A_CLASS_DEF(AnalyticalModelFamilyInstanceNonStructuralGStep, GeomStep, A_CREATE)
A_FIELDS(AnalyticalModelFamilyInstanceNonStructuralGStep, 1, A_F(m_analyticalCurves))

// ---- The lines -----------------------------------------------------------------------------------------------------

int Step::getGStepType() const { return GStepType::NonSolid; }

// The lines are placed with the instance's transform, so the step has to run again after the
// instance is finished. Without an instance there are no parents.
void Step::getParents(Arr<Atom>* parents) const {
    const auto* model = asKindOf<Model>(getElement());
    if (const FamilyInstance* instance = model ? model->getFamilyInstance() : nullptr)
        parents->append(Atom(AtomType::Finish, instance->getId()));
}

Err Step::regen(Element* element) {
    const auto* model = asKindOf<Model>(element);
    const FamilyInstance* instance = model ? model->getFamilyInstance() : nullptr;
    const DLLAccess_Loadwise& analysis = DLLAccess_Loadwise::getInstance();
    // Existing curves are left alone here. Only a component that is no longer analytical, below,
    // loses them.
    if (!instance || !isInPlace(instance)) {
        setStepDidNothing();
        return Err_Success;
    }
    if (!analysis.isAnalyticalElement(instance)) {
        // clearAnalyticalCurves returns true if there were curves to remove. The step then counts
        // as having done something; if it was empty already, it did nothing.
        setStepDidNothing(!clearAnalyticalCurves());
        return Err_Success;
    }
    ElementId styleOfLines[2], style;
    getAnalyticalCategoryStyleIds(*getDocument()->getStyleSettings()->getCategoryTable(), instance->getCategoryId(),
                                  &styleOfLines[0], &styleOfLines[1], &style);
    // Without a style for the category the lines can't be shown properly, so the former ones stay.
    if (!style.isValid()) {
        setStepDidNothing();
        return Err_Success;
    }
    OwnerArr<GCurve> curves = copyLinesOf(*instance, style);
    setAnalyticalCurves(curves);
    return Err_Success;
}

OwnerArr<GCurve> Step::copyLinesOf(const FamilyInstance& instance, ElementId style) {
    OwnerArr<GCurve> curves;
    for (const GCurve* line : instance.getAnalyticalModelLines(true, true)) {
        Owner<GCurve> curve = line->copy();
        // transform returns an error code, so a non-zero result means failure. Such a line is left
        // out and the others are still copied.
        if (!curve || curve->transform(instance.getTrf()))
            continue;
        curve->setDisplayCode(DisplayCode::Normal);
        curve->setFlag(NodeFlag::Reference);
        curve->setGStyleId(style);
        // The history is made from the tag of the drawn line, which ties each copy to its source
        // rather than to its position in the array. Lines skipped above therefore don't shift the
        // identity of the later ones.
        curve->setTag(updateForCurve(curve.get(), CurveHist(CurveHistoryKind::AnalyticalCurve, line->getTag())));
        curves.append(std::move(curve));
    }
    return curves;
}

bool Step::setAnalyticalCurves(OwnerArr<GCurve>& curves) {
    if (m_analyticalCurves.empty() && curves.empty())
        return false;
    // Has to come before the swap, while the model still holds its former curves. After the swap
    // the former curves are in the caller's array, and clearing it deletes them.
    getDocument()->preTouchElement(getElement());
    std::swap(m_analyticalCurves, curves);
    curves.clear();
    return true;
}

bool Step::clearAnalyticalCurves() {
    OwnerArr<GCurve> none;
    return setAnalyticalCurves(none);
}

// The nodes still belong to the step. The pointers are good only until the curves are next
// replaced or cleared.
void Step::getNonBRepGeomPtrs(Arr<const GNode*>* nodes) const {
    nodes->clear();
    for (const GCurve* curve : m_analyticalCurves)
        nodes->append(curve);
}

void Step::dump(ADumpContext& out) const {
    GeomStep::dump(out);
    out.printf(" AnalyticalModelFamilyInstanceNonStructuralGStep \n");
    out.printf("\tAnalyticalCurves Number: %d\n", m_analyticalCurves.size());
    out.printf("\tAnalyticalCurves:\n");
    for (const GCurve* curve : m_analyticalCurves)
        curve->dump(out);
}

// ---- The model -----------------------------------------------------------------------------------------------------

Model::AnalyticalModelFamilyInstanceNonStructural(ADocument* doc, ElementId instance) : AnalyticalModel(doc, instance) {
    // The step is added only for an in-place component. A model of another instance gets none
    // here, and getCurvesImpl_ then warns and returns nothing.
    if (const FamilyInstance* physical = getFamilyInstance(); physical && isInPlace(physical))
        getGeomStepsForWrite().addGStep(Owner<GeomStep>(new Step(this)));
}

Model* Model::create(const FamilyInstance* instance) {
    // The Owner holds the model until release, so it isn't leaked if adding a parameter throws.
    // Types other than column and beam get no rigid link parameter.
    Owner<Model> model(new Model(instance->getDocument(), instance->getId()));
    // The model stores whether there are rigid links.
    if (const StructuralType::Enum type = instance->getStructType(); type == StructuralType::Column)
        model->addParamInt(STRUCTURAL_ANALYTICAL_COLUMN_RIGID_LINK, 0);
    else if (type == StructuralType::Beam)
        model->addParamInt(STRUCTURAL_ANALYTICAL_BEAM_RIGID_LINK, 0);
    return model.release();
}

const FamilyInstance* Model::getFamilyInstance() const { return asKindOf<FamilyInstance>(getAnalyticalModelParent_()); }

// Other steps can have the type NonSolid as well, so the class is checked too. Returns the first
// match, or null if there is none.
const Step* Model::getAnalyticalModelFamilyInstanceNonStructuralGStep() const {
    if (hasGeomSteps())
        for (const GeomStep* step : getGeomSteps().getGList(GStepType::NonSolid))
            if (const auto* lines = asKindOf<Step>(step))
                return lines;
    return nullptr;
}

void Model::getAllAtoms(Arr<Atom>* atoms) const {
    atoms->append(Atom(AtomType::AnalyticalElement, getId()));
    AnalyticalModel::getAllAtoms(atoms);
}

Err Model::finishOrGetParents(Arr<Atom>* parents) {
    // Makes the model finish after its instance. If no array is passed, only the base class has
    // work to do.
    if (const FamilyInstance* instance = parents ? getFamilyInstance() : nullptr)
        parents->append(Atom(AtomType::Finish, instance->getId()));
    return AnalyticalModel::finishOrGetParents(parents);
}

// True if exactly one line was drawn with an in-place component. Otherwise the main step decides:
// it must be an isolated foundation step that holds a curve.
bool Model::isSingleCurve_() const {
    const FamilyInstance* instance = getFamilyInstance();
    if (!instance)
        return false;
    if (isInPlace(instance) && instance->getAnalyticalModelLines(true, false).size() == 1)
        return true;
    const auto* step = asKindOf<AnalyticalIsolatedFoundationGStep>(getMainGeomStep());
    return step && step->getAnalyticalCurve();
}

// Returns copies that belong to the caller, so changing them doesn't affect the step. The result
// is empty without an instance, for one that isn't in-place, and if only links are wanted, because
// the step holds no links.
OwnerArr<GCurve> Model::getCurvesImpl_(const AnalyticalModelOptions& options) const {
    OwnerArr<GCurve> curves;
    const FamilyInstance* instance = getFamilyInstance();
    if (!instance)
        A_WARN(
            "Can't access the FamilyInstance that is the physical model of "
            "AnalyticalModelFamilyInstanceNonStructural");
    else if (!isInPlace(instance))
        A_WARN("AnalyticalModelFamilyInstanceNonStructural in a FamilyInstance that is not in-place");
    else if (const Step* step = options.isLinksOnly() ? nullptr : getAnalyticalModelFamilyInstanceNonStructuralGStep())
        for (const GCurve* curve : step->getAnalyticalCurves())
            curves.append(copyCurve(*curve));
    return curves;
}

// ---- Settings stored with the instance -----------------------------------------------------------------------------

namespace {

using Type = AnalyticalProjectionType;
using Code = AnalyticalPlaneCode;

StructuralType::Enum getTypeOf(const FamilyInstance* instance) {
    return instance ? instance->getStructType() : StructuralType::NonStructural;
}

// Read in both directions, by getProjectionType_ and setProjectionType_, so each type and each
// code may appear only once. The codes must be negative, as ids from 0 upwards are taken for datum
// planes before this table is searched.
constexpr struct {
    Type::Enum type;
    Code::Enum code;
} kPlaneCodes[] = {{Type::Top, Code::VerticalShift1},
                   {Type::NoShift, Code::NoShift},
                   {Type::Bottom, Code::VerticalShift2},
                   {Type::Unset, Code::Unset}};

}  // namespace

// Columns accept each direction but the vertical one, beams only vertical and horizontal, and
// other types none.
bool Model::isValidDirectionForProjection_(Direction direction) const {
    switch (getTypeOf(getFamilyInstance())) {
        case StructuralType::Column:
            return direction != AnalyticalDirection::Vertical;
        case StructuralType::Beam:
            return isOneOf(direction, {AnalyticalDirection::Vertical, AnalyticalDirection::Horizontal});
        default:
            return false;
    }
}

// For columns, Top and Bottom are valid only at the end of the same name: Top with ColumnTop is
// accepted, Top with ColumnBottom is not. For beams the direction isn't looked at, and Bottom
// isn't offered.
bool Model::isValidProjectionType_(Selector selector, Direction direction, Projection type) const {
    if (selector != AnalyticalElementSelector::WholeElement)
        return false;
    switch (getTypeOf(getFamilyInstance())) {
        case StructuralType::Column:
            return type == Type::Own || type == Type::Unset ||
                   (type == Type::Top && direction == AnalyticalDirection::ColumnTop) ||
                   (type == Type::Bottom && direction == AnalyticalDirection::ColumnBottom);
        case StructuralType::Beam:
            return isOneOf(type, {Type::Top, Type::NoShift, Type::Unset, Type::Own});
        default:
            return false;
    }
}

// Decodes the stored id in steps. An id of 512 is a datum plane, the code VerticalShift2 means
// Bottom, and each of the three own codes means Own. Whatever is left counts as not stored, like a
// direction for which the instance has no plane.
Model::Projection Model::getProjectionType_(Direction direction) const {
    ElementId plane;
    if (!getStoredPlane(getFamilyInstance(), direction, &plane))
        return Type::NotStored;
    if (plane.getInt() >= 0)
        return Type::DatumPlane;
    for (const auto& [type, code] : kPlaneCodes)
        if (plane == ElementId(code))
            return type;
    return isOneOf(plane.getInt(), {Code::ColumnTopOwn, Code::ColumnBottomOwn, Code::BeamOwn}) ? Type::Own
                                                                                               : Type::NotStored;
}

void Model::setProjectionType_(Direction direction, Projection type) {
    // Own has no row in the table because its code depends on the instance and the direction. It
    // is therefore the starting value, which a matching row replaces: Top ends up as
    // VerticalShift1, Own stays as it is.
    ElementId plane = getOwnPlaneCode(getFamilyInstance(), direction);
    for (const auto& row : kPlaneCodes)
        if (row.type == type)
            plane = ElementId(row.code);
    setProjectionDatumPlane_(direction, plane);
}

// Codes for projection types are negative and aren't planes, so they give a default id, just as a
// direction without a stored plane does.
ElementId Model::getProjectionDatumPlane_(Direction direction) const {
    ElementId plane;
    return getStoredPlane(getFamilyInstance(), direction, &plane) && plane.getInt() >= 0 ? plane : ElementId();
}

void Model::setProjectionDatumPlane_(Direction direction, ElementId plane) {
    // The former value isn't used. Reading it only tells whether the instance stores a plane for
    // this direction; if not, the element isn't opened for writing.
    if (ElementId former; getStoredPlane(getFamilyInstance(), direction, &former))
        setStoredPlane(asKindOf<FamilyInstance>(getElementForWrite_()), direction, plane);
}

// There is a single method, 0, for each valid direction. Other directions throw, so callers have
// to check the direction first.
int Model::getAlignmentMethod_(Direction direction) const {
    if (!isValidDirectionForAlignment_(direction))
        throw ArgumentException(A_FUNCTION_ID, "direction",
                                "Invalid Direction for Analytical Projection in this Element");
    return 0;
}

bool Model::canHaveRigidLinks_() const { return getTypeOf(getFamilyInstance()) == StructuralType::Column; }

bool Model::isValidRigidLinksOption_(RigidLinks option) const {
    return hasRigidLinksOption(getFamilyInstance(), option);
}
Model::RigidLinks Model::getRigidLinksOption_() const { return getRigidLinksOption(getFamilyInstance()); }
void Model::setRigidLinksOption_(RigidLinks option) {
    // An option that the instance doesn't support is ignored without an error, and the element
    // isn't opened for writing.
    if (isValidRigidLinksOption_(option))
        setRigidLinksOption(asKindOf<FamilyInstance>(getElementForWrite_()), option);
}

// ---- Parameters ----------------------------------------------------------------------------------------------------

static const ParamTableInit kInit(
    [](ParamTable* table) {
        // Each id needs a definition object of its own. The ids here share the list of alignment
        // methods, those in the second loop the choice of grids and named reference planes.
        for (const ElementId id : {ANALYTICAL_MODEL_START_ALIGNMENT_METHOD, ANALYTICAL_MODEL_END_ALIGNMENT_METHOD,
                                   ANALYTICAL_MODEL_BASE_ALIGNMENT_METHOD, ANALYTICAL_MODEL_TOP_ALIGNMENT_METHOD,
                                   ANALYTICAL_MODEL_TOP_EXTENSION_METHOD, ANALYTICAL_MODEL_BASE_EXTENSION_METHOD,
                                   ANALYTICAL_MODEL_FLOOR_ALIGNMENT_METHOD, ANALYTICAL_MODEL_SKETCH_ALIGNMENT_METHOD,
                                   ANALYTICAL_MODEL_WALL_ALIGNMENT_METHOD})
            table->addParam(new AnalyticalParamDefAlignmentMethod(id));
        for (const ElementId id :
             {ANALYTICAL_MODEL_START_Y_PROJECTION, ANALYTICAL_MODEL_END_Y_PROJECTION,
              ANALYTICAL_MODEL_BASE_Y_PROJECTION, ANALYTICAL_MODEL_BASE_Z_PROJECTION, ANALYTICAL_MODEL_TOP_Y_PROJECTION,
              ANALYTICAL_MODEL_TOP_Z_PROJECTION, ANALYTICAL_MODEL_WALL_PROJECTION})
            table->addParam(new AnalyticalParamDefGridsAndNamedRefPlanes(id));
    },
    false);
