/*
 * Writes a KML beside a small face file and checks that the preflight accepts it or gives the
 * expected reason for refusing it.
 */
#include "face/preflight.h"

#include "face_fixture.h"

namespace {
std::string refusal(const std::string& kml) {
    std::ofstream(face_folder() + "skin.kml") << kml;
    std::ofstream(face_folder() + "small.face") << small_face;
    std::string message;
    const auto info = qd_skin_preflight(face_folder() + "skin.kml", message);
    // An accepted skin gives an empty string, whatever the message holds.
    return info ? "" : message;
}

TEST(Preflight, SaysWhatASkinCannotHave) {
    const std::string global = "global model \"12c\" face \"small.face\" end\n";
    // A scancode may map a key but not press one, not even within an ifpressed. The face has to be
    // named without a folder, though the file it leads to may exist.
    const struct {
        std::string kml, message;
    } cases[] = {
        {global, ""},
        {global + "scancode 65 map 65 1 end", ""},
        {global + "scancode 65 ifpressed 2 press 1 end end",
         "Unsupported KML command 'press' in scancode 65."},
        {global + "button 3 onup press 1 end end", "Unsupported KML hook 'onup' in button 3."},
        {global + "button 3 size 1 1 end",
         "A face skin must not also declare images, buttons, a display or paper."},
        {"global face \"small.face\" end", "Missing or oversized calculator model identifier."},
        {"global model \"12c\" face \"../small.face\" end",
         "The face must be a plain file name beside the KML."},
    };
    for (const auto& c : cases) EXPECT_EQ(refusal(c.kml), c.message) << c.kml;
}
}  // namespace
