// Windows and doors, 1 wide and 2 high, for hosts that are drawn in place.
#pragma once

#include "app/house/InsertFamily.h"
#include "tests/Authoring/Building.h"
#include "tests/support/DrawnFamily.h"

struct OpenableBuilding : Building {
    // Building is constructed first, so the doc and files that load uses are ready when these
    // initialisers run.
    FamilySymbol *windows = load("Window", OST_Windows, 1), *doors = load("Door", OST_Doors, 0);

private:
    FamilySymbol* load(const std::string& name, ElementId category, double sill) {
        ADocument family;
        changeIn(&family, [&] { InsertFamily(&family, category, 1, 2, sill, 0.1); });
        // The TempFile is kept in files, so the saved family outlives this call, as its path has
        // to for loadFamily.
        files.push_back(std::make_unique<TempFile>());
        const AString path = (files.back()->folder + "/" + name).c_str();
        EXPECT_EQ(DocumentFile::saveAs(&family, path), Err_Success);
        return loadFamily(&doc, path);
    }
};
