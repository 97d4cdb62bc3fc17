// A family composed at random: parameters, planes, and constructions that follow them. A formula gives the result of
// each construction for any values.
//
// To add a construction, write an `add` function that rolls it, and a row in `kConstructions` (RandomFamily.cpp).
#pragma once

#include "Findings.h"
#include "Formula.h"
#include "RandomStory.h"
#include "Site.h"

#include <array>
#include <optional>
#include <set>

class FamilyBase;
class FamilyInstance;

struct ExpectedShape {
    std::vector<Corners> solids;
    std::vector<Outlet> outlets;

    void add(const ExpectedShape& other, const Trf& place);
};

struct Parameter {
    enum Kind { Length, Angle, Number, Switch, Choice };  // the last one chooses the type of a nested cube
    std::string name;
    Kind kind = Length;
    double drawn = 0;
    bool isOfInstance = false;            // each component can have its own value
    std::optional<Formula> formula = {};  // of values that can't be set

    ParamStorage store(double value, const ADocument& doc, const FamilyBase* family) const;
};

struct PlaneAt {
    int axis = 0;
    Formula at;
    std::string name;
    int piece = -1;       // the construction that draws it
    bool isFree = false;  // not connected with the first plane

    bool isTiedToFirst(const Values& values) const;  // and to no free one
    RefPlane* find(const ADocument& doc) const;
    void makeOrigin(const ADocument& doc) const;
};

// The family's document while a construction is drawn.
struct Sheet : Drawing {
    Site& site;

    explicit Sheet(Site& site) : Drawing(site.doc.get()), site(site) {}
    ElementId getParameter(int index) const { return site.ids[nameOf(index)]; }
    void noteParameter(int index, ElementId id) { site.ids[nameOf(index)] = id; }
    RefPlane* get(const PlaneAt& plane) const { return site.get<RefPlane>(plane.name); }
    using Drawing::addPlane;
    void addPlane(const PlaneAt& plane, double position) {
        site.note(plane.name, addPlane(plane.axis, position, plane.name.c_str()));
    }
    // Loads a nested family of NestedParts.h, unless it has been loaded before.
    ElementType* findPart(const std::string& name);

    // Along an axis. These report a fault if they fail.
    LinearConstraint* measure(int axis, const Arr<GeomRef>& refs);
    void lock(int axis, const GeomRef& first, const GeomRef& second);
    void label(LinearConstraint* dimension, int parameter);
    void spaceEvenly(int axis, const Arr<GeomRef>& refs);
    void bind(Element* element, ElementId property, int parameter);

private:
    static std::string nameOf(int parameter) { return "parameter " + std::to_string(parameter); }
};

struct Construction {
    std::string name;
    std::set<int> needs;  // the indices of those that it is drawn on
    std::function<void(Sheet&)> draw;
    std::function<ExpectedShape(const Values&)> expect = [](const Values&) { return ExpectedShape(); };
    std::function<bool(const Values&)> fits = [](const Values&) { return true; };  // whether it can exist
};

// An element that can be dragged in the family's own document.
struct Draggable {
    std::string name;
    int piece;
    std::set<int> axes;
    // What changes in each type of the family: nothing if it returns to its place. False if there is no room. The
    // pieces are those that were drawn.
    std::function<bool(const XYZ& way, const std::set<int>& pieces, bool isCurrentType, Values*)> follow;
};

class RandomFamily {
public:
    explicit RandomFamily(int seed);

    Dice dice;
    std::vector<Parameter> parameters;
    std::vector<Construction> constructions;
    std::vector<Draggable> draggables;
    Values drawn;
    bool canExchangeParts = false;  // all at once, for others that look the same

    void begin(Site& site) const;  // starts the document of the family
    // Everything that follows from the parameters and the origin.
    void calculate(Values* values) const;
    // From now on, this plane stays where it is with these values.
    void setOrigin(int axis, int plane, Values* values) const;
    const std::vector<PlaneAt>& getPlanes(int axis) const { return m_planes[axis]; }
    // Other values of some parameters. None if none of them may change.
    std::map<int, double> rollValues(const std::function<bool(const Parameter&)>& mayChange);
    kvo::Map<ElementId, ParamStorage> store(const Sheet& sheet, const std::map<int, double>& values) const;

protected:
    struct OnlyPlanes {};
    RandomFamily(int seed, OnlyPlanes);

    // The indices of parameters with a meaning.
    enum : int { Swing = 5, Number, Shown, Choice, Between = 10 };

    Formula valueOf(int parameter) const;
    int pickParameter(Parameter::Kind kind, bool mayBeComputed = true);

    const PlaneAt& pickPlane(int axis) { return dice.pick(m_planes[axis]); }
    std::optional<std::array<PlaneAt, 2>> pickPlanes(int axis, double minDistance = 0.4);
    bool isAlone(const PlaneAt& plane) const;  // no other plane is near
    void addDraggablePlanes(int axis);
    void addLabelledPlane(int axis, PlaneAt from);

    int add(Construction construction);
    int getNextPiece() const { return static_cast<int>(constructions.size()); }
    static std::string nameOf(int piece) { return "piece " + std::to_string(piece); }

private:
    // The sides of an outline, across the axis that a form grows along.
    struct Rectangle {
        int axis, u, v;
        std::array<PlaneAt, 4> sides;  // low and high along u, then along v

        std::set<int> getNeeds() const;
        std::string getName() const;
        // The low and high corners, `margin` inside the planes. Their position along the axis is `height`.
        std::array<XYZ, 2> getCorners(const Values& values, double height = 0, double margin = 0) const;
        bool hasRoom(const Values& values, double margin = 0) const;
        VarSketch* draw(Sheet& sheet, const PlaneAt& base, const Values& drawn, double margin = 0,
                        const Trf& moved = Trf()) const;
        void lock(Sheet& sheet, const VarSketch* sketch) const;
    };
    struct Box {
        int piece;
        Rectangle outline;
        Formula base, end;
    };
    struct Part {
        int piece;
        bool isShared;
        std::function<Trf(const Values&)> getPlace;
        std::function<std::array<double, 3>(const Values&)> getSize;
    };
    // Turns about the line where two planes cross, which runs along w.
    struct Leaf {
        int piece, w, u, v, angle;
        PlaneAt first, second, start, end;
        double side = 1;   // it points there along u at 0 degrees
        double sense = 1;  // -1 if it becomes thicker on the other side

        std::string getPlaneName() const { return "plane of " + nameOf(piece); }
        XYZ getHinge(const Values& values) const;
        XYZ getDirection(const Values& values) const;
        XYZ getNormal(const Values& values) const;
    };
    // How a nested part is held along one of its axes.
    struct Hold;

    void rollParameters();

    void addRepeatable(Construction construction) { m_repeatable.push_back({add(std::move(construction))}); }

    // ---- RandomFamily_Planes.cpp
    PlaneAt notePlane(int axis, const Formula& at);
    void addFirstPlane(int axis);
    void addPlane(int axis);
    void addLabelledPlane(int axis) { addLabelledPlane(axis, pickPlane(axis)); }
    void addLockedPlane(int axis);
    void addPairOfPlanes(int axis);
    void addEvenPlanes(int axis);
    void addFreePlane(int axis);
    void moveOrigin(int axis);

    // ---- RandomFamily_Forms.cpp
    std::optional<Rectangle> rollRectangle(int axis);
    void addBox();
    void addPerforatedBoard();
    void addBlend();
    void addSweep();
    void addText();

    // ---- RandomFamily_Outlets.cpp
    void addOutlet(const std::string& where, int carrier, std::function<Outlet(const Values&)> getOutlet);
    void addOutletOnBox();
    void addOutletOnPart();
    void addNozzle();

    // ---- RandomFamily_Leaves.cpp
    void addLeaf();
    void addForearm();
    void addPartOnLeaf();
    void addSlat();

    // ---- RandomFamily_Parts.cpp
    void addPart();
    void addChosenCube();
    Hold rollHold(int axis, const Formula& length, bool hasMiddle, bool mayStretch);

    // ---- RandomFamily_Rows.cpp
    void repeat(const std::string& name, int number, ElementId property, int distance,
                const std::function<Trf(const Values&)>& step);
    void addRow();
    void addRing();

    // What holds planes, by index: a parameter or a fixed distance between two, or an even distribution.
    struct Span {
        int from, to, parameter = -1;
        double sign = 1;
    };
    struct Even {
        std::set<int> planes;
        int parameter = -1;  // for the distance between the outer ones
    };
    static int indexOf(const PlaneAt& plane) { return std::stoi(plane.name.substr(1)); }
    std::vector<Span> m_spans[3];
    std::vector<Even> m_evens[3];

    std::vector<PlaneAt> m_planes[3];
    std::set<int> m_originPieces;
    std::vector<Box> m_boxes;
    std::vector<Leaf> m_leaves;
    std::vector<Part> m_parts;
    std::vector<std::set<int>> m_repeatable;  // pieces that can be repeated together
};

// Tries the family in its own document, and loaded into a building.
TrialOutcome tryInOwnDocument(RandomFamily* family, int seed);
TrialOutcome tryInBuilding(RandomFamily* family, int seed);
