// The types of a family: rows with a name and a complete set of parameter values, and the index of the current row.
//
// Copies of a table share rows until one is written, so a family with thousands of types can be saved for undo on every
// change. Request a row for writing only after making copies.
#pragma once

#include "Ostrel/AObject.h"
#include "Ostrel/AString.h"
#include "Ostrel/Arr.h"
#include "Ostrel/SharedConst.h"
#include "TovelDB/Parameters/FamilyParams.h"

#include <utility>
#include <vector>

class FieldVisit;
class ObjectReader;
class ObjectWriter;
template <class T>
struct FieldSerialiser;

class FamilyTypePair : public AObject {
    A_CLASS(FamilyTypePair)
public:
    FamilyTypePair() = default;
    FamilyTypePair(const AString& name, const FamilyParams& params) : m_name(name), m_params(params) {}

    AString m_name;
    FamilyParams m_params;
};

// The rows, in blocks. Copies share blocks and rows until they are written.
class FamilyTypeRows {
public:
    int size() const { return m_size; }
    const FamilyTypePair& operator[](int index) const;
    FamilyTypePair& getForWrite(int index);
    int find(const AString& name) const;  // the first one; -1 if there is none
    void append(SharedConst<FamilyTypePair> row);
    void removeAt(int index);
    void clear();

private:
    friend struct FieldSerialiser<FamilyTypeRows>;
    using Block = Arr<SharedConst<FamilyTypePair>>;
    // The block and the index within it.
    std::pair<int, int> locate(int index) const;

    std::vector<SharedConst<Block>> m_blocks;  // never empty
    int m_size = 0;
};

// Stored as a plain array of rows.
template <>
struct FieldSerialiser<FamilyTypeRows> {
    static void write(const FamilyTypeRows& rows, ObjectWriter& out);
    static void read(FamilyTypeRows& rows, ObjectReader& in);
    static bool visit(FamilyTypeRows& rows, FieldVisit& visit);
};

class FamilyTypeTable : public AObject {
    A_CLASS(FamilyTypeTable)
public:
    // What happens to the current row in appendOne.
    enum AppendMode : int {
        MakeCurrent = 1,  // the new row becomes the current one
        KeepCurrent = 2,
    };

    int size() const { return m_rows.size(); }
    bool isEmpty() const { return m_rows.size() == 0; }
    const FamilyTypePair& operator[](int index) const { return m_rows[index]; }
    FamilyTypePair& operator[](int index) { return m_rows.getForWrite(index); }

    // The current row; -1 if there is none.
    int getIndex() const { return isEmpty() ? -1 : m_index; }
    // Whether another row has become current and its values haven't been applied to the family yet.
    bool isCurrentNew() const { return m_isCurrentNew && getIndex() >= 0; }
    void currentTaken() { m_isCurrentNew = false; }
    void setIndex(int index);
    // Whether a row has exactly this name; otherwise, the index is -1.
    bool exists(const AString& name, int* index = nullptr) const;

    // Refused with a warning if the name is already used.
    bool appendOne(const FamilyTypePair& row, int mode = KeepCurrent);
    bool rename(int index, const AString& name);
    void remove(int index, int count = 1);
    void clear();

    // AObject
    void fieldsReplaced_() override;

private:
    void setCurrent(int index);

    FamilyTypeRows m_rows;
    int m_index = -1;
    bool m_isCurrentNew = false;
};
