// Opens an in-place family, either a new one or that of an instance. Its content is redirected from the copies of its
// hosts to the building itself, and regenerated there with the values of its type.
#define A_SOURCE "Elem\\FamilyIO"
#include "Authoring/InPlaceEditing.h"

#include "Family/Family.h"
#include "Family/FamilyElemIPFRef.h"
#include "Family/FamilyMgr.h"
#include "Hosting/InplaceInsertionHelper.h"
#include "Instances/FamilyInstance.h"
#include "Instances/InstanceKinds.h"
#include "Kernova/Datums/SketchGrid.h"
#include "Kernova/Dimensions/Dimension.h"
#include "Kernova/Forms/ComplexOpening.h"
#include "Kernova/Forms/Opening.h"
#include "Module/DLLAccess_TarnholdImpl.h"
#include "Ostrel/DbgWarn.h"
#include "Placement/PlacementAdjustments.h"
#include "Regeneration/FamTestFn.h"
#include "TovelDB/Copying/ElementIdRemap.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/AtomType.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Document/ElemRecAccess.h"
#include "TovelDB/Document/ProxyLink.h"
#include "TovelDB/Document/ScopesWithoutEffect.h"
#include "TovelDB/Helpers/EarlierCalls.h"
#include "TovelDB/Helpers/NamingHelper.h"
#include "TovelDB/Parameters/FamilyParams.h"
#include "TovelDB/Project/EditModeMgr.h"
#include "TovelDB/Regeneration/RegenStepRepository.h"
#include "TovelDB/Regeneration/RegenerateOptions.h"
#include "TovelDB/Views/DBView.h"
#include "TovelDB/Views/SketchPlaneInfo.h"
#include "Types/FamilySymbol.h"

namespace {

// When a family is opened, it is regenerated together with the given elements that it depends on.
class ElemRecIterTestFamilyOrGiven : public ElemRecIterTest {
public:
    ElemRecIterTestFamilyOrGiven(const FamilyBase* family, kvo::Set<ElementId> given)
        : m_isOfFamily(family), m_given(std::move(given)) {}
    bool operator()(const ElemRecAccess* record) const override {
        return m_isOfFamily(record) || m_given.contains(record->id());
    }

private:
    FamTestFn m_isOfFamily;
    kvo::Set<ElementId> m_given;
};

// ---- Opening an existing family -----------------------------------------------------------------------------------

using IdMap = kvo::Map<ElementId, ElementId>;

void remapInPlaceTotalParentIds(FamilySymbol* type, const IdMap& map) {
    kvo::Set<ElementId> ids, remapped;
    type->addSetOfInPlaceTotalParentIds(&ids);
    for (ElementId id : ids) {
        const ElementId* image = kvo::find(map, id);
        remapped.insert(image ? *image : id);
    }
    type->initSetOfInPlaceTotalParentIds(remapped);
}

void touchComplexOpeningMembers(const Family* family) {
    const ADocument* doc = family->getDocument();
    for (const auto& [id, index] : family->getContents()) {
        const auto* opening = doc->getElementAs<ComplexOpening>(id);
        if (!opening)
            continue;
        for (const auto& [number, voidForm] : opening->getVoids())
            if (const Element* element = doc->getElement(voidForm))
                element->markAtomTouched(AtomType::Finish);
    }
}

class InPlaceOpening {
public:
    InPlaceOpening(ADocument* doc, FamilyInstance* instance, Family* family)
        : m_doc(doc),
          m_instance(instance),
          m_family(family),
          m_type(doc->getElementAs<FamilySymbol>(family->getOwnerSymbolId())),
          m_owner(m_type ? doc->getElementAs<FamilyInstance>(m_type->getOwnerInstanceId()) : nullptr),
          m_isStandalone(isStandaloneCurtainPanel(m_owner)),
          m_trf(getShownPlace(*instance)) {}

    Err exec() {
        pairDummies();
        rehostOnOriginals();
        if (m_isStandalone)
            m_type->setActive(false, nullptr);
        else
            closeTypes();
        m_doc->deleteElementsAndChildren(m_doomed);
        if (!A_ASSERT(m_family) || makeContentConsistent())
            return Err_Failure;
        enterMode();
        touchParents();
        if (const Err result = regenerateInPlace())
            return result;
        showContent();
        return Err_Success;
    }

private:
    // Each copy refers to its original. Older records don't; there, the copies are in the order of the instance's
    // references.
    void pairDummies() {
        Arr<ElementId> originals;
        if (m_instance->getHostId().isValid())
            originals.append(m_instance->getHostId());
        m_instance->getRefIds(&originals);
        if (m_isStandalone)
            m_family->addDummyRefId(m_instance->getHostId(), ElementId());
        Arr<ElementId> dummies;
        m_family->getDummyRefIds(&dummies);
        const bool areParallel = dummies.size() == originals.size();
        for (int i = 0; i < dummies.size(); ++i) {
            const auto* ref = asKindOf<const FamilyElemIPFRef>(m_family->getDummyRef(i));
            const ElementId original = ref ? ref->getOtherElemId() : areParallel ? originals[i] : ElementId();
            if (dummies[i].isValid() && m_doc->getElement(original))
                m_toOriginal[dummies[i]] = original;
            else if (dummies[i].isValid())
                A_WARN("Mismatch in refs");  // the content keeps referring to the copy
        }
        for (ElementId id : originals)
            m_given.insert(id);
        for (const auto& [dummy, original] : m_toOriginal)
            m_given.insert(original);
    }

    // Redirects the content to the building, and deletes the copies with everything that only existed for them.
    void rehostOnOriginals() {
        for (const auto& [id, index] : m_family->getContents()) {
            Element* element = m_doc->getElement(id);
            if (!element)
                continue;
            const auto* dimension = asKindOf<const Dimension>(element);
            if (m_toOriginal.contains(id) ||
                (dimension && dimension->isWeak() && m_toOriginal.contains(dimension->getSketchAnyId()))) {
                m_doomed.append(id);
                continue;
            }
            m_doc->preTouchElement(id);
            changeHosts(element, m_toOriginal);
            m_content.append(id);
        }
    }

    // While the family is open it has a single type, which is not displayed.
    void closeTypes() {
        if (m_owner && m_owner->isMirrored())
            InplaceInsertionHelper::measureFromOtherEnds(*m_owner);
        Arr<ElementId> children;
        ElemRecAccess(m_doc, m_family->getId()).getChildren(&children);
        for (ElementId id : children) {
            auto* type = m_doc->getElementAs<FamilySymbol>(id);
            if (!type || type->getSymbolFamilyId() != m_family->getId())
                continue;
            if (type != m_type) {
                m_doc->deleteElementsAndChildren(Arr<ElementId>{id});
                continue;
            }
            type->setActive(false, nullptr);
            type->markTouchedAfterParamChange();
            type->clearFamilyRefs();
            remapInPlaceTotalParentIds(type, m_toOriginal);
            m_given.insert(id);
            if (m_owner) {
                m_owner->clearFamilyRefs();
                m_owner->setFlippedX(false);  // from now on the content itself is flipped
                m_owner->setFlippedY(false);
                m_given.insert(m_owner->getId());
            }
        }
    }

    Err makeContentConsistent() {
        const Arr<ElementId> members = m_family->getContents().getIds();
        for (ElementId id : members)
            if (Element* element = m_doc->getElement(id); element && element->makeConsistent(m_doc))
                return Err_Failure;
        return Err_Success;
    }

    void enterMode() {
        ElementId groupId;
        m_instance->isElementGroupMember(false, &groupId, nullptr);
        EditModeMgr::pushOrPopAll(m_doc, true);
        m_doc->setOwnerFamilyId(m_family->getId(), groupId, false);
        m_family->setAppVersionAtLoadFam(FamilyBase::NeverLoaded);
        markBrowserDirty(m_doc);
    }

    void touchParents() {
        for (const auto& [dummy, original] : m_toOriginal)
            if (const Element* element = m_doc->getElement(original))
                markAllAtomsTouched(element, m_doc, nullptr);
        Arr<Atom> parents;
        m_family->getSymbolParentAtoms(&parents);
        for (const Atom& atom : parents) {
            if (m_family->containsElementId(atom.getElementId()))
                continue;
            m_doc->markAtomTouched(atom);
            m_doc->markAtomTouched(AtomType::InPlaceFamilyParent, atom.getElementId());
        }
    }

    Err regenerateInPlace() {
        getOrCreateSketchPlaneInfo(m_doc)->appendAllSketchGrids(&m_given);
        const ElemRecIterTestFamilyOrGiven test(m_family.get(), m_given);
        {
            const FamRegenLeniencySetter lenient(m_family.get(), FamRegenLeniency::Lenient);
            if (const Err result =
                    Family::applyParams(m_doc, m_family->getId(), *m_family->getDefaultParams(), &test, nullptr))
                return result;
        }
        m_family->clearFamGeomRefHandles();
        const RegenerateOptions options("beginEditingFamilyInPlace");
        if (m_doc->regenerate(options, &test))
            return Err_Failure;
        if (!m_isStandalone && !m_trf.isIdentity())
            m_family->transformContents(m_trf);
        touchComplexOpeningMembers(m_family.get());
        SketchGrid::updateSketchGridsOnModeChange(m_doc);
        return m_doc->regenerate(options, &test) ? Err_Failure : Err_Success;
    }

    void showContent() {
        ModScopeAccessUtil::getModScopeProjectionDB(m_doc);
        for (int i = m_content.size() - 1; i >= 0; --i)
            if (!m_doc->getElement(m_content[i]))
                m_content.removeAt(i);
        m_doc->changeAppearance(m_content);
        markAllViewsStaleForInstance(m_doc, m_instance.get());
        redrawAllViews(m_doc);
    }

    ADocument* m_doc;
    ProxyLink<FamilyInstance> m_instance;
    ProxyLink<Family> m_family;
    FamilySymbol* m_type;
    FamilyInstance* m_owner;
    const bool m_isStandalone;
    const Trf m_trf;
    IdMap m_toOriginal;           // from the family's copies to their originals
    kvo::Set<ElementId> m_given;  // regenerated with the family
    Arr<ElementId> m_doomed;
    Arr<ElementId> m_content;
};

}  // namespace

void changeHosts(Element* member, const kvo::Map<ElementId, ElementId>& map) {
    auto* opening = asKindOf<OpeningBase>(member);
    auto* voids = asKindOf<ComplexOpening>(member);
    const ElementId* host = opening ? kvo::find(map, opening->getHostId()) : nullptr;
    if (host)
        opening->setHostId(*host);
    else if (voids && (host = kvo::find(map, voids->getHostId())))
        voids->setHostId(*host);
    remapElementIds(member, map, false);
}

void markAllViewsStaleForInstance(ADocument* doc, const FamilyInstance* instance) {
    if (!doc || !instance)
        return;
    Arr<ElementId> parts;
    instance->getSubComponentIds(&parts);
    if (parts.empty() && instance->getCategoryId() != OST_Mass)
        return;
    for (DBView* view : doc->getAllDBViewsForWrite())
        view->setFresh(false);
}

void redrawAllViews(ADocument* doc) {
    const AllowClearGraphicCacheInUpdateAllViews scope(doc);
    doc->updateAllViews(nullptr, 3);
}

FamilySymbol* addOwnerSymbol(ADocument* doc, Family* family) {
    FamilySymbol* type = family->createSymbol();
    AString name;
    family->getDefaultSymbolName(&name, doc);
    type->setName(name);
    doc->addSymbol(type, ElementId());
    family->setOwnerSymbolId(type->getId());
    return type;
}

Err beginEditingFamilyInPlace(ADocument* doc, FamilyInstance* instance) {
    const EarlierCalls::Whole call(doc);
    const FamilySymbol* type = instance ? instance->getComputedSymbol() : nullptr;
    Family* family = type ? const_cast<FamilySymbol*>(type)->getSymbolFamily() : nullptr;
    if (!family || !family->isInPlace() || !doc->getElementAs<FamilySymbol>(family->getOwnerSymbolId()) ||
        doc->getOwnerFamilyId().isValid())
        return Err_Failure;
    const ExcludePretouchesFromUndoNecessityCheck exclude(doc);
    const AllowUnplacedElemAccess access(doc);
    if (family->synchronizeParamValuesUp())
        return Err_Failure;
    const UserChangeSetter byUser(doc, 2);
    upgradeInPlaceFamElemVisibilityAsNeeded(family);
    return InPlaceOpening(doc, instance, family).exec();
}

// ---- Beginning a new family ---------------------------------------------------------------------------------------

Err InPlaceFamilyNamespace::beginNewInPlaceFamily(ADocument* doc, ElementId categoryId, const AString& name) {
    FamilyMgr* manager = doc->getOwnerFamilyId().isValid() ? nullptr : getOrCreateFamilyMgr(doc);
    if (!manager)
        return Err_Failure;
    auto* family = new Family(doc);
    family->setFamilyCategoryId(categoryId);
    family->setName(NamingHelper::createHelper(family)->uniqifyName(doc, name));
    if (categoryId == OST_Mass && !createPre2010MassFamilies())
        family->setNew2010(true);
    family->setInPlace(true);
    family->setIsParametric(false);
    doc->addElement(family);
    EditModeMgr::pushOrPopAll(doc, true);
    doc->setOwnerFamilyId(family->getId(), ElementId(), false);
    family->setAppVersionAtLoadFam(FamilyBase::NeverLoaded);
    family->addDummyRefId(ElementId(), ElementId());
    family->addDummyRefTypeId(-1);
    manager->addLoadedFamily(family->getId());
    SketchGrid::updateSketchGridsOnModeChange(doc);
    if (doc->regenerate(RegenerateOptions("InPlaceFamilyNamespace::beginNewInPlaceFamily")))
        return Err_Failure;
    redrawAllViews(doc);
    return Err_Success;
}

Err DLLAccess_TarnholdImpl::beginNewInPlaceFamily(ADocument* doc, ElementId categoryId, const AString& name) {
    return InPlaceFamilyNamespace::beginNewInPlaceFamily(doc, categoryId, name);
}
