#include "TovelDB/Transactions/NumberCheck.h"

#include "Ostrel/Exceptions.h"
#include "Ostrel/ObjectVisitor.h"
#include "Ostrel/Trf.h"
#include "Ostrel/XYZ.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/Element.h"
#include "TovelDB/Families/FamilyBase.h"

#include <cmath>

namespace {

// Those of one type: classes that hold none are passed over. Boxes may be empty, and are without end then.
template <class T>
struct BadNumberFinder : SpecificFieldTypeVisitor<T> {
    bool isFound = false;
    bool visitValue(T& value) override {
        const double* numbers = reinterpret_cast<const double*>(&value);
        for (size_t i = 0; i < sizeof(T) / sizeof(double); ++i)
            isFound |= !std::isfinite(numbers[i]);
        return false;
    }
};

template <class T>
bool hasBadNumber(const Element& element) {
    BadNumberFinder<T> finder;
    visitModelInMemory(element, finder);
    return finder.isFound;
}

// Families hold tables of sizes, whose cells may be empty.
bool hasBadNumber(const Element& element) {
    try {
        return !asKindOf<const FamilyBase>(&element) &&
               (hasBadNumber<double>(element) || hasBadNumber<XYZ>(element) || hasBadNumber<Trf>(element));
    } catch (const InternalException&) {
        return false;  // it can't be stored either: saving it gives the reason
    }
}

}  // namespace

ElementId findElementWithBadNumber(const ADocument& doc, const std::vector<ElementId>& ids) {
    for (ElementId id : ids)
        if (const Element* element = doc.getElement(id); element && hasBadNumber(*element))
            return id;
    return {};
}
