// The clipboards, one per type, and the current paste mode. Copying and pasting are commands and run in the transaction
// of the caller.
#pragma once

#include "Ostrel/Arr.h"
#include "Ostrel/ElementId.h"
#include "Ostrel/Err.h"
#include "Ostrel/Owner.h"
#include "Ostrel/Trf.h"
#include "TovelDB/Copying/CopyingEnumerations.h"
#include "TovelDB/Pasting/PasteArguments.h"

class ADocument;
class CuttingEnvironment;
class DBView;
class ElementCutting;

// Copies the elements; `view` is null for model elements. Fails if no environment can paste them: `messages` gives the
// reasons and the clipboard stays unchanged.
Err copyToClipboard(ADocument* doc, const DBView* view, const Arr<ElementId>& ids,
                    CuttingEnvOptionsOut* messages = nullptr, ClipboardType::Enum clipboard = ClipboardType::Elements);

struct PasteOptions {
    Trf trf;            // for vertical moves, includes the difference between the levels
    ElementId levelId;  // replaces the lowest level of the copies; -1 to keep it
    bool mayCreateLevels = false;
    CopyPasteOptions copying;
};
// Pastes the contents of the clipboard; can be repeated. All or nothing. Err_Forbidden, with a failure, if the elements
// can't be moved from their family into this document.
Err pasteFromClipboard(ADocument* doc, DBView* view, const PasteOptions& options = {},
                       Arr<ElementId>* pastedIds = nullptr, ClipboardType::Enum clipboard = ClipboardType::Elements);

// The source document of the clipboard; null if it is empty.
ADocument* getClipboard(const ADocument* doc, ClipboardType::Enum clipboard);
ElementCutting* getClipboardCutting(ClipboardType::Enum clipboard);
CuttingEnvironment* getClipboardEnvironment(ClipboardType::Enum clipboard);  // suggests where to paste
void setClipboard(ClipboardType::Enum clipboard, Owner<ElementCutting> cutting, Owner<CuttingEnvironment> environment);
void clearClipboards();

// The clipboard being filled or pasted. It is shared by all documents.
ClipboardType::Enum getPasteClipboardType(const ADocument* doc);
class SetPasteClipboard {
public:
    SetPasteClipboard(const ADocument* doc, ClipboardType::Enum clipboard);
    SetPasteClipboard(const ADocument* doc, const ElementCutting* cutting, bool);  // the one that holds the cutting
    ~SetPasteClipboard();
    SetPasteClipboard(const SetPasteClipboard&) = delete;
    explicit operator bool() const;  // false if it is empty

private:
    ClipboardType::Enum m_previous;
};

// Whether members of a group are being updated by copying them to the other groups of the type. Never the case, because
// groups are synchronised in a different way.
inline bool isInElementGroupPropagation(const ADocument*, ElementId) { return false; }

// How sketch planes are copied with the elements on them; a value of DummySketchPlaneCopyMode.
int enableDummySketchPlaneCopy();
void setDummySketchPlaneCopy(int mode);
