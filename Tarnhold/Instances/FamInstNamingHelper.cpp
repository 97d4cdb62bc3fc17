// The names of instances as shown to users. Doors, windows and curtain panels include what they are.
#define A_SOURCE "Elem\\FamInstHelpers\\FamInstNamingHelper"
#include "Family/FamilyReferenceIdxMgr.h"
#include "Instances/FamilyInstance.h"
#include "Ostrel/DbgWarn.h"
#include "Ostrel/ResourceId.h"
#include "Pictal/Pick.h"
#include "Positioning/GeomPosUtil.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Document/ElementType.h"
#include "TovelDB/Helpers/NamingHelper.h"
#include "TovelDB/Views/CategoryTableInterface.h"
#include "Types/FamilySymbol.h"

namespace {

class FamilyInstanceNamingHelper : public NamingHelper {
public:
    using NamingHelper::NamingHelper;

    Err setName(ADocument*, const AString&) override {
        A_WARN("FamilyInstanceNamingHelper::setName() is not properly implemented");
        return Err_NotApplicable;
    }

    // Takes the base class's name and, for the three categories tested below, puts the category's
    // name and the localized delimiter in front; with " : " as delimiter, "Doors" and "36 x 84"
    // would give "Doors : 36 x 84".
    void getNaturalName(const ADocument* doc, AString* name, bool unused) const override {
        AString base, delimiter;
        NamingHelper::getNaturalName(doc, &base, unused);
        delimiter.loadString({"IDS_ELEMENT_DESCRIPTION_DELIMETER", 364});
        const Element* element = getElement();
        const CategoryInfo* category = getCategoryInfo(doc, element->getCategoryId());
        const Element* type = doc->getElement(element->getTypeId());
        // The type's category is a fallback for when the instance's own yields no CategoryInfo. If
        // both fail, category stays null and the plain base name is used.
        if (!category && type)
            category = getCategoryInfo(doc, type->getCategoryId());
        const bool isNamed = category && (category->m_id == OST_Windows || category->m_id == OST_Doors ||
                                          category->m_id == OST_CurtainWallPanels);
        *name = isNamed ? category->m_name + delimiter + base : base;
    }

protected:
    AString getNameForPick_(const Pick& pick) const override {
        const auto* instance = asKindOf<const FamilyInstance>(getElement());
        // The beam end test comes first, so such a pick is named as a shape handle even if it also
        // has a reference type.
        if (instance && instance->getCategoryId() == OST_StructuralFraming && instance->getCurveDriver() &&
            GeomPosUtil::isBeamEndFacePick(instance, pick, nullptr))
            return AString::loadStr({"IDS_SHAPE_HANDLE", 11039});
        const FamilyInstanceReferenceType::Enum type =
            instance ? instance->getReferenceType(&pick) : FamilyInstanceReferenceType::NotAReference;
        // A null instance also ends here, since it was given NotAReference above; the code below
        // can therefore use instance without a test.
        if (type == FamilyInstanceReferenceType::NotAReference)
            return NamingHelper::getNameForPick_(pick);
        const AString ofType = getReferenceTypeName(type), own = instance->getReferenceName(&pick);
        // A reference type named "Left" with an own name "Jamb" gives "Left : Jamb"; without an
        // own name the separator is dropped too.
        return own.empty() ? ofType : ofType + " : " + own;
    }
};

const HelperImpl::HelperFactory<FamilyInstanceNamingHelper, NamingHelper::FactorySlot> kFactory(
    FamilyInstance::s_GetARunTimeClass());

}  // namespace
