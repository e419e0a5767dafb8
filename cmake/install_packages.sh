# Installs what the build needs and this machine lacks. Sourced by ./run, ./test and ./fuzz.
packages="g++ cmake ninja-build zlib1g-dev libgtest-dev libbenchmark-dev
  libjpeg-dev libdv4-dev libsndfile1-dev sox libimage-exiftool-perl libxml2-utils python3-pil"
if [ "${WITH_WINDOWS:-}" ]; then
  packages="$packages g++-mingw-w64-i686-posix libz-mingw-w64-dev googletest xvfb"
fi
if [ "${WITH_FUZZING:-}" ]; then
  packages="$packages clang-16 libclang-rt-16-dev"
fi

missing=""
for package in $packages; do
  dpkg-query -W -f '${Status}' "$package" 2>/dev/null | grep -q 'ok installed' ||
    missing="$missing $package"
done
if [ "$missing" ]; then
  echo "Installing$missing"
  as_root=""
  [ "$(id -u)" = 0 ] || as_root=sudo
  log=$(mktemp)
  if ! { $as_root apt-get update -qq &&
         $as_root env DEBIAN_FRONTEND=noninteractive apt-get install -y -qq $missing; } \
         >"$log" 2>&1; then
    tail -n 20 "$log" >&2
    echo "These packages could not be installed:$missing" >&2
    exit 1
  fi
  rm "$log"
fi
