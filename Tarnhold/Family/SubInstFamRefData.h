// What the builder of sub-instances of nested shared families hands to the references of the nested instance.
#pragma once

#include "Ostrel/Arr.h"
#include "Ostrel/Kvo.h"

class ADocument;
class Family;
class FamilyRef;

struct SubInstFamRefData {
    ADocument* m_doc = nullptr;
    const Arr<const FamilyRef*>* m_refs = nullptr;       // the nested instance's references; the first one is asked
    const Arr<const FamilyRef*>* m_dummyRefs = nullptr;  // those of its family
    const kvo::Closure1<int, bool>* m_hasBeenLoadedAfter = nullptr;  // given a FamilyVersionKey
    const Family* m_family = nullptr;
};

struct CreateFamSubInstRefData {
    const Family* m_family = nullptr;  // of the sub-instance
};

struct CompareFamSubInstRefData {
    const Family* m_family = nullptr;  // of the sub-instance
};
