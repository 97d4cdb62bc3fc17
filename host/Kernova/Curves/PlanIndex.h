// Finds things by where they lie on the ground: each box is entered in the squares that it covers.
#pragma once

#include "Ostrel/Kvo.h"
#include "Ostrel/Outline.h"

#include <cmath>
#include <cstdint>
#include <unordered_map>
#include <vector>

template <class Item>
class PlanIndex {
public:
    void enter(Item item, const Outline& box) {
        forEachSquare(box, [&](std::int64_t square) { m_squares[square].push_back(item); });
    }
    // With the box that it was entered with.
    void remove(Item item, const Outline& box) {
        forEachSquare(box, [&](std::int64_t square) {
            const auto found = m_squares.find(square);
            if (found == m_squares.end())
                return;
            std::erase(found->second, item);
            if (found->second.empty())
                m_squares.erase(found);
        });
    }
    // Also finds some that only lie in the same square.
    void findNear(const Outline& box, kvo::Set<Item>* items) const {
        const auto take = [&](std::int64_t square) {
            const auto found = m_squares.find(square);
            if (found != m_squares.end())
                items->insert(found->second.begin(), found->second.end());
        };
        if (!isLarge(box)) {
            forEachSquare(box, take);
            return take(Large);
        }
        for (const auto& [square, inside] : m_squares)
            items->insert(inside.begin(), inside.end());
    }

private:
    static constexpr double Size = 16.0;
    static constexpr double kMaxSquares = 256.0;
    static constexpr std::int64_t Large = INT64_MIN;  // the square of all boxes that would cover too many

    static double getNumSquares(double low, double high) {
        return std::floor(high / Size) - std::floor(low / Size) + 1.0;
    }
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
        const auto cell = [](double coordinate) { return std::int64_t(std::floor(coordinate / Size)); };
        for (std::int64_t x = cell(box.getMin().x); x <= cell(box.getMax().x); ++x)
            for (std::int64_t y = cell(box.getMin().y); y <= cell(box.getMax().y); ++y)
                visit(x * 1000003 + y);
    }

    std::unordered_map<std::int64_t, std::vector<Item>> m_squares;
};
