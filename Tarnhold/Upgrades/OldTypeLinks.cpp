// Upgrades types that have lost their family, or refer to types of other families.
#define A_SOURCE "Elem\\FamilySymbol"
#include "Family/Family.h"
#include "Ostrel/DbgWarn.h"
#include "Ostrel/Journal.h"
#include "TovelDB/Document/AtomType.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Families/FamilyBaseUtils.h"
#include "TovelDB/Families/SeparatedFamilies.h"
#include "TovelDB/Files/Upgrade.h"
#include "TovelDB/Parameters/FamilyParams.h"
#include "Types/FamSubInstDescriptor.h"
#include "Types/FamilySymbol.h"
#include "Upgrades/AllOfClass.h"
#include "Upgrades/EnclosingFamilies.h"

// ---- Missing families ----------------------------------------------------------------------------------------------

// Deleting the id of the missing family also deletes its types and their components.
static const Upgrade kDeleteWithoutFamily(
    "CheckFamSymFamilyUpgrader", ReleaseVersion::Release10, "9F6270AD-2EC1-46B7-B5FB-7FD23873C68F", [](ADocument& doc) {
        // A set, because many types can name the same missing family, which should be deleted only
        // once.
        kvo::Set<ElementId> gone;
        for (const FamilySymbol* type : getAll<FamilySymbol>(doc)) {
            const ElementId id = type->getId(), familyId = type->getSymbolFamilyId();
            if (doc.getElement(familyId))
                continue;
            // A type with an invalid family id has to be deleted itself. If types 20 and 21 name
            // the missing family 5 and type 22 names none, the set becomes {5, 22}.
            gone.insert(familyId.isValid() ? familyId : id);
            FYI::fyiComment(
                AString::format("Invalid family id %d in FamilySymbol %d; deleting", familyId.getInt(), id.getInt()));
        }
        // Deletes after the loop, so that no type disappears while the list is still being read.
        if (!gone.empty())
            doc.deleteElementsAndChildren(gone);
    });

// ---- Values --------------------------------------------------------------------------------------------------------

namespace {

// A type may only refer to types from its family's content, and to types of shared families.
bool isForeignType(const ADocument& doc, const Family& family, const ParamStorage& value) {
    // Values that aren't element ids leave the pointer null and so never count as foreign.
    const bool isElement = value.getStorageType() == StorageTypeEnum::STU_ELEMENTID;
    const auto* named = isElement ? doc.getElementAs<FamilySymbol>(value.getElemId()) : nullptr;
    const Family* itsFamily = named ? named->getSymbolFamily() : nullptr;
    // Without its family the named type can't be judged. It is reported, but the value stays.
    if (named && !itsFamily)
        A_WARN("FamilySymbol has no family ?");
    // Compares the family that contains the named type, not the one it is a type of. A nested type
    // contained in this family therefore passes, even if its own family isn't shared.
    return itsFamily && named->getFamilyId() != family.getId() && !itsFamily->isShared();
}

// Prefers the family's default value and deletes the parameter only if there is none. The journal
// entry is written only on success.
void resetOrDelete(FamilySymbol& type, const Family& family, ElementId paramId) {
    const ADocument* doc = type.getDocument();
    ParamStorage value;
    const bool hasDefault = family.getDefaultParams()->getParam(doc, paramId, &value) == Err_Success;
    FamilyParams* params = type.getParamsForWrite();
    // Exactly one of the two calls is made, depending on whether a default was found. Failure is
    // reported and leaves the loop of the caller running.
    if ((hasDefault ? params->setParam(paramId, value) : params->deleteParam(paramId)) != Err_Success) {
        A_WARN(hasDefault ? "Cannot set parameters of family symbol." : "Cannot delete parameters of family symbol.");
        return;
    }
    FYI::fyiComment(AString::format(
        "CheckAndRepairParamsForFamSyms(%s): Family id = %d, FamilySymbol id = %d, Param id = %d",
        hasDefault ? "Reset to default" : "Delete", family.getId().getInt(), type.getId().getInt(), paramId.getInt()));
}

}  // namespace

static void repairValues(FamilySymbol& type) {
    const ADocument* doc = type.getDocument();
    const Family* family = type.getSymbolFamily();
    if (!family) {
        A_WARN("FamilySymbol has no family ?");
        return;
    }
    // References stored in separate family documents are of a different kind.
    if (family->getFamilyCategoryId() == OST_Truss || family->isInPlace() || !canFamilyBeSeparated(family, true))
        return;
    // A copy, because resetOrDelete changes the parameters of the type during the loop. Deleting
    // from the list being walked would shift the indexes and skip entries.
    const FamilyParams before = type.getParams();
    for (int i = 0; i < before.getNumNamedParams(); ++i) {
        ParamStorage value;
        // Returns the id and fills in the value at the same time, so both belong to the same
        // entry.
        const ElementId id = before.getNamedParam(doc, i, &value);
        if (isForeignType(*doc, *family, value))
            resetOrDelete(type, *family, id);
    }
}
static const Upgrade kRepairValues("CheckAndRepairParamsForFamSyms", ReleaseVersion::Release7,
                                   "8d1b8b2b-3e5d-4809-a0f7-6f26e6bd17db", repairValues);

static void adjustParams(FamilySymbol& type) {
    const Family* family = type.getSymbolFamily();
    // Only marks the type if its parameters differ from the family's defaults; no parameter is
    // changed here. Types without a family are passed over silently.
    if (family && !type.getDocument()->isContentDocument() &&
        !type.getParams().areParamsSimilar(*family->getDefaultParams()))
        type.markAtomTouched(AtomType::TypeParamsAdjusted);
}
static const Upgrade kAdjustParams("MakeFamSymParamsSimlarToFamily", ReleaseVersion::Release8,
                                   "ba60bc5e-6686-478b-bcf8-b97fd2d76b32", adjustParams);

// ---- Nested parts --------------------------------------------------------------------------------------------------

kvo::Set<ElementId> getFamilyIds(const Element& element) {
    // Climbs outwards from the family that contains the element. For a type inside family B, which
    // is itself inside A, the result is {B, A}. An element outside any family gives an empty set.
    const ADocument* doc = element.getDocument();
    kvo::Set<ElementId> ids;
    for (const auto* family = doc->getElementAs<Family>(element.getFamilyId()); family;
         family = doc->getElementAs<Family>(family->getFamilyId()))
        if (!ids.insert(family->getId()).second) {
            A_WARN("Next family already in the set?");
            break;
        }
    return ids;
}

namespace {

// The family of the part if it contains the type itself.
const Family* findEnclosingFamily(const ADocument& doc, const FamSubInstDescriptor& part,
                                  const kvo::Set<ElementId>& outer) {
    // A part whose type or family is missing is reported and yields null, so it doesn't count as
    // enclosing.
    const auto* partType = doc.getElementAs<FamilySymbol>(part.m_masterSymId);
    const Family* family = partType ? partType->getSymbolFamily() : nullptr;
    if (!family)
        A_WARN(partType ? "Where is the Family?" : "Where is the MasterSymbol?");
    // Only a family in the given set is returned, which is one that directly or indirectly
    // contains the type being checked.
    return family && outer.count(family->getId()) ? family : nullptr;
}

}  // namespace

// A type can't contain a part that contains the type.
static const Upgrade kEraseOuterParts(
    "EraseBigSubInstFromNestedFamSym", ReleaseVersion::Release6, "A486EE86-31C6-4232-A947-C37B579CBEE8",
    [](FamilySymbol& type) {
        const ADocument* doc = type.getDocument();
        // Computed once per type and used for all of its parts. It is empty for a type outside any
        // family, in which case no part can be wrong.
        const kvo::Set<ElementId> outer = getFamilyIds(type);
        bool isWrong = false;
        // Goes through all parts instead of stopping at the first wrong one, so that each appears
        // in the journal.
        for (const auto& [key, part] : type.getSubInstData()) {
            const Family* family = findEnclosingFamily(*doc, part, outer);
            if (!family)
                continue;
            FYI::fyiComment("EraseBigSubInstFromNestedFamSymUpgrader: The " +
                            dbgElementAndMembershipInfoStrForVQTS(&type) + " contains sub inst data reference to " +
                            dbgElementAndMembershipInfoStrForVQTS(doc->getElement(part.m_masterSymId)) +
                            " whose family is " + dbgElementAndMembershipInfoStrForVQTS(family) +
                            AString::format(".The symbol is active = %d.\n", type.isActive()));
            isWrong = true;
        }
        // Clears the computed data as a whole, not just the wrong part, and does so after the loop
        // that still reads it. Active types are only reported and keep their data.
        if (isWrong && !type.isActive())
            type.clearComputedData();
    });
