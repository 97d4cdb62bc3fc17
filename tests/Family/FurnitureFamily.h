// A family document for drawing tests.
#pragma once
#include "Family/Family.h"
#include "Family/FamilyMgr.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Parameters/FamilyParams.h"
#include "TovelDB/Parameters/ParamEnumerations.h"
#include "TovelDB/Views/StyleSettings.h"
#include "tests/Kernova/World.h"
#include "tests/support/BareFamily.h"

struct FurnitureFamily : World {
    Family* table = nullptr;

    FurnitureFamily() {
        change([&] {
            initStyleSettings(&doc, UnitSystem::Metric);
            table = startBareFamily(&doc);
        });
    }
    // Turns the family document into a project that has loaded the family. Call this inside a change.
    void turnIntoProject(const char* name) {
        doc.setOwnerFamilyId(ElementId());
        doc.setFamilyOwned(false);
        family->releaseIntoHostADoc(table->getId());
        doc.deleteElementAndChildren(family->getId());
        getOrCreateFamilyMgr(&doc)->addLoadedFamily(table->getId());
        table->setName(name);
    }
};
