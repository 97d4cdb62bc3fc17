// The stored form of a solid: a single text of words. Edges come first, then faces with their loops, which refer to
// edges by number. Numbers are restored exactly. Rare data such as patterns and regions follows as ordinary objects.
#include "Formex/Cylinder.h"
#include "Formex/GeomEdit.h"
#include "Formex/KernelSurface.h"
#include "Formex/Plane.h"
#include "Ostrel/ADDTable.h"
#include "Ostrel/ObjectText.h"
#include "Ostrel/ObjectVisitor.h"
#include "Pictal/GArc.h"
#include "Pictal/GEllipse.h"
#include "Pictal/GNurbSpline.h"

#include <charconv>
#include <cmath>

namespace {
// Builds the stored text. One space ends every item, and WordReader relies on it to find the next
// one, so both classes must change together.
class Words {
public:
    std::string text;
    bool isReadable = true;  // undefined numbers and infinite points would be refused
    Words& word(char c) {
        text += c;
        text += ' ';
        return *this;
    }
    template <class Number>
    Words& number(Number value) {
        // NaN is the only value that differs from itself. The flag can only fall, so one bad
        // number marks the whole text and write tests it once at the end.
        isReadable &= value == value;
        // to_chars gets 32 characters, and the last one is kept for the space. Without a precision
        // argument it writes the shortest digits that from_chars turns back into the same double.
        char digits[33];
        char* end = std::to_chars(digits, digits + 32, value).ptr;
        *end++ = ' ';
        text.append(digits, end - digits);
        return *this;
    }
    Words& numbers(const double* values, int count) {
        for (int i = 0; i < count; ++i)
            number(values[i]);
        return *this;
    }
    Words& point(const XYZ& p) {
        // Infinity equals itself and would pass the check in number, so coordinates are tested
        // here as well.
        isReadable &= std::isfinite(p.x) && std::isfinite(p.y) && std::isfinite(p.z);
        return numbers(p.data(), 3);
    }
    Words& info(const GNode& node) {
        return number(node.getTag()).number(node.getGStyleId().getInt()).number(node.getFlags());
    }
};

class WordReader {
public:
    // Keeps only pointers into the text, which must outlive the reader and the views returned by
    // raw.
    WordReader(std::string_view text, ObjectReader& in) : m_at(text.data()), m_end(m_at + text.size()), m_in(in) {}
    char word() {
        if (m_end - m_at < 2 || m_at[1] != ' ')
            fail();
        m_at += 2;
        return m_at[-2];
    }
    template <class Number>
    Number number() {
        Number value{};
        auto [end, error] = std::from_chars(m_at, m_end, value);
        // from_chars skips no blanks and stops at the first character that isn't part of the
        // number. The test against m_end must precede the access to *end. In "12 7 " the first
        // call yields 12 and leaves m_at on the 7.
        if (error != std::errc() || end == m_end || *end != ' ' || value != value)  // rejects NaN as well
            fail();
        m_at = end + 1;
        return value;
    }
    int integer() { return number<int>(); }
    int count(int least = 0) {  // the number of items that follow; each has at least two characters
        int value = integer();
        // Bounds the count by the text that is left, before a caller allocates for it. With 20
        // characters left, 11 is the highest accepted count, so a damaged count of 1000000 fails
        // here and not in an allocation.
        if (value < least || value > (m_end - m_at) / 2 + 1)
            fail();
        return value;
    }
    void numbers(double* values, int count) {
        for (int i = 0; i < count; ++i)
            values[i] = number<double>();
    }
    XYZ point() {
        XYZ p;
        numbers(p.data(), 3);
        return p;
    }
    void info(GNode* node) {
        node->setTag(integer());
        node->setGStyleId(ElementId(integer()));
        node->setFlags(number<unsigned>());
    }
    std::string_view raw(int size) {
        // The size must be smaller than the remainder, as one more character, the closing space,
        // is skipped. The returned view points into the text and isn't a copy.
        if (size < 0 || size >= m_end - m_at)
            fail();
        m_at += size + 1;
        return {m_at - size - 1, std::size_t(size)};
    }
    bool isDone() const { return m_at == m_end; }
    [[noreturn]] void fail() const { m_in.fail("is no solid"); }

private:
    const char* m_at;
    const char* m_end;
    ObjectReader& m_in;
};

// ---- Curves -------------------------------------------------------------------------------------------------------

void writeCurve(const GCurve* curve, Words& out) {
    // A null curve is a straight edge, given by its two end points alone, and therefore has no
    // parameters to store.
    if (!curve) {
        out.word('L');
        return;
    }
    if (const auto* arc = asKindOf<GArc>(curve)) {
        out.word('A').point(arc->getCenter()).point(arc->getX()).point(arc->getY()).number(arc->getRadius());
    } else if (const auto* ellipse = asKindOf<GEllipse>(curve)) {
        XYZ x, y, center;
        ellipse->getVecs(&x, &y, nullptr, &center);
        out.word('E').point(center).point(x).point(y).number(ellipse->getRadiusX()).number(ellipse->getRadiusY());
    } else if (const auto* spline = asKindOf<GNurbSpline>(curve)) {
        // The counts precede the data so that the reader can size its arrays. The number of knots
        // isn't written because it follows from the others: degree 3 with 4 poles has 4 + 3 + 1 =
        // 8 knots.
        out.word('N').number(spline->getDegree()).number(spline->getPoles().size()).number(spline->getWeights().size());
        for (const XYZ& pole : spline->getPoles())
            out.point(pole);
        out.numbers(spline->getWeights().data(), spline->getWeights().size());
        out.numbers(spline->getKnots().data(), spline->getKnots().size());
    }
    out.number(curve->getEndParam(0)).number(curve->getEndParam(1));
}

SharedConst<GCurve> readCurve(WordReader& in) {
    Owner<GCurve> curve;
    switch (in.word()) {
        case 'L':
            return nullptr;
        case 'A': {
            // Declarators are evaluated from left to right, whereas the order of function
            // arguments is unspecified. The points are therefore read into variables first, and no
            // constructor call in these readers contains more than one read.
            XYZ center = in.point(), x = in.point(), y = in.point();
            // The range 0 to 1 is provisional; the stored end parameters replace it after the
            // switch.
            curve.reset(new GArc(center, x, y, in.number<double>(), 0, 1));
            break;
        }
        case 'E': {
            XYZ center = in.point(), x = in.point(), y = in.point();
            double radiusX = in.number<double>(), radiusY = in.number<double>();
            curve.reset(new GEllipse(center, x, y, radiusX, radiusY, 0, 1));
            break;
        }
        case 'N': {
            int degree = in.count(1), poleCount = in.count(degree + 1), weightCount = in.count();
            if (weightCount != 0 && weightCount != poleCount)
                in.fail();
            Arr<XYZ> poles(poleCount);
            Arr<double> weights(weightCount), knots(poleCount + degree + 1);
            for (XYZ& pole : poles)
                pole = in.point();
            in.numbers(weights.data(), weights.size());
            in.numbers(knots.data(), knots.size());
            curve.reset(new GNurbSpline(degree, poles, weights, knots));
            break;
        }
        default:
            in.fail();
    }
    curve->setEndParam(0, in.number<double>());
    curve->setEndParam(1, in.number<double>());
    return SharedConst<GCurve>(curve.release());
}

// ---- Surfaces -----------------------------------------------------------------------------------------------------

void writeSurface(const Surface* surface, Words& out) {
    if (const auto* plane = asKindOf<Plane>(surface)) {
        out.word('P').point(plane->getX()).point(plane->getY()).point(plane->getNorm()).point(plane->getOrigin());
    } else if (const auto* cylinder = asKindOf<Cylinder>(surface)) {
        out.word('C').point(cylinder->getX()).point(cylinder->getY()).point(cylinder->getAxis());
        out.point(cylinder->getCenter()).number(cylinder->getRadius()).number(int(cylinder->isInward()));
    } else if (surface) {
        ObjectWriter writer;  // other surfaces are stored as ordinary objects
        std::string_view text = writer.write(*surface);
        // The object's text may contain spaces of its own, so its length goes first and the reader
        // takes that many characters unparsed. The added space is the one that raw skips.
        out.word('S').number(int(text.size())).text.append(text) += ' ';
    } else {
        out.word('-');
    }
    if (surface)
        out.numbers(surface->getEnvelope().data(), 4);
}

SharedConst<Surface> readSurface(WordReader& in) {
    Owner<Surface> surface;
    switch (in.word()) {
        case '-':
            return nullptr;
        case 'P': {
            XYZ x = in.point(), y = in.point(), normal = in.point();
            surface.reset(new Plane(x, y, normal, in.point()));
            break;
        }
        case 'C': {
            XYZ x = in.point(), y = in.point(), axis = in.point(), center = in.point();
            Owner<Cylinder> cylinder(new Cylinder(center, x, y, axis, in.number<double>()));
            cylinder->setInward(in.integer() != 0);
            surface = std::move(cylinder);
            break;
        }
        case 'S':
            surface = ObjectReader::readSingle<Surface>(in.raw(in.integer()));
            break;
        default:
            in.fail();
    }
    double corners[4];
    in.numbers(corners, 4);
    surface->setEnvelope(Envelope(UV(corners), UV(corners + 2)));
    return SharedConst<Surface>(surface.release());
}

// ---- Faces --------------------------------------------------------------------------------------------------------

void writeFace(const Face& face, Words& out) {
    out.info(face).number(face.getRenderStyleId().getInt()).number(int(face.isReversed()));
    writeSurface(face.getSurface(), out);
    out.number(face.getNumLoops());
    for (int i = 0; i < face.getNumLoops(); ++i) {
        const EdgeLoop* loop = face.getLoop(i);
        out.number(int(loop->isOuter())).number(loop->getNumEdges());
        // Edge and side share one number: edge 7 on side 1 becomes 15, and the reader gets back 15
        // / 2 = 7 and 15 % 2 = 1. The index must equal the edge's position in the body, as edges
        // are written without a number.
        for (const EdgeUse& use : loop->getUses())
            out.number(use.edge->getIndex() * 2 + use.side);
    }
}

void readFace(WordReader& in, Geometry& geometry) {
    GeomEdit edit(geometry);
    Face* face = edit.addFace(nullptr, false);
    in.info(face);
    face->setRenderStyleId(ElementId(in.integer()));
    face->setReversed(in.integer() != 0);
    face->replaceSurface(readSurface(in));
    Arr<EdgeLoop> loops;
    for (int count = in.count(); count > 0; --count) {
        bool isOuter = in.integer() != 0;
        Arr<EdgeUse> uses(in.count(1));
        for (EdgeUse& use : uses) {
            int code = in.integer();
            // Refuses numbers outside the edge list and a side that already has a face, because
            // each side of an edge serves one face.
            if (code < 0 || code / 2 >= geometry.getNumEdges() || geometry.getEdge(code / 2)->getFace(code % 2))
                in.fail();
            use = {geometry.getEdge(code / 2), code % 2};
        }
        // Each use must start where the previous one ends, and the modulo leads the last back to
        // the first. The count of at least 1 keeps the divisor above zero; a single edge has to be
        // closed in itself.
        for (int i = 0; i < uses.size(); ++i)
            if (!vecAlmostEqual(uses[i].end(), uses[(i + 1) % uses.size()].start(), 1e-4))
                in.fail();
        loops.push_back(EdgeLoop(std::move(uses), isOuter));
    }
    GeomEdit::setLoops(face, std::move(loops));
}

// Written after the faces, and only for those that have former loops.
void writeFormerLoops(const Face& face, Words& out) {
    const SharedConst<FormerLoops>& former = GeomEdit::formerLoops(&face);
    if (!former)
        return;
    out.word('F').number(face.getIndex()).number(int(former->loops.size()));
    for (const FormerLoops::Loop& loop : former->loops) {
        out.number(int(loop.isOuter)).number(int(loop.edges.size()));
        for (const auto& [start, curve] : loop.edges) {
            out.point(start);
            writeCurve(curve.get(), out);
        }
    }
}

void readFormerLoops(WordReader& in, const Geometry& geometry) {
    if (in.word() != 'F')
        in.fail();
    const int index = in.integer();
    if (index < 0 || index >= geometry.getNumFaces())
        in.fail();
    Owner<FormerLoops> former(new FormerLoops);
    for (int count = in.count(); count > 0; --count) {
        FormerLoops::Loop& loop = former->loops.emplace_back();
        loop.isOuter = in.integer() != 0;
        for (int edges = in.count(1); edges > 0; --edges) {
            const XYZ start = in.point();
            loop.edges.emplace_back(start, readCurve(in));
        }
    }
    GeomEdit::setFormerLoops(geometry.getFace(index), std::move(former));
}

bool hasExtras(const Face& face) { return face.getFilling() || face.getNumRegions(); }
}  // namespace

// Puts the whole body into one text, followed by three array items for each face with extras: its
// index, its filling and its regions. Consumed faces are neither written nor restored.
void FieldSerialiser<GeomBody>::write(const GeomBody& body, ObjectWriter& out) {
    Words words;
    words.number(1).number(body.edges.size());  // version of this format
    for (const Edge* edge : body.edges) {
        words.info(*edge).point(edge->getVertex(0)).point(edge->getVertex(1));
        writeCurve(edge->getCurve(), words);
    }
    words.number(body.faces.size());
    for (const Face* face : body.faces)
        writeFace(*face, words);
    for (const Face* face : body.faces)
        writeFormerLoops(*face, words);
    // A text that can't be read back is replaced by that of an empty body. That one consists of
    // the version and two zero counts, so the nested call can't end up here again.
    if (!words.isReadable)
        return write(GeomBody(), out);  // computed again when the element changes
    out.beginArray();
    out.writeText(words.text);
    for (const Face* face : body.faces)
        if (hasExtras(*face)) {
            out.writeInteger(face->getIndex());
            fieldTypeOf<Owner<GFilling>>().write(&face->m_oFilling, out);
            fieldTypeOf<OwnerArr<GFace>>().write(&face->m_regions, out);
        }
    out.endArray();
}

// Builds everything in a local geometry and swaps it in at the very end, so body keeps its former
// content until the whole record has been read and checked.
void FieldSerialiser<GeomBody>::read(GeomBody& body, ObjectReader& in) {
    Geometry geometry;
    ArrayReader parts(in);
    parts.require();
    WordReader words(in.readText(), in);
    if (words.integer() != 1)
        in.fail("was written by a newer program", true);
    GeomEdit edit(geometry);
    for (int count = words.count(); count > 0; --count) {
        Edge* edge = edit.addEdge(XYZ(), XYZ());
        words.info(edge);
        XYZ start = words.point(), end = words.point();
        GeomEdit::setEnds(edge, start, end);
        GeomEdit::setCurve(edge, readCurve(words));
    }
    for (int count = words.count(); count > 0; --count)
        readFace(words, geometry);
    // Former loops have no total count; they fill the rest of the text. They refer to faces by
    // index and so must come after all of them.
    while (!words.isDone())
        readFormerLoops(words, geometry);
    while (parts.next()) {
        // The permitted range makes the index valid for getFace. The next two parts are required,
        // so an index can't stand without its filling and regions.
        Face* face = geometry.getFace(int(in.readInteger(0, geometry.getNumFaces() - 1)));
        parts.require();
        fieldTypeOf<Owner<GFilling>>().read(&face->m_oFilling, in);
        parts.require();
        fieldTypeOf<OwnerArr<GFace>>().read(&face->m_regions, in);
        for (GFace* region : face->m_regions)
            region->fieldsReplaced_();  // the reader only notifies the solid's own record
    }
    // Exchanges only the lists. The old content is destroyed with the local geometry, and
    // Geometry::fieldsReplaced_ has to make the faces point to their real owner afterwards.
    body.swap(GeomEdit::body(geometry));
}

// Offers the style ids and the extras to the visitor. Tags are geometry ids, not element ids, and
// are left out.
bool FieldSerialiser<GeomBody>::visit(GeomBody& body, FieldVisit& visit) {
    bool isChanged = false;
    auto visitId = [&](ElementId id, auto set) {
        if (ElementId changed = id; visit.value(changed)) {
            set(changed);
            isChanged = true;
        }
    };
    if (visit.concerns(fieldTypeOf<ElementId>())) {
        for (Edge* edge : body.edges)
            visitId(edge->getGStyleId(), [&](ElementId id) { edge->setGStyleId(id); });
        for (Face* face : body.faces) {
            visitId(face->getGStyleId(), [&](ElementId id) { face->setGStyleId(id); });
            visitId(face->getRenderStyleId(), [&](ElementId id) { face->setRenderStyleId(id); });
        }
    }
    for (Face* face : body.faces)
        if (hasExtras(*face)) {
            // |= evaluates its right side even if isChanged is already true; with || the later
            // values would no longer be visited.
            isChanged |= visit.value(face->m_oFilling);
            isChanged |= visit.value(face->m_regions);
        }
    return isChanged;
}
