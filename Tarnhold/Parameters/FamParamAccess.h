// Reads and writes single parameters of the given elements or, if there are none, of the current type in the family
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

    // Returns the value of the last element. `allSame` returns whether all others have the same one.
    Err getParamVal(ElementId paramId, ParamStorage* value, bool* allSame) const;
    Err setParamVal(ElementId paramId, const ParamStorage& value) const;
    int getLightSourceDefBits() const;  // 0 if the elements differ

private:
    ADocument* m_doc;
    Arr<ElementId> m_ids;
    FamilyBase* m_family = nullptr;  // only set if there are no ids
};
