// The loaded families of a document, found by name. One a document, kept with its application information.
#pragma once

#include "TovelDB/Families/FamilyMgrBase.h"

class ADocument;
class Element;
class Family;

class FamilyMgr : public FamilyMgrBase {
    A_CLASS(FamilyMgr)
public:
    explicit FamilyMgr(ADocument* doc) : FamilyMgrBase(doc) {}

    // The loaded family of that name, also when it is recorded by its surrogate; null when it is not loaded.
    Family* getLoadedFamilyByName(ADocument* doc, const AString& name) const;
    Family* getLoadedFamily(ADocument* doc, int index) const;

    // True: a new element is left alone. False: it joins the document's owner family.
    bool filterElement(Element* element, ADocument* doc) const override;
    bool dbgIsThisADimension(const Element* element) const override;

private:
    FamilyMgr() = default;
};

const FamilyMgr* getFamilyMgr(const ADocument* doc);
FamilyMgr* getFamilyMgrForWrite(ADocument* doc);
FamilyMgr* getOrCreateFamilyMgr(ADocument* doc);  // null where the document allows none
