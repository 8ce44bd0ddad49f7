// What the program has when its windows open: a database, a host that allows everything, texts in English.
#pragma once

#include "bench/ratio.h"
#include "vexo_comm/vexo_common.h"

struct BenchProgram
{
    BenchProgram()
    {
        ServerBasePath = database.folder();
        Host::instance().data = &host;
        aVexo_common = &common;
        gsUserLang = gsSysLang = "en";
    }
    ~BenchProgram() { aVexo_common = nullptr; }

    const BenchDatabase database;
    BenchHost host;
    TVexo_common common;
};
