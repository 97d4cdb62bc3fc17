// What is on the clipboards, one for each kind, and how pasting works at the moment. Copying and pasting are commands:
// each belongs to the transaction of its caller.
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

// Copies the elements, without a view those of the model. Fails when no environment can paste them; the messages say
// why, and the clipboard stays as it was.
Err copyToClipboard(ADocument* doc, const DBView* view, const Arr<ElementId>& ids,
                    CuttingEnvOptionsOut* messages = nullptr, ClipboardType::Enum clipboard = ClipboardType::Elements);

struct PasteOptions {
    Trf trf;            // one that goes up or down already contains the difference between the levels
    ElementId levelId;  // takes the place of the lowest level that the copies stand on; -1: as they come
    bool mayCreateLevels = false;
    CopyPasteOptions copying;
};
// Pastes what was copied, as often as it is called. All or nothing: whatever fails, the document is as it was.
// Err_Forbidden when it may not go from its family into this document; then a failure is posted.
Err pasteFromClipboard(ADocument* doc, DBView* view, const PasteOptions& options = {},
                       Arr<ElementId>* pastedIds = nullptr, ClipboardType::Enum clipboard = ClipboardType::Elements);

// The document from which the clipboard's content comes; null while there is none.
ADocument* getClipboard(const ADocument* doc, ClipboardType::Enum clipboard);
ElementCutting* getClipboardCutting(ClipboardType::Enum clipboard);
CuttingEnvironment* getClipboardEnvironment(ClipboardType::Enum clipboard);  // which suggests where copies may go
void setClipboard(ClipboardType::Enum clipboard, Owner<ElementCutting> cutting, Owner<CuttingEnvironment> environment);
void clearClipboards();

// The clipboard that is being filled or pasted. Documents share them.
ClipboardType::Enum getPasteClipboardType(const ADocument* doc);
class SetPasteClipboard {
public:
    SetPasteClipboard(const ADocument* doc, ClipboardType::Enum clipboard);
    SetPasteClipboard(const ADocument* doc, const ElementCutting* cutting, bool);  // whichever has it
    ~SetPasteClipboard();
    SetPasteClipboard(const SetPasteClipboard&) = delete;
    explicit operator bool() const;  // whether there is anything on it

private:
    ClipboardType::Enum m_previous;
};

// Whether members of a group are brought to the other groups of its type by copying them. They are kept alike
// otherwise.
inline bool isInElementGroupPropagation(const ADocument*, ElementId) { return false; }

// How planes that copies lie on come along; a value of DummySketchPlaneCopyMode.
int enableDummySketchPlaneCopy();
void setDummySketchPlaneCopy(int mode);
