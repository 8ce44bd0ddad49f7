#include "host/upgrade/steps.h"
#include "vexo_comm/vexo_common.h"

namespace {

// Which interchange answers it, if customs may refuse that one yet: the last one, unless they have acknowledged any.
void noteReplies(const MessageType &type)
{
    const QString sent = QStringLiteral(
        "SELECT * FROM MSG_LOG WHERE MSG_ID = 'EMQR01' AND REF_NO = %1.%2 UNION ALL"
        " SELECT * FROM MSG_LOG WHERE MSG_ID = 'EMCM01' AND UXR IN (SELECT UMR FROM M_REF R WHERE R.REF_NO = %1.%2)"
        " UNION ALL SELECT * FROM MSG_LOG WHERE MSG_ID = 'EMMT01'"
        " AND REF_NO IN (SELECT CAST(ID AS CITEXT) FROM DELTA_REF R WHERE R.REF_NO = %1.%2)");
    Connection::instance().run(
        QStringLiteral("UPDATE %1 SET ACKSENT = (SELECT CASE S.RESPONSE_TYPE WHEN 'ACK' THEN NULL ELSE S.ICR END FROM (%3) S"
                       " WHERE S.SID = %1.RID AND S.TXMISSIONDT IS NOT NULL"
                       " AND COALESCE(S.RESPONSE_TYPE, '') IN ('', 'ACK') AND S.UR > COALESCE((SELECT MIN(G.UR) FROM MSG_LOG G"
                       " WHERE G.SID = 'GOVERNMENT' AND G.RID = %1.RID AND G.ICR = %1.ICR), 0)"
                       " ORDER BY COALESCE(S.RESPONSE_TYPE, '') DESC, S.UR DESC LIMIT 1)"
                       " WHERE (STATUS & %2) <> 0 AND COALESCE(ACKSENT, '') = ''")
            .arg(type.table)
            .arg(esReplied)
            .arg(sent.arg(type.table, type.reference)));
}

// A response that is ready may answer what customs have changed since, and be about another manifest: its user looks at it again.
// Not so where its answers name an interchange: who notes that has heeded such changes.
void renewResponses(const MessageType &type)
{
    const Where responses {{"RESPONSE_IND", type.indicator}};
    const QString asked =
        QStringLiteral("FROM %1 Q WHERE Q.RID = M_QR.SID AND Q.%2 = M_QR.REF_NO").arg(type.table, type.reference);
    TVexo_common::ChangeStatus("M_QR", 0, SetGenStatus(gsCompleted, 0),
        Where(responses).raw("(STATUS & 12) = 0 AND EXISTS (SELECT 1 " + asked // neither signed nor sent
            + " AND Q.RECEIVEDDT > COALESCE(M_QR.MODIFIEDDT, M_QR.CREATEDDT)) AND NOT EXISTS"
              " (SELECT 1 FROM M_QRDTL A WHERE A.REF_NO = M_QR.REF_NO AND A.SID = M_QR.SID AND A.ICR <> '')"));
    if (!Catalogue::instance().table(type.table).has("UMR"))
        return;
    const Where ours = Where(responses).raw("UMR IN (SELECT Q.UMR " + asked + ")");
    Connection::instance().run(
        "UPDATE M_QR SET UMR = (SELECT Q.UMR " + asked + " ORDER BY Q.RECEIVEDDT DESC, Q.ICR DESC LIMIT 1)" + ours.clause(),
        ours.values());
}

}

void noteFormerReplies()
{
    for (const MessageType &type : messageTypes())
        if (*type.indicator) {
            noteReplies(type);
            renewResponses(type);
        }
}
