// An element of the host document or, if the link part is valid, of the document that the given link refers to.
#pragma once

#include "Ostrel/ForeignElemRef.h"

class HostOrLinkElementId {
public:
    constexpr HostOrLinkElementId() = default;
    constexpr explicit HostOrLinkElementId(ElementId hostId, ForeignElemRef linked = {})
        : m_hostId(hostId), m_linked(linked) {}

    constexpr ElementId hostId() const { return m_hostId; }
    constexpr ForeignElemRef linkedElement() const { return m_linked; }
    constexpr bool isValid() const { return m_hostId.isValid(); }
    constexpr bool isLinked() const { return m_linked.isValid(); }

    constexpr auto operator<=>(const HostOrLinkElementId&) const = default;

private:
    ElementId m_hostId;
    ForeignElemRef m_linked;
};
