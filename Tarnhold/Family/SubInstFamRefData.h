// Data passed to the references of a nested instance when sub-instances of nested shared families are created.
#pragma once

#include "Ostrel/Arr.h"
#include "Ostrel/Kvo.h"

class ADocument;
class Family;
class FamilyRef;

struct SubInstFamRefData {
    ADocument* m_doc = nullptr;
    const Arr<const FamilyRef*>* m_refs = nullptr;       // references of the nested instance; the first one is called
    const Arr<const FamilyRef*>* m_dummyRefs = nullptr;  // dummy references of its family
    const kvo::Closure1<int, bool>* m_hasBeenLoadedAfter = nullptr;  // takes a FamilyVersionKey
    const Family* m_family = nullptr;
};

struct CreateFamSubInstRefData {
    const Family* m_family = nullptr;  // of the sub-instance
};

struct CompareFamSubInstRefData {
    const Family* m_family = nullptr;  // of the sub-instance
};
