// When old messages are archived, and how old they must be.
#pragma once

void CreateArchive();
