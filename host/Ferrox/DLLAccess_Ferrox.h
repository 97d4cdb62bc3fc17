// Reinforcement, as other modules reach it. The last object made answers; its end brings the one before it back.
#pragma once

class ADocument;
class FamilyBase;
class FamilyTypeTable;

class DLLAccess_Ferrox {
public:
    DLLAccess_Ferrox() : m_previous(s_pInstance) { s_pInstance = this; }
    virtual ~DLLAccess_Ferrox() { s_pInstance = m_previous; }
    DLLAccess_Ferrox(const DLLAccess_Ferrox&) = delete;
    static DLLAccess_Ferrox* getInstance() { return s_pInstance; }

    // Gives a new family of rebar shapes what its shapes are made of.
    virtual void prepareRebarShapeFamily(ADocument*, FamilyBase*) {}
    // Where the shapes of a family keep the values of their types; null for all other families.
    virtual FamilyTypeTable* getTypeTable(FamilyBase*) { return nullptr; }

private:
    static DLLAccess_Ferrox* s_pInstance;
    DLLAccess_Ferrox* m_previous;
};
