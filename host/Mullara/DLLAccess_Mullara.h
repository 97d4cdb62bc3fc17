// Curtain grids, as other modules reach them. The last object made answers; its end brings the one before it back.
#pragma once

class Family;
class FamilySymbol;

class DLLAccess_Mullara {
public:
    DLLAccess_Mullara() : m_previous(s_pInstance) { s_pInstance = this; }
    virtual ~DLLAccess_Mullara() { s_pInstance = m_previous; }
    DLLAccess_Mullara(const DLLAccess_Mullara&) = delete;
    static DLLAccess_Mullara* getInstance() { return s_pInstance; }

    // New types of families that curtain grids place; the caller owns them. Null: an ordinary type will do.
    virtual FamilySymbol* createCurtainPanelType(const Family*) const { return nullptr; }
    virtual FamilySymbol* createMullionType(const Family*) const { return nullptr; }

private:
    static DLLAccess_Mullara* s_pInstance;
    DLLAccess_Mullara* m_previous;
};
