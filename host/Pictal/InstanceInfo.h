// A placed type: its id and the transform from its coordinates.
#pragma once

#include "Ostrel/AObject.h"
#include "Ostrel/ElementId.h"
#include "Ostrel/Trf.h"

// Pairs the id of a type with its placement and the document given at construction. The document
// is a plain pointer that isn't deleted here, so it has to outlive any use through getDocument(),
// which also returns it as writable although the constructor takes it as const.
class ADocument;

class InstanceInfo {
    A_RECORD(InstanceInfo)
public:
    InstanceInfo() = default;
    explicit InstanceInfo(const ADocument* doc, ElementId symbolId = ElementId(), const Trf& trf = Trf())
        : m_pDoc(const_cast<ADocument*>(doc)), m_symbolId(symbolId), m_trf(trf) {}

    ADocument* getDocument() const { return m_pDoc; }
    ElementId getSymbolId() const { return m_symbolId; }
    void setSymbolId(ElementId id) { m_symbolId = id; }
    const Trf& getTrf() const { return m_trf; }
    void setTrf(const Trf& trf) { m_trf = trf; }
    Trf* getTrfForWrite() { return &m_trf; }
    void concatTrf(const Trf& trf) { m_trf = trf * m_trf; }  // applied after the placement

private:
    ADocument* m_pDoc = nullptr;
    ElementId m_symbolId;
    Trf m_trf;
};
