/*
 * Turns two points into a rectangle on a side face of a straight wall and cuts the wall with it.
 * The diagonal is split into a part along the wall and a vertical part; any part across the wall
 * is dropped. The sketch plane is added to the document first, then the sketch that refers to its
 * id, and the opening is created from the sketch.
 */
#include "Wallix/WallOpening.h"

#include "Kernova/Datums/SketchPlane.h"
#include "Kernova/Forms/Opening.h"
#include "Kernova/Sketches/VarSketch.h"
#include "Pictal/GLine.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Helpers/EarlierCalls.h"
#include "Wallix/VWall.h"

#include <cmath>

// Uses the hidden side without holes, because the visible one would depend on the opening itself.
Opening* createWallOpening(VWall* wall, const XYZ& corner, const XYZ& opposite) {
    constexpr double shortest = 1e-3;
    ADocument* doc = wall->getDocument();
    const EarlierCalls::Whole call(doc);
    const auto* line = asKindOf<GLine>(wall->getCurve());
    if (!line || !doc)
        return nullptr;
    const XYZ along = line->getDirection();
    const XYZ width = vecDot(opposite - corner, along) * along, height(0, 0, opposite.z - corner.z);
    if (vecLength(width) < shortest || vecLength(height) < shortest)
        return nullptr;
    // This is the last check before elements are added, so a refusal leaves no plane or sketch
    // behind.
    const int side = wall->getSideFaceId(0, false);
    if (side < 0)
        return nullptr;

    auto* plane = new SketchPlane(doc, newGeomOnPlaneRef(GeomRef(wall->getId(), side)), ElementId());
    doc->addElement(plane);
    // Moves the corner onto the plane along its normal.
    const XYZ start = corner - vecDot(corner - plane->getOrigin(), plane->getZVector()) * plane->getZVector();
    const XYZ corners[] = {start, start + width, start + width + height, start + height};
    auto* sketch = new VarSketch(doc, plane->getId());
    doc->addElement(sketch);
    for (int i = 0; i < 4; ++i)
        sketch->addCurve(Owner<GCurve>(new GLine(corners[i], corners[(i + 1) % 4])));
    return Opening::create(doc, wall->getId(), sketch);
}
