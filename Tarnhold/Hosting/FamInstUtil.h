// Small services around whole instances: with all their parts, and with the plane that they lie in.
#pragma once

#include "Ostrel/Err.h"
#include "Ostrel/Kvo.h"
#include "Ostrel/VecOps.h"

class ADocument;
class CurveElem;
class Element;
class ElementId;
class FamilyInstance;
class Trf;

struct FamInstUtil {
    // The instance with all its parts and their analytical models.
    static void makeFamInstPermanent(ADocument* doc, FamilyInstance* instance);
    static void makeFamInstDummy(ADocument* doc, FamilyInstance* instance, bool dummy);

    // The axes of the instance at the point by which it was placed. The point may be null.
    static void getLocation(Trf& trf, const FamilyInstance* instance, XYZOut point = nullptr);

    // The sketch plane of an instance along a curve, or the plane that its curve driver works out. With the flag that
    // is also taken for beams that lie flat, though they have a sketch plane. Outputs may be null.
    static Err getSketchOrComputedPlaneParams(const FamilyInstance* instance, XYZOut origin, XYZOut normal,
                                              bool horizontalBeamUsesDriver);

    // Straight up or down; onto upright planes the shortest way. The distance, which may be null, is negative for
    // planes below the point.
    static Err projectVerticalyOntoPlane(const XYZ& planeOrigin, const XYZ& planeNormal, const XYZ& point,
                                         XYZOut result, double* distance = nullptr);
};

// What keeps its distance from things near it: instances and drawn curves alike.
class FamilyInstanceCurveElemOffsetHelper {
public:
    explicit FamilyInstanceCurveElemOffsetHelper(Element* element);
    Element* ptr() const;  // null for other elements
    bool isSlantedColumn() const;
    bool getUseOffsetPos() const;
    void setUseOffsetPos(bool use);
    void clearOffsetPos();
    void updateOffsetPos(ADocument* doc);
    bool getMoveWithGrids(bool top) const;  // an end of a column that leans
    void setMoveWithGrids(bool top, bool moves);

    // Finds anew what these elements keep their distances from.
    static void updateOffsetPosition(ADocument* doc, const kvo::Set<ElementId>* ids);

private:
    FamilyInstance* m_instance;
    CurveElem* m_curve;
};
