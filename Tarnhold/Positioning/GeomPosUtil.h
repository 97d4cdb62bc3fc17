// Positions beams and braces relative to the line that the user draws. There are three curves, each derived from the
// one before. The driving curve with an offset at each end is the location curve. With the justification applied, it is
// the insertion curve, on which the family's geometry is placed. Extended or cut back at its ends, it covers the length
// of the solid. Members without a positioning cell are placed by their curve driver.
//
// Sections are seen from the start of the member: y points to the left and z up, but offsets to the right are positive.
// Returned curves are new objects. A null element, driver or curve throws an ArgumentNullException.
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
    // The first of each pair only tests the kind of member, the second also whether it has its cell.
    static bool isGeomJustificationEnabledForStructType(const Element* element);
    static bool isGeomJustificationEnabledForElement(const Element* element);
    static bool isParameterizedJoinCutbackEnabledForStructType(const Element* element);
    static bool isParameterizedJoinCutbackEnabledForElement(const Element* element);  // never for concrete
    static bool isLocationCurveOffsettingEnabledForStructType(const Element* element);
    static bool isLocationCurveOffsettingEnabledForElement(const Element* element);

    static bool hasGeomPositioningCell(const Element* element);
    // Null for members that aren't positioned.
    static GeomPositioningCell* getOrAddGeomPositioningCell(FamilyInstance* instance);
    // The atom of a positioning parameter; false for other parameters.
    static bool getParameterValueAtoms(const FamilyInstance* instance, ElementId paramId, Arr<Atom>* atoms);

    // ---- The location curve ---------------------------------------------------------------------------------------
    static const GCurve* getLocationCurve(const CurveDriver* driver);
    static Err computeLocationCurve(const FamilyInstance* instance, Owner<GCurve>& curve);

    // Offsets one end to `point`. With `refElemId`, the end keeps its position relative to that element.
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
    // Moves one end of the driving curve itself, and clears its offset.
    static Err setGeomCurveEnd(FamilyInstance* instance, int end, const XYZ& point);

    // ---- Justification --------------------------------------------------------------------------------------------
    // The distance of the insertion curve to the right of and above the location curve at each end. `fromFamilyZero`:
    // place the zero point of the type's coordinates on the insertion curve, not its origin.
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

    // Convert between these justifications and the older ones. Err_NotExpressible if there is no equivalent.
    static Err TranslateNewYJust2OldHJust(YJustification::Enum yJust, BeamHJustification::Enum* hJust);
    static Err TranslateNewZJust2OldVJust(ZJustification::Enum zJust, double zOffset, BeamVJustification::Enum* vJust,
                                          double* vJustOffset);
    static void TranslateOldHJust2NewYJust(BeamHJustification::Enum hJust, YJustification::Enum* yJust);
    static void TranslateOldVJust2NewZJust(BeamVJustification::Enum vJust, double vJustOffset,
                                           ZJustification::Enum* zJust, double* zOffset);

    // ---- The insertion curve --------------------------------------------------------------------------------------
    // Updates both stored curves immediately, for use where there is no regeneration.
    static Err computeInsertionCurve(FamilyInstance* instance);
    // Called after a type change. Recomputes the insertion curve if the new section has a different position relative
    // to its origin. `origin`, `dy` and `dz` describe the old one: how far it extended to the left and right, and down
    // and up.
    static bool checkInsertionLineCalculationNecessity(FamilyInstance* instance, const XYZ& origin, const double dy[],
                                                       const double dz[]);
    // Called when the type's section may have changed after its members were positioned. Positions the member again.
    static void keepInsertionLineToSection(FamilyInstance* instance);
    static bool hasInsertionCurve(const Element* element);
    static const GCurve* getInsertionCurve(const CurveDriver* driver);  // the driving curve if there is none
    static Err getOrCalcInsertionCurve(const CurveDriver* driver, Owner<GCurve>* curve);
    static Err getInsertionCurveCopy(const GenFamInstCurveDriver* driver, Owner<GCurve>& curve);
    static double getInsertionCurveLength(const GenFamInstCurveDriver* driver);
    static Err getInsertionCurveShifted(const FamilyInstance* instance, Owner<GCurve>& curve,
                                        VCurveShiftDir::Enum vertical, HCurveShiftDir::Enum horizontal);
    static Err getInsertionCurveTangentAtEnd(const GenFamInstCurveDriver* driver, int end, XYZ& tangent, bool unit);
    static Err getInsertionCurveTangentAtControl(const GenFamInstCurveDriver* driver, int control, XYZ& tangent,
                                                 bool unit);
    static Err getInsertionCurveZDir(const FamilyInstance* instance, XYZ& direction, bool applyRotation);

    // The length covered by the solid: the insertion curve with its set-backs, gaps and extensions. For columns and
    // footings this is their axis. Err_NotApplicable for other instances.
    static Err computeExtendedInsertionCurve(const FamilyInstance* instance, Owner<GCurve>& curve);
    static Err getExtendedInsertionCurveTangentAtControl(const FamilyInstance* instance, int control, XYZ& tangent);

    // ---- Splitting and mirroring members (FramingSplit.cpp) -------------------------------------------------------
    // Whether a beam or brace can be split at a point, leaving at least `gap` on either side. Returns the raw parameter
    // on the driving curve and the point on the insertion curve; both may be null.
    static bool canSplit(const FamilyInstance* instance, const XYZ& point, double gap, double* param, XYZ* splitPoint);
    // Positions both parts so that they meet where the member was. `splitParam` is the parameter of the split, `params`
    // the former end parameters of the curve.
    static Err calculateGeomJustificationParamsForSplit(FamilyInstance* instance, FamilyInstance* newInstance,
                                                        double splitParam, const double params[]);
    static Err mirrorJustification(FamilyInstance* instance, bool sideways);  // otherwise vertically

    // ---- The ends of members (FramingEndPicks.cpp) ----------------------------------------------------------------
    // Dragging an end lengthens or shortens the solid, not the line. If `atoms` isn't null, the operations only list
    // the atom that would change. They return whether the pick was a valid end or handle.
    static bool isBeamEndFacePick(const FamilyInstance* instance, const Pick& pick, int* end);
    static bool isStructFramShapeHandlePick(const FamilyInstance* instance, const Pick& pick, int* end);
    static bool movePickIfApplicable(FamilyInstance* instance, const double moveVec[], const Pick& pick,
                                     Arr<Atom>* atoms);
    static bool rotatePickIfApplicable(FamilyInstance* instance, const GLine* axis, double angle, const Pick& pick,
                                       Arr<Atom>* atoms);
    static Err getJoinedElemsAtEnd(const FamilyInstance* instance, int end, Arr<ElementId>* joinedIds);
    static bool isJoinedAtEnd(const FamilyInstance* instance, ElementId id, int& end);
    // The point where another member is attached to this one.
    static Err getAttachmentPoint(const FamilyInstance* instance, const FamInstStructuralAttachment& attachment,
                                  int end, XYZ& point);
    static bool shouldSnapStructFramToCurveElem(const CurveElem* curveElem);

    // ---- Old families (OldFramingFamilies.cpp), which extend their members with their own formulas ----------------
    static bool isNewTypeStructuralFramingFamily(const Family* family);
    // True if there are two such formulas. Appends the parameters used in them, each with the value that means no
    // extension.
    static bool findExtensionParamFormulasInFamily(const Family* family, Arr<std::pair<ElementId, double>>* params);
    // How far the solid of the type is set back from the ends of the curve, apart from the known set-backs and
    // extensions.
    static bool calculateCutbackOffsets(const FamilyInstance* instance, const double setbacks[],
                                        const double extensions[], double cutbacks[]);

    // ---- Helpers --------------------------------------------------------------------------------------------------
    // Replaces the ends of a line; any other curve is rotated and scaled as a whole.
    static Err moveCurveByEnds(GCurve* curve, const XYZ newEnds[]);
    // Sorts the two parameters that a curve is going to be bounded by, and limits those of an arc to one turn.
    static void normalizeCurveBoundParams(const GCurve* curve, double& start, double& end);
    // Rounds the length and the set-back at one end so that they match.
    static void roundLengthAndSetback_(double& length, double& setback, double otherSetback, double roundOff);
};
