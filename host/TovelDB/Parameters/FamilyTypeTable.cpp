#define A_SOURCE "Family\\FamilyTypeTable"
#include "TovelDB/Parameters/FamilyTypeTable.h"

#include "Ostrel/ADDTable.h"
#include "Ostrel/DbgWarn.h"
#include "Ostrel/ObjectText.h"
#include "Ostrel/ObjectVisitor.h"

#include <algorithm>
#include <atomic>

A_CLASS_DEF(FamilyTypePair, AObject, A_CREATE)
A_FIELDS(FamilyTypePair, 0, A_F(m_name), A_F(m_params))
A_CLASS_DEF(FamilyTypeTable, AObject, A_CREATE)
A_FIELDS(FamilyTypeTable, 0, A_F_OPT(m_rows, 1, 0, 0), A_F(m_index), A_F(m_isCurrentNew))

// ---- Rows shared by copies -------------------------------------------------------------------------------------

namespace {

constexpr int kBlockSize = 32;  // writing a row copies its block and the list of blocks

// Copies the object if it is shared. The fence is needed because another thread may just have released it.
template <class T>
T& makeOwn(SharedConst<T>* shared) {
    if (shared->isShared())
        shared->reset(new T(**shared));
    std::atomic_thread_fence(std::memory_order_acquire);
    return const_cast<T&>(**shared);
}

}  // namespace

std::pair<int, int> FamilyTypeRows::locate(int index) const {
    if (index < 0 || index >= m_size)
        throwIndexOutOfRange(index, m_size);
    int block = 0;
    for (; index >= m_blocks[block]->size(); ++block)
        index -= m_blocks[block]->size();
    return {block, index};
}

const FamilyTypePair& FamilyTypeRows::operator[](int index) const {
    const auto [block, place] = locate(index);
    return *(*m_blocks[block])[place];
}

FamilyTypePair& FamilyTypeRows::getForWrite(int index) {
    const auto [block, place] = locate(index);
    return makeOwn(&makeOwn(&m_blocks[block])[place]);
}

int FamilyTypeRows::find(const AString& name) const {
    int index = 0;
    for (const SharedConst<Block>& block : m_blocks)
        for (const SharedConst<FamilyTypePair>& row : *block) {
            if (row->m_name == name)
                return index;
            ++index;
        }
    return -1;
}

void FamilyTypeRows::append(SharedConst<FamilyTypePair> row) {
    if (m_blocks.empty() || m_blocks.back()->size() >= kBlockSize)
        m_blocks.emplace_back(new Block);
    makeOwn(&m_blocks.back()).append(std::move(row));
    ++m_size;
}

void FamilyTypeRows::removeAt(int index) {
    const auto [block, place] = locate(index);
    makeOwn(&m_blocks[block]).removeAt(place);
    if (m_blocks[block]->empty())
        m_blocks.erase(m_blocks.begin() + block);
    --m_size;
}

void FamilyTypeRows::clear() {
    m_blocks.clear();
    m_size = 0;
}

void FieldSerialiser<FamilyTypeRows>::write(const FamilyTypeRows& rows, ObjectWriter& out) {
    out.beginArray();
    for (const auto& block : rows.m_blocks)
        for (const SharedConst<FamilyTypePair>& row : *block)
            fieldTypeOf<SharedConst<FamilyTypePair>>().write(&row, out);
    out.endArray();
}

void FieldSerialiser<FamilyTypeRows>::read(FamilyTypeRows& rows, ObjectReader& in) {
    rows.clear();
    for (ArrayReader elements(in); elements.next();) {
        SharedConst<FamilyTypePair> row;
        fieldTypeOf<SharedConst<FamilyTypePair>>().read(&row, in);
        if (!row)
            in.fail("An object is expected.");
        rows.append(std::move(row));
    }
}

bool FieldSerialiser<FamilyTypeRows>::visit(FamilyTypeRows& rows, FieldVisit& visit) {
    bool isChanged = false;
    for (auto& block : rows.m_blocks)
        isChanged |= visit.value(block);
    return isChanged;
}

// ---- The table -------------------------------------------------------------------------------------------------

// In a damaged file, the index may be out of range.
void FamilyTypeTable::fieldsReplaced_() { m_index = std::clamp(m_index, -1, size() - 1); }

void FamilyTypeTable::setIndex(int index) { setCurrent(index >= 0 && index < size() ? index : -1); }

void FamilyTypeTable::setCurrent(int index) {
    m_isCurrentNew = m_isCurrentNew || index != m_index;
    m_index = index;
}

bool FamilyTypeTable::exists(const AString& name, int* index) const {
    const int found = m_rows.find(name);
    if (index)
        *index = found;
    return found >= 0;
}

bool FamilyTypeTable::appendOne(const FamilyTypePair& row, int mode) {
    if (exists(row.m_name))
        return A_WARNED(false, "The type table already has a row named '" + row.m_name + "'");
    m_rows.append(SharedConst<FamilyTypePair>(new FamilyTypePair(row.m_name, row.m_params)));
    if (mode == MakeCurrent || m_index < 0)
        setCurrent(size() - 1);
    return true;
}

bool FamilyTypeTable::rename(int index, const AString& name) {
    int taken = -1;
    if (index < 0 || index >= size() || (exists(name, &taken) && taken != index))
        return false;
    (*this)[index].m_name = name;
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
