// Queries on families, types and instances for other modules, through the module's interface object. For null and other
// kinds of elements, the answer is no.
#define A_SOURCE "Elem\\FamilyUtil"
#include "Authoring/LoadedTypes.h"
#include "Family/Family.h"
#include "Hosting/InsertHostFaces.h"
#include "Instances/ElementKinds.h"
#include "Instances/FamilyInstance.h"
#include "Instances/InstanceKinds.h"
#include "Kernova/Instances/CopyGeomToInstGStep.h"
#include "Kernova/KernovaKinds.h"
#include "Module/DLLAccess_TarnholdImpl.h"
#include "Ostrel/DbgWarn.h"
#include "Ostrel/IsOneOf.h"
#include "Placement/SnapReferences.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Document/ElemRecAccess.h"
#include "TovelDB/Families/FamilySurrogateBase.h"
#include "TovelDB/Parameters/FamilyTypeTable.h"
#include "TovelDB/Search/FilteredElementCollector.h"
#include "Types/FamilySymbol.h"
#include "Types/TypeLists.h"
#include "Wallix/HostObj.h"

using Access = DLLAccess_TarnholdImpl;

// ---- Lists of types ---------------------------------------------------------------------------------------------

void Access::getProfileFamSymbolIds(const ADocument* doc, bool singleLoopOnly, int usage, Arr<ElementId>* ids,
                                    Arr<AString>* texts) {
    ::getProfileFamSymbolIds(doc, singleLoopOnly, static_cast<ProfileFamilyUsage::Enum>(usage), ids, texts);
}
void Access::getAllFamSymsOfType(const ADocument* doc, Arr<ElementId>* ids, ElementId categoryId, bool withSlaves) {
    ::getAllFamSymsOfType(doc, ids, categoryId, withSlaves);
}
void Access::getAllFamSymsOfCurtainStaffType(const ADocument* doc, Arr<ElementId>* ids, int kind, bool withSlaves) {
    ::getAllFamSymsOfCurtainStaffType(doc, ids, kind, withSlaves);
}
// The leading :: in the body matters here and in the other forwarders whose member has the same
// name as the free function: inside a member, the plain name would find the member first and make
// it call itself.
AString Access::getCategoryName(const ADocument* doc, ElementId categoryId) {
    return ::getCategoryName(doc, categoryId);
}
void Access::getUpdatedFamilyTypeTable(const ADocument* doc, ElementId familyId, Owner<FamilyTypeTable>* table,
                                       Arr<ElementId>* typeIds) {
    ::getUpdatedFamilyTypeTable(doc, familyId, table, typeIds);
}

// ---- Elements by kind -------------------------------------------------------------------------------------------

namespace {

// Gives NonStructural for null and for anything that isn't a FamilyInstance, so the beam, brace
// and column tests below can compare the result directly without a null check of their own.
StructuralType::Enum getStructuralType(const Element* element) {
    const auto* instance = asKindOf<const FamilyInstance>(element);
    return instance ? instance->getStructType() : StructuralType::NonStructural;
}

// Reads the computed symbol, which is not the same call as the getMasterFamilySymbol used by
// getMasterSymbolBBox. The result is null for other elements, and callers also treat an instance
// without a computed symbol as having no type.
const FamilySymbol* getComputedType(const Element* element) {
    const auto* instance = asKindOf<const FamilyInstance>(element);
    return instance ? instance->getComputedSymbol() : nullptr;
}

}  // namespace

bool Access::isFamilyInstanceOfCategory(const Element* element, ElementId categoryId) {
    return isInstanceOfCategory(element, categoryId);
}

bool Access::isFamilyLikeElement(const Element* element) {
    // Elements in these categories count as family-like whatever their class is. The list is
    // consulted only after the four class tests have failed.
    static constexpr ElementId categories[] = {OST_Stairs,
                                               OST_StairsRailing,
                                               OST_Ramps,
                                               OST_Mass,
                                               OST_FabricationDuctwork,
                                               OST_FabricationPipework,
                                               OST_FabricationContainment,
                                               OST_FabricationHangers};
    // This check can't be left to the casts: if all four of them fail, the last operand calls
    // getCategoryId on the element, which would dereference null.
    if (!element)
        return false;
    return asKindOf<const FamilyInstance>(element) || asKindOf<const FamilySymbol>(element) ||
           asKindOf<const DirectShape>(element) || asKindOf<const DirectShapeType>(element) ||
           isOneOf(element->getCategoryId(), categories);
}

// Asks the record itself about its class, so this function never fetches the element. Besides
// instances, types and families it accepts family surrogates, which isFamilyLikeElement doesn't
// test for. A new kind needs only another entry in the list.
bool Access::isFamilyDatabaseElementRec(const ElemRecAccess& element) {
    for (const ARuntimeClass* kind : {FamilyInstance::s_GetARunTimeClass(), FamilySymbol::s_GetARunTimeClass(),
                                      Family::s_GetARunTimeClass(), FamilySurrogateBase::s_GetARunTimeClass()})
        if (element.isElementKindOf(kind))
            return true;
    return false;
}

bool Access::isCurtainPanel(const Element* element) { return ::isCurtainPanel(element); }
bool Access::isArrayableElement(const Element* element) { return ::isArrayableElement(element); }

// True only when a family was found and reports that autojoin is off. A missing instance, type or
// family also gives false, so false doesn't prove that autojoin is on.
bool Access::isAutojoinDisabled(const Element* element) {
    const FamilySymbol* type = getComputedType(element);
    const FamilyBase* family = type ? type->getSymbolFamilyBase() : nullptr;
    return family && !family->isCouldAutojoinOn();
}

// Stops at the first match. An instance whose structural type is something other than these three
// gives false, just like an element that isn't an instance.
bool Access::isBeamBraceOrColumn(const Element* element) {
    return isStructuralBeam(element) || isStructuralBrace(element) || isStructuralColumn(element);
}
bool Access::isStructuralBeam(const Element* element) { return getStructuralType(element) == StructuralType::Beam; }
bool Access::isStructuralBrace(const Element* element) { return getStructuralType(element) == StructuralType::Brace; }
bool Access::isStructuralColumn(const Element* element) { return getStructuralType(element) == StructuralType::Column; }

// Broader than isStructuralBeam: the category must be structural framing, but any structural type
// except Brace passes. A framing instance marked NonStructural is therefore accepted here if it
// isn't a joist system beam, while isStructuralBeam rejects it.
bool Access::isBeamOutsideJoistSystem(const Element* element) {
    const auto* instance = asKindOf<const FamilyInstance>(element);
    return instance && instance->getCategoryId() == OST_StructuralFraming &&
           instance->getStructType() != StructuralType::Brace && !instance->isJoistSystemBeam();
}

// Tests the host type declared by the family type, not the element that the instance is actually
// placed on. Without a type the host stays None, which matches neither value.
bool Access::isFloorOrTwoLevelHostedInstance(const Element* element) {
    const FamilySymbol* type = getComputedType(element);
    const FamHost::FamilyHosts host = type ? type->getFamilyHostType() : FamHost::None;
    return host == FamHost::Level || host == FamHost::Floor;
}

bool Access::isInstanceVirtualFlagSet(const Element* element) { return isCurveDrivenFamilyInstanceArch(element); }
void Access::touchInstanceIfFlagged(Element* element) { markCurveDrivenFamilyInstanceAtomArch(element); }
bool Access::callColumnSymbolHook(const Element*, int) { return false; }

// False has two meanings: the element is an instance that has the step, or it isn't an instance at
// all. Callers that need to tell these apart must test the class themselves.
bool Access::lacksCopyGeomToInstStep(const Element* element) {
    return asKindOf<const FamilyInstance>(element) && !CopyGeomToInstGStep::getCopyStep(element);
}

// ---- Geometry and references ------------------------------------------------------------------------------------

int Access::getRefFaceOfInstance(const Element* instance, const Face** face, int index, const Face** secondFace,
                                 int secondIndex) {
    // The result is the number of outputs written. With no type or no face pointer it is 0, and
    // neither output is touched.
    const FamilySymbol* type = getComputedType(instance);
    if (!A_ASSERT(type && face))
        return 0;
    *face = type->getRefFace(index);
    // The second face is optional, and secondIndex is ignored without it. The count says nothing
    // about whether the faces exist: a result of 2 means that both pointers were assigned, and
    // callers should still test them for null if the type may lack a face at that index.
    if (!secondFace)
        return 1;
    *secondFace = type->getRefFace(secondIndex);
    return 2;
}

// False covers both an element without a master symbol and a symbol whose getBBox fails. In the
// first case low and high are not written.
bool Access::getMasterSymbolBBox(const Element* element, XYZ* low, XYZ* high) {
    const auto* instance = asKindOf<const FamilyInstance>(element);
    const FamilySymbol* type = instance ? instance->getMasterFamilySymbol() : nullptr;
    return type && type->getBBox(low, high);
}

const Geometry* Access::getGeometryWithGivenFaceIdOfSymbol(const Element* element, int faceId) {
    return ::getGeometryWithGivenFaceId(element, faceId);
}

Err Access::getInsertHostWidths(const Element* host, ElementId insertId, double* narrow, double* wide, double* offset,
                                double* depth, const Trf* trf, bool isFlipped) {
    // The free function fills this local structure rather than the caller's variables, so a failed
    // call can't leave some of them changed.
    InsertHostWidths widths;
    const Err result = ::getInsertHostWidths(host, insertId, &widths, trf, isFlipped);
    // Pairs each output pointer with its value, so that the null and success tests are written
    // once. A further width needs a pair here as well as a parameter.
    const std::pair<double*, double> answers[] = {
        {narrow, widths.narrow}, {wide, widths.wide}, {offset, widths.offset}, {depth, widths.depth}};
    // A null output is skipped, so callers can ask for just the values they need. For example,
    // with only wide and depth given, a successful call writes those two; a failed call writes
    // none, and the caller's earlier values remain.
    for (const auto& [output, width] : answers)
        if (output && result == Err_Success)
            *output = width;
    return result;
}

bool Access::isStruct3DSnappingPick(const Element* element, const Pick& pick) {
    return ::isStruct3DSnappingPick(element, pick);
}

// ---- Upgrading older documents ----------------------------------------------------------------------------------

// In older documents, hosts in groups may lack references to their inserts.
void Access::fixInstancesOfGroupedHosts(ADocument* doc) {
    // The class filter is what makes the static_cast in the loop valid: loosening it would require
    // a checked cast there.
    FilteredElementCollector instances(doc);
    instances.ofClass(FamilyInstance::s_GetARunTimeClass()).allowElementsForUpgrade_();
    for (Element* element : instances.getElements()) {
        // The host may be absent or of another kind, such as a face of some other element's class;
        // the cast then gives null and the instance is skipped.
        const auto* host = asKindOf<const HostObj>(static_cast<FamilyInstance*>(element)->getHost());
        // Only a grouped host whose insert list lacks this instance leads to a repair, so pairs
        // that already agree are left alone. The mismatch is seen from the host's side, but
        // makeConsistent is called on the instance; the host is only read here.
        if (host && host->isElementGroupMember() &&
            !host->findInserts(false, true, false, true).contains(element->getId()))
            element->makeConsistent(doc);
    }
}
