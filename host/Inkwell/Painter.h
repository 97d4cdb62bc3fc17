// Projects solids, curves and texts onto the plane of a view, applies the styles of their categories and determines
// what is hidden.
#pragma once

#include "Inkwell/PaintOrder.h"
#include "Inkwell/ViewPicture.h"
#include "Ostrel/Kvo.h"
#include "Ostrel/VecOps.h"

#include <map>
#include <tuple>
#include <utility>

class Cylinder;
class DBView;
class Element;
class Face;
class GCurve;
class GFilling;
class GTextNode;
class Geometry;
class Trf;

class Painter {
public:
    explicit Painter(const DBView& view);

    // The following calls belong to this element.
    void begin(const Element& element);
    // False if the style's category is hidden in the view. An invalid id selects the element's own style.
    bool setStyle(ElementId styleId);

    // `isPiece`: part of a type's special graphics for plans. These end at the cut plane, or above it if nothing may
    // hide them.
    void paint(const Geometry& solid, const Trf& trf, bool isPiece);
    void paint(const GCurve& curve, const Trf& trf);
    void paint(const GTextNode& text, const Trf& trf);

    // Returns the shapes in painting order: the model, farthest first; cuts; then details and annotations of the view.
    std::vector<ViewPicture::Shape> takeShapes();

private:
    using Shape = ViewPicture::Shape;
    struct Pens {
        ViewPicture::Pen seen, cut;
        bool isHidden = false, isAnnotation = false, isFillHidden = false;
        ElementId categoryId;
    };
    struct PlaneSeen {
        XYZ normal;
        ElementId materialId, patternId;
        unsigned color;
        int look;
        bool looksLike(const PlaneSeen& other) const {
            return vecAlmostEqual(normal, other.normal) && materialId == other.materialId &&
                   patternId == other.patternId && color == other.color;
        }
    };
    using CutRank = std::tuple<double, ElementId, double>;  // the lowest are drawn first
    enum class Layer { Model, Details, Annotations };

    const Pens& findPens(ElementId styleId);
    const Pens& findPensOfLayer(const Face& layer, const Pens& ofElement);
    UV project(const XYZ& point) const;
    void trace(const Face& face, const Trf& trf);
    bool paintBent(const Face& face, const Trf& trf, bool isPiece);
    void finish(const Face& face, const Trf& trf, bool isPiece);
    void paintLayers(const Face& cut, const Trf& trf);
    bool facesAway(const Face& face, const Trf& trf) const;
    bool isUpsideDown(const XYZ& along) const;
    void start(ViewPicture::Kind kind);
    void setPlane(const XYZ& point, const XYZ& normal);
    void setCylinder(const Face& face, const Cylinder& surface, const Trf& trf);
    void setBend(const std::vector<XYZ>& points, const Trf& trf);
    void addCurve(const GCurve& curve);
    void endOutline(const Trf& trf);
    void fill(const Face& face, const Trf& trf);
    bool applyCutOverrides(GFilling* filling);  // false if there is no override
    void fillComponent(const Face& face, GFilling* filling);
    void placePattern(const Face& face, const GFilling& filling, const Trf& trf);
    int findLook(const Face& cut);
    int findRound(const Face& face);  // -1 for other faces
    int findPlane(const Face& face, const Trf& trf);
    int addLook();
    void end();
    void joinCuts();
    UV getAcross(const Element& wall) const;
    std::vector<Shape> takeModel(bool isHanging);
    std::vector<CutRank> rankCuts() const;
    double getSizeOnPaper(const Element& element) const;

    const DBView& m_view;
    XYZ m_origin, m_right, m_up, m_towardsEye;
    double m_cut = 1e30;  // nothing in front of the cut plane is visible

    const Element* m_element = nullptr;
    ElementId m_elementStyleId;
    Layer m_layer = Layer::Model;
    bool m_isWhole = false;  // also visible above the cut plane
    kvo::Set<ElementId> m_hanging;
    bool m_isComponent = false;
    bool m_hasLines = true;  // false if its lines are hidden
    const Pens* m_pens = nullptr;
    kvo::Map<ElementId, Pens> m_pensOfStyles;
    // Cuts of walls with the same type or pattern look the same, and so do their layers. The same goes for round faces
    // with a common axis.
    kvo::Map<std::tuple<const Pens*, ElementId, bool>, int> m_looks;
    std::multimap<std::pair<int, double>, PlaneSeen> m_planes;             // by surface and distance from the origin
    std::map<int, std::vector<std::pair<const Cylinder*, int>>> m_rounds;  // by surface
    kvo::Set<const Face*> m_bent;                                          // of the solid, already drawn
    int m_surface = 0;  // faces in one plane are merged if they have the same value
    int m_numSolids = 0;

    std::vector<Shape> m_shapes;  // of the model
    std::vector<PaintedShape> m_places;
    std::vector<int> m_looksOfCuts;   // -1 for shapes that are never merged
    std::vector<Shape> m_inFront[2];  // details and annotations

    // The current shape.
    Shape m_shape;
    PaintedShape m_place;
    int m_look = -1;  // shapes with the same value are merged
    std::vector<XYZ> m_points;
    double m_nearest = 0.0, m_farthest = 0.0;
};
