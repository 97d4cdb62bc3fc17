// The types of the family: new types, default names, existing types, and the three default dimensions of instances.
#define A_SOURCE "Elem\\Family"
#include "Family/Family.h"
#include "Family/FamilyUtil.h"
#include "Kernova/Datums/Level.h"
#include "Mullara/CurtainIds.h"
#include "Ostrel/DbgWarn.h"
#include "Ostrel/ResourceId.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Document/ElemRecAccess.h"
#include "TovelDB/Document/ProxyLink.h"
#include "TovelDB/Regeneration/RegenerateOptions.h"
#include "TovelDB/Search/ElemIter.h"
#include "TovelDB/Transactions/Transaction.h"
#include "Types/FamilySymbol.h"
#include "Wallix/HostObj.h"
#include "Wallix/HostObjAttr.h"

namespace {

constexpr int kWithSlaveTypes = 41;  // iteration flag
// Far below any real dimension, so it can't be confused with 0.0, which is stored if there is no
// source family.
constexpr double kNoHost = -1e30;    // thickness or height if the family has no matching host

}  // namespace

// ---- New types -------------------------------------------------------------------------------------------------

FamilySymbol* Family::createSymbol() const {
    // The type isn't in the document yet, and the caller has to add or delete it. Only mullion
    // types get further parameters here, all with neutral starting values.
    auto* type = new FamilySymbol(this, ElementId(), false, false);
    if (getFamilyCategoryId() == OST_CurtainWallMullions) {
        type->addParamInt(MULLION_IS_CORNER, 0);
        type->addParamElementId(MULLION_PROFILE, ElementId());
        for (const ElementId param : {MULLION_PROFILE_ACROSS, MULLION_PROFILE_ALONG, MULLION_PROFILE_ANGLE})
            type->addParamDouble(param, 0.0);
    }
    return type;
}

// Adds a type with an unused name in a transaction of its own and returns it, or null if the
// family can't have further types or a step fails.
FamilySymbol* Family::createNewDefaultSymbol() {
    if (isInPlace() || isAdHoc())
        return nullptr;  // their only type is the drawn content
    ADocument* doc = getDocument();
    Owner<FamilySymbol> newSymbol(createSymbol());
    if (!newSymbol)
        return nullptr;
    AString name;
    getDefaultSymbolName(&name, doc);
    newSymbol->setName(name);

    Transaction transaction({A_SOURCE, __LINE__, "Family_1"}, doc, ResourceId("IDS_MODIFY_TYPE_ATTRIB", 10208), 1);
    // The link is made before release() hands the type to the document, and all later steps reach
    // the type through it.
    ProxyLink<FamilySymbol> symbol(newSymbol.get());
    doc->addSymbol(newSymbol.release(), ElementId());
    symbol->attachFamilySlaveTrackerIfNeeded(doc);
    symbol->markTouchedAfterParamChange();
    // A type that doesn't regenerate must not remain in the document, so the addition is undone
    // before null is returned.
    if (doc->regenerate(RegenerateOptions("Family::createNewDefaultSymbol")) != Err_Success) {
        A_ASSERT(!"the new type regenerates");
        transaction.rollBack();
        return nullptr;
    }
    if (transaction.commit() != Err_Success)
        return nullptr;
    // Only after the commit, so that views never show a type that is then rolled back.
    doc->updateAllViews(nullptr, 0);
    return symbol.get();
}

void Family::getDefaultSymbolName(AString* name, ADocument* doc) const {
    kvo::Set<AString> taken;
    // Slave types are included, so their names count as taken as well. Types of other families
    // don't matter, since names need to be unique only within this one.
    for (ElemIter iter(*doc, FamilySymbol::s_GetARunTimeClass(), {kWithSlaveTypes}); !iter.isDone(); iter.increment()) {
        const FamilySymbol* type = static_cast<const FamilySymbol*>(iter.getElement());
        AString typeName;
        if (type->getSymbolFamilyId() == getId())
            taken.insert(type->getName(&typeName));
    }
    *name = getName();
    // The family's own name is tried first, then the format with 1, 2 and so on. If the family's
    // name and the one with 1 are taken, the result has 2. An unnamed family starts with the
    // format at once.
    for (int n = 1; name->empty() || taken.contains(*name); ++n)
        *name = AString::formatRes({"IDS_NEW_SYMBOL_FORMAT_SPEC", 8313}, getName(), AString::fromInt(n));
}

// ---- Existing types --------------------------------------------------------------------------------------------

void Family::collectExistingMasterIds(Arr<ElementId>* masters, Arr<ElementId>* slaves,
                                      kvo::Map<AString, ElementId>* mastersByName) const {
    collectExistingMasterIds(getDocument(), getId(), masters, slaves, mastersByName);
}

void Family::collectExistingMasterIds(const ControlledConstDocAccess& doc, ElementId familyId, Arr<ElementId>* masters,
                                      Arr<ElementId>* slaves, kvo::Map<AString, ElementId>* mastersByName) {
    // Works from the children of the family's element, without a search through the whole
    // document. Children that aren't types of this family are passed over. Each of the three
    // outputs may be null.
    Arr<ElementId> children;
    ElemRecAccess(doc, familyId).getChildren(&children);
    for (ElementId id : children) {
        const FamilySymbol* type = asKindOf<FamilySymbol>(doc->getElement(id));
        if (!type || type->getSymbolFamilyId() != familyId)
            continue;
        // Slave types never get into the map of names, even if the caller doesn't ask for their
        // ids.
        if (type->isASlave()) {
            if (slaves)
                slaves->append(id);
            continue;
        }
        if (masters)
            masters->append(id);
        AString name;
        // If two master types share a name, the map keeps the later one, while the list of ids has
        // both.
        if (mastersByName)
            (*mastersByName)[type->getName(&name)] = id;
    }
}

// ---- Default dimensions ----------------------------------------------------------------------------------------

double Family::computeDefaultColumnHeight() const {
    if (!hasLevelRefs(this))
        return 0.0;
    Arr<ElementId> ids;
    getDummyRefIds(&ids);
    if (ids.size() != 2)
        return A_WARNED(0.0, "Expected exactly two Level FamilyElemRef-s.");
    // The order of the dummies decides: the first is the base, the second the top. Elevations of 2
    // and 12 give 10, and swapped levels would give -10.
    const Level* base = asKindOf<Level>(getDocument()->getElement(ids[0]));
    const Level* top = asKindOf<Level>(getDocument()->getElement(ids[1]));
    return base && top ? top->getElevation() - base->getElevation() : 0.0;
}

void Family::computeAndSetDefaultColumnHeight(const Family* source) {
    const double height = source ? source->computeDefaultColumnHeight() : 0.0;
    // An unchanged height doesn't touch the family.
    if (height == m_defaultColumnHeight)
        return;
    preTouch();
    m_defaultColumnHeight = height;
}

void Family::computeAndSetDefaultHostThicknessAndHeightAboveLevel(const Family* source) {
    // Without a source both values are 0.0. With a source they start as kNoHost, and stay so
    // unless a single dummy turns out to be a host with a type.
    double thickness = source ? kNoHost : 0.0;
    double height = thickness;
    if (source && source->getNumDummyRefs() == 1) {
        const HostObj* host = asKindOf<HostObj>(source->getDocument()->getElement(source->getDummyRefId(0)));
        if (const HostObjAttr* type = host ? host->getHostObjAttr() : nullptr) {
            thickness = type->getTotalLayersWidth();
            host->getHeightAboveLevel(&height);  // unchanged for hosts that are on their level
        }
    }
    // Both values are compared before touching, so the family is changed only if at least one
    // differs.
    if (thickness == m_defaultHostThickness && height == m_defaultHeightAboveLevel)
        return;
    preTouch();
    m_defaultHostThickness = thickness;
    m_defaultHeightAboveLevel = height;
}
