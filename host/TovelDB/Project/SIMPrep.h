// "Create similar": what a type prepares before another instance is placed like a given one.
#pragma once

class ADocument;
class DBView;
class SymbolIdMgr;

class SIMPrep {
public:
    explicit SIMPrep(ADocument* doc) : m_doc(doc) {}
    virtual ~SIMPrep() = default;
    ADocument* getDocument() const { return m_doc; }

    // Sets the defaults that the command for placing starts with.
    virtual void setSIMDef(SymbolIdMgr* defaults) = 0;

private:
    ADocument* m_doc;
};

// Where the command was called.
class CSExtraData {
public:
    explicit CSExtraData(const DBView* view = nullptr) : m_view(view) {}
    const DBView* getDBView() const { return m_view; }

private:
    const DBView* m_view;
};
