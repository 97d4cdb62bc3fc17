// Removes family parameters that are now provided by the category, or were never valid.
#define A_SOURCE "Elem\\FamParamUpgrades"
#include "Family/Family.h"
#include "Ostrel/ADumpContext.h"
#include "Ostrel/DbgWarn.h"
#include "Ostrel/IsOneOf.h"
#include "Parameters/FamilyParamUtil.h"
#include "Parameters/ParamReplacement.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Families/FamilyBaseUtils.h"
#include "TovelDB/Families/SeparatedFamilies.h"
#include "TovelDB/Files/Upgrade.h"
#include "TovelDB/Parameters/FamilyParams.h"
#include "TovelDB/Parameters/FamilyTypeTable.h"
#include "TovelDB/Parameters/ParamDef.h"

#include <algorithm>

namespace {

using Replaced = ReplacedParams;

// ---- Parameters of the category ------------------------------------------------------------------------------------

const Upgrade kFoundations("FamParamFix4CategoryChange", 1327, [](ADocument& doc) {
    changeFamilyParams(&doc, [](FamilyBase& family, Replaced* replaced) {
        // This function only chooses the families; the list of replaced parameters is handed on
        // without being read here.
        if (family.getFamilyCategoryId() == OST_StructuralFoundation)
            updateParamsOfCategory(family, replaced);
    });
});

const Upgrade kCurtainPanels("FamParamFix4CurtainPanelCategoryChange", 2159, [](ADocument& doc) {
    changeFamilyParams(&doc, [](FamilyBase& family, Replaced* replaced) {
        // Both conditions are needed: ordinary doors and windows are left alone, and so are
        // curtain panels of other categories.
        if (isOneOf(family.getFamilyCategoryId(), {OST_Windows, OST_Doors}) && family.isCurtainPanel())
            updateParamsOfCategory(family, replaced);
    });
});

// ---- Default elevation of work-plane-based families ----------------------------------------------------------------

void addDefaultElevation(FamilyBase& family) {
    family.preTouch();
    // The value is asked from the document, so it can differ between documents.
    family.addUserParam(FAMILY_WPB_DEFAULT_ELEVATION,
                        ParamStorage(getDefaultElevParamVal2WPBFams(family.getDocument())), false);
}
// Tested before each addition, so that an elevation which is already there keeps its value. It
// also lets both elevation upgrades work on the same document without adding the parameter twice.
bool lacksDefaultElevation(const FamilyBase& family) {
    return family.isWorkPlaneBased() && !family.getDefaultParams()->lookup(FAMILY_WPB_DEFAULT_ELEVATION);
}

const Upgrade kElevations("FamParamFix4WPBFams", 1338, [](ADocument& doc) {
    changeFamilyParams(&doc, [](FamilyBase& family, Replaced*) {
        if (lacksDefaultElevation(family))
            addDefaultElevation(family);
    });
});

void addMissingElevations(ADocument& doc) {
    changeFamilyParams(&doc, [](FamilyBase& family, Replaced* replaced) {
        if (!lacksDefaultElevation(family))
            return;
        // Added before the update, so that the parameters of the category are worked out with the
        // elevation in place. Families that already have one return above and don't get the update
        // either.
        addDefaultElevation(family);
        updateParamsOfCategory(family, replaced);
    });
}
const Upgrade kMissingElevations("FixMissingFamParamWPBFamsUpgrader", ReleaseVersion::Release7,
                                 "D012FACD-ADBC-4B4D-A7C5-CC32EF64A036", addMissingElevations);

// ---- Structural materials ------------------------------------------------------------------------------------------

// Uses the first of the names that the family has.
void replaceMaterial(ADocument& doc, ElementId category, std::initializer_list<ResourceId> names) {
    changeFamilyParams(&doc, [&](FamilyBase& family, Replaced* replaced) {
        if (family.getFamilyCategoryId() != category)
            return;
        // Holds one name at most. Once it is filled, known.empty() stops further lookups, so if a
        // family has both the first and the second name, only the first is replaced.
        kvo::Set<AString> known;
        for (const ResourceId& id : names)
            if (const AString name = AString::formatRes(id);
                known.empty() && family.getDefaultParams()->lookup(family.getDocument(), name))
                known.insert(name);
        // Also called if the family has none of the names, with an empty set.
        replaceByStructuralMaterial(family, known, replaced);
    });
}

void replaceBeamMaterials(ADocument& doc) {
    // The concrete name comes first and therefore wins in a family that has both.
    replaceMaterial(doc, OST_StructuralFraming, {{"IDS_CONCRETE_BEAM_MATERIAL", 13326}, {"IDS_BEAM_MATERIAL", 13324}});
}
const Upgrade kBeams("ReplaceBeamMaterialFamilyParamWithStructuralMaterial", ReleaseVersion::Release5,
                     "9D90851A-5009-44D3-9665-F3FCDABC4DFF", replaceBeamMaterials);
void replaceColumnMaterials(ADocument& doc) {
    // As with beams, the order gives the concrete name precedence.
    replaceMaterial(doc, OST_StructuralColumns,
                    {{"IDS_CONCRETE_COLUMN_MATERIAL", 13327}, {"IDS_COLUMN_MATERIAL", 13325}});
}
const Upgrade kColumns("ReplaceColumnMaterialFamilyParamWithStructuralMaterial", ReleaseVersion::Release5,
                       "C6B39AFA-9427-4E5A-9B23-9504A3FCCC63", replaceColumnMaterials);
void replaceFootingMaterials(ADocument& doc) {
    replaceMaterial(doc, OST_StructuralFoundation, {{"IDS_FOOTING_MATERIAL", 13328}});
}
const Upgrade kFootings("ReplaceFootingMaterialFamilyParamWithStructuralMaterial", ReleaseVersion::Release5,
                        "7E9B114F-37B3-4E3A-9B97-538AFDE930FA", replaceFootingMaterials);
void replacePileMaterials(ADocument& doc) {
    // Piles share their category with footings but have an upgrade of their own. In a common list,
    // a family with both names would have only the first one replaced.
    replaceMaterial(doc, OST_StructuralFoundation, {{"IDS_PILE_MATERIAL", 13329}});
}
const Upgrade kPiles("ReplacePileMaterialFamilyParamWithStructuralMaterial", ReleaseVersion::Release5,
                     "7C655523-AD80-444B-861D-1C6A267079E0", replacePileMaterials);

// ---- Invalid parameters --------------------------------------------------------------------------------------------

// Finds parameters whose definition is missing.
void findParamsWithoutDefinition(const ADocument* doc, const FamilyParams& params, kvo::Set<ElementId>* bad) {
    for (int i = 0; i < params.getNumNamedParams(); ++i)
        if (const ElementId id = params.getNamedParam(i); !getParamDef(doc, id)) {
            // Only ids from 0 upwards are collected for deletion. A negative id without a
            // definition is logged and stays in the family.
            if (id.getInt() >= 0)
                bad->insert(id);
            else
                A_WARN("Not a valid id?");
        }
}

void deleteBadParams(ADocument& doc) {
    changeFamilyParams(&doc, [&](FamilyBase& family, Replaced* replaced) {
        const auto report = [&](const char* what, ElementId id) {
            dbgOut().printf("DeleteBadFamilyParamsOperation: The %s has bad %s id %s.\n",
                            dbgFamilyInfoStrForVQTS(&family).c_str(), what,
                            dbgElementAndMembershipInfoStrForVQTS(doc.getElement(id)).c_str());
        };
        kvo::Set<ElementId> bad;
        // Stays valid throughout, because the steps below delete parameters from the rows but no
        // rows.
        const int numRows = family.getFamilyTypeTable()->size();
        // The defaults and each row are searched separately, as a bad id may occur in just one of
        // them. The set keeps an id that occurs in several from being handled twice.
        findParamsWithoutDefinition(&doc, *family.getDefaultParams(), &bad);
        for (int i = 0; i < numRows; ++i)
            findParamsWithoutDefinition(&doc, (*family.getFamilyTypeTable())[i].m_params, &bad);
        for (const ElementId id : bad) {
            report("param", id);
            // Deleted from the defaults and from all rows, wherever it was found, so that none of
            // them keeps the id.
            family.getDefaultParamsForWrite()->deleteParam(id);
            for (int i = 0; i < numRows; ++i)
                (*family.getFamilyTypeTableForWrite())[i].m_params.deleteParam(id);
        }
        // A family without bad parameters isn't written to and gets no update of its category's
        // parameters.
        if (bad.empty())
            return;
        // A copy, which has to be written back below. Ids that were deleted above must not stay in
        // this list; erase tells whether an id was in it, so only those are reported.
        kvo::Set<ElementId> trivial = family.getTrivialParamIds();
        for (const ElementId id : bad)
            if (trivial.erase(id))
                report("trivial param", id);
        family.setTrivialParamIds(trivial);
        updateParamsOfCategory(family, replaced);
    });
}
const Upgrade kBadParams("DeleteBadFamilyParams", ReleaseVersion::Release7, "B2A94EDE-B227-4503-84D9-3FCACF6D5ECB",
                         deleteBadParams);

// These have the names of built-in component parameters.
const Upgrade kDuplicates(
    "FixDuplicateFamilyParams", ReleaseVersion::Release7, "8596AF0F-5936-409D-A5E4-895FA605A141",
    [](ADocument& doc) {
        // The names to look for are taken from the definitions of these parameters, not written
        // out here.
        const ElementId taken[] = {RESERVED_PARAM_NAME_4211,
                                   RESERVED_PARAM_NAME_4212,
                                   FIRE_RATING,
                                   HYL_PIPE_CWFU_PARAM,
                                   HYL_PIPE_TYPE_FITTING_LOSS_KFACTOR_PARAM,
                                   ALL_MODEL_DESCRIPTION};
        changeFamilyParams(&doc, [&](FamilyBase& family, Replaced* replaced) {
            const FamilyParams* params = family.getDefaultParams();
            const auto isTaken = [&](ElementId id) {
                const ParamDef* definition = getParamDef(&doc, id);
                // Names are compared instead of ids, since a duplicate has an id of its own. Case
                // is ignored, so "fire rating" would match "Fire Rating". If either definition is
                // missing, there is no match.
                return definition && std::any_of(std::begin(taken), std::end(taken), [&](ElementId other) {
                           const ParamDef* builtIn = getParamDef(&doc, other);
                           return builtIn && builtIn->getName().compareNoCase(definition->getName()) == 0;
                       });
            };
            // The condition also holds the checks for missing parameters and for families that
            // can't be separated; those are passed over without a search. One match is enough, as
            // the update covers the whole family, and returning at once means that params isn't
            // used after the update may have changed it.
            for (int i = 0; params && canFamilyBeSeparated(&family, true) && i < params->getNumNamedParams(); ++i)
                if (isTaken(params->getNamedParam(i)))
                    return updateParamsOfCategory(family, replaced);
        });
    },
    "DeleteBadFamilyParams");

}  // namespace
