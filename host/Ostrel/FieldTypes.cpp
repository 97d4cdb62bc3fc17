// Implements the operations of FieldTypes.h for each kind of type.
#define A_SOURCE "Ostrel\\FieldTypes"

#include "Ostrel/FieldTypes.h"

#include "Ostrel/ADDTable.h"
#include "Ostrel/DbgWarn.h"
#include "Ostrel/ObjectText.h"
#include "Ostrel/ObjectVisitor.h"
#include "Ostrel/VerifyFieldProperties.h"

bool FieldType::isSameAs(const FieldType& other) const {
    if (this == &other)
        return true;
    // Two libraries may have separate constants for the same registered class.
    if (m_codes.pointer != other.m_codes.pointer || m_codes.collection != NoCollection ||
        other.m_codes.collection != NoCollection)
        return false;
    // Simple values have no class, so two separate constants for them never count as the same
    // type.
    const ARuntimeClass* valueClass = getValueClass();
    return valueClass && valueClass == other.getValueClass();
}

namespace ADDImpl {

// ---- Objects by value
void ObjectField::write(const void* value, ObjectWriter& out) const { out.writeObject(value, m_class(), false); }
void ObjectField::read(void* value, ObjectReader& in) const { in.readObject(value, m_class()); }
void ObjectField::copy(void* to, const void* from, const Enclosing& around) const {
    copyFields(to, from, m_class(), around);
}
void ObjectField::swap(void* a, void* b) const { exchangeFields(a, b, m_class()); }
void ObjectField::settle(void* value, const Enclosing& around) const { ADDImpl::settle(value, m_class(), around); }
bool ObjectField::visitInside(void* value, FieldVisit& visit) const { return visit.object(value, m_class()); }
bool ObjectField::mayHold(const FieldType& inner) const {
    // Fields of base classes count too, so each level of the hierarchy is asked for its table.
    // Levels without one are skipped.
    for (const ARuntimeClass* level = m_class(); level; level = level->getBaseClass())
        if (const ADDTable* table = level->getFields(); table && !table->getEntriesHolding(&inner).empty())
            return true;
    return false;
}
bool ObjectField::verify() const { return VerifyFieldProperties::verify(m_class(), m_size, m_alignment); }

// ---- Outward pointers
void OutwardField::copy(void* to, const void*, const Enclosing& around) const {
    // The source pointer is ignored on purpose: the copy must refer to the object that encloses
    // the copy, not to the one around the original.
    as<void*>(to) = around.find(m_class());
    if (!as<void*>(to))
        warnOfMissing(around);
}
// An object outside a document keeps its pointers to objects outside itself.
void OutwardField::settle(void* value, const Enclosing& around) const {
    // Three cases: an enclosing object of the class replaces whatever was there; without one, a
    // pointer is cleared inside a document and kept outside. A pointer that is already null stays
    // null without a warning, unlike in copy().
    void*& pointer = as<void*>(value);
    if (void* found = around.find(m_class())) {
        pointer = found;
    } else if (pointer && around.isInDocument()) {
        pointer = nullptr;
        warnOfMissing(around);
    }
}
void OutwardField::warnOfMissing(const Enclosing& around) const {
    // Outside a document a part may well be handled without its parent, so a missing one is
    // reported only inside.
    if (around.isInDocument())
        A_WARN(AString::format("An object refers to an enclosing %s, but there is none.", m_class()->getName()));
}

// ---- Objects in a holder
void OwnedObjectField::write(const void* value, ObjectWriter& out) const {
    // The holder may contain an object of a subclass. Its actual class decides what is written, so
    // that the subclass's fields aren't lost.
    const void* object = m_ops.get(value);
    if (!object)
        out.writeNull();
    else
        out.writeObject(object, classOfObject(object), true);
}
void OwnedObjectField::read(void* value, ObjectReader& in) const {
    // The holder takes over the object before anything else happens to it. Objects that aren't
    // shared are left unsettled, because their outward pointers depend on enclosing objects, which
    // aren't known here.
    void* object = in.readNull() ? nullptr : in.readNewObject(m_class());
    m_ops.set(value, object);
    if (object && m_ops.share)  // shared objects don't depend on the objects that contain them
        ADDImpl::settle(object, classOfObject(object), Enclosing(nullptr));
}
void OwnedObjectField::copy(void* to, const void* from, const Enclosing& around) const {
    // Copying a sharing holder makes both refer to the same object, which is why visitInside() has
    // to make a copy before changing one.
    if (m_ops.share)
        return m_ops.share(to, from);
    const void* object = m_ops.get(from);
    m_ops.set(to, object ? copyOf(object, classOfObject(object), around) : nullptr);
}
void OwnedObjectField::settle(void* value, const Enclosing& around) const {
    if (void* object = m_ops.get(value))
        ADDImpl::settle(object, classOfObject(object), around);
}
bool OwnedObjectField::visitInside(void* value, FieldVisit& visit) const {
    void* object = m_ops.get(value);
    if (!object)
        return false;
    const ARuntimeClass* itsClass = classOfObject(object);
    // An object with a single holder can be changed in place, and a visit that only reads can't
    // affect other holders.
    if (!isShared(value) || visit.isReadOnly())
        return visit.object(object, itsClass);
    // Tested before copying, so that no copy is made of an object that the visit would leave alone
    // anyway.
    if (!visit.concerns(itsClass))
        return false;
    // The object is shared, so a modified copy replaces it.
    NewObject copy(copyOf(object, itsClass, visit.getSurroundings()), DestroyObject{itsClass});
    // Without a change the copy is discarded and the holder goes on sharing the original.
    if (!visit.object(copy.get(), itsClass))
        return false;
    // Only this holder gets the modified object; the others keep the old one.
    m_ops.set(value, copy.release());
    return true;
}
const ARuntimeClass* OwnedObjectField::classOfObject(const void* object) const {
    // Only classes based on AObject can tell their actual class at run time; for others the
    // declared class is used. The pointer must have been made from an AObject pointer, as the cast
    // from void* adjusts nothing.
    return m_class()->isObject() ? checkedClass(*static_cast<const AObject*>(object)) : m_class();
}

// ---- Other values in a holder
void OwnedValueField::write(const void* value, ObjectWriter& out) const {
    if (const void* inner = m_ops.get(value))
        m_value().write(inner, out);
    else
        out.writeNull();
}
void OwnedValueField::read(void* value, ObjectReader& in) const {
    if (in.readNull())
        return m_ops.set(value, nullptr);
    // The new value belongs to this pointer until it has been read completely. If reading throws,
    // it is destroyed and the holder keeps its previous value.
    std::unique_ptr<void, void (*)(void*)> inner(m_create(), m_destroy);
    m_value().read(inner.get(), in);
    m_ops.set(value, inner.release());
}
void OwnedValueField::copy(void* to, const void* from, const Enclosing& around) const {
    if (m_ops.share)
        return m_ops.share(to, from);
    m_ops.set(to, copyInner(from, around));
}
void* OwnedValueField::copyInner(const void* holder, const Enclosing& around) const {
    // Makes a separate copy even if the holder shares its value. visitInside() relies on this,
    // while copy() gets here only for holders that don't share.
    const void* source = m_ops.get(holder);
    if (!source)
        return nullptr;
    std::unique_ptr<void, void (*)(void*)> copy(m_create(), m_destroy);
    m_value().copy(copy.get(), source, around);
    return copy.release();
}
void OwnedValueField::settle(void* value, const Enclosing& around) const {
    if (void* inner = m_ops.get(value))
        m_value().settle(inner, around);
}
bool OwnedValueField::visitInside(void* value, FieldVisit& visit) const {
    void* inner = m_ops.get(value);
    // As with owned objects, a shared value is modified in a copy, which replaces it only if the
    // visit changed something. Irrelevant types are ruled out before that copy is made.
    if (!inner || !visit.concerns(m_value()))
        return false;
    if (!isShared(value) || visit.isReadOnly())
        return visit.value(inner, m_value());
    std::unique_ptr<void, void (*)(void*)> copy(copyInner(value, visit.getSurroundings()), m_destroy);
    if (!visit.value(copy.get(), m_value()))
        return false;
    m_ops.set(value, copy.release());
    return true;
}
bool OwnedValueField::mayHold(const FieldType& inner) const {
    return m_value().isSameAs(inner) || m_value().mayHold(inner);
}

// ---- Sequences
void SequenceField::write(const void* value, ObjectWriter& out) const {
    const FieldType& element = m_element();
    const int size = m_ops.size(value);
    out.beginArray();
    for (int i = 0; i < size; ++i)
        element.write(m_ops.at(value, i), out);
    out.endArray();
}
void SequenceField::read(void* value, ObjectReader& in) const {
    const FieldType& element = m_element();
    // Null is normally a valid element for owned objects. It is refused only if the reader says
    // that the current field never contains null.
    const bool neverNull = element.getCodes().pointer == Owned && in.isNeverNull();
    int size = 0;
    // Drops the old elements, so that each one is read into a fresh place.
    m_ops.resize(value, 0);
    for (ArrayReader elements(in); elements.next();) {
        if (neverNull && in.readNull())
            in.fail("An object is expected.");
        // The number of elements isn't known in advance, so the sequence grows by one before each
        // read: for the third, the size becomes 3 and index 2 is filled. The address is taken
        // after resizing, because growing may move the elements.
        m_ops.resize(value, ++size);
        element.read(m_ops.at(value, size - 1), in);
    }
}
void SequenceField::copy(void* to, const void* from, const Enclosing& around) const {
    // The direct assignment doesn't receive the enclosing objects. Elements that depend on them
    // have to be copied one by one below.
    if (m_ops.assign)
        return m_ops.assign(to, from);
    const FieldType& element = m_element();
    const int size = m_ops.size(from);
    m_ops.resize(to, size);
    for (int i = 0; i < size; ++i)
        element.copy(m_ops.at(to, i), m_ops.at(from, i), around);
}
void SequenceField::settle(void* value, const Enclosing& around) const {
    const FieldType& element = m_element();
    for (int i = 0, size = m_ops.size(value); i < size; ++i)
        element.settle(m_ops.at(value, i), around);
}
bool SequenceField::visitInside(void* value, FieldVisit& visit) const {
    const FieldType& element = m_element();
    if (!visit.concerns(element))
        return false;
    bool isChanged = false;
    // The results are combined with |= rather than ||, so that a change in one element doesn't
    // stop the visit of the following ones.
    for (int i = 0, size = m_ops.size(value); i < size; ++i)
        isChanged |= visit.value(m_ops.at(value, i), element);
    return isChanged;
}
bool SequenceField::mayHold(const FieldType& inner) const {
    return m_element().isSameAs(inner) || m_element().mayHold(inner);
}

// ---- Sets and maps
namespace {
// Adapts a callable to operations that take a context and a function pointer.
template <class Function>
void (*entryFunction(Function&))(void*, void*, void*) {
    // The lambda captures nothing and therefore converts to a plain function pointer. The callable
    // itself travels as the context, so its address must be passed along with this function and it
    // must live until the operation returns.
    return [](void* context, void* key, void* value) { (*static_cast<Function*>(context))(key, value); };
}
}  // namespace

void EntriesField::write(const void* value, ObjectWriter& out) const {
    const FieldType& keyType = m_key();
    // A set has no value type and is written as a plain list of keys, such as [1, 3]. Each entry
    // of a map is an array of its own: 1 with value 2 gives [[1, 2]]. The reader makes the same
    // distinction.
    const FieldType* valueType = m_value ? &m_value() : nullptr;
    auto writeEntry = [&](void* key, void* inner) {
        if (valueType)
            out.beginArray();
        keyType.write(key, out);
        if (valueType) {
            valueType->write(inner, out);
            out.endArray();
        }
    };
    out.beginArray();
    // The operation takes a pointer that isn't const because other callers change the values; here
    // the entries are only read.
    m_ops.forEach(const_cast<void*>(value), &writeEntry, entryFunction(writeEntry));
    out.endArray();
}
void EntriesField::read(void* value, ObjectReader& in) const {
    auto readEntry = [&](void* key, void* inner) {
        if (!m_value)
            return m_key().read(key, in);
        ArrayReader parts(in);
        // The parts must be read in the order in which write() puts them, key first, with
        // require() before each.
        parts.require();
        m_key().read(key, in);
        parts.require();
        m_value().read(inner, in);
        parts.end();
    };
    m_ops.clear(value);
    for (ArrayReader elements(in); elements.next();)
        if (!m_ops.add(value, &readEntry, entryFunction(readEntry)))
            in.fail("The key is repeated.");
}
void EntriesField::copy(void* to, const void* from, const Enclosing& around) const {
    if (m_ops.assign)
        return m_ops.assign(to, from);
    // From here on m_value is used without a test, so a set must provide assign.
    m_ops.clear(to);
    auto copyEntry = [&](void* key, void* inner) {
        // Key and value are copied straight into the new entry, inside the callback of add(). The
        // outer callback runs once for each source entry.
        auto fill = [&](void* newKey, void* newInner) {
            m_key().copy(newKey, key, around);
            m_value().copy(newInner, inner, around);
        };
        m_ops.add(to, &fill, entryFunction(fill));
    };
    m_ops.forEach(const_cast<void*>(from), &copyEntry, entryFunction(copyEntry));
}
void EntriesField::settle(void* value, const Enclosing& around) const {
    // Requires a value type, so it is meant for maps. Keys are left as they are.
    auto settleEntry = [&](void*, void* inner) { m_value().settle(inner, around); };
    m_ops.forEach(value, &settleEntry, entryFunction(settleEntry));
}
bool EntriesField::visitInside(void* value, FieldVisit& visit) const {
    bool isChanged = false;
    if (m_value && visit.concerns(m_value())) {
        // Values can be changed in place, because the position of an entry depends on its key
        // alone.
        auto visitValue = [&](void*, void* inner) { isChanged |= visit.value(inner, m_value()); };
        m_ops.forEach(value, &visitValue, entryFunction(visitValue));
    }
    if (!visit.concerns(m_key()))
        return isChanged;
    // The callback below is a plain function without captures, so what it needs is passed through
    // this structure.
    struct Change {
        FieldVisit& visit;
        const FieldType& keyType;
    } change{visit, m_key()};
    bool keysMet = false;
    // A key can't simply be overwritten inside its container, which finds entries by it, so the
    // change is left to the container's own operation.
    isChanged |= m_ops.changeKeys(
        value, &change,
        [](void* context, void* key) {
            auto& [visit, keyType] = *static_cast<Change*>(context);
            return visit.value(key, keyType);
        },
        &keysMet);
    // For example, keys 3 and 5 may both become 7. One key can have only one entry, so the one
    // that had 3 stays and the other is lost.
    if (keysMet)
        A_WARN("Two keys of a map became equal: the entry with the lower old key was kept.");
    return isChanged;
}
bool EntriesField::mayHold(const FieldType& inner) const {
    // A set has no value type, so m_value is tested before it is called.
    return m_key().isSameAs(inner) || m_key().mayHold(inner) ||
           (m_value && (m_value().isSameAs(inner) || m_value().mayHold(inner)));
}

// ---- Fixed numbers of parts
void PartsField::write(const void* value, ObjectWriter& out) const {
    out.beginArray();
    // Part i starts i * m_stride bytes after the beginning: with a stride of 8, part 2 is at byte
    // 16. All operations below address the parts in this way.
    for (int i = 0; i < m_count; ++i)
        part(i).write(static_cast<const char*>(value) + i * m_stride, out);
    out.endArray();
}
void PartsField::read(void* value, ObjectReader& in) const {
    // The parts exist already, so nothing is resized. The array must supply one element for each
    // of them, in order.
    ArrayReader parts(in);
    for (int i = 0; i < m_count; ++i) {
        parts.require();
        part(i).read(static_cast<char*>(value) + i * m_stride, in);
    }
    parts.end();
}
void PartsField::copy(void* to, const void* from, const Enclosing& around) const {
    for (int i = 0; i < m_count; ++i)
        part(i).copy(static_cast<char*>(to) + i * m_stride, static_cast<const char*>(from) + i * m_stride, around);
}
void PartsField::swap(void* a, void* b) const {
    // The parts lie inside the value itself, so there is no single pointer to exchange and each
    // part swaps its own contents.
    for (int i = 0; i < m_count; ++i)
        part(i).swap(static_cast<char*>(a) + i * m_stride, static_cast<char*>(b) + i * m_stride);
}
void PartsField::settle(void* value, const Enclosing& around) const {
    for (int i = 0; i < m_count; ++i)
        part(i).settle(static_cast<char*>(value) + i * m_stride, around);
}
bool PartsField::visitInside(void* value, FieldVisit& visit) const {
    bool isChanged = false;
    // Every part is visited, even after one has changed.
    for (int i = 0; i < m_count; ++i)
        isChanged |= visit.value(static_cast<char*>(value) + i * m_stride, part(i));
    return isChanged;
}
bool PartsField::mayHold(const FieldType& inner) const {
    // Parts can have two types, m_part and m_last, so both are asked, each for itself and for what
    // it contains.
    return m_part().isSameAs(inner) || m_part().mayHold(inner) || m_last().isSameAs(inner) || m_last().mayHold(inner);
}
}  // namespace ADDImpl
