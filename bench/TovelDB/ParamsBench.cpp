// Speed targets for parameter sets and for the register of loaded families, relative to simpler alternatives.
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Families/FamilyBase.h"
#include "TovelDB/Families/FamilyMgrBase.h"
#include "TovelDB/Parameters/Expression.h"
#include "TovelDB/Parameters/FamilyParams.h"
#include "bench/Ratio.h"

#include <map>

namespace {

// Compares three operations with a yardstick: reading a parameter against a std::map, updating the
// formulas behind one changed value against recalculating all, and finding a family by name among
// many against among few. The first two work on a parameter set without a document, so null is
// passed for it. The third fills a document's family register through a small fixture.
constexpr auto kAnyName = enIgnoreDuplicateNamesWarning::Ignore;

// A look-up in a set of 500, relative to one in a std::map.
void getParamOverMap(benchmark::State& state) {
    constexpr int kNum = 500;
    FamilyParams params;
    std::map<ElementId, ParamStorage> map;
    for (int i = 0; i < kNum; ++i) {
        // 7919 shares no factor with 100000, so the 500 ids are all different, yet they don't come
        // in ascending order: i = 12 gives 96028 and i = 13 gives 3947.
        const ElementId id(1000 + (i * 7919) % 100000);
        params.addParam(nullptr, id, ParamStorage(double(i)), kAnyName);
        map[id] = ParamStorage(double(i));
    }
    const Arr<ElementId> ids = params.listFamParams(true, true);
    ParamStorage value;
    // Each side has its own counter, so both go through the ids in the same order, from ids[1] to
    // ids[499] and then ids[0].
    int own = 0, plain = 0;
    reportRatio(
        state, 2.0, [&] { benchmark::DoNotOptimize(params.getParam(nullptr, ids[++own % kNum], &value)); },
        [&] { benchmark::DoNotOptimize(value = map.find(ids[++plain % kNum])->second); }, 100000);
}
BENCHMARK(getParamOverMap)->Iterations(1);

// A change that affects 5 of 1,000 formulas, relative to a full recalculation.
void oneChangeOverFullRecalculation(benchmark::State& state) {
    constexpr int kNum = 1000;
    FamilyParams params;
    // Ids 1000 to 1999 get formulas below; 2000 to 2999 keep given values.
    for (int i = 0; i < 2 * kNum; ++i)
        params.addParam(nullptr, ElementId(1000 + i), ParamStorage(1.0), kAnyName);
    for (int i = 0; i < kNum; ++i) {  // every fifth formula starts a new chain from a given value
        // For i = 500 the input is the given value 2500, and for i = 501 it is the result 1500. So
        // 1500 to 1504 form a chain, each adding 1 to the one before. No formula refers to a later
        // one, which rules out cycles.
        const ElementId input(i % 5 == 0 ? 1000 + kNum + i : 1000 + i - 1);
        const BinaryOperatorExpression sum(FormulaOperator::Add, Owner<Expression>(new ParameterExpression(input)),
                                           Owner<Expression>(new NumberConstantExpression(UnitType::Number, 1.0)));
        params.setExpression(ElementId(1000 + i), &sum);
    }
    // This is 2500, the start of the chain 1500 to 1504. If it is set to 7, these become 8 to 12,
    // and no other formula depends on it.
    const ElementId changed(1000 + kNum + 500);
    double value = 0.0;
    // Five formulas of 1,000 are a share of 0.005, so the limit allows ten times that for fixed
    // costs. The full recalculation is asked for by passing an invalid id as the changed one.
    reportRatio(
        state, 0.05,
        [&] {
            params.setParam(changed, ParamStorage(value += 1.0));
            params.updateParamsForFormulas(nullptr, changed, ElementId(), nullptr);
        },
        [&] { params.updateParamsForFormulas(nullptr, ElementId(), ElementId(), nullptr); }, 200);
}
BENCHMARK(oneChangeOverFullRecalculation)->Iterations(1);

class LoadedFamilies {
public:
    explicit LoadedFamilies(int number) {
        // The register has to be in the document before the loop, which fetches it to add each
        // family.
        m_doc.getAppInfos()->add(Owner<AppInfo>(new FamilyMgrBase(&m_doc)));
        for (int i = 0; i < number; ++i) {
            auto* family = new FamilyBase(&m_doc);
            // The family gets its name before it is registered, so the register never sees it
            // unnamed.
            family->setName(getName(i));
            getFamilyMgrBaseForWrite(&m_doc)->addLoadedFamily(m_doc.addElement(family));
        }
    }
    static AString getName(int i) { return AString::format("Family %d", i); }
    void find(const AString& name) {
        benchmark::DoNotOptimize(getFamilyMgrBase(&m_doc)->getLoadedFamilyBaseByName(&m_doc, name));
    }

private:
    ADocument m_doc;
};

// Finding a family by name among 10,000, relative to 100.
void familyByNameAmongMany(benchmark::State& state) {
    LoadedFamilies many(10000), few(100);
    // Number 70 exists in both documents, so both searches look for the same name and succeed.
    const AString name = LoadedFamilies::getName(70);
    reportRatio(
        state, 2.0, [&] { many.find(name); }, [&] { few.find(name); });
}
BENCHMARK(familyByNameAmongMany)->Iterations(1);

}  // namespace
