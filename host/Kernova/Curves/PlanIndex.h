// A spatial index in plan: each box is entered in all grid squares that it covers.
#pragma once

#include "Ostrel/Kvo.h"
#include "Ostrel/Outline.h"

#include <algorithm>
#include <cmath>
#include <cstdint>
#include <unordered_map>
#include <vector>

// Hashes grid squares to lists of items, so that a query reads only the squares it touches. Boxes
// too large or too far away for the grid share the list `Large`, which the queries also read.
// Results are candidates added to the caller's set, which absorbs items found in several squares.
template <class Item>
class PlanIndex {
public:
    void enter(Item item, const Outline& box) {
        forEachSquare(box, [&](std::int64_t square) { m_squares[square].push_back(item); });
        // Large boxes are found through their own list; including them would stretch the range
        // that `findAcross` walks. Empty boxes are entered nowhere.
        if (!box.isEmpty() && !isLarge(box)) {
            m_rangeX.add(box.getMin().x, box.getMax().x);
            m_rangeY.add(box.getMin().y, box.getMax().y);
        }
    }
    // The box must be the one that the item was entered with.
    void remove(Item item, const Outline& box) {
        forEachSquare(box, [&](std::int64_t square) {
            const auto found = m_squares.find(square);
            if (found == m_squares.end())
                return;
            // Erases all equal entries, so an item entered twice leaves a shared square at the
            // first removal.
            std::erase(found->second, item);
            if (found->second.empty())
                m_squares.erase(found);
        });
    }
    // May also return items that only share a square with the box.
    void findNear(const Outline& box, kvo::Set<Item>* items) const {
        if (isLarge(box))
            return takeAll(items);
        forEachSquare(box, [&](std::int64_t square) { take(square, items); });
        take(Large, items);
    }
    // All items in the squares that a vertical plane crosses, within the range of everything entered.
    void findAcross(const XYZ& origin, const XYZ& normal, kvo::Set<Item>* items) const {
        // Steps along the axis that the plane follows more closely, which keeps the slope within 1
        // and the divisor nonzero. The normal needs a horizontal part.
        const bool runsAlongX = std::fabs(normal.y) >= std::fabs(normal.x);
        const Range &along = runsAlongX ? m_rangeX : m_rangeY, &aside = runsAlongX ? m_rangeY : m_rangeX;
        // Walking more columns than there are occupied squares would cost more than taking
        // everything. Subtracting as doubles avoids integer overflow while the range is still
        // empty.
        if (!(double(along.last) - double(along.first) < double(m_squares.size())))
            return takeAll(items);  // an item is very far away
        const double start = runsAlongX ? origin.x : origin.y, startAside = runsAlongX ? origin.y : origin.x;
        const double slope = runsAlongX ? -normal.x / normal.y : -normal.y / normal.x;
        const auto getAside = [&](std::int64_t cell) { return startAside + (cell * Size - start) * slope; };
        for (std::int64_t cell = along.first; cell <= along.last; ++cell) {
            // With origin (0, 0) and normal (-1, 2) the slope is 0.5: column 2 covers x 32 to 48
            // and y 16 to 24, hence only row 1. The braces make `minmax` return values instead of
            // references to temporaries.
            const auto [low, high] = std::minmax({getAside(cell), getAside(cell + 1)});
            // Clamped while still doubles, so the later conversion to integers stays in range.
            const double first = std::max(std::floor(low / Size), double(aside.first)),
                         last = std::min(std::floor(high / Size), double(aside.last));
            for (double other = first; other <= last; ++other)
                take(runsAlongX ? getSquare(cell, std::int64_t(other)) : getSquare(std::int64_t(other), cell), items);
        }
        take(Large, items);
    }

private:
    static constexpr double Size = 16.0;
    static constexpr double kMaxSquares = 256.0;
    static constexpr std::int64_t Large = INT64_MIN;  // shared by all boxes that would cover too many squares

    // Rounds down, not towards zero: -0.5 belongs to cell -1, not to cell 0.
    static std::int64_t getCell(double coordinate) { return std::int64_t(std::floor(coordinate / Size)); }
    // Distant squares can share a key, such as (0, 1000003) and (1, 0). That only adds candidates.
    static std::int64_t getSquare(std::int64_t x, std::int64_t y) { return x * 1000003 + y; }

    // The range of squares ever used. It never shrinks.
    struct Range {
        std::int64_t first = INT64_MAX, last = INT64_MIN;
        void add(double low, double high) {
            first = std::min(first, getCell(low));
            last = std::max(last, getCell(high));
        }
    };

    void take(std::int64_t square, kvo::Set<Item>* items) const {
        if (const auto found = m_squares.find(square); found != m_squares.end())
            items->insert(found->second.begin(), found->second.end());
    }
    void takeAll(kvo::Set<Item>* items) const {
        for (const auto& [square, inside] : m_squares)
            items->insert(inside.begin(), inside.end());
    }

    static double getNumSquares(double low, double high) {
        return std::floor(high / Size) - std::floor(low / Size) + 1.0;
    }
    // The negated comparisons make NaN count as large. A box of 320 by 320 from the origin covers
    // 21 * 21 = 441 squares and is large too. This test must precede `getCell`, whose conversion
    // is undefined for huge values.
    static bool isLarge(const Outline& box) {
        return !(getNumSquares(box.getMin().x, box.getMax().x) * getNumSquares(box.getMin().y, box.getMax().y) <=
                 kMaxSquares) ||
               !(std::fabs(box.getMin().x) + std::fabs(box.getMin().y) < 1e12);
    }
    template <class Visit>
    static void forEachSquare(const Outline& box, Visit visit) {
        if (box.isEmpty())
            return;
        if (isLarge(box))
            return visit(Large);
        for (std::int64_t x = getCell(box.getMin().x); x <= getCell(box.getMax().x); ++x)
            for (std::int64_t y = getCell(box.getMin().y); y <= getCell(box.getMax().y); ++y)
                visit(getSquare(x, y));
    }

    std::unordered_map<std::int64_t, std::vector<Item>> m_squares;
    Range m_rangeX, m_rangeY;
};
