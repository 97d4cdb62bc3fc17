#include "InsertFamily.h"

#include "Family/Family.h"
#include "Instances/FamilyInstance.h"
#include "Kernova/Forms/ExtrusionElem.h"
#include "Kernova/Forms/Opening.h"
#include "Pictal/GLine.h"
#include "TovelDB/DLLAccess_Tarnhold.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Parameters/FamilyParams.h"
#include "Types/FamilySymbol.h"
#include "Wallix/BasicWallType.h"
#include "Wallix/VWall.h"

namespace {
constexpr double Millimetre = 1 / 304.8;
constexpr double FrameDepth = 150 * Millimetre, LeafDepth = 40 * Millimetre;
}  // namespace

void drawKnobFamily(ADocument* doc) {
    Drawing drawing(doc);
    DLLAccess_Tarnhold::getInstance()->initNewFamilyDocument(doc, AString(), OST_GenericModel);
    asKindOf<Family>(doc->getOwnerFamilyBase())->setShared(true);
    const double half = 30 * Millimetre, depth = 100 * Millimetre;
    const SketchPlane* plane = drawing.addSketchPlane(drawing.addPlane(1, 0));
    ExtrusionElem::create(
        doc, drawing.addSketch(plane, {{-half, 0, -half}, {half, 0, -half}, {half, 0, half}, {-half, 0, half}}), -depth,
        depth);
}

InsertFamily::InsertFamily(ADocument* doc, ElementId category, double w, double h, double sill, double frameWidth)
    : Drawing(doc) {
    DLLAccess_Tarnhold::getInstance()->initNewFamilyDocument(doc, AString(), category);
    auto* family = asKindOf<Family>(doc->getOwnerFamilyBase());
    width = addParameter("Width", w);
    height = addParameter("Height", h);
    family->getDefaultParamsForWrite()->setInstanceParam(height, true);

    const double left = -w / 2, right = w / 2, top = sill + h;
    // The planes that are drawn first stay where they are when the width changes.
    RefPlane* middle = addPlane(0, 0, "Middle");
    RefPlane* center = addPlane(1, 0, "Center");  // of the wall
    for (RefPlane* plane : {middle, center})
        plane->setDefinesOrigin(true);  // where the two cross, instances are placed
    m_edges[0] = addPlane(2, sill, "Bottom");
    m_edges[1] = addPlane(0, right, "Right");
    m_edges[2] = addPlane(2, top, "Top");
    m_edges[3] = addPlane(0, left, "Left");
    const XYZ corners[] = {{left, 0, sill}, {right, 0, sill}, {right, 0, top}, {left, 0, top}};
    std::copy(corners, corners + 4, m_corners);
    const Arr<GeomRef> across = {refTo(m_edges[3]), refTo(middle), refTo(m_edges[1])};
    LinearConstraint::create(doc, across, {1, 0, 0}, {0, 0, 1})->setSegsEqual(true);
    addDimension(m_edges[3], m_edges[1], {1, 0, 0})->setSegParamId(evaluator, 0, width);
    addDimension(m_edges[0], m_edges[2], {0, 0, 1})->setSegParamId(evaluator, 0, height);

    const Level* level = nullptr;
    for (ElementId id : doc->getAllElementIds())
        level = level ? level : doc->getElementAs<Level>(id);
    const ElementId wallType = draw(new BasicWallType(doc, 200 * Millimetre, WallFunction::Exterior))->getId();
    const VWall* wall =
        makeNewWall(WallClass::Basic, doc, GLine({-10, 0, 0}, {10, 0, 0}), wallType, level->getId(), 10);
    family->updateDummyRefIds({wall->getId()});
    family->addDummyRefTypeId(FamHost::Wall);

    const SketchPlane* plane = addSketchPlane(center);
    Opening::create(doc, wall->getId(), addRectangle(plane, 0));
    addFrame(plane, frameWidth);
    ExtrusionElem::create(doc, addRectangle(plane, frameWidth), FrameDepth / 2 - LeafDepth, FrameDepth / 2);
}

// What lies between two rectangles.
void InsertFamily::addFrame(const SketchPlane* plane, double frameWidth) {
    VarSketch* sketch = addRectangle(plane, 0);
    const XYZ inner[] = {m_corners[0] + XYZ(frameWidth, 0, frameWidth), m_corners[1] + XYZ(-frameWidth, 0, frameWidth),
                         m_corners[2] + XYZ(-frameWidth, 0, -frameWidth),
                         m_corners[3] + XYZ(frameWidth, 0, -frameWidth)};
    for (int i = 0; i < 4; ++i)
        sketch->addCurve(Owner<GCurve>(new GLine(inner[i], inner[(i + 1) % 4])));
    lock(sketch, 4);
    ExtrusionElem::create(paper, sketch, -FrameDepth / 2, FrameDepth / 2);
}

VarSketch* InsertFamily::addRectangle(const SketchPlane* plane, double inset) {
    const XYZ dx(inset, 0, 0), dz(0, 0, inset);
    VarSketch* sketch = addSketch(
        plane, {m_corners[0] + dx + dz, m_corners[1] - dx + dz, m_corners[2] - dx - dz, m_corners[3] + dx - dz});
    lock(sketch, 0);
    return sketch;
}

// The lines keep their distance from the planes.
void InsertFamily::lock(VarSketch* sketch, int firstLine) {
    for (int i = 0; i < 4; ++i)
        addDimension(m_edges[i], sketch->getCurveElem(firstLine + i), vecGetBasis(i % 2 ? 0 : 2), sketch, true);
}

void InsertFamily::addKnob(const FamilySymbol* type) {
    XYZ at(0, 0, 1000 * Millimetre);
    draw(FamilyInstance::create(paper, at.data(), type->getId()));
}
