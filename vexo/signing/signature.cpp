#include "vexo/signing/signature.h"

namespace {

struct Places
{
    qsizetype header = -1, trailer = -1; // where USH and UST begin
    qsizetype result = -1, resultEnd = -1; // the content of the USR behind the trailer
    bool isComplete() const { return header >= 0 && trailer > header && result > trailer; }
};

// Tags count at the start of a segment only: a value may well end in "USH". Character set C separates by control characters,
// which no text holds, and releases nothing.
Places findPlaces(const QByteArray &text)
{
    Places places;
    const char *data = text.constData();
    const bool isSetC = text.startsWith("UNB\x1D");
    const char terminator = isSetC ? '\x1C' : '\'', separator = isSetC ? '\x1D' : '+';
    for (qsizetype from = 0, at = 0; at < text.size(); ++at) {
        if (data[at] == '?' && !isSetC) {
            ++at;
        } else if (data[at] == terminator) {
            const QByteArrayView segment(data + from, at - from);
            const QByteArrayView tag = segment.size() > 3 && segment[3] == separator ? segment.first(3) : QByteArrayView();
            if (tag == "USH" && places.header < 0) {
                places.header = from;
            } else if (tag == "UST") {
                places.trailer = from;
            } else if (tag == "USR") {
                places.result = from + 4;
                places.resultEnd = at;
            }
            from = at + 1;
        }
    }
    return places;
}

}

QByteArray signedPart(const QByteArray &interchange)
{
    const Places places = findPlaces(interchange);
    return places.isComplete() ? interchange.mid(places.header, places.trailer - places.header) : QByteArray();
}

QByteArray withSignature(const QByteArray &interchange, const QByteArray &signature)
{
    const Places places = findPlaces(interchange);
    if (signature.isEmpty() || !places.isComplete())
        return {};
    return interchange.left(places.result) + signature + interchange.mid(places.resultEnd);
}
