// A project with two levels in which beams, braces and columns are drawn, joined and moved.
#pragma once

#include "Kernova/Curves/AutoJoin.h"
#include "Kernova/Curves/CurveDriver.h"
#include "Pictal/GLine.h"
#include "TovelDB/Helpers/MoveHelper.h"
#include "tests/Positioning/FramingWorld.h"
#include "tests/support/ColumnFamily.h"

// Sets up a building with a ground level at 0 and a roof level at 8, and gives tests short ways to
// draw, join and move members in it. drawColumn(), join() and move() each open a change() of their
// own, so the tests call them between changes and use autoJoin() or transformElements() directly
// within one. The expectations read a member's driving curve, not its solid.
struct FramedHall : FramingWorld {
    Drawing building{&project};
    Level *ground = nullptr, *roof = nullptr;

    FramedHall() : FramingWorld({.originAboveBottom = 0.5}) {
        change([&] {
            ground = building.addLevel(0);
            roof = building.addLevel(8);
        });
    }
    FamilyInstance* drawLine(const XYZ& start, const XYZ& end, StructuralType::Enum use = StructuralType::Beam) {
        return draw(new GLine(start, end), use);
    }
    // The column runs from ground to roof, so a later change of the roof's elevation moves its
    // head as well.
    FamilyInstance* drawColumn(const FamilySymbol* post, const XYZ& at) {
        FamilyInstance* column = nullptr;
        change([&] { column = ColumnFamily::place(&building, post, at, ground, roof); });
        return column;
    }
    void join() {
        change([&] { EXPECT_EQ(autoJoin(&project, true, {}), Err_Success); });
    }
    void move(const Element* element, const XYZ& by) {
        change([&] { EXPECT_EQ(transformElements(&project, {element->getId()}, Trf::translation(by)), Err_Success); });
    }
    // End 0 is the start the member was drawn from. Cuts made by joins shorten the solid but leave
    // this curve as it is.
    static XYZ endOf(const FamilyInstance* member, int end) {
        return member->getCurveDriver()->getCurve()->getEnd(end);
    }
    static void expectEnd(const FamilyInstance* member, int end, const XYZ& at, const char* what) {
        const XYZ found = endOf(member, end);
        EXPECT_TRUE(vecAlmostEqual(found, at, 1e-6)) << what << ": " << found.x << ' ' << found.y << ' ' << found.z;
    }
};
