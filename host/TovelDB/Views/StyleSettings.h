// The categories, styles and patterns of a document.
#pragma once

#include "TovelDB/Parameters/ParamEnumerations.h"
#include "TovelDB/Views/CategoryTableInterface.h"

class FillPatternElement;

class FillPatternTable {
public:
    explicit FillPatternTable(const ADocument* doc) : m_doc(doc) {}
    const FillPatternElement* getPattern(ElementId patternId) const;
    ElementId getSolidFillId() const;
    ElementId findByName(const AString& name) const;

private:
    const ADocument* m_doc;
};

// The tile patterns that a document offers besides its elements: there are none.
class TilePatternTableInterface {
public:
};

class StyleSettings {
public:
    explicit StyleSettings(const ADocument* doc) : m_categories(doc), m_fillPatterns(doc) {}
    CategoryTableInterface* getCategoryTable() { return &m_categories; }
    const CategoryTableInterface* getCategoryTable() const { return &m_categories; }
    FillPatternTable* getFillPatternTable() { return &m_fillPatterns; }
    const FillPatternTable* getFillPatternTable() const { return &m_fillPatterns; }
    const TilePatternTableInterface* getTilePatternTable() const { return &m_tilePatterns; }

private:
    CategoryTableInterface m_categories;
    FillPatternTable m_fillPatterns;
    TilePatternTableInterface m_tilePatterns;
};

// Gives a new document its styles, solid patterns and units.
void initStyleSettings(ADocument* doc, UnitSystem::Enum units, bool = true);
