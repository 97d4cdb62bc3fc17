// The instances of a group are copies of each other, and so are their dimensions. In debug mode
// FamDimConstrPropagateGroups, a rebuild only solves the constraints of the first instance of each group type (the
// root), and transfers the result to the others. Otherwise groups are ignored.
#pragma once

#include "Constraints/FamDimConstrMgrImpl.h"

#include <memory>

class FamDimConstrGroupRecord {
public:
    FamDimConstrGroupRecord(ElementId groupId, const ADocument* doc, const Arr<ElementId>& allGroups);
    ElementId getRootId() const { return m_rootId; }
    const Arr<ElementId>& getCopyIds() const { return m_copyIds; }
    void registerRootMember(ElementId id);
    ElementId getCopyElementId(ElementId rootMember, ElementId copyId) const;  // -1 if there is none

private:
    const ADocument* m_doc;
    ElementId m_rootId;
    Arr<ElementId> m_copyIds;
    kvo::Map<ElementId, kvo::Map<ElementId, ElementId>> m_members;  // by group instance: root member to its copy
};

class FamDimConstrGroupContext {
public:
    using Key = ElementIdIntPair;
    struct Copies {
        ElementId rootId;
        Arr<ElementId> groupIds;
        Arr<Key> keys;
    };

    FamDimConstrGroupContext(const ADocument* doc, const Family* family);
    static bool isOn();

    // Whether the constraint is added to the system. False for constraints in copies.
    bool admitsConstraint(const Key& key, ElementId groupId);
    Err mapKeyToCopies(const Key& key, Copies* copies) const;
    ElementId mapElementToCopy(ElementId id, ElementId from, ElementId to) const;
    Err remap(const DimValueExprOwner& expression, ElementId from, ElementId to, DimValueExprOwner* result) const;
    Err remap(const GrefAndDir& reference, ElementId from, ElementId to, GrefAndDir* result) const;
    Err remap(const ParamExpr& expression, ElementId from, ElementId to, ParamExpr* result) const;

private:
    ElementId getRecordedGroup(ElementId id) const;
    FamDimConstrGroupRecord* findRecord(ElementId groupId) const;

    const ADocument* m_doc;
    Arr<ElementId> m_allGroups;
    kvo::Map<ElementId, ElementId> m_groupOfElement;
    kvo::Map<ElementId, FamDimConstrGroupRecord*> m_recordOfGroup;
    Arr<std::unique_ptr<FamDimConstrGroupRecord>> m_records;
};

class FamDimConstrGroupPropagation {
public:
    FamDimConstrGroupPropagation(FamDimConstrMgrImpl& manager, const FamDimConstrGroupContext& groups)
        : m_mgr(manager), m_groups(groups) {}
    void run();

private:
    template <class Map>
    void propagate(Map* map, bool replace, const char* warning);

    FamDimConstrMgrImpl& m_mgr;
    const FamDimConstrGroupContext& m_groups;
};
