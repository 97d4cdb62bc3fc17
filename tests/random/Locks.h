// A family whose nested parts and outlines are locked to planes and to each other, like furniture that is drawn piece
// by piece. Each side is a sum of parameters, and the order in which things are drawn doesn't matter.
#pragma once

#include "NestedParts.h"

enum Side { Low, Middle, High };

// What an item is locked to: a plane, a side of another item, or its place in an evenly spaced row.
struct Leader {
    Formula at;
    std::string name = {};
    int plane = -1, item = -1, row = -1;
    Side side = Low;
    bool isFace = false;  // of the form instead of the line of its outline
    bool isFirm = true;   // nothing between it and the planes could be stretched instead of something else
    int loose = -1;       // the item that it moves with if no plane holds it
};
struct Lock {
    Side side;
    Leader leader;
    double distance;  // from the leader to the side
    int label = -1;   // the parameter for the distance
};

// Determines the place and the size of an item along one axis.
struct Extent {
    Formula low, size;
    std::string name = {};
    std::vector<Lock> locks = {};  // none if it stays where it was placed; two if they determine its size
    int parameter = -1;            // for its size
    bool isSizeFirm = true;        // false if locks could stretch it
    int loose = -1;                // the item that it moves with if no plane holds it, which may be itself
    bool isRolled = false;
};

// Planes across two directions in plan, which may be aslant, and everything that is locked to them.
struct Frame {
    int degrees = 0;
    std::array<std::vector<PlaneAt>, 2> planes = {};  // `at` is measured along the direction

    XYZ getDirection(int axis) const;
    Trf getTrf() const;
};

struct Item {
    enum Kind { Part, Cube, Outline } kind = Part;
    std::string family;  // of a part
    int frame = 0;
    std::array<Extent, 2> extents = {};
    int piece = -1;
    int row = -1;  // that it is a member of

    std::array<XYZ, 2> getCorners(const Values& values) const;
};

// Parts that share the distance between two planes.
struct EvenRow {
    int frame, axis;
    PlaneAt low, high;
    Side side;  // of all members
    std::vector<int> items = {};
};

class LockedFamily : public RandomFamily {
public:
    explicit LockedFamily(int seed);

private:
    static std::string nameOf(int item) { return "item " + std::to_string(item); }

    // ---- Locks_Planes.cpp
    void addSlantedPlanes();
    void addPlaneThrough(Frame* frame, int axis, const PlaneAt& x, const PlaneAt& y);
    void addPlaneBeside(Frame* frame, int axis);
    static RefPlane* drawSlanted(Sheet& sheet, const Frame& frame, int axis, const PlaneAt& plane, const XYZ& point);
    void addWedge();
    void addDraggables();

    // ---- Rolling
    void rollItems();
    void rollPieces();
    void rollExtents();
    Leader rollLeader(int axis, int follower);
    Leader findPlaceInRow(int item) const;
    Extent rollExtent(int item, int axis);
    Extent rollStretch(int item, int axis);
    Formula rollSize(Item::Kind kind, Extent* extent);
    std::vector<int> rollOrder(int number);
    void addPiece(const std::vector<int>& items);

    // ---- Locks_Drawing.cpp
    void drawPart(Sheet& sheet, int index) const;
    void drawOutline(Sheet& sheet, int index) const;
    void drawLocks(Sheet& sheet, int lastPiece) const;
    void drawLock(Sheet& sheet, int index, int axis, const Lock& lock) const;
    void drawRow(Sheet& sheet, const EvenRow& row) const;
    GeomRef refTo(const Sheet& sheet, int index, int axis, Side side, bool isFace) const;

    std::vector<Frame> m_frames;
    std::vector<Item> m_items;
    std::vector<EvenRow> m_rows;
    std::array<int, 2> m_latest{-1, -1};  // by axis, the item that was rolled last
};
