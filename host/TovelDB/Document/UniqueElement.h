// An element that is unique in its document, such as settings, the project origin or a registry.
#pragma once

#include "TovelDB/Document/Element.h"

class UniqueElement : public Element {
    A_CLASS(UniqueElement)
public:
    explicit UniqueElement(ADocument* doc) : Element(doc) {}
    ~UniqueElement() override;
    int getUniqueElementKey() const override = 0;  // a value of UniqueElementKind
    virtual int getPartitionTypeForGoesToSystemPartition() const { return -1; }

protected:
    UniqueElement() = default;
};
