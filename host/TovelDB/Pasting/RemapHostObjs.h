// The last stage of a paste, which replaces placeholders with elements of the target. The family module implements it
// (DLLAccess_Tarnhold::remapHostObjsAfterPaste); these are its arguments.
#pragma once

#include "Ostrel/Arr.h"
#include "Ostrel/ElementId.h"
#include "Ostrel/Err.h"
#include "Ostrel/Kvo.h"
#include "TovelDB/Copying/CopyingEnumerations.h"

class ADocument;
class DBView;

// Reports the copies that are deleted because they have no host.
class RemapHostObjsContext {
public:
    struct DeletionReport {
        kvo::Set<ElementId> ids;
    };

    explicit RemapHostObjsContext(RemapHostObjsContextType::Enum type = RemapHostObjsContextType::Default,
                                  DeletionWarningMode::Enum mode = DeletionWarningMode::Default)
        : m_type(type), m_mode(mode) {}
    RemapHostObjsContextType::Enum getType() const { return m_type; }

    // Collects the elements without a host, and those deleted together with them or with the placeholders.
    void computeDeletionReport(ADocument* doc, const kvo::Set<ElementId>& dummies, const Arr<ElementId>& failed,
                               DeletionReport* report, const void* = nullptr) const;
    void postDeletionWarning(ADocument* doc, const DeletionReport& report) const;  // does nothing for an empty report

private:
    RemapHostObjsContextType::Enum m_type;
    DeletionWarningMode::Enum m_mode;
};

struct RemapHostObjsOptions {
    RemapHostObjsContext* m_pContext = nullptr;  // null: uses a default context
    bool m_bNoRegenerate = false;
    ElementId m_pasteAlignedToLevelId;
    bool* m_pAnyElementFailed = nullptr;
    kvo::Set<ElementId>* m_pFailedElemIds = nullptr;  // see the next flag
    bool m_bReturnFailedElemIds = false;
    kvo::Map<ElementId, ElementId>* m_pDummyToHostIdMap = nullptr;
    bool m_bCanKeepDummyHost = false;
    bool m_bModifyElementsIfNoHostFound = true;  // false: the document isn't changed
    kvo::Map<ElementId, kvo::Set<ElementId>>* m_pChildToOrigParentsMap = nullptr;
    bool m_bAlternateContext = false;
};

// For connecting new elements to what they touch, such as tags to rooms. Does nothing, because regeneration does this.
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
