// The options of the parameters that position framing relative to its location line.
#include "Instances/InstanceEnumerations.h"
#include "Ostrel/ResourceId.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Parameters/ParamDef.h"
#include "TovelDB/Parameters/ParamTable.h"

#include <initializer_list>

namespace {

struct Choice {
    int value;
    ResourceId text;
};

// These lists are defined above kInit because objects in one file are initialised from top to
// bottom, and addDefinitions reads them.
const std::initializer_list<Choice> kOptions = {
    {YZJustificationOption::Uniform, {"String_Family_JustificationUniform", 6425}},
    {YZJustificationOption::Independent, {"String_Family_JustificationIndependent", 6424}}};
const std::initializer_list<Choice> kSideways = {{YJustification::Origin, {"IDS_ORIGIN", 46702}},
                                                 {YJustification::Left, {"IDS_LEFT", 10878}},
                                                 {YJustification::Center, {"IDS_CENTER", 10415}},
                                                 {YJustification::Right, {"IDS_RIGHT", 10879}}};
// Shares the texts for origin and center with the sideways list, so a change to either resource
// shows up in both.
const std::initializer_list<Choice> kUpwards = {{ZJustification::Origin, {"IDS_ORIGIN", 46702}},
                                                {ZJustification::Top, {"IDS_TOP", 10880}},
                                                {ZJustification::Center, {"IDS_CENTER", 10415}},
                                                {ZJustification::Bottom, {"IDS_BOTTOM", 10882}}};

void addDefinition(ParamTable* table, ElementId param, std::initializer_list<Choice> choices) {
    // The options are added before the table receives the definition, because the pointer belongs
    // to the table after that.
    auto* definition = new ParamDefComboStatic(param);
    for (const Choice& choice : choices)
        definition->add(choice.value, choice.text);
    table->addParam(definition);  // takes ownership
}

// Defines seven parameters: the uniform or independent choice, then a y and z pair for the whole
// member, for its start and for its end. Each pair must use the sideways list for y and the
// upwards list for z.
void addDefinitions(ParamTable* table) {
    addDefinition(table, YZ_JUSTIFICATION, kOptions);
    addDefinition(table, Y_JUSTIFICATION, kSideways);
    addDefinition(table, Z_JUSTIFICATION, kUpwards);
    addDefinition(table, START_Y_JUSTIFICATION, kSideways);
    addDefinition(table, START_Z_JUSTIFICATION, kUpwards);
    addDefinition(table, END_Y_JUSTIFICATION, kSideways);
    addDefinition(table, END_Z_JUSTIFICATION, kUpwards);
}

// Nothing refers to this object by name. Constructing it is what passes addDefinitions on, so
// without it the function would have no caller.
const ParamTableInit kInit(addDefinitions, false);

}  // namespace
