// Upgrades a project from an older release after it has been read, including the content documents of its families, and
// tells the user what has changed and what couldn't be upgraded.
#pragma once

#include "TovelDB/Files/DocumentFile.h"

class DocumentUpgradeRun;

// Call this after the content documents of the families have been read.
void upgradeProject(ADocument* project, const DocumentUpgradeRun& upgrades, DocumentFile::OpenResult* result);
