// The definitions of all built-in parameters, shared by the whole process. Filled on first use by the functions that
// libraries have registered with ParamTableInit.
#pragma once

#include "Ostrel/ElementId.h"
#include "Ostrel/Err.h"

class AString;
class ParamDef;

class ParamTable {
public:
    // Takes ownership. The first definition of an id is kept; later ones are dropped with a warning.
    Err addParam(ParamDef* definition);
    // Built-in parameters without a definition get a plain one of their type.
    const ParamDef* getParamDef(ElementId id) const;

    bool isDefined(ElementId id) const;  // by a library
    int getNumDefinitions() const;       // defined by libraries
    static const ParamTable& get();
};

// The name of a built-in parameter whose definition has none: WINDOW_INSET becomes "Window Inset".
AString getBuiltInParamName(ElementId id);

class ParamTableInit {
public:
    using FillFunction = Err (*)(ParamTable*);
    using FillProcedure = void (*)(ParamTable*);
    explicit ParamTableInit(FillFunction fill, bool = false);
    explicit ParamTableInit(FillProcedure fill, bool = false);
    ~ParamTableInit();  // removes the definitions it has added
    ParamTableInit(const ParamTableInit&) = delete;
    ParamTableInit& operator=(const ParamTableInit&) = delete;
};
