// Builds and edits the content of one document through simple calls: datums, sketches, dimensions,
// families, components and assemblies. A typical call checks its arguments, lets the class of the
// element or the family module do the work, and returns null, an invalid id or an error if that
// fails. The explanation is then left in `reason`, which successful calls of this kind clear, so
// it must be read before the next call. Changes of several steps are held together by an
// EarlierCalls::Whole.
#define A_SOURCE "Kernova\\Drawing"
#include "Kernova/Drawing.h"

#include "Annora/DBViewSchedule.h"
#include "Ferrox/Rebar.h"
#include "Ferrox/RebarShape.h"
#include "Formex/Geometry.h"
#include "Formex/Plane.h"
#include "Kernova/FamilyContent/AdaptiveComponents.h"
#include "Kitwise/Assembly.h"
#include "Ostrel/IsOneOf.h"
#include "Ostrel/StdMessage.h"
#include "Ostrel/Validation.h"
#include "Pictal/GFilterTestData.h"
#include "Pictal/GLine.h"
#include "Pictal/GNodeSearch.h"
#include "Pictal/GRep.h"
#include "Stepwell/BaseRailingSym.h"
#include "Stepwell/Railing.h"
#include "TovelDB/DLLAccess_Tarnhold.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Document/ElementTable.h"
#include "TovelDB/Document/ElementType.h"
#include "TovelDB/Families/FamilyBase.h"
#include "TovelDB/Families/FileOpenFamilyData.h"
#include "TovelDB/Families/LoadFamAuxData.h"
#include "TovelDB/Files/ManageDocTemplates.h"
#include "TovelDB/Helpers/EarlierCalls.h"
#include "TovelDB/Helpers/MoveHelper.h"
#include "TovelDB/Parameters/FamilyParams.h"
#include "TovelDB/Parameters/ParamDef.h"
#include "TovelDB/Transactions/DocFailures.h"
#include "TovelDB/Transactions/FailureMessage.h"
#include "TovelDB/Transactions/Transaction.h"
#include "TovelDB/Views/DBView.h"
#include "TovelDB/Views/DBViewType.h"
#include "Trussel/BeamSystem.h"
#include "Trussel/Truss.h"
#include "Wallix/HostObj.h"

#include <algorithm>
#include <cmath>

// ---- Refused calls ------------------------------------------------------------------------------------------------

namespace {

// Returns a null pointer constant, so that functions with any pointer type as their result can
// refuse in a single return statement.
std::nullptr_t refuse(Drawing* drawing, const AString& why) {
    drawing->reason = why;
    return nullptr;
}

// The element is made before this runs, because it is an argument. A null result therefore
// replaces whatever `reason` held with `why`, and a valid one clears it.
template <class T>
T* withReason(Drawing* drawing, const AString& why, T* made) {
    drawing->reason = made ? AString() : why;
    return made;
}

// Whether all elements exist and belong to this document.
bool has(Drawing* drawing, std::initializer_list<std::pair<const char*, const Element*>> elements) {
    drawing->reason = AString();
    // Looking up the id must lead back to the very same object. An element of another document can
    // have an id that exists here as well, so comparing ids wouldn't be enough. The check stops at
    // the first element that fails.
    for (const auto& [what, element] : elements) {
        if (element && drawing->paper->getElement(element->getId()) == element)
            continue;
        refuse(drawing, AString::format(element ? "The %s doesn't belong to this document." : "There is no %s.", what));
        return false;
    }
    return true;
}

FamilyBase* getFamily(Drawing* drawing) {
    return withReason(drawing, "The document isn't a family.", drawing->paper->getOwnerFamilyBase());
}

DLLAccess_Tarnhold* getModule(Drawing* drawing) {
    return withReason(drawing, "The family module is not loaded.", DLLAccess_Tarnhold::getInstance());
}

}  // namespace

// Takes over the element in either case: a refused one is destroyed, so callers must not use their
// pointer after a false result. An element that has no document yet is accepted.
bool Drawing::drawElement(Element* element) {
    reason = AString();
    if (element && (!element->getDocument() || element->getDocument() == paper))
        return paper->addElement(element).isValid();
    refuse(this, element ? "The element was created for another document." : "There is no element.");
    destroyElement(Owner<Element>(element));
    return false;
}

// ---- Lines, planes and dimensions ---------------------------------------------------------------------------------

Level* Drawing::addLevel(double elevation) {
    if (!DoubleValidation::isLength_(elevation))
        return refuse(this, "The elevation of the level is out of range.");
    // The line of the level runs 30 along x at the given elevation.
    return draw(
        new Level(paper, ElementId(), ElementId(), {0, 1, 0}, {0, 0, elevation}, {30, 0, elevation}, "Level", 0));
}

// The axis is the one that the plane is perpendicular to. Axis 2 with position 3 gives a line from
// (-5, 0, 3) to (5, 0, 3) and y as the second direction, which is the plane z = 3.
RefPlane* Drawing::addPlane(int axis, double position, const AString& name) {
    if (axis < 0 || axis > 2 || !DoubleValidation::isLength_(position))
        return refuse(this, "A plane needs an axis from 0 to 2 and a valid position on it.");
    const XYZ along = axis == 0 ? XYZ(0, 5, 0) : XYZ(5, 0, 0), at = position * vecGetBasis(axis);
    const XYZ across = vecGetBasis(axis == 2 ? 1 : 2);
    auto* plane = new RefPlane(paper, ElementId(), ElementId(), across, at - along, at + along);
    // Without a name, the plane keeps the one it got when it was created.
    if (!name.isEmpty())
        plane->setDatumName(name);
    return draw(plane);
}

// The sketch plane is made from a reference to the datum plane, not from its coordinates.
SketchPlane* Drawing::addSketchPlane(const DatumPlane* plane) {
    return has(this, {{"plane", plane}}) ? draw(new SketchPlane(paper, newOnDatumPlaneRef(plane), ElementId()))
                                         : nullptr;
}

static constexpr double kInPlane = 1e-5;  // the vertex tolerance of model geometry, in feet

// All points are checked before the sketch is created, so a refused outline leaves no empty sketch
// behind.
VarSketch* Drawing::addSketch(const SketchPlane* plane, const std::vector<XYZ>& points) {
    if (!has(this, {{"sketch plane", plane}}))
        return nullptr;
    Plane paperPlane;
    plane->getPlane(&paperPlane);
    const auto isOffPlane = [&](const XYZ& point) { return std::fabs(paperPlane.signedDistance(point)) > kInPlane; };
    // Earlier calls are only settled if a point seems to be off the plane. The plane is then read
    // again, and isOffPlane sees the new one because it captures by reference.
    if (std::ranges::any_of(points, isOffPlane) && EarlierCalls::settle(paper))  // an earlier call may have moved it
        plane->getPlane(&paperPlane);
    for (size_t i = 0; i < points.size(); ++i) {
        if (!DoubleValidation::isPoint_(points[i]) ||
            vecDist(points[i], points[(i + 1) % points.size()]) < kVecTolerance)
            return refuse(this, "Consecutive points of an outline must be valid and different.");
        if (isOffPlane(points[i]))
            return refuse(this, "All points of an outline must be in its plane.");
    }
    VarSketch* sketch = draw(new VarSketch(paper, plane->getId()));
    for (size_t i = 0; i < points.size(); ++i)
        sketch->addCurve(Owner<GCurve>(new GLine(points[i], points[(i + 1) % points.size()])));
    return sketch;
}

CurveElem* Drawing::addLine(const SketchPlane* plane, const XYZ& from, const XYZ& to) {
    // Only the sketch plane is checked here. Whether the line fits is decided when the curve is
    // created, and a null from there becomes the reason.
    if (!has(this, {{"sketch plane", plane}}))
        return nullptr;
    return withReason(
        this, "The line is too short or isn't in the plane.",
        CurveElem::create(paper, Owner<GCurve>(new GLine(from, to)), plane->getId(), CurveElem::Type::Model));
}

LinearConstraint* Drawing::addDimension(const Element* first, const Element* second, const XYZ& dir,
                                        const Sketch* sketch, bool locked) {
    // The sketch is optional, so it is only checked if there is one.
    if (!has(this, {{"first end", first}, {"second end", second}}) || (sketch && !has(this, {{"sketch", sketch}})))
        return nullptr;
    // The normal must not be parallel to the direction. Without a sketch, (1, 0, 0) is measured in
    // the plane with normal z, and (0, 0, 1) in the one with normal y.
    const XYZ norm = sketch ? sketch->getNorm() : vecGetBasis(dir.z ? 1 : 2);
    LinearConstraint* dimension = withReason(this, "There is no distance between these two in that direction.",
                                             LinearConstraint::create(paper, {refTo(first), refTo(second)}, dir, norm,
                                                                      sketch ? sketch->getId() : ElementId()));
    // Two references make a single segment, so locking segment 0 locks the whole dimension.
    if (dimension && locked)
        dimension->setSegLocked(evaluator, 0, true);
    return dimension;
}

// Works for dimensions of any document, because it changes nothing.
double Drawing::valueOf(const Dimension* dimension) {
    // Without a dimension the result is 0, which can also be a real value; `reason` tells the two
    // apart.
    return withReason(this, "There is no dimension.", dimension) ? dimension->getSegValue(evaluator, 0) : 0.0;
}

// ---- Families -----------------------------------------------------------------------------------------------------

ElementId Drawing::addParameter(const AString& name, double value) {
    // The short form makes a length that users can enter and leaves the rest to the general one.
    return addParameter(name, Owner<ParamDef>(new ParamDefValue(ElementId(), UnitType::Length, AllowedValues::Entered)),
                        value);
}

ElementId Drawing::addParameter(const AString& name, Owner<ParamDef> definition, const ParamStorage& value) {
    // The definition is checked first. The family is only looked up if there is one, so the reason
    // names the first thing that is missing.
    FamilyBase* family = withReason(this, "There is no definition.", definition.get()) ? getFamily(this) : nullptr;
    if (!family)
        return ElementId();
    definition->setName_(name);
    StdMessage message;
    // The family takes over the definition, so its name has to be set before this.
    const ElementId id = family->createParam(std::move(definition), value, &message);
    reason = id.isValid() ? AString() : message.getText();
    return id;
}

Err Drawing::addType(const AString& name, const kvo::Map<ElementId, ParamStorage>& values) {
    FamilyBase* family = getFamily(this);
    if (!family)
        return Err_NotApplicable;
    // Adding the type and setting its values count as one call.
    const EarlierCalls::Whole call(paper);
    StdMessage message;
    // Covers both steps, so the family gets the type with all its values or no type at all.
    Transaction change({A_SOURCE, __LINE__}, paper, AString());
    Err err = family->addType(name, &message);
    if (err == Err_Success)
        err = family->setValues(values, &message);
    reason = err == Err_Success ? AString() : message.getText();
    // Committing can fail as well, so its result is what the caller gets.
    if (err == Err_Success)
        return change.commit();
    change.rollBack();  // don't keep a type whose values differ from the requested ones
    return err;
}

// How components of the family are placed, if that keeps them out of curtain grids.
static const char* findOtherPlacement(const FamilyBase& family, bool isPanel) {
    // The first match decides. Null means that none of these placements applies and the family can
    // be turned into a panel or a mullion.
    if (family.isWorkPlaneBased())
        return "placed on faces";
    if (family.isCurveBased())
        return "placed along lines";
    if (isOneOf(family.getFamilyCategoryId(), {OST_Columns, OST_StructuralColumns}))
        return "placed between levels";
    bool hasPoints = false;
    isOwnerFamilyAdaptiveComponent(&family, &hasPoints, nullptr);
    // Panels and mullions are told apart here: panels are judged by isNew2010, mullions by whether
    // the family has adaptive points.
    return (isPanel ? family.isNew2010() : hasPoints) ? "drawn by points" : nullptr;
}

// The planes replace everything else that components attach to. The sample wall for doors is removed.
static Err setOuterPlanes(Drawing* drawing, ElementId categoryId, bool isPanel,
                          const std::vector<const RefPlane*>& planes) {
    // The module comes first, so if both are missing, the reason names the module.
    DLLAccess_Tarnhold* module = getModule(drawing);
    FamilyBase* family = module ? getFamily(drawing) : nullptr;
    if (!family)
        return Err_NotApplicable;
    // Everything that can be refused is checked before the family is changed, here and in the loop
    // over the planes below.
    if (const char* placement = findOtherPlacement(*family, isPanel)) {
        refuse(drawing, AString::format("This family is %s. Start panels and mullions as generic models.", placement));
        return Err_NotApplicable;
    }
    const EarlierCalls::Whole call(drawing->paper);
    for (const RefPlane* plane : planes)
        if (!has(drawing, {{"plane", plane}}))
            return Err_InvalidInput;
    family->setCurtainPanel(isPanel);
    family->setFamilyCategoryId(categoryId);
    // Runs after the category is set, so that the parameters are updated for the new one.
    family->updateFamilyParams(false, false, nullptr, nullptr, nullptr);
    kvo::Set<ElementId> former;
    // The former references are copied to a set first, because the loop below removes them from
    // where they are recorded. They are also collected before the new planes are added, which
    // would otherwise be removed again.
    module->getDummyRefIds(drawing->paper, family->getId(), &former);
    for (const ElementId id : former)
        if (drawing->paper->getElementAs<HostObj>(id))
            drawing->paper->deleteElementAndChildren(id);
        else
            module->removeDummyRefId(drawing->paper, id, family->getId());
    for (const RefPlane* plane : planes)
        module->addDummyRefId(drawing->paper, plane->getId(), family->getId());
    family->setShouldStayParametric(true);  // outlines follow the planes even if no size has a parameter
    family->setIsParametric(true);
    return family->updateFamilyContentsForChangedParametricity();
}

// Doors and windows keep their category, so they can fill a curtain grid as what they are. Any
// other family becomes a curtain wall panel. Without a family the category is invalid, and
// setOuterPlanes gives the reason.
Err Drawing::makePanel(const RefPlane* left, const RefPlane* right, const RefPlane* bottom, const RefPlane* top) {
    FamilyBase* family = getFamily(this);
    const ElementId category = family ? family->getFamilyCategoryId() : ElementId();
    const bool isOpening = category == OST_Doors || category == OST_Windows;
    return setOuterPlanes(this, isOpening ? category : OST_CurtainWallPanels, true, {left, right, bottom, top});
}

// Two planes are enough here, whereas a panel is bounded on four sides.
Err Drawing::makeMullion(const RefPlane* bottom, const RefPlane* top) {
    return setOuterPlanes(this, OST_CurtainWallMullions, false, {bottom, top});
}

// ---- Components ---------------------------------------------------------------------------------------------------

static Err loadFamily(Drawing* drawing, const AString& path, LoadFamAuxData* data, AString* message) {
    // Shared by both ways to load a family. The reason comes from the failures of the document,
    // and `message`, which may be null, gets a copy of it.
    const EarlierCalls::Whole call(drawing->paper);
    const Err err =
        ManageDocTemplates::s_pManageDocTemplates()->loadFamilyDocument(drawing->paper, path, nullptr, data);
    drawing->reason = err == Err_Success ? AString() : drawing->paper->getFailures()->getRefusal();
    if (err != Err_Success && message)
        *message = drawing->reason;
    return err;
}

Err Drawing::load(const AString& path, AString* message) {
    LoadFamAuxData data;  // tracks which nested shared families must survive
    return loadFamily(this, path, &data, message);
}

Err Drawing::loadWithCatalog(const AString& path, const AString& catalogPath, AString* message) {
    FileOpenFamilyData catalog;
    reason = AString();
    // An unreadable catalog ends the call before anything is loaded. The reader writes its
    // explanation straight to `reason`.
    if (const Err err = catalog.read(catalogPath, &reason); err != Err_Success) {
        if (message)
            *message = reason;
        return err;
    }
    LoadFamAuxData data;
    // Only a pointer is stored, so the catalog must live until loadFamily returns.
    data.fileOpenData = &catalog;
    return loadFamily(this, path, &data, message);
}

// Both names must match exactly, and the first match wins. Types that are slaves or have no family
// are passed over. If nothing is found the result is null, and `reason` isn't touched, because the
// method is const.
ElementType* Drawing::findType(const AString& family, const AString& type) const {
    for (const ElementId id : paper->getElementTable().getIds(ElementType::s_GetARunTimeClass())) {
        auto* found = paper->getElementAs<ElementType>(id);
        const FamilyBase* owner = found && !found->isASlave() ? found->getSymbolFamilyBase() : nullptr;
        AString name;
        if (owner && owner->getName() == family && found->getName(&name) == type)
            return found;
    }
    return nullptr;
}

ElementId Drawing::findParameter(const ElementType* type, const AString& name) const {
    const FamilyBase* family = type ? type->getSymbolFamilyBase() : nullptr;
    // Names are looked up in the default parameters of the family that the type belongs to.
    // Without a type or a family the id is invalid.
    return family ? family->getDefaultParams()->lookup_(paper, name) : ElementId();
}

// The module's message to the user also serves as the reason.
template <class Place>
static Instance* placeOr(Drawing* drawing, const ElementType* type, const Element* host, Place placeIn) {
    // Checks what place and placeAlong have in common, then calls `placeIn` with the module. A
    // host is optional, but it must belong to this document if given.
    DLLAccess_Tarnhold* module = getModule(drawing);
    if (!module || !has(drawing, {{"type", type}}) || (host && !has(drawing, {{"host", host}})))
        return nullptr;
    const DocFailures& failures = *drawing->paper->getFailures();
    // Counted before placing, so that the search below starts after the failures that were already
    // there. Otherwise an old message could be given as the reason.
    const int numPosted = failures.getNumPosted();
    Instance* instance = placeIn(module);
    const FailureMessage* failure = instance ? nullptr : failures.findLast(numPosted);
    // The general sentence is only used if the module returned null without posting a failure.
    return withReason(
        drawing, failure ? failure->getDescriptionText() : "A component of this type can't be placed there.", instance);
}

Instance* Drawing::place(const ElementType* type, const XYZ& point, const Element* host) {
    return placeOr(this, type, host, [&](DLLAccess_Tarnhold* module) {
        return module->placeInstance(paper, type->getId(), point, host);
    });
}

Instance* Drawing::placeAlong(const ElementType* type, const XYZ& from, const XYZ& to, const Element* host) {
    return placeOr(this, type, host, [&](DLLAccess_Tarnhold* module) {
        return module->placeInstanceAlong(paper, type->getId(), from, to, host);
    });
}

BeamSystem* Drawing::addJoists(const ElementType* beam, const Level* level, const XYZ& from, const XYZ& to,
                               const XYZ& direction, double spacing) {
    // Only the elements are checked here. The area, the direction and the spacing are judged when
    // the system is created, and a null from there becomes the reason.
    if (!has(this, {{"beam type", beam}, {"level", level}}))
        return nullptr;
    return withReason(this, "Joists need an area with a length and a width, and a valid spacing.",
                      BeamSystem::create(paper, beam->getId(), level->getId(), from, to, direction, spacing));
}

Truss* Drawing::addTruss(const ElementType* truss, const ElementType* beam, const XYZ& start, const XYZ& end) {
    if (!has(this, {{"truss type", truss}, {"beam type", beam}}))
        return nullptr;
    return withReason(this, "A truss needs a truss type, a beam type and two different ends.",
                      Truss::create(paper, truss->getId(), beam->getId(), start, end));
}

Railing* Drawing::addRailing(const BaseRailingSym* type, const Element* host, const XYZ& start, const XYZ& end) {
    if (!has(this, {{"railing type", type}, {"level or floor", host}}))
        return nullptr;
    // The host may be a level or a floor, so it is passed on by id and sorted out when the railing
    // is created.
    return withReason(this, "A railing needs a level, or a floor on a level, and two different ends.",
                      Railing::create(paper, type, host->getId(), start, end));
}

Rebar* Drawing::addBar(const AString& family, double diameter, const Trf& place) {
    // The name is that of the family of shapes. If none is found, the reason is already set here,
    // and null is returned without creating a bar.
    const RebarShape* shape =
        withReason(this, "There is no family of bar shapes with that name.", RebarShape::find(paper, family));
    return shape ? draw(new Rebar(paper, shape->getId(), diameter, place)) : nullptr;
}

Assembly* Drawing::addAssembly(const std::vector<const Element*>& members) {
    Arr<ElementId> ids;
    // All members are checked before the assembly is created. One wrong member refuses the whole
    // call, and nothing is changed.
    for (const Element* member : members) {
        if (!has(this, {{"member", member}}))
            return nullptr;
        ids.append(member->getId());
    }
    return withReason(this, "An assembly needs components that aren't in another one.", Assembly::create(paper, ids));
}

DBViewSchedule* Drawing::addSchedule(const ScheduleSchema& schema) {
    const ElementId viewType = DBViewType::getDefDBViewTypeId(paper, ViewFamily::Schedule, true);
    auto* schedule = draw(new DBViewSchedule(viewType, paper, schema));
    // The view takes its name from the title in the schema.
    schedule->setName_(schema.getAltScheduleTitle_());
    return schedule;
}

// ---- Elements -----------------------------------------------------------------------------------------------------

Err Drawing::changeType(Element* element, ElementId typeId) {
    // Reports problems only through the returned error and leaves `reason` as it was.
    return element ? element->changeTypeIdInternal(typeId, nullptr, false) : Err_InvalidInput;
}

Err Drawing::move(Element* element, const XYZ& way) {
    if (!element || !DoubleValidation::isPoint_(way))
        return Err_InvalidInput;
    // Asked before the move is announced, so a refused element leaves no trace of a call.
    if (const Err err = refuseToMoveAlone(*element))
        return err;
    // The announcement names the element and its translation, and has to stay in scope until the
    // move is done. It uses the element's own document, which needn't be this one.
    const auto call = EarlierCalls::Whole::forMove(element->getDocument(), {element->getId()}, Trf::translation(way));
    return element->move(way.data(), nullptr);
}

double Drawing::volumeOf(const Element* form) {
    // Counts only the geometry of the element itself and gives 0 if there is none. volumeOfAll
    // goes through the graphics instead.
    return form && form->getGeometry() ? form->getGeometry()->computeVolume() : 0.0;
}

// Adds up the solids that a detailed 3D view of the element would show, including those nested in
// its graphics.
double Drawing::volumeOfAll(const Element* element) {
    Arr<GShownNode> solids;
    const auto isSolid = [](const GNode* node) -> int {
        if (node->getDisplayCode() != DisplayCode::Normal)  // for instance volumes cut out of the host
            return GNodeSearchAnswer::Skip;
        // Solids are collected, and other nodes, such as groups, are passed so that the search can
        // go on to what they contain.
        return asKindOf<const Geometry>(node) ? GNodeSearchAnswer::Take : GNodeSearchAnswer::Pass;
    };
    if (element && element->getGRep())
        parseForShownNodes(element->getGRep(),
                           GFilterTestData(ViewType::ThreeD, nullptr, nullptr, false, ViewDetailLevel::Detailed),
                           isSolid, &solids);
    // A plain sum: solids of 2 and 3 give 5, and space that two solids share counts twice. Without
    // graphics the list is empty and the result is 0.
    double volume = 0;
    for (const GShownNode& solid : solids)
        volume += asKindOf<const Geometry>(solid.m_node)->computeVolume();
    return volume;
}
