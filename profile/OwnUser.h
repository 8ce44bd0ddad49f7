// One's own profile: name, password and language. Also for the user SYSTEM, whose rights nobody changes.
#pragma once

#include "profile/profilewindow.h"

class TfrmOwnUser : public ProfileWindow
{
public:
    explicit TfrmOwnUser(const QString &uid);

protected:
    TfrmOwnUser(const ProfileSpec &spec); // without open()
    std::optional<GeneralRight> right() const override; // none for one's own
    void loaded() override;
    void arrange() override;
    bool check() override;
    void saving() override;
    void saved(Transaction &t) override;
    LogEntry logEntry() const override;

private:
    bool isTouched() const; // the password
};
