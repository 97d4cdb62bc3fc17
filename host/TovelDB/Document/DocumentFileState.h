// What a document remembers of its file: where it is, and what has changed since it was last written.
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
    // Of the file, or where the document is meant to be saved first.
    AString path;
    // Open as long as content documents may have to be read from it. Content documents have none of their own.
    std::shared_ptr<SqlDatabase> database;
    // Changes with each save: tells whether the file at the path is still the one that was read or written.
    std::string saveId;
    // The document's number within the file; 0 is the host document.
    int documentIndex = 0;
    // Nothing of the file can be kept: never saved, or upgraded.
    bool mustWriteAll = true;
    // Damaged elements were left out: the file must not be overwritten.
    bool onlySaveAs = false;
    ChangedElements unsavedElements;
    std::unordered_set<int> unsavedDependencies;
    bool lacksDependencies = false;  // the file was saved as a family
    std::unordered_set<int> unsavedAppInfos;
    bool warningsUnsaved = false;
    // Left by the reading for later upgrades (getUpgradeNotes), by the type of the notes.
    std::map<std::type_index, std::shared_ptr<void>> upgradeNotes;

    void elementChanged(ElementId id) { unsavedElements.add(id); }
    void allSaved() {
        mustWriteAll = false;
        unsavedElements.clear();
        unsavedDependencies.clear();
        unsavedAppInfos.clear();
        warningsUnsaved = false;
    }
};
