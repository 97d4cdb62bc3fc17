// Lays solids, curves and texts on the plane of a view, in the style of their category, and finds out what covers what.
#pragma once

#include "Ostrel/Kvo.h"
#include "Ostrel/VecOps.h"
#include "TovelDB/Views/PaintOrder.h"
#include "TovelDB/Views/ViewPicture.h"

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

    // Everything up to the next call belongs to this element.
    void begin(const Element& element);
    // False when its category is hidden in the view. An invalid one stands for that of the element.
    bool setStyle(ElementId styleId);

    // A type may have pieces of its own for plans, which end at the cut plane or, where nothing may hide them, above
    // it.
    void paint(const Geometry& solid, const Trf& trf, bool isPiece);
    void paint(const GCurve& curve, const Trf& trf);
    void paint(const GTextNode& text, const Trf& trf);

    // The farthest first, then what is cut, then what was drawn in the view itself: details before annotations.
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
    void paintLayers(const Face& cut, const Trf& trf);
    bool looksAway(const Face& face, const Trf& trf) const;
    bool isUpsideDown(const XYZ& along) const;
    void start(ViewPicture::Kind kind);
    void setPlane(const XYZ& point, const XYZ& normal);
    void addCurve(const GCurve& curve);
    void endOutline(const Trf& trf);
    void fill(const Face& face, const Trf& trf);
    bool fillCutAsViewSays(GFilling* filling);  // false when it says nothing
    void fillComponent(const Face& face, GFilling* filling);
    void placePattern(const Face& face, const GFilling& filling, const Trf& trf);
    int findLook(const Face& cut);
    int findRound(const Face& face);  // -1 for others
    int findPlane(const Face& face, const Trf& trf);
    int addLook();
    void end();
    void divideWhatPiercesHosts();
    bool divideRings(const std::vector<std::vector<int>>& rings);  // false when there is nothing to divide
    bool divideOneOf(const std::vector<int>& ring, size_t* divided);
    void pointToOutlines();
    void joinCuts();
    UV getAcross(const Element& wall) const;
    void replaceByParts(size_t index, PartOfFace (&parts)[2]);
    void reduceTo(PartOfFace part, size_t index);
    bool divideLineAt(size_t index);
    std::vector<CutRank> rankCuts() const;
    double getSizeOnPaper(const Element& element) const;

    const DBView& m_view;
    XYZ m_origin, m_right, m_up, m_towardsEye;
    double m_cut = 1e30;  // distance of the cut plane: nothing is seen before it

    const Element* m_element = nullptr;
    ElementId m_elementStyleId;
    Layer m_layer = Layer::Model;
    bool m_isWhole = false;  // also seen above the cut plane
    kvo::Set<ElementId> m_hanging;
    bool m_isComponent = false;
    bool m_hasLines = true;  // which its solids do not hide
    const Pens* m_pens = nullptr;
    kvo::Map<ElementId, Pens> m_pensOfStyles;
    // Cuts through walls of one type, or of one pattern, look the same, and so do their layers. So does what is round
    // about one axis.
    kvo::Map<std::tuple<const Pens*, ElementId, bool>, int> m_looks;
    std::multimap<std::pair<int, double>, PlaneSeen> m_planes;  // by their surface and their distance from the origin
    std::map<int, std::vector<std::pair<const Cylinder*, int>>> m_rounds;  // by their surface
    int m_surface = 0;  // faces that lie in one plane are seen as one where this is the same
    int m_lastSolid = 0;

    std::vector<Shape> m_shapes;  // of the model
    std::vector<PaintedShape> m_places;
    std::vector<int> m_looksOfCuts;   // -1 for what is drawn by itself
    std::vector<Shape> m_inFront[2];  // details and annotations

    // The shape that is being made.
    Shape m_shape;
    PaintedShape m_place;
    int m_look = -1;  // of what is drawn together with others
    std::vector<XYZ> m_points;
    double m_nearest = 0.0, m_farthest = 0.0;
};
