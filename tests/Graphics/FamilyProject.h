// A project in which tests create families and place their components.
#pragma once
#include "Family/Family.h"
#include "Family/FamilyMgr.h"
#include "Instances/FamilyInstance.h"
#include "Kernova/Datums/Level.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Views/StyleSettings.h"
#include "Types/FamilySymbol.h"
#include "tests/Kernova/World.h"

// Sets up a document with metric styles and a floor level at 0, then lets a test build families
// and place them there. The helpers that edit the document go through change, which hands their
// work to World::changeIn. DocumentHolder precedes Drawing in the base list because bases are
// built in that order and Drawing receives &doc.
struct FamilyProject : DocumentHolder, Drawing, testing::Test {
    Level* floor = nullptr;

    FamilyProject() : Drawing(&doc) {
        change([&] {
            initStyleSettings(&doc, UnitSystem::Metric);
            floor = addLevel(0);
        });
    }
    template <class Work>
    Err change(Work work) {
        return World::changeIn(&doc, work);
    }
    // Returns the type of a new family; `drawContent` draws its content and sets its properties.
    template <class Work>
    FamilySymbol* addFamily(const char* name, ElementId category, Work drawContent) {
        FamilySymbol* type = nullptr;
        change([&] {
            auto* family = draw(new Family(&doc));
            family->setName(name);
            family->setFamilyCategoryId(category);
            getOrCreateFamilyMgr(&doc)->addLoadedFamily(family->getId());
            {
                // Lives until the block ends, so drawContent runs under the family's id and the
                // symbol is created outside that scope.
                const FamIdSetter content(&doc, family->getId());
                drawContent(family);
            }
            type = draw(family->createSymbol());
            type->setName(name);
            type->setActive(true, &doc);
        });
        return type;
    }
    // The corners' z values bound the extrusion: (0, 0, 1) to (2, 3, 4) gives a 2 by 3 base
    // reaching from 1 to 4. Unlike place, it opens no change.
    ExtrusionElem* addBlock(const XYZ& from, const XYZ& to, bool isVoid = false) {
        VarSketch* outline = addSketch(addSketchPlane(addLevel(0)),
                                       {{from.x, from.y, 0}, {to.x, from.y, 0}, {to.x, to.y, 0}, {from.x, to.y, 0}});
        return ExtrusionElem::create(&doc, outline, from.z, to.z, isVoid);
    }
    FamilyInstance* place(const FamilySymbol* type, XYZ at, XYZ direction = {1, 0, 0}) {
        FamilyInstance* instance = nullptr;
        change([&] {
            instance = draw(
                FamilyInstance::create(&doc, at.data(), type->getId(), direction.data(), ElementId(), floor->getId()));
        });
        return instance;
    }
};
