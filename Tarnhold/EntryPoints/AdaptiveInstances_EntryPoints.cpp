// Public operations on adaptive instances: they check their arguments and call the implementation.
#include "Adaptive/AdaptiveComponentInstanceUtils.h"
#include "Instances/FamilyInstance.h"
#include "Kernova/Datums/PointElement.h"
#include "Ostrel/EntryPoint.h"
#include "Ostrel/Validation.h"
#include "TovelDB/Document/DocumentValidation.h"
#include "Types/FamilySymbol.h"

using Utils = AdaptiveComponentInstanceUtils;

// Declares the local constant ep for one operation. The checks in this source are given explicit
// line numbers in place of __LINE__, so the numbers they report don't change when lines are added
// or removed here.
#define A_ENTRY(signature) \
    static constexpr EntryPoint ep { "gensrc\\AdaptiveComponentInstanceUtils.gen", signature }

namespace {

// `line` is the line number reported for the operation's first check; the others count from there.
void checkAdaptive(const EntryPoint& ep, int line, const FamilyInstance* famInst) {
    // Two separate tests, one on the instance and one on its symbol, reported at line and line +
    // 2: isInstanceFlipped passes 427 and gets 427 and 429. Both conditions are entry points that
    // test famInst for null themselves. The caller must therefore run its own null test first, so
    // that a null is reported under its own signature and number.
    ep.check<ArgumentException>(line, Utils::isAdaptiveComponentInstance(famInst), "famInst",
                                "The FamilyInstance famInst is not an Adaptive Family Instance.");
    ep.check<ArgumentException>(line + 2, Utils::hasAdaptiveFamilySymbol(famInst), "famInst",
                                "The FamilyInstance famInst does not have an Adaptive Family Symbol.");
}

// The three pointers are tested before the conditions that use them. The offsets aren't even,
// because there is a wider gap between the null tests and the rest: from 126 the numbers are 126,
// 128, 130, 133 and 135, and from 164 they are 164, 166, 168, 171 and 173. A check added here
// needs an offset that fits both callers.
void checkCreation(const EntryPoint& ep, int line, const ADocument* doc, const FamilySymbol* famSymb,
                   FamilyInstance** famInst) {
    ep.notNull(line, doc, "doc");
    ep.notNull(line + 2, famSymb, "famSymb");
    ep.notNull(line + 4, famInst, "famInst");
    // The symbol must be in the very document that gets the instance. This comes before the
    // adaptive test, so an adaptive symbol from another document is reported as not found.
    ep.check<ArgumentException>(line + 7, DocumentValidation::documentContainsElement(doc, famSymb), "famSymb",
                                "The element famSymb was not found in the given document.");
    ep.check<ArgumentException>(line + 9, Utils::isAdaptiveFamilySymbol(famSymb), "famSymb",
                                "The Symbol famSymb is not an Adaptive Family Symbol.");
}

}  // namespace

// ---- Queries and flips ---------------------------------------------------------------------------------------------

bool Utils::isAdaptiveComponentInstance(const FamilyInstance* famInst) {
    A_ENTRY("bool __cdecl AdaptiveComponentInstanceUtils::isAdaptiveComponentInstance(const class FamilyInstance *)");
    // checkAdaptive uses this operation and the next as conditions, so they test only for null.
    // Calling checkAdaptive from either would recurse.
    ep.notNull(92, famInst, "famInst");
    return ep.translate([&] { return isAdaptiveComponentInstance_(famInst); });
}

bool Utils::hasAdaptiveFamilySymbol(const FamilyInstance* famInst) {
    A_ENTRY("bool __cdecl AdaptiveComponentInstanceUtils::hasAdaptiveFamilySymbol(const class FamilyInstance *)");
    ep.notNull(66, famInst, "famInst");
    return ep.translate([&] { return hasAdaptiveFamilySymbol_(famInst); });
}

bool Utils::isAdaptiveFamilySymbol(const FamilySymbol* famSymb) {
    A_ENTRY("bool __cdecl AdaptiveComponentInstanceUtils::isAdaptiveFamilySymbol(const class FamilySymbol *)");
    // Plays the same part for checkCreation, which has already tested famSymb for null when it
    // gets here.
    ep.notNull(40, famSymb, "famSymb");
    return ep.translate([&] { return isAdaptiveFamilySymbol_(famSymb); });
}

bool Utils::canInstanceBeFlipped(const FamilyInstance* famInst) {
    A_ENTRY("bool __cdecl AdaptiveComponentInstanceUtils::canInstanceBeFlipped(const class FamilyInstance *)");
    ep.notNull(118, famInst, "famInst");
    // Answers for any instance that isn't null, without asking whether it is adaptive. The
    // implementation is called directly, without ep.translate.
    return canInstanceBeFlipped_(famInst);
}

bool Utils::isInstanceFlipped(const FamilyInstance* famInst) {
    A_ENTRY("bool __cdecl AdaptiveComponentInstanceUtils::isInstanceFlipped(const class FamilyInstance *)");
    ep.notNull(424, famInst, "famInst");
    // An instance that isn't adaptive is an error here and doesn't count as unflipped.
    checkAdaptive(ep, 427, famInst);
    return ep.translate([&] { return isInstanceFlipped_(famInst); });
}

Err Utils::setInstanceFlipped(FamilyInstance* famInst, bool flipped) {
    A_ENTRY("enum Err __cdecl AdaptiveComponentInstanceUtils::setInstanceFlipped(class FamilyInstance *,bool)");
    ep.notNull(455, famInst, "famInst");
    checkAdaptive(ep, 458, famInst);
    // Comes after checkAdaptive, so this message is kept for adaptive instances that can't be
    // flipped. The numbers run 455, 458, 460, 462. The test applies whatever the value of flipped
    // is, so clearing the flip needs an instance that can be flipped just as setting it does.
    ep.check<ArgumentException>(462, canInstanceBeFlipped(famInst), "famInst",
                                "The FamilyInstance famInst cannot be flipped or unflipped.");
    return ep.translate([&] { return setInstanceFlipped_(famInst, flipped); });
}

// ---- Creating and moving -------------------------------------------------------------------------------------------

Err Utils::createAdaptiveComponentInstance(ADocument* doc, const FamilySymbol* famSymb, FamilyInstance** famInst) {
    A_ENTRY(
        "enum Err __cdecl AdaptiveComponentInstanceUtils::createAdaptiveComponentInstance(class ADocument *,"
        "const class FamilySymbol *,class FamilyInstance **)");
    // The result is set to null only after this call, since famInst may be dereferenced only once
    // it has passed its null test. If the implementation fails without writing it, the caller gets
    // null and not an old pointer.
    checkCreation(ep, 126, doc, famSymb, famInst);
    *famInst = nullptr;
    return ep.translate([&] { return createAdaptiveComponentInstance_(doc, famSymb, famInst); });
}

Err Utils::createAdaptiveComponentInstance_noRegen(ADocument* doc, const FamilySymbol* famSymb,
                                                   FamilyInstance** famInst) {
    A_ENTRY(
        "enum Err __cdecl AdaptiveComponentInstanceUtils::createAdaptiveComponentInstance_noRegen(class ADocument *,"
        "const class FamilySymbol *,class FamilyInstance **)");
    checkCreation(ep, 164, doc, famSymb, famInst);
    *famInst = nullptr;
    // Same checks and same null result as createAdaptiveComponentInstance, but another
    // implementation, called without ep.translate.
    return createAdaptiveComponentInstance_noRegen_(doc, famSymb, famInst);
}

Err Utils::moveAdaptiveComponentInstance(FamilyInstance* famInst, const Trf& trf, bool unhost) {
    A_ENTRY(
        "enum Err __cdecl AdaptiveComponentInstanceUtils::moveAdaptiveComponentInstance(class FamilyInstance *,"
        "const class Trf &,bool)");
    ep.notNull(184, famInst, "famInst");
    // A rigid body transformation keeps distances, so one that scales is refused. This check
    // raises ArgumentsInconsistentException, where the others in this source raise
    // ArgumentException. unhost is passed on as it is.
    ep.check<ArgumentsInconsistentException>(187, TrfValidation::isRigidBodyTransformation_(trf), "trf",
                                             "trf is not a rigid body transformation.");
    return ep.translate([&] { return moveAdaptiveComponentInstance_(famInst, trf, unhost); });
}

// ---- Points --------------------------------------------------------------------------------------------------------

Err Utils::getNumberOfPlacementPoints(const FamilyInstance* famInst, int* number) {
    A_ENTRY(
        "enum Err __cdecl AdaptiveComponentInstanceUtils::getNumberOfPlacementPoints(const class FamilyInstance *,int "
        "*)");
    ep.notNull(213, famInst, "famInst");
    ep.notNull(215, number, "number");
    // Called with 218, so the four checks report 213, 215, 218 and 220. The count is set to 0 only
    // afterwards, when number is known not to be null.
    checkAdaptive(ep, 218, famInst);
    *number = 0;
    return getNumberOfPlacementPoints_(famInst, number);
}

Err Utils::getNumberOfShapeHandlePoints(const FamilyInstance* famInst, int* number) {
    A_ENTRY(
        "enum Err __cdecl AdaptiveComponentInstanceUtils::getNumberOfShapeHandlePoints(const class FamilyInstance "
        "*,int *)");
    ep.notNull(231, famInst, "famInst");
    ep.notNull(233, number, "number");
    checkAdaptive(ep, 236, famInst);
    *number = 0;
    // Like the placement count above, this calls its implementation directly, without
    // ep.translate.
    return getNumberOfShapeHandlePoints_(famInst, number);
}

Err Utils::getInstancePointElementRefIdsInHouse(const FamilyInstance* famInst, Arr<ElementId>* refIds) {
    A_ENTRY(
        "enum Err __cdecl AdaptiveComponentInstanceUtils::getInstancePointElementRefIdsInHouse("
        "const class FamilyInstance *,class Arr<class ElementId> *)");
    ep.notNull(249, famInst, "famInst");
    ep.notNull(251, refIds, "refIds");
    checkAdaptive(ep, 254, famInst);
    // The array is emptied, not appended to, so ids from an earlier call don't mix with the new
    // ones. It happens after the checks, when refIds is known not to be null. The other operations
    // that fill refIds do the same.
    refIds->clear();
    return getInstancePointElementRefIdsInHouse_(famInst, refIds);
}

Err Utils::getInstancePointElementRefIds(const FamilyInstance* famInst, Arr<ElementId>* refIds) {
    A_ENTRY(
        "enum Err __cdecl AdaptiveComponentInstanceUtils::getInstancePointElementRefIds("
        "const class FamilyInstance *,class Arr<class ElementId> *)");
    ep.notNull(267, famInst, "famInst");
    ep.notNull(269, refIds, "refIds");
    checkAdaptive(ep, 272, famInst);
    refIds->clear();
    // Differs from the InHouse operation above in going through ep.translate and in calling its
    // own implementation. The placement point pair below is split in the same way.
    return ep.translate([&] { return getInstancePointElementRefIds_(famInst, refIds); });
}

Err Utils::getInstancePlacementPointElementRefIdsInHouse(const FamilyInstance* famInst, Arr<ElementId>* refIds) {
    A_ENTRY(
        "enum Err __cdecl AdaptiveComponentInstanceUtils::getInstancePlacementPointElementRefIdsInHouse("
        "const class FamilyInstance *,class Arr<class ElementId> *)");
    ep.notNull(303, famInst, "famInst");
    ep.notNull(305, refIds, "refIds");
    checkAdaptive(ep, 308, famInst);
    refIds->clear();
    return getInstancePlacementPointElementRefIdsInHouse_(famInst, refIds);
}

Err Utils::getInstancePlacementPointElementRefIds(const FamilyInstance* famInst, Arr<ElementId>* refIds) {
    A_ENTRY(
        "enum Err __cdecl AdaptiveComponentInstanceUtils::getInstancePlacementPointElementRefIds("
        "const class FamilyInstance *,class Arr<class ElementId> *)");
    ep.notNull(334, famInst, "famInst");
    ep.notNull(336, refIds, "refIds");
    checkAdaptive(ep, 339, famInst);
    refIds->clear();
    return ep.translate([&] { return getInstancePlacementPointElementRefIds_(famInst, refIds); });
}

Err Utils::getInstanceShapeHandlePointElementRefIds(const FamilyInstance* famInst, Arr<ElementId>* refIds) {
    A_ENTRY(
        "enum Err __cdecl AdaptiveComponentInstanceUtils::getInstanceShapeHandlePointElementRefIds("
        "const class FamilyInstance *,class Arr<class ElementId> *)");
    ep.notNull(370, famInst, "famInst");
    ep.notNull(372, refIds, "refIds");
    checkAdaptive(ep, 375, famInst);
    refIds->clear();
    // Shape handle points have only this translated form, with no InHouse counterpart in this
    // source.
    return ep.translate([&] { return getInstanceShapeHandlePointElementRefIds_(famInst, refIds); });
}

Err Utils::getInstanceCSysPointElementRefId(const FamilyInstance* famInst, ElementId* refId) {
    A_ENTRY(
        "enum Err __cdecl AdaptiveComponentInstanceUtils::getInstanceCSysPointElementRefId("
        "const class FamilyInstance *,class ElementId *)");
    ep.notNull(406, famInst, "famInst");
    ep.notNull(408, refId, "refId");
    // The id is reset to its default first, so an implementation that fails without writing it
    // leaves no old id with the caller.
    checkAdaptive(ep, 411, famInst);
    *refId = ElementId();
    return getInstanceCSysPointElementRefId_(famInst, refId);
}

PointElement* Utils::getAdaptivePlacementPointIfOnlyOne(const FamilyInstance* famInst) {
    A_ENTRY(
        "class PointElement *__cdecl AdaptiveComponentInstanceUtils::getAdaptivePlacementPointIfOnlyOne("
        "const class FamilyInstance *)");
    ep.notNull(321, famInst, "famInst");
    checkAdaptive(ep, 324, famInst);
    // Returns the point itself and no Err, so the pointer is all the caller has to judge the
    // result by. The implementation is called without ep.translate.
    return getAdaptivePlacementPointIfOnlyOne_(famInst);
}
