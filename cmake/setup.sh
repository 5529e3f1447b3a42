# Shared by ./play, ./check and ./measure: installs what is missing and builds one preset.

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
      echo "Some packages are missing. Please install them first, as root: apt-get install ${wanted[*]}" >&2
      exit 1
    fi
    as_root=(sudo)
  fi
  echo "Installing ${wanted[*]} ..."
  # A fresh machine is often installing its updates. For the lists of packages apt-get itself doesn't wait.
  local said
  until said=$("${as_root[@]}" apt-get update -qq 2>&1) || [[ $said != */lists/lock* ]]; do sleep 2; done
  [ -z "$said" ] || echo "$said" >&2
  "${as_root[@]}" env DEBIAN_FRONTEND=noninteractive apt-get install -y -qq --no-install-recommends \
    -o DPkg::Lock::Timeout=600 "${wanted[@]}" > /dev/null
}

# build_preset PRESET TARGET...
# Two terminals, as of a server and a guest, would write the same files at once.
build_preset() {
  mkdir -p "build/$1"
  {
    flock -n 8 || { echo "Waiting for the build in another terminal ..."; flock 8; }
    build_alone "$@"
  } 8> "build/$1/lock"
}

# Newer compilers warn of more, which must keep nobody from playing. With GAME_STRICT=ON warnings are errors.
build_alone() {
  local preset=$1 strict=GAME_STRICT:BOOL=${GAME_STRICT:-OFF} line step steps shown=0
  shift
  # In a folder that was moved or copied, all that CMake has written names the old one.
  [ "$(sed -n 's/^CMAKE_HOME_DIRECTORY:INTERNAL=//p' "build/$preset/CMakeCache.txt" 2> /dev/null)" -ef . ] ||
    rm -rf "build/$preset"/{CMakeCache.txt,CMakeFiles,build.ninja}
  # As many compilers as there are processors and as the free memory holds: one takes 0.5 GB, with checks 0.8.
  local jobs free each=800000
  [ "$preset" != play ] || each=500000
  free=$(awk '/^MemAvailable:/ {print $2}' /proc/meminfo 2> /dev/null) || true  # some kernels don't tell
  jobs=$((${free:-$(nproc) * each} / each))
  jobs=$((jobs < 1 ? 1 : jobs > $(nproc) ? $(nproc) : jobs))
  export CMAKE_BUILD_PARALLEL_LEVEL=${CMAKE_BUILD_PARALLEL_LEVEL-$jobs}
  [ -w ~ ] || export CCACHE_DIR=${CCACHE_DIR-$PWD/build/ccache}  # an account without a home folder
  { [ "build/$preset/build.ninja" -nt CMakePresets.json ] && grep -qx "$strict" "build/$preset/CMakeCache.txt"; } ||
    cmake --preset "$preset" -D "$strict" > /dev/null
  if [ -t 1 ]; then
    cmake --build "build/$preset" --target "$@"
  else
    # A line for each tenth of the way, at once: awk would keep them until it has many.
    cmake --build "build/$preset" --target "$@" | while IFS= read -r line; do
      if [[ $line =~ ^\[([0-9]+)/([0-9]+)\] ]]; then
        step=${BASH_REMATCH[1]} steps=${BASH_REMATCH[2]}
        ((step == 1 || step == steps || step - shown >= steps / 10)) || continue
        shown=$step
      fi
      printf '%s\n' "$line"
    done
  fi
}

# The project as it was fetched, or else its latest commit.
fetched_commit() {
  git merge-base HEAD origin/HEAD 2> /dev/null || git rev-parse -q --verify HEAD
}

window=(/usr/include/SDL2/SDL.h=libsdl2-dev /usr/include/imgui/imgui.h=libimgui-dev
  /usr/share/fonts/truetype/dejavu/DejaVuSans.ttf=fonts-dejavu-core)
sound=(/usr/include/AL/efx-presets.h=libopenal-dev /usr/include/sndfile.h=libsndfile1-dev)
tools=(cmake=cmake ninja=ninja-build g++=g++ ccache=ccache)
if [ "$(uname -m)" = x86_64 ]; then
  tools+=(mold=mold)
else  # base/sse2.h
  tools+=(/usr/include/simde/x86/sse2.h=libsimde-dev)
fi
