// The program's help: one page, beside whatever window is open.
#pragma once

class QMainWindow;

void showHelp(QMainWindow *mainWindow); // whose commands it lists with their keys
