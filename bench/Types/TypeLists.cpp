// Speed target for lists of types: the other content of the document doesn't count.
#include "Types/TypeLists.h"
#include "Family/Family.h"
#include "Kernova/Drawing.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Transactions/Transaction.h"
#include "Types/FamilySymbol.h"
#include "bench/Ratio.h"

#include <cstdlib>

namespace {

// 200 furniture types among many other elements.
struct Catalogue {
    ADocument doc;

    // One transaction adds both the types and the planes. A failed commit aborts, since there
    // would be nothing meaningful to list.
    explicit Catalogue(int numElements) {
        Transaction transaction({}, &doc, AString("Fill"));
        Drawing drawing(&doc);
        auto* family = drawing.draw(new Family(&doc));
        family->setFamilyCategoryId(OST_Furniture);
        for (int i = 0; i < 200; ++i)
            drawing.draw(family->createSymbol())->setName(AString::format("Type %d", i));
        // The planes are the content that shouldn't count; the two documents differ only in their
        // number.
        for (int i = 0; i < numElements; ++i)
            drawing.addPlane(0, i);
        if (transaction.commit() != Err_Success)
            std::abort();
    }
    void list() const {
        Arr<ElementId> ids;
        getAllFamSymsOfType(&doc, &ids, OST_Furniture, false);
        // Checked on each call, so a fast but incomplete list can't pass.
        if (ids.size() != 200)
            std::abort();
    }
};

void ListTypesOfCategory(benchmark::State& state) {
    // One document has a hundred times as many planes, yet its list may take only 1.2 times as
    // long.
    const Catalogue large(100000), small(1000);
    reportRatio(
        state, 1.2, [&] { large.list(); }, [&] { small.list(); }, 100);
}
BENCHMARK(ListTypesOfCategory)->Iterations(1);

}  // namespace
