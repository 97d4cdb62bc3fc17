// A family document for drawing tests.
#pragma once
#include "Family/Family.h"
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
};
