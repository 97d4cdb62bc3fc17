#include "Kernova/AutoJoin.h"

#include "Formex/TessEpsCntrl.h"
#include "Kernova/CurveDriver.h"
#include "Ostrel/VecOps.h"
#include "Pictal/GCurve.h"
#include "TovelDB/ADocument.h"
#include "TovelDB/ElemIter.h"
#include "TovelDB/Element.h"

#include <algorithm>
#include <vector>

namespace {

struct CurveEnd {
    XYZ m_point;
    EndInfo m_info;
    const ARuntimeClass* m_kind;
};

// The ends of all curves of the document, by their x coordinate.
std::vector<CurveEnd> collectEnds(const ADocument& doc) {
    std::vector<CurveEnd> ends;
    for (ElemIter it(doc); !it.isDone(); it.increment()) {
        const Element* element = it.getElement();
        const CurveDriver* driver = element->getCurveDriver();
        for (int end = 0; driver && driver->getCurve() && end < 2; ++end)
            if (!driver->noJoinAtEnd(end))
                ends.push_back(
                    {driver->getCurve()->getEnd(end), EndInfo(it.elementId(), end), element->getRuntimeClass()});
    }
    std::stable_sort(ends.begin(), ends.end(),
                     [](const CurveEnd& a, const CurveEnd& b) { return a.m_point.x < b.m_point.x; });
    return ends;
}

}  // namespace

// Writes the records that curve drivers keep of their joins.
class CDJoins {
public:
    static void joinAt(ADocument* doc, const Arr<EndInfo>& meeting, int asking);
};

void CDJoins::joinAt(ADocument* doc, const Arr<EndInfo>& meeting, int asking) {
    const EndInfo& first = meeting[asking];
    const auto& joins = doc->getElement(first.getElementId())->getCurveDriver()->m_controlJoins;
    const auto found = joins.find(first.getEnd());
    Arr<EndInfo> members = found == joins.end() ? Arr<EndInfo>() : found->second.getMembers();
    const int before = members.size();
    for (const EndInfo& info : meeting)
        if (std::find(members.begin(), members.end(), info) == members.end())
            members.push_back(info);
    if (members.size() == before)
        return;
    for (const EndInfo& info : members) {
        Element* element = doc->getElement(info.getElementId());
        CurveDriver* driver = element ? element->getCurveDriverForWrite() : nullptr;
        if (!driver)
            continue;
        driver->m_controlJoins[info.getEnd()].setMembers(members);
        driver->updateAfterJoinChange(element, info.getEnd());
    }
}

Err autoJoin(ADocument* doc, bool all, const Arr<ElementId>& ids, bool) {
    const double tolerance = TessEpsCntrl().getVertexEps();
    const kvo::Set<ElementId> asking(ids.begin(), ids.end());
    const std::vector<CurveEnd> ends = collectEnds(*doc);
    for (const CurveEnd& end : ends) {
        if (!all && asking.count(end.m_info.getElementId()) == 0)
            continue;
        Arr<EndInfo> meeting;
        auto at = std::lower_bound(ends.begin(), ends.end(), end.m_point.x - tolerance,
                                   [](const CurveEnd& candidate, double x) { return candidate.m_point.x < x; });
        for (; at != ends.end() && at->m_point.x <= end.m_point.x + tolerance; ++at)
            if (at->m_kind == end.m_kind && vecLength(at->m_point - end.m_point) <= tolerance)
                meeting.push_back(at->m_info);
        std::sort(meeting.begin(), meeting.end());
        if (meeting.size() > 1)
            CDJoins::joinAt(doc, meeting, int(std::find(meeting.begin(), meeting.end(), end.m_info) - meeting.begin()));
    }
    return Err_Success;
}
