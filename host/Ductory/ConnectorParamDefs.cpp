/*
 * Defines the value lists of two connector parameters, joint type and gender, and registers them
 * with the parameter table, together with two yes/no parameters. Each list fills itself in its
 * constructor, and a static object hands over the registering function during static
 * initialization.
 */
#include "Ductory/ConnectorParamDefs.h"

#include "Ostrel/ADDTable.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Parameters/ParamTable.h"

A_CLASS_DEF(ConnectorJointTypeParamDefCombo, ParamDefComboStatic, A_CREATE)
A_FIELDS(ConnectorJointTypeParamDefCombo, 0)
A_CLASS_DEF(ConnectorGenderTypeParamDefCombo, ParamDefComboStatic, A_CREATE)
A_FIELDS(ConnectorGenderTypeParamDefCombo, 0)

// In both lists, 0 (undefined) has no text.
ConnectorJointTypeParamDefCombo::ConnectorJointTypeParamDefCombo() : ParamDefComboStatic(CONNECTOR_JOINT_TYPE) {
    add(0, AString());
    add(1, ResourceId("IDS_JOINT_THREADED", 60701));
    add(2, ResourceId("IDS_JOINT_FLANGED", 60702));
    add(3, ResourceId("IDS_JOINT_WELDED", 60703));
    add(4, ResourceId("IDS_JOINT_GLUED", 60704));
}

ConnectorGenderTypeParamDefCombo::ConnectorGenderTypeParamDefCombo() : ParamDefComboStatic(CONNECTOR_GENDER_TYPE) {
    add(0, AString());
    add(1, ResourceId("IDS_GENDER_NEUTRAL", 60705));
    add(2, ResourceId("IDS_GENDER_MALE", 60706));
    add(3, ResourceId("IDS_GENDER_FEMALE", 60707));
}

namespace {

void addDefinitions(ParamTable* table) {
    // The table receives bare pointers from `new`, and nothing here deletes them.
    table->addParam(new ConnectorJointTypeParamDefCombo);
    table->addParam(new ConnectorGenderTypeParamDefCombo);
    for (const ElementId answered : {HYL_FAMILY_CONTENT_ANNOTATION_DISPLAY, LIGHT_UTILIZATION_COEFFICIENT_COMPUTED})
        table->addParam(new ParamDefYesNo(answered));
}

// Nothing else here refers to addDefinitions, so without this object the four parameters would not
// be registered.
const ParamTableInit kInit(addDefinitions, false);

}  // namespace
