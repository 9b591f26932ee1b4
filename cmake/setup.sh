# What the program needs on a machine, by the names of Debian's packages, and how it gets there.
# Sourced by ./run, ./add-calculator and ./check.

to_build="g++ cmake ninja-build qt6-base-dev qt6-wayland libxml2-dev libpng-dev libpulse-dev
          libstb-dev fonts-dejavu-core fonts-texgyre fonts-inconsolata fonts-jetbrains-mono
          fonts-spleen xfonts-terminus nlohmann-json3-dev
          python3-fonttools"
to_check="libgtest-dev clang-format ccache"

# Installs those of the given packages that are missing.
need() {
    if ! command -v apt-get >/dev/null; then
        echo "This system has no apt. The program needs what Debian calls:" $*
        return
    fi
    local missing
    missing=$(comm -23 <(printf '%s\n' $* | sort) \
        <(dpkg-query -W -f='${db:Status-Status} ${Package}\n' $* 2>/dev/null |
            sed -n 's/^installed //p' | sort -u))
    [ -n "$missing" ] || return 0

    local as_root=
    if [ "$(id -u)" != 0 ]; then
        as_root=sudo
        if ! command -v sudo >/dev/null; then
            echo "Some packages are missing. As root, type: apt-get install" $missing
            exit 1
        fi
    fi
    echo "Installing" $missing
    $as_root apt-get update -q &&
        $as_root env DEBIAN_FRONTEND=noninteractive \
            apt-get install -q -y --no-install-recommends $missing
}

# Two builds in one folder spoil each other. The turn lasts to the end of this shell. A disk without
# locks gives another error than 1.
take_turn() {
    # CMake reads these signs as its own, and says that packages are missing.
    if [[ $PWD == *[]['"#;<>|\']* ]]; then
        echo "$PWD: CMake cannot build in a folder with one of ] [ \" # ; < > | \\ in its name."
        exit 1
    fi

    mkdir -p "build/$1" && exec 9>"build/$1/turn" || return
    flock -n 9 2>/dev/null || [ $? != 1 ] ||
        { echo "The program is being built already. Waiting for that." && flock 9; }

    # Whoever moves or copies the project takes a build along that can be used, but not continued.
    # CMake begins anew then. What people have put beside the program stays.
    local cache=build/$1/CMakeCache.txt
    [ ! -e "$cache" ] ||
        [ "$(sed -n 's/^CMAKE_HOME_DIRECTORY:INTERNAL=//p' "$cache")" -ef . ] ||
        rm -rf "build/$1"/{CMakeCache.txt,CMakeFiles,build.ninja}
}
