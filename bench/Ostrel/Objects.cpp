// Speed targets for stored objects: reading, writing, copying, swapping, visiting and class tests.
#include "bench/Ratio.h"

#include "Ostrel/AString.h"
#include "Ostrel/ElementId.h"
#include "Ostrel/GUIDvalue.h"
#include "Ostrel/ObjectText.h"
#include "Ostrel/ObjectVisitor.h"

#include <rapidjson/reader.h>

#include <deque>
#include <string>

namespace {

// Twenty fields, as in a typical element.
class Mixed : public AObject {
    A_CLASS(Mixed)
public:
    bool m_isActive = true, m_isMirrored = false, m_isHosted = false;
    int m_kind = 0, m_flags = 0, m_count = 0;
    double m_width = 0, m_height = 0, m_angle = 0, m_elevation = 0;
    ElementId m_hostId, m_typeId, m_levelId;
    AString m_name, m_mark;
    GUIDvalue m_guid;
    Arr<ElementId> m_cuts;
    kvo::Set<int> m_phases;
    kvo::Map<ElementId, int> m_counts;
    Arr<double> m_offsets;

    static Mixed filled() {
        Mixed object;
        // m_levelId and the three flags keep their defaults. 0.9 has no exact binary form and the
        // angle has 17 digits, while 2.0625 and -12.25 are exact, so number conversion meets both
        // kinds.
        object.m_kind = 4;
        object.m_flags = 65536;
        object.m_count = -17;
        object.m_width = 0.9;
        object.m_height = 2.0625;
        object.m_angle = 1.5707963267948966;
        object.m_elevation = -12.25;
        object.m_hostId = ElementId(1234567);
        object.m_typeId = ElementId(17);
        object.m_name = "Single flush, 0915 x 2134 mm";
        object.m_mark = "A-17";
        object.m_guid = GUIDvalue("0BD20E51-F2DB-423B-8AD5-3E95D664FF58");
        object.m_cuts = {ElementId(7), ElementId(8), ElementId(9)};
        object.m_phases = {1, 2, 3};
        object.m_counts = {{ElementId(5), 1}, {ElementId(6), 2}};
        object.m_offsets = {0.5, 1.25, 3.75};
        return object;
    }
};
A_CLASS_DEF(Mixed, AObject, A_CREATE)
A_FIELDS(Mixed, 1, A_F(m_isActive), A_F(m_isMirrored), A_F(m_isHosted), A_F(m_kind), A_F(m_flags), A_F(m_count),
         A_F(m_width), A_F(m_height), A_F(m_angle), A_F(m_elevation), A_F(m_hostId), A_F(m_typeId), A_F(m_levelId),
         A_F(m_name), A_F(m_mark), A_F(m_guid), A_F(m_cuts), A_F(m_phases), A_F(m_counts), A_F(m_offsets))

class Heavy : public AObject {
    A_CLASS(Heavy)
public:
    Arr<double> m_numbers;
    Arr<ElementId> m_ids;
    SharedConst<Arr<double>> m_shared;
};
A_CLASS_DEF(Heavy, AObject, A_CREATE)
A_FIELDS(Heavy, 1, A_F(m_numbers), A_F(m_ids), A_F(m_shared))

void parse(const std::string& text) {
    rapidjson::StringStream stream(text.c_str());
    // This handler accepts each event and does nothing with it, so the time is that of JSON syntax
    // and number conversion alone.
    rapidjson::BaseReaderHandler<> handler;
    rapidjson::Reader reader;
    benchmark::DoNotOptimize(reader.Parse<rapidjson::kParseFullPrecisionFlag>(stream, handler).IsError());
}

void Reading(benchmark::State& state) {
    const std::string text(ObjectWriter().write(Mixed::filled()));
    ObjectReader reader;
    reportRatio(
        state, 2,
        [&] {
            const Owner<Mixed> object = reader.read<Mixed>(text);
            reader.upgrade();
        },
        [&] { parse(text); });
}
// The least times are kept over all five iterations, and the ratio is formed once after them.
BENCHMARK(Reading)->Iterations(5);

void Writing(benchmark::State& state) {
    const Mixed object = Mixed::filled();
    ObjectWriter writer;
    // A string of its own, which later writes can't change. Writing is compared with parsing this
    // same text.
    const std::string text(writer.write(object));
    reportRatio(
        state, 1.2, [&] { benchmark::DoNotOptimize(writer.write(object)); }, [&] { parse(text); });
}
BENCHMARK(Writing)->Iterations(5);

void Copying(benchmark::State& state) {
    const Mixed object = Mixed::filled();
    // Both sides allocate, fill and release one object per round, so the ratio shows what
    // copyObject costs beyond the plain copy constructor.
    reportRatio(
        state, 2.5, [&] { benchmark::DoNotOptimize(copyObject(object).get()); },
        [&] { benchmark::DoNotOptimize(Owner<Mixed>(new Mixed(object)).get()); });
}
BENCHMARK(Copying)->Iterations(5);

void Exchanging(benchmark::State& state) {
    Heavy small[2], large[2];
    small[0].m_numbers.resize(10);
    // The second object of each pair starts empty. Swapping number by number would take about
    // 100000 times as long for the large pair, so the limit of 1.2 holds only if the arrays change
    // places as a whole.
    large[0].m_numbers.resize(1000000);
    reportRatio(
        state, 1.2, [&] { swapFields(large[0], large[1]); }, [&] { swapFields(small[0], small[1]); });
}
BENCHMARK(Exchanging)->Iterations(5);

void CopyingSharedContent(benchmark::State& state) {
    Heavy small, large;
    small.m_shared = SharedConst<Arr<double>>(new Arr<double>(10));
    large.m_shared = SharedConst<Arr<double>>(new Arr<double>(1000000));
    // The originals keep their arrays alive, so releasing a copy doesn't free them. Copying the
    // content would mean 8 MB against 80 bytes.
    reportRatio(
        state, 1.2, [&] { copyObject(large); }, [&] { copyObject(small); });
}
BENCHMARK(CopyingSharedContent)->Iterations(5);

void VisitingIds(benchmark::State& state) {
    struct Count : SpecificFieldTypeVisitor<ElementId> {
        int count = 0;
        bool visitValue(ElementId&) override {
            ++count;
            return false;
        }
    } visitor;
    Heavy light, heavy;
    light.m_ids.resize(1000);
    heavy.m_ids.resize(1000);
    // Both objects have 1000 ids, so any additional time comes from walking over numbers, which
    // can't contain an id.
    heavy.m_numbers.resize(1000000);
    reportRatio(
        state, 1.2, [&] { visitModelInMemory(heavy, visitor); }, [&] { visitModelInMemory(light, visitor); });
}
BENCHMARK(VisitingIds)->Iterations(5);

// A chain of classes, each derived from the previous one.
#define A_NEXT(X, Base)     \
    class X : public Base { \
        A_CLASS(X)          \
    };                      \
    A_CLASS_DEF(X, Base, A_KIND_ONLY)
A_NEXT(Depth2, AObject)
A_NEXT(Depth3, Depth2)
A_NEXT(Depth4, Depth3)
A_NEXT(Depth5, Depth4)
A_NEXT(Depth6, Depth5)
A_NEXT(Depth7, Depth6)
A_NEXT(Depth8, Depth7)
A_NEXT(Depth9, Depth8)
A_NEXT(Depth10, Depth9)
A_NEXT(Depth11, Depth10)
A_NEXT(Depth12, Depth11)

void KindTests(benchmark::State& state) {
    const Depth12 deep;
    const Depth2 flat;
    const AObject* objects[] = {&deep, &flat};
    // The root is farthest from Depth12. A test that climbs from class to base would take eleven
    // steps there, but one step for Depth2.
    const ARuntimeClass* root = AObject::s_GetARunTimeClass();
    reportRatio(
        state, 1.2, [&] { benchmark::DoNotOptimize(objects[0]->isKindOf(root)); },
        [&] { benchmark::DoNotOptimize(objects[1]->isKindOf(root)); }, 1000000);
}
BENCHMARK(KindTests)->Iterations(5);

void FindingClasses(benchmark::State& state) {
    struct Entry {
        // Must be declared before init, whose initializer takes a pointer to these characters,
        // because members are initialized in the order of their declaration.
        std::string name;
        ARuntimeClass record;
        ARuntimeClassInit init;
        explicit Entry(int number)
            : name("Class" + std::to_string(number)), init(&record, name.c_str(), nullptr, nullptr) {}
    };
    const auto findAll = [] {
        for (int i = 0; i < 1000; ++i)
            benchmark::DoNotOptimize(ARuntimeClass::findClassByPersistentName("Class500"));
    };
    // The init of an entry receives pointers into that same entry, so entries must not move. A
    // deque leaves them in place when it grows at its end, unlike a vector.
    std::deque<Entry> classes;
    double ratio = 100;
    for (auto _ : state) {
        // Otherwise the next iteration would start with 10000 classes and compare equal numbers.
        classes.clear();
        while (classes.size() < 1000)
            classes.emplace_back(static_cast<int>(classes.size()));
        // Class500 is among the first 1000, so it exists in both measurements. They can't
        // alternate as in reportRatio, because the large number is reached by adding to the small
        // one.
        const double few = leastNanoseconds(findAll, 20);
        while (classes.size() < 10000)
            classes.emplace_back(static_cast<int>(classes.size()));
        ratio = std::min(ratio, leastNanoseconds(findAll, 20) / few);
    }
    reportMeasured(state, 1.2, ratio);
}
BENCHMARK(FindingClasses)->Iterations(5);
}  // namespace
