// Which view gives the preview image of a document, or of a loaded family. A family with a document of its own is asked
// there; one whose document cannot be read gives neutral answers.
#pragma once

#include "Ostrel/Arr.h"
#include "Ostrel/ElementId.h"
#include "Ostrel/Err.h"

class ADocument;
class DBView;
class FamilyBase;
class FamilyDocument;

void getAllDBViewsForPreviewImage(const FamilyBase* family, Arr<DBView*>* views);
// A family id of -1 means the document itself.
bool isViewValidForPreview(ADocument* doc, ElementId familyId, ElementId viewId);
// Whether the view suits better than the reference; the answer tells that none can suit better.
bool isDBViewBetterMatch4FSP(ADocument* doc, ElementId familyId, ElementId viewId, ElementId referenceId, bool* answer);
// Keeps the choice, in a transaction of its own. All or nothing.
Err updateDocumentPreviewSettings(const FamilyBase* family, ElementId viewId);

ADocument* getPermanentFamilyContentDoc(ADocument* doc, const FamilyDocument* record);
