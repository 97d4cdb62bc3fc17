/*
 * Implements grid lines, and above all the naming of their copies. The paste helper demands a
 * unique name, and the naming helper supplies one by counting the old name up with getNext until
 * it is free. The copy callback does the opposite and writes the former grid's name onto its copy.
 * Static objects register the naming helper and the callback, while getPasteHelper makes its
 * helper on first use.
 */
#include "Kernova/Datums/Grid.h"

#include "Ostrel/ADDTable.h"
#include "Ostrel/MakeOnce.h"
#include "TovelDB/Copying/RegisterCopyRepair.h"
#include "TovelDB/Helpers/NamingHelper.h"
#include "TovelDB/Helpers/PasteHelper.h"

#include <algorithm>

A_CLASS_DEF(Grid, DatumPlane, A_CREATE)
A_FIELDS(Grid, 1, A_F(m_chainId))

Grid::Grid(ADocument* doc, const XYZ& from, const XYZ& to, const AString& name)
    : DatumPlane(doc, ElementId(), XYZ(0.0, 0.0, 1.0), from, to, name) {}

void Grid::setGridChainId(ElementId chain) {
    if (chain == m_chainId)
        return;
    // Comes before the write, and only for a real change, so setting the same id again leaves the
    // grid untouched.
    preTouch();
    m_chainId = chain;
}

// ---- Names of copies ------------------------------------------------------------------------------------------------

namespace {

bool isBetween(char letter, char first, char last) { return letter >= first && letter <= last; }

// Increments the end of the name: B after A, AA after Z, A10 after A9. Empty if the name ends in neither a letter nor a
// number.
AString getNext(const AString& name) {
    std::string text = name.str();
    const bool isNumber = !text.empty() && isBetween(text.back(), '0', '9');
    const char first = isNumber ? '0' : 'A', last = isNumber ? '9' : 'Z';
    // Without a final digit, only one or two capitals count as a sequence: "AZ" goes on, while
    // "ABC" or "a" gives an empty result.
    const bool isWord = text.size() > 2 || !std::ranges::all_of(text, [](char c) { return isBetween(c, 'A', 'Z'); });
    if (!isNumber && isWord)
        return AString();
    // Carries from right to left. "AZ" turns Z into A, then A into B, giving "BA"; in "A9" the 9
    // becomes 0 and the A stops the carry, so a 1 goes in before the 0.
    for (size_t i = text.size(); i-- > 0; text[i] = first) {
        if (!isBetween(text[i], first, last))
            return text.insert(i + 1, 1, '1');
        if (text[i] != last) {
            ++text[i];
            return text;
        }
    }
    // Reached when every character has wrapped: "99" is now "00" and becomes "100", "ZZ" becomes
    // "AAA". An empty name stays empty.
    return text.empty() ? text : (isNumber ? '1' : 'A') + text;
}

class GridNamingHelper : public NamingHelper {
public:
    using NamingHelper::NamingHelper;
    Err setName(ADocument*, const AString& name) override {
        if (!isUsable(name))
            return Err_InvalidInput;
        static_cast<Grid*>(getElement())->setDatumName(name);
        return Err_Success;
    }
    AString uniqifyName(ADocument* doc, const AString& name) const override {
        AString next = name;
        // A name that is already free is kept. The base class takes over once getNext has no
        // successor.
        while (!next.isEmpty() && !isNameUnique(doc, next))
            next = getNext(next);
        return next.isEmpty() ? NamingHelper::uniqifyName(doc, name) : next;
    }
};
const HelperImpl::HelperFactory<GridNamingHelper, NamingHelper::FactorySlot> kNamingHelpers(Grid::s_GetARunTimeClass());

class GridPasteHelper : public PasteHelper {
public:
    using PasteHelper::PasteHelper;
    bool needsUniqueNameOnPaste(const ADocument*) const override { return true; }
};

}  // namespace

// In groups and arrays, each grid line keeps its own name.
static void keepOwnName(const Element& former, Element* copy, const kvo::Set<ElementId>&) {
    if (const auto* grid = asKindOf<const Grid>(&former); grid && asKindOf<Grid>(copy))
        static_cast<Grid*>(copy)->setDatumName(grid->getDatumName());
}
static const RegisterCopyRepair kKeepOwnName(nullptr, nullptr, keepOwnName);

PasteHelper* Grid::getPasteHelper() { return makeOnce<GridPasteHelper>(m_oPasteHelper, this); }
const PasteHelper* Grid::getPasteHelper() const { return const_cast<Grid*>(this)->getPasteHelper(); }
