// Virtual operations that are attached to a class from outside: a static object for the class, found from the class of
// any object.
//
//     struct Namer : DetachedVirtualSlot { using DetachedVirtualSlot::DetachedVirtualSlot; virtual AString name() const
//     = 0; }; static DoorNamer s_namer(Door::s_GetARunTimeClass()); if (const Namer* namer =
//     DetachedVirtualSlot::find<Namer>(element->getRuntimeClass())) ...
#pragma once

class ARuntimeClass;

class DetachedVirtualSlot {
public:
    // Attached to the class as long as the object lives. A second one of the same kind for a class is never found.
    explicit DetachedVirtualSlot(const ARuntimeClass* attachedTo);
    virtual ~DetachedVirtualSlot();
    DetachedVirtualSlot(const DetachedVirtualSlot&) = delete;

    // The nearest one from the class up through its bases; null when there is none.
    template <class Slot>
    static const Slot* find(const ARuntimeClass* startingAt) {
        const Slot* found = nullptr;
        search(startingAt, &found, [](const DetachedVirtualSlot* slot, void* result) {
            return (*static_cast<const Slot**>(result) = dynamic_cast<const Slot*>(slot)) != nullptr;
        });
        return found;
    }

private:
    static void search(const ARuntimeClass* startingAt, void* result,
                       bool (*accept)(const DetachedVirtualSlot*, void*));
    const ARuntimeClass* m_class;
};
