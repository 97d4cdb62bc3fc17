// Cleans up the joins of concrete members, which merge into one body where they meet. Each end that meets other
// elements has a geometry step for this. This class determines which members take part, and which ends have a step.
#pragma once

#include "Kernova/Curves/CDJoinInfo.h"
#include "Ostrel/Owner.h"
#include "Ostrel/XYZ.h"
#include "TovelDB/Families/FamilyBaseEnumerations.h"

class ADocument;
class CurveLoop;
class Element;
class FamilyInstance;
class GCurve;
class GFilterTestData;
struct Substitution;

struct StructJoinCleanup {
    static bool cleansLikeConcrete(StructuralMaterialType::Enum material);
    // True for walls other than curtain walls, and for concrete members with solids.
    static bool shouldHaveJoinGeometryCleaned(const Element* element);
    // Whether two elements merge where they meet. Bent members then keep their full length.
    static bool areMergedWhereTheyMeet(const Element* member, const Element* other) {
        return shouldHaveJoinGeometryCleaned(member) && shouldHaveJoinGeometryCleaned(other);
    }

    // Whether the end has an AdjustEndGStep; for -1, whether either end has one.
    static bool hasLegacyConcreteJoinGStep(const FamilyInstance* inst, int end);
    // Appends the instance and the elements recorded at its end that cut it or are cut by it; nothing if there are
    // none.
    static void getConcreteCleanupParticipants(const ADocument* doc, const FamilyInstance* inst, int end,
                                               Arr<ElementId>* ids);
    // Called when the joint of an end has changed: adds the step that the joint needs, or removes it
    // (ConcreteJoins.cpp).
    static void updateCleanupGStepsAtEnd(FamilyInstance* inst, int end, bool skipStepOrder);
    // Called when an end has been placed on a column or foundation. `changed` is set, never cleared.
    static void reapplyJoinAtEnd(ADocument* doc, FamilyInstance* carrier, FamilyInstance* member, int end,
                                 bool* changed);
    // Lets `other` cut a member whose end is inside it without being joined to it.
    static void cutUnjoinedEnds(FamilyInstance* member, const FamilyInstance* other, bool* changed);
    static void updateJoinGStepsForSubstitution(FamilyInstance* inst, const Arr<Substitution>* substitutions);
};

// ---- Elements that take part ---------------------------------------------------------------------------------------
bool hasSolidGeometryForJoinCleanup(const FamilyInstance* inst);
bool isConcreteOrWoodForJoinCleanup(const FamilyInstance* inst);
bool isColumnOrFooting(const Element* element);  // by category
// Members from older documents always use AdjustEndGSteps.
bool usesLegacyStructJoinCleanup(const Element* element);
bool isMemberOfQualifyingGroup(const FamilyInstance* inst);  // in a group that keeps the existing steps of its members
// Filters solids as in a coarse 3D view.
GFilterTestData getJoinCleanupFilter();

// ---- Elements that meet at an end -----------------------------------------------------------------------------------

// Whether the end is joined to a wall or to a member of the same material that takes part, or is supported by a column
// or foundation.
bool isJoinedToCleanupPartnerAtEnd(const FamilyInstance* inst, int end);
bool needsConcreteJoinCleanupAtEnd(const FamilyInstance* inst, int end);

// Filters the elements joined at an end. Those that no longer exist are always left out.
struct JoinedElemsFilter {
    bool atOneHeight = false;  // as the element, approximately
    bool overlappingInHeight = false;
    bool coexisting = false;  // exist together with the element, so that it may depend on them
    bool cleanedUp = false;   // take part in the clean-up
};
// `hasDropped` (may be null) is set if an element was left out only because it doesn't take part.
Arr<EndInfo> getFilteredElemsAtControlJoin(const Element* element, int end, const JoinedElemsFilter& filter,
                                           bool* hasDropped = nullptr);
// The elements joined at an end. In a corner of walls the end meets all of them, not just the side of one
// (JoinedEndsMerge.cpp).
Arr<EndInfo> expandWallSideJoins(const FamilyInstance& member, const Arr<EndInfo>& joined, int end);
const EndInfo* findElement(const Arr<EndInfo>& infos, ElementId id);  // null if not found

// Whether both the bounding boxes and the solids of two elements intersect.
bool mayElementsIntersect(const Element* a, const Element* b);
// The direction of the curve at the end, pointing out of the member or into it. False if there is no curve.
bool getCurveDirectionAtEnd(const Element* element, int end, XYZ* direction, bool intoMember);
double getAngleInPlan(const XYZ& a, const XYZ& b);  // the angle between the two, up to half a turn
// Returns the number of loops, or -1 if the curves don't form any.
int makeCurveLoopsFromCurves(const OwnerArr<GCurve>& curves, OwnerArr<CurveLoop>* loops);
