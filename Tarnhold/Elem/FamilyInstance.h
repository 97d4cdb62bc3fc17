// A placed occurrence of a family type.
#pragma once

#include "Elem/FamRef.h"
#include "TovelDB/Element.h"

class CurveDriver;
class FamilyParams;
class FamilySymbol;

class FamilyInstance : public Element {
    A_CLASS(FamilyInstance)
public:
    FamilyInstance(ADocument* doc, ElementId masterSymbolId);  // not yet in the document
    ~FamilyInstance() override;

    // ---- Type: users choose the master; the computed type is it or one of its slaves ------------------------------
    const FamilySymbol* getMasterFamilySymbol() const;
    ElementId getComputedSymbolId() const { return m_computedSymbolId; }
    FamilySymbol* getComputedSymbol();
    const FamilySymbol* getComputedSymbol() const;

    // ---- References, parallel to the family's dummy references --------------------------------------------------
    int getNumRefs() const { return m_refs.size(); }
    FamilyRef* getFamilyRef(int index) const;  // null past the end
    OwnerArr<FamilyRef>* getRefsForWrite();
    void addRef(FamilyRef* ref);  // takes it over
    void clearFamilyRefs();

    // ---- Parameters ---------------------------------------------------------------------------------------------
    const FamilyParams& getInstanceParams() const { return *m_pInstParams; }
    FamilyParams* getInstanceParamsForWrite();

    // ---- Curve --------------------------------------------------------------------------------------------------
    const CurveDriver* getCurveDriver() const override { return m_pCurveDriver.get(); }
    void acquireCurveDriver(CurveDriver* driver);
    bool isCurveDrivenColumnVertical() const;

protected:
    FamilyInstance();  // when a document is read
    ElementId getTypeId_() const override { return m_masterSymbolId; }

private:
    OwnerArr<FamilyRef> m_refs;
    Owner<FamilyParams> m_pInstParams;  // never null
    Owner<CurveDriver> m_pCurveDriver;
    ElementId m_masterSymbolId;
    ElementId m_computedSymbolId;
};
