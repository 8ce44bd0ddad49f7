// What is known of a company or a trade partner, on paper. The modules add what they keep of a company.
#pragma once

#include <QString>

void CreateCompanyRpt(const QString &sid);
void CreateTradePartnerRpt(const QString &sid);
