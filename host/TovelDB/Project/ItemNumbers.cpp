// Automatic numbering of elements. The document stores the last number entered by the user, and counting continues from
// there.
#include "Ostrel/ADDTable.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/AppInfo.h"
#include "TovelDB/Document/Element.h"
#include "TovelDB/Document/NameEquivalenceClass.h"
#include "TovelDB/Parameters/ParameterValue.h"
#include "TovelDB/Search/ElementTracking.h"

#include <algorithm>

namespace {

struct LastItemNumber {
    A_RECORD(LastItemNumber)
public:
    ElementId m_categoryId;
    int m_elementKind = 0;
    ElementId m_paramId;
    AString m_number;
};
A_RECORD_DEF(LastItemNumber)
A_FIELDS(LastItemNumber, 1, A_F(m_categoryId), A_F(m_elementKind), A_F(m_paramId), A_F(m_number))

class ItemNumbers : public AppInfo {
    A_CLASS(ItemNumbers)
public:
    static constexpr int kInfoType = 1006;
    using AppInfo::AppInfo;
    int getInfoType() const override { return kInfoType; }

    const AString* find(const NameEquivalenceClass& among, ElementId paramId) const {
        const auto at = std::find_if(m_last.begin(), m_last.end(), [&](const LastItemNumber& last) {
            return last.m_categoryId == among.getCategoryId() && last.m_elementKind == among.getElementKind() &&
                   last.m_paramId == paramId;
        });
        return at == m_last.end() ? nullptr : &at->m_number;
    }
    void set(const NameEquivalenceClass& among, ElementId paramId, const AString& number) {
        preTouchAppInfo();
        if (const AString* last = find(among, paramId))
            *const_cast<AString*>(last) = number;
        else
            m_last.push_back({among.getCategoryId(), among.getElementKind(), paramId, number});
    }

private:
    Arr<LastItemNumber> m_last;
};
A_CLASS_DEF(ItemNumbers, AppInfo, A_CREATE)
A_FIELDS(ItemNumbers, 1, A_F(m_last))

AString follow(const AString& number) {
    const std::size_t digits = number.find_last_not_of("0123456789") + 1;  // npos + 1 is 0
    if (digits < number.size()) {
        std::string text = number.str();
        std::size_t at = text.size();
        while (at > digits && text[at - 1] == '9')
            text[--at] = '0';
        if (at > digits)
            ++text[at - 1];
        else
            text.insert(digits, "1");
        return text;
    }
    if (number.size() == 1 && number[0] != 'Z' && number[0] != 'z')
        return std::string(1, char(number[0] + 1));
    return number + " 1";
}

}  // namespace

void setLastItemNumber(ADocument* doc, const NameEquivalenceClass& among, ElementId paramId, const AString& number) {
    AppInfo::getOrCreate<ItemNumbers>(doc, ItemNumbers::kInfoType)->set(among, paramId, number);
}

AString getNewItemNumber(ADocument* doc, const NameEquivalenceClass& among, const AString& first, ElementId paramId) {
    kvo::Set<ElementId> ids;
    ElementTracking::getOrCreate(doc)->getOpenedElemsOfType(among.getCategoryId(), among.getElementKind(), &ids);
    kvo::Set<AString> taken;
    for (const ElementId id : ids) {
        const Element* element = doc->getElement(id);
        AString number;
        if (!paramId.isValid())
            element->getName(&number);
        else if (const Owner<ParameterValue> value = element->getParameterValue(paramId))
            number = value->asString();
        taken.insert(number);
    }
    const auto* numbers = asKindOf<ItemNumbers>(AppInfo::getAppInfo(doc, ItemNumbers::kInfoType));
    const AString* last = numbers ? numbers->find(among, paramId) : nullptr;
    AString number = last ? follow(*last) : first;
    while (taken.count(number))
        number = follow(number);
    return number;
}
