// The frame of public operations.
#include "Ostrel/Arr.h"
#include "Ostrel/DebugMode.h"
#include "Ostrel/EntryPoint.h"
#include "Ostrel/Journal.h"

#include <gtest/gtest.h>

// Tests run with a sanitiser, which can report every allocation.
extern "C" int __sanitizer_install_malloc_and_free_hooks(void (*)(const volatile void*, std::size_t),
                                                         void (*)(const volatile void*));

namespace {

// Hidden has a value but is left out of A_ENUM_NAMES below, so named() refuses it just like a
// number that is no enumerator.
struct Sense {
    enum Enum : int { Left, Center, Right = 7, Hidden = 9 };
};

constexpr char Signature[] = "bool __cdecl C::f(const class E *,enum Sense::Enum,int)";
// Stands in for the inner function that f() calls. The tests exchange it to throw from inside
// translate(), and must put the empty body back for the calls that follow.
void (*s_implementation)() = [] {};

// The checks run in the order of their numbers, and the first that fails throws. Check 10 has to
// precede 14, which dereferences element, and nothing may touch out before the last check has
// passed.
bool f(const int* element, Sense::Enum sense, int idx, Arr<int>* out) {
    static constexpr EntryPoint ep{"gensrc\\C.gen", Signature};
    ep.notNull(10, element, "element");
    ep.notNull(11, out, "out");
    ep.named(12, sense, "sense");
    ep.check<ArgumentException>(13, idx == 0 || idx == 1, "idx", "idx must be 0 or 1");
    ep.check<InvalidOperationException>(14, *element != 0, "The element is empty.");
    out->clear();
    return ep.translate([] {
        s_implementation();
        return true;
    });
}

// The exception thrown by a call: class, function, parameter and message.
AString thrown(const int* element, int sense, int idx, Arr<int>* out) {
    try {
        // The cast lets a test pass a number without an enumerator name, such as 9 or any other
        // int that fits.
        f(element, Sense::Enum(sense), idx, out);
    } catch (const ApplicationException& exception) {
        EXPECT_FALSE(exception.getFunctionId().signature().empty());
        return exception.what();
    }
    return "none";
}

}  // namespace

A_ENUM_NAMES(Sense, Left, Center, Right)

TEST(EnumNames, UnnamedEnumValuesReturnNull) {
    EXPECT_STREQ("Center", Enum::getNameAsConstChar(Sense::Center));
    EXPECT_STREQ("Right", Enum::getNameAsConstChar(Sense::Right));
    EXPECT_EQ(nullptr, Enum::getNameAsConstChar(Sense::Hidden));
    EXPECT_STREQ("Sense", Enum::getScopeName<Sense::Enum>());
}

// Each row but the last breaks more than one rule, and the lowest number must win: null, 9 and 5
// break checks 10, 12 and 13, and 10 is reported.
TEST(EntryPoint, FirstFailingCheckIsReportedWithoutSideEffects) {
    const int element = 3, empty = 0;
    const AString at = AString(" in ") + Signature + " (gensrc\\C.gen:";
    Arr<int> out{1};
    const struct {
        const int* element;
        int sense, idx;
        AString expected;
    } cases[] = {
        {nullptr, 9, 5, "ArgumentNullException" + at + "10): element"},
        {&element, 9, 5, "ArgumentOutOfRangeException" + at + "12): sense: Please refer to Sense."},
        {&element, 0, 5, "ArgumentException" + at + "13): idx: idx must be 0 or 1"},
        {&empty, 0, 1, "InvalidOperationException" + at + "14): The element is empty."},
    };
    for (const auto& row : cases)
        EXPECT_EQ(row.expected, thrown(row.element, row.sense, row.idx, &out));
    // The four refused calls left the array alone; only the accepted call after this, with 7 for
    // Right, empties it.
    EXPECT_EQ(1, out.size());
    EXPECT_EQ("none", thrown(&element, 7, 1, &out));
    EXPECT_TRUE(out.empty());
}

// An argument exception from C::f_, whose signature is that of f plus an underscore, keeps its
// class, since its parameter means something to the caller. Argument and state exceptions from
// C::g_ turn into InternalException, while DualOwnership keeps its class even from g.
TEST(EntryPoint, ExceptionsFromInnerFunctionsAreTranslated) {
    const int element = 3;
    Arr<int> out;
    const auto throwing = [&](void (*implementation)()) {
        s_implementation = implementation;
        const AString text = thrown(&element, 0, 0, &out);
        s_implementation = [] {};
        // Cuts off the source location. The search includes the blank, so the bracket in
        // "C::f_(const" does not end the text too early.
        return text.substr(0, text.find(" ("));
    };
    EXPECT_EQ("ArgumentException in bool __cdecl C::f_(const class E *,enum Sense::Enum,int)", throwing([] {
                  throw ArgumentException({"Elem\\C", 5, "bool __cdecl C::f_(const class E *,enum Sense::Enum,int)"},
                                          "x", "bad");
              }));
    EXPECT_EQ("InternalException in bool __cdecl C::g_(int)", throwing([] {
                  throw ArgumentNullException({"Elem\\C", 6, "bool __cdecl C::g_(int)"}, "x");
              }));
    EXPECT_EQ("InternalException in bool __cdecl C::g_(int)", throwing([] {
                  throw InvalidOperationException({"Elem\\C", 6, "bool __cdecl C::g_(int)"}, "bad");
              }));
    EXPECT_EQ("DualOwnership in g", throwing([] { throw DualOwnership({"Elem\\C", 7, "g"}); }));
}

TEST(EntryPoint, PassingChecksAllocateNothing) {
    // The hooks are plain function pointers, so the lambdas can't capture anything and the counter
    // has to be static.
    static int allocations;
    allocations = 0;
    __sanitizer_install_malloc_and_free_hooks([](const volatile void*, std::size_t) { ++allocations; },
                                              [](const volatile void*) {});
    const int element = 3;
    Arr<int> out{1};  // one allocation, to check that the hook works
    const int before = allocations;
    f(&element, Sense::Center, 1, &out);
    // With LogErrors off the message isn't even formatted; formatting it first and testing the
    // mode afterwards would show up as an allocation.
    if (DebugModes::LogErrors)
        FYI::fyiComment(AString::format("Element %d failed", element));
    EXPECT_EQ(before, allocations);
    // Without this the comparison above would also pass if the hook never ran.
    EXPECT_GE(before, 1);
}
