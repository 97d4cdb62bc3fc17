// Definitions of instance parameters with a list of choices, in the order in which they are added to the host's table.
#include "Module/FamilySwitches.h"
#include "Ostrel/ResourceId.h"
#include "Structure/MemberParamDefs.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Parameters/ParamTable.h"

namespace DebugModes {
// Tested when `addDefinitions` runs, so it must be set before that. A later change doesn't alter a
// list that is already filled.
DebugMode Beams_AddFamilyOriginAsVerticalOffset(
    "Beams_AddFamilyOriginAsVerticalOffset", 5,
    "Adds an extra option to beams' z-Direction Justification parameter to offset to family origin.");
DebugMode CurtainPanelsHaveEditableLevelParameter(
    "CurtainPanelsHaveEditableLevelParameter", 5,
    "Expose an editable Level parameter for curtain panels (including curtain panel doors and windows) in the "
    "properties dialog, used to control what level they display in schedules.");
}  // namespace DebugModes

namespace {

// One entry of a list: `value` is the number that stands for the choice, `text` is what is shown.
// The numbers needn't be consecutive or in the order of the list.
struct Choice {
    int value;
    ResourceId text;
};

// Shared by the column and beam attachment lists, so that 1 means distance in both. The second
// choice differs: 2 is the ratio in the first list, 4 the end elevation in the other.
const Choice kDistance{1, {"String_Family_StructuralAttachmentDistance", 6104}};

// A thin helper for filling one table. It borrows the table, which must outlive it, and keeps no
// definitions itself.
class Definitions {
public:
    explicit Definitions(ParamTable* table) : m_table(table) {}

    // The returned definition already belongs to the table. Callers may still set it up further
    // but must not delete it.
    ParamDefLevel* addLevel(ElementId id) { return add(new ParamDefLevel(id)); }
    void addLevelOrNone(ElementId id) { addLevel(id)->setNoneChoice(true, AString()); }
    // Creates a separate definition for every id and fills each with the same choices in the same
    // order.
    void addCombos(std::initializer_list<ElementId> ids, std::initializer_list<Choice> choices) {
        for (ElementId id : ids) {
            auto* combo = add(new ParamDefComboStatic(id));
            for (const Choice& choice : choices)
                combo->add(choice.value, choice.text);
        }
    }
    template <class T>
    T* add(T* definition) {
        // The pointer keeps its concrete type, so callers can go on with calls such as
        // `setNoneChoice` without a cast.
        m_table->addParam(definition);  // takes ownership
        return definition;
    }

private:
    ParamTable* m_table;
};

// The order of the calls is the order in the table, so a new definition should be placed with
// care.
void addDefinitions(ParamTable* table) {
    Definitions definitions(table);
    definitions.addLevel(FAMILY_BASE_LEVEL_PARAM);
    definitions.addLevel(FAMILY_TOP_LEVEL_PARAM);
    definitions.addLevel(SCHEDULE_BASE_LEVEL_PARAM);
    // Unlike the other levels with a none choice, this one shows a resource text for it.
    definitions.addLevel(SCHEDULE_TOP_LEVEL_PARAM)->setNoneChoice(true, ResourceId("IDS_DEFAULT", 10544));
    definitions.addLevelOrNone(INSTANCE_REFERENCE_LEVEL_PARAM);
    definitions.addLevelOrNone(INSTANCE_SCHEDULE_ONLY_LEVEL_PARAM);
    definitions.addLevel(FAMILY_LEVEL_PARAM);
    ParamDefLevel* scheduleLevel = definitions.addLevel(SCHEDULE_LEVEL_PARAM);
    // The user can't pick this level, yet it may be none, so the none choice is still needed to
    // show that state.
    scheduleLevel->setReadOnly(true);
    scheduleLevel->setNoneChoice(true, AString());

    definitions.addCombos({STRUCTURAL_BEAM_ORIENTATION},
                          {{0, {"String_Family_BeamOrientFlush", 6129}}, {1, {"String_Family_BeamOrientHoriz", 6130}}});
    definitions.addLevelOrNone(STRUCTURAL_ATTACHMENT_START_LEVEL_REFERENCE);
    definitions.addLevelOrNone(STRUCTURAL_ATTACHMENT_END_LEVEL_REFERENCE);
    definitions.addCombos({STRUCTURAL_ATTACHMENT_START_TYPE, STRUCTURAL_ATTACHMENT_END_TYPE,
                           STRUCTURAL_ATTACHMENT_BASE_TYPE, STRUCTURAL_ATTACHMENT_TOP_TYPE},
                          {kDistance, {2, {"String_Family_StructuralAttachmentRatio", 6103}}});
    definitions.addCombos({STRUCTURAL_BEAM_START_ATTACHMENT_TYPE, STRUCTURAL_BEAM_END_ATTACHMENT_TYPE},
                          {kDistance, {4, {"String_Family_StructuralAttachmentEndElevation", 6318}}});
    // These lists tell bottom from top, whereas the next ones tell start from end. Both use 0 and
    // 1.
    definitions.addCombos(
        {STRUCTURAL_BEAM_START_ATTACHMENT_REFCOLUMN_END, STRUCTURAL_BEAM_END_ATTACHMENT_REFCOLUMN_END},
        {{0, {"String_Family_StructuralAttachmentRefElementBottom", 6320}},
         {1, {"String_Family_StructuralAttachmentRefElementTop", 6319}}});
    definitions.addCombos({STRUCTURAL_ATTACHMENT_END_REFELEMENT_END, STRUCTURAL_ATTACHMENT_START_REFELEMENT_END,
                           STRUCTURAL_ATTACHMENT_TOP_REFERENCEDEND, STRUCTURAL_ATTACHMENT_BASE_REFERENCEDEND},
                          {{0, {"String_Family_StructuralAttachmentRefElementStart", 6105}},
                           {1, {"String_Family_StructuralAttachmentRefElementEnd", 6106}}});
    definitions.add(new ParamDefColumnAttJust(COLUMN_TOP_ATTACH_JUSTIFICATION_PARAM));
    definitions.add(new ParamDefColumnAttJust(COLUMN_BASE_ATTACH_JUSTIFICATION_PARAM));
    definitions.addCombos({COLUMN_BASE_ATTACH_CUT_PARAM, COLUMN_TOP_ATTACH_CUT_PARAM},
                          {{0, {"IDS_COL_ATTACHMENT_CUT_COL", 46849}},
                           {1, {"IDS_COL_ATTACHMENT_CUT_TARGET", 46850}},
                           {2, {"IDS_COL_ATTACHMENT_CUT_NOCUT", 46851}}});
    // The choices are added as 1, 2, 0, so that the case taken from the column comes last although
    // its number is the lowest.
    definitions.addCombos({STRUCTURAL_ANALYTICAL_BEAM_RIGID_LINK},
                          {{1, {"IDS_YES", 10184}}, {2, {"IDS_NO", 10185}}, {0, {"IDS_FROM_COLUMN", 53610}}});

    // Built by hand because one choice is conditional and has to come before the last one. The
    // order is 0, 1, 2, 4, 3 with the debug mode on and 0, 1, 2, 3 without it.
    auto* vertical = definitions.add(new ParamDefComboStatic(BEAM_V_JUSTIFICATION));
    vertical->add(0, ResourceId("IDS_TOP", 10880));
    vertical->add(1, ResourceId("IDS_CENTER", 10415));
    vertical->add(2, ResourceId("IDS_BOTTOM", 10882));
    if (DebugModes::Beams_AddFamilyOriginAsVerticalOffset)
        vertical->add(4, ResourceId("String_Family_FamilyOrigin", 6418));
    vertical->add(3, ResourceId("IDS_OTHER", 10918));
    // Center is 0 here but 1 in the vertical list above, so the numbers of the two parameters
    // can't be exchanged.
    definitions.addCombos(
        {BEAM_H_JUSTIFICATION},
        {{0, {"IDS_CENTER", 10415}}, {1, {"String_Family_BeamSide1", 6115}}, {2, {"String_Family_BeamSide2", 6116}}});
}

// Constructing this static object hands `addDefinitions` over to the table's setup; nothing else
// in the file calls it.
const ParamTableInit kInit(addDefinitions, false);

}  // namespace
