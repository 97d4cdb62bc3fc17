// Draws the family of a fitting or a tank: a block with a pipe connector in the centre of some of its sides.
#pragma once

#include "Authoring/NewFamily.h"
#include "Connectors/FamilyConnectorEnumerations.h"
#include "Ductory/ConnectorElem.h"
#include "Family/Family.h"
#include "Kernova/Drawing.h"
#include "Kernova/Forms/ExtrusionElem.h"
#include "TovelDB/Views/StyleSettings.h"
#include "tests/Kernova/World.h"

// Builds a test family from a box centred on the origin and one piping connector per entry in
// `sides`. Set the fields first, then call draw on the document that is to hold the family. Style
// settings and the family come before World::changeIn, and the box, connectors and type are added
// inside it.
struct FittingFamily {
    ElementId category;
    int behavior = 0;
    PartType::Enum part = PartType::None;
    std::vector<XYZ> sides;  // directions from the centre
    XYZ size{1, 1, 1};

    void draw(ADocument* doc) const {
        initStyleSettings(doc, UnitSystem::Metric);
        auto* family = createFamilyOfCategory(doc, category, false);
        World::changeIn(doc, [&] {
            Drawing d(doc);
            family->setBehaviorType(behavior);
            family->setPartType(part);
            const XYZ half = 0.5 * size;
            ExtrusionElem::create(
                doc,
                d.addSketch(d.addSketchPlane(d.addPlane(2, 0)),
                            {{-half.x, -half.y, 0}, {half.x, -half.y, 0}, {half.x, half.y, 0}, {-half.x, half.y, 0}}),
                -half.z, half.z);
            // Scaling per axis needs unit axis directions: with size (4, 2, 2), side (1, 0, 0)
            // lands at (2, 0, 0), the centre of that face.
            for (const XYZ& side : sides)
                ConnectorElem::create(doc, {half.x * side.x, half.y * side.y, half.z * side.z}, side,
                                      ConnectorDomainType::Piping);
            ConnectorElem::computeAndSetFamilyData(family, family);
            d.addType("Small");
        });
    }
};
