// A tiny calculator for tests, in a folder of its own. Its program shows the code of the last key
// as segments of digit 1 and sleeps between keys.
#pragma once

#include <gtest/gtest.h>

#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <string>

// Test fixture that owns one temporary folder and keeps a complete small calculator in it.
// Construction writes a skin, a face and a definition, ready to be opened by path(); destruction
// deletes the whole folder, so anything opened from it should be closed first.
class MiniCalculator {
public:
    MiniCalculator() {
        std::string path = std::filesystem::temp_directory_path() / "qdq-core-XXXXXX";
        // mkdtemp replaces the six X characters in place, so the pattern has to end in them and
        // sit in a writable string. It returns null when no folder can be made.
        if (!mkdtemp(path.data())) throw std::runtime_error("no temporary folder");
        root = path + "/";
        add("mini", "mini", skin("mini"));
    }
    ~MiniCalculator() { std::filesystem::remove_all(root); }

    // A calculator's folder with its three files. The program itself has the font.
    void add(const std::string& folder, const std::string& stem, const std::string& kml) const {
        // Only the skin and the definition take the stem. The face is mini.face every time because
        // skin() refers to that name.
        write(folder + "/" + stem + ".kml", kml);
        write(folder + "/mini.face", face);
        write(folder + "/" + stem + ".qcf", definition);
    }
    void write(const std::string& name, const std::string& text) const {
        // Everything before the last slash is made as folders. A bare name such as overlays.xml
        // leaves just the root, which exists already. Writing a name again replaces its text.
        std::filesystem::create_directories((root + name).substr(0, (root + name).rfind('/')));
        // The temporary stream closes at the end of the statement, so the file is complete before
        // the next step reads it.
        std::ofstream(root + name) << text;
    }
    std::string path() const { return root + "mini/mini.kml"; }

    // The extra lines go in before the closing end, so they must bring their own line breaks.
    static std::string skin(const std::string& model, const std::string& more = "") {
        return "global\n model \"" + model + "\"\n title \"" + model + "\"\n face \"mini.face\"\n" +
               more + "end\n";
    }

    std::string root;

    static inline const std::string face = R"(face 1
size 200 200
font regular "DejaVuSans.ttf"
display 10 10 120 60 #ffffff #000000
digits 3 10 10 40 40
segment a 0 0 10 0 10 10 0 10
segment b 10 0 20 0 20 10 10 10
segment c 0 10 10 10 10 20 0 20
segment g 10 10 20 10 20 20 10 20
annunciator 2 90 50 30 16 10 "USER"
rect 0 0 200 200 fill #404040
rect 10 10 120 60 fill #ffffff
key 17 10 100 40 40 cover 5 95 50 50 travel 2
when key 17 0 rect 10 100 40 40 fill #0000ff
when key 17 0 text 30 120 14 #ffffff center "7"
when key 17 1 rect 10 100 40 40 fill #00ff00
when key 17 1 text 30 120 14 #ffffff center "7"
key 36 60 100 40 40
text 80 112 10 #ffffff center "EN"
text 80 128 10 #ffffff center "TER"
text 80 108 6 #ffffff center "7"
key 35 110 100 40 40
text 130 120 10 #ffffff center "CLx"
switch 0 150 20 40 20 2 1
when 0 0 rect 150 20 20 20 fill #ff0000
when 0 1 rect 170 20 20 20 fill #ff0000
)";

    // The program stores the key code in register 9, then repeats addresses 6 to 8 while the key
    // is down and powers off. The code lands in bits 12 to 19: 0x11 sets bits 12 and 16, segments
    // a and c; 0x22 sets b and g; 0x33 sets all four.
    static inline const std::string definition = R"(<?xml version="1.0"?>
<calcdef version="1.0" arch="nut" platform="voyager" model="mini">
 <chip id="display" type="voyager_r2d2" index="0">
  <lcd digits="11" segments="10">
   <digit digit="1">
    <segment segment="a" reg="9" bit="12"/><segment segment="b" reg="9" bit="13"/>
    <segment segment="c" reg="9" bit="16"/><segment segment="g" reg="9" bit="17"/>
   </digit>
   <digit digit="2"><segment segment="j" reg="9" bit="16"/></digit>
  </lcd>
 </chip>
 <chip id="cpu" type="nut_cpu" index="0">
  <inst_clock freq="220000"/>
  <memory addr_space="inst" base_addr="0" size="4096">
   <loc addr="0" data="0x04E"/>  <!-- C=0      -->
   <loc addr="1" data="0x270"/>  <!-- DADD=C   -->
   <loc addr="2" data="0x220"/>  <!-- C=KEYS   -->
   <loc addr="3" data="0x268"/>  <!-- REG=C 9  -->
   <loc addr="4" data="0x2E0"/>  <!-- DISOFF   -->
   <loc addr="5" data="0x320"/>  <!-- DISTOG   -->
   <loc addr="6" data="0x3C8"/>  <!-- RST KB   -->
   <loc addr="7" data="0x3CC"/>  <!-- CHK KB   -->
   <loc addr="8" data="0x3F7"/>  <!-- GOC -2   -->
   <loc addr="9" data="0x060"/>  <!-- POWOFF   -->
  </memory>
 </chip>
 <keyboard>
  <key user_keycode="17" hw_keycode="0x11"/>
  <key user_keycode="36" hw_keycode="0x22"/>
  <key user_keycode="35" hw_keycode="0x33"/>
 </keyboard>
</calcdef>
)";
};
