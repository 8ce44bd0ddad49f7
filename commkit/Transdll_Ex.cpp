/*
 * Runs the encoder and decoder inside one wrapper that turns what they throw into the codes and
 * texts callers get. The decoder notes its current step in sProcess, which is put behind the text.
 */
#include "commkit/Transdll_Ex.h"
#include "commkit/guard.h"

std::function<void(const EdiSyntax &, const EdiMap &, const FlatList &)> Flat2EDI_EX;

namespace {

int HandleErr(QString &errorText, const std::function<void()> &translate)
{
    errorText.clear();
    sProcess.clear();
    try {
        translate();
        return 0;
    } catch (const ETransError &error) {
        return error.code;
    } catch (const std::exception &error) {
        errorText = textOf(error) + ':' + sProcess;
        return 0x2000;
    }
}

}

int ToEDI(const EdiSyntax &syntax, const QString &mapFile, const QString &flatFile, const QString &ediFile, QString &errorText)
{
    return HandleErr(errorText, [&] { EncodeEDI(syntax, mapFile, flatFile, ediFile); });
}

int ToEDI_EX(
    const EdiSyntax &syntax, const EdiMap &map, const FlatList &lines, QByteArray &stream, QString &errorText, int &segmentCount)
{
    // The hook's outcome is lost twice over: its code is dropped here, and the next HandleErr
    // empties errorText before the encoder starts.
    if (Flat2EDI_EX)
        HandleErr(errorText, [&] { Flat2EDI_EX(syntax, map, lines); });
    return HandleErr(errorText, [&] { segmentCount = EncodeEDI_EX(syntax, map, lines, stream); });
}

int FromEDI(const EdiSyntax &syntax, const QString &mapFile, const QString &flatFile, const QString &ediFile, QString &errorText)
{
    return HandleErr(errorText, [&] { DecodeEDI(syntax, mapFile, flatFile, ediFile); });
}
