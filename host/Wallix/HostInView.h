// Shows cut elements as they exist in a view. For example, a wall has no holes for doors that are added in a later
// phase or belong to another design option, and a square end if the other wall of its corner doesn't exist. A worktop
// has no hole without its sink, and a column is complete without its wall.
#pragma once

#include "Ostrel/Owner.h"
#include "Ostrel/SharedConst.h"

class DBView;
class Element;
class GRep;

// A copy outside the document. Null if everything that joins or cuts the host exists in the view.
Owner<Element> makeHostInView(const Element& host, const DBView& view);

// An in-place component is cut in its type. During the lifetime of this object, the type is shown as it exists in the
// view.
class TypeInView {
public:
    TypeInView(const Element& component, const DBView& view);
    ~TypeInView();
    TypeInView(const TypeInView&) = delete;
    TypeInView& operator=(const TypeInView&) = delete;

    const Element* getType() const { return m_type; }  // null if everything that cuts it exists in the view

private:
    Element* m_type = nullptr;
    SharedConst<GRep> m_graphics;
};
