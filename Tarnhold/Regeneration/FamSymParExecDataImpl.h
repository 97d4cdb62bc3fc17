// The regeneration of a family for one type. Preparation fills the data (FamilySymbol::regenPrep), executing it
// regenerates the family with the type's values and gathers what its members contribute, and the result goes back to
// the type (FamilySymbol::regenFinish).
//
// A family with a document of its own is regenerated there: the values, and the elements that they name, cross over
// first, and the contributions come back. Any other family is regenerated in the project.
#pragma once

#include "Kernova/FamilyContent/ArrMembHistTable.h"
#include "Pictal/GLine.h"
#include "Regeneration/FamSymParExecData.h"
#include "TovelDB/Copying/ElemXCopyCore.h"
#include "TovelDB/Families/FamilyDocument.h"
#include "TovelDB/Parameters/FamilyParams.h"

class BoolCallback;
class FamSymProxy;
class FamSymRegenArgsHiData;
class ReplayItemsHolder;

class FamSymParExecDataImpl : public FamSymParExecData {
    A_CLASS(FamSymParExecDataImpl)
public:
    FamSymParExecDataImpl();
    ~FamSymParExecDataImpl() override;

    // ---- Where the family is ------------------------------------------------------------------------------------
    virtual ADocument* getDocument() const = 0;                   // the project
    virtual ElementId getFamilyId() const = 0;                    // -1 when the family has a document of its own
    virtual const FamilyDocument* getFamilyDocument() const = 0;  // null when it has none
    virtual const FamilyParams* getFamilyParams() const = 0;
    // Puts ids of the content document into the values. The map leads from the project to that document.
    virtual void remapFamilyParams(const kvo::Map<ElementId, ElementId>& big2Small) = 0;
    virtual const OwnerArr<ElemXCopyCore>* getElemXCopyCores() const = 0;  // null when nothing crosses over

    // ---- The request ---------------------------------------------------------------------------------------------
    bool m_bUseArrMembHist = false;  // members of arrays keep their indices
    Owner<FamSymProxy> m_oFamSymProxy;
    GLine m_stretchLine;  // degenerate when there is none
    Owner<FamSymRegenArgsHiData> m_oHiData;
    Owner<ReplayItemsHolder> m_oReplayItemsHolder;
    bool m_bBuildingReplayListOnly = false;  // records the changes of the content document, gathers nothing
    bool m_bMayBeStretchable = false;
    bool m_bStretchingFailed = false;
    bool m_bFamIsCuttableInSymbol = false;  // the type brings its own cuts for plans
    bool m_bResetGeomRefHandles = false;
    ArrMembHistTable m_arrMembHistTable;
    bool m_bUpgradeArrMembHist = false;
    bool m_bTagGeoms = false;
    bool m_bIncrementalRegen = false;
    bool m_bIsASlave = false;
    AString m_dbgString;

    // Not stored: they mean nothing in another process.
    const FamilySymbol* m_pPrototype = nullptr;  // that the type may have been stretched from
    BoolCallback* m_pCallback = nullptr;         // only where the family is regenerated in the project

protected:
    bool canExecute_() const override { return true; }
    Owner<ParallelizableExecutionResult> execute_() override;  // FamSymExecution.cpp
};

class FamSymParExecDataSingleDoc : public FamSymParExecDataImpl {
    A_CLASS(FamSymParExecDataSingleDoc)
public:
    FamSymParExecDataSingleDoc() = default;
    FamSymParExecDataSingleDoc(ADocument* doc, ElementId familyId, const FamilyParams* params)
        : m_doc(doc), m_familyId(familyId), m_params(params) {}

    ADocument* getDocument() const override { return m_doc; }
    ElementId getFamilyId() const override { return m_familyId; }
    const FamilyDocument* getFamilyDocument() const override { return nullptr; }
    const FamilyParams* getFamilyParams() const override { return m_params; }
    void remapFamilyParams(const kvo::Map<ElementId, ElementId>&) override {}
    const OwnerArr<ElemXCopyCore>* getElemXCopyCores() const override { return nullptr; }

private:
    ADocument* m_doc = nullptr;
    ElementId m_familyId;
    const FamilyParams* m_params = nullptr;  // the type's own
};

class FamSymParExecDataMultiDoc : public FamSymParExecDataImpl {
    A_CLASS(FamSymParExecDataMultiDoc)
public:
    ~FamSymParExecDataMultiDoc() override;
    ADocument* getDocument() const override { return m_pBigADoc; }
    ElementId getFamilyId() const override { return ElementId(); }
    const FamilyParams* getFamilyParams() const override { return &m_famParams; }
    void remapFamilyParams(const kvo::Map<ElementId, ElementId>& big2Small) override;
    const OwnerArr<ElemXCopyCore>* getElemXCopyCores() const override { return &m_elemXCopyCores; }

    ADocument* m_pBigADoc = nullptr;
    OwnerArr<ElemXCopyCore> m_elemXCopyCores;  // what the values name and the content document lacks
    FamilyParams m_famParams;                  // the type's, as far as the family knows them
};

class FamSymParExecDataSP : public FamSymParExecDataMultiDoc {
    A_CLASS(FamSymParExecDataSP)
public:
    const FamilyDocument* getFamilyDocument() const override { return m_pFamDoc; }

    const FamilyDocument* m_pFamDoc = nullptr;  // the family's own
};

// Can be executed in another process.
class FamSymParExecDataMP : public FamSymParExecDataMultiDoc {
    A_CLASS(FamSymParExecDataMP)
public:
    const FamilyDocument* getFamilyDocument() const override { return &m_famDoc; }

    FamilyDocument m_famDoc;
};
