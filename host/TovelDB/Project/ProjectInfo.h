// Project data such as name, number, client and address. Title blocks display it in labels with these parameters.
#pragma once

#include "TovelDB/Document/UniqueElement.h"
#include "TovelDB/Project/ProjectTexts.h"

class ProjectInfo : public UniqueElement {
    A_CLASS(ProjectInfo)
public:
    static ElementId getProjectInfoId(const ADocument* doc);  // -1 if no data was entered
    static ProjectInfo* getOrCreate(ADocument* doc);

    // ---- Element ------------------------------------------------------------------------------------------------
    int getUniqueElementKey() const override { return kKey; }
    Err listParams(Arr<ElementId>* ids) const override;
    Owner<ParameterValue> getParameterValueImpl(ElementId paramId) const override;
    Err setParameterValueImpl(ElementId paramId, const ParameterValue* value) override;

private:
    static constexpr int kKey = 1005;  // continues UniqueElementKind

    ProjectInfo() = default;
    explicit ProjectInfo(ADocument* doc) : UniqueElement(doc) {}
};
