// Draws what families and buildings are made of, in a few words: for the host program, first programs and tests. All of
// it goes into one document, within its open transaction; lengths are in feet.
//
//     Drawing drawing(&doc);
//     const ElementId width = drawing.addParameter("Width", 3);
//     const RefPlane *left = drawing.addPlane(0, 0, "Left"), *right = drawing.addPlane(0, 3, "Right");
//     drawing.addDimension(left, right, {1, 0, 0})->setSegParamId(drawing.evaluator, 0, width);
//
//     drawing.load("Window.family");
//     drawing.place(drawing.findType("Window", "1500 x 1200"), {8, 0, 0}, wall);
//
// A call that can't do its work returns null, an invalid id or an error, draws nothing, and says why in `reason`. So do
// calls with null pointers and with elements of other documents.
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
    AString reason;  // why the last call could not do its work; empty after one that did

    explicit Drawing(ADocument* doc) : paper(doc) {}

    // A new element, made for this document.
    template <class T>
    T* draw(T* element) {
        return drawElement(element) ? element : nullptr;
    }

    Level* addLevel(double elevation);
    // The plane x = position (axis 0), y = position (axis 1) or z = position (axis 2).
    RefPlane* addPlane(int axis, double position, const AString& name = AString());
    SketchPlane* addSketchPlane(const DatumPlane* plane);
    // A closed outline of lines. The first goes from the first point to the second.
    VarSketch* addSketch(const SketchPlane* plane, const std::vector<XYZ>& points);
    // A line in the plane that stands alone, as bar shapes are made of.
    CurveElem* addLine(const SketchPlane* plane, const XYZ& from, const XYZ& to);
    LinearConstraint* addDimension(const Element* first, const Element* second, const XYZ& dir,
                                   const Sketch* sketch = nullptr, bool locked = false);
    // Of the family that the document is about: lengths, parameters of any other kind (ParamDef.h), and types with
    // values of their own.
    ElementId addParameter(const AString& name, double value);
    ElementId addParameter(const AString& name, Owner<ParamDef> definition, const ParamStorage& value);
    Err addType(const AString& name, const kvo::Map<ElementId, ParamStorage>& values = {});

    // Makes the document's family one for curtain grids, drawn as seen from in front, Z up. A panel fills its cell: the
    // grid moves the planes at its left, right, lower and upper edge. Its category may be doors or windows. A mullion
    // runs upwards from the first plane to the second. Err_NotApplicable outside families.
    Err makePanel(const RefPlane* left, const RefPlane* right, const RefPlane* bottom, const RefPlane* top);
    Err makeMullion(const RefPlane* bottom, const RefPlane* top);

    // A family file, in a transaction of its own or within the open one. The message, which may be null, gets the
    // reason.
    Err load(const AString& path, AString* message = nullptr);
    // With the types that its catalog lists, instead of its own (FileOpenFamilyData.h).
    Err loadWithCatalog(const AString& path, const AString& catalogPath, AString* message = nullptr);
    ElementType* findType(const AString& family, const AString& type) const;
    ElementId findParameter(const ElementType* type, const AString& name) const;  // -1 when it has none of that name
    // A component of the type, as high above the point as its family is drawn: a window at its sill. Doors and windows
    // need their wall, and look to its outside; what belongs on faces stands on the nearest one of its host.
    Instance* place(const ElementType* type, const XYZ& point, const Element* host = nullptr);
    // A beam, or something else along a line, also on a face of a host: on walls from left to right.
    Instance* placeAlong(const ElementType* type, const XYZ& from, const XYZ& to, const Element* host = nullptr);

    // What places its members by itself. The types are those of beams, trusses and railings.
    BeamSystem* addJoists(const ElementType* beam, const Level* level, const XYZ& from, const XYZ& to,
                          const XYZ& direction, double spacing);
    Truss* addTruss(const ElementType* truss, const ElementType* beam, const XYZ& start, const XYZ& end);
    // On a level, or on a floor; the type names the supports and how far apart they stand.
    Railing* addRailing(const BaseRailingSym* type, const Element* host, const XYZ& start, const XYZ& end);

    // Bent as the loaded family of bar shapes says.
    Rebar* addBar(const AString& family, double diameter, const Trf& place);
    // Components that are built together.
    Assembly* addAssembly(const std::vector<const Element*>& members);
    DBViewSchedule* addSchedule(const ScheduleSchema& schema);

    double valueOf(const Dimension* dimension);  // 0 when there is none

    // These ask the element alone, whatever document it is in. Of null there is neither a reference nor a volume.
    static GeomRef refTo(const Element* element) { return element ? element->getWholeElementGeomRef() : GeomRef(); }
    static double volumeOf(const Element* form);
    static double volumeOfAll(const Element* element);  // of all solids that it shows in three dimensions
    static Err move(Element* element, const XYZ& way);  // it alone, such as the line of a dimension

private:
    bool drawElement(Element* element);
};
