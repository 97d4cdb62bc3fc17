// Looks for elements outside a family that would be deleted with its members or that refer to
// them, and prints these with their relatives to a dump. runAnalysis frames a pass and owns the
// Run, whose state is shared by the families analysed in it. analyzeFamily handles nested families
// first and then builds a FamilyAnalyzerInternal, whose constructor classifies the members before
// analyze collects children, filters them and prints. That order matters: what a nested family
// reported is skipped when it turns up again as a member of the host.
#define A_SOURCE "Elem\\FamilyAnalyzer"
#include "Checks/FamilyAnalyzer.h"

#include "Family/Family.h"
#include "Ostrel/ADumpContext.h"
#include "Ostrel/ARuntimeClass.h"
#include "Ostrel/DbgWarn.h"
#include "Ostrel/EntryPoint.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/DeletionParentsAdder.h"
#include "TovelDB/Document/ElementDependencies.h"
#include "TovelDB/Families/FamilyBase.h"
#include "TovelDB/Families/FamilyBaseUtils.h"
#include "TovelDB/Families/FamilyOwnedButExposedHelper.h"
#include "TovelDB/Families/FamilySorter.h"
#include "TovelDB/Families/SeparatedFamilies.h"
#include "TovelDB/Parameters/ParamElem.h"
#include "TovelDB/Search/ElemDepFunctions.h"
#include "Types/FamilySymbol.h"

namespace {

using IdSet = kvo::Set<ElementId>;

// Lives for one pass and is handed down the recursion by pointer. m_analyzed keeps the recursion
// out of nested families already started; m_reportedFamilies collects the families for the
// structure printed at the end.
struct Run {
    const ADocument* m_doc;
    ADumpContext& m_out;
    IdSet m_analyzed, m_reportedFamilies;
    IdSet m_visited;  // children already reported; their dependants are known
};

class FamilyAnalyzerInternal {
public:
    // Classifies the members before analyze needs them. Family parameters and types that aren't
    // slaves are open to references from outside. The loop leaves slave types out, because
    // isExpected judges them by their master.
    FamilyAnalyzerInternal(const FamilyBase& family, Run* run) : m_family(family), m_run(*run), m_doc(run->m_doc) {
        for (ElementId id : family.getContents().getIds()) {
            const Element* member = m_doc->getElement(id);
            const auto* type = asKindOf<const FamilySymbol>(member);
            if (!member)
                A_WARN("Expect a valid pointer to Element.");
            else if (asKindOf<const FamilyBase>(member))
                m_nestedFamilies.insert(id);
            else if (asKindOf<const ParamElemFamily>(member) || (type && !type->isASlave()))
                m_open.insert(id);
        }
        IdSet families;
        addExposedElements(family, &families);
    }

    void analyze() {
        IdSet total, partial;
        // A member already reported as a total child of an earlier family is skipped, since its
        // own dependants were expanded at that time.
        for (ElementId id : m_family.getContents().getIds())
            if (!m_run.m_visited.count(id) && m_doc->getElement(id)) {
                addChildren(id, true, &total);
                addChildren(id, false, &partial);
            }
        IdSet reportedTotal, reportedPartial;
        for (ElementId id : total)
            if (!isExpected(*m_doc->getElement(id)))
                expandTotalChildren(id, &reportedTotal);
        for (ElementId id : partial)
            if (refersToClosedMember(*m_doc->getElement(id)))
                reportedPartial.insert(id);
        // Only total children are marked. A partial child merely refers to the family, so its own
        // dependants haven't been followed and it must still be examined as a member of a later
        // family.
        m_run.m_visited.insert(reportedTotal.begin(), reportedTotal.end());
        if (reportedTotal.empty() && reportedPartial.empty())
            return;
        m_run.m_out.printf("Analyzing %s\n", dbgFamilyInfoStrForVQTS(&m_family).c_str());
        printAll(reportedTotal, "Total Child");
        printAll(reportedPartial, "Partial Child");
        m_run.m_out.printf("\n");
    }

private:
    void addExposedElements(const FamilyBase& family, IdSet* families) {
        if (!families->insert(family.getId()).second)
            return;  // a damaged family may contain itself
        for (ElementId id : family.getContents().getIds()) {
            const Element* member = m_doc->getElement(id);
            const Owner<FamilyOwnedButExposedHelper> helper =
                member ? FamilyOwnedButExposedHelper::createHelper(member) : nullptr;
            if (helper && helper->isFamilyOwnedButExposed()) {
                m_open.insert(id);
                IdSet belonging;
                helper->getExposedIds(&belonging);
                // Both outputs go to m_open, so the parents found for an exposed element become
                // open too. The ignored ids must be set before add; they keep the member's own
                // family and the ids it exposes from being opened by this call.
                DeletionParentsAdder adder(m_doc, true, true);
                adder.addParentToIgnore(member->getFamilyId());
                adder.addParentsToIgnore(belonging);
                adder.add(id, &m_open, &m_open);
            }
            if (const auto* nested = asKindOf<const FamilyBase>(member))
                addExposedElements(*nested, families);
        }
    }

    // Elements outside the family that are deleted with this one, or only refer to it.
    void addChildren(ElementId id, bool isTotal, IdSet* children) const {
        const ElementDependencies& dependencies = ElemDepFunctions::updateAndGetElementDependencies(m_doc);
        const bool isFamily = m_doc->getElementAs<FamilyBase>(id) != nullptr;
        for (ElementId childId : isTotal ? dependencies.getTotalChildren(id) : dependencies.getPartialChildren(id)) {
            const Element* child = m_doc->getElement(childId);
            // Drops the analysed family, its own members and, if id is itself a family, that
            // family's content. If family 10 contains family 20, a child of 20 that belongs to 20
            // is dropped, but one that belongs to family 30 is kept.
            if (child && childId != m_family.getId() && child->getFamilyId() != m_family.getId() &&
                !(isFamily && child->getFamilyId() == id))
                children->insert(childId);
        }
    }

    // Accepts content of directly nested families, as m_nestedFamilies isn't filled recursively,
    // and slave types whose master is open. Other total children are reported.
    bool isExpected(const Element& child) const {
        const auto* type = asKindOf<const FamilySymbol>(&child);
        return m_nestedFamilies.count(child.getFamilyId()) ||
               (type && type->isASlave() && m_open.count(type->getMasterSymbolId()));
    }

    // Searches breadth-first, so the report includes what depends on the first hit indirectly. An
    // id already in found isn't queued again, which ends cycles. Round 0 finds the direct children
    // and round 20 those at depth 21, where the search stops even if more would follow. Expected
    // children aren't filtered out at these deeper levels.
    void expandTotalChildren(ElementId id, IdSet* reported) const {
        constexpr int kMaxRounds = 21;
        IdSet found{id}, frontier{id};
        for (int round = 0; round < kMaxRounds && !frontier.empty(); ++round) {
            IdSet next;
            for (ElementId parentId : frontier) {
                IdSet children;
                addChildren(parentId, true, &children);
                for (ElementId childId : children)
                    if (found.insert(childId).second)
                        next.insert(childId);
            }
            frontier.swap(next);
        }
        reported->insert(found.begin(), found.end());
    }

    // Any element may refer to parameters, types and exposed elements.
    bool refersToClosedMember(const Element& child) const {
        // Looks from the child's side and ignores its total parents. One closed partial parent is
        // enough: a child that refers to open parameter 5 and closed member 6 is reported because
        // of 6.
        IdSet total, partial;
        child.addDeletionParentsToSets(nullptr, &total, nullptr, &partial);
        for (ElementId id : partial) {
            const Element* parent = m_doc->getElement(id);
            if (parent && parent->getFamilyId() == m_family.getId() && !m_open.count(id))
                return true;
        }
        return false;
    }

    // ---- Printing ---------------------------------------------------------------------------------------------------
    void printElement(const Element& element, const AString& label, const char* end) const {
        m_run.m_out.printf("%s: %s%s\n", label.c_str(), dbgElementAndMembershipInfoStrForVQTS(&element).c_str(), end);
        // Relatives count as well as the reported children, so the final structure covers both.
        m_run.m_reportedFamilies.insert(element.getFamilyId());
    }
    void printAll(const IdSet& ids, const char* label) const {
        for (ElementId id : ids) {
            const ADumpContext::Indent indent = m_run.m_out.addIndent(3);
            const Element& element = *m_doc->getElement(id);
            printElement(element, label, "");
            // Parents come unfiltered from the element, while addChildren removes the analysed
            // family's members. The CurrentFam group can therefore only have entries for TP and
            // pp.
            IdSet totalParents, partialParents, totalChildren, partialChildren;
            element.addDeletionParentsToSets(nullptr, &totalParents, nullptr, &partialParents);
            addChildren(id, true, &totalChildren);
            addChildren(id, false, &partialChildren);
            printRelated("TP", totalParents);
            printRelated("pp", partialParents);
            printRelated("TC", totalChildren);
            printRelated("pc", partialChildren);
        }
    }
    // The analysed family comes first; the document's own family and elements without a family come last.
    void printRelated(const char* label, const IdSet& ids) const {
        kvo::Map<ElementId, IdSet> byFamily;
        for (ElementId id : ids)
            if (const Element* element = m_doc->getElement(id))
                byFamily[element->getFamilyId()].insert(id);
        const auto print = [&](const IdSet& members, const char* kind) {
            const ADumpContext::Indent indent = m_run.m_out.addIndent(3);
            for (ElementId id : members)
                printElement(*m_doc->getElement(id), AString::format("%s::%s", label, kind), ".");
        };
        // Each exchange takes a group out and leaves an empty set, so the loop below only prints
        // the remaining families. The order settles ties: if the analysed family is also the
        // document's own, its elements print as CurrentFam and the second exchange returns
        // nothing.
        const IdSet current = std::exchange(byFamily[m_family.getId()], {});
        const IdSet owner = std::exchange(byFamily[m_doc->getOwnerFamilyId()], {});
        const IdSet none = std::exchange(byFamily[ElementId()], {});
        print(current, "CurrentFam");
        for (const auto& [familyId, members] : byFamily)
            print(members, "Other__Fam");
        print(owner, "Owner__Fam");
        print(none, "InvalidFam");
    }

    const FamilyBase& m_family;
    Run& m_run;
    const ADocument* m_doc;
    IdSet m_nestedFamilies;
    IdSet m_open;  // members that others may refer to
};

// Analyses nested families first.
void analyzeFamily(const FamilyBase& family, Run* run) {
    // Must come before the descent, or a family that contains itself would recurse without end.
    run->m_analyzed.insert(family.getId());
    for (ElementId id : family.getContents().getIds())
        if (const auto* nested = run->m_doc->getElementAs<FamilyBase>(id);
            nested && nested->isSavable() && !run->m_analyzed.count(id))
            analyzeFamily(*nested, run);
    FamilyAnalyzerInternal(family, run).analyze();
}

constexpr const char* kGenerated = "gensrc\\FamilyAnalyzer.gen";

// Runs the given callback between the begin and end lines. The structure is printed last because
// m_reportedFamilies is filled during the callback. If the callback returns early, the closing
// part is still written.
template <class Analyze>
void runAnalysis(const ADocument* doc, ADumpContext& out, Analyze&& analyze) {
    Run run{doc, out, {}, {}, {}};
    out.printf("FamilyAnalyzer: Begin\n");
    analyze(&run);
    out.printf("FamilyAnalyzer: End\n\nFamily Structure of families printed above:\n");
    FamilyBaseUtils::printFamilyStructure(doc, run.m_reportedFamilies, out);
    out.printf("\n");
    out.Flush();
}

}  // namespace

void analyzeAllLoadedFamiliesToContext(const ADocument* doc, ADumpContext& out) {
    runAnalysis(doc, out, [&](Run* run) {
        if (!doc) {
            A_WARN("Where is the Document?");
            return;
        }
        Arr<ElementId> sorted;
        FamilySorter::sort(doc, &sorted, false, nullptr);
        for (ElementId id : sorted) {
            const auto* family = doc->getElementAs<FamilyBase>(id);
            if (!family->isSavable())
                A_WARN("Why are we analyzing non savable families?");
            else
                analyzeFamily(*family, run);
        }
    });
}

void FamilyAnalyzer::analyzeAllLoadedFamilies(const ADocument* aDoc) {
    static constexpr EntryPoint ep{kGenerated,
                                   "void __cdecl FamilyAnalyzer::analyzeAllLoadedFamilies(const class ADocument *)"};
    ep.notNull(__LINE__, aDoc, "aDoc");
    analyzeAllLoadedFamiliesToContext(aDoc, dbgOut(true, true, true));
}

void FamilyAnalyzer::analyzeSingleFamily(const Family* family) {
    static constexpr EntryPoint ep{kGenerated,
                                   "void __cdecl FamilyAnalyzer::analyzeSingleFamily(const class Family *)"};
    ep.notNull(__LINE__, family, "family");
    if (isOwnerFamilyBase(family)) {
        A_WARN("Can't analyze owner family");
        return;
    }
    runAnalysis(family->getDocument(), dbgOut(true, true, true), [&](Run* run) {
        analyzeFamily(*family, run);
        // Replaces what printing collected, so the final structure shows only the requested
        // family.
        run->m_reportedFamilies = {family->getId()};
    });
}

AString FamilyAnalyzer::dbgElementAndMembershipInfoStrForVQTS(const Element* element) {
    static constexpr EntryPoint ep{
        kGenerated,
        "class AString __cdecl FamilyAnalyzer::dbgElementAndMembershipInfoStrForVQTS(const class Element *)"};
    ep.notNull(__LINE__, element, "element");
    // The leading :: is required: the plain name would find this member function, which would then
    // call itself forever.
    return ::dbgElementAndMembershipInfoStrForVQTS(element);
}

AString FamilyAnalyzer::dbgFamilyInfoStrForVQTS(const Family* family) {
    static constexpr EntryPoint ep{
        kGenerated, "class AString __cdecl FamilyAnalyzer::dbgFamilyInfoStrForVQTS(const class Family *)"};
    ep.notNull(__LINE__, family, "family");
    return ::dbgFamilyInfoStrForVQTS(family);
}
