// Corrects values that were stored in the wrong place, or that should not exist.
#define A_SOURCE "Elem\\FamParamUpgrades"
#include "Family/Family.h"
#include "Instances/FamilyInstance.h"
#include "Instances/InstanceKinds.h"
#include "Ostrel/DD.h"
#include "Ostrel/DbgWarn.h"
#include "Ostrel/Journal.h"
#include "Ostrel/ResourceId.h"
#include "Parameters/FamilyParamSetUtil.h"
#include "Parameters/ParamReplacement.h"
#include "Parameters/ParamValueEnumerations.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Document/ElementTable.h"
#include "TovelDB/Families/FamilyBaseUtils.h"
#include "TovelDB/Files/Upgrade.h"
#include "TovelDB/Parameters/FamilyParams.h"
#include "TovelDB/Parameters/PEP.h"
#include "TovelDB/Parameters/ParamDef.h"
#include "TovelDB/Parameters/ParamValues.h"
#include "TovelDB/Project/SymbolIdMgr.h"
#include "Types/FamilySymbol.h"

namespace {

using Material = StructuralMaterialType;

// ---- Lengths -------------------------------------------------------------------------------------------------------

// Line-based families had a separate length besides the common one. Slaves have the length of their master.
const Upgrade kLengths("NukeDuplicateLengthParamForBeams", 1127, [](ADocument& doc) {
    // Filled while the families are changed, and read afterwards to limit the pass over the types
    // to families that lost their separate length.
    kvo::Set<ElementId> families;
    changeFamilyParams(&doc, [&](FamilyBase& family, ReplacedParams* replaced) {
        ElementId own;
        // The separate length is found by its name, which comes from a resource, not by its id. If
        // that name leads to the common parameter, there is no duplicate and the family is
        // skipped.
        if (!family.isCrvDriven() ||
            !family.getDefaultParams()->lookup(&doc, AString::formatRes({"IDS_LENGTH", 343}), &own) ||
            own == INSTANCE_LENGTH_PARAM)
            return;
        family.preTouch();
        // The result is an error code, so a true value means failure. The family is then not
        // recorded, and its types are left alone below.
        if (family.replaceParam(own, INSTANCE_LENGTH_PARAM)) {
            A_WARN("replaceParam failed ");
            return;
        }
        replaced->newIds[own] = INSTANCE_LENGTH_PARAM;
        // Ids below zero are built-in and have no element in the document. Only a parameter with
        // an element of its own can be listed as superfluous.
        if (own.getInt() >= 0)
            replaced->superfluous.append(own);
        families.insert(family.getId());
    });
    for (const ElementId id : doc.getElementTable().getIds(FamilySymbol::s_GetARunTimeClass())) {
        auto* type = doc.getElementAs<FamilySymbol>(id);
        // Null unless the type is a slave in one of the changed families, and a null master skips
        // the comparison below.
        const FamilySymbol* master =
            type->isASlave() && families.contains(type->getSymbolFamilyId()) ? type->getMasterSymbol() : nullptr;
        // Both types must have a value for the common length. The parameters are opened for
        // writing only if the values differ: with 4 in the slave and 6 in the master the slave
        // gets 6, and with 6 in both nothing is written.
        ParamStorage own, ofMaster;
        if (master && type->getParams().getParam(&doc, INSTANCE_LENGTH_PARAM, &own) == Err_Success &&
            master->getParams().getParam(&doc, INSTANCE_LENGTH_PARAM, &ofMaster) == Err_Success && own != ofMaster)
            type->getParamsForWrite()->setParam(INSTANCE_LENGTH_PARAM, ofMaster);
    }
});

// ---- Foundations ---------------------------------------------------------------------------------------------------

// The family determines whether length and width are type or instance parameters.
template <class GetForWrite>
void repairSizes(const FamilyBase* family, const FamilyParams& params, bool isInstance, GetForWrite getForWrite) {
    // Null for other categories and for a missing family, and then both rounds of the loop do
    // nothing.
    const FamilyParams* defaults =
        family && family->getFamilyCategoryId() == OST_StructuralFoundation ? family->getDefaultParams() : nullptr;
    for (const ElementId id : {FOUNDATION_LENGTH, FOUNDATION_WIDTH}) {
        // Without a stored value there is nothing to repair. If the family has the parameter, its
        // absence from a type is worth a warning, but an instance may rightly lack it, because it
        // can be a type parameter.
        if (!defaults || !params.lookup(id)) {
            if (defaults && defaults->lookup(id) && !isInstance)
                A_WARN("Paramset mismatch ");
        } else if (!defaults->lookup(id) || (isInstance && !defaults->isInstanceParam(id))) {
            // The value has no place here: either the family does not have the parameter, or an
            // instance stores what the family defines for the type. getForWrite is called only in
            // the branches that change something, so a correct set is never opened for writing.
            getForWrite()->deleteParam(id);
        } else if (params.isInstanceParam(id) != defaults->isInstanceParam(id)) {
            // Here the value stays and only its kind is corrected. An instance arrives here only
            // if the family defines an instance parameter, so its flag can only change to true;
            // for a type it can change either way.
            getForWrite()->setInstanceParam(id, defaults->isInstanceParam(id));
        }
    }
}
const Upgrade kSizesOfTypes("FixFoundationLengthAndWidth", {1529, 1}, [](FamilySymbol& type) {
    repairSizes(type.getSymbolFamilyBase(), type.getParams(), false, [&] { return type.getParamsForWrite(); });
});
const Upgrade kSizesOfInstances("FixFoundationLengthAndWidth", {1529, 2}, [](FamilyInstance& instance) {
    repairSizes(instance.getFamInstFamilyBase(), instance.getInstanceParams(), true,
                [&] { return instance.getInstanceParamsForWrite(); });
});

void rebindOffset(FamilyInstance& instance) {
    // Receives the family parameter to which the offset is bound. It has to be read before the
    // bindings change, because it is then bound to the height above level, and the offset gets a
    // null id in its place. An instance whose offset is not bound keeps its bindings.
    ElementId param;
    if (instance.getCategoryId() != OST_StructuralFoundation || !mayHaveFreeHost(&instance) ||
        !PEP::isBoundProp(&instance, INSTANCE_FREE_HOST_OFFSET_PARAM, &param))
        return;
    PEP::bindProp(&instance, FLOOR_HEIGHTABOVELEVEL_PARAM, param);
    PEP::bindProp(&instance, INSTANCE_FREE_HOST_OFFSET_PARAM, ElementId());
}
const Upgrade kOffsets("FreeHostOffsetParamReAssociate", ReleaseVersion::Release9,
                       "25FF1E6D-6757-4B7F-862F-573A3A9E97FD", rebindOffset);

// ---- Parameters of other families ----------------------------------------------------------------------------------

void moveConstruction(FamilySymbol& type) {
    constexpr ElementId id = ANALYTIC_CONSTRUCTION_GBXML_TYPEID;
    const FamilyBase* family = type.getSymbolFamilyBase();
    ParamStorage value;
    // If the family defines the parameter itself, the value is where it belongs. A type without a
    // family does not stop the move, but a type without a value has nothing to move.
    if ((family && family->getDefaultParams()->lookup(id)) ||
        type.getParams().getParam(type.getDocument(), id, &value) != Err_Success)
        return;
    // The value was copied above, so it survives the deletion. It then goes back through
    // addParamValue, which gets the type itself and not its set of family parameters.
    type.getParamsForWrite()->deleteParam(id);
    addParamValue(&type, id, value);
}
const Upgrade kConstruction("Move_ANALYTIC_CONSTRUCTION_GBXML_TYPEID_IntoBaseClass", ReleaseVersion::Release6,
                            "760a28ba-1ada-44ab-8dc8-c542e0c651c2", moveConstruction);

// Parameters that belong to other families.
kvo::Set<ElementId> findExtraParams(const ADocument& doc, const FamilyBase& family, const FamilyParams& params,
                                    const AString& user) {
    // The ids are collected before the callers delete anything, because the loop goes by index and
    // a deletion on the way could make it miss entries.
    kvo::Set<ElementId> extra;
    for (int i = 0; i < params.getNumNamedParams(); ++i) {
        const ElementId id = params.getNamedParam(i);
        // Built-in parameters have negative ids and belong to no family, and the family's own
        // parameters are rightly there.
        if (id.getInt() < 0 || family.containsElementId(id))
            continue;
        const Element* element = doc.getElement(id);
        // Only a parameter that lives inside a family, and by the test above not this one, is
        // extra. Parameters outside families are kept, and an id without an element causes a
        // warning but stays too.
        if (!element)
            A_WARN("Missing Param Elem");
        else if (element->isInUserInaccessibleFamily()) {
            extra.insert(id);
            FYI::fyiComment(
                "DBG_FYI: Fixing " + user + " which uses fam param " + dbgElementAndMembershipInfoStrForVQTS(element) +
                AString::format(" which is a member of an unrelated Family %d", element->getFamilyId().getInt()));
        }
    }
    return extra;
}
void removeExtraParams(ADocument& doc) {
    // A family comes up once for each of its types. The insertion below succeeds only the first
    // time, so its default parameters are searched once, while the parameters of each type are
    // searched separately.
    kvo::Set<ElementId> done;
    for (const ElementId id : doc.getElementTable().getIds(FamilySymbol::s_GetARunTimeClass())) {
        auto* type = doc.getElementAs<FamilySymbol>(id);
        Family* family = type->getSymbolFamily();
        if (!family || family->isInPlace())
            continue;
        for (const ElementId extra : findExtraParams(doc, *family, type->getParams(), "FamSym " + type->getFullName()))
            type->getParamsForWrite()->deleteParam(extra);
        if (done.insert(family->getId()).second)
            for (const ElementId extra :
                 findExtraParams(doc, *family, *family->getDefaultParams(), "Family " + family->getName()))
                family->getDefaultParamsForWrite()->deleteParam(extra);
    }
}
const Upgrade kExtraParams("RemoveExtraParamsFromFamilyAndFamSyms", ReleaseVersion::Release7,
                           "4a3a9dd0-8a96-492a-889a-0b248937af37", removeExtraParams);

// Removes family type values that refer to a type of an unrelated family.
void dropMixedUpTypes(FamilyInstance& instance) {
    const ADocument* doc = instance.getDocument();
    const FamilyParams& params = instance.getInstanceParams();
    kvo::Set<ElementId> mixedUp;
    for (int i = 0; i < params.getNumNamedParams(); ++i) {
        ParamStorage value;
        const ElementId id = params.getNamedParam(doc, i, &value);
        // Only parameters with an element of their own whose definition holds a family type are
        // followed to their value. For all others `type` is null, as it is when the value leads to
        // no element.
        const Element* type = id.getInt() >= 0 && asKindOf<ParamDefFamType>(getParamDef(doc, id))
                                  ? doc->getElement(value.getElemId())
                                  : nullptr;
        const ElementId family = type ? type->getFamilyId() : ElementId();
        // A type that lies in no family is always accepted. For an instance of family 100, a type
        // inside family 100 is accepted as well, and so is one inside the family that owns the
        // document; a type inside family 200 is dropped.
        if (family.getInt() >= 0 && family != instance.getFamInstFamilyId() && family != doc->getOwnerFamilyId())
            mixedUp.insert(id);
    }
    // Deleted after the loop above, which goes through the same parameters by index.
    for (const ElementId id : mixedUp)
        instance.getInstanceParamsForWrite()->deleteParam(id);
}
const Upgrade kMixedUpTypes("SharedFamTypeInstParamValsMixup", ReleaseVersion::Release9,
                            "6dd9679d-b412-4a5e-b2d7-2510b4dcb51b", dropMixedUpTypes);

// These upgrades are registered by GUID alone, as obsolete, and have no function attached.
const DDInit kWithdrawn([](DD& dd) {
    for (const char* guid : {"4c15db36-1a3d-4807-a52e-6906bbeda46c", "40A57C2F-DAD9-422C-AD96-E7972EEE4F38",
                             "16BA61AE-CC83-461B-8F6D-307844D07D01", "3B8A94AD-A045-4EA4-9C16-6F8B610129F3"})
        dd.addObsoleteUpgrade(guid);
});

// ---- Initial values of new components ------------------------------------------------------------------------------

// Beams used to have the same initial values as braces.
const Upgrade kBeamDefaults("UpgradeToSplitFamInstParamSetKey", 1692, [](ADocument& doc) {
    // The two keys differ only in the structural use. The material stays undefined, so this covers
    // the one set that is not tied to a material.
    const auto getKey = [](StructuralType::Enum use) {
        return ParamSetKey(ParamSetType::FamilyInstance, OST_StructuralFraming,
                           getParamSetKeyOther(use, Material::Undefined));
    };
    const SymbolIdMgr* defaults = getSymbolIdMgr(&doc);
    // Without initial values for braces there is nothing to copy, and the manager is not opened
    // for writing.
    if (const ParamSet* ofBraces = defaults ? defaults->getParamSet(getKey(StructuralType::Brace)) : nullptr)
        copyParams(&doc, ofBraces, getSymbolIdMgrForWrite(&doc)->getParamSetForWrite(getKey(StructuralType::Beam)));
});

const Upgrade kMaterialDefaults(
    "SplitFamInstParamSetKeyForAllMaterials", ReleaseVersion::Release8, "0E3E898D-2B99-456E-B565-B2EA7C6BB4AA",
    [](ADocument& doc) {
        // Compares the keys of two materials. If they are equal, the material does not distinguish
        // sets, and copying would have no separate target.
        const bool hasOneSetForAll =
            getParamSetKeyOther(StructuralType::Beam, Material::Concrete) ==
            getParamSetKeyOther(StructuralType::Beam, Material::Undefined);  // depends on a debug mode
        if (doc.isFamilyOwned() || hasOneSetForAll || !getSymbolIdMgr(&doc))
            return;
        SymbolIdMgr* defaults = getSymbolIdMgrForWrite(&doc);
        // These materials are handled for all four combinations of category and use below.
        const Arr<Material::Enum> late{Material::Wood, Material::Material4, Material::Material5, Material::Material6,
                                       Material::Material7};
        for (const auto& [category, use] : {std::pair(OST_StructuralFraming, StructuralType::Beam),
                                            {OST_StructuralFraming, StructuralType::Brace},
                                            {OST_StructuralColumns, StructuralType::Column},
                                            {OST_StructuralFoundation, StructuralType::Footing}})
            copyParamSetsForNewMaterials(&doc, defaults, category, use, late);
        // Braces need two more materials than the others. With the five from the loop above, they
        // are handled for seven materials and beams for five.
        copyParamSetsForNewMaterials(&doc, defaults, OST_StructuralFraming, StructuralType::Brace,
                                     {Material::Material1, Material::Concrete});
    });

}  // namespace
