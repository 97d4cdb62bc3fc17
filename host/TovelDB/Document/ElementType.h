// A type holds what its elements have in common. If components need non-standard values, hidden copies of the type are
// created: slave types, which refer to their master.
#pragma once

#include "TovelDB/Document/Element.h"

class CSExtraData;
class FamilyBase;
class SIMPrep;

class ElementType : public Element {
    A_CLASS(ElementType)
public:
    explicit ElementType(ADocument* doc) : Element(doc) {}
    ~ElementType() override;

    // ---- Name ---------------------------------------------------------------------------------------------------
    const AString& getName(AString* name) const override;
    virtual void setName(const AString& name);
    virtual bool hasName() const { return true; }
    AString getFullName() const;  // family name and type name

    // ---- Family; overridden by family symbols --------------------------------------------------------------------
    virtual FamilyBase* getSymbolFamilyBase() { return nullptr; }
    virtual const FamilyBase* getSymbolFamilyBase() const { return nullptr; }
    virtual ElementId getSymbolFamilyId() const { return ElementId(); }
    virtual bool isInplaceFamSym() const { return false; }
    virtual bool canCreateInstanceOfSymbolInFamily(const FamilyBase*) const { return true; }
    virtual ElementType* createIdenticalSymbol(ADocument*) const { return nullptr; }
    virtual int getCreateInstanceCommand(ADocument*, const Element*, const CSExtraData*, Owner<SIMPrep>*) const {
        return -1;
    }

    // Whether the type can be purged.
    struct Purging {
        enum Enum : int {
            Never = 0,
            WhenUnused = 1,
            ButTheLast = 2,  // unless it is the last of its class
        };
    };
    virtual Purging::Enum getPurging() const { return Purging::Never; }

    // ---- Masters and slaves -------------------------------------------------------------------------------------
    virtual bool isASlave() const { return false; }
    void getAllMasterIds(kvo::Set<ElementId>* ids) const override;
    virtual void getAllMasterIdsImpl(kvo::Set<ElementId>*) const {}
    bool isSimilarType(const ElemRecAccess& other) const { return isSimilarTypeImpl(other); }

    // ---- Instances of the type ----------------------------------------------------------------------------------
    virtual Err getCommonTextBaseVec(double (*vector)[3]) const;
    virtual bool allowMirrorOrRotateZforInstance() const { return true; }
    virtual double getDefaultElevation() const { return 0.0; }
    virtual bool isDefaultElevationForced() const { return false; }
    virtual double getMinDepth() const { return 0.0; }
    virtual double getMinWidth() const { return 0.0; }
    virtual double getMinHeight() const { return 0.0; }
    bool canBeCopied() const { return canBeCopied_(); }

protected:
    ElementType() = default;  // used when a document is read
    virtual bool isSimilarTypeImpl(const ElemRecAccess& other) const;
    virtual bool canBeCopied_() const { return true; }
    virtual bool isValidDefaultFamilyType_(ElementId categoryId) const { return getCategoryId() == categoryId; }

private:
    AString m_name;
};
