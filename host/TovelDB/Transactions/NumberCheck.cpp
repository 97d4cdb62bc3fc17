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

// Checks the numbers of one type. Bounding boxes are skipped, because empty ones are infinite.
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

// Families are skipped, because their size tables may have empty cells.
bool hasBadNumber(const Element& element) {
    try {
        return !asKindOf<const FamilyBase>(&element) &&
               (hasBadNumber<double>(element) || hasBadNumber<XYZ>(element) || hasBadNumber<Trf>(element));
    } catch (const InternalException&) {
        return false;  // saving the element will report the problem
    }
}

}  // namespace

ElementId findElementWithBadNumber(const ADocument& doc, const std::vector<ElementId>& ids) {
    for (ElementId id : ids)
        if (const Element* element = doc.getElement(id); element && hasBadNumber(*element))
            return id;
    return {};
}
