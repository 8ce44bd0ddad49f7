#include "platform/data/messagerows.h"
#include "tests/support/database.h"
#include "vexo/manifest/vexo_main.h"
#include "vexo/validation/validation.h"
#include "vexo/window/page.h"

#include <QCheckBox>

// Pages and customs rules each say in their own tables which fields must be filled: in an empty manifest, a field has its star
// exactly when the validation points at it.
TEST_F(DatabaseTest, StarsAreWhereTheCustomsRulesWantAValue)
{
    TVexo_common common;
    aVexo_common = &common;
    const MessageKey key {"EMCM01", {"U"}};
    const NodePath nodes[] {{General}, {Master, 1}, {Master, 1, 0, 1}, {Master, 1, 0, 1, 0, 1}};
    for (const QString voyage : {"1I1", "1O2", "2I2", "2O1", "4I1", "4O2", "8I2", "8O1"}) { // mode, direction, statement
        insertData(
            "M_CM", {{"UMR", "U"}, {"SID", "S"}, {"TXPRT_MODE", voyage[0]}, {"IO_BOUND", voyage[1]}, {"STATEMENT", voyage[2]}});
        insertData("M_MASTER", {{"UMR", "U"}, {"MASTER_ID", 1}});
        insertData("M_CNSGNT", {{"UMR", "U"}, {"MASTER_ID", 1}, {"CON_ID", 1}});
        insertData("M_CARGO", {{"UMR", "U"}, {"MASTER_ID", 1}, {"CON_ID", 1}, {"CARGO_ID", 1}});
        BuildManifestTree("U");
        QHash<NodePath, QSet<QString>> wanted;
        for (const Finding &finding : validateMessage({"EMCM01", {"U"}}).findings)
            if (const TNodePosData &at = finding.position; at.Action == FieldPlace::Page)
                wanted[{at.L0, at.L1, at.L2, at.L3, at.L4, at.L5}] << at.Control;

        TfrmCargoManifest editor("U");
        for (const NodePath &node : nodes) {
            ASSERT_TRUE(editor.moveTo(node));
            const Form &form = qobject_cast<RecordPage *>(editor.page())->form();
            for (const QString &control : form.controls()) {
                if (!form.isShown(control) || form.grid(control) || qobject_cast<QCheckBox *>(form.control(control)))
                    continue;
                // Cargo has a weight or a volume; the finding points at the first of them.
                const QString pointed = control == "wdbedtGrossVolume" ? "wdbedtGrossWeight" : control;
                EXPECT_EQ(form.isMandatory(control), wanted[node].contains(pointed)) << qPrintable(control + " in " + voyage);
            }
        }
        editor.close();
        deleteMessages({"M_CM", key.where()});
    }
    aVexo_common = nullptr;
}
