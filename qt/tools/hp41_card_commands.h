// Entries of the Tools menu for cards of the HP-41.
#pragma once

namespace qdq {

class ToolHost;

void readHp41Card(ToolHost& host);
void writeHp41Card(ToolHost& host);

}  // namespace qdq
