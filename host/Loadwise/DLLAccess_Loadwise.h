// The interface to structural analysis for other modules. The most recently created object is active; when it is
// destroyed, the previous one takes over.
#pragma once

#include "Ostrel/Arr.h"
#include "Ostrel/ElementId.h"
#include "Ostrel/Err.h"
#include "Ostrel/Owner.h"

class ADocument;
class AnalyticalModel;
class Atom;
class Element;
class GCurve;

class DLLAccess_Loadwise {
public:
    DLLAccess_Loadwise() : m_previous(s_pInstance) { s_pInstance = this; }
    virtual ~DLLAccess_Loadwise() { s_pInstance = m_previous; }
    DLLAccess_Loadwise(const DLLAccess_Loadwise&) = delete;
    static DLLAccess_Loadwise& getInstance() { return *s_pInstance; }

    virtual bool isAnalyticalElement(const Element*) const { return false; }
    virtual bool excludesDocument(const ADocument*) const { return false; }
    virtual bool canAttach(const Element*, const Element* /*other*/) const { return false; }

    // The analytical model of an instance. The caller owns new models and adds them to the document.
    virtual AnalyticalModel* createBeamModel(Element* /*instance*/) { return nullptr; }
    virtual AnalyticalModel* createBraceModel(Element* /*instance*/) { return nullptr; }
    virtual AnalyticalModel* createColumnModel(Element* /*instance*/) { return nullptr; }
    virtual AnalyticalModel* createFoundationModel(Element* /*instance*/) { return nullptr; }
    virtual Err acceptInstance(Element* /*instance*/) { return Err_Success; }  // on an error, the model isn't linked
    virtual ElementId getAnalyticalModelId(const Element* /*instance*/) const { return ElementId(); }
    virtual void setAnalyticalModelId(Element* /*instance*/, ElementId) {}
    virtual void addAnalyticalParents(const Element* /*instance*/, Arr<Atom>*) const {}
    // The line without the user's adjustments. The output is unchanged if there is no model.
    virtual void getNoAutoAdjustCurve(const Element* /*instance*/, Owner<GCurve>*) const {}

private:
    static DLLAccess_Loadwise* s_pInstance;
    DLLAccess_Loadwise* m_previous;
};
