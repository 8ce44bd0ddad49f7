// Asks for the first user of a new installation.
#pragma once

#include <QString>

struct Login
{
    QString user, password;
    bool isGiven() const { return !user.isEmpty() && !password.isEmpty(); }
};

Login askFirstUser(); // creates him; empty when nobody wanted to be it
