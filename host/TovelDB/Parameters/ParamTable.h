// The definitions of all built-in parameters, one table for the whole process. It is filled when it is first asked, by
// the functions that the libraries registered with ParamTableInit.
#pragma once

#include "Ostrel/ElementId.h"
#include "Ostrel/Err.h"

class AString;
class ParamDef;

class ParamTable {
public:
    // Takes the definition over. The first one of an id wins; a later one is dropped with a warning.
    Err addParam(ParamDef* definition);
    // A built-in parameter that nobody defined gets a plain definition of its kind.
    const ParamDef* getParamDef(ElementId id) const;

    bool isDefined(ElementId id) const;  // by a library, not plain
    int getNumDefinitions() const;       // of these
    static const ParamTable& get();
};

// The name of a built-in parameter whose definition has none: WINDOW_INSET is called "Window Inset".
AString getBuiltInParamName(ElementId id);

class ParamTableInit {
public:
    using FillFunction = Err (*)(ParamTable*);
    using FillProcedure = void (*)(ParamTable*);
    explicit ParamTableInit(FillFunction fill, bool flag = false);
    explicit ParamTableInit(FillProcedure fill, bool flag = false);
    ~ParamTableInit();  // takes the function's definitions out again
    ParamTableInit(const ParamTableInit&) = delete;
    ParamTableInit& operator=(const ParamTableInit&) = delete;
};
