// Speed targets for content documents and for copying: the time for one document doesn't depend on how many there are,
// and copying an element takes little longer than copying its fields.
#include "bench/Ratio.h"

#include "Ostrel/ADDTable.h"
#include "Ostrel/ARuntimeClass.h"
#include "TovelDB/Copying/ElementIdRemap.h"
#include "TovelDB/Copying/XDocCopyFamElems.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/ContentTable.h"
#include "TovelDB/Families/FamilyDocument.h"
#include "TovelDB/Files/DocumentFile.h"
#include "TovelDB/Transactions/DocTransactions.h"
#include "TovelDB/Transactions/Transaction.h"
#include "TovelDB/Views/StyleElements.h"

#include <filesystem>

namespace {

// A saved project with many content documents.
class Town {
public:
    // Measures three costs: working on one content document among many, copying elements to
    // another document, and replacing the ids in copied elements. The first fixture fills a
    // project with content documents, saves it, and then repeatedly opens, recolours and commits
    // one of them. The second holds pairs of a fill pattern and a material that refers to it. Its
    // ids serve both the copy between documents and the comparison of copying with remapping
    // against copying alone.
    explicit Town(int numContentDocs)
        : m_path((std::filesystem::temp_directory_path() / ("town" + std::to_string(numContentDocs))).string()) {
        for (int i = 0; i < numContentDocs; ++i) {
            Owner<ADocument> content(new ADocument);
            // openChangeCommit recolours the element with id 50, so each content document needs
            // enough materials to include it.
            for (int k = 0; k < 100; ++k)
                content->addElement(new MaterialElem(content.get(), AString::format("Material %d", k)));
            // m_record is overwritten in each turn and ends up with the GUID of the last document,
            // which is the one that openChangeCommit uses.
            m_record.setGUID(GUIDvalue::createNew());
            m_doc.getContentTable()->add(m_record.getGUID(), std::move(content));
        }
        if (DocumentFile::saveAs(&m_doc, m_path) != Err_Success)
            std::abort();
    }
    // The number of content documents is part of the file name, so towns of different sizes, such
    // as town1001 and town11, don't overwrite or remove each other's file.
    ~Town() { std::filesystem::remove(m_path); }

    // The project's own transaction starts first, and the one in the content document is started
    // on its behalf. Both are in place before the material changes, and the commit is made on the
    // project's transaction.
    void openChangeCommit() {
        const ContentTable::Entry& entry = m_doc.getContentTable()->getEntries().at(m_record.getGUID());
        benchmark::DoNotOptimize(DocumentFile::openContentDocument(&m_doc, m_record.getGUID(), entry.index, nullptr));
        Transaction transaction({}, &m_doc, "Change");
        FamilyDocument::startDrivenTransactionIfNeeded(&m_doc, entry.document.get(), "Change");
        // The colour goes up by one in each round, so no round sets the value that is already
        // there.
        entry.document->getElementAs<MaterialElem>(ElementId(50))->setColor(++m_color);
        transaction.commit();
    }

private:
    std::string m_path;
    ADocument m_doc;
    FamilyDocument m_record;
    int m_color = 0;
};

void oneContentDocumentAmongMany(benchmark::State& state) {
    Town large(1001), small(11);
    reportRatio(
        state, 1.2, [&] { large.openChangeCommit(); }, [&] { small.openChangeCommit(); }, 100);
}
BENCHMARK(oneContentDocumentAmongMany)->Iterations(1);

// Materials that refer to the previous pattern.
struct Palette {
    explicit Palette(int numElements) {
        ElementId pattern;
        for (int i = 0; i < numElements / 2; ++i) {
            pattern = doc.addElement(new FillPatternElement(&doc, AString::format("Pattern %d", i), false));
            auto* material = new MaterialElem(&doc, AString::format("Material %d", i));
            material->setCutPatternId(pattern);
            // Both ids go into the set, so every pattern that a material refers to is copied along
            // with it. 10,000 elements are 5,000 such pairs.
            ids.insert({pattern, doc.addElement(material)});
        }
    }
    // Each call starts with an empty document and an empty map, so no round can reuse what an
    // earlier one copied.
    void copyToOtherDocument() {
        ADocument other;
        kvo::Map<ElementId, ElementId> map;
        XDocCopyFamElems::go(&doc, ids, ElementId(), &map, &other, false, nullptr);
    }
    ADocument doc;
    kvo::Set<ElementId> ids;
};

// Ids are looked up in ordered maps, whose search depth grows by a third for ten times as many entries.
void copyingTenTimesAsMany(benchmark::State& state) {
    Palette large(10000);
    const Ten<Palette> small(1000);
    // A binary search takes about 13.3 steps among 10,000 entries and 10 among 1,000, a ratio of
    // 1.33, which is just within the limit of 1.4.
    reportRatio(
        state, 1.4, [&] { large.copyToOtherDocument(); }, [&] { small.each(&Palette::copyToOtherDocument); }, 5);
}
BENCHMARK(copyingTenTimesAsMany)->Iterations(1);

void strictRemapOverPlainCopy(benchmark::State& state) {
    Palette palette(10000);
    kvo::Map<ElementId, ElementId> map;
    // Every id in the palette gets an entry, for example 7 becomes 8, so a material's own id and
    // that of its pattern are both in the map. The new ids needn't name a fitting element, because
    // the copies are dropped without being added to a document.
    for (ElementId id : palette.ids)
        map.emplace(id, ElementId(id.getInt() + 1));
    const ElementIdRemapperStrictOptions options;
    // Both sides make the same copies, so a limit of 3 lets the remapping itself take as long as
    // two copies.
    reportRatio(
        state, 3.0,
        [&] {
            for (ElementId id : palette.ids) {
                const Owner<Element> copy = palette.doc.copyElement(id);
                remapElementIdsStrict(copy.get(), Element::s_GetARunTimeClass(), map, options);
            }
        },
        [&] {
            for (ElementId id : palette.ids)
                benchmark::DoNotOptimize(palette.doc.copyElement(id));
        },
        3);
}
BENCHMARK(strictRemapOverPlainCopy)->Iterations(1);

}  // namespace
