// Adds virtual functions to a class from outside: a static object is attached to the class and found through the class
// of any object.
//
//     struct Namer : DetachedVirtualSlot {
//         using DetachedVirtualSlot::DetachedVirtualSlot;
//         virtual AString name() const = 0;
//     };
//     static DoorNamer s_namer(Door::s_GetARunTimeClass());
//     if (const Namer* namer = DetachedVirtualSlot::find<Namer>(element->getRuntimeClass())) ...
#pragma once

class ARuntimeClass;

class DetachedVirtualSlot {
public:
    // Stays attached to the class for the lifetime of this object. If a class has several of the same kind, only the
    // first is found.
    explicit DetachedVirtualSlot(const ARuntimeClass* attachedTo);
    virtual ~DetachedVirtualSlot();
    DetachedVirtualSlot(const DetachedVirtualSlot&) = delete;

    // Searches the class and then its bases; null if there is none.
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
