#include "host/program.h"

#include <QByteArray>

int main(int argc, char **argv)
{
    // Else the C library looks for a new time zone at every date that it converts, and lists open half as fast.
    if (qEnvironmentVariableIsEmpty("TZ"))
        qputenv("TZ", ":/etc/localtime");
    return runProgram(argc, argv);
}
