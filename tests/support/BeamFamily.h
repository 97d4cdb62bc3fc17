// A family file with a timber beam, an I-joist, or a beam with any section. The planes at its ends allow each member
// its own length and set-backs. The origin is neither in the centre nor on a face.
#pragma once

#include "Authoring/NewFamily.h"
#include "Family/Family.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Views/StyleSettings.h"
#include "app/house/FrameFamilies.h"
#include "tests/Kernova/World.h"
#include "tests/support/LoadFamily.h"

#include <functional>

struct BeamFamily {
    double width = 0.5, height = 1.0;
    double originAboveBottom = 0.4;
    StructuralMaterialType::Enum material = StructuralMaterialType::Wood;
    double web = 0.0;               // the thickness of the web; 0: not an I-joist
    std::vector<XYZ> section = {};  // the corners in y and z; if set, the sizes are ignored
    bool isRound = false;           // with `width` as its diameter, centred on the line
    std::function<void(Family*)> drawMore = {};
    std::string name = {};  // by default from the shape and the whole width; families are identified by name

    // Loads the family into a project and returns its type.
    FamilySymbol* load(ADocument* project) const {
        const TempFile file;
        const char* shape = web > 0 ? "joist" : "beam";
        const AString path = (file.folder + "/" + (name.empty() ? shape + std::to_string(width) : name)).c_str();
        draw(path);
        return loadFamily(project, path);
    }

private:
    void draw(const AString& path) const {
        ADocument doc;
        initStyleSettings(&doc, UnitSystem::Metric);
        Family* family = createFamilyOfCategory(&doc, OST_StructuralFraming, false);
        ASSERT_TRUE(family);
        World::changeIn(&doc, [&] {
            family->setStructMaterialType(material);
            if (isRound)
                drawRoundBeam(&doc, width / 2);
            else if (section.empty())
                drawBeam(&doc, width, height, originAboveBottom, web);
            else
                drawBeam(&doc, section);
            if (drawMore)
                drawMore(family);
        });
        ASSERT_EQ(DocumentFile::saveAs(&doc, path), Err_Success);
    }
};
