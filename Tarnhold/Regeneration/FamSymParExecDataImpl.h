// The regeneration of a family for one type. FamilySymbol::regenPrep fills in the data; execution regenerates the
// family with the type's values and gathers the contributions of its members; FamilySymbol::regenFinish stores the
// result in the type.
//
// A family with its own document is regenerated there: the values and the elements they refer to are copied into it
// first, and the contributions are brought back. Any other family is regenerated in the project.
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

    // ---- Location of the family ---------------------------------------------------------------------------------
    virtual ADocument* getDocument() const = 0;                   // the project
    virtual ElementId getFamilyId() const = 0;                    // -1 if the family has its own document
    virtual const FamilyDocument* getFamilyDocument() const = 0;  // null if it has none
    virtual const FamilyParams* getFamilyParams() const = 0;
    // Replaces ids in the values with those of the content document. `big2Small` maps project ids to them.
    virtual void remapFamilyParams(const kvo::Map<ElementId, ElementId>& big2Small) = 0;
    virtual const OwnerArr<ElemXCopyCore>* getElemXCopyCores() const = 0;  // null if no elements need to be copied

    // ---- The request ---------------------------------------------------------------------------------------------
    bool m_bUseArrMembHist = false;  // members of arrays keep their indices
    Owner<FamSymProxy> m_oFamSymProxy;
    GLine m_stretchLine;  // degenerate if there is none
    Owner<FamSymRegenArgsHiData> m_oHiData;
    Owner<ReplayItemsHolder> m_oReplayItemsHolder;
    bool m_bBuildingReplayListOnly = false;  // only records the changes to the content document
    bool m_bMayBeStretchable = false;
    bool m_bStretchingFailed = false;
    bool m_bFamIsCuttableInSymbol = false;  // the type has its own pieces for plans
    bool m_bResetGeomRefHandles = false;
    ArrMembHistTable m_arrMembHistTable;
    bool m_bUpgradeArrMembHist = false;
    bool m_bTagGeoms = false;
    bool m_bIncrementalRegen = false;
    bool m_bIsASlave = false;
    AString m_dbgString;

    // Not stored, because they are meaningless in another process.
    const FamilySymbol* m_pPrototype = nullptr;  // the type may have been stretched from it
    BoolCallback* m_pCallback = nullptr;         // only used if the family is regenerated in the project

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
    OwnerArr<ElemXCopyCore> m_elemXCopyCores;  // elements that the values refer to and the content document lacks
    FamilyParams m_famParams;                  // the type's values, limited to parameters of the family
};

class FamSymParExecDataSP : public FamSymParExecDataMultiDoc {
    A_CLASS(FamSymParExecDataSP)
public:
    const FamilyDocument* getFamilyDocument() const override { return m_pFamDoc; }

    const FamilyDocument* m_pFamDoc = nullptr;  // the family's own
};

// Used with the switch FamSymRegenMultiProcess. It owns all its data, as another process would need, but is executed in
// this one.
class FamSymParExecDataMP : public FamSymParExecDataMultiDoc {
    A_CLASS(FamSymParExecDataMP)
public:
    const FamilyDocument* getFamilyDocument() const override { return &m_famDoc; }

    FamilyDocument m_famDoc;
};
