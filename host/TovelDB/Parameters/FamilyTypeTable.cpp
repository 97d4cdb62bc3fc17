#define A_SOURCE "Family\\FamilyTypeTable"
#include "TovelDB/Parameters/FamilyTypeTable.h"

#include "Ostrel/ADDTable.h"
#include "Ostrel/DbgWarn.h"

A_CLASS_DEF(FamilyTypePair, AObject, A_CREATE)
A_FIELDS(FamilyTypePair, 0, A_F(m_name), A_F(m_params))
A_CLASS_DEF(FamilyTypeTable, AObject, A_CREATE)
A_FIELDS(FamilyTypeTable, 0, A_F_OPT(m_rows, 1, 0, 0), A_F(m_index), A_F(m_isCurrentNew))

FamilyTypeTable::FamilyTypeTable(const FamilyTypeTable& other) : AObject() { *this = other; }

FamilyTypeTable& FamilyTypeTable::operator=(const FamilyTypeTable& other) {
    if (this == &other)
        return *this;
    m_rows.clear();
    for (int i = 0; i < other.size(); ++i)
        m_rows.append(Owner<FamilyTypePair>(new FamilyTypePair(other[i].m_name, other[i].m_params)));
    m_index = other.m_index;
    m_isCurrentNew = other.m_isCurrentNew;
    return *this;
}

void FamilyTypeTable::setIndex(int index) { setCurrent(index >= 0 && index < size() ? index : -1); }

void FamilyTypeTable::setCurrent(int index) {
    m_isCurrentNew = m_isCurrentNew || index != m_index;
    m_index = index;
}

bool FamilyTypeTable::exists(const AString& name, int* index) const {
    int found = 0;
    while (found < size() && !(m_rows[found]->m_name == name))  // the first one, should a damaged table have two
        ++found;
    if (index)
        *index = found < size() ? found : -1;
    return found < size();
}

bool FamilyTypeTable::appendOne(const FamilyTypePair& row, int mode) {
    if (exists(row.m_name))
        return A_WARNED(false, "The type table already has a row named '" + row.m_name + "'");
    m_rows.append(Owner<FamilyTypePair>(new FamilyTypePair(row.m_name, row.m_params)));
    if (mode == MakeCurrent || m_index < 0)
        setCurrent(size() - 1);
    return true;
}

bool FamilyTypeTable::rename(int index, const AString& name) {
    int taken = -1;
    if (index < 0 || index >= size() || (exists(name, &taken) && taken != index))
        return false;
    m_rows[index]->m_name = name;
    return true;
}

void FamilyTypeTable::remove(int index, int count) {
    for (; count > 0 && index >= 0 && index < size(); --count) {
        m_rows.removeAt(index);
        m_isCurrentNew = m_isCurrentNew || m_index == index;
        if (m_index > index || m_index >= size())
            --m_index;
    }
}

void FamilyTypeTable::clear() {
    m_rows.clear();
    m_index = -1;
}
