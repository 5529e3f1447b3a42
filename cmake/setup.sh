# Shared by ./play and ./check: installs what is missing and builds one preset.

# install_missing COMMAND=PACKAGE...: a name with a slash is a file.
install_missing() {
  local wanted=() pair
  for pair in "$@"; do
    case "${pair%%=*}" in
      /*) [ -e "${pair%%=*}" ] || wanted+=("${pair#*=}") ;;
      *) command -v "${pair%%=*}" > /dev/null || wanted+=("${pair#*=}") ;;
    esac
  done
  [ ${#wanted[@]} = 0 ] && return
  local as_root=()
  if [ "$(id -u)" != 0 ]; then
    if ! command -v sudo > /dev/null; then
      echo "Please install these packages first: ${wanted[*]}" >&2
      exit 1
    fi
    as_root=(sudo)
  fi
  echo "Installing ${wanted[*]} ..."
  "${as_root[@]}" apt-get update -qq
  "${as_root[@]}" env DEBIAN_FRONTEND=noninteractive apt-get install -y -qq --no-install-recommends "${wanted[@]}" > /dev/null
}

# build_preset PRESET TARGET...
# Newer compilers warn of more, which must keep nobody from playing. With GAME_STRICT=ON warnings are errors.
build_preset() {
  local preset=$1 strict=GAME_STRICT:BOOL=${GAME_STRICT:-OFF}
  shift
  { [ "build/$preset/build.ninja" -nt CMakePresets.json ] && grep -qx "$strict" "build/$preset/CMakeCache.txt"; } ||
    cmake --preset "$preset" -D "$strict" > /dev/null
  if [ -t 1 ]; then
    cmake --build "build/$preset" --target "$@"
  else
    cmake --build "build/$preset" --target "$@" | awk '
      !/^\[/ { print; next }
      { split($0, part, /[][\/]/); if (part[2] == part[3] || part[2] - shown >= part[3] / 10) { shown = part[2]; print; fflush() } }'
  fi
}

window=(/usr/include/SDL2/SDL.h=libsdl2-dev /usr/include/imgui/imgui.h=libimgui-dev
  /usr/share/fonts/truetype/dejavu/DejaVuSans.ttf=fonts-dejavu-core)
sound=(/usr/include/AL/efx-presets.h=libopenal-dev /usr/include/sndfile.h=libsndfile1-dev)
tools=(cmake=cmake ninja=ninja-build g++=g++ ccache=ccache mold=mold)
