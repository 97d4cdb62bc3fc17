// What is cut by others as it stands in a view: a wall without the holes of doors that come later or belong to another
// design option, and with a square end where the other wall of its corner is missing; a worktop without that of its
// sink, and a column whole where its wall is gone.
#pragma once

#include "Ostrel/Owner.h"
#include "Ostrel/SharedConst.h"

class DBView;
class Element;
class GRep;

// A copy, which is in no document. Null when all that joins and cuts the host is there.
Owner<Element> makeHostInView(const Element& host, const DBView& view);

// What cuts a component that was drawn in place cuts its type. While this lives, that shows as it stands in the view.
class TypeInView {
public:
    TypeInView(const Element& component, const DBView& view);
    ~TypeInView();
    TypeInView(const TypeInView&) = delete;
    TypeInView& operator=(const TypeInView&) = delete;

    const Element* getType() const { return m_type; }  // null when all that cuts it is there

private:
    Element* m_type = nullptr;
    SharedConst<GRep> m_graphics;
};
