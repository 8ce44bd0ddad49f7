#include "vexo/signing/signature.h"

namespace {

constexpr char terminator = '\'', release = '?';

struct Places
{
    qsizetype header = -1, trailer = -1; // where USH and UST begin
    qsizetype result = -1, resultEnd = -1; // the content of the USR behind the trailer
    bool isComplete() const { return header >= 0 && trailer > header && result > trailer; }
};

// Tags count at the start of a segment only: a value may well end in "USH".
Places findPlaces(const QByteArray &text)
{
    Places places;
    const char *data = text.constData();
    for (qsizetype from = 0, at = 0; at < text.size(); ++at) {
        if (data[at] == release) {
            ++at;
        } else if (data[at] == terminator) {
            const QByteArrayView segment(data + from, at - from);
            if (segment.startsWith("USH+") && places.header < 0) {
                places.header = from;
            } else if (segment.startsWith("UST+")) {
                places.trailer = from;
            } else if (segment.startsWith("USR+")) {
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
