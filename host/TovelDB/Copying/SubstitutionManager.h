// Puts one element in the place of another wherever it is named, in the document and in the families that hold copies
// of it. Each dependant follows through its partition helper.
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
        Substituted = 1,  // end with success; node of the editor's substitution
        Skip = 2,         // end with success
    };
};

struct SubstitutionStrategy {
    enum Enum : int {
        Editor = 3,  // substitution in the family editor
    };
};

class SubstitutionData {
public:
    // All strategies work alike.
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
    // Tells the given dependants. The first error ends it.
    Err updateForSubstitution(const kvo::Set<ElementId>& dependants, ElementId oldId, const Arr<ElementId>& newIds,
                              SubstitutionData* data);
    // Finds the dependants itself. Several pairs count at the same time: two elements may change places. References
    // keep the tags of their geometry, whatever the map says.
    Err substituteAtRuntime(const Arr<ElementId>& oldIds, const Arr<ElementId>& newIds,
                            const kvo::Map<GeomRef, GeomRef>* geometry, SubstitutionData* data, int nodeType);

private:
    Err updateForPairs(ElementId dependantId, kvo::Map<ElementId, ElementId> pairs, SubstitutionData* data);
    SubstitutionData m_editorData;
};
