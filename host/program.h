// The program `ovra`: its arguments, its start and its end.
#pragma once

int runProgram(int argc, char **argv);
