// Performance advice: finds families that are slow, unused or duplicated. The rules are registered with the host's
// adviser while the module is loaded.
#include "Family/Family.h"
#include "Formex/Geometry.h"
#include "Formex/SolidQueries.h"
#include "Instances/FamilyInstance.h"
#include "Kernova/Instances/ImportInstance.h"
#include "Ostrel/MakeOnce.h"
#include "Ostrel/ObjectMemoryUsageProfile.h"
#include "Pictal/GFilterTestData.h"
#include "Pictal/GNodeSearch.h"
#include "Pictal/GRep.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/ElementEnumerations.h"
#include "TovelDB/Families/ContentDocAccessor.h"
#include "TovelDB/Families/FamSymSurrogate.h"
#include "TovelDB/Families/FamilyDocument.h"
#include "TovelDB/Project/PerformanceAdviser.h"
#include "TovelDB/Project/PurgeUnusedUtility.h"
#include "TovelDB/Search/ElemDepFunctions.h"
#include "TovelDB/Search/ElementFilter.h"
#include "TovelDB/Transactions/ElemsOverlapWarning.h"
#include "TovelDB/Transactions/FailureMessage.h"
#include "TovelDB/Transactions/PostedWarningElem.h"
#include "Types/FamilySymbol.h"

#include <algorithm>

namespace {

// The id, texts and failure of a rule.
struct RuleFacts {
    // Also the key under which RuleRegistrar adds the rule to the adviser and deletes it again.
    GUIDvalue id;
    ResourceId name, description;
    FailureDefinitionId failure;
};

// The common way out for the rules here. Without an adviser the finding is dropped; text is needed
// only by failures whose message has a value to fill in.
void post(const RuleFacts& facts, const kvo::Set<ElementId>& elements, const AString* text = nullptr) {
    PerformanceAdviser* adviser = PerformanceAdviser::getPerformanceAdviser();
    if (!adviser)
        return;
    FailureMessage message(facts.failure, elements);
    if (text)
        message.setMessageString(*text);
    adviser->postWarning(message);
}

class FamilyPerformanceRule : public IPerformanceAdviserRule {
public:
    explicit FamilyPerformanceRule(const RuleFacts& facts) : m_facts(facts) {}
    AString getRuleName() const override { return AString::loadStr(m_facts.name); }
    AString getRuleDescription() const override { return AString::loadStr(m_facts.description); }

protected:
    // A reference, not a copy: the facts must outlive the rule. The constants in this file do, as
    // they exist for as long as the module's statics.
    const RuleFacts& m_facts;
};

// Checks the elements of one class.
template <class T>
class ElementRule : public FamilyPerformanceRule {
public:
    using FamilyPerformanceRule::FamilyPerformanceRule;
    bool checksElements() const override { return true; }
    // The filter is made on demand and then kept in m_pElementFilter, so it lives as long as the
    // rule.
    ElementFilter* getElementFilter() override {
        return makeOnce<ElementClassFilter>(m_pElementFilter, T::s_GetARunTimeClass());
    }
    void checkElement(ADocument* doc, Element* element) override {
        // The cast gives check() its typed reference, and an element of another class is ignored.
        if (const auto* checked = asKindOf<const T>(element))
            check(doc, *checked);
    }

private:
    // The part that each rule supplies. It gets an element of the right class and posts by itself
    // if it finds something.
    virtual void check(ADocument* doc, const T& element) = 0;

    Owner<ElementFilter> m_pElementFilter;
};

// ---- Content of loaded families, which is in a separate document --------------------------------------------------

class FamilyContents {
public:
    // Starts with the family as seen in doc and switches to the content document only if every
    // step succeeds: family document, accessor, small document and the owner family inside it.
    // Otherwise document and family still match each other, and the rules examine what the outer
    // document knows.
    FamilyContents(const ADocument* doc, const Family& family) : m_doc(doc), m_family(&family) {
        const FamilyDocument* own = family.getFamilyDocument();
        if (own)
            m_access = own->getSmallDocConstAccessor(doc);
        const ADocument* small = m_access ? FamilyDocument::getSmallDocCached(m_access) : nullptr;
        const auto* inside = small ? small->getElementAs<Family>(small->getOwnerFamilyId()) : nullptr;
        if (!inside)
            return;
        // These three are changed together, since ids from the content document mean nothing
        // without its map.
        m_doc = small;
        m_family = inside;
        m_small2Big = &own->getSmall2BigMap();
    }
    const ADocument* getDocument() const { return m_doc; }
    const Family& getFamily() const { return *m_family; }
    // Adds the project's id of an element, if it has one. Most content elements don't.
    void addKnown(ElementId id, kvo::Set<ElementId>* ids) const {
        // Without a map the ids already belong to the outer document and are added unchanged. With
        // a map holding 12 -> 3405, id 12 adds 3405, while id 13 adds nothing.
        const ElementId* known = m_small2Big ? kvo::find(*m_small2Big, id) : &id;
        if (known)
            ids->insert(*known);
    }

private:
    const ADocument* m_doc;
    const Family* m_family;
    // Null as long as the family is read from the outer document; addKnown relies on this.
    const kvo::Map<ElementId, ElementId>* m_small2Big = nullptr;
    // Held for the lifetime of this object, because m_doc and m_family may point into the document
    // that it gives access to. Pointers taken from getDocument() or getFamily() shouldn't be kept
    // longer.
    Owner<ContentDocAccessorConst> m_access;
};

// ---- Solids that do not touch --------------------------------------------------------------------------------------

const RuleFacts kDisjoined{GUIDvalue("67C0AC52-376D-4A45-AD12-7D4DF13F0B8F"),
                           {"String_Family_DisjoinedSolidsInInPlaceFamilyRule", 6384},
                           {"String_Family_DisjoinedSolidsInInPlaceFamilyRuleDescr", 6391},
                           FailureDefinitionId("F7A9CD53-BBEC-4E9F-ADE9-A0F379882AA9")};

// Looks at the shape at each of the three detail levels, because a type can show different solids
// at each. One level with more than one piece is enough.
bool isDisjoined(const FamilySymbol& type) {
    for (const int level : {ViewDetailLevel::Coarse, ViewDetailLevel::Middle, ViewDetailLevel::Detailed}) {
        Arr<const Geometry*> solids;
        parseForGeometry(type.getGRep(), GFilterTestData(ViewType::ThreeD, nullptr, nullptr, false, level), &solids);
        // Counted anew for each level, so the same solid shown at two levels doesn't add up to two
        // pieces.
        int numPieces = 0;
        for (const Geometry* solid : solids) {
            // Empty solids add nothing. A nonzero result of findGeomComponents counts the solid as
            // one piece; otherwise its components are counted, but at least one. A single solid
            // that splits into 2 components gives 2 and is reported.
            OwnerArr<Geometry> components;
            if (!geomIsEmpty(solid))
                numPieces += findGeomComponents(*solid, &components) ? 1 : std::max(1, components.size());
        }
        if (numPieces > 1)
            return true;
    }
    return false;
}

class DisjoinedSolidsInInPlaceFamilyRule : public ElementRule<FamilyInstance> {
    using ElementRule::ElementRule;
    void check(ADocument* doc, const FamilyInstance& instance) override {
        const Family* family = instance.getFamInstFamily();
        // Loaded families are left out; the rule concerns in-place families alone.
        if (!family || !family->isInPlace())
            return;
        Arr<ElementId> types;
        // Goes through the types of the family rather than just the one that the instance uses.
        // The first disjoined type ends the check, so an instance gets at most one warning.
        family->collectExistingMasterIds(&types, nullptr, nullptr);
        for (ElementId id : types)
            if (const auto* type = doc->getElementAs<FamilySymbol>(id); type && type->getGRep() && isDisjoined(*type))
                return post(m_facts, {instance.getId()});
    }
};

// ---- Instances in the same place -----------------------------------------------------------------------------------

const RuleFacts kDuplicate{GUIDvalue("B341A0F3-A468-4FAD-8B26-39237D8486E7"),
                           {"String_Family_DuplicateInstancesRule", 6382},
                           {"String_Family_DuplicateInstancesRuleDescr", 6389},
                           FailureDefinitionId("05E62A0C-C174-4A63-AB54-9991A3819DF9")};

// Compares no geometry itself. It reads warnings about overlapping elements that are already
// stored in the document and passes on those of the kind SameInstances.
class DuplicateInstancesRule : public ElementRule<PostedWarningElem> {
    using ElementRule::ElementRule;
    void check(ADocument* doc, const PostedWarningElem& element) override {
        const auto* warning = asKindOf<const ElemsOverlapWarning>(element.getWarning());
        if (!warning || warning->getKind() != ElemsOverlapWarning::Kind::SameInstances)
            return;
        kvo::Set<ElementId> ids;
        warning->elemsPosted(&ids);
        // Parts of instances coincide only because the instances do.
        const bool areAllInstances = std::all_of(ids.begin(), ids.end(), [&](ElementId id) {
            // An instance with a valid super-instance is part of another one. A single such part,
            // or an element of another class, drops the whole warning.
            const auto* instance = doc->getElementAs<FamilyInstance>(id);
            return instance && !instance->getSuperInstanceId().isValid();
        });
        if (areAllInstances)
            post(m_facts, ids);
    }
};

// ---- Contents of families ------------------------------------------------------------------------------------------

const RuleFacts kImport{GUIDvalue("2F03CA4A-8959-44ED-B34E-8359931972A2"),
                        {"String_Family_FamilyContainsViewSpecificImportsRule", 6381},
                        {"String_Family_FamilyContainsViewSpecificImportsRuleDescr", 6388},
                        FailureDefinitionId("934FC481-1377-4210-BCD1-F09F5F605D82")};

class FamilyContainsViewSpecificImportsRule : public ElementRule<Family> {
    using ElementRule::ElementRule;
    void check(ADocument* doc, const Family& family) override {
        const FamilyContents contents(doc, family);
        // The ids come from contents.getFamily(), so they must be looked up in
        // contents.getDocument() and not in doc, where the same number may be another element.
        for (const auto& [id, index] : contents.getFamily().getContents()) {
            const auto* import = contents.getDocument()->getElementAs<ImportInstance>(id);
            // An import without an owner view isn't specific to a view and is passed over.
            if (!import || !import->getOwnerDBViewId().isValid())
                continue;
            kvo::Set<ElementId> found{family.getId()};
            contents.addKnown(id, &found);
            // Stops at the first import found, so a family gets one warning however many it
            // contains.
            return post(m_facts, found);
        }
    }
};

const RuleFacts kLarge{GUIDvalue("DE12E3B2-92DA-48F2-A893-B422CF78D6BC"),
                       {"String_Family_LargeFamilyFileRule", 6378},
                       {"String_Family_LargeFamilyFileRuleDescr", 6385},
                       FailureDefinitionId("667041A9-5A9B-4D61-A4AD-280613096C8A")};

// Includes the content of families. Each element is counted once, even if families contain each other.
std::uint64_t estimateElementMemorySize(const ADocument* doc, const Element& element, kvo::Set<const Element*>* seen) {
    // Elements are remembered by address, not by id, because ids from different content documents
    // may be equal. A repeated element adds 0, which also ends the recursion when families contain
    // each other.
    if (!seen->insert(&element).second)
        return 0;
    std::uint64_t size = ObjectMemoryUsageProfile(element).getTotalSize();
    // Only a family has contents to descend into; the size of other elements is their own.
    const auto* family = asKindOf<const Family>(&element);
    if (!family)
        return size;
    // Opened for each nested family in turn, with the document in which that family was found, so
    // the recursion follows nesting to any depth.
    const FamilyContents contents(doc, *family);
    for (const auto& [id, index] : contents.getFamily().getContents())
        if (const Element* member = contents.getDocument()->getElement(id))
            size += estimateElementMemorySize(contents.getDocument(), *member, seen);
    return size;
}

// Measures an estimate of memory use, not the size of a file on disk.
class LargeFamilyFileRule : public ElementRule<Family> {
    using ElementRule::ElementRule;
    void check(ADocument* doc, const Family& family) override {
        constexpr std::uint64_t kBytes = 1000, kMostThousands = 3000;
        kvo::Set<const Element*> seen;
        // Whole thousands, rounded down: 2,999,999 bytes give 2999 and pass, while 3,000,000 give
        // 3000 and are reported. The same number goes into the message.
        const std::uint64_t thousands = estimateElementMemorySize(doc, family, &seen) / kBytes;
        if (thousands < kMostThousands)
            return;
        const AString text = AString::fromInt(static_cast<long long>(thousands));
        post(m_facts, {family.getId()}, &text);
    }
};

const RuleFacts kMany{GUIDvalue("1827BE73-62D8-468B-8553-7606450F401F"),
                      {"String_Family_ManyElementInFamilyRule", 6380},
                      {"String_Family_ManyElementInFamilyRuleDescr", 6387},
                      FailureDefinitionId("2470DDC8-D4F6-416A-95BD-14DA8AFE578E")};

class ManyElementInFamilyRule : public ElementRule<Family> {
    using ElementRule::ElementRule;
    void check(ADocument* doc, const Family& family) override {
        constexpr int kMostElements = 1000;
        // Exactly 1000 members are accepted and 1001 are reported. Members of nested families
        // aren't added. The temporary lives until the end of the condition, so the reference to
        // its contents stays valid while the size is read.
        if (FamilyContents(doc, family).getFamily().getContents().size() > kMostElements)
            post(m_facts, {family.getId()});
    }
};

const RuleFacts kNested{GUIDvalue("AD5EF4A1-78E7-4778-8390-CF095C20734A"),
                        {"String_Family_ManyUnusedNestedFamiliesRule", 6379},
                        {"String_Family_ManyUnusedNestedFamiliesRuleDescr", 6386},
                        FailureDefinitionId("05361ADA-FF14-406A-8D1F-B3CA61D841A3")};

// Whether a component or another member of the outer family depends on it. Its own slaves don't count.
bool isNestedFamilyUsed(const ADocument* doc, const Family& outer, const Family& nested) {
    // A dependent counts only if the outer family contains it and the element still exists.
    const auto isMember = [&](ElementId id) { return outer.containsElementId(id) && doc->getElement(id); };
    // First the quick test: a placed component that depends directly on the nested family settles
    // the question.
    for (ElementId id : ElemDepFunctions::getChildren(doc, nested.getId()))
        if (isMember(id) && doc->getElementAs<FamilyInstance>(id))
            return true;
    // Otherwise the dependents of each type are searched, since a member may depend on a type and
    // not on the family itself.
    Arr<ElementId> types;
    nested.collectExistingMasterIds(&types, nullptr, nullptr);
    for (ElementId typeId : types)
        for (ElementId id : ElemDepFunctions::getChildren(doc, typeId)) {
            const auto* type = doc->getElementAs<FamilySymbol>(id);
            // A slave made from this very type doesn't prove use. A slave of another type isn't
            // excepted by this test.
            const bool isOwn = type && type->isASlave() && type->getMasterSymbolId() == typeId;
            // The outer family and the type itself are left out, as are surrogates; they can be
            // among the dependents without any member using the type.
            if (id != outer.getId() && id != typeId && isMember(id) && !isOwn &&
                !doc->getElementAs<FamSymSurrogate>(id))
                return true;
        }
    return false;
}

// Despite the plural, one unused nested family is enough for a warning.
class ManyUnusedNestedFamiliesRule : public ElementRule<Family> {
    using ElementRule::ElementRule;
    void check(ADocument* doc, const Family& family) override {
        const FamilyContents contents(doc, family);
        // Invalid until an unused family is found. Later finds overwrite earlier ones, so the
        // warning names only the last: with unused ids 5 and 9 in that order, 9 is kept.
        ElementId last;
        for (const auto& [id, index] : contents.getFamily().getContents()) {
            const auto* nested = contents.getDocument()->getElementAs<Family>(id);
            if (nested && !isNestedFamilyUsed(contents.getDocument(), contents.getFamily(), *nested))
                last = id;
        }
        if (!last.isValid())
            return;
        kvo::Set<ElementId> found{family.getId()};
        // The warning always refers to the outer family. The nested one is added only if the
        // project has an id for it.
        contents.addKnown(last, &found);
        post(m_facts, found);
    }
};

// ---- Unused types --------------------------------------------------------------------------------------------------

const RuleFacts kUnused{GUIDvalue("E8C63650-70B7-435A-9010-EC97660C1BDA"),
                        {"String_Family_UnusedTypesInTheProjectRule", 6383},
                        {"String_Family_UnusedTypesInTheProjectRuleDescr", 6390},
                        FailureDefinitionId("F0FB3478-240F-4515-8574-70F3B91D9C0D")};

// Works on the document as a whole, so it derives directly from FamilyPerformanceRule and has no
// element filter.
class UnusedTypesInTheProjectRule : public FamilyPerformanceRule {
    using FamilyPerformanceRule::FamilyPerformanceRule;
    void checkDocument(ADocument* doc) override {
        const PurgeUnusedUtility unused(doc);
        // Families and types end up in one set, from which elements that can't be deleted are
        // removed. Families {1, 2} and types {7, 8} with 8 not deletable leave {1, 2, 7}.
        kvo::Set<ElementId> found = unused.getUnusedFamilies();
        found.insert(unused.getUnusedSymbols().begin(), unused.getUnusedSymbols().end());
        // Must come after both kinds have been added, or an element that can't be deleted could
        // return to the set.
        for (ElementId id : unused.getNonDeletableUnusedElements())
            found.erase(id);
        if (!found.empty())
            post(m_facts, found);
    }
};

// ---- Registration --------------------------------------------------------------------------------------------------

const RegisterFailureDefinition kFailures[] = {
    defineFailure(kDisjoined.failure, FailureSeverity::Warning, {"String_Family_DisjoinedSolidsInInPlaceFamily", 6377}),
    defineFailure(kDuplicate.failure, FailureSeverity::Warning, {"String_Family_DuplicateInstances", 6375})
        .addExtraString({"IDS_ELEMENT", 534}),
    defineFailure(kImport.failure, FailureSeverity::Warning, {"String_Family_FamilyContainsViewSpecificImports", 6374}),
    defineFailure(kLarge.failure, FailureSeverity::Warning, {"String_Family_LargeFamilyFile", 6371})
        .addExtraString({"IDS_NUMBER", 342}),
    defineFailure(kMany.failure, FailureSeverity::Warning, {"String_Family_ManyElementInFamily", 6373}),
    defineFailure(kNested.failure, FailureSeverity::Warning, {"String_Family_ManyUnusedNestedFamilies", 6372}),
    defineFailure(kUnused.failure, FailureSeverity::Warning, {"String_Family_UnusedTypesInTheProject", 6376}),
};

// Ties a rule's registration to the lifetime of an object: the constructor adds the rule, the
// destructor deletes it by its id.
template <class Rule>
class RuleRegistrar {
public:
    // The facts are passed on by reference to the rule, so a temporary must not be given here.
    explicit RuleRegistrar(const RuleFacts& facts) : m_id(facts.id) {
        Owner<IPerformanceAdviserRule> rule(new Rule(facts));
        PerformanceAdviser::getPerformanceAdviser()->addRule(m_id, rule);
    }
    ~RuleRegistrar() { PerformanceAdviser::getPerformanceAdviser()->deleteRule(m_id); }
    // A copy would delete the same rule a second time when destroyed.
    RuleRegistrar(const RuleRegistrar&) = delete;

private:
    GUIDvalue m_id;
};

// Within a file, statics are built in the order of their definitions and destroyed in reverse.
// Standing last, the registrars find the facts and failure definitions ready, and the rules are
// deleted before the facts go away. A new rule needs its facts, its entry in kFailures and a
// registrar here.
const RuleRegistrar<DisjoinedSolidsInInPlaceFamilyRule> kDisjoinedRule(kDisjoined);
const RuleRegistrar<DuplicateInstancesRule> kDuplicateRule(kDuplicate);
const RuleRegistrar<FamilyContainsViewSpecificImportsRule> kImportRule(kImport);
const RuleRegistrar<LargeFamilyFileRule> kLargeRule(kLarge);
const RuleRegistrar<ManyElementInFamilyRule> kManyRule(kMany);
const RuleRegistrar<ManyUnusedNestedFamiliesRule> kNestedRule(kNested);
const RuleRegistrar<UnusedTypesInTheProjectRule> kUnusedRule(kUnused);

}  // namespace
