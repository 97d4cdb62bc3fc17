// A family document in which tests do the everyday work of family authors.
#pragma once

#include "TovelDB/Parameters/ParamDef.h"
#include "tests/Loading/Shop.h"

struct AuthoredFamily : Shop {
    FamilyDraft draft;
    ADocument& doc = draft.doc;
    Drawing& author = draft.author;

    ElementId add(const char* name, ParamDef* definition, const ParamStorage& value) {
        definition->setName_(name);
        return draft.family->createParam(Owner<ParamDef>(definition), value);
    }
    void give(ElementId param, const ParamStorage& value) {
        draft.change([&] { EXPECT_EQ(draft.family->setValue(param, value), Err_Success); });
    }
};
