// Asks for the first user of a new installation.
#pragma once

bool askFirstUser(); // false when the user gave up
