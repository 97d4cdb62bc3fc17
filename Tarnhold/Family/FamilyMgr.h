// The loaded families of a document, by name. There is one manager per document, stored with its application data.
#pragma once

#include "TovelDB/Families/FamilyMgrBase.h"

class ADocument;
class Element;
class Family;

class FamilyMgr : public FamilyMgrBase {
    A_CLASS(FamilyMgr)
public:
    explicit FamilyMgr(ADocument* doc) : FamilyMgrBase(doc) {}

    // The loaded family with this name, even if it is recorded by its surrogate; null if it isn't loaded.
    Family* getLoadedFamilyByName(ADocument* doc, const AString& name) const;
    Family* getLoadedFamily(ADocument* doc, int index) const;

    // True if a new element stays outside the document's owner family, false if it joins it.
    bool filterElement(Element* element, ADocument* doc) const override;
    bool dbgIsThisADimension(const Element* element) const override;

private:
    FamilyMgr() = default;
};

const FamilyMgr* getFamilyMgr(const ADocument* doc);
FamilyMgr* getFamilyMgrForWrite(ADocument* doc);
FamilyMgr* getOrCreateFamilyMgr(ADocument* doc);  // null if the document doesn't allow one
