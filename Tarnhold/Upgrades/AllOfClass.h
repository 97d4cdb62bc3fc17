// All elements of a class, including those nested in families. None of them may be deleted while the list is in use.
#pragma once

#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/ElementTable.h"

#include <vector>

template <class T>
std::vector<T*> getAll(const ADocument& doc) {
    std::vector<T*> elements;
    for (ElementId id : doc.getElementTable().getIds(T::s_GetARunTimeClass()))
        elements.push_back(doc.getElementAs<T>(id));
    return elements;
}
