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

private:
    const ADocument* m_doc;
};

class StyleSettings {
public:
    explicit StyleSettings(const ADocument* doc) : m_categories(doc), m_fillPatterns(doc) {}
    CategoryTableInterface* getCategoryTable() { return &m_categories; }
    const CategoryTableInterface* getCategoryTable() const { return &m_categories; }
    FillPatternTable* getFillPatternTable() { return &m_fillPatterns; }
    const FillPatternTable* getFillPatternTable() const { return &m_fillPatterns; }

private:
    CategoryTableInterface m_categories;
    FillPatternTable m_fillPatterns;
};

// Adds the default styles, solid patterns and units to a new document.
void initStyleSettings(ADocument* doc, UnitSystem::Enum units, bool = true);
