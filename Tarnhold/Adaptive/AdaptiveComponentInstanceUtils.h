// Instances that are placed by adaptive points. Functions ending in "InHouse" also return the base point of families
// without placement points.
#pragma once

#include "Ostrel/Arr.h"
#include "Ostrel/ElementId.h"
#include "Ostrel/Err.h"

// Forward declarations suffice here, as these types appear only as pointers and references.
class ADocument;
class FamilyInstance;
class FamilySymbol;
class PointElement;
class Trf;

// Has no state of its own. The public functions and the private ones with a trailing underscore
// form pairs with equal parameters; the work is done in the private ones, which call the public
// ones when they need each other's results.
class AdaptiveComponentInstanceUtils {
public:
    // Looks at the instance's first family reference, not at its type. The flip functions depend
    // on that reference.
    static bool isAdaptiveComponentInstance(const FamilyInstance* famInst);
    // Looks at the type only, so it can differ from the test above; canInstanceBeFlipped requires
    // both.
    static bool hasAdaptiveFamilySymbol(const FamilyInstance* famInst);
    static bool isAdaptiveFamilySymbol(const FamilySymbol* famSymb);

    // The points start at their positions in the family and are unhosted; the caller moves them.
    static Err createAdaptiveComponentInstance(ADocument* doc, const FamilySymbol* famSymb, FamilyInstance** famInst);
    // For callers that regenerate the document themselves, for instance after creating several
    // instances.
    static Err createAdaptiveComponentInstance_noRegen(ADocument* doc, const FamilySymbol* famSymb,
                                                       FamilyInstance** famInst);

    // The number is -1 if it could not be determined.
    static Err getNumberOfPlacementPoints(const FamilyInstance* famInst, int* number);
    static Err getNumberOfShapeHandlePoints(const FamilyInstance* famInst, int* number);
    // In the family's own order. As with the other lists, the result is written only on success,
    // so an earlier content of the array survives a failure.
    static Err getInstancePointElementRefIdsInHouse(const FamilyInstance* famInst, Arr<ElementId>* refIds);
    static Err getInstancePointElementRefIds(const FamilyInstance* famInst, Arr<ElementId>* refIds);
    // Ordered by placement number. For a family without placement points, it holds just the base
    // point.
    static Err getInstancePlacementPointElementRefIdsInHouse(const FamilyInstance* famInst, Arr<ElementId>* refIds);
    // An empty list with success means that the family has no placement points; it is not an
    // error.
    static Err getInstancePlacementPointElementRefIds(const FamilyInstance* famInst, Arr<ElementId>* refIds);
    static Err getInstanceShapeHandlePointElementRefIds(const FamilyInstance* famInst, Arr<ElementId>* refIds);
    // A single id that is kept separately from the lists above.
    static Err getInstanceCSysPointElementRefId(const FamilyInstance* famInst, ElementId* refId);
    // Null if there are several points or the lookup fails. The base point counts.
    static PointElement* getAdaptivePlacementPointIfOnlyOne(const FamilyInstance* famInst);

    static bool canInstanceBeFlipped(const FamilyInstance* famInst);
    // Only for adaptive instances; canInstanceBeFlipped tells whether flipping is possible at all.
    static bool isInstanceFlipped(const FamilyInstance* famInst);
    static Err setInstanceFlipped(FamilyInstance* famInst, bool flipped);
    // With `unhost`, the points are detached from their hosts.
    static Err moveAdaptiveComponentInstance(FamilyInstance* famInst, const Trf& trf, bool unhost);

private:
    // The private versions expect a suitable instance. This one also accepts null and answers
    // false.
    static bool isAdaptiveComponentInstance_(const FamilyInstance* famInst);
    static bool hasAdaptiveFamilySymbol_(const FamilyInstance* famInst);
    static bool isAdaptiveFamilySymbol_(const FamilySymbol* famSymb);
    static Err createAdaptiveComponentInstance_(ADocument* doc, const FamilySymbol* famSymb, FamilyInstance** famInst);
    static Err createAdaptiveComponentInstance_noRegen_(ADocument* doc, const FamilySymbol* famSymb,
                                                        FamilyInstance** famInst);
    static Err getNumberOfPlacementPoints_(const FamilyInstance* famInst, int* number);
    static Err getNumberOfShapeHandlePoints_(const FamilyInstance* famInst, int* number);
    static Err getInstancePointElementRefIdsInHouse_(const FamilyInstance* famInst, Arr<ElementId>* refIds);
    static Err getInstancePointElementRefIds_(const FamilyInstance* famInst, Arr<ElementId>* refIds);
    static Err getInstancePlacementPointElementRefIdsInHouse_(const FamilyInstance* famInst, Arr<ElementId>* refIds);
    static Err getInstancePlacementPointElementRefIds_(const FamilyInstance* famInst, Arr<ElementId>* refIds);
    static Err getInstanceShapeHandlePointElementRefIds_(const FamilyInstance* famInst, Arr<ElementId>* refIds);
    static Err getInstanceCSysPointElementRefId_(const FamilyInstance* famInst, ElementId* refId);
    static PointElement* getAdaptivePlacementPointIfOnlyOne_(const FamilyInstance* famInst);
    static bool canInstanceBeFlipped_(const FamilyInstance* famInst);
    static bool isInstanceFlipped_(const FamilyInstance* famInst);
    static Err setInstanceFlipped_(FamilyInstance* famInst, bool flipped);
    // Returns Err_NotApplicable for an instance that is held in place, which callers can tell from
    // a real failure.
    static Err moveAdaptiveComponentInstance_(FamilyInstance* famInst, const Trf& trf, bool unhost);
};
