// Runs the tests with all rooms, as the program does.
#include <gtest/gtest.h>

#include "bridge/rooms.h"

int main(int argc, char** argv) {
    testing::InitGoogleTest(&argc, argv);
    qdq_plug_in_rooms();
    return RUN_ALL_TESTS();
}
