// The program's help: one page, beside whatever window is open.
#pragma once

void showHelp();
