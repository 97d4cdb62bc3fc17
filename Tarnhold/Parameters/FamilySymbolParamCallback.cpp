// Parameters whose values are family types.
#define A_SOURCE "Elem\\FamilySymbol"
#include "Family/FamilyUtil.h"
#include "Ostrel/DbgWarn.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Document/ElemRecAccess.h"
#include "TovelDB/Parameters/ElemTypeParamInfo.h"
#include "Types/FamilySymbol.h"

#include <set>

namespace {

// Tells the parameter table how to name, filter and categorize values that are family types. It
// has no fields, so a clone is simply a new object.
class FamilySymbolParamCallback : public ElemTypeParamCallback {
public:
    Owner<ElemTypeParamCallback> clone() const override {
        return Owner<ElemTypeParamCallback>(new FamilySymbolParamCallback);
    }
    // Types are selected from a list; text isn't accepted.
    Err parseValue(const ADocument*, const AString&, ElementId* typeId) const override {
        // Text is refused even with valid arguments. The two error codes let the caller tell a
        // refusal from a missing output pointer.
        if (typeId)
            return Err_CannotParse;
        A_WARN("Invalid input argument.");
        return Err_Failure;
    }
    bool getValueName(const ControlledConstDocAccess& doc, ElementId typeId, AString* name) const override {
        if (!name)
            return A_WARNED(true, "Invalid input argument.");
        // An invalid id means that no type is chosen. That is a valid state with an empty name,
        // unlike an id without an element, which returns false below and leaves `name` unchanged.
        if (!typeId.isValid()) {
            *name = AString();
            return true;
        }
        const ElementType* type = doc->getElementAs<ElementType>(typeId);
        if (type)
            *name = type->getFullName();
        return type != nullptr;
    }
    bool isAcceptableType(const ElemRecAccess& type, const void* context) const override {
        if (context)
            A_WARN("Not implemented.");
        // Slaves are left out, so only the types they belong to can be chosen.
        return type.isElementKindOf(FamilySymbol::s_GetARunTimeClass()) && !type.isSlaveSymbol();
    }
    void getCategories(Arr<ElementId>* categories) const override {
        if (!categories)
            return;
        Arr<ElementId> all;
        for (ElementId kind : {OST_GenericModel, OST_GenericAnnotation})
            getAppropriateFamilyCategories(nullptr, nullptr, kind, &all, false);
        // Going through the set sorts the ids and drops repeated ones. The caller's list is
        // replaced, not extended.
        const std::set<ElementId> ascending(all.begin(), all.end());
        *categories = Arr<ElementId>(ascending.begin(), ascending.end());
    }
};
// The registration takes ownership of the callback.
const RegisterElemTypeParamInfo kFamilyType(1, {"String_Family_FamilyType", 6370}, "FAMILYSYMBOLTYPE",
                                            Owner<ElemTypeParamCallback>(new FamilySymbolParamCallback));

}  // namespace
