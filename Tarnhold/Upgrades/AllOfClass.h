// All elements of a class, however deep in families they are. None of them may go while the list is used.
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
