// Reads and writes one parameter at a time: on the given elements, or, without any, on the current type of the family
// document.
#pragma once

#include "Ostrel/Arr.h"
#include "Ostrel/ElementId.h"
#include "Ostrel/Err.h"

class ADocument;
class FamilyBase;
class ParamStorage;

class FamParamAccess {
public:
    FamParamAccess(ADocument* doc, const Arr<ElementId>& ids);

    // The value of the last element; allSame tells whether the others agree with it.
    Err getParamVal(ElementId paramId, ParamStorage* value, bool* allSame) const;
    Err setParamVal(ElementId paramId, const ParamStorage& value) const;
    int getLightSourceDefBits() const;  // 0 when the elements differ

private:
    ADocument* m_doc;
    Arr<ElementId> m_ids;
    FamilyBase* m_family = nullptr;  // only without ids
};
