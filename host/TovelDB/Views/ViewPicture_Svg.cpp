// Drawings as files that browsers show and printers print, in millimetres on paper.
#include "Ostrel/Kvo.h"
#include "TovelDB/Views/ViewPicture.h"

#include <algorithm>
#include <cmath>
#include <fstream>
#include <numbers>

namespace {

constexpr double kFoot = 304.8;  // in millimetres
// In millimetres on paper, on each side of the drawing.
constexpr double kMargin = 5.0;

// Each weight is drawn about half as wide again as the one before.
double getWidth(int weight) {
    constexpr double kWidths[] = {0.13, 0.18, 0.25, 0.35, 0.5, 0.7, 1.0, 1.4, 2.0};
    // Weights outside the table take its nearest end: 0 is drawn as 0.13 mm and 12 as 2 mm.
    return kWidths[std::clamp(weight, 1, int(std::size(kWidths))) - 1];
}

struct Color {
    unsigned color;  // 0x00BBGGRR
    friend std::ostream& operator<<(std::ostream& out, Color c) {
        constexpr char kDigits[] = "0123456789abcdef";
        out << '#';
        // Red is in the lowest byte, but SVG wants it first, and in each byte the high digit
        // before the low one. 0x00FF8040 becomes #4080ff.
        for (const int shift : {4, 0, 12, 8, 20, 16})
            out << kDigits[c.color >> shift & 15];
        return out;
    }
};

// The name of a pattern in the file.
struct Hatch {
    const ViewPicture::Fill& fill;
    // The colour is part of the name, because a pattern used in two colours needs two definitions.
    // Black, which is 0, adds nothing.
    friend std::ostream& operator<<(std::ostream& out, const Hatch& hatch) {
        out << "hatch" << hatch.fill.place;
        return hatch.fill.color ? out << '-' << hatch.fill.color : out;
    }
};

// Meant for the content of elements, not for attributes, since quotes aren't escaped. Control
// characters are dropped, including tabs, as XML doesn't allow most of them. The cast keeps bytes
// above 127, which are negative where char is signed, so UTF-8 text passes unchanged.
void writeEscaped(std::ostream& out, const std::string& text) {
    for (const char c : text)
        if (c == '<')
            out << "&lt;";
        else if (c == '&')
            out << "&amp;";
        else if (static_cast<unsigned char>(c) >= ' ')
            out << c;
}

// The constructor writes the head of the file and the destructor the closing tag, so the stream
// must outlive the writer.
class SvgWriter {
public:
    SvgWriter(std::ostream& out, double scale, const UV& min, const UV& max)
        : m_out(out), m_scale(scale * kFoot), m_left(min.u), m_top(max.v) {
        // At a scale of 0.01 a foot takes 3.048 mm, so 20 feet make 60.96 mm, or 70.96 mm with
        // both margins. The viewBox has the same numbers as the size, so one unit is one
        // millimetre and pen widths can be written as they are.
        const double width = (max.u - min.u) * m_scale + 2 * kMargin, height = (max.v - min.v) * m_scale + 2 * kMargin;
        m_out.precision(6);
        m_out << "<svg xmlns=\"http://www.w3.org/2000/svg\" width=\"" << width << "mm\" height=\"" << height
              << "mm\" viewBox=\"0 0 " << width << ' ' << height
              << "\">\n<style>path{stroke:#000;stroke-width:" << getWidth(1)
              << ";stroke-linejoin:round;stroke-linecap:round;fill-rule:evenodd}.face{fill:#fff}.cut{fill:#9a9fa8}"
                 ".line{fill:none}text{font-family:Arial,Liberation Sans,sans-serif}</style>\n"
                 "<rect width=\"100%\" height=\"100%\" fill=\"#fff\"/>\n";
    }
    ~SvgWriter() { m_out << "</svg>\n"; }

    // Each pattern has lines of its own, which are the same in all drawings.
    void definePattern(const ViewPicture::Fill& fill) {
        if (!fill.patternId.isValid() || fill.isSolid)
            return;
        // The set refuses a pair it already has, so a pattern is written once for each colour.
        if (!m_patterns.insert({fill.patternId, fill.color}).second)
            return;
        constexpr double kApart = 2.0, kApartInModel = 100.0 / kFoot;
        constexpr int kAngles[] = {45, 135, 0, 90, 20, 160};
        // Patterns that grow with the model are 100 mm apart there, which at a scale of 0.01 is 1
        // mm on paper. The others stay 2 mm apart at any scale.
        const double apart = fill.growsWithModel ? kApartInModel * m_scale : kApart;
        // A square tile with one line through its middle, repeated and turned as a whole, gives
        // parallel lines at the wanted distance.
        m_out << "<pattern id=\"" << Hatch{fill} << "\" width=\"" << apart << "\" height=\"" << apart
              << "\" patternUnits=\"userSpaceOnUse\" patternTransform=\"rotate("
              << kAngles[fill.place % std::size(kAngles)] << ")\"><path d=\"M0 " << apart / 2 << 'H' << apart
              << "\" stroke=\"" << Color{fill.color} << "\" stroke-width=\"" << getWidth(1) << "\"/></pattern>\n";
    }

    void write(const ViewPicture::Shape& shape) {
        if (shape.kind == ViewPicture::Kind::Text)
            return writeText(shape);
        // Between the lines of a hatched cut nothing is seen of what lies behind it.
        if (shape.kind == ViewPicture::Kind::Cut && shape.fill.patternId.isValid() && !shape.fill.isSolid) {
            // A plain white copy without edges goes underneath, because the hatch tile itself is
            // transparent between its lines.
            ViewPicture::Shape paper = shape;
            paper.kind = ViewPicture::Kind::Face;
            paper.pen = ViewPicture::Pen();
            paper.fill = ViewPicture::Fill();
            writePath(paper, false);
        }
        // The area is painted first without a stroke, then its edges as open lines, so only the
        // edges given are drawn and not the whole outline.
        if (!shape.edges.empty()) {
            ViewPicture::Shape edge = shape;
            edge.edges.clear();
            writePath(edge, false);
            edge.kind = ViewPicture::Kind::Line;
            // A fill left in place would be written as an inline style, which beats the class that
            // keeps lines unfilled.
            edge.fill = ViewPicture::Fill();
            edge.outlines = shape.edges;
            return writePath(edge, true);
        }
        writePath(shape, true);
    }

private:
    void writePath(const ViewPicture::Shape& shape, bool hasEdges) {
        const bool isLine = shape.kind == ViewPicture::Kind::Line;
        m_out << "<path class=\"" << (isLine ? "line" : shape.kind == ViewPicture::Kind::Cut ? "cut" : "face") << '"';
        // An attribute is enough here, because neither the style sheet nor writeStyle sets the
        // opacity of strokes.
        if (!hasEdges)
            m_out << " stroke-opacity=\"0\"";
        writeStyle(shape);
        m_out << " d=\"";
        for (const std::vector<UV>& outline : shape.outlines) {
            char command = 'M';
            for (const UV& point : outline) {
                m_out << command;
                writePoint(point);
                command = 'L';
            }
            if (!isLine)
                m_out << 'Z';
        }
        m_out << "\"/>\n";
    }

    void writePoint(const UV& point) {
        // The upper left corner of the drawing lands at (5, 5), just inside the margins; v is
        // turned round because y grows downwards.
        m_out << (point.u - m_left) * m_scale + kMargin << ' ' << (m_top - point.v) * m_scale + kMargin;
    }

    // What differs from others of its kind.
    void writeStyle(const ViewPicture::Shape& shape) {
        const ViewPicture::Fill& fill = shape.fill;
        // These values match the style sheet in the constructor, so nothing needs to be written.
        // If its defaults change, this test has to follow.
        if (shape.pen.weight <= 1 && !shape.pen.color && !fill.patternId.isValid())
            return;
        m_out << " style=\"";
        if (shape.pen.weight > 1)
            m_out << "stroke-width:" << getWidth(shape.pen.weight) << ';';
        if (shape.pen.color)
            m_out << "stroke:" << Color{shape.pen.color} << ';';
        if (fill.patternId.isValid() && fill.isSolid)
            m_out << "fill:" << Color{fill.color};
        else if (fill.patternId.isValid())
            m_out << "fill:url(#" << Hatch{fill} << ')';
        m_out << '"';
    }

    // Needs a first outline with at least two points: the text starts at the first and runs
    // towards the second.
    void writeText(const ViewPicture::Shape& shape) {
        constexpr double kLetterHeight = 0.72, kLineHeight = 1.5;  // times the size: of capitals, and from line to line
        const std::vector<UV>& box = shape.outlines[0];
        const double size = shape.letterSize * m_scale;
        // Negated because SVG turns clockwise: a box whose first side leads straight up gives -90,
        // and the text reads upwards.
        const double turn = -std::atan2(box[1].v - box[0].v, box[1].u - box[0].u) * 180 / std::numbers::pi;
        m_out << "<text font-size=\"" << size * 1.2 << "\" fill=\"" << Color{shape.pen.color}
              << "\" transform=\"translate(";
        writePoint(box[0]);
        m_out << ')';
        if (std::fabs(turn) > 0.01)
            m_out << " rotate(" << turn << ')';
        m_out << "\">";
        const std::string text = shape.text.str();
        // Capitals are 0.864 of the size high, so the first baseline lies at 0.932 of it. With a
        // size of 2.5 mm that is 2.33 mm, and the next line follows 3.75 mm below.
        double below = (1 + kLetterHeight * 1.2) / 2 * size;  // the letters stand in the middle of their line
        // The comparison includes the end, so an empty text or one that ends in a line break still
        // gets its last, empty line. Without another break, to becomes the length, and the next
        // step ends the loop.
        for (size_t from = 0, to = 0; from <= text.size(); from = to + 1, below += kLineHeight * size) {
            to = std::min(text.find('\n', from), text.size());
            m_out << "<tspan x=\"0\" y=\"" << below << "\">";
            writeEscaped(m_out, text.substr(from, to - from));
            m_out << "</tspan>";
        }
        m_out << "</text>\n";
    }

    std::ostream& m_out;
    double m_scale;  // from feet in the model to millimetres on paper
    double m_left, m_top;
    kvo::Set<std::pair<ElementId, unsigned>> m_patterns;
};

}  // namespace

Err ViewPicture::writeSvg(const AString& path) const {
    UV min, max;
    getBox(&min, &max);
    std::ofstream file(path.c_str());
    {
        // The block around the writer makes its destructor add the closing tag before the stream
        // is flushed and tested.
        SvgWriter svg(file, m_scale, min, max);
        // All patterns are defined ahead of the shapes that refer to them by name.
        for (const Shape& shape : m_shapes)
            svg.definePattern(shape.fill);
        for (const Shape& shape : m_shapes)
            svg.write(shape);
    }
    return file.flush() ? Err_Success : Err_Failure;
}
