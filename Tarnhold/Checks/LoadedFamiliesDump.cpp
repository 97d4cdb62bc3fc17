// Lists all loaded families, including nested ones, with their parameters and types in the debug output.
#include "Family/Family.h"
#include "Ostrel/ADumpContext.h"
#include "Ostrel/Journal.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Families/ContentDocAccessor.h"
#include "TovelDB/Families/FamilyDocument.h"
#include "TovelDB/Parameters/FamilyParams.h"
#include "TovelDB/Search/FilteredElementCollector.h"
#include "Types/FamilySymbol.h"
#include "Types/TypeLists.h"

#include <memory>

namespace {

// Carries the number of families as text, so that a run from a journal can be compared with the
// recorded one.
class NumLoadedFamiliesJournalData : public JournalDataAttribute {
public:
    NumLoadedFamiliesJournalData() = default;
    explicit NumLoadedFamiliesJournalData(int count)
        : JournalDataAttribute(AString::format("Number of loaded families: %d", count)) {}
    const JournalDataClass* getClass() const override { return &kClass; }
    // Compares the whole text, not the number. Without a record read before, this is a mismatch.
    bool matchFromFile() override { return s_current && s_current->getText() == getText(); }

private:
    // The factory given to kClass. Each call replaces the previous record, so only the latest one
    // is kept.
    static void create() { s_current = std::make_unique<NumLoadedFamiliesJournalData>(); }
    static inline std::unique_ptr<NumLoadedFamiliesJournalData> s_current;  // read from the journal
    static const JournalDataClass kClass;
};
// The initializer of a static member belongs to the scope of its class, which is why it can name
// the private create.
const JournalDataClass NumLoadedFamiliesJournalData::kClass(&create, "NumLoadedFamilies", "0.0", true, false, true);

// Works recursively: dumpFamilies lists a document, dumpFamily prints one entry, and dumpContent
// opens the family's own document and calls dumpFamilies again. The count runs on through all
// levels and is never reset, so an object serves for one run.
class LoadedFamiliesDump {
public:
    int run(const ADocument* doc) {
        m_out.printf("======== Loaded families and types ========\n");
        dumpFamilies(doc);
        m_out.printf("======== end of loaded families and types: %d families ========\n", m_count);
        m_out.Flush();
        return m_count;
    }

private:
    void dumpFamilies(const ADocument* doc) {
        FilteredElementCollector families(doc);
        families.ofClass(Family::s_GetARunTimeClass())
            .allowElementsFromNonOwnerFamily_()
            .allowSlaveSymbols_()
            .allowUniqueElements_()
            .allowUnplacedGroupMembers_();
        // The cast relies on the class filter above.
        for (const Element* element : families.getElements())
            dumpFamily(doc, static_cast<const Family&>(*element));
    }
    void dumpFamily(const ADocument* doc, const Family& family) {
        ++m_count;
        m_out.printf("%8d: %s : %s", family.getId().getInt(),
                     getCategoryName(doc, family.getFamilyCategoryId()).c_str(), family.getName().c_str());
        if (family.getFamilyId().isValid())
            m_out.printf("; nested in %d\n", family.getFamilyId().getInt());
        else
            m_out.printf("\n");
        {
            // The block ends the indentation before the heading of the types is printed.
            const auto indent = m_out.addIndent(6);
            family.getDefaultParams()->dump(m_out, doc);
        }
        m_out.printf("      ==== Family types\n");
        for (const FamilySymbol* type : getOwnTypes(doc, family.getId())) {
            AString name;
            m_out.printf("%12d: %s\n", type->getId().getInt(), type->getName(&name).c_str());
        }
        // An owner family is only marked. Its content isn't opened, unlike that of a loaded
        // family.
        if (isOwnerFamilyBase(&family))
            m_out.printf("The above one is an owner family!\n");
        else if (const FamilyDocument* own = family.getFamilyDocument())
            dumpContent(doc, *own);
    }
    // Checks for recursion, because a damaged file may nest a family in itself.
    void dumpContent(const ADocument* doc, const FamilyDocument& own) {
        // Kept in a local until the end of the method, because the content document is obtained
        // from it.
        const auto accessor = own.getSmallDocConstAccessor(doc);
        const ADocument* content = accessor ? accessor->getContentDoc() : nullptr;
        // Only documents that are being listed right now are in the set. A content document met
        // again inside itself is skipped, but one met again later is listed again.
        if (!content || !m_open.insert(content).second)
            return;
        // If 5 families were counted before and the content lists its owner family and 2 others,
        // the count goes to 8, is corrected to 7, and the closing line reports 2.
        const int before = m_count, ownerId = content->getOwnerFamilyId().getInt();
        m_out.printf("================ Loaded families and types in Loaded Family %d \n", ownerId);
        dumpFamilies(content);
        --m_count;  // the owner family is already counted outside
        m_out.printf("================ end of loaded family %d and types: %d families \n", ownerId, m_count - before);
        m_open.erase(content);
    }

    ADumpContext& m_out = dbgOut();
    int m_count = 0;
    kvo::Set<const ADocument*> m_open;
};

}  // namespace

void FamilyUtil::dumpLoadedFamilies(const ADocument* doc) {
    // The list is written first and in any case; the journal only decides whether the number is
    // compared as well.
    NumLoadedFamiliesJournalData count(LoadedFamiliesDump().run(doc));
    if (count.lookAhead(4) && !count.matchFromFile())
        JournalData::matchFailure("Number of loaded families is different; see list of families in dump file");
}
