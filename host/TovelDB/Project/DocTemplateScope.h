// What the templates of new documents are to take into account while somebody needs it.
#pragma once

#include "Ostrel/ElementId.h"

class DocTemplateScope {
public:
    // The category of the family that a new family document is made for; -1: none is made.
    ElementId getFamCatToUse() const { return m_famCatToUse; }
    void setFamCatToUse(ElementId categoryId) { m_famCatToUse = categoryId; }

    // Holds until the result goes.
    class SavingScope {
    public:
        explicit SavingScope(DocTemplateScope* scope, bool saving)
            : m_scope(scope), m_before(scope->m_isSavingLoadedFamily) {
            scope->m_isSavingLoadedFamily = saving;
        }
        ~SavingScope() { m_scope->m_isSavingLoadedFamily = m_before; }
        SavingScope(const SavingScope&) = delete;
        SavingScope& operator=(const SavingScope&) = delete;

    private:
        DocTemplateScope* m_scope;
        bool m_before;
    };
    [[nodiscard]] SavingScope setSavingLoadedFamily(bool saving = true) { return SavingScope(this, saving); }

private:
    ElementId m_famCatToUse;
    bool m_isSavingLoadedFamily = false;
};

DocTemplateScope* docTemplateScope();  // of this thread
