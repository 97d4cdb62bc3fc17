// Draws a family in a separate document, saves it, and loads it from its file.
#pragma once

#include "Authoring/NewFamily.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Views/StyleSettings.h"
#include "tests/Kernova/World.h"
#include "tests/support/LoadFamily.h"

// `work` draws into the family's document. The file has the name of the family.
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
