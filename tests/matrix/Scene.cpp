/*
 * Sets up the project that a scene starts from, and holds the helpers that scene functions draw
 * with. The constructor makes the storeys, the wall layers and the bystander; a kind's function
 * then adds its own elements and records their ids in the scene's sets. Walls, outlines and boxes
 * are added inside a draw(), while drawInPlace() opens a draw() of its own. Failures to load a
 * family or to set a value are printed and the work goes on, so a scene can end up incomplete.
 */
#include "Scene.h"

#include "Kernova/Instances/MemberOwner.h"
#include "Replico/BaseArray.h"
#include "tests/support/Look.h"

Scene::Scene() {
    draw([&] {
        initStyleSettings(&doc, UnitSystem::Metric);
        storeys = addStoreys(&doc);
        ground = storeys[0], upper = storeys[1];
        plan = doc.getAllDBViews()[0];
        layers = addLayers(0.5);
        thickLayers = addLayers(1);
    });
    // Needs `ground` and `layers` from the draw above. At x = 300 it is far from the scenes, which
    // are drawn near the origin.
    draw([&] { bystanders.insert(addWall({300, 300, 0}, {310, 300, 0})->getId()); });
}

std::set<ElementId> Scene::all() const {
    std::set<ElementId> ids = subject;
    ids.insert(base.begin(), base.end());
    return ids;
}

// Climbs from holder to holder until nothing contains the id, so a desk in a group within a group
// gives the outer group. An id without an element is still looked for in the arrays, and is
// returned as it is if none has it.
ElementId Scene::findHolder(ElementId id) const {
    const Element* element = doc.getElement(id);
    if (element && element->getGroupId().isValid())
        return findHolder(element->getGroupId());
    for (const ElementId rowId : doc.getElementTable().getIds(BaseArray::s_GetARunTimeClass())) {
        const auto* row = doc.getElementAs<BaseArray>(rowId);
        for (int i = 0; i < row->getCount(); ++i)
            if (row->getMember(i).contains(id))
                return findHolder(rowId);
    }
    const MemberOwner* owner = element ? MemberOwner::getOwnerOf(element) : nullptr;
    return owner ? findHolder(owner->getId()) : id;
}

std::vector<Level*> Scene::addStoreys(ADocument* doc) {
    std::vector<Level*> levels;
    for (const char* name : kStoreys) {
        // The size is read before the level is added, so the elevations are 0, 10, 20 and 30. The
        // plans are made in the same order, and the constructor takes the first view as that of
        // the ground floor.
        levels.push_back(Drawing(doc).addLevel(10 * levels.size()));
        levels.back()->setDatumName(name);
        doc->addElement(new DBViewPlan(doc, ElementId(), levels.back()->getId()));
    }
    return levels;
}

ElementId Scene::addLayers(double thickness) {
    return drawing.draw(new BasicWallType(&doc, thickness, WallFunction::Exterior))->getId();
}

VWall* Scene::addWall(const XYZ& from, const XYZ& to) {
    return makeNewWall(WallClass::Basic, &doc, GLine(from, to), layers, ground->getId(), 10);
}

VarSketch* Scene::addOutline(const Level* level, const XYZ& low, const XYZ& high) {
    // Only x and y of the corners count here; addBox() uses their z as the ends of the extrusion.
    const double z = level->getElevation();
    return drawing.addSketch(drawing.addSketchPlane(level),
                             {{low.x, low.y, z}, {high.x, low.y, z}, {high.x, high.y, z}, {low.x, high.y, z}});
}

FamilySymbol* Scene::load(ElementId category, Template kind, const char* name) {
    KindFamily family;
    std::string problem = family.make(category, kind);
    if (problem.empty())
        problem = save(&family.doc, name);
    if (!problem.empty())
        std::printf("   no family: %s\n", problem.c_str());
    return asKindOf<FamilySymbol>(drawing.findType(name, "Small"));
}

std::string Scene::save(ADocument* family, const char* name) {
    const AString path = (files.folder + "/" + name + ".family").c_str();
    AString why;
    if (DocumentFile::saveAs(family, path))
        return "not saved";
    // Recorded before loading, so the file is listed even if the project refuses it.
    familyFiles.push_back(path);
    const Err err = drawing.load(path, &why);
    ReportSinks::clear();
    return err ? "not loaded " + std::to_string(err) + ": " + why.c_str() : "";
}

FamilyInstance* Scene::drawInPlace(ElementId category, const char* name, const std::function<void()>& work) {
    DLLAccess_Tarnhold* module = DLLAccess_Tarnhold::getInstance();
    draw([&] {
        module->beginNewInPlaceFamily(&doc, category, name);
        work();
    });
    ElementId id;
    module->finishInPlaceFamily(&doc, &id);
    return doc.getElementAs<FamilyInstance>(id);
}

ExtrusionElem* Scene::addBox(const XYZ& low, const XYZ& high) {
    return ExtrusionElem::create(&doc, addOutline(ground, low, high), low.z, high.z);
}

void Scene::set(Element* element, ElementId param, const ParameterValue& value) {
    if (const Err err = element->setParameterValue(param, &value))
        std::printf("   %s can't be set: %d\n", nameOfParam(doc, param).c_str(), int(err));
}

const std::vector<Kind>& getKinds() {
    static const std::vector<Kind> kinds = [] {
        std::vector<Kind> all;
        for (const auto& list : {listFurniture(), listWalls(), listSlabs(), listFaces(), listStructure(),
                                 listServices(), listNotes(), listOthers()})
            all.insert(all.end(), list.begin(), list.end());
        return all;
    }();
    return kinds;
}
