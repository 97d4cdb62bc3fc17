// Reports how separation has changed the size of a document: the totals, and the element classes that grew by more than
// a threshold.
#define A_SOURCE "Elem\\FamilyUI"
#include "Loading/FamilySeparation.h"
#include "Module/FamilySwitches.h"
#include "Ostrel/ADumpContext.h"
#include "Ostrel/DbgWarn.h"
#include "TovelDB/Search/DebugDump.h"

namespace {

using Data = DebugElemCountData;

// The step must be positive, or the loop in findIncrease() wouldn't end. The lowest value is
// tested only if the steps hit it exactly, as they do in both sets below.
struct Thresholds {  // percentages, checked in descending order
    int highest, lowest, step;
};
// Totals are tested at 50, 45, 40 and so on down to 10, single classes at 75, 65, 55 and 45. A
// class therefore has to grow much more than the whole document to be mentioned.
constexpr Thresholds kForTotals{50, 10, 5}, kForClasses{75, 45, 10};

// The highest threshold exceeded by the growth; 0 if there is none.
int findIncrease(std::uint64_t before, std::uint64_t after, const Thresholds& thresholds) {
    // With the totals, growth from 1000 to 1320 fails at 35, which needs more than 1350, and
    // returns 30, because 1320 exceeds 1300. The comparison is strict, so exactly 1300 would
    // return 25. If the old size is 0, a positive new size returns the highest threshold, and 0 to
    // 0 returns 0.
    for (int percent = thresholds.highest; percent >= thresholds.lowest; percent -= thresholds.step)
        if (static_cast<double>(after) > (1 + percent / 100.0) * static_cast<double>(before))
            return percent;
    return 0;
}

// The prefix is put before each name, so the old and the new values can stand in one line of
// output and still be told apart.
AString describe(const Data::Record& record, const char* prefix) {
    const auto size = [prefix](const char* name, std::uint64_t value) {
        return AString::format(", %s%s = %llu", prefix, name, static_cast<unsigned long long>(value));
    };
    return AString::format("%sCount = %d", prefix, record.count) + size("HeadSize", record.headSize) +
           size("ElemSize", record.elemSize) + size("GRepSize", record.grepSize);
}

void compareTotals(const Data& before, const Data& after, ADumpContext& out) {
    // The overall size is the sum of the three partial totals. It is tested in addition to them,
    // so the growth of one part can be reported while the sum stays below the lowest threshold.
    const auto sum = [](const Data& data) { return data.totalHeadSize + data.totalElemSize + data.totalGRepSize; };
    const struct {
        const char* name;
        std::uint64_t before, after;
    } totals[] = {{"TotalSize", sum(before), sum(after)},
                  {"TotalHeadSize", before.totalHeadSize, after.totalHeadSize},
                  {"TotalElemSize", before.totalElemSize, after.totalElemSize},
                  {"TotalGRepSize", before.totalGRepSize, after.totalGRepSize}};
    for (const auto& total : totals)
        if (const int percent = findIncrease(total.before, total.after, kForTotals))
            out.printf("VQTS_CompareElemCountData:%sIncrease_%d: Size increased from %llu to %llu\n", total.name,
                       percent, static_cast<unsigned long long>(total.before),
                       static_cast<unsigned long long>(total.after));
}

void compareClass(const char* name, const Data::Record& before, const Data::Record& after, ADumpContext& out) {
    const AString values = describe(before, "old") + " ||--|| " + describe(after, "new");
    // The number of elements has a single threshold: 4 to 6 isn't reported, 4 to 7 is. It is
    // independent of the sizes below, so one class can give up to four lines.
    if (after.count > before.count * 1.5)
        out.printf("VQTS_CompareElemCountData:CountIncrease_50:%s: Element count increased %s\n", name, values.c_str());
    // Pointers to members let one loop read the same size from the old and from the new record.
    constexpr struct {
        const char* name;
        std::uint64_t Data::Record::*size;
    } kSizes[] = {{"HeadSize", &Data::Record::headSize},
                  {"ElemSize", &Data::Record::elemSize},
                  {"GRepSize", &Data::Record::grepSize}};
    for (const auto& field : kSizes)
        if (const int percent = findIncrease(before.*field.size, after.*field.size, kForClasses))
            out.printf("VQTS_CompareElemCountData:%sIncrease_%d:%s: Size increased %s\n", field.name, percent, name,
                       values.c_str());
}

}  // namespace

bool isGrowthBySeparationDumped() {
    return DebugModes::EnableVerboseMemUsageForVQTS || DebugModes::enableVerbosePrintInUpgradeForVQTS;
}

void debugDumpCompareElemCountData(const Data& before, const Data& after, ADumpContext& out) {
    // The mode is checked here as well as by callers that use isGrowthBySeparationDumped(), so
    // nothing is written when it is off.
    if (!isGrowthBySeparationDumped()) {
        A_WARN("debugDumpCompareElemCountData() was called without enabling the debug mode");
        return;
    }
    compareTotals(before, after, out);
    // Driven by the classes that exist afterwards. Classes that have disappeared aren't reported,
    // and those without an old record are listed with their new values, because there is nothing
    // to compare them with.
    for (const auto& [name, record] : after.classes) {
        const auto old = before.classes.find(name);
        if (old != before.classes.end())
            compareClass(name.c_str(), old->second, record, out);
        else
            out.printf(
                "VQTS_CompareElemCountData:NewElem:%s: New element class added after separation and has these values "
                "%s.\n",
                name.c_str(), describe(record, "new").c_str());
    }
}
