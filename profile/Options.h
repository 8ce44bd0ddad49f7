// What holds for the whole installation: connection, schedule, automation, languages. Each installed module adds its own tab.
#pragma once

void CreateOptions();
