// What a project says of itself: its name, number, client and address. Title blocks show it, as labels with these
// parameters.
#pragma once

#include "TovelDB/Document/UniqueElement.h"
#include "TovelDB/Project/ProjectTexts.h"

class ProjectInfo : public UniqueElement {
    A_CLASS(ProjectInfo)
public:
    static ElementId getProjectInfoId(const ADocument* doc);  // -1 while nobody has said anything
    static ProjectInfo* getOrCreate(ADocument* doc);

    // ---- Element ------------------------------------------------------------------------------------------------
    int getUniqueElementKey() const override { return kKey; }
    Err listParams(Arr<ElementId>* ids) const override;
    Owner<ParameterValue> getParameterValueImpl(ElementId paramId) const override;
    Err setParameterValueImpl(ElementId paramId, const ParameterValue* value) override;

private:
    static constexpr int kKey = 1005;  // goes on from those of UniqueElementKind

    ProjectInfo() = default;
    explicit ProjectInfo(ADocument* doc) : UniqueElement(doc) {}
};
