// Defaults for new elements: the default type of each category and type group, and parameter values for new instances.
#pragma once

#include "Ostrel/Arr.h"
#include "Ostrel/Kvo.h"
#include "TovelDB/Document/AppInfo.h"
#include "TovelDB/Document/DocumentEnumerations.h"
#include "TovelDB/Parameters/ParamStorage.h"

class ParameterValue;

struct ElementTypeGroup {
    enum Enum : int {
        WallType = 2,
        LevelType = 9,
        Level = 15,  // a level element, not a type
        ViewportType = 19,
        CalloutType = 22,
        LeaderStyle = 29,
    };
};

// Identifies the new elements that a set of values applies to.
struct ParamSetKey {
    A_RECORD(ParamSetKey)
public:
    ParamSetKey() = default;
    ParamSetKey(int type, ElementId categoryId, int other) : m_type(type), m_categoryId(categoryId), m_other(other) {}
    static ParamSetKey getUniqueParamSetKeyForType(ElementId typeId);

    bool operator<(const ParamSetKey& b) const {
        return m_type != b.m_type                  ? m_type < b.m_type
               : !(m_categoryId == b.m_categoryId) ? m_categoryId < b.m_categoryId
                                                   : m_other < b.m_other;
    }
    bool operator==(const ParamSetKey& b) const { return !(*this < b) && !(b < *this); }

    int m_type = 0;  // a ParamSetType
    ElementId m_categoryId;
    int m_other = -1;
};

class ParamSet : public AObject {
    A_CLASS(ParamSet)
public:
    bool isEmpty() const { return m_values.empty(); }
    Owner<ParameterValue> getParameterValue(ElementId paramId) const;  // null if it isn't in the set
    void setParameterValue(ElementId paramId, const ParameterValue& value);
    void listParams(Arr<ElementId>* ids) const;
    void clear() { m_values.clear(); }

private:
    kvo::Map<ElementId, ParamStorage> m_values;
};

class SymbolIdMgr : public AppInfo {
    A_CLASS(SymbolIdMgr)
public:
    explicit SymbolIdMgr(ADocument* doc);
    int getInfoType() const override { return AppInfoType::DefaultTypes; }

    // -1 if it isn't set or no longer exists.
    ElementId getDefFamilySymId(ElementId categoryId) const;
    void setDefFamilySymId(ElementId categoryId, ElementId typeId);
    ElementId getDefaultElementTypeId(int typeGroup) const;
    bool hasDefaultElementType(int typeGroup) const;  // also true if the type no longer exists
    void setDefaultElementTypeId(int typeGroup, ElementId typeId);
    // Makes each type the default for its category.
    void replaceDefSystemSymIds(const Arr<ElementId>& typeIds);
    ElementId getViewId() const { return m_viewId; }  // the view that the stored values come from
    void setViewId(ElementId viewId);

    const ParamSet* getParamSet(const ParamSetKey& key) const;  // null if there is none
    ParamSet* getParamSetForWrite(const ParamSetKey& key);
    void clearUniqueParamSet();  // the value sets of single types

    Err onElementDeletion(const Arr<ElementId>& ids, ADocument* doc) override;

protected:
    SymbolIdMgr() = default;

private:
    kvo::Map<ElementId, ElementId> m_byCategory;
    kvo::Map<int, ElementId> m_byTypeGroup;
    kvo::Map<ParamSetKey, ParamSet> m_paramSets;
    ElementId m_viewId;
};

const SymbolIdMgr* getSymbolIdMgr(const ADocument* doc);
SymbolIdMgr* getSymbolIdMgrForWrite(ADocument* doc);  // created on demand

// The values that the next instance copies from this one.
Err findInstParamSetToMatch(const Element* instance, ParamSet* values);

// Copies the source's listed and additional parameters, if they can be changed, or all of them with `all`. Does nothing
// without a source. An error doesn't stop the remaining values.
Err copyParams(const Element* from, Element* to, const Arr<ElementId>* excluded = nullptr, bool all = false);
Err copyParams(const ADocument* doc, const Element* from, ParamSet* to, const Arr<ElementId>* excluded = nullptr,
               bool all = false);
Err copyParams(const ADocument* doc, const ParamSet* from, Element* to, const Arr<ElementId>* excluded = nullptr,
               bool all = false);
Err copyParams(const ADocument* doc, const ParamSet* from, ParamSet* to, const Arr<ElementId>* excluded = nullptr,
               bool all = false);
