// One function for each message type that prints without questions: all headers given, each on pages of its own.
#pragma once

class Report;
class Rows;

void printNotices(Report &out, const Rows &notices); // and the vouchers that release their cargo
void printVouchers(Report &out, const Rows &vouchers); // and the notices before them
void printDemands(Report &out, const Rows &demands);
void printAdvices(Report &out, const Rows &advices);
void printQueries(Report &out, const Rows &queries);
void printResponses(Report &out, const Rows &responses);
void printAcknowledgements(Report &out, const Rows &acknowledgements);
void printCarriers(Report &out, const Rows &carriers);
void printDeletions(Report &out, const Rows &deletions);
