/*
 * Opens program libraries from manifests written on the spot, loads their listings into a
 * calculator double and compares what the calculator then holds. The fixture's write() returns the
 * digest of the text it stores, which manifest() callers put into the XML, so a listing and its
 * entry agree unless a test changes one of them. A load works on the open calculator, so a model
 * is opened first, and the program is read back afterwards. The last test gets its manifest from
 * the gathering script instead, run on a folder of awkward names and broken links.
 */
#include "programs/library.h"

#include <filesystem>
#include <fstream>

#include "base/sha256.h"
#include "keyed_double.h"
#include "programs/editor.h"
#include "programs/readback.h"

namespace {
struct Library : WithDouble {
    // The process id keeps test processes that run side by side out of each other's folder. The
    // closing slash matters, as file names are appended directly.
    std::string folder = testing::TempDir() + "qdq-library-" + std::to_string(getpid()) + "/";
    Library() { std::filesystem::create_directories(folder); }
    ~Library() override { std::filesystem::remove_all(folder); }

    // Returns the digest of the text, not of the file. Binary mode keeps the line ends as given,
    // so both are the same bytes, and the temporary stream is closed before the digest is
    // returned.
    std::string write(const std::string& name, const std::string& text) const {
        std::ofstream(folder + name, std::ios::binary) << text;
        return sha_256_text(calc_sha_256(text));
    }
    // Each call overwrites library.xml in the same folder, so many variants can be tried in one
    // test.
    std::optional<qd_program_library> manifest(const std::string& programs,
                                               const std::string& book = "id='b' title='B'") const {
        write("library.xml", "<program-library version='1'><book " + book + ">" + programs +
                                 "</book></program-library>");
        return qd_program_library_open(folder + "library.xml");
    }
};

TEST_F(Library, AcceptsNoManifestWithAFault) {
    const std::string digest(64, 'a');
    const std::string good = "model='25' title='T' file='a/b.txt' sha256='" + digest + "'";
    // A sound manifest comes first: if it were refused, the refusals below would prove nothing.
    const auto library = manifest(
        "<program " + good +
        " steps='9' rev='B'><note>Press R/S.</note></program>"
        "<program model='41cv' format='raw' title='C (as printed by HP)' file='c' sha256='" +
        digest + "' bytes='300'/>");
    ASSERT_TRUE(library);
    EXPECT_EQ(library->programs[0].note, "Press R/S.");
    EXPECT_EQ(qd_program_entry_name(library->programs[0]), "T (Rev. B)");
    // The words in brackets at the end of the title become a flag and are cut off the title.
    EXPECT_TRUE(library->programs[1].as_printed);
    EXPECT_EQ(library->programs[1].title, "C");
    // Most entries are the good one with a single thing added. The others lack a digest, have a
    // path that leads out of the library's folder, or write the digest in capitals.
    const std::string faults[] = {
        "<program model='25' title='T' file='a'/>",
        "<program model='25' title='T' file='../a' sha256='" + digest + "'/>",
        "<program model='25' title='T' file='/a' sha256='" + digest + "'/>",
        "<program model='25' title='T' file='a' sha256='" + std::string(64, 'A') + "'/>",
        "<program " + good + " bytes='5'/>",
        "<program " + good + " author='me'/>",
        "<program " + good + " steps='many'/>",
        "<program " + good + " format='hp75'/>",
        "<program " + good + "><note/></program>",
        "<program " + good + ">text</program>",
        "<listing " + good + "/>",
    };
    for (const auto& fault : faults) EXPECT_FALSE(manifest(fault)) << fault;
    EXPECT_FALSE(manifest("", "title='B'"));
    EXPECT_FALSE(manifest("", "id='b' title='B' author='me'"));
}

TEST_F(Library, LoadsWhatItsManifestKnows) {
    const std::string listing = "# model: 97\n# from a handbook\n001 21 11  LBL A\n002 54  SQRT\n";
    const std::string digest = write("root.txt", listing);
    // The second entry names a file that does not exist but has a well-formed digest. The manifest
    // still opens, and the failure comes only when that entry is loaded.
    const auto library =
        manifest("<program model='97' title='Root' file='root.txt' steps='2' sha256='" + digest +
                 "'/><program model='97' title='X' file='no.txt' sha256='" + digest + "'/>");
    ASSERT_TRUE(library);
    translation_report report;
    open("97");
    EXPECT_TRUE(qd_program_library_offers_active(library->programs[0], *app));
    EXPECT_EQ(qd_program_library_capacity(library->programs[0], *app).lacking, 0);
    EXPECT_EQ(qd_program_library_load(*app, *library, 0, true, report), 0) << report.message;
    EXPECT_EQ(readback_text(*qd_program_snapshot_readback(*app, 2)), "01  21 11\n02  54\n");
    EXPECT_EQ(qd_program_library_load(*app, *library, 1, true, report), 5);
    EXPECT_EQ(report.message, "The program library's listing could not be read.");
    // Its sibling has other keys for the same steps.
    open("67");
    EXPECT_EQ(qd_program_library_load(*app, *library, 0, true, report), 0) << report.message;
    // The first 64 characters end just after the bracket's first digit, so the rest of the message
    // is left open.
    EXPECT_EQ(report.message.substr(0, 64),
              "Translated HP-97 to HP-67. Loaded and verified 2 stored steps (1");
    EXPECT_EQ(readback_text(*qd_program_snapshot_readback(*app, 2)), "01  31 25 11\n02  31 54\n");
    // One more line end changes no step, yet it changes the digest. The library was opened before
    // the change, so the file must be read and checked at the load itself.
    write("root.txt", listing + "\n");
    EXPECT_EQ(qd_program_library_load(*app, *library, 0, true, report), 5);
    EXPECT_EQ(report.message, "The program library's listing does not match its manifest.");
}

TEST_F(Library, LeavesTheCommentsOfWhatItIsKeyedInAbove) {
    const std::string digest = write("root.txt", "# model: 67\n# a root\nLBL A\n√x  # of x\n");
    const auto library =
        manifest("<program model='67' title='Root' file='root.txt' sha256='" + digest + "'/>");
    ASSERT_TRUE(library);
    open("67");
    qd_editor editor;
    ASSERT_TRUE(editor.open(*app, 0));
    // One comment of each sort: a title, a line before the first step, one beside a step and one
    // after the last.
    ASSERT_TRUE(editor.import("# title: Mine\n# the first\nLBL 1\nSIN  # of an angle\n# the end"));
    ASSERT_TRUE(editor.apply()) << editor.message;
    translation_report report;
    ASSERT_EQ(qd_program_library_load(*app, *library, 0, false, report), 0) << report.message;
    // Opened again, since the editor still has the text from before the load.
    ASSERT_TRUE(editor.open(*app, 0));
    // The two loaded steps come first, so LBL 1 moves from step 1 to 3 and SIN from 2 to 4, and
    // their comments move with them.
    EXPECT_EQ(editor.text(),
              "# model: 67\n# a root\n001 31 25 11  LBL A\n002 31 54     SQRT  # of x\n"
              "# title: Mine\n# the first\n003 31 25 01  LBL 1\n004 31 62     SIN  # of an angle\n"
              "005 84        R/S\n# the end\n");
}

TEST_F(Library, IsMadeOfWhateverPeoplePutThere) {
    namespace fs = std::filesystem;
    // The first is a folder with the name of a listing, the last a folder that is not named after
    // a model.
    for (const char* model : {"67/A folder.txt", "75c", "67 games of my own"})
        fs::create_directories(folder + "programs/" + model);
    const std::string listing = "001 31 25 11  LBL A\n002 31 54  SQRT\n";
    write("programs/67/Root: \"v1.2\" [new; by me.txt", "# model: 67\n# Within [0, 1)\n" + listing);
    write("programs/67/" + std::string(200, 'x') + ".txt", listing);
    // The name is not valid UTF-8, and its second byte is a control character that XML 1.0 does
    // not allow.
    write("programs/67/\xE4\x01.txt", listing);
    // Emacs leaves links of this kind beside a file that is being edited; they point to no file.
    fs::create_symlink("me@here.1:2", folder + "programs/67/.#Root.txt");
    fs::create_symlink("gone.txt", folder + "programs/67/Z.txt");
    fs::create_symlink(std::string(300, 'x'), folder + "programs/65");  // not even to be looked at
    write("programs/75c/Unnamed.txt", "10 PRINT 1\n");
    write("programs/75c/Named.txt", "# model: 75c\n# name: A&B<C\n10 PRINT 1\n");
    // A calculator, or its definition, may be on a disk that is not there now.
    fs::create_directories(folder + "faceplates/15c");
    fs::create_symlink("/gone/15c.qcf", folder + "faceplates/15c/15c.qcf");
    fs::create_symlink("/gone/16c", folder + "faceplates/16c");
    const std::string gather =
        "python3 " TEST_DATA "/../../cmake/gather.py " + folder + " " + folder + "build 2>&1";
    // The second run finds the output of the first already in place and must succeed as well.
    for (int times = 0; times < 2; ++times) ASSERT_EQ(std::system(gather.c_str()), 0);
    EXPECT_TRUE(fs::is_symlink(folder + "build/faceplates/15c/15c.qcf"));
    EXPECT_TRUE(fs::is_symlink(folder + "build/faceplates/16c"));

    const auto library = qd_program_library_open(folder + "build/programs/library.xml");
    ASSERT_TRUE(library);
    ASSERT_EQ(library->programs.size(), 4u);
    EXPECT_EQ(library->programs[0].title, "Root: \"v1.2\" [new; by me");
    EXPECT_EQ(library->programs[0].note, "Within [0, 1)");
    // Both signs have a meaning in XML, so they come back whole only if the script escaped them.
    EXPECT_EQ(library->programs[3].name, "A&B<C");
    std::string error;
    for (const auto& entry : library->programs)
        EXPECT_TRUE(qd_program_library_file(*library, entry, error)) << entry.title << error;
}
}  // namespace
