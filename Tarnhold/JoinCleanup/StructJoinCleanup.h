// Where concrete members meet they become one body: their joins are cleaned up, by a geometry step for each end that
// meets others. This says which members take part, and which ends have a step.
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
    // Walls other than curtain walls, and concrete members with a solid.
    static bool shouldHaveJoinGeometryCleaned(const Element* element);
    // Whether two that meet run into each other. Bent members keep their whole length then.
    static bool growTogether(const Element* member, const Element* other) {
        return shouldHaveJoinGeometryCleaned(member) && shouldHaveJoinGeometryCleaned(other);
    }

    // Whether the end has an AdjustEndGStep; -1: whether one of both has.
    static bool hasLegacyConcreteJoinGStep(const FamilyInstance* inst, int end);
    // Appends the instance and those recorded at its end that cut it or are cut by it; nothing when there are none.
    static void getConcreteCleanupParticipants(const ADocument* doc, const FamilyInstance* inst, int end,
                                               Arr<ElementId>* ids);
    // After the joint of an end has changed: the end gets the step that its joint needs, or loses it
    // (ConcreteJoins.cpp).
    static void updateCleanupGStepsAtEnd(FamilyInstance* inst, int end, bool skipStepOrder);
    // After an end has come to rest on a column or foundation. `changed` is set, never cleared.
    static void reapplyJoinAtEnd(ADocument* doc, FamilyInstance* carrier, FamilyInstance* member, int end,
                                 bool* changed);
    // The other takes its room out of a member whose end lies in it without being joined to it.
    static void cutWhereEndsLieWithin(FamilyInstance* member, const FamilyInstance* other, bool* changed);
    static void updateJoinGStepsForSubstitution(FamilyInstance* inst, const Arr<Substitution>* substitutions);
};

// ---- Who takes part ------------------------------------------------------------------------------------------------
bool hasSolidGeometryForJoinCleanup(const FamilyInstance* inst);
bool isConcreteOrWoodForJoinCleanup(const FamilyInstance* inst);
bool isColumnOrFooting(const Element* element);  // by its category
// Members from older documents: they always get an AdjustEndGStep.
bool usesLegacyStructJoinCleanup(const Element* element);
bool isMemberOfQualifyingGroup(const FamilyInstance* inst);  // a group that keeps the steps that its members have
// What the solids are looked for with: those of a coarse 3D view.
GFilterTestData getJoinCleanupFilter();

// ---- Who meets at an end --------------------------------------------------------------------------------------------

// Whether the end is joined to a wall or to a member of the same material that takes part, or rests on a column or
// foundation.
bool isJoinedToCleanupPartnerAtEnd(const FamilyInstance* inst, int end);
bool needsConcreteJoinCleanupAtEnd(const FamilyInstance* inst, int end);

// Of those who are joined at an end, all that are still there and pass what is asked for.
struct JoinedElemsFilter {
    bool atOneHeight = false;  // as the element, or almost
    bool overlappingInHeight = false;
    bool coexisting = false;  // with it, so that it may rely on them
    bool cleanedUp = false;   // takes part
};
// `hasDropped`, which may be null: somebody went only as he does not take part.
Arr<EndInfo> getFilteredElemsAtControlJoin(const Element* element, int end, const JoinedElemsFilter& filter,
                                           bool* hasDropped = nullptr);
// Those who are joined at an end. In the corner of walls it meets all of them, not only the side of one
// (JoinedEndsMerge.cpp).
Arr<EndInfo> expandWallSideJoins(const FamilyInstance& member, const Arr<EndInfo>& joined, int end);
const EndInfo* findElement(const Arr<EndInfo>& infos, ElementId id);  // null when it is not there

// Whether the boxes and solids of two have a place in common.
bool mayElementsIntersect(const Element* a, const Element* b);
// Along the curve at the end, out of the member or into it. False: there is no curve.
bool getCurveDirectionAtEnd(const Element* element, int end, XYZ* direction, bool intoMember);
double getAngleInPlan(const XYZ& a, const XYZ& b);  // by which one turns away from the other, up to half a turn
// How many there are; -1 when the curves make none.
int makeCurveLoopsFromCurves(const OwnerArr<GCurve>& curves, OwnerArr<CurveLoop>* loops);
