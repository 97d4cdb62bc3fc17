// The joint types and genders of pipe connectors.
#pragma once

#include "TovelDB/Parameters/ParamDef.h"

class ConnectorJointTypeParamDefCombo : public ParamDefComboStatic {
    A_CLASS(ConnectorJointTypeParamDefCombo)
public:
    ConnectorJointTypeParamDefCombo();
};

class ConnectorGenderTypeParamDefCombo : public ParamDefComboStatic {
    A_CLASS(ConnectorGenderTypeParamDefCombo)
public:
    ConnectorGenderTypeParamDefCombo();
};
