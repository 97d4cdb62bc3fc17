// A linked document placed in this one. It has no graphics.
#pragma once

#include "Kernova/Instances/Instance.h"
#include "Ostrel/HostOrLinkElementId.h"
#include "TovelDB/Document/ADocument.h"

class GNode;
class Pick;
class TvlLinkSymbol;

class TvlLinkInstance : public Instance {
    A_CLASS(TvlLinkInstance)
public:
    TvlLinkInstance(ADocument* doc, const TvlLinkSymbol& type, const Trf& trf);
    const TvlLinkSymbol* getTvlLinkSymbol() const;
    const ADocument* getOtherADoc() const;                    // null if it can't be read
    bool isTopLevel_() const { return true; }                 // nested links are not loaded
    const DBView* getProxyDBView() const { return nullptr; }  // null: shows the linked document like the current view
    // Atoms that change with the link or the linked document.
    void addAtomsOfContent(Arr<Atom>* atoms) const;
    // The referenced node in the linked document; the transform maps its coordinates to this document.
    const GNode* getLinkedDocGNode(const GeomRef& ref, Trf* trf) const;

    // Element
    bool convertPickToGeomRef(const Pick& pick, GeomRef* ref) const override;
    bool convertGeomRefToPick(const GeomRef& ref, Pick* pick) const override;
    Err getPlaneFromGeomRef(const GeomRef& ref, Plane* plane, Arr<Atom>* parents) const override;

protected:
    TvlLinkInstance() = default;
};

// Null if there is no such element.
Element* getElementFromCorrectDocument(const ControlledConstDocAccess& doc, const HostOrLinkElementId& id,
                                       const DBView* = nullptr);
ElementId getCategoryIdInHostDocument(const ControlledConstDocAccess& doc, const HostOrLinkElementId& id);

// Conversion between references to a linked element in this document and the corresponding references in the linked
// document.
GeomRef makeLinkedGeomRef(ElementId linkInstanceId, const GeomRef& there);
GeomRef getLinkedDocGeomRef(const GeomRef& linked);
HostOrLinkElementId getReferencedElement(const GeomRef& ref);

// ---- Watched elements in linked documents
Pick makeLinkedPick(ElementId linkInstanceId, ForeignElemRef element);
ForeignElemRef getLinkedElement(const Pick& pick);  // invalid for an element of this document
// The transform maps the element's document to this one. The pick can also be an element of this document. Returns an
// error if there is no such element or its document can't be read.
Err getElementAndTrfForCopyWatch(const ADocument* doc, const Pick& pick, const Element** element, Trf* trf,
                                 const ADocument** other = nullptr);
