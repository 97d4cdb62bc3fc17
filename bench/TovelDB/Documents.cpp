// Speed targets for deleting and saving: the time must depend on the affected elements, not on the size of the
// document.
#include "bench/Ratio.h"

#include "Ostrel/ADDTable.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/Element.h"
#include "TovelDB/Files/DocumentFile.h"
#include "TovelDB/Transactions/DocTransactions.h"
#include "TovelDB/Transactions/Transaction.h"

#include <filesystem>
#include <memory>
#include <vector>

namespace {

// Times deleting one parent with its ten dependants, and saving after one changed value, in a
// large and a small document. An element names its parent when asked for its deletion parents,
// which is how deleting the parent reaches the dependants. The documents are built in groups of
// eleven, and the rounds go through the same first 90 parents whatever the size. Deleting is
// undone each time, while saved changes stay.
class Dependant : public Element {
    A_CLASS(Dependant)
public:
    Dependant(ADocument* doc, ElementId parent) : Element(doc), m_parent(parent) {}
    void addDeletionParents(DeletionParentsArgs* args, kvo::Set<ElementId>* parents, DependencySets* dependencies,
                            kvo::Set<ElementId>* referenced) const override {
        Element::addDeletionParents(args, parents, dependencies, referenced);
        parents->insert(m_parent);
    }
    // preTouch comes before the assignment, while the element still holds its old value.
    void setValue(double value) {
        preTouch();
        m_value = value;
    }

private:
    Dependant() = default;
    ElementId m_parent;
    double m_value = 0;
};
A_CLASS_DEF(Dependant, Element, A_CREATE)
A_FIELDS(Dependant, 1, A_F(m_parent), A_F(m_value))

constexpr size_t kNumUsed = 90;  // number of parents used, the same in large and small documents

// Every eleventh element is the parent of the next ten.
struct Estate {
    explicit Estate(int numElements) {
        Transaction transaction({}, &doc, "Build");
        ElementId parent;
        for (int i = 0; i < numElements; ++i) {
            // Element 0 is a parent, 1 to 10 depend on it, and 11 is the next parent. 1,000
            // elements give 91 parents, but the last, at 990, has only nine dependants. The first
            // 90 are all complete, so a document needs at least 990 elements for kNumUsed to hold.
            const bool isParent = i % 11 == 0;
            const ElementId id = doc.addElement(new Dependant(&doc, isParent ? ElementId() : parent));
            if (isParent)
                parents.push_back(parent = id);
        }
        transaction.commit();
    }
    void deleteOne() {
        Transaction transaction({}, &doc, "Delete");
        // The counter wraps round after 90 calls, so the 91st deletes parents[0] again. That works
        // because the undo below has brought it back with its dependants.
        doc.deleteElementAndChildren(parents[next++ % kNumUsed]);
        transaction.commit();
        doc.getTransactions().undo();
    }

    ADocument doc;
    std::vector<ElementId> parents;
    size_t next = 0;
};

struct SavedEstate : Estate {
    // The whole document is written here, before any measuring, so that saveOneChange has a file
    // to save to. The size in the name keeps the files of the two documents apart.
    explicit SavedEstate(int numElements) : Estate(numElements) {
        path = (std::filesystem::temp_directory_path() / ("estate" + std::to_string(numElements))).string();
        DocumentFile::saveAs(&doc, path);
    }
    ~SavedEstate() { std::filesystem::remove(path); }
    void saveOneChange() {
        Transaction transaction({}, &doc, "Change");
        const size_t number = next++;
        // The value keeps growing when the parents come round again: parents[0] gets 1 in the
        // first call and 91 in the 91st. So each save has a real change to write.
        doc.getElementAs<Dependant>(parents[number % kNumUsed])->setValue(number + 1.0);
        transaction.commit();
        if (DocumentFile::save(&doc) != Err_Success)
            std::abort();
    }
    std::string path;
};

void deletingWithTenDependants(benchmark::State& state) {
    Estate large(100000), small(1000);
    reportRatio(
        state, 1.5, [&] { large.deleteOne(); }, [&] { small.deleteOne(); }, 80);
}
BENCHMARK(deletingWithTenDependants)->Iterations(1);

void savingOneChange(benchmark::State& state) {
    SavedEstate large(20000), small(2000);
    reportRatio(
        state, 1.2, [&] { large.saveOneChange(); }, [&] { small.saveOneChange(); }, 20);
}
BENCHMARK(savingOneChange)->Iterations(1);

}  // namespace
