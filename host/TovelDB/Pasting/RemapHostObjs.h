// The last stage of a paste: copies get real elements of the target in the place of placeholders. The family module
// does it (DLLAccess_Tarnhold::remapHostObjsAfterPaste); these are its orders and what it needs for them.
#pragma once

#include "Ostrel/Arr.h"
#include "Ostrel/ElementId.h"
#include "Ostrel/Err.h"
#include "Ostrel/Kvo.h"
#include "TovelDB/Copying/CopyingEnumerations.h"

class ADocument;
class DBView;

// Tells the user which copies go because nothing was found for them to stand on.
class RemapHostObjsContext {
public:
    struct DeletionReport {
        kvo::Set<ElementId> ids;
    };

    explicit RemapHostObjsContext(RemapHostObjsContextType::Enum type = RemapHostObjsContextType::Default,
                                  DeletionWarningMode::Enum mode = DeletionWarningMode::Default)
        : m_type(type), m_mode(mode) {}
    RemapHostObjsContextType::Enum getType() const { return m_type; }

    // The elements that found nothing, and those that go with them or with the placeholders.
    void computeDeletionReport(ADocument* doc, const kvo::Set<ElementId>& dummies, const Arr<ElementId>& failed,
                               DeletionReport* report, const void* = nullptr) const;
    void postDeletionWarning(ADocument* doc, const DeletionReport& report) const;  // none for an empty one

private:
    RemapHostObjsContextType::Enum m_type;
    DeletionWarningMode::Enum m_mode;
};

struct RemapHostObjsOptions {
    RemapHostObjsContext* m_pContext = nullptr;  // null: one of its own
    bool m_bNoRegenerate = false;
    ElementId m_pasteAlignedToLevelId;
    bool* m_pAnyElementFailed = nullptr;
    kvo::Set<ElementId>* m_pFailedElemIds = nullptr;  // with the next flag they are named here instead of deleted
    bool m_bReturnFailedElemIds = false;
    kvo::Map<ElementId, ElementId>* m_pDummyToHostIdMap = nullptr;
    bool m_bCanKeepDummyHost = false;
    bool m_bModifyElementsIfNoHostFound = true;  // false: nothing in the document changes
    kvo::Map<ElementId, kvo::Set<ElementId>>* m_pChildToOrigParentsMap = nullptr;
    bool m_bAlternateContext = false;
};

// Ties new elements to what they touch, such as tags to rooms. Regeneration does that already: it accepts.
struct UpdateElementsRelations {
    class Context {
    public:
        Context(ADocument*, const kvo::Set<ElementId>&) {}
        void setUsePostedWarningElements(bool) {}
        void setForFinishPaste(bool) {}
        void setDBViewHint(const DBView*) {}
        void setNeedRegeneration(bool) {}
    };
    static Err execute(const Context&) { return Err_Success; }
};
