// Properties of fittings and accessories in building systems. All of them share one element per document for their
// centre lines, which are computed from their connectors.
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
