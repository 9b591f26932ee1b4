// Other people's locales, which few machines have installed.
#pragma once

#include <clocale>
#include <cstdlib>
#include <filesystem>
#include <string>

// From here on the test runs in "de_DE", say. False where that cannot be made.
inline bool enter_locale(const std::string& name) {
    const std::string folder = std::filesystem::temp_directory_path() / "locales/";
    std::filesystem::create_directory(folder);
    setenv("LOCPATH", folder.c_str(), 1);
    const std::string made = name + ".UTF-8";
    const std::string make = "localedef -i " + name + " -f UTF-8 " + folder + made + " 2>&1";
    return std::system(make.c_str()) == 0 && std::setlocale(LC_ALL, made.c_str());
}
