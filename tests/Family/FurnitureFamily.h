// A family document to draw in.
#pragma once
#include "Family/Family.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Parameters/FamilyParams.h"
#include "TovelDB/Parameters/ParamEnumerations.h"
#include "TovelDB/Views/StyleSettings.h"
#include "tests/Kernova/World.h"

struct FurnitureFamily : World {
    Family* table = nullptr;

    FurnitureFamily() {
        change([&] {
            initStyleSettings(&doc, UnitSystem::Metric);
            table = new Family(&doc);
            doc.addElement(table);
            doc.setOwnerFamilyId(table->getId());
            doc.setFamilyOwned(true);
            table->setFamilyCategoryId(OST_Furniture);
        });
    }
};
