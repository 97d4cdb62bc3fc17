// Speed target for older projects: the time to open one is proportional to the number of families whose material
// becomes their structural material.
#include "Family/Family.h"
#include "Family/FamilyMgr.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Parameters/FamilyParams.h"
#include "TovelDB/Parameters/ParamDef.h"
#include "TovelDB/Views/StyleSettings.h"
#include "Types/FamilySymbol.h"
#include "bench/Change.h"
#include "bench/Ratio.h"
#include "tests/Kernova/World.h"
#include "tests/support/OldDocument.h"

namespace {

struct OldMaterials {
    ADocument doc;
    std::unique_ptr<OldDocument> file;
    // The family added last. It is the one on which open() checks that the upgrade took place.
    ElementId lastId;

    explicit OldMaterials(int numFamilies) {
        change(&doc, [&] { initStyleSettings(&doc, UnitSystem::Metric); });
        change(&doc, [&] {
            for (int i = 0; i < numFamilies; ++i)
                addFooting(("Footing " + std::to_string(i)).c_str());
        });
        file = std::make_unique<OldDocument>(doc, OldDocument::kLastNumber);
    }
    // Must run within a change. Each footing is a loaded family with one type and a material
    // parameter of its own, which the upgrade is to replace.
    void addFooting(const char* name) {
        Drawing drawing(&doc);
        auto* family = drawing.draw(new Family(&doc));
        lastId = family->getId();
        family->setName(name);
        family->setFamilyCategoryId(OST_StructuralFoundation);
        getOrCreateFamilyMgr(&doc)->addLoadedFamily(family->getId());
        {
            // The block ends this scope before the type is drawn, so only the parameter is created
            // within it.
            const FamIdSetter content(&doc, family->getId());
            Owner<ParamDef> material(new ParamDefMaterialBrowse);
            material->setName_("Footing Material");
            family->createParam(std::move(material), ParamStorage(ElementId()));
        }
        drawing.draw(family->createSymbol())->setName(name);
    }
    void open() const {
        const DocumentFile::OpenResult opened = DocumentFile::open(file->file.path);
        const auto* last = opened.document ? opened.document->getElementAs<Family>(lastId) : nullptr;
        // The upgrade is done if the parameter can't be found by its old name any more. Failing to
        // open the file or to find the family also aborts, so a run that skips the work can't
        // count as fast.
        if (!last || last->getDefaultParams()->lookup(opened.document.get(), "Footing Material"))
            std::abort();
    }
};

void OpenOldMaterials(benchmark::State& state) {
    // Ten times as many families may take up to fifteen times as long.
    const OldMaterials many(1000), few(100);
    reportRatio(
        state, 15, [&] { many.open(); }, [&] { few.open(); }, 1);
}
BENCHMARK(OpenOldMaterials)->Iterations(1);

}  // namespace
