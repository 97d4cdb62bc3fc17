// Chooses the view for the preview image of a document or of a loaded family. If a family has its own document, the
// views there are used; if that document can't be read, the answers are neutral.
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
// Whether the view is a better choice than the reference view. `answer` is set if no other view can be better.
bool isDBViewBetterMatch4FSP(ADocument* doc, ElementId familyId, ElementId viewId, ElementId referenceId, bool* answer);
// Stores the choice in its own transaction. All or nothing.
Err updateDocumentPreviewSettings(const FamilyBase* family, ElementId viewId);

ADocument* getPermanentFamilyContentDoc(ADocument* doc, const FamilyDocument* record);
