/*
 * Finds the transforms under which the solids of a type coincide with themselves or with their
 * mirror image, and offers them to other modules. Both queries lead to getRange, which keeps one
 * Symmetries object per type in the document's temporary regeneration data and replaces it when
 * the type has new graphics. Callers get a copy of the stored range.
 */
#include "Kitwise/DLLAccess_Kitwise.h"

#include "Formex/Geometry.h"
#include "Formex/GeometryData.h"
#include "Formex/TrfRange.h"
#include "Pictal/GFilterTestData.h"
#include "Pictal/GRep.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/AtomType.h"
#include "TovelDB/Document/Element.h"
#include "TovelDB/Regeneration/GRepAccessSetter.h"
#include "TovelDB/Regeneration/RegenTempDataEntry.h"

#include <algorithm>
#include <vector>

// Constant initialization comes before all constructors that run at startup, so this can't
// overwrite an object that has already registered itself.
DLLAccess_Kitwise* DLLAccess_Kitwise::s_pInstance = nullptr;

namespace {
DLLAccess_Kitwise s_interface;

// The solids of a type, either unchanged or mirrored like the types of mirrored components.
OwnerArr<GeometryData> describe(const Element& type, bool isMirrored) {
    Arr<const GBRep*> solids;
    Arr<Trf> places;
    GRepAccessSetter::parseForGeometries(&type, &solids, nullptr, &places);
    std::vector<Owner<GeometryData>> datas;
    // The mirrored case flips y: (1, 2, 3) becomes (1, -2, 3).
    const Trf mirror({1, 0, 0}, {0, isMirrored ? -1.0 : 1.0, 0}, {0, 0, 1}, XYZ());
    for (int i = 0; i < solids.size(); ++i) {
        const auto* solid = asKindOf<const Geometry>(solids[i]);
        // Copied because the transform below would otherwise change the type's own graphics.
        // Solids without faces are left out, as are those whose transform fails or whose data is
        // invalid.
        Owner<Geometry> placed = solid && solid->getNumFaces() > 0 ? solid->copy() : Owner<Geometry>();
        if (placed && !placed->transform(mirror * places[i]))
            if (Owner<GeometryData> data(new GeometryData(*placed)); data->isValid())
                datas.push_back(std::move(data));
    }
    // Makes the order depend on the solids themselves; those that compare equal stay in the order
    // of the graphics.
    std::ranges::stable_sort(datas, [](const Owner<GeometryData>& a, const Owner<GeometryData>& b) {
        return a->isLessForCompatibilityOrdering(*b);
    });
    OwnerArr<GeometryData> sorted;
    for (Owner<GeometryData>& data : datas)
        sorted.append(std::move(data));
    return sorted;
}

// Computed once per type, for all of its components.
class Symmetries : public RegenTempDataEntry {
public:
    explicit Symmetries(const Element& type) : RegenTempDataEntry(false), m_graphics(type.getSharedGRep()) {
        const OwnerArr<GeometryData> solids = describe(type, false), mirrored = describe(type, true);
        // Without solids there is nothing to compare, so the type counts as symmetric only under
        // the default transform and has no mirror transforms.
        if (solids.empty()) {
            m_ranges[false].setToTrf_(Trf());
            m_ranges[true].setEmpty();
            return;
        }
        GeometryData::compareAndShrinkTrfRange(solids, solids, m_ranges[false], true, true);
        // A failed comparison may leave something in the range, so it is emptied explicitly.
        if (!GeometryData::compareAndShrinkTrfRange(solids, mirrored, m_ranges[true], true, true))
            m_ranges[true].setEmpty();
    }
    // Compares pointers, not contents: graphics that were made anew count as different even if
    // they look the same.
    bool isOf(const Element& type) const { return m_graphics.get() == type.getSharedGRep().get(); }
    const TrfRange& getRange(bool isMirror) const { return m_ranges[isMirror]; }

private:
    SharedConst<GRep> m_graphics;
    TrfRange m_ranges[2];
};

TrfRange* getRange(const ADocument* doc, ElementId typeId, bool isMirror) {
    const Element* type = doc ? doc->getElement(typeId) : nullptr;
    if (!type)
        return nullptr;
    const Atom place(AtomType::AssemblyMatch, typeId);
    auto* known = dynamic_cast<Symmetries*>(doc->getRegenTempDataEntry(place));
    // An entry of another class fails the cast and is replaced just like an outdated one.
    if (!known || !known->isOf(*type))
        const_cast<ADocument*>(doc)->setRegenTempDataEntry(place, known = new Symmetries(*type));
    return new TrfRange(known->getRange(isMirror));
}
}  // namespace

ElementId DLLAccess_Kitwise::getAssemblyInstanceId(const Element* element) const {
    return element ? element->getAssemblyInstanceId() : ElementId();
}

TrfRange* DLLAccess_Kitwise::getSymmetryTrfs(const ControlledConstDocAccess& doc, ElementId type) const {
    return getRange(doc, type, false);
}

TrfRange* DLLAccess_Kitwise::getMirrorTrfs(const ControlledConstDocAccess& doc, ElementId type) const {
    return getRange(doc, type, true);
}
