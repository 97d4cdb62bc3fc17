// A family that is drawn in a document of its own, saved, and loaded from its file.
#pragma once

#include "Authoring/NewFamily.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Views/StyleSettings.h"
#include "tests/Kernova/World.h"
#include "tests/support/LoadFamily.h"

// The work draws into the family's document; the file carries the family's name.
template <class Work>
FamilySymbol* loadDrawnFamily(ADocument* project, const char* name, ElementId category, Work work) {
    const TempFile file;
    const AString path = (file.folder + "/" + name).c_str();
    ADocument doc;
    initStyleSettings(&doc, UnitSystem::Metric);
    EXPECT_TRUE(createFamilyOfCategory(&doc, category, false));
    EXPECT_EQ(World::changeIn(&doc, [&] { work(&doc); }), Err_Success);
    EXPECT_EQ(DocumentFile::saveAs(&doc, path), Err_Success);
    return loadFamily(project, path);
}
