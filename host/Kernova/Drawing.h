// Draws the content of families and buildings with short calls, for the demo program, first steps and tests. Everything
// is added to one document, within its open transaction. Lengths are in feet.
//
//     Drawing drawing(&doc);
//     const ElementId width = drawing.addParameter("Width", 3);
//     const RefPlane *left = drawing.addPlane(0, 0, "Left"), *right = drawing.addPlane(0, 3, "Right");
//     drawing.addDimension(left, right, {1, 0, 0})->setSegParamId(drawing.evaluator, 0, width);
//
//     drawing.load("Window.family");
//     drawing.place(drawing.findType("Window", "1500 x 1200"), {8, 0, 0}, wall);
//
// If a call fails, it returns null, an invalid id or an error, draws nothing and sets `reason`. This includes null
// pointers and elements from other documents.
#pragma once

#include "Kernova/Datums/ElementEvaluator.h"
#include "Kernova/Datums/Level.h"
#include "Kernova/Datums/RefPlane.h"
#include "Kernova/Datums/SketchPlane.h"
#include "Kernova/Dimensions/LinearConstraint.h"
#include "Kernova/Sketches/CurveElem.h"
#include "Kernova/Sketches/VarSketch.h"
#include "Ostrel/Owner.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Parameters/ParamStorage.h"

#include <vector>

class Assembly;
class BaseRailingSym;
class BeamSystem;
class DBViewSchedule;
class ElementType;
class Instance;
class ParamDef;
class Railing;
class Rebar;
class ScheduleSchema;
class Trf;
class Truss;

struct Drawing {
    ADocument* paper;
    ElementEvaluator evaluator;
    AString reason;  // why the last call failed; empty if it succeeded

    explicit Drawing(ADocument* doc) : paper(doc) {}

    // Adds a new element that was created for this document.
    template <class T>
    T* draw(T* element) {
        return drawElement(element) ? element : nullptr;
    }

    Level* addLevel(double elevation);
    // The plane x = position (axis 0), y = position (axis 1) or z = position (axis 2).
    RefPlane* addPlane(int axis, double position, const AString& name = AString());
    SketchPlane* addSketchPlane(const DatumPlane* plane);
    // A closed outline of straight lines. The first line connects the first two points.
    VarSketch* addSketch(const SketchPlane* plane, const std::vector<XYZ>& points);
    // A single line in the plane, as used for bar shapes.
    CurveElem* addLine(const SketchPlane* plane, const XYZ& from, const XYZ& to);
    LinearConstraint* addDimension(const Element* first, const Element* second, const XYZ& dir,
                                   const Sketch* sketch = nullptr, bool locked = false);
    // For the family of this document: length parameters, parameters of any other kind (ParamDef.h), and types with
    // their own values.
    ElementId addParameter(const AString& name, double value);
    ElementId addParameter(const AString& name, Owner<ParamDef> definition, const ParamStorage& value);
    Err addType(const AString& name, const kvo::Map<ElementId, ParamStorage>& values = {});

    // Turns the document's family into one for curtain grids, drawn in front view with Z up. A panel fills its cell:
    // the grid moves the planes at its left, right, bottom and top edges. The category may be doors or windows. A
    // mullion runs upwards from the first plane to the second. Err_NotApplicable outside families.
    //
    // Call these before adding parameters: existing ones with a built-in name, such as Height, get another id. Sizes
    // that label the outer planes of a panel follow its cell, and so do formulas that use them. They can't be changed
    // in the family itself.
    Err makePanel(const RefPlane* left, const RefPlane* right, const RefPlane* bottom, const RefPlane* top);
    Err makeMullion(const RefPlane* bottom, const RefPlane* top);

    // Loads a family file, in its own transaction or within the open one. `message` may be null; otherwise it receives
    // the reason for a failure.
    Err load(const AString& path, AString* message = nullptr);
    // Loads the types listed in the catalogue instead of the family's own (FileOpenFamilyData.h).
    Err loadWithCatalog(const AString& path, const AString& catalogPath, AString* message = nullptr);
    ElementType* findType(const AString& family, const AString& type) const;
    ElementId findParameter(const ElementType* type, const AString& name) const;  // -1 if there is none with that name
    // Places a component. The height at which the family is drawn is added to the point, so a window is placed at its
    // sill height. Doors and windows need a wall and face its exterior; face-based components are placed on the host's
    // nearest face.
    Instance* place(const ElementType* type, const XYZ& point, const Element* host = nullptr);
    // Places a beam or another line-based component, also on a face of a host. On walls, draw from left to right.
    Instance* placeAlong(const ElementType* type, const XYZ& from, const XYZ& to, const Element* host = nullptr);

    // Elements that place their own members. The types are those of beams, trusses and railings.
    BeamSystem* addJoists(const ElementType* beam, const Level* level, const XYZ& from, const XYZ& to,
                          const XYZ& direction, double spacing);
    Truss* addTruss(const ElementType* truss, const ElementType* beam, const XYZ& start, const XYZ& end);
    // On a level or a floor. The type defines the supports and their spacing.
    Railing* addRailing(const BaseRailingSym* type, const Element* host, const XYZ& start, const XYZ& end);

    // The bar is bent according to the loaded bar shape family.
    Rebar* addBar(const AString& family, double diameter, const Trf& place);
    // Components that are built together.
    Assembly* addAssembly(const std::vector<const Element*>& members);
    DBViewSchedule* addSchedule(const ScheduleSchema& schema);

    double valueOf(const Dimension* dimension);  // 0 if there is none

    // These work for elements of any document. For null, they return an empty reference, a volume of 0 or an error.
    static GeomRef refTo(const Element* element) { return element ? element->getWholeElementGeomRef() : GeomRef(); }
    static double volumeOf(const Element* form);
    static double volumeOfAll(const Element* element);  // the volume of all solids visible in 3D
    static Err move(Element* element, const XYZ& way);  // moves only this element, such as the line of a dimension
    static Err changeType(Element* element, ElementId typeId);

private:
    bool drawElement(Element* element);
};
