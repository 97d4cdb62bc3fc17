// Where beams and braces lie beside the line that the user draws. Three curves follow from one another: the driving
// curve with an offset at each end is the location curve; justified, it is the insertion curve, on which the geometry
// of the family is placed; lengthened or cut back at its ends, it spans the solid. Members without a positioning cell
// lie as their curve driver says.
//
// Sections are seen along the member from its start: y runs to its left and z up, but offsets to the right count as
// positive. Curves are new ones; a null element, driver or curve is refused with an ArgumentNullException.
#pragma once

#include "CurveDrivers/CurveDriverEnumerations.h"
#include "Instances/InstanceEnumerations.h"
#include "Kernova/Curves/CurveEnumerations.h"
#include "Ostrel/Arr.h"
#include "Ostrel/ElementId.h"
#include "Ostrel/Err.h"
#include "Ostrel/Owner.h"
#include "Ostrel/XYZ.h"
#include "TovelDB/Document/Atom.h"

#include <utility>

class CurveDriver;
class CurveElem;
class Element;
class FamInstStructuralAttachment;
class Family;
class FamilyInstance;
class GCurve;
class GLine;
class GenFamInstCurveDriver;
class GeomPositioningCell;
class Pick;

struct GeomPosUtil {
    // ---- Which members are positioned -----------------------------------------------------------------------------
    // By their kind alone, or also by whether they have their cell.
    static bool isGeomJustificationEnabledForStructType(const Element* element);
    static bool isGeomJustificationEnabledForElement(const Element* element);
    static bool isParameterizedJoinCutbackEnabledForStructType(const Element* element);
    static bool isParameterizedJoinCutbackEnabledForElement(const Element* element);  // concrete never
    static bool isLocationCurveOffsettingEnabledForStructType(const Element* element);
    static bool isLocationCurveOffsettingEnabledForElement(const Element* element);

    static bool hasGeomPositioningCell(const Element* element);
    // Null for members that are not positioned.
    static GeomPositioningCell* getOrAddGeomPositioningCell(FamilyInstance* instance);
    // The atom behind a positioning parameter; false for other parameters.
    static bool getParameterValueAtoms(const FamilyInstance* instance, ElementId paramId, Arr<Atom>* atoms);

    // ---- The location curve ---------------------------------------------------------------------------------------
    static const GCurve* getLocationCurve(const CurveDriver* driver);
    static Err computeLocationCurve(const FamilyInstance* instance, Owner<GCurve>& curve);

    // Its offset at one end. With an element that it refers to, the end keeps its place beside that one.
    static Err computeLocationCurveOffset(FamilyInstance* instance, int end, const XYZ& point,
                                          LocationLineOffsetType::Enum offsetType, ElementId refElemId);
    static void setLocationCurveOffsetting(FamilyInstance* instance, int end, LocationLineOffsetType::Enum offsetType,
                                           ElementId refElemId, OffsetYReferenceType::Enum offYRef,
                                           OffsetZReferenceType::Enum offZRef);
    static bool getLocationCurveOffsetting(const FamilyInstance* instance, int end,
                                           LocationLineOffsetType::Enum* offsetType, ElementId* refElemId,
                                           OffsetYReferenceType::Enum* offYRef, OffsetZReferenceType::Enum* offZRef);
    static void enableLocationCurveOffsettingAtEnd(FamilyInstance* instance, int end, bool enable);
    static bool isLocationCurveOffsettingEnabledAtEnd(const FamilyInstance* instance, int end);
    static Err resetLocationCurveOffsets(FamilyInstance* instance);
    // Moves one end of the driving curve itself; its offset ends.
    static Err setGeomCurveEnd(FamilyInstance* instance, int end, const XYZ& point);

    // ---- Justification --------------------------------------------------------------------------------------------
    // How far the insertion curve lies to the right of and above the location curve at each end. `fromFamilyZero`: not
    // the origin of the type but that of its coordinates lies on the insertion curve.
    static Err computeGeomJustificationOffsets(const FamilyInstance* instance, double yOffset[], double zOffset[],
                                               bool applyRotation, bool fromFamilyZero);
    static Err computeGeomJustificationOffsets(const FamilyInstance* instance, YJustification::Enum yJustification,
                                               ZJustification::Enum zJustification, double zAddOffset, double& yOffset,
                                               double& zOffset, bool applyRotation, bool fromFamilyZero);
    static Err computeGeomJustificationOffsetsImpl(const FamilyInstance* instance, bool independentEnds,
                                                   const YJustification::Enum yJust[], const double yAddOffset[],
                                                   const ZJustification::Enum zJust[], const double zAddOffset[],
                                                   double yOffset[], double zOffset[], bool applyRotation,
                                                   bool fromFamilyZero);
    static Err computeOriginOffset(const FamilyInstance* instance, double& yOffset, double& zOffset);
    static Err computeJustifiedCurve(const FamilyInstance* instance, Owner<GCurve>& curve, bool fromFamilyZero);
    static Err computeJustifiedCurveShifted(const FamilyInstance* instance, Owner<GCurve>& curve,
                                            VCurveShiftDir::Enum vertical, HCurveShiftDir::Enum horizontal);
    static Err getJustifiedCurveZDir(const FamilyInstance* instance, XYZ& direction);
    // The four edges of the section: top left, top right, bottom left, bottom right.
    static Err getJustifiedBoundingCurves(const FamilyInstance* instance, OwnerArr<GCurve>* curves);

    // A curve of the member, moved to a face or line of its section.
    static Err getCurveShifted(const FamilyInstance* instance, const GCurve* curve, Owner<GCurve>& shifted,
                               VCurveShiftDir::Enum vertical, HCurveShiftDir::Enum horizontal);
    static Err getCurveShifted(const FamilyInstance* instance, const GCurve* curve, Owner<GCurve>& shifted,
                               OffsetYReferenceType::Enum horizontal, OffsetZReferenceType::Enum vertical);
    static Err getCurveZDir(const FamilyInstance* instance, const GCurve* curve, XYZ& direction, bool applyRotation);
    static bool getStructFramSectionSize(const FamilyInstance* instance, double* width, double* height);

    // Between these justifications and the older ones, which lack some: Err_NotExpressible.
    static Err TranslateNewYJust2OldHJust(YJustification::Enum yJust, BeamHJustification::Enum* hJust);
    static Err TranslateNewZJust2OldVJust(ZJustification::Enum zJust, double zOffset, BeamVJustification::Enum* vJust,
                                          double* vJustOffset);
    static void TranslateOldHJust2NewYJust(BeamHJustification::Enum hJust, YJustification::Enum* yJust);
    static void TranslateOldVJust2NewZJust(BeamVJustification::Enum vJust, double vJustOffset,
                                           ZJustification::Enum* zJust, double* zOffset);

    // ---- The insertion curve --------------------------------------------------------------------------------------
    // Brings both stored curves up to date at once, where no regeneration will.
    static Err computeInsertionCurve(FamilyInstance* instance);
    // After the change of a type: if the new one lies otherwise round its origin, the insertion curve is computed
    // again. The old origin, and how far the section reached left and right, and down and up from it.
    static bool checkInsertionLineCalculationNecessity(FamilyInstance* instance, const XYZ& origin, const double dy[],
                                                       const double dz[]);
    // The type may have got another section, after its members had found their place. Then they find it once more.
    static void keepInsertionLineToSection(FamilyInstance* instance);
    static bool hasInsertionCurve(const Element* element);
    static const GCurve* getInsertionCurve(const CurveDriver* driver);  // the driving curve where there is none
    static Err getOrCalcInsertionCurve(const CurveDriver* driver, Owner<GCurve>* curve);
    static Err getInsertionCurveCopy(const GenFamInstCurveDriver* driver, Owner<GCurve>& curve);
    static double getInsertionCurveLength(const GenFamInstCurveDriver* driver);
    static Err getInsertionCurveShifted(const FamilyInstance* instance, Owner<GCurve>& curve,
                                        VCurveShiftDir::Enum vertical, HCurveShiftDir::Enum horizontal);
    static Err getInsertionCurveTangentAtEnd(const GenFamInstCurveDriver* driver, int end, XYZ& tangent, bool unit);
    static Err getInsertionCurveTangentAtControl(const GenFamInstCurveDriver* driver, int control, XYZ& tangent,
                                                 bool unit);
    static Err getInsertionCurveZDir(const FamilyInstance* instance, XYZ& direction, bool applyRotation);

    // What the solid spans: the insertion curve with its set-backs, gaps and extensions. Of columns and footings it is
    // their axis; Err_NotApplicable for other instances.
    static Err computeExtendedInsertionCurve(const FamilyInstance* instance, Owner<GCurve>& curve);
    static Err getExtendedInsertionCurveTangentAtControl(const FamilyInstance* instance, int control, XYZ& tangent);

    // ---- Dividing and mirroring members (FramingSplit.cpp) --------------------------------------------------------
    // Whether a beam or brace can be divided at a point, so that at least the gap remains of it on either side. Gives
    // the raw parameter of the driving curve, and the point on the insertion curve. Outputs may be null.
    static bool canSplit(const FamilyInstance* instance, const XYZ& point, double gap, double* param, XYZ* splitPoint);
    // Both parts meet where the member lay: at the parameter, between those at which its curve began and ended.
    static Err calculateGeomJustificationParamsForSplit(FamilyInstance* instance, FamilyInstance* newInstance,
                                                        double splitParam, const double params[]);
    static Err mirrorJustification(FamilyInstance* instance, bool sideways);  // else upwards

    // ---- The ends of members (FramingEndPicks.cpp) ----------------------------------------------------------------
    // Dragging an end makes the solid longer or shorter, not the line. With an array, the operations that drag only
    // name the atom that would change. They return whether the pick was theirs.
    static bool isBeamEndFacePick(const FamilyInstance* instance, const Pick& pick, int* end);
    static bool isStructFramShapeHandlePick(const FamilyInstance* instance, const Pick& pick, int* end);
    static bool movePickIfApplicable(FamilyInstance* instance, const double moveVec[], const Pick& pick,
                                     Arr<Atom>* atoms);
    static bool rotatePickIfApplicable(FamilyInstance* instance, const GLine* axis, double angle, const Pick& pick,
                                       Arr<Atom>* atoms);
    static Err getJoinedElemsAtEnd(const FamilyInstance* instance, int end, Arr<ElementId>* joinedIds);
    static bool isJoinedAtEnd(const FamilyInstance* instance, ElementId id, int& end);
    // Where another member is attached to this one.
    static Err getAttachmentPoint(const FamilyInstance* instance, const FamInstStructuralAttachment& attachment,
                                  int end, XYZ& point);
    static bool shouldSnapStructFramToCurveElem(const CurveElem* curveElem);

    // ---- Old families (OldFramingFamilies.cpp), which extend their members by formulas of their own ---------------
    static bool isNewTypeStructuralFramingFamily(const Family* family);
    // True when there are two such formulas. Appends the parameters in them, and the value by which each extends
    // nothing.
    static bool findExtensionParamFormulasInFamily(const Family* family, Arr<std::pair<ElementId, double>>* params);
    // How far the solid of the type stays back from the ends of the curve, beyond what is known.
    static bool calculateCutbackOffsets(const FamilyInstance* instance, const double setbacks[],
                                        const double extensions[], double cutbacks[]);

    // ---- Tools ----------------------------------------------------------------------------------------------------
    // A line takes the new ends; any other curve is turned and scaled as a whole.
    static Err moveCurveByEnds(GCurve* curve, const XYZ newEnds[]);
    // Puts the parameters between which a curve is to be bounded in order, those of an arc within one turn.
    static void normalizeCurveBoundParams(const GCurve* curve, double& start, double& end);
    // Rounds the length and the set-back of one end so that they fit together.
    static void roundLengthAndSetback_(double& length, double& setback, double otherSetback, double roundOff);
};
