// Settings that are taken into account when documents are created from templates.
#pragma once

#include "Ostrel/ElementId.h"

class DocTemplateScope {
public:
    // The category of the family to create in a new family document; -1 for none.
    ElementId getFamCatToUse() const { return m_famCatToUse; }
    void setFamCatToUse(ElementId categoryId) { m_famCatToUse = categoryId; }

    // Applies until destroyed.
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

DocTemplateScope* docTemplateScope();  // one per thread
