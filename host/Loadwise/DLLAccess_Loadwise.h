// Structural analysis, as other modules reach it. The newest object counts; when it goes, the one before it comes
// back.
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

    // The analytical model of an instance. New ones are the caller's, who adds them to the document.
    virtual AnalyticalModel* createBeamModel(Element* /*instance*/) { return nullptr; }
    virtual AnalyticalModel* createBraceModel(Element* /*instance*/) { return nullptr; }
    virtual AnalyticalModel* createColumnModel(Element* /*instance*/) { return nullptr; }
    virtual AnalyticalModel* createFoundationModel(Element* /*instance*/) { return nullptr; }
    virtual Err acceptInstance(Element* /*instance*/) { return Err_Success; }  // else the model is not linked
    virtual ElementId getAnalyticalModelId(const Element* /*instance*/) const { return ElementId(); }
    virtual void setAnalyticalModelId(Element* /*instance*/, ElementId) {}
    virtual void addAnalyticalParents(const Element* /*instance*/, Arr<Atom>*) const {}
    // As the member lies, without the user's adjustments. Nothing is written without one.
    virtual void getNoAutoAdjustCurve(const Element* /*instance*/, Owner<GCurve>*) const {}

private:
    static DLLAccess_Loadwise* s_pInstance;
    DLLAccess_Loadwise* m_previous;
};
