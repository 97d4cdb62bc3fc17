// The definitions of all built-in parameters, one table for the whole process. It is filled when it is first asked, by the
// functions that the libraries registered with ParamTableInit.
#pragma once

#include "Ostrel/ElementId.h"
#include "Ostrel/Err.h"

class ParamDef;

class ParamTable {
public:
    // Takes the definition over. The first one of an id wins; a later one is dropped with a warning.
    Err addParam(ParamDef* definition);
    const ParamDef* getParamDef(ElementId id) const;

    static const ParamTable& get();

private:
    struct Impl;
    friend class ParamTableInit;
};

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
