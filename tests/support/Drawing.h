// Draws levels, planes, sketches and dimensions into a document, with as few words as tests need.
#pragma once
#include "Formex/Geometry.h"
#include "Kernova/Datums/ElementEvaluator.h"
#include "Kernova/Datums/Level.h"
#include "Kernova/Datums/RefPlane.h"
#include "Kernova/Datums/SketchPlane.h"
#include "Kernova/Dimensions/LinearConstraint.h"
#include "Kernova/Sketches/CurveElem.h"
#include "Kernova/Sketches/VarSketch.h"
#include "Pictal/GLine.h"
#include "TovelDB/Document/ADocument.h"

#include <vector>

// Works on a document that it doesn't own and that has to outlive it. The methods that add
// elements are meant for use inside a change.
struct Drawing {
    ADocument* paper;
    ElementEvaluator evaluator;

    explicit Drawing(ADocument* doc) : paper(doc) {}

    // Hands the element to the document and returns the same pointer with its own type, so that
    // creating and adding fit in one expression.
    template <class T>
    T* draw(T* element) {
        paper->addElement(element);
        return element;
    }

    Level* addLevel(double elevation) {
        auto* level =
            new Level(paper, ElementId(), ElementId(), {0, 1, 0}, {0, 0, elevation}, {30, 0, elevation}, "Level", 0);
        return draw(level);
    }

    // The plane x = position (axis 0) or y = position (axis 1).
    RefPlane* addPlane(int axis, double position) {
        // For axis 0 and position 3 the plane runs from (3, -5, 0) to (3, 5, 0), and upright
        // because of the z direction below.
        const XYZ along = axis == 0 ? XYZ(0, 5, 0) : XYZ(5, 0, 0), at = position * vecGetBasis(axis);
        auto* plane = new RefPlane(paper, ElementId(), ElementId(), {0, 0, 1}, at - along, at + along);
        return draw(plane);
    }

    SketchPlane* addSketchPlane(const DatumPlane* plane) {
        auto* sketchPlane = new SketchPlane(paper, newOnDatumPlaneRef(plane), ElementId());
        return draw(sketchPlane);
    }

    // A closed outline of lines. The first goes from the first point to the second.
    VarSketch* addSketch(const SketchPlane* plane, const std::vector<XYZ>& points) {
        auto* sketch = new VarSketch(paper, plane->getId());
        draw(sketch);
        // The remainder leads the last point back to the first: with four points, the fourth line
        // goes from point 3 to point 0.
        for (size_t i = 0; i < points.size(); ++i)
            sketch->addCurve(Owner<GCurve>(new GLine(points[i], points[(i + 1) % points.size()])));
        return sketch;
    }

    static GeomRef refTo(const Element* element) { return element->getWholeElementGeomRef(); }

    // Measures between two whole elements along `dir`. The sketch may be null, which gives an
    // invalid id. Locking holds the distance at its present value.
    LinearConstraint* addDimension(const Element* first, const Element* second, const XYZ& dir, const Sketch* sketch,
                                   bool locked) {
        LinearConstraint* dimension = LinearConstraint::create(paper, {refTo(first), refTo(second)}, dir, {0, 0, 1},
                                                               sketch ? sketch->getId() : ElementId());
        if (locked)
            dimension->setSegLocked(evaluator, 0, true);
        return dimension;
    }

    // A dimension between two references has a single segment, number 0.
    double valueOf(const Dimension* dimension) { return dimension->getSegValue(evaluator, 0); }
    // An element without geometry counts as volume 0, so a test can't tell it from an empty solid
    // by this number.
    static double volumeOf(const Element* form) {
        return form->getGeometry() ? form->getGeometry()->computeVolume() : 0;
    }
    static void move(Element* element, const XYZ& way) { element->move(way.data(), nullptr); }
};
