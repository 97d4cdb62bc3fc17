// The state of a document's file: its location, and what has changed since it was last saved.
#pragma once

#include "Ostrel/AString.h"
#include "Ostrel/ElementId.h"
#include "TovelDB/Document/ChangedElements.h"

#include <map>
#include <memory>
#include <string>
#include <typeindex>
#include <unordered_set>

class SqlDatabase;

struct DocumentFileState {
    // The file, or the path suggested for the first save.
    AString path;
    // Kept open while content documents may still have to be read. Null for content documents.
    std::shared_ptr<SqlDatabase> database;
    // Changes with each save. Shows whether the file at the path is still the one that was read or written.
    std::string saveId;
    // The document's number in the file; 0 is the top-level document.
    int documentIndex = 0;
    // The whole file must be written, because it is new or was upgraded.
    bool mustWriteAll = true;
    // Damaged elements were skipped, so the file must not be overwritten.
    bool onlySaveAs = false;
    ChangedElements unsavedElements;
    std::unordered_set<int> unsavedDependencies;
    // Families are saved without dependencies. The second applies to the file once the save has succeeded.
    bool lacksDependencies = false, leavesOutDependencies = false;
    std::unordered_set<int> unsavedAppInfos;
    bool warningsUnsaved = false;
    // Notes left by reading for later upgrades (getUpgradeNotes), by type.
    std::map<std::type_index, std::shared_ptr<void>> upgradeNotes;

    void elementChanged(ElementId id) { unsavedElements.add(id); }
    void allSaved() {
        mustWriteAll = false;
        unsavedElements.clear();
        unsavedDependencies.clear();
        lacksDependencies = leavesOutDependencies;
        unsavedAppInfos.clear();
        warningsUnsaved = false;
    }
};
