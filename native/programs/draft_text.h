// Listings, with their comments, made into drafts of the editor, and drafts as listings.
#pragma once

#include "programs/program_store.h"

// What is opened or pasted, in any encoding. The draft says which slot is edited. Where there are
// several errors, `errors` has a line each.
bool take_listing(const qdq_app&, std::string_view text, qd_editor_draft&, std::string& message,
                  std::string& errors);

// The steps, and the title that the comments give.
qd_program program_of(const qdq_app&, const qd_editor_draft&);
// Our own listing; empty when it cannot be written.
std::string draft_text(const qdq_app&, const qd_editor_draft&);
// The same in any format of listing/formats.h; the message says why it is empty.
std::string draft_text_as(std::string_view format, const qdq_app&, const qd_editor_draft&,
                          std::string& message);
