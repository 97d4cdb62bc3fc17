// Raised before a view is drawn as a preview, so that observers can hide details that are too small.
#pragma once

#include "TovelDB/Project/TovelAPIEventArgs.h"
#include "TovelDB/Project/TovelApplication.h"

class DBView;

class PreparePreviewEvent : public TovelAPIEventArgs {
public:
    PreparePreviewEvent(ADocument* doc, DBView* view) : TovelAPIEventArgs(doc), m_view(view) {}
    DBView* getView_() const { return m_view; }
    bool isChanged() const { return m_isChanged; }  // an observer has changed the view
    void setChanged() { m_isChanged = true; }

    // Active until destroyed.
    class Observer {
    public:
        using Handle = void (*)(PreparePreviewEvent&);
        Observer(const char* name, Handle handle)
            : m_name(name), m_key(TovelApplication::getApplication_()->addObserver([handle](TovelAPIEventArgs& event) {
                  if (auto* preview = dynamic_cast<PreparePreviewEvent*>(&event))
                      handle(*preview);
              })) {}
        ~Observer() { TovelApplication::getApplication_()->removeObserver(m_key); }
        Observer(const Observer&) = delete;
        Observer& operator=(const Observer&) = delete;
        const char* getName() const { return m_name; }

    private:
        const char* m_name;
        int m_key;
    };

private:
    DBView* m_view;
    bool m_isChanged = false;
};
