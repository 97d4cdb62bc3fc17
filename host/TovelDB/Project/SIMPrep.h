// "Create similar": the defaults that a type sets before another instance like a given one is placed.
#pragma once

class ADocument;
class DBView;
class SymbolIdMgr;

class SIMPrep {
public:
    explicit SIMPrep(ADocument* doc) : m_doc(doc) {}
    virtual ~SIMPrep() = default;
    ADocument* getDocument() const { return m_doc; }

    // Sets the defaults used by the placement command.
    virtual void setSIMDef(SymbolIdMgr* defaults) = 0;

private:
    ADocument* m_doc;
};

// The context of the command.
class CSExtraData {
public:
    explicit CSExtraData(const DBView* view = nullptr) : m_view(view) {}
    const DBView* getDBView() const { return m_view; }

private:
    const DBView* m_view;
};
