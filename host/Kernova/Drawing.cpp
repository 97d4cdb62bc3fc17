#include "Kernova/Drawing.h"

#include "Annora/DBViewSchedule.h"
#include "Ferrox/Rebar.h"
#include "Ferrox/RebarShape.h"
#include "Formex/Geometry.h"
#include "Kitwise/Assembly.h"
#include "Pictal/GFilterTestData.h"
#include "Pictal/GLine.h"
#include "Pictal/GNodeSearch.h"
#include "Pictal/GRep.h"
#include "Stepwell/Railing.h"
#include "TovelDB/DLLAccess_Tarnhold.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Document/ElementTable.h"
#include "TovelDB/Document/ElementType.h"
#include "TovelDB/Families/FamilyBase.h"
#include "TovelDB/Files/ManageDocTemplates.h"
#include "TovelDB/Parameters/ParamDef.h"
#include "TovelDB/Transactions/DocFailures.h"
#include "TovelDB/Views/DBView.h"
#include "TovelDB/Views/DBViewType.h"
#include "Trussel/BeamSystem.h"
#include "Trussel/Truss.h"

Level* Drawing::addLevel(double elevation) {
    return draw(
        new Level(paper, ElementId(), ElementId(), {0, 1, 0}, {0, 0, elevation}, {30, 0, elevation}, "Level", 0));
}

RefPlane* Drawing::addPlane(int axis, double position, const AString& name) {
    const XYZ along = axis == 0 ? XYZ(0, 5, 0) : XYZ(5, 0, 0), at = position * vecGetBasis(axis);
    const XYZ across = vecGetBasis(axis == 2 ? 1 : 2);
    auto* plane = new RefPlane(paper, ElementId(), ElementId(), across, at - along, at + along);
    if (!name.isEmpty())
        plane->setDatumName(name);
    return draw(plane);
}

SketchPlane* Drawing::addSketchPlane(const DatumPlane* plane) {
    return draw(new SketchPlane(paper, newOnDatumPlaneRef(plane), ElementId()));
}

VarSketch* Drawing::addSketch(const SketchPlane* plane, const std::vector<XYZ>& points) {
    VarSketch* sketch = draw(new VarSketch(paper, plane->getId()));
    for (size_t i = 0; i < points.size(); ++i)
        sketch->addCurve(Owner<GCurve>(new GLine(points[i], points[(i + 1) % points.size()])));
    return sketch;
}

CurveElem* Drawing::addLine(const SketchPlane* plane, const XYZ& from, const XYZ& to) {
    return CurveElem::create(paper, Owner<GCurve>(new GLine(from, to)), plane->getId(), CurveElem::Type::Model);
}

LinearConstraint* Drawing::addDimension(const Element* first, const Element* second, const XYZ& dir,
                                        const Sketch* sketch, bool locked) {
    const XYZ norm = sketch ? sketch->getNorm() : vecGetBasis(dir.z ? 1 : 2);
    LinearConstraint* dimension = LinearConstraint::create(paper, {refTo(first), refTo(second)}, dir, norm,
                                                           sketch ? sketch->getId() : ElementId());
    if (dimension && locked)
        dimension->setSegLocked(evaluator, 0, true);
    return dimension;
}

ElementId Drawing::addParameter(const AString& name, double value) {
    Owner<ParamDef> definition(new ParamDefValue(ElementId(), UnitType::Length, AllowedValues::Kind0));
    definition->setName_(name);
    FamilyBase* family = paper->getOwnerFamilyBase();
    return family ? family->createParam(std::move(definition), value) : ElementId();
}

Err Drawing::addType(const AString& name, const kvo::Map<ElementId, ParamStorage>& values) {
    FamilyBase* family = paper->getOwnerFamilyBase();
    if (!family)
        return Err_NotApplicable;
    const Err err = family->addType(name);
    return err == Err_Success ? family->setValues(values) : err;
}

namespace {

// The planes take the place of whatever else the components attach to.
Err setOuterPlanes(ADocument* doc, ElementId categoryId, const std::vector<const RefPlane*>& planes) {
    FamilyBase* family = doc->getOwnerFamilyBase();
    DLLAccess_Tarnhold* module = DLLAccess_Tarnhold::getInstance();
    if (!family || !module)
        return Err_NotApplicable;
    family->setFamilyCategoryId(categoryId);
    kvo::Set<ElementId> former;
    module->getDummyRefIds(doc, family->getId(), &former);
    for (const ElementId id : former)
        module->removeDummyRefId(doc, id, family->getId());
    for (const RefPlane* plane : planes)
        module->addDummyRefId(doc, plane->getId(), family->getId());
    return Err_Success;
}

}  // namespace

Err Drawing::makePanel(const RefPlane* left, const RefPlane* right, const RefPlane* bottom, const RefPlane* top) {
    FamilyBase* family = paper->getOwnerFamilyBase();
    if (!family)
        return Err_NotApplicable;
    const ElementId category = family->getFamilyCategoryId();
    family->setCurtainPanel(true);
    return setOuterPlanes(paper, category == OST_Doors || category == OST_Windows ? category : OST_CurtainWallPanels,
                          {left, right, bottom, top});
}

Err Drawing::makeMullion(const RefPlane* bottom, const RefPlane* top) {
    return setOuterPlanes(paper, OST_CurtainWallMullions, {bottom, top});
}

Err Drawing::load(const AString& path, AString* message) {
    const Err err = ManageDocTemplates::s_pManageDocTemplates()->loadFamilyDocument(paper, path, nullptr);
    if (err != Err_Success && message)
        *message = paper->getFailures()->getRefusal();
    return err;
}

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

Instance* Drawing::place(const ElementType* type, const XYZ& point, const Element* host) {
    return type ? DLLAccess_Tarnhold::getInstance()->placeInstance(paper, type->getId(), point, host) : nullptr;
}

BeamSystem* Drawing::addJoists(const ElementType* beam, const Level* level, const XYZ& from, const XYZ& to,
                               const XYZ& direction, double spacing) {
    return beam && level ? BeamSystem::create(paper, beam->getId(), level->getId(), from, to, direction, spacing)
                         : nullptr;
}

Truss* Drawing::addTruss(const ElementType* truss, const ElementType* beam, const XYZ& start, const XYZ& end) {
    return truss && beam ? Truss::create(paper, truss->getId(), beam->getId(), start, end) : nullptr;
}

Railing* Drawing::addRailing(const BaseRailingSym* type, const Element* host, const XYZ& start, const XYZ& end) {
    return host ? Railing::create(paper, type, host->getId(), start, end) : nullptr;
}

Rebar* Drawing::addBar(const AString& family, double diameter, const Trf& place) {
    const RebarShape* shape = RebarShape::find(paper, family);
    return shape ? draw(new Rebar(paper, shape->getId(), diameter, place)) : nullptr;
}

Assembly* Drawing::addAssembly(const std::vector<const Element*>& members) {
    Arr<ElementId> ids;
    for (const Element* member : members)
        ids.append(member->getId());
    return Assembly::create(paper, ids);
}

DBViewSchedule* Drawing::addSchedule(const ScheduleSchema& schema) {
    const ElementId viewType = DBViewType::getDefDBViewTypeId(paper, ViewFamily::Schedule, true);
    auto* schedule = draw(new DBViewSchedule(viewType, paper, schema));
    schedule->setName_(schema.getAltScheduleTitle_());
    return schedule;
}

double Drawing::volumeOf(const Element* form) { return form->getGeometry() ? form->getGeometry()->computeVolume() : 0; }

double Drawing::volumeOfAll(const Element* element) {
    Arr<const Geometry*> solids;
    if (element->getGRep())
        parseForGeometry(element->getGRep(),
                         GFilterTestData(ViewType::ThreeD, nullptr, nullptr, false, ViewDetailLevel::Detailed),
                         &solids);
    double volume = 0;
    for (const Geometry* solid : solids)
        volume += solid->computeVolume();
    return volume;
}
