// Upgrades tag and annotation types: adds missing parameters, and updates labels that show removed ones.
#define A_SOURCE "Elem\\FamilySymbol"
#include "Family/Family.h"
#include "Ostrel/DbgWarn.h"
#include "Ostrel/IsOneOf.h"
#include "TovelDB/Document/AtomType.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Files/Upgrade.h"
#include "TovelDB/Parameters/ParameterValue.h"
#include "TovelDB/Views/CategoryTableInterface.h"
#include "Types/FamilySymbol.h"
#include "Upgrades/AllOfClass.h"
#include "Upgrades/LabelParams.h"

// ---- Parameters of new types ---------------------------------------------------------------------------------------

namespace {

// Adds the parameter with an invalid id, meaning that no element is chosen. A value of another
// storage type counts as missing, but an existing element id is kept, even if it is invalid, so
// repeating the call is harmless.
void addIdIfMissing(FamilySymbol& type, ElementId paramId) {
    const Owner<ParameterValue> value = type.getParameterValue(paramId);
    if (!value || !value->isElementId())
        type.addParamElementId(paramId, ElementId());
}

}  // namespace

static const Upgrade kTagLeaders("upgradeTagFamSymToHaveLeaderEndCondition", 486, [](FamilySymbol& type) {
    // Categories that get the parameter in addition to those accepted by isFreeModelTagCategory.
    // Space tags are not in this list; kSpaceTagLeaders handles them.
    constexpr ElementId kOthers[] = {OST_RoomTags, OST_GenericAnnotation, OST_AreaTags, OST_MultiCategoryTags,
                                     OST_KeynoteTags};
    if (isFreeModelTagCategory(type.getCategoryId()) || isOneOf(type.getCategoryId(), kOthers))
        addIdIfMissing(type, LEADER_ARROWHEAD);
});

// Gives space tags the same parameter as kTagLeaders gives to other tags, through the same helper,
// so a type that already has it is unchanged.
static const Upgrade kSpaceTagLeaders("upgradeSpaceTagFamSymToHaveLeaderEndCondition", 2546, [](FamilySymbol& type) {
    if (type.getCategoryId() == OST_MEPSpaceTags)
        addIdIfMissing(type, LEADER_ARROWHEAD);
});

// Despite the name, only types of the column category get past the first test.
static const Upgrade kCoarseFills("upgradeTagFamSymToHaveCoarseScaleFillParams", 1185, [](FamilySymbol& type) {
    if (type.getCategoryId() != OST_Columns)
        return;
    addIdIfMissing(type, COARSE_SCALE_FILL_PATTERN_ID_PARAM);
    // The color is checked separately from the pattern, so a type that has just one of them gets
    // only the other. A color that isn't stored as an integer is treated as missing and becomes 0.
    const Owner<ParameterValue> color = type.getParameterValue(COARSE_SCALE_FILL_PATTERN_COLOR);
    if (!color || !color->isInteger())
        type.addParamInt(COARSE_SCALE_FILL_PATTERN_COLOR, 0);
});

// ---- Recreating labels ----------------------------------------------------------------------------------------------

static const Upgrade kAnnotationTexts("upgradeTextInAnnotationFamilies", 646, [](FamilySymbol& type) {
    // A type without a family fails the assertion and is skipped before the pointer is used. The
    // upgrade changes no values; it only marks types of 2D families as touched, except for
    // profiles and detail components.
    const FamilyBase* family = type.getSymbolFamilyBase();
    if (A_ASSERT(family) && family->is2d() && family->getFamilyCategoryId() != OST_ProfileFamilies &&
        family->getFamilyCategoryId() != OST_DetailComponents)
        type.markTouchedAfterParamChange();
});

// Only types with tag notes are marked, so that the others aren't regenerated for nothing.
static const Upgrade kSampleTexts("upgradeTagNoteDataToContainSampleText", 1080, [](FamilySymbol& type) {
    if (!type.getTagNotes().empty())
        type.getDocument()->markAtomTouched(type.getFirstGStepAtom());
});

static const Upgrade kUnitsOfLabels("upgradeTagNoteDataHasParamDefValue", 1450,
                                    [](FamilySymbol& type) { type.setTagNoteDataHasParamDefValue(); });

// ---- Labels that show removed parameters ---------------------------------------------------------------------------

static const Upgrade kZoneLabels("upgradeRemoveZoneParamsRoomTagSymbolTagNoteData", 1495, [](Element& element) {
    // A label that shows one of these as its first parameter is switched to the room number.
    constexpr ElementId kGone[] = {ROOM_ZONE_PARAM_OBSOLETE,
                                   ROOM_AIR_CHANGES_PARAM_OBSOLETE,
                                   ROOM_OUTSIDE_AIR_PER_AREA_PARAM_OBSOLETE,
                                   ROOM_OUTSIDE_AIR_PER_PERSON_PARAM_OBSOLETE,
                                   ROOM_DESIGN_HEATING_TEMP_PARAM_OBSOLETE,
                                   ROOM_DESIGN_COOLING_TEMP_PARAM_OBSOLETE};
    // The callback returns true only if it has edited the array. It runs for elements of different
    // classes, which is why the warning about empty labels is limited to types.
    changeLabels(element, [&](Arr<ParamFormatting>* parts) {
        if (parts->empty() && asKindOf<FamilySymbol>(&element))
            A_WARN("Only expected there to be 1 parameter associated with this tag.");
        // The test for an empty array must come first, as element 0 is read right after it. Later
        // parameters of the label are not examined.
        if (parts->empty() || !isOneOf((*parts)[0].m_paramId, kGone))
            return false;
        // Further parameters are only reported. They stay in the label after the first one has
        // been replaced.
        if (parts->size() > 1)
            A_WARN("Did not expect there to be more than one parameter in this label");
        (*parts)[0].m_paramId = ROOM_NUMBER;
        return true;
    });
});

// Unlike kZoneLabels, this looks at all parameters of a label, so one label can lose several of
// them.
static const Upgrade kLoadLabels("upgradeSpaceActualLoadsRemoveTagLabel", 2473, [](Element& element) {
    constexpr ElementId kGone[] = {ROOM_ACTUAL_MECHANICAL_LOAD_PARAM_OBSOLETE, ROOM_ACTUAL_OTHER_LOAD_PARAM_OBSOLETE};
    changeLabels(element, [&](Arr<ParamFormatting>* parts) {
        bool isChanged = false;
        // Runs backwards, so removing an entry doesn't move those still to be checked.
        for (int i = parts->size() - 1; i >= 0; --i) {
            if (!isOneOf((*parts)[i].m_paramId, kGone))
                continue;
            isChanged = true;
            // The size is read anew for each entry, so the last one left is replaced and not
            // removed. If a label has just the two obsolete loads, the second is removed and the
            // first then becomes the room number.
            if (parts->size() == 1)
                (*parts)[0].m_paramId = ROOM_NUMBER;  // an empty label could not be selected any more
            else
                parts->removeAt(i);
        }
        return isChanged;
    });
});

// Level heads don't refer to views.
static const Upgrade kLevelHeads("RemoveUselessParamsFromLevelHeads", 1123, [](ADocument& doc) {
    // Collects the labels of all families before any is deleted, because deleting them here could
    // change the contents that the loop walks through.
    Arr<ElementId> useless;
    for (const Family* family : getAll<Family>(doc)) {
        if (family->getFamilyCategoryId() != OST_LevelHeads)
            continue;
        // Shows later whether this family has added anything: if the list grows from 2 to 3
        // entries, its types must be marked.
        const int numBefore = useless.size();
        for (const auto& [id, index] : family->getContents()) {
            const auto* label = doc.getElementAs<TagNote>(id);
            const Arr<ParamFormatting>* parts = label ? label->getParamFormattingArr() : nullptr;
            // Labels without exactly one parameter are reported and kept. This branch also
            // protects the access to element 0 in the next one, as the array may be null.
            if (label && (!parts || parts->size() != 1))
                A_WARN("Only expected there to be exactly 1 parameter associated with this tag.");
            else if (label && ((*parts)[0].m_paramId == VIEW_REFERENCING_DETAIL ||
                               (*parts)[0].m_paramId == VIEW_REFERENCING_SHEET))
                useless.append(id);
        }
        Arr<ElementId> types;
        // For unaffected families the list of types stays empty, and the loop after it does
        // nothing.
        if (useless.size() > numBefore)
            family->collectExistingMasterIds(&types, nullptr, nullptr);
        for (ElementId id : types)
            if (const auto* type = doc.getElementAs<FamilySymbol>(id))
                doc.markAtomTouched(type->getFirstGStepAtom());
    }
    // Runs once for all families, after the affected types have been marked.
    doc.deleteElementsAndChildren(useless);
});
