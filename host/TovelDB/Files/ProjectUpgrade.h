// Brings a document of an older release up to date when it has just been read, together with the own documents of its
// families, and tells the user what that changed and what it could not do.
#pragma once

#include "TovelDB/Files/DocumentFile.h"

class DocumentUpgradeRun;

// The families' documents have been read.
void upgradeProject(ADocument* project, const DocumentUpgradeRun& upgrades, DocumentFile::OpenResult* result);
