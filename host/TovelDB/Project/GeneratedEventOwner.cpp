// Raises an event before an operation and a matching one after it, each at most once, because the
// arguments are moved out of their member when used. The caller raises the pre-event, sets the
// status and raises the post-event; if it leaves out the last step, the destructor does it. A
// cancelled pre-event raises the post-event at once.
#define A_SOURCE "Project\\GeneratedEventOwner"
#include "TovelDB/Project/GeneratedEventOwner.h"

#include "Ostrel/DbgWarn.h"

#include <new>

// Without arguments for a pre-event, it counts as raised, so that the post-event isn't held back.
GeneratedEvents::GeneratedEvents(Owner<TovelAPIPreEventArgs> before, Owner<TovelAPIPostEventArgs> after,
                                 AObject* raisingObject)
    : m_before(std::move(before)),
      m_after(std::move(after)),
      m_raisingObject(raisingObject),
      m_preEventRaised(!m_before) {}

GeneratedEvents::~GeneratedEvents() {
    if (!m_after || !m_preEventRaised)
        return;
    // An exception leaving the destructor would end the program, so failures of observers stop
    // here.
    try {
        if (m_raisingObject)
            raisePostEvent();
        else
            A_WARN_SEVERITY(5,
                            "Raising object is not invalid any more for the post event raised implicitly by destructor "
                            "of GeneratedEventOwner.");
    } catch (const std::bad_alloc&) {  // a report would need memory, too
    } catch (...) {
        A_WARN("An event observer has failed");
    }
}

void GeneratedEvents::setStatus(bool succeeded) {
    if (isCancelled())
        A_WARN("The event's status was already set to cancelled. Why is it being set again?");
    m_status = succeeded ? TovelAPIEventStatus::Succeeded : TovelAPIEventStatus::Failed;
}

void GeneratedEvents::raisePreEvent() {
    const Owner<TovelAPIPreEventArgs> args = std::move(m_before);
    if (!args) {
        A_WARN_SEVERITY(5, "An attempt to raise a pre-event but the event's arguments are not valid (anymore)");
        return;
    }
    if (!m_raisingObject)
        A_WARN_SEVERITY(5,
                        "An attempt to raise a pre-event with a NULL raising object, only application event observers "
                        "will be executed. ");
    args->raise_(m_raisingObject);
    // If an observer throws, this isn't reached, and no post-event follows.
    m_preEventRaised = true;
    if (!args->isCancelled())
        return;
    // The status must be set before raisePostEvent, which passes it on to the observers.
    setCancelled();
    if (m_after)
        raisePostEvent();
}

void GeneratedEvents::raisePostEvent() {
    if (!m_after) {
        A_WARN_SEVERITY(5, "An attempt to raise a post-event but the event's arguments are not valid (anymore)");
        return;
    }
    if (!m_preEventRaised) {
        A_WARN("Post-event may not be raised at this time.");
        return;
    }
    // Emptying m_after before the call keeps the destructor from raising the event again, even if
    // an observer throws.
    const Owner<TovelAPIPostEventArgs> args = std::move(m_after);
    args->setStatus(m_status);
    if (!m_raisingObject)
        A_WARN_SEVERITY(5,
                        "An attempt to raise a post-event with a NULL raising object, only application event observers "
                        "will be executed. ");
    args->raise_(m_raisingObject);
    m_raisingObject = nullptr;
}
