#include "TovelDB/Copying/RegisterCopyRepair.h"

#include <vector>

static std::vector<const RegisterCopyRepair*>& registered() {
    static auto* all = new std::vector<const RegisterCopyRepair*>;
    return *all;
}

RegisterCopyRepair::RegisterCopyRepair(Repair repair, Preparation preparation, Succession succession, For copies)
    : m_repair(repair), m_preparation(preparation), m_succession(succession), m_for(copies) {
    registered().push_back(this);
}
RegisterCopyRepair::~RegisterCopyRepair() { std::erase(registered(), this); }

void RegisterCopyRepair::callAll(ADocument* doc, const kvo::Set<ElementId>& copies, bool areNew) {
    for (const RegisterCopyRepair* one : registered())
        if (one->m_repair && (areNew || one->m_for == For::AllCopies))
            one->m_repair(doc, copies);
}

void RegisterCopyRepair::prepare(Element* copy, const kvo::Set<ElementId>& originals) {
    for (const RegisterCopyRepair* one : registered())
        if (one->m_preparation)
            one->m_preparation(copy, originals);
}

void RegisterCopyRepair::handOver(const Element& former, Element* copy, const kvo::Set<ElementId>& twins) {
    for (const RegisterCopyRepair* one : registered())
        if (one->m_succession)
            one->m_succession(former, copy, twins);
}
