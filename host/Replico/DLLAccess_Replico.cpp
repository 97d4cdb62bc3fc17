/*
 * Answers questions about arrays for other modules, and passes their changes on to BaseArray. The
 * static object at the end registers itself through its base constructor, and getInstance()
 * returns it from then on. The array of a copy is found by searching from the arrays' side,
 * through the twins that they list. Functions that take an array also accept other elements, and
 * answer with zero, false, an invalid id or an error.
 */
#include "Replico/DLLAccess_Replico.h"

#include "Kernova/Forms/Opening.h"
#include "Ostrel/StdMessage.h"
#include "Replico/BaseArray.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/ElementTable.h"
#include "TovelDB/Search/ElemDepFunctions.h"

#include <algorithm>

DLLAccess_Replico* DLLAccess_Replico::s_pInstance = nullptr;

namespace {
class ArrayAccess : public DLLAccess_Replico {
public:
    bool isArray(const Element* element) const override { return asKindOf<BaseArray>(element) != nullptr; }
    ElementId getArrayOfCopy(const Element* element) const override {
        const ADocument* doc = element->getDocument();
        if (!doc->getElementTable().hasAny([this](const Element* each) { return isArray(each); }))
            return ElementId();
        // An array may also use the element as an original, so being a user isn't enough.
        for (const ElementId id : ElemDepFunctions::getUsers(doc, element->getId(), BaseArray::s_GetARunTimeClass()))
            if (doc->getElementAs<BaseArray>(id)->hasCopy(element->getId()))
                return id;
        return ElementId();
    }
    bool restores(const Element* copy, const kvo::Set<ElementId>& deleted) const override {
        const auto* array = copy->getDocument()->getElementAs<BaseArray>(getArrayOfCopy(copy));
        if (!array || array->isInAFamily() || deleted.count(array->getId()))
            return false;
        // Member 0 is the original, so member i belongs to copy i - 1. For example, the twins are
        // 10 to 20 and 11 to 21, where 10 is the first member and 11 is part of it. If only 21 is
        // deleted, it is restored. If 20 is deleted as well, its member is gone, and 21 goes with
        // it.
        for (int i = 1; i < array->getCount(); ++i)
            for (const auto& [original, twin] : array->getCopies()[i - 1].m_twins)
                if (twin == copy->getId())
                    return !deleted.count(original) && !array->getMember(0).contains(original) &&
                           !asKindOf<Opening>(copy) &&
                           std::ranges::none_of(array->getMember(i), [&](ElementId id) { return deleted.count(id); });
        return false;
    }
    void addArraysOf(const ADocument* doc, kvo::Set<ElementId>* elements) const override {
        for (const ElementId id : doc->getElementTable().getIds(BaseArray::s_GetARunTimeClass())) {
            const auto* array = doc->getElementAs<BaseArray>(id);
            const Arr<ElementId>& first = array->getMember(0);
            // Testing one member first avoids listing the members of unrelated arrays. The search
            // for the others needs both ranges in ascending order.
            if (!first.empty() && elements->count(first[0]) && std::ranges::includes(*elements, array->listMembers()))
                elements->insert(id);
        }
    }
    void addCopiesOf(const ADocument* doc, kvo::Set<ElementId>* elements) const override {
        // Repeats until a pass adds nothing. If one array copies 1 to 2 and an array listed before
        // it copies 2 to 3, then 3 is found in the second pass, and the third ends the loop.
        for (size_t before = 0; before < elements->size();) {  // arrays can repeat the copies of others
            before = elements->size();
            for (const ElementId id : doc->getElementTable().getIds(BaseArray::s_GetARunTimeClass()))
                for (const ArrayCopy& copy : doc->getElementAs<BaseArray>(id)->getCopies())
                    for (const auto& [original, twin] : copy.m_twins)
                        if (elements->count(original))
                            elements->insert(twin);
        }
    }
    void turnArraysOf(const Element* first, const Element* holder, const Trf& way) override {
        const ADocument* doc = first->getDocument();
        // Only index 0 counts: an array that starts with 5 and 6 is turned for 5 but not for 6, so
        // its step isn't turned twice when both are reported. If the holder is itself in the first
        // member, the step stays.
        for (const ElementId id : doc->getElementTable().getIds(BaseArray::s_GetARunTimeClass()))
            if (auto* array = doc->getElementAs<BaseArray>(id);
                array->getMember(0).find(first->getId()) == 0 && !array->getMember(0).contains(holder->getId()))
                array->turnStep(way);
    }
    int getCount(const Element* array) const override { return isArray(array) ? of(array)->getCount() : 0; }
    Err setCount(Element* array, ADocument*, int count) override {
        return isArray(array) ? const_cast<BaseArray*>(of(array))->applyCount(count) : Err_InvalidInput;
    }
    bool updateCopies(Element* array) override {
        if (!isArray(array) || !of(array)->areCopiesOutdated())
            return false;
        const_cast<BaseArray*>(of(array))->updateCopies();
        return true;
    }
    AString getBadCountText(const Element*) const override {
        return StdMessage(ResourceId("String_Replico_BadCount", 60310)).getText();
    }
    ElementId getCountParam(const Element* array) const override {
        return isArray(array) ? of(array)->getCountParam() : ElementId();
    }
    void setCountParam(Element* array, ElementId param) override {
        if (isArray(array))
            const_cast<BaseArray*>(of(array))->setCountParam(param);
    }

private:
    // Unchecked, so callers test isArray() first.
    static const BaseArray* of(const Element* array) { return static_cast<const BaseArray*>(array); }
};

ArrayAccess s_interface;
}  // namespace
