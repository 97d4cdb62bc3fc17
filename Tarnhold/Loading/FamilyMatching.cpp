// Works out which elements of a family document already have a counterpart in a host document, and
// records this in an id map and a set of settled elements. computeHostEquivalentsOfFamilyElems()
// sends the elements through Matcher::match() in two passes, graphic styles last, because their
// rule reads map entries made before. If a family is given, checkSettled() then goes through the
// settled set. The matcher writes straight into the caller's containers, so entries that were
// there before take part too.
#define A_SOURCE "Elem\\FamilyUI"
#include "Loading/FamilyMatching.h"

#include "Ferrox/DLLAccess_Ferrox.h"
#include "Module/FamilySwitches.h"
#include "Ostrel/ARuntimeClass.h"
#include "Ostrel/DbgWarn.h"
#include "TovelDB/Copying/CoreHelper.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Document/ElementType.h"
#include "TovelDB/Document/UniqueElement.h"
#include "TovelDB/Families/FamilyBase.h"
#include "TovelDB/Families/SeparatedFamilies.h"
#include "TovelDB/Project/GeoLocation.h"
#include "TovelDB/Search/ElementTracking.h"
#include "TovelDB/TovelDBKinds.h"
#include "TovelDB/Views/DBDrawing.h"
#include "TovelDB/Views/DBViewType.h"
#include "TovelDB/Views/GStyleElem.h"
#include "TovelDB/Views/Viewport.h"

namespace {

constexpr int kSuspicious = 5, kWrong = 8;

class Matcher {
public:
    Matcher(ADocument* host, const Arr<Element*>& elements, const AString* rebarShapeName, const FamilyBase* family,
            kvo::Map<ElementId, ElementId>* small2Big, kvo::Set<ElementId>* settled)
        : m_host(host),
          m_rebarShapeName(rebarShapeName),
          m_family(family),
          m_small2Big(*small2Big),
          m_settled(*settled) {
        // The host's rebar shapes are collected once, for matchRebarShape(). Without element
        // tracking the set stays empty, and no rebar shape is matched.
        if (const auto* tracking =
                asKindOf<const ElementTracking>(AppInfo::getAppInfo(host, AppInfoType::ElementTracking)))
            tracking->getOpenedElemsOfType(OST_Rebar, ElemOrSymbol::Symbol, &m_rebarIds, ElementId(), 1);
        // Null entries are reported and left out. The index serves the lookup of nested elements
        // in matchCoreElement() and the check of the settled ones.
        for (const Element* element : elements)
            if (A_ASSERT(element))
                m_elements.emplace(element->getId(), element);
    }

    // The first matching rule decides.
    void match(const Element& element) {
        // A core element ends here even if the host has no equivalent; the rules below don't get a
        // second try at it.
        if (matchCoreElement(element))
            return;
        if (asKindOf<const UniqueElement>(&element) || asKindOf<const GeoLocation>(&element))
            m_settled.insert(element.getId());  // each document creates its own on demand
        else if (const auto* style = asKindOf<const GStyleElem>(&element))
            matchStyle(*style);
        else if (asKindOf<const DBViewType>(&element))
            settleAs(element, findCounterpart(*m_host, element));
        else if (isDrawingOfView(element) || asKindOf<const PrintSettings>(&element) ||
                 asKindOf<const ViewSheetSet>(&element))
            drop(element);
        else if (asKindOf<const ElementType>(&element) && DLLAccess_Ferrox::getInstance().isRebarShape(&element))
            matchRebarShape(element);
    }

    // Only elements of the family itself may be skipped.
    void checkSettled() {
        // Ids are gathered first and erased after the loop, because erasing from m_settled while
        // it is iterated would invalidate the iterator.
        kvo::Set<ElementId> refused;
        for (ElementId id : m_settled) {
            // The set may hold ids that the caller put in. One that isn't among the elements is
            // reported but stays in the set.
            const Element* const* found = kvo::find(m_elements, id);
            if (!found) {
                A_WARN("Can't delete an element that is not in the family document");
                continue;
            }
            if (!(*found)->isInAFamily() || (*found)->getFamilyId() == m_family->getId())
                continue;
            dbgWarn(__LINE__, A_SOURCE,
                    AString("Refusing to delete a ") + (*found)->getRuntimeClass()->getName() +
                        " that belongs to a Loaded Nested Family!",
                    "", "", DebugModes::FamilyLoadActiveCheck ? kWrong : kSuspicious);
            if (DebugModes::FamilyLoadActiveCheck)
                refused.insert(id);
        }
        for (ElementId id : refused) {
            m_settled.erase(id);
            m_small2Big.erase(id);
        }
    }

private:
    // True means that the element is dealt with, not that a counterpart was found. Cores that the
    // family should own are neither mapped nor settled.
    bool matchCoreElement(const Element& element) {
        const Owner<CoreHelper> helper = CoreHelper::createHelper(&element);
        if (!helper || !helper->isCoreElement_(CoreElementOptions(true)))
            return false;
        if (helper->shouldBeOwnedByFamily()) {
            if (!m_family)
                A_WARN("Where is the Family?");
            else if (canFamilyBeSeparated(m_family))
                A_WARN("Family owned cores should have been moved already for separable families");
            return true;
        }
        const auto elementFromId = [this](ElementId id) -> const Element* {
            if (const Element* const* found = kvo::find(m_elements, id))
                return *found;
            A_WARN(AString::format("Bad nested element id %d", id.getInt()));
            return nullptr;
        };
        ElementId same;
        helper->findEquivalentElemInHost(m_host, elementFromId, &same, nullptr);
        settleAs(element, same);
        return true;
    }

    // With an invalid id nothing is recorded, so the element remains unmatched. drop() differs in
    // this: it enters -1 in the map on purpose.
    void settleAs(const Element& element, ElementId same) {
        if (!same.isValid())
            return;
        m_small2Big[element.getId()] = same;
        m_settled.insert(element.getId());
    }

    void drop(const Element& element) {
        m_small2Big[element.getId()] = ElementId();
        m_settled.insert(element.getId());
    }

    // User-defined categories have different ids there, and were matched before.
    void matchStyle(const GStyleElem& style) {
        // A negative category id can be looked up in the host as it is. Any other needs an entry
        // in the map: a style of category 1234 stays unmatched unless 1234 was mapped earlier.
        const ElementId categoryId = style.getStyledCategoryId();
        if (categoryId.getInt() < 0 || m_small2Big.count(categoryId))
            settleAs(style, findCounterpart(*m_host, style, &m_small2Big));
    }

    void matchRebarShape(const Element& type) {
        const bool belongsToItsFamily = DLLAccess_Ferrox::getInstance().belongsToItsFamily(&type);
        AString name, other;
        type.getName(&name);
        // A shape that belongs to its family is searched under the name passed by the caller, if
        // there is one, instead of its own.
        if (belongsToItsFamily && m_rebarShapeName)
            name = *m_rebarShapeName;
        for (ElementId id : m_rebarIds) {
            const Element* candidate = m_host->getElement(id);
            if (!candidate || candidate->getName(&other) != name)
                continue;
            // The first host shape with the name wins. A shape that belongs to its family is
            // mapped but not settled, so its counterpart is known while the element itself is
            // still needed.
            m_small2Big[type.getId()] = id;
            if (!belongsToItsFamily)
                m_settled.insert(type.getId());
            return;
        }
    }

    ADocument* m_host;
    const AString* m_rebarShapeName;
    const FamilyBase* m_family;
    kvo::Map<ElementId, const Element*> m_elements;
    kvo::Set<ElementId> m_rebarIds;
    // Both refer to containers of the caller or to locals of
    // computeHostEquivalentsOfFamilyElems(), so a matcher must not outlive that call.
    kvo::Map<ElementId, ElementId>& m_small2Big;
    kvo::Set<ElementId>& m_settled;
};

}  // namespace

bool isDrawingOfView(const Element& element) {
    return asKindOf<const DBDrawing>(&element) || asKindOf<const Viewport>(&element);
}

void computeHostEquivalentsOfFamilyElems(ADocument* host, const Arr<Element*>& elements, const AString* rebarShapeName,
                                         kvo::Map<ElementId, ElementId>* small2Big, kvo::Set<ElementId>* settled,
                                         const FamilyBase* family) {
    // Take the place of results the caller doesn't want. The map is needed in any case, since
    // matchStyle() reads it.
    kvo::Map<ElementId, ElementId> ownMap;
    kvo::Set<ElementId> ownSettled;
    Matcher matcher(host, elements, rebarShapeName, family, small2Big ? small2Big : &ownMap,
                    settled ? settled : &ownSettled);
    // The first pass takes everything but styles, the second the styles. In a single pass, a style
    // listed before its category would find no map entry and stay unmatched.
    for (const bool areStyles : {false, true})
        for (const Element* element : elements)
            if (element && (asKindOf<const GStyleElem>(element) != nullptr) == areStyles)
                matcher.match(*element);
    // checkSettled() compares with the id of the family and can't run without one.
    if (family)
        matcher.checkSettled();
}
