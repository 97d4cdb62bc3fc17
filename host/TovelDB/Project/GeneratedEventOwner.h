// The events before and after an operation. Observers can cancel the operation in the first and learn its result from
// the second. Each is raised once; the destructor raises the second one if necessary.
#pragma once

#include "Ostrel/Owner.h"
#include "TovelDB/Project/TovelAPIEventArgs.h"

class IGeneratedEventOwner {
public:
    virtual ~IGeneratedEventOwner() = default;
    virtual void setStatus(bool succeeded) = 0;
    virtual void setCancelled() = 0;
    virtual void raisePreEvent() = 0;
    virtual void raisePostEvent() = 0;
    virtual bool isCancelled() const = 0;
};

// The part that doesn't depend on the event arguments.
class GeneratedEvents : public IGeneratedEventOwner {
public:
    GeneratedEvents(Owner<TovelAPIPreEventArgs> before, Owner<TovelAPIPostEventArgs> after, AObject* raisingObject);
    ~GeneratedEvents() override;
    GeneratedEvents(const GeneratedEvents&) = delete;
    GeneratedEvents& operator=(const GeneratedEvents&) = delete;

    void setStatus(bool succeeded) override;
    void setCancelled() override { m_status = TovelAPIEventStatus::Cancelled; }
    void raisePreEvent() override;
    void raisePostEvent() override;
    bool isCancelled() const override { return m_status == TovelAPIEventStatus::Cancelled; }

protected:
    TovelAPIPreEventArgs* getPreArgs() const { return m_before.get(); }
    TovelAPIPostEventArgs* getPostArgs() const { return m_after.get(); }

private:
    Owner<TovelAPIPreEventArgs> m_before;
    Owner<TovelAPIPostEventArgs> m_after;
    AObject* m_raisingObject;
    TovelAPIEventStatus::Enum m_status = TovelAPIEventStatus::Failed;
    bool m_preEventRaised;
};

template <class PreArgs, class PostArgs>
class GeneratedEventOwner : public GeneratedEvents {
public:
    GeneratedEventOwner(Owner<PreArgs> before, Owner<PostArgs> after, AObject* raisingObject)
        : GeneratedEvents(Owner<TovelAPIPreEventArgs>(before.release()), Owner<TovelAPIPostEventArgs>(after.release()),
                          raisingObject) {}
    // Null after the event was raised.
    PreArgs* getPreArgs() const { return static_cast<PreArgs*>(GeneratedEvents::getPreArgs()); }
    PostArgs* getPostArgs() const { return static_cast<PostArgs*>(GeneratedEvents::getPostArgs()); }
};
