// Kinds of parameters whose values are types, such as the types of loaded families. Each kind is registered with a name
// and a callback that handles its values:
//
//     static const RegisterElemTypeParamInfo kFamilyType(1, {"String_Family_FamilyType", 6370}, "FAMILYSYMBOLTYPE",
//                                                         Owner<ElemTypeParamCallback>(new FamilySymbolParamCallback));
#pragma once

#include "Ostrel/AString.h"
#include "Ostrel/Arr.h"
#include "Ostrel/ElementId.h"
#include "Ostrel/Err.h"
#include "Ostrel/Owner.h"
#include "Ostrel/ResourceId.h"

class ADocument;
class ControlledConstDocAccess;
class ElemRecAccess;

class ElemTypeParamCallback {
public:
    virtual ~ElemTypeParamCallback();
    virtual Owner<ElemTypeParamCallback> clone() const = 0;
    virtual Err parseValue(const ADocument* doc, const AString& text, ElementId* typeId) const = 0;
    // False if the id isn't a type. The text is empty for -1.
    virtual bool getValueName(const ControlledConstDocAccess& doc, ElementId typeId, AString* name) const = 0;
    virtual bool isAcceptableType(const ElemRecAccess& type, const void* context = nullptr) const = 0;
    virtual void getCategories(Arr<ElementId>* categories) const = 0;
};

struct ElemTypeParamInfo {
    int m_kind;
    ResourceId m_caption;
    const char* m_name;
    Owner<ElemTypeParamCallback> m_oCallback;

    static const ElemTypeParamInfo* find(int kind);  // null if it isn't registered
};

// Registered until destroyed.
class RegisterElemTypeParamInfo {
public:
    RegisterElemTypeParamInfo(int kind, const ResourceId& caption, const char* name,
                              Owner<ElemTypeParamCallback> callback);
    ~RegisterElemTypeParamInfo();
    RegisterElemTypeParamInfo(const RegisterElemTypeParamInfo&) = delete;

private:
    ElemTypeParamInfo m_info;
};
