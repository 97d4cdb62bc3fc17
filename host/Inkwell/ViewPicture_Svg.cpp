// Writes pictures as SVG files for browsers and printers, in millimetres on paper.
#include "Inkwell/ViewPicture.h"
#include "Ostrel/Millimetres.h"

#include <algorithm>
#include <cmath>
#include <fstream>
#include <map>
#include <numbers>
#include <sstream>
#include <string>

namespace {

constexpr double kFoot = 1 / kMm;  // in millimetres
// In millimetres on each side: the page grows by twice this, and toPaper shifts points by it once.
constexpr double kMargin = 5.0;
// The stylesheet and the borders drawn in `write` share this value, so that a border can't be told
// from its area.
constexpr const char* kCutColor = "#9a9fa8";

// Each weight is about 1.4 times as wide as the previous one.
double getWidth(int weight) {
    constexpr double kWidths[] = {0.13, 0.18, 0.25, 0.35, 0.5, 0.7, 1.0, 1.4, 2.0};
    // Weights outside the table use its nearest end: 0 gives 0.13 and 12 gives 2.0.
    return kWidths[std::clamp(weight, 1, int(std::size(kWidths))) - 1];
}

struct Color {
    unsigned color;  // 0x00BBGGRR
    friend std::ostream& operator<<(std::ostream& out, Color c) {
        constexpr char kDigits[] = "0123456789abcdef";
        out << '#';
        // Red is in the lowest byte but comes first in SVG, with the high digit of each byte
        // before the low one: 0x00102030 becomes #302010.
        for (const int shift : {4, 0, 12, 8, 20, 16})
            out << kDigits[c.color >> shift & 15];
        return out;
    }
};

std::string getText(Color color) {
    std::ostringstream text;
    text << color;
    return text.str();
}

// XML files can't contain control characters, U+FFFE or U+FFFF.
void writeEscaped(std::ostream& out, const std::string& text) {
    // Works on UTF-8 bytes. The two forbidden characters take three bytes each, so two more are
    // skipped. The cast keeps bytes above 127, which would be negative as signed characters and be
    // dropped as control characters. Quotes aren't escaped, so the result is for the content of
    // elements and not for attributes.
    for (size_t i = 0; i < text.size(); ++i)
        if (const char c = text[i]; c == '<')
            out << "&lt;";
        else if (c == '&')
            out << "&amp;";
        else if (c == '>')
            out << "&gt;";
        else if (const std::string code = text.substr(i, 3); code == "\uFFFE" || code == "\uFFFF")
            i += 2;
        else if (static_cast<unsigned char>(c) >= ' ')
            out << c;
}

class SvgWriter {
public:
    SvgWriter(std::ostream& out, double scale, const UV& min, const UV& max)
        : m_out(out), m_scale(scale * kFoot), m_left(min.u), m_top(max.v) {
        // At a scale of 0.01, a foot is 3.048 mm, so a picture 10 feet wide gives 30.48 + 10 =
        // 40.48 mm. The viewBox has the same numbers as the size, which makes one unit a
        // millimetre.
        const double width = (max.u - min.u) * m_scale + 2 * kMargin, height = (max.v - min.v) * m_scale + 2 * kMargin;
        m_out.precision(6);
        m_out << "<svg xmlns=\"http://www.w3.org/2000/svg\" width=\"" << width << "mm\" height=\"" << height
              << "mm\" viewBox=\"0 0 " << width << ' ' << height
              << "\">\n<style>path{stroke:#000;stroke-width:" << getWidth(1)
              << ";stroke-linejoin:round;stroke-linecap:round;fill-rule:evenodd}.face{fill:#fff}.cut{fill:" << kCutColor
              << "}"
                 ".line{fill:none}text{font-family:Arial,Liberation Sans,sans-serif}</style>\n"
                 "<rect width=\"100%\" height=\"100%\" fill=\"#fff\"/>\n";
    }
    // The closing tag is written here, so the writer must be destroyed before the file is flushed.
    ~SvgWriter() { m_out << "</svg>\n"; }

    void write(const ViewPicture::Shape& shape) {
        using Kind = ViewPicture::Kind;
        if (shape.kind == Kind::Text)
            return writeText(shape);
        const bool isHatched = shape.fill.patternId.isValid() && !shape.fill.isSolid;
        const char* const kind = shape.kind == Kind::Line ? "line" : shape.kind == Kind::Cut ? "cut" : "face";
        // This may write a pattern to the file, so it must happen before a path is begun. An empty
        // result leaves the colour to the class in the stylesheet.
        const std::string color = isHatched            ? findOrWritePattern(shape.fill)
                                  : shape.isSeeThrough ? "none"
                                  : shape.fill.isSolid ? getText(Color{shape.fill.color})
                                                       : "";
        const std::string fill = color.empty() ? "" : "fill:" + color + ';';
        // Areas without edges overlap slightly; otherwise, what is behind them would appear in thin lines between them.
        // Parts of divided faces don't, because they would interrupt the lines that continue from one to the next.
        const auto getBorder = [&](const std::string& own) {
            return "stroke:" + (shape.isOutlined || shape.isPart ? "none" : own) + ';';
        };
        // A hatched area hides what is behind it, so fill it first.
        if (isHatched && !shape.isSeeThrough)
            writePath("face", getBorder("#fff"), shape.outlines, true);
        if (shape.isOutlined)
            return writePath(kind, getPen(shape.pen) + fill, shape.outlines, shape.kind != Kind::Line);
        // The stylesheet's fill can't be reused as a stroke, so the default colour is repeated for
        // the border.
        const char* const plain = shape.kind == Kind::Cut ? kCutColor : "#fff";
        writePath(kind, fill + getBorder(color.empty() ? plain : color), shape.outlines, true);
        // The edges come after the area, whose fill and border would otherwise cover them.
        writePath("line", getPen(shape.pen), shape.edges, false);
    }

private:
    // Patterns are written before the first area that uses them.
    std::string findOrWritePattern(const ViewPicture::Fill& fill) {
        // A pattern that scales with the model is anchored at a point of the model, any other at
        // the corner of the page.
        const UV origin = fill.growsWithModel ? toPaper(fill.origin) : UV();
        const bool isGrid = fill.cell.u > 0.0;
        // A fixed distance of 0.01 feet is 3.048 mm at every scale; a distance in the model is
        // multiplied by the scale too.
        const double apart = fill.lines.apart * (fill.growsWithModel ? m_scale : kFoot);
        const double width = isGrid ? fill.cell.u * m_scale : apart, height = isGrid ? fill.cell.v * m_scale : apart;
        std::ostringstream text;
        text.precision(6);
        // The vertical parts are negated because SVG's vertical axis points down.
        text << "width=\"" << width << "\" height=\"" << height
             << "\" patternUnits=\"userSpaceOnUse\" patternTransform=\"matrix(" << fill.along.u << ' ' << -fill.along.v
             << ' ' << fill.across.u << ' ' << -fill.across.v << ' ' << origin.u << ' ' << origin.v << ") ";
        // The lines cross in the middle of the tile. For a tile of 4 by 2, that is (2, 1), and
        // moving by (-2, -1) puts the crossing on the origin.
        if (isGrid)  // moves the crossing to the centre of the tile
            text << "translate(" << -width / 2 << ' ' << -height / 2;
        else
            text << "rotate(" << fill.lines.angle * 180 / std::numbers::pi;
        // One line at half height is enough, because the tile repeats at the distance of the
        // lines.
        text << ")\"><path d=\"M0 " << height / 2 << 'H' << width;
        if (isGrid || fill.lines.areCrossed)
            text << 'M' << width / 2 << " 0V" << height;
        text << "\" stroke=\"" << Color{fill.color} << "\" stroke-width=\"" << getWidth(1) << "\"/></pattern>\n";
        // The key is the whole definition without its id, so fills that look the same share one
        // pattern.
        const auto [known, isNew] = m_patterns.try_emplace(text.str(), int(m_patterns.size()));
        if (isNew)
            m_out << "<pattern id=\"hatch" << known->second << "\" " << known->first;
        return "url(#hatch" + std::to_string(known->second) + ')';
    }

    void writePath(const char* kind, const std::string& style, const std::vector<std::vector<UV>>& outlines,
                   bool areClosed) {
        if (outlines.empty())
            return;
        m_out << "<path class=\"" << kind << '"';
        if (!style.empty())
            m_out << " style=\"" << style << '"';
        m_out << " d=\"";
        // All outlines go into one path, so that the even-odd rule turns inner ones into holes.
        for (const std::vector<UV>& outline : outlines) {
            char command = 'M';
            for (const UV& point : outline) {
                const UV at = toPaper(point);
                m_out << command << at.u << ' ' << at.v;
                command = 'L';
            }
            if (areClosed)
                m_out << 'Z';
        }
        m_out << "\"/>\n";
    }

    UV toPaper(const UV& point) const {
        // The highest point of the picture lands on the upper margin. With the left at 0, the top
        // at 10 and 3.048 mm per foot, the point (1, 10) becomes (8.048, 5).
        return UV((point.u - m_left) * m_scale + kMargin, (m_top - point.v) * m_scale + kMargin);
    }

    // Only lists differences from the default, a thin black line.
    static std::string getPen(const ViewPicture::Pen& pen) {
        // Weight 2 in 0x000000ff gives "stroke-width:0.18;stroke:#ff0000;".
        std::ostringstream style;
        if (pen.weight > 1)
            style << "stroke-width:" << getWidth(pen.weight) << ';';
        if (pen.color)
            style << "stroke:" << Color{pen.color} << ';';
        return style.str();
    }

    void writeText(const ViewPicture::Shape& shape) {
        constexpr double kLetterHeight = 0.72, kLineHeight = 1.5;  // relative to the text size
        const std::vector<UV>& box = shape.outlines[0];
        const double size = shape.letterSize * m_scale;
        // Positive angles turn clockwise in SVG, hence the sign: text that runs straight up gets
        // -90.
        const double turn = -std::atan2(box[1].v - box[0].v, box[1].u - box[0].u) * 180 / std::numbers::pi;
        m_out << "<text font-size=\"" << size * 1.2 << "\" fill=\"" << Color{shape.pen.color}
              << "\" transform=\"translate(";
        // The move comes before the rotation, so the text turns around the upper left corner of
        // its box.
        const UV corner = toPaper(box[0]);
        m_out << corner.u << ' ' << corner.v << ')';
        if (std::fabs(turn) > 0.01)
            m_out << " rotate(" << turn << ')';
        m_out << (shape.isCentred ? "\" text-anchor=\"middle\">" : "\">");
        // Centred lines are anchored at half the length of the box's upper edge, measured along
        // the text.
        const double begin = shape.isCentred ? std::hypot(box[1].u - box[0].u, box[1].v - box[0].v) / 2 * m_scale : 0.0;
        const std::string text = shape.text.str();
        // For a size of 2.5, the first baseline is at 0.932 * 2.5 = 2.33, and each further line is
        // 3.75 lower.
        double below = (1 + kLetterHeight * 1.2) / 2 * size;  // centres the letters vertically in their line
        // The condition includes the end of the text, so an empty text or a final line break still
        // gives an empty line. For "A\nB", `from` is 0, then 2, then 4, which ends the loop.
        for (size_t from = 0, to = 0; from <= text.size(); from = to + 1, below += kLineHeight * size) {
            to = std::min(text.find('\n', from), text.size());
            m_out << "<tspan x=\"" << begin << "\" y=\"" << below << "\">";
            writeEscaped(m_out, text.substr(from, to - from));
            m_out << "</tspan>";
        }
        m_out << "</text>\n";
    }

    std::ostream& m_out;
    double m_scale;  // from feet in the model to millimetres on paper
    double m_left, m_top;
    std::map<std::string, int> m_patterns;  // by appearance
};

}  // namespace

Err ViewPicture::writeSvg(const AString& path) const {
    // An empty picture has a box of zero size and becomes a blank page of 10 by 10 mm.
    UV min, max;
    getBox(&min, &max);
    std::ofstream file(path.c_str());
    {
        SvgWriter svg(file, m_scale, min, max);
        for (const Shape& shape : m_shapes)
            svg.write(shape);
    }
    // A stream that couldn't be opened or written stays in its failed state, so this one check
    // covers all the earlier steps.
    return file.flush() ? Err_Success : Err_Failure;
}
