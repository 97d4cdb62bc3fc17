// A separate family document, as drawn by a user.
#pragma once

#include "Family/Family.h"
#include "Ostrel/Millimetres.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Views/StyleSettings.h"
#include "tests/Kernova/World.h"
#include "tests/support/BareFamily.h"

struct FamilyFile : Drawing {
    ADocument doc;
    Family* family = nullptr;

    FamilyFile() : Drawing(&doc) {
        change([&] {
            initStyleSettings(&doc, UnitSystem::Metric);
            family = startBareFamily(&doc);
        });
    }
    // Runs the work as a change of this document and expects it to succeed, so that a refused
    // drawing step is noticed here and not in a later load.
    template <class Work>
    void change(Work work) {
        EXPECT_EQ(Err_Success, World::changeIn(&doc, work));
    }
};
