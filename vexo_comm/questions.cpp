#include "vexo_comm/questions.h"

namespace {

// The words, and which manifest, voyage or bill they are about. Of columns with a bar between them the first that is filled tells.
constexpr struct
{
    const char *table, *columns;
} asked[] {
    {"M_GQUERY", "UMR MFT_REF_NO"},
    {"M_GQRMKS", "REMARKS MASTER_REF HSE_REF1 HSE_REF2 HSE_REF3 HSE_REF4 HSE_REF5 CONSIGN_ITEM_NO CARGO_ITEM_NO"},
    {"M_MD", "REMARKS MFT_REF_NO IO_BOUND SHIP_DATE VESSEL_ID|CALL_SIGN|VESSEL_NAME"},
    {"M_OMA", "OMA_MSG TXPRT_MODE MFT_REF_NO IO_BOUND SHIP_DT VESSEL_ID|CALL_SIGN|VESSEL_NAME"},
};

// Letter case, blanks and the time of day make no other question of it. Number 0 is none.
QString plain(const QVariant &value)
{
    if (value.typeId() == QMetaType::QDateTime)
        return value.toDate().toString(Qt::ISODate);
    const QString text = value.toString().simplified().remove(' ').toCaseFolded();
    return text == "0" ? QString() : text;
}

}

QString questionText(const char *table, const ValueOf &valueOf)
{
    QString question;
    for (const auto &[name, columns] : asked) {
        if (QLatin1String(name) != QLatin1String(table))
            continue;
        for (const QString &part : QString(columns).split(' ')) {
            QString text;
            for (const QString &column : part.split('|'))
                if (text.isEmpty())
                    text = plain(valueOf(column.toLatin1()));
            question += text + '\n';
        }
    }
    return question;
}
