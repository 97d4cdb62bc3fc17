// What building systems keep with fittings and accessories: all of a document share one element for their centre lines,
// which finds those of each from its connectors.
#pragma once

#include "TovelDB/Helpers/DesignPropertyManager.h"

class Element;

class FittingProperties : public DesignPropertyManager {
    A_CLASS(FittingProperties)
public:
    explicit FittingProperties(Element* fitting);
    static bool areNeededBy(const Element* element);

    ElementId centerLineId() const override;
    int getFlags() const override;

protected:
    FittingProperties() = default;

private:
    Element* m_fitting = nullptr;
};
