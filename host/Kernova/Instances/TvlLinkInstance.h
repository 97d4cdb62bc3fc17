// Another document, placed in this one. It draws nothing.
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
    const ADocument* getOtherADoc() const;                    // null while it can't be read
    bool isTopLevel_() const { return true; }                 // links of links are not followed
    const DBView* getProxyDBView() const { return nullptr; }  // shows the linked document as the view here does
    // What changes where the link or something behind it does.
    void addAtomsOfContent(Arr<Atom>* atoms) const;
    // What a reference names in the other document; the transform leads from its coordinates to this document's.
    const GNode* getGNodeThere(const GeomRef& ref, Trf* trf) const;

    // Element
    bool convertPickToGeomRef(const Pick& pick, GeomRef* ref) const override;
    bool convertGeomRefToPick(const GeomRef& ref, Pick* pick) const override;
    Err getPlaneFromGeomRef(const GeomRef& ref, Plane* plane, Arr<Atom>* parents) const override;

protected:
    TvlLinkInstance() = default;
};

// Null when there is no such element.
Element* getElementFromCorrectDocument(const ControlledConstDocAccess& doc, const HostOrLinkElementId& id,
                                       const DBView* = nullptr);
ElementId getCategoryIdInHostDocument(const ControlledConstDocAccess& doc, const HostOrLinkElementId& id);

// What is referenced in a linked document. There it is a reference to an element of that document.
GeomRef makeLinkedGeomRef(ElementId linkInstanceId, const GeomRef& there);
GeomRef getGeomRefThere(const GeomRef& linked);
HostOrLinkElementId getReferencedElement(const GeomRef& ref);

// ---- What is watched in a linked document
Pick makeLinkedPick(ElementId linkInstanceId, ForeignElemRef element);
ForeignElemRef getLinkedElement(const Pick& pick);  // invalid for an element here
// The transform leads from the element's document to this one. An element here may be picked too. Non-zero when there
// is none, or its document can't be read.
Err getElementAndTrfForCopyWatch(const ADocument* doc, const Pick& pick, const Element** element, Trf* trf,
                                 const ADocument** other = nullptr);
