// Replaces an element with another wherever it is referred to, in the document and in families that hold copies of it.
// Each dependant updates itself through its partition helper.
#pragma once

#include "Ostrel/Arr.h"
#include "Ostrel/ElementId.h"
#include "Ostrel/Err.h"
#include "Ostrel/Kvo.h"
#include "TovelDB/Document/AppInfo.h"
#include "TovelDB/Document/DocumentEnumerations.h"

class GeomRef;

struct SubstitutionNodeType {
    enum Enum : int {
        Continue = 0,     // substitution goes on
        Substituted = 1,  // ends successfully; node of the editor's substitution
        Skip = 2,         // ends successfully
    };
};

struct SubstitutionStrategy {
    enum Enum : int {
        Editor = 3,
    };
};

class SubstitutionData {
public:
    // All strategies behave the same.
    explicit SubstitutionData(SubstitutionStrategy::Enum = SubstitutionStrategy::Editor,
                              SubstitutionNodeType::Enum nodeType = SubstitutionNodeType::Substituted)
        : m_nodeType(nodeType) {}
    SubstitutionNodeType::Enum getNodeType() const { return m_nodeType; }

private:
    SubstitutionNodeType::Enum m_nodeType;
};

class SubstitutionManager : public AppInfo {
    A_CLASS(SubstitutionManager)
public:
    using AppInfo::AppInfo;
    int getInfoType() const override { return AppInfoType::SubstitutionManager; }

    SubstitutionData& getSubstitutionDataForEditor(int strategy, int nodeType);
    // Updates the given dependants, stopping at the first error.
    Err updateForSubstitution(const kvo::Set<ElementId>& dependants, ElementId oldId, const Arr<ElementId>& newIds,
                              SubstitutionData* data);
    // Finds the dependants itself. All pairs are replaced simultaneously, so two elements can be swapped. References
    // keep their geometry tags; `geometry` is ignored.
    Err substituteAtRuntime(const Arr<ElementId>& oldIds, const Arr<ElementId>& newIds,
                            const kvo::Map<GeomRef, GeomRef>* geometry, SubstitutionData* data, int nodeType);

private:
    Err updateForPairs(ElementId dependantId, kvo::Map<ElementId, ElementId> pairs, SubstitutionData* data);
    SubstitutionData m_editorData;
};
