// Loads a family file into a project and returns its type; null if it doesn't contain one.
#pragma once

#include "Ostrel/ReportSinks.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/ElementTable.h"
#include "TovelDB/Files/ManageDocTemplates.h"
#include "Types/FamilySymbol.h"

#include <gtest/gtest.h>

#include <algorithm>

// Finds the loaded type by comparing the FamilySymbol ids before and after loading, and returns
// the first new one. A load that adds no new type id gives null, even if the family's types were
// there already.
inline FamilySymbol* loadFamily(ADocument* project, const AString& path) {
    const auto findTypes = [&] { return project->getElementTable().getIds(FamilySymbol::s_GetARunTimeClass()); };
    const std::vector<ElementId> before = findTypes();
    EXPECT_EQ(ManageDocTemplates::s_pManageDocTemplates()->loadFamilyDocument(project, path, nullptr, nullptr),
              Err_Success);
    // Left unclaimed, this report would make the test fail when it ends.
    claimReport("Uugh - could not find a preview-worthy view");
    for (const ElementId id : findTypes())
        if (std::find(before.begin(), before.end(), id) == before.end())
            return project->getElementAs<FamilySymbol>(id);
    return nullptr;
}
