// The types that a family offers: rows with a name and a full set of parameter values, and which row is current.
#pragma once

#include "Ostrel/AObject.h"
#include "Ostrel/AString.h"
#include "Ostrel/Arr.h"
#include "Ostrel/Owner.h"
#include "TovelDB/Parameters/FamilyParams.h"

#include <algorithm>

class FamilyTypePair : public AObject {
    A_CLASS(FamilyTypePair)
public:
    FamilyTypePair() = default;
    FamilyTypePair(const AString& name, const FamilyParams& params) : m_name(name), m_params(params) {}

    AString m_name;
    FamilyParams m_params;
};

class FamilyTypeTable : public AObject {
    A_CLASS(FamilyTypeTable)
public:
    // How appendOne treats the current row.
    enum AppendMode : int {
        MakeCurrent = 1,  // the new row becomes the current one
        KeepCurrent = 2,
    };

    FamilyTypeTable() = default;
    FamilyTypeTable(const FamilyTypeTable& other);
    FamilyTypeTable& operator=(const FamilyTypeTable& other);

    int size() const { return m_rows.size(); }
    bool isEmpty() const { return m_rows.size() == 0; }
    const FamilyTypePair& operator[](int index) const { return *m_rows[index]; }
    FamilyTypePair& operator[](int index) { return *m_rows[index]; }

    // The current row; -1 when there is none.
    int getIndex() const { return isEmpty() ? -1 : m_index; }
    // Whether another row has become the current one, and the family has yet to take its values.
    bool isCurrentNew() const { return m_isCurrentNew && getIndex() >= 0; }
    void currentTaken() { m_isCurrentNew = false; }
    void setIndex(int index);
    // Whether there is a row of exactly that name; the index is -1 when not.
    bool exists(const AString& name, int* index = nullptr) const;

    // Refused with a warning when the name is taken.
    bool appendOne(const FamilyTypePair& row, int mode = KeepCurrent);
    bool rename(int index, const AString& name);
    void remove(int index, int count = 1);
    void clear();

    // AObject
    void fieldsReplaced_() override { m_index = std::clamp(m_index, -1, size() - 1); }  // a damaged file may go beyond

private:
    void setCurrent(int index);

    OwnerArr<FamilyTypePair> m_rows;
    int m_index = -1;
    bool m_isCurrentNew = false;
};
