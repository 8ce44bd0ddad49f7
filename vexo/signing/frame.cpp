/*
 * Builds an interchange: picks the writer for the message's type, lets it fill the named lines and
 * has map files turn them into EDIFACT text. The manifest writer calls open(), writes its body and
 * ends with close(). For types with a signature part, translate() turns the lines so far into text
 * and empties the list; for the others it does nothing, and close() translates the whole. When the
 * text has characters that its character set is not declared for, the message is built a second
 * time from the start.
 */
#include "vexo/signing/frame.h"
#include "commkit/guard.h"

#include <QCoreApplication>
#include <QScopeGuard>

// The messages that leave the house, one line each.
struct Outgoing
{
    const char *code;
    int signaturePart; // number of the map for the signature; 0: the message is translated in one go
    bool sequenceAlways; // a message sequence number of 0 is sent too
    void (*write)(Frame &);
};

namespace {

const Texts texts("vexo_SignMsg.lng");

// The signature's number has to come after the last part that the writer uses. Manifest::write
// goes up to 7 for EMCM01, which therefore signs with 8 and ends with 9; the other two stop at 6
// and use 7 and 8.
constexpr Outgoing outgoing[] {
    {"EMCM01", 8, false, writeManifest},
    {"EMMT01", 7, true, writeManifest},
    {"EMDL01", 7, true, writeManifest},
    {"EMQR01", 0, false, writeQueryResponse},
    {"EMDR01", 0, false, writeAcknowledgement},
    {"EMCI01", 0, false, writeCarrierInformation},
};

}

Interchange buildInterchange(const MessageKey &message, const EnvelopeData &envelope)
{
    const Outgoing *type = nullptr;
    for (const Outgoing &one : outgoing)
        if (message.type == QLatin1String(one.code))
            type = &one;
    // An unknown type fails before there is a frame, so nothing is kept for debugging.
    if (!type)
        throw BuildError(1, message.type, message.type);

    const auto build = [&](Frame &frame) {
        const auto kept = qScopeGuard([&] { frame.keepForDebugging(); }); // above all when it fails
        try {
            type->write(frame);
            return frame.finished();
        } catch (const BuildError &) {
            // Already carries its code and texts, so it passes unchanged; other exceptions get the
            // text of the current step put before their reason.
            throw;
        } catch (const std::exception &error) {
            throw frame.failure(textOf(error));
        }
    };
    Frame usual(*type, message, envelope);
    const Interchange interchange = build(usual);
    if (usual.isDeclaredRightly())
        return interchange;
    // A new frame, since the first one's lines, segment count and text must not be carried over.
    // The writer runs all over again, reads and progress included, and this result is returned
    // without another check.
    Frame universal(*type, message, envelope, "UNOY");
    return build(universal);
}

Frame::Frame(const Outgoing &type, const MessageKey &message, const EnvelopeData &envelope, const QString &charSet)
    : message(message), envelope(envelope), m_type(type), m_charSet(charSet)
{ }

void Frame::progress(int steps) const
{
    for (int i = 0; i < steps; ++i)
        envelope.progress();
}

// ---------------------------------------------------------------- envelope

void Frame::open(const Row &header)
{
    // The manifest names no step before this call, so a missing header is told as ERR_GETDATA.
    if (!header.exists())
        stop();
    const bool parts = m_type.signaturePart;
    m_interchange.inParts = parts;
    m_interchange.sender = header.text("SID");
    m_interchange.sequence = header.toInt("SEQUENCE");

    step("ERR_GETSYNTAXLEVEL");
    const DataManager &data = *Host::instance().data;
    QString syntax = data.parameter("SYNTAX", messageType(m_type.code).association); // UNOA:4
    // at(3) and mid(5, 1) below need six characters, as in UNOA:4.
    if (syntax.size() < 6)
        stop();
    // Only the first four characters change: UNOA:4 becomes UNOY:4, the version stays, and the
    // letter taken below is Y.
    if (!m_charSet.isEmpty())
        syntax.replace(0, 4, m_charSet);
    m_syntax.charSet = syntax.at(3).toLatin1();

    step("ERR_SEGMENTUNB");
    lines.put("CHARSET", syntax.left(4));
    lines.put("SYNVER", syntax.mid(5, 1));
    lines.put("SENDER", m_interchange.sender);
    lines.put("RECEIVER", "GOVERNMENT");
    lines.put("ENVDATE", date8(envelope.declared));
    lines.put("ENVTIME", envelope.declared.toString("HHmm"));
    lines.put("ICR", envelope.reference);
    if (!parts)
        lines.put("MSGREFNUM", "01");
    lines.put("APRF", QString(messageType(m_type.code).edifact) + messageType(m_type.code).association);
    lines.put("SQAID", (oVRA_SQAID + "-VEXO").left(35));
    lines.put("TESTIND", data.parameter("SYNTAX", "TESTIND").left(1));
    lines.put("ACKIND", "1");
    translate(1);
    // What part 1 counted lies before UNH and is not the message's, so this must stay between
    // parts 1 and 2.
    m_segments = 0;

    step("ERR_SEGMENTUNH");
    if (parts)
        lines.put("MSGREFNUM", "1");
    else
        lines.setPrefix("1:"); // everything that follows belongs to the interchange's first message
    lines.put("MSGTYPE", messageType(m_type.code).edifact);
    lines.put("MTVER", "D");
    lines.put("MTREL", "99A");
    lines.put("CTRLAGT", "UN");
    lines.put("ASSNCODE", messageType(m_type.code).association);
    // The tables of some types may lack this column, so it is looked up before it is read.
    if (Catalogue::instance().table(messageType(m_type.code).table).has("UMR"))
        lines.put("CAR", header.text("UMR"));
    // With a sequence of 0, EMMT01 and EMDL01 send MSN as 0, while EMCM01 leaves it out.
    if (m_type.sequenceAlways || m_interchange.sequence > 0)
        lines.put("MSN", QString::number(m_interchange.sequence));
    translate(2);

    step("ERR_SEGMENTUSH");
    lines.put("SECVER", "94W");
    lines.put("SRL", "01");
    lines.put("KEYNAME", envelope.signer.keyName);
    lines.put("AUTHID", envelope.signer.authId);
    lines.put("AUTHNAME", envelope.signer.authName);
    lines.put("CAORGNAME", envelope.signer.caOrgName);
    lines.put("SRN", envelope.signer.srn);
    lines.put("SECTIMESTAMP", "1");
    lines.put("DECLDT", date8(envelope.declared));
    if (parts) {
        lines.put("SECRESULT", "X");
    } else {
        lines.put("SECFUN", "1");
        lines.put("SECPTYQLFR", "HS6");
        lines.put("SIGN1", "X");
    }
    translate(3);
    progress(5);
}

void Frame::close()
{
    if (m_type.signaturePart) {
        step("ERR_SEGMENTSIG");
        lines.put("ICR", envelope.reference);
        lines.put("SRL", "01");
        lines.put("SECRESULT", "X");
        // This count is written into the part that is still to be translated, so m_segments can't
        // include that part yet, and 3 are added. After 40 segments the line says 43.
        lines.put("SEGCOUNT", QString::number(m_segments + 3));
        lines.put("MSGNUM", "1");
        translate(m_type.signaturePart);

        step("ERR_SEGMENTUNZ");
        lines.put("ICR", envelope.reference);
        lines.put("MSGCOUNT", "1");
        translate(m_type.signaturePart + 1);
    } else {
        step("ERR_TOEDI");
        translate(QStringLiteral("INTRCHG"));
    }
    progress(10);
}

// ---------------------------------------------------------------- translation

void Frame::translate(int part)
{
    if (m_type.signaturePart)
        translate(QStringLiteral("%1_%2").arg(messageType(m_type.code).association).arg(part));
}

void Frame::translate(const QString &map)
{
    // A part without lines is no fault, as when there are no stores to declare: it makes no
    // segments and needs no map.
    if (lines.list().isEmpty())
        return;
    // Noted before the translation, so that the lines of a part that fails are kept too.
    if (!envelope.debugFolder.isEmpty())
        m_written += '[' + map.toLatin1() + "]\r\n" + lines.list().toFile().mid(3);
    QString error;
    int segments = 1;
    auto known = m_maps.find(map);
    // Each map is loaded once for a frame, however many consignments use it.
    if (known == m_maps.end()) // a site may lay its own maps beside the program
        known = m_maps.emplace(map, EdiMap(map, {QCoreApplication::applicationDirPath(), ":/data/maps"})).first;
    const int code = ToEDI_EX(m_syntax, known->second, lines.list(), m_interchange.text, error, segments);
    // The call is given 1, and what it leaves above that is added: left at 1 it adds nothing, at 5
    // it adds 4.
    m_segments += segments - 1;
    // Must happen before the next part is written, or these lines would be translated again with
    // it.
    lines.clear();
    if (error.isEmpty())
        error = map + ".MAP"; // a fault in the map itself
    if (code && m_type.signaturePart)
        throw failure(code, texts("ERR_TOEDIEX", error), texts.log("ERR_TOEDIEX", error));
    if (code)
        throw failure(code, texts("ERR_TOEDIERR", error), texts.log("ERR_TOEDIERR", error));
}

Interchange Frame::finished() const
{
    return m_interchange;
}

bool Frame::isDeclaredRightly() const
{
    const QByteArray &text = m_interchange.text;
    // A byte with its top bit set lies outside the 7-bit range: 0x41 passes, 0xC3 does not. A text
    // under Y passes whatever it holds.
    return m_syntax.charSet == 'Y' || std::none_of(text.begin(), text.end(), [](char c) { return c & 0x80; });
}

void Frame::keepForDebugging() const
{
    if (envelope.debugFolder.isEmpty())
        return;
    for (const auto &[extension, content] : {std::pair(".AP", m_written), std::pair(".EDI", m_interchange.text)})
        saveFile(envelope.debugFolder + '/' + envelope.reference + extension, content);
}

// ---------------------------------------------------------------- failures

void Frame::stop()
{
    throw failure(1, texts(m_step), texts.log(m_step));
}

BuildError Frame::failure(const QString &reason) const
{
    return failure(1, texts(m_step) + ". " + reason, texts.log(m_step) + ". " + reason);
}

BuildError Frame::failure(int code, const QString &user, const QString &log) const
{
    // Types translated in parts show the texts as they are; for the others they are wrapped in one
    // more text, which also gives the code.
    if (m_type.signaturePart)
        return {code, user, log};
    return {code, texts("ERR_TOEDIERR_CODE", code, user), texts.log("ERR_TOEDIERR_CODE", code, log)};
}
